// The root of the kernel's classes: a context, a type number and a dump.
//
// Every constructor takes the context first; it is null for an object on the stack. An object has
// to end before its context does.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <utility>

#include "include/tslib/IwStatus.h"

class IwContext;

enum class IwType : std::int32_t {
  kObject = 11001,
  kMapPtrToPtr = 12003,
  kSolutionArray = 12020,
  kArray = 12040,
  kAObject = 12060,
  kAttribute = 12070,
  kVector3dAttribute = 12072,
  kTree = 12200,
  kCurve = 14001,
  kLine = 14010,
  kCircle = 14021,
  kEllipse = 14022,
  kParabola = 14023,
  kHyperbola = 14024,
  kBSplineCurve = 14033,
  kHermiteCurve = 14034,
  kOffsetCurve = 14036,
  kProjectedCurve = 14037,
  kCurveCache = 14100,
};

enum class IwEvent : std::int32_t {
  kCopied = 0,       // with the copy as companion
  kFirstOfPair = 1,  // this and the next: from topology, with two companions
  kSecondOfPair = 2,
  kBeforeChange = 3,
  kAfterChange = 4,
  kCreated = 5,
  kBeforeDelete = 6,
};

class IwObject {
 public:
  explicit IwObject(IwContext* context = nullptr) : m_context(context) {}
  virtual ~IwObject() = default;

  IwContext* GetContext() const { return m_context; }

  virtual void NotifyAttributes(IwEvent, IwObject* = nullptr, IwObject* = nullptr) {}
  virtual IwType GetType() const { return IwType::kObject; }
  bool IsKindOf(IwType type) const;  // the class itself, or one of its bases
  virtual void Dump() const;
  virtual void CheckData() const {}  // makes data that are built when first needed

  // A block remembers its pool, so a plain delete gives it back there. A null context is reported.
  static void* operator new(std::size_t size, IwContext* context);
  static void* operator new(std::size_t size);
  static void operator delete(void* block, IwContext* context);
  static void operator delete(void* block);

 protected:
  IwObject(const IwObject&) = default;
  IwObject& operator=(const IwObject&) { return *this; }  // an object stays in its context

 private:
  IwContext* m_context;
};

// T(context, arguments...), from the context's pool.
template <class T, class... Arguments>
std::unique_ptr<T> IwNew(IwContext* context, Arguments&&... arguments) {
  return std::unique_ptr<T>(new (context) T(context, std::forward<Arguments>(arguments)...));
}

// A block for an object, from the C heap.
void* IwNewWithoutContext(std::size_t size);

// What containers in this context allocate from; the C heap for null.
std::pmr::memory_resource* IwMemoryOf(const IwContext* context);
