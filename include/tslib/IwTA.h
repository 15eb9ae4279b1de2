// The kernel's array: a vector in the memory of a context. New cells are zero. Indices are not
// checked. It converts to std::span, which is what functions take.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <span>
#include <type_traits>
#include <vector>

#include "include/tslib/IwObject.h"
#include "include/tslib/IwVector3d.h"

// What IwTA, IwSArray and the array of solutions have in common.
template <class T>
class IwArrayOf : public IwObject {
 public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  explicit IwArrayOf(IwContext* context = nullptr)
      : IwObject(context), m_elements(IwMemoryOf(context)) {}
  // The buffer, which may be null, gives the first elements and isn't kept.
  IwArrayOf(size_t capacity, const T* buffer, size_t size) : IwArrayOf() {
    m_elements.reserve(capacity);
    m_elements.resize(size);
    if (buffer) std::copy_n(buffer, size, begin());
  }
  // A copy has no context; an array that is assigned to keeps its own.
  IwArrayOf(const IwArrayOf& other)
      : IwObject(), m_elements(other.m_elements, IwMemoryOf(nullptr)) {}
  IwArrayOf(IwArrayOf&&) = default;
  IwArrayOf& operator=(const IwArrayOf&) = default;
  IwArrayOf& operator=(IwArrayOf&&) = default;

  IwType GetType() const override { return IwType::kArray; }

  T* begin() { return m_elements.data(); }
  T* end() { return begin() + size(); }
  const T* begin() const { return m_elements.data(); }
  const T* end() const { return begin() + size(); }
  size_t size() const { return m_elements.size(); }
  bool empty() const { return m_elements.empty(); }

  T& operator[](size_t index) { return m_elements[index]; }
  const T& operator[](size_t index) const { return m_elements[index]; }
  T GetAt(size_t index) const { return m_elements[index]; }
  void SetAt(size_t index, const T& value) { m_elements[index] = value; }
  T& GetLast() { return m_elements.back(); }
  const T& GetLast() const { return m_elements.back(); }
  size_t GetSize() const { return size(); }
  size_t GetAllocSize() const { return m_elements.capacity(); }
  T* GetData() { return begin(); }
  const T* GetData() const { return begin(); }

  // Size 0 gives the memory back. A size beyond the class's limit is ignored here, and makes the
  // other operations throw std::bad_alloc.
  void ReSize(size_t count) {
    CheckData();
    if (count == 0) return SetAllocSize(0);
    if (count <= MostElements()) m_elements.resize(count);
  }
  // Room for exactly so many; elements beyond them go.
  void SetAllocSize(size_t count) {
    if (count == GetAllocSize()) return;
    std::pmr::vector<T> moved(m_elements.get_allocator());
    moved.reserve(count);
    moved.assign(begin(), begin() + std::min(count, size()));
    m_elements.swap(moved);
  }
  size_t Add(const T& value) {  // answers its index
    if (size() == GetAllocSize() || size() >= kIwMostElements) BeforeGrowingTo(size() + 1);
    m_elements.push_back(value);
    return size() - 1;
  }
  void Copy(std::span<const T> other) {
    BeforeGrowingTo(other.size());
    m_elements = std::pmr::vector<T>(other.begin(), other.end(), m_elements.get_allocator());
  }
  void InsertAt(size_t index, T value, size_t count = 1) {
    BeforeGrowingTo(std::max(index, size()) + count);
    m_elements.insert(PlaceAt(index), count, value);
  }
  void InsertAt(size_t index, std::span<const T> other) {
    BeforeGrowingTo(std::max(index, size()) + other.size());
    if (!other.empty()) m_elements.insert(PlaceAt(index), other.begin(), other.end());
  }
  void SetAtGrow(size_t index, T value) {
    BeforeGrowingTo(index + 1);
    if (index >= size()) m_elements.resize(index + 1);
    m_elements[index] = std::move(value);
  }
  // As many of them as there are; answers the new size.
  size_t RemoveAt(size_t index, size_t count = 1) {
    CheckData();
    if (index >= size()) return size();
    m_elements.erase(PlaceAt(index), PlaceAt(index + std::min(count, size() - index)));
    return size();
  }
  void RemoveLast() { m_elements.pop_back(); }
  void RemoveAll() { m_elements.clear(); }
  void ReleaseMemory() { ReSize(0); }

