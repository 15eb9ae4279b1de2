/*
 * Answers where an object stands in the type tree, and gives objects their memory. Each block
 * begins with a header that names its pool, so delete finds the way back without a context; the
 * pool must outlive the object.
 */
#include "include/tslib/IwObject.h"

#include "include/tslib/IwContext.h"
#include "sources/tslib/base/IwMemory.h"

namespace {

// The root is its own base.
IwType BaseOf(IwType type) {
  using enum IwType;
  switch (type) {
    case kCircle:
      return kEllipse;
    case kLine:
    case kEllipse:
    case kParabola:
    case kHyperbola:
      return kBSplineCurve;
    case kBSplineCurve:
    case kHermiteCurve:
    case kOffsetCurve:
    case kProjectedCurve:
      return kCurve;
    case kCurve:
      return kAObject;
    case kVector3dAttribute:
      return kAttribute;
    default:
      return kObject;
  }
}

struct alignas(std::max_align_t) PoolHeader {
  IwMemPool* pool;
};

void* NewBlock(size_t size, IwMemPool* pool) {
  return new (IwAlloc(sizeof(PoolHeader) + size, 1, pool)) PoolHeader{pool} + 1;
}

}  // namespace

bool IwObject::IsKindOf(IwType type) const {
  // Climbs towards the root: a circle asked for kLine passes kEllipse, kBSplineCurve, kCurve and
  // kAObject, then ends at kObject with false. Without that stop the loop would run forever.
  for (IwType own = GetType(); own != type; own = BaseOf(own)) {
    if (own == IwType::kObject) return false;
  }
  return true;
}

void IwObject::Dump() const {
  IwDumpFormatted("  Type = %d, Context = %x", static_cast<int>(GetType()), IwLow32(m_context));
  if (m_context) IwDumpFormatted("  Memory Pool = %x", IwLow32(m_context->GetMemPool()));
  IwDumpLine(" \n");
}

void* IwNewWithoutContext(size_t size) { return NewBlock(size, nullptr); }

void* IwObject::operator new(size_t size, IwContext* context) {
  if (!context) IwReportStatus(IwStatus::kError);
  return NewBlock(size, context ? context->GetMemPool() : nullptr);
}

void* IwObject::operator new(size_t size) { return IwNewWithoutContext(size); }

// The language calls this one when a constructor throws after the matching new.
void IwObject::operator delete(void* block, IwContext*) { operator delete(block); }

void IwObject::operator delete(void* block) {
  if (!block) return;
  PoolHeader* header = static_cast<PoolHeader*>(block) - 1;
  IwFree(header, header->pool);
}
