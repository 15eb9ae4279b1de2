// All that a record may ask of the block in which it is read or written.
#pragma once

#include <cstdint>
#include <string_view>

#include "ugw/serial/Serializable.h"

namespace Dtk_Ugw {

// Names that are handed out live as long as the block. An index from a file that names nothing
// throws a FluxError, but for objects: their answer is null.
class BlockContext {
 public:
  virtual ~BlockContext() = default;

  virtual ShaPtr<Serializable> Object(int32_t index) = 0;  // objects, then extern link nodes
  virtual ShaPtr<Serializable> ObjectByTag(int32_t tag) = 0;
  virtual int32_t IndexOf(const Serializable& object) = 0;  // -1 unless the block holds this object
  virtual int32_t TagOf(const Serializable& object) = 0;    // likewise

  virtual int16_t ClassIndex(std::string_view name) = 0;      // adds a new name; -1 for "NULL"
  virtual std::string_view ClassName(int16_t index) = 0;      // "NULL" for -1
  virtual int32_t AttributeIndex(std::string_view name) = 0;  // adds a new name
  virtual std::string_view AttributeName(int32_t index) = 0;
  virtual std::string_view ChainString(int32_t index) = 0;

  // Null for a class that isn't known.
  virtual ShaPtr<Serializable> NewSubObject(std::string_view className) = 0;

  virtual bool HasBlock(uint32_t ugid) = 0;  // in the part file of this block
};

}  // namespace Dtk_Ugw
