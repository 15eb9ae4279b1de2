// All record classes by their stored names.
//
// How to write a record class
//  1. A struct in the file of its family, with its name and base in its head, and its members as
//     plain data, each with its first value:
//
//       // A datum plane.
//       struct DPLANE : Named<"UGS::DPLANE", SO> {
//         double size = 1;
//         SubBloc<OM::SubObject> definition;
//         int8_t flagA = 0, flagB = 0;
//
//         void Serialize(Flux& f) override;
//       };
//
//  2. Its serialiser names the members in the order of the file, the base first. The same sequence
//     reads, writes and empties the links:
//
//       void DPLANE::Serialize(Flux& f) {
//         SO::Serialize(f);
//         f(size, definition);
//         if (f.format() == 60) f(constant<int32_t>(0));
//         f(flagA, flagB);
//       }
//
//  3. When other objects get into the file through it, it names them:
//
//       void CollectReferencedObjects(ReferencedObjects& objects) const override {
//         objects.Add(firstLink, tableOfLinks);
//       }
//
//     Only pointers to objects that the serialiser doesn't pass need a ReleaseLinks of their own.
//  4. Its line in the list of its family: `Creatable<DPLANE>()`, or `BaseOnly<SO>()` for a class
//     whose objects are never made by that name. The default constructor makes what reading fills.
//
// Objects are made with MakeShared and cast with DynamicCast (serial/ShaPtr.h). A member that holds
// many items is one of serial/Tables.h, so that it lies beside its record.
//
// tests/ugw/om/AllRecordsTest.cpp tries every class of the lists.
#pragma once

#include <span>
#include <vector>

#include "ugw/om/registry/UnreadBloc.h"

namespace Dtk_Ugw::UGS {

struct ClassEntry {
  std::string_view name, base;
  ShaPtr<Serializable> (*make)();  // null: objects of this class are never made by its name
  // For a record of another class that is read as this one; null for sub-objects.
  ShaPtr<OM::StorableObject> (*makeUnread)(std::string_view className);
};

template <class T>
constexpr ClassEntry BaseOnly() {
  // A block makes all its objects before it reads one, and a few damaged bytes can ask for many.
  static_assert(sizeof(T) <= 4096, "large members are made when they have been read");

  ClassEntry entry{T::kClassName, T::Base::kClassName, nullptr, nullptr};
  if constexpr (std::derived_from<T, OM::StorableObject> && std::default_initializable<T>) {
    entry.makeUnread = [](std::string_view className) -> ShaPtr<OM::StorableObject> {
      return MakeShared<UnreadBloc<T>>(className);
    };
  }
  return entry;
}

template <class T>
constexpr ClassEntry Creatable() {
  ClassEntry entry = BaseOnly<T>();
  entry.make = []() -> ShaPtr<Serializable> { return MakeShared<T>(); };
  return entry;
}

// One list for each family, in a file of the same name in its folder.
std::span<const ClassEntry> BaseClasses();
std::span<const ClassEntry> PartClasses();
std::span<const ClassEntry> AttributeClasses();
std::span<const ClassEntry> SolidClasses();
std::span<const ClassEntry> FeatureClasses();
std::span<const ClassEntry> GeometryClasses();
std::span<const ClassEntry> MaterialClasses();
std::span<const ClassEntry> CollectionClasses();
std::span<const ClassEntry> AssemblyClasses();
std::span<const ClassEntry> AnnotationClasses();
std::span<const ClassEntry> DrawingClasses();
std::span<const ClassEntry> DisplayClasses();
std::span<const ClassEntry> ViewClasses();
std::span<const ClassEntry> FacetClasses();

const std::vector<ClassEntry>& AllClasses();
const ClassEntry* FindClass(std::string_view name);  // null for a name that isn't in the lists

}  // namespace Dtk_Ugw::UGS
