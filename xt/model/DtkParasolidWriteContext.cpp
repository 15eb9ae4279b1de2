/*
 * Turns the configuration into the options of one output and looks after what the output gathers
 * on its way. XtOptions::From sets the general options and leaves those of repair to
 * PreparationFrom. The context creates the root node when it is made, collects reports, failed
 * faces and placements while bodies are converted, and takes its marks off the faces when it ends.
 */
#include "xt/model/DtkParasolidWriteContext.h"

#include "geom/bridge/ConversionOptions.h"
#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"
#include "xt/model/DtkXtOutput.h"

namespace {

// The bits of WRITE_FACES.
constexpr int kFacesAsBodies = 1, kMergedOpenShells = 2;
constexpr int kAllSurfacesAsSplines = 4;  // a level of approximation

XtPreparationOptions PreparationFrom(const Dtk_Configuration& settings) {
  XtPreparationOptions options;
  // Zero or less counts as not set. The fallbacks here win over the initialisers of
  // XtPreparationOptions: 0.01 and 3 steps instead of 0.1 and 5.
  options.tolerance = settings.SEWING_TOL_MIN > 0 ? settings.SEWING_TOL_MIN : 0.001;
  options.largestTolerance = settings.SEWING_TOL_MAX > 0 ? settings.SEWING_TOL_MAX : 0.01;
  options.steps = settings.SEWING_ITERATION_NUMBER >= 1 ? settings.SEWING_ITERATION_NUMBER : 3;
  // Value mode is no repair and goes into XtOptions::isValueMode. The extra bit is dropped as
  // well, because only `settings.healing` decides on it.
  options.healing =
      static_cast<HealingOptions>(settings.HEALING) & ~(kHealInValueMode | kHealExtra);
  if (settings.healing) options.healing |= kHealExtra;
  options.splitsFacesAtKinks = settings.SPLIT_NOC2_FACES_MODE == 1;
  options.splitsPeriodicFaces = settings.SPLIT_PERIODIC_FACES == 1;
  // Merging bodies brings sewing along only while WRITE_FACES is 0; with 2, for instance,
  // SEW_FACES must ask for it. Healing rules it out in either case.
  options.sewsFaces = !settings.healing &&
                      (settings.SEW_FACES == 1 || (settings.MERGE_BODIES && !settings.WRITE_FACES));
  options.mergesByLayer = settings.MERGE_BODIES_BY_LAYER || settings.MERGE_BODIES;
  options.keepsNonManifoldEdges = settings.KEEP_NONMANIFOLD_TOPOLOGY == 1;
  const bool splitsFaces = options.splitsFacesAtKinks || options.splitsPeriodicFaces;
  // Has to follow the lines above, since it adds to the healing bits and replaces the steps: 4
  // sewing iterations and 2 offset repair steps give 2.
  if (!splitsFaces && settings.offsetRepairSteps != 0) {
    options.healing |= kHealOffsetFaces;
    options.steps = settings.offsetRepairSteps;
  }
  return options;
}

}  // namespace

XtOptions XtOptions::From(const Dtk_Configuration& configuration) {
  XtOptions options;
  options.isValueMode = static_cast<HealingOptions>(configuration.HEALING) & kHealInValueMode;
  // The two bits are independent, so 3 sets both options.
  options.writesFacesAsBodies = configuration.WRITE_FACES & kFacesAsBodies;
  options.mergesOpenShells = configuration.WRITE_FACES & kMergedOpenShells;
  // Only the value 1 switches these bodies off, and likewise the meshes below; 0 leaves both on.
  options.writesFacelessBodies = configuration.FILAIRE != 1;
  options.writesMeshes = configuration.WRITE_MESH_MODE != 1;
  // Values other than 0 keep the default, kXtAllAttributes.
  if (configuration.WRITE_BODY_ATTRIBUTES == 0) options.attributeLevel = kXtNamesAndColours;
  options.lastAttributeClass = configuration.WRITE_LAST_ATTRIBUT_CLASS;
  if (configuration.SURFACE_TO_NUBS == 1) options.approximationLevel = kAllSurfacesAsSplines;
  options.preparation = PreparationFrom(configuration);
  return options;
}

// The model is declared before `root` and thus exists already when its first node is made.
DtkParasolidWriteContext::DtkParasolidWriteContext()
    : root(&model.CreateNode(kXmtPointerListBlock, nullptr)) {}

DtkParasolidWriteContext::~DtkParasolidWriteContext() {
  // The pointers kept in m_failedFaces hold the attribute sets alive until their marks are gone.
  for (const Dtk_InfoPtr& info : m_failedFaces) info->RemoveAttribute(kXtFailedFaceMark);
}

void DtkParasolidWriteContext::Report(XtReport code, const Dtk_Entity& entity) {
  const Dtk_InfoPtr& info = entity.GetInfo();
  // An id of -1 counts as none, and the entity's own id steps in.
  Report(code, info && info->GetId() != -1 ? info->GetId() : static_cast<int32_t>(entity.GetId()));
}

// Faces may share their set, and then the mark would take the others along.
void DtkParasolidWriteContext::MarkFailedFace(Dtk_Entity& failed) {
  if (failed.EditInfo().ReferenceCount() > 1) failed.SetInfo(failed.GetInfo()->Clone());
  failed.GetInfo()->AddAttribute(kXtFailedFaceMark, 1);
  // Taken after a possible clone, so that the destructor finds the set that really has the mark.
  m_failedFaces.push_back(failed.GetInfo());
}

DtkXtNode& DtkParasolidWriteContext::AddInstance(DtkXtNode& assembly, DtkXtNode& part,
                                                 const Dtk_transfo* placement) {
  DtkXtNode& instance = model.CreateNode(kXmtInstance, nullptr);
  instance.ownRecordCount = 2;  // with its transform
  // The index is read before the placement is appended: with two transforms stored, the new one
  // gets 2. UINT32_MAX means no placement.
  instance.transformIndex =
      placement ? static_cast<uint32_t>(instanceTransforms.size()) : UINT32_MAX;
  if (placement) instanceTransforms.push_back(*placement);
  // The instance hangs in two lists, as a member of the assembly and as a reference to the part,
  // so it can be found from either side.
  assembly.FindOrAddAttribute(XtChain::kMember, XtList::kSubInstances).Append(&instance);
  part.FindOrAddAttribute(XtChain::kAcross, XtList::kReferringInstances).Append(&instance);
  return instance;
}
