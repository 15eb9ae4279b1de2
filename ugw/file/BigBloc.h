// The blocks of a part file.
#pragma once

#include <cstdint>
#include <string_view>

#include "sources/util/BaseTypes/files/ByteRuns.h"
#include "ugw/serial/Flux.h"

namespace Dtk_Ugw {

class File;

enum class BlocType : uint32_t {
  kRM = 1,   // the record manager: geometry, bodies, layers, settings
  kCM = 3,   // features and their references
  kESS = 4,  // expressions
  kEmpty = 5,
  kOCC = 6,  // the assembly
  kFB = 9,   // a mesh
  kParasolid = 10,
  kOtherParasolid = 13,  // read only, as the next one
  kIM = 15,              // the instance manager
};

// A block belongs to its file and never outlives it. Records name it by its number, the UGID.
class BigBloc {
 public:
  BigBloc(File& file, uint32_t ugid, BlocType type) : m_file(file), m_ugid(ugid), m_type(type) {}
  BigBloc(const BigBloc&) = delete;
  BigBloc& operator=(const BigBloc&) = delete;
  virtual ~BigBloc() = default;

  File& GetFile() const { return m_file; }
  uint32_t UGID() const { return m_ugid; }
  BlocType Type() const { return m_type; }
  virtual std::string_view GetClassName() const = 0;

  // Gets exactly the bytes of the block, when all blocks of the file are there. 0 or a status code;
  // what could be read stays. May throw a FluxError.
  virtual int Read(RFlux f) = 0;
  virtual void Write(WFlux& f) = 0;  // appends; throws a FluxError for what the format can't hold
  // The rest of the block, where it is too large to be copied: bytes that lie in the block.
  virtual Dtk_ByteRuns GetBulk() const { return {}; }

  // Once the file is read, in two passes over all blocks: links to other blocks find their objects,
  // then the block gets ready to be filled.
  virtual void ResolveExternLinks() {}
  virtual void PrepareForSave() {}
  // Before the file is written, in two passes again: the block gets the last of its content and
  // answers 0 or a status code; then it gives its objects their order, numbers and tags.
  virtual int FinalizeForSave() { return 0; }
  virtual void ArrangeObjects() {}

 private:
  File& m_file;
  uint32_t m_ugid;
  BlocType m_type;
};

}  // namespace Dtk_Ugw
