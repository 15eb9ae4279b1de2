/*
 * Joins the lists of the class families into one vector, and finds an entry by its stored name
 * through an index over it. Both are made at the first call and kept.
 */
#include "ugw/om/registry/ClassCatalogue.h"

#include <unordered_map>

namespace Dtk_Ugw::UGS {

const std::vector<ClassEntry>& AllClasses() {
  static const std::vector<ClassEntry> all = [] {
    std::vector<ClassEntry> classes;
    for (const auto& family :
         {BaseClasses(), PartClasses(), AttributeClasses(), SolidClasses(), FeatureClasses(),
          GeometryClasses(), MaterialClasses(), CollectionClasses(), AssemblyClasses(),
          AnnotationClasses(), DrawingClasses(), DisplayClasses(), ViewClasses(), FacetClasses()}) {
      classes.insert(classes.end(), family.begin(), family.end());
    }
    return classes;
  }();
  return all;
}

const ClassEntry* FindClass(std::string_view name) {
  static const auto index = [] {
    std::unordered_map<std::string_view, const ClassEntry*> entries;
    // The index points into the vector, which therefore must not change afterwards. If a name
    // occurs twice, emplace keeps the first entry.
    for (const ClassEntry& entry : AllClasses()) entries.emplace(entry.name, &entry);
    return entries;
  }();
  const auto found = index.find(name);
  return found == index.end() ? nullptr : found->second;
}

}  // namespace Dtk_Ugw::UGS
