#include "host/legacy/toolkit/CollectedPart.h"

#include <ranges>
#include <unordered_set>
#include <utility>

#include "host/common/FrameworkGeometry.h"
#include "host/common/Placements.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {
namespace {

bool IsLayer(int number) { return number >= 1 && number <= kLastLayer; }

}  // namespace

CollectedPart::CollectedPart(ToolkitState& toolkit, std::string path, int format, bool isMetric)
    : toolkit_(toolkit),
      path_(std::move(path)),
      format_(format),
      isMetric_(isMetric),
      workCsys_(AddObject({nullptr, Dtk_transfo()}).value) {}

// --- Tags and attributes ---

UGW_RESULT<UGW_TAG> CollectedPart::AddObject(Object object) {
  objects_.emplace(++toolkit_.lastTag, std::move(object));
  return {kDone, toolkit_.lastTag};
}

UGW_RESULT<UGW_TAG> CollectedPart::AddGeometry(NXDTKGeometryProxy::Content content) {
  const auto& proxy =
      geometry_.emplace_back(std::make_unique<NXDTKGeometryProxy>(std::move(content)));
  return AddObject({&proxy->Info(), proxy.get()});
}

// What isn't saved has no attributes, and takes them all the same.
template <class Change>
int CollectedPart::ChangeInfo(UGW_TAG tag, const Change& change) {
  const auto found = objects_.find(tag);
  if (found == objects_.end()) return kUnknownTag;
  if (found->second.info) change(*found->second.info);
  return kDone;
}

int CollectedPart::SetName(UGW_TAG object, const std::string& name) {
  return ChangeInfo(object, [&](Dtk_Info& info) { NXDTKSetName(info, Dtk_string(name).Units()); });
}

int CollectedPart::SetColor(UGW_TAG object, const RGBColor& colour) {
  return ChangeInfo(object, [&](Dtk_Info& info) { info.SetColor(NXDTKMakeColor(colour)); });
}

int CollectedPart::SetBlanked(UGW_TAG object, bool isBlanked) {
  return ChangeInfo(object, [&](Dtk_Info& info) { info.SetBlankedStatus(isBlanked); });
}

int CollectedPart::SetLayer(UGW_TAG object, int layer) {
  if (!IsLayer(layer)) return kBadArgument;
  return ChangeInfo(object, [&](Dtk_Info& info) { info.SetLayer(layer); });
}

// --- Layers and groups ---

int CollectedPart::SetLayerState(int layer, UGW_LAYER_STATE state) {
  if (!IsLayer(layer)) return kBadArgument;
  layers_.Show(layer, state == kLayerSelectable);
  return kDone;
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateLayerCategory(const UGW_LAYER_CATEGORY& category) {
  std::vector<int> numbers;
  for (int number = 1; number <= kLastLayer; ++number) {
    if (category.layers[static_cast<size_t>(number)]) numbers.push_back(number);
  }
  categories_.push_back({category.name, category.description, std::move(numbers)});
  return AddObject({});
}

UGW_RESULT<UGW_TAG> CollectedPart::CreateGroup(const UGW_GROUP& given) {
  auto group = std::make_unique<Group>(given.name);
  group->info->SetBlankedStatus(false);
  std::unordered_set<UGW_TAG> taken;
  for (const UGW_TAG tag : given.members) {
    const auto found = objects_.find(tag);
    if (found == objects_.end()) return {kUnknownTag};
    if (!taken.insert(tag).second) continue;
    if (auto* const* member = std::get_if<NXDTKGeometryProxy*>(&found->second.content)) {
      group->members.push_back(*member);
    } else if (auto* const* subgroup = std::get_if<Group*>(&found->second.content)) {
      group->subgroups.push_back(*subgroup);
    } else {
      return {kBadArgument};
    }
  }
  const auto& kept = groups_.emplace_back(std::move(group));
  return AddObject({kept->info, kept.get()});
}

// --- Settings ---

UGW_RESULT<UGW_DEFAULTS> CollectedPart::LoadDefaults(const std::string& path) {
  return {Dtk_string(path).FileExists() ? kDone : kBadArgument, {path}};
}

int CollectedPart::ApplyDefaults(const UGW_DEFAULTS& defaults) {
  coloursPath_ = defaults.path;
  return kDone;
}

int CollectedPart::SetAngleTolerance(double degrees) {
  tolerances_.angle = degrees;
  return kDone;
}

int CollectedPart::SetDistanceTolerance(double length) {
  tolerances_.distance = length;
  return kDone;
}

// --- Components ---

bool CollectedPart::Holds(const CollectedPart& other) const {
  if (!other.isComponent_) return &other == this;
  std::unordered_set<const CollectedPart*> seen{this};
  for (std::vector<const CollectedPart*> open{this}; !open.empty();) {
    const CollectedPart* part = open.back();
    open.pop_back();
    for (const Component& component : part->components_) {
      if (seen.insert(component.part).second) open.push_back(component.part);
    }
  }
  return seen.contains(&other);
}

UGW_RESULT<UGW_TAG> CollectedPart::AddComponent(const std::string& path, const std::string& name,
                                                const Matrix3d& matrix) {
  const auto found = toolkit_.openParts.find(path);
  if (found == toolkit_.openParts.end()) return {kBadArgument};
  CollectedPart& part = *found->second;
  const bool isOfOneKind =
      part.format_ == format_ && part.isMetric_ == isMetric_ &&
      StringUtil::ExtractBranchPath(path) == StringUtil::ExtractBranchPath(path_);
  const Dtk_transfo placement = NXDTKMakePlacement(matrix);
  if (!isOfOneKind || part.Holds(*this) || !NXDTKIsRigid(placement)) return {kBadArgument};

  const Dtk_InfoPtr info = Dtk_Info::Create();
  if (!name.empty()) info->SetName(name);
  part.isComponent_ = true;
  components_.push_back({&part, placement, info});
  return AddObject({info, {}});
}

// --- Into the file ---

// A group was made after those in it, so going backwards leads from the outside in.
void CollectedPart::DeclareGroups() {
  for (const auto& group : std::views::reverse(groups_)) {
    const bool isBlanked = group->info->GetBlankedStatus() != 0;
    for (Group* subgroup : group->subgroups) {
      subgroup->SetOuterPath(group->path);
      if (isBlanked) subgroup->info->SetBlankedStatus(true);
    }
    if (!isBlanked) continue;
    for (NXDTKGeometryProxy* member : group->members) member->Info().SetBlankedStatus(true);
  }
  GroupMemberships memberships;
  for (const auto& group : groups_) {
    for (NXDTKGeometryProxy* member : group->members) memberships.Add(*member, group->path);
    if (group->name.IsEmpty()) continue;
    toolkit_.losses->CheckWritten(DtkUgw_SetGroups(group->name, group->info), group->name.ToUtf8(),
                                  FileName());
  }
  memberships.Apply();
}

void CollectedPart::Write() {
  LossReport& losses = *toolkit_.losses;
  const UTF8String fileName = FileName();
  DeclareGroups();
  NXDTKWriteSettings(coloursPath_, tolerances_, fileName, losses);
  for (const auto& proxy : geometry_) {
    losses.CheckWritten(proxy->Write(), proxy->Info().GetName().ToUtf8(), fileName);
  }
  const Dtk_LayerInfosSetPtr categories =
      categories_.empty() ? nullptr : NXDTKMakeLayerSet(categories_);
  losses.CheckWritten(DtkUgw_SetLayers(categories, layers_.visible, layers_.selectable), "Layers",
                      fileName);
}

}  // namespace ZEK
