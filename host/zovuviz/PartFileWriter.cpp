/*
 * Writes a component tree as part files, depth first from the file's first child. One writer
 * session spans the run: groups are declared first, then Fill writes a component and calls Place
 * for its instances, and Place opens the part, calls Fill again if the component is new, and
 * closes it. The set of written components, shared by both, keeps shared parts from being filled
 * twice and drives the progress. Failures to start, open or end throw, while unusable instances
 * are reported as losses and skipped.
 */
#include "host/zovuviz/PartFileWriter.h"

#include <unordered_set>

#include "host/common/GroupPaths.h"
#include "host/common/LayerNumbers.h"
#include "host/common/Placements.h"
#include "host/common/WriterCalls.h"
#include "host/zovuviz/LayerAssignment.h"
#include "host/zovuviz/NXDTKComponentExporter.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {
namespace {

class PartFileWriter {
 public:
  PartFileWriter(CollectedModel& model, const NXDTKComponentExporter& root)
      : model_(model), root_(root), layers_(NXDTKAssignLayers(model)) {}

  void Write(const IFile& file) {
    WriterSession session;
    const PartFileSettings& settings = model_.Settings();
    if (!session.Start(root_.FilePath(), settings.format, settings.isMetric))
      ThrowCannotWrite(root_.FilePath());
    DeclareGroups();
    // The root is never opened through Place, so it is entered here; progress then starts at 1.
    written_.insert(&root_);
    Fill(root_, NXDTKMakeLayerSet(NXDTKLayerCategories(file)));
    // A failure at the end can concern a part other than the root, so the writer is asked which
    // one.
    if (!session.End()) ThrowCannotWrite(DtkUgw_FailedPart().ToUtf8());
  }

 private:
  // All groups stand in the root part. Their members, wherever they are, name them by path.
  void DeclareGroups() {
    GroupMemberships memberships;
    for (const auto& [id, group] : model_.Groups()) {
      // A group without a name isn't declared, but its members are still collected under its path.
      if (!group.name.IsEmpty()) {
        root_.Check(DtkUgw_SetGroups(group.name, group.info), group.name.ToUtf8());
      }
      for (const UTF8String& member : group.members) {
        for (const NXDTKGeometryProxyPtr& proxy : model_.GeometryProxies(member)) {
          memberships.Add(*proxy, group.path);
        }
      }
    }
    // Applied after the loop, when a proxy that is in several groups has been added for each, and
    // before Fill writes any component.
    memberships.Apply();
  }

  void Fill(const NXDTKComponentExporter& component, const Dtk_LayerInfosSetPtr& categories) {
    component.Write();
    component.Check(DtkUgw_SetLayers(categories, layers_.visible, layers_.selectable), "Layers");
    model_.Events().ReportProgress("Writing part files", written_.size(), model_.ComponentCount());
    for (const NXDTKInstance* instance : component.Instances()) Place(*instance);
  }

  // A component is filled where it comes first. After that the writer only needs its places.
  void Place(const NXDTKInstance& instance) {
    const NXDTKComponentExporter* component = model_.ComponentExporter(instance.componentId);
    if (!component) {
      model_.ReportLoss(instance.info->GetName().ToUtf8(),
                        "places an unknown component, " + instance.componentId.Value());
      return;
    }
    // Tested before the part is opened, so that the early return leaves no part open.
    if (!NXDTKIsRigid(instance.placement)) {
      model_.ReportLoss(instance.info->GetName().ToUtf8(),
                        "a placement of " + component->FileName().Value() +
                            " that scales, mirrors or is undefined");
      return;
    }
    // The writer refuses any other part that contains itself, but would take this for a new one.
    if (component == &root_) ThrowCannotWrite(root_.FilePath());
    const int status =
        DtkUgw_OpenPart(component->FileName().Value(), instance.placement, instance.info);
    if (status != dtkNoError) ThrowCannotWrite(component->FilePath());
    // The insertion succeeds only once per component: placed three times, it is opened and closed
    // three times but filled once. Only the root gets layer categories.
    if (written_.insert(component).second) Fill(*component, nullptr);
    component->Check(DtkUgw_ClosePart(), component->FileName());
  }

  CollectedModel& model_;
  const NXDTKComponentExporter& root_;
  const LayerStates layers_;
  std::unordered_set<const NXDTKComponentExporter*> written_;
};

}  // namespace

void NXDTKWriteFile(CollectedModel& model, const IFile& file) {
  const NXDTKComponentExporter* root =
      file.ChildCount() > 0 ? model.ComponentExporter(file.ChildAt(0)) : nullptr;
  if (!root) ThrowCannotWrite(model.FileNames().RootPath());
  // Starts at 1 because child 0 is the root; with three children, two losses are reported.
  for (size_t i = 1; i < file.ChildCount(); ++i) {
    const NXDTKComponentExporter* further = model.ComponentExporter(file.ChildAt(i));
    model.ReportLoss(further ? further->FileName() : file.ChildAt(i), "is a second root component");
  }
  PartFileWriter(model, *root).Write(file);
}

}  // namespace ZEK
