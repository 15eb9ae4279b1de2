// The kernel's array of records. It has no limit on its size, and calls CheckData before its size
// or its memory changes.
#pragma once

#include "include/tslib/IwTA.h"

template <class T>
class IwSArray : public IwArrayOf<T> {
 public:
  using IwArrayOf<T>::IwArrayOf;

  size_t Append(std::span<const T> other) {  // answers the new size
    this->InsertAt(this->size(), other);
    return this->size();
  }

  void Dump() const override {
    IwDumpFormatted("IwSArray size=%zu, alloc size=%zu  ", this->size(), this->GetAllocSize());
    IwObject::Dump();
  }

 private:
  size_t MostElements() const override { return SIZE_MAX; }
};
