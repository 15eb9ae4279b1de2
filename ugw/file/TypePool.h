// The class table of a block: the names of its classes and optional attributes.
#pragma once

#include <vector>

#include "ugw/serial/Flux.h"
#include "ugw/serial/NameIndexTable.h"

namespace Dtk_Ugw::UGS {

// Names that are handed out live until the next Reset. An index from a file that names nothing
// throws a FluxError.
class TypePool {
 public:
  int16_t GetClassIndex(std::string_view name);  // adds a new name; -1 for "NULL"
  std::string_view GetClassName(int16_t index) const;
  int32_t GetAttributeIndex(std::string_view name);
  std::string_view GetAttributeName(int32_t index) const;

  // As read: the class itself, its base and so on to the root.
  std::vector<std::string_view> GetClassAncestry(int16_t index) const;

  int32_t ClassCount() const { return m_classes.Count(); }
  bool HasAttributes() const { return m_attributes.Count() > 0; }
  void Reset();

  void Read(RFlux& f, size_t classCount, bool hasAttributes);
  // Adds all ancestors, and writes each class as the built-in table describes it for this format.
  // Throws for a class that the table doesn't have.
  void Write(WFlux& f);

 private:
  void ReadOld(RFlux& f, bool hasAttributes);  // formats below 54
  void ReadNew(RFlux& f, bool hasAttributes);
  void AddBases(std::string_view name, int format);
  void WriteOld(WFlux& f);
  void WriteNew(WFlux& f);

  NameIndexTable m_classes, m_attributes;
  std::vector<int16_t> m_bases;
};

}  // namespace Dtk_Ugw::UGS
