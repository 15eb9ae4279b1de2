/*
 * Stores objects as a class number followed by their own fields, so that reading can have the
 * block create each object before its fields are filled. The same functions read, write and
 * release, depending on the mode of the Flux. The class name "NULL" means no object, and it also
 * ends a stack's list of classes.
 */
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw {
namespace {

// Null comes back only for "NULL"; a class that the block can't create throws instead.
ShaPtr<Serializable> NewSubObject(Flux& f, std::string_view className) {
  if (className == "NULL") return nullptr;
  auto object = f.block().NewSubObject(className);
  if (!object) throw FluxError(FluxError::kUnknownClass, std::string(className));
  return object;
}

}  // namespace

void TypeBloc::Serialize(Flux& f) {
  if (f.IsReleasing()) return;
  int16_t index = f.IsReading() ? int16_t{-1} : f.block().ClassIndex(className);
  f(index);
  if (f.IsReading()) className = f.block().ClassName(index);
}

void AnySubBloc::Serialize(Flux& f) {
  TypeBloc type;
  if (m_object) type.className = m_object->GetClassName();
  f(type);
  if (f.IsReading()) m_object = NewSubObject(f, type.className);
  if (m_object) f.Embedded(*m_object);
}

// The classes come first, the last item's before the others; then the items from the first on.
void StackSub::Serialize(Flux& f, std::string_view attributeName) {
  const bool hasValue = attributeName == "m_nextInstance";
  const bool isLink = attributeName == "m_reuseManagers";
  if (isLink || f.IsReleasing()) f(intercaledLink);
  if (isLink && !f.IsReleasing()) return;

  if (f.IsReading()) {
    items.clear();
    const auto classes = ReadClasses(f, hasValue);
    // For items A, B, C the file names the classes as C, B, A. Going backwards restores A, B, C,
    // the order in which the fields follow.
    for (auto className = classes.rbegin(); className != classes.rend(); ++className) {
      items.push_back(NewSubObject(f, *className));
      f.Embedded(*items.back());
    }
  } else {
    WriteClasses(f, hasValue);
    for (const auto& item : items) f.Embedded(*item);
  }
}

void StackSub::WriteClasses(Flux& f, bool hasValue) {
  for (auto item = items.rbegin(); item != items.rend(); ++item) {
    f(TypeBloc{(*item)->GetClassName()});
    // The flag is cleared on first use, so the value stands behind the first class only, and an
    // empty stack stores none.
    if (std::exchange(hasValue, false)) f(intercaledValue);
  }
  f(TypeBloc{});
}

std::vector<std::string_view> StackSub::ReadClasses(Flux& f, bool hasValue) {
  std::vector<std::string_view> classes;
  for (TypeBloc type; f(type), type.className != "NULL";) {
    classes.push_back(type.className);
    if (std::exchange(hasValue, false)) f(intercaledValue);
  }
  return classes;
}

}  // namespace Dtk_Ugw