 protected:
  static constexpr size_t kIwMostElements = 99'999'999;
  virtual size_t MostElements() const { return kIwMostElements; }

 private:
  void BeforeGrowingTo(size_t count) const {
    CheckData();
    if (count > MostElements()) throw std::bad_alloc();
  }
  auto PlaceAt(size_t index) {
    if (index > size()) m_elements.resize(index);
    return m_elements.begin() + static_cast<std::ptrdiff_t>(index);
  }

  std::pmr::vector<T> m_elements;
};

template <class T>
class IwTA : public IwArrayOf<T> {
 public:
  using IwArrayOf<T>::IwArrayOf;
  IwTA() = default;
  IwTA(std::initializer_list<T> elements) { this->Copy(elements); }
  explicit IwTA(std::span<const T> elements) { this->Copy(elements); }

  size_t Push(const T& value) { return this->Add(value); }
  std::optional<T> Pop() {
    if (this->empty()) return std::nullopt;
    std::optional<T> last = this->GetLast();
    this->RemoveLast();
    return last;
  }
  size_t Append(std::span<const T> other) {  // answers the index of the first
    const size_t first = this->size();
    this->InsertAt(first, other);
    return first;
  }

  // Points are equal within rounding, everything else exactly.
  std::optional<size_t> FindElement(const T& value) const {
    for (size_t i = 0; i < this->size(); ++i) {
      if (AreEqual((*this)[i], value)) return i;
    }
    return std::nullopt;
  }
  bool AddUnique(const T& value) {
    if (FindElement(value)) return false;
    this->Add(value);
    return true;
  }
  IwTA Intersect(std::span<const T> other) const {  // in the other's order, with its repetitions
    IwTA common;
    for (const T& value : other) {
      if (FindElement(value)) common.Add(value);
    }
    return common;
  }

  void Reverse(size_t from, size_t to) { std::reverse(this->begin() + from, this->begin() + to); }
  void Rotate(size_t first) { std::rotate(this->begin(), this->begin() + first, this->end()); }
  // From records of so many values each to one run for each value.
  void Transpose(size_t values) {
    const IwTA records = *this;
    const size_t count = this->size() / values;
    for (size_t i = 0; i < count * values; ++i)
      (*this)[i % values * count + i / values] = records[i];
  }

  void Dump() const override {
    IwDumpFormatted("IwTArray size=%zu, alloc size=%zu  ", this->size(), this->GetAllocSize());
    IwObject::Dump();
    for (size_t i = 0; i < this->size(); ++i) DumpElement(i, (*this)[i]);
  }

 private:
  static bool AreEqual(const T& stored, const T& value) {
    if constexpr (std::is_same_v<T, IwVector3d>) {
      const IwVector3d d = stored - value;
      return std::abs(d.x) + std::abs(d.y) + std::abs(d.z) <
             IwZeroBeside(stored.LargestCoordinate());
    } else {
      return stored == value;
    }
  }

  static void DumpElement([[maybe_unused]] size_t i, [[maybe_unused]] const T& e) {
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
      IwDumpFormatted("\t[%zu] = %ld\n", i, static_cast<long>(e));
    } else if constexpr (std::is_same_v<T, float>) {
      IwDumpFormatted("\t[%zu] = %8.8f\n", i, static_cast<double>(e));
    } else if constexpr (std::is_same_v<T, double>) {
      IwDumpFormatted("\t[%zu] = %16.16f\n", i, e);
    } else if constexpr (std::is_pointer_v<T>) {
      IwDumpFormatted("\t[%zu] = 0x%016zX\n", i, reinterpret_cast<std::uintptr_t>(e));
    } else if constexpr (std::is_same_v<T, IwVector3d>) {
      IwDumpFormatted("\t[%zu] = [%16.16f, %16.16f, %16.16f]\n", i, e.x, e.y, e.z);
    } else if constexpr (std::is_same_v<T, IwVector2d>) {
      IwDumpFormatted("\t[%zu] = [%16.16f, %16.16f]\n", i, e.x, e.y);
    }
  }
};
