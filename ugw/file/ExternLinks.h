// Links from a block to the objects of other blocks and other part files.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Dates.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw {

class StandardBloc;

// An associated file: a block of a part file, of this one or of another.
class Tail1 : public SharedObject {
 public:
  // The block key is a letter, R for the record manager, C, E and O for the blocks of types 3, 4
  // and 6, or F and the number of a block. The code is "RM".
  Tail1(const StandardBloc& owner, std::string_view fileName, std::string_view code,
        std::string_view blockKey);
  explicit Tail1(const StandardBloc& owner) : m_owner(owner) {}  // to be read

  std::string_view GetCode() const;
  std::string_view GetFileName() const;
  std::string_view GetBlocKey() const;
  std::string_view GetPath() const { return m_path.Text(); }

  // The block that it names, if that is one of this part file; else null.
  StandardBloc* GetTargetBlock() const;

  // Gives it the new name if it has the old one.
  void RenameFile(std::string_view oldName, std::string_view newName);

  void Serialize(Flux& f);

  int32_t index = -1;  // among the associated files of its block, set by the block

 private:
  struct Parts {
    std::string_view prefix, fileName, blockKey;
  };
  Parts Split() const;  // three empty parts for a text that can't be split

  const StandardBloc& m_owner;
  PrefixedString<int32_t> m_referenceText;  // "2", code, file name, blank, block key
  PrefixedString<int32_t> m_path;
  Tab<UGDateExtended> m_dates;
};

namespace UGS {

// Stands for an object that isn't there: it has the tag and versions of the other one.
struct UnresolvedForeign : Named<"UnresolvedForeign", OM::VersionedObject> {};

// An extern link node. Records hold it as a link to a StorableObject.
struct Tail2 : Named<"ExternLinkNodes", OM::StorableObject> {
  Tail2() = default;
  Tail2(ShaPtr<Tail1> assocFile, ShaPtr<OM::StorableObject> object)
      : assocFile(std::move(assocFile)), object(std::move(object)) {}

  ShaPtr<Tail1> assocFile;
  int32_t assocFileIndex = -1;        // as read, among the associated files of the block
  ShaPtr<OM::StorableObject> object;  // of the other block, which keeps it alive and releases it

  // Looks for the object in a block of this part file.
  void ResolveForeign();

  void Serialize(Flux& f) override;
  // The same for a caller who has many links: with the target block of the associated file.
  void Serialize(Flux& f, StandardBloc* targetBlock);
  void ReleaseLinks(Flux&) override {
    assocFile = nullptr;
    object = nullptr;
  }

 private:
  int32_t StoredTag(StandardBloc* targetBlock);
};

}  // namespace UGS
}  // namespace Dtk_Ugw
