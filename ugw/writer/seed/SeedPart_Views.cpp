// The eight standard views of the seed part, their cameras, and the layouts that show them.
#include <numbers>

#include "ugw/om/collections/Sets.h"
#include "ugw/om/geometry/GeometryParms.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/view/Camera.h"
#include "ugw/om/view/Views.h"
#include "ugw/writer/seed/SeedPart_Blocks.h"

namespace Dtk_Ugw::Seed {
namespace {

using namespace UGS;

// The values index both kViews and Views, so the three must keep the same order.
enum ViewName { kTop, kFront, kRight, kBack, kBottom, kLeft, kIsometric, kTrimetric };

struct StandardView {
  const char *name45, *name60;
  std::array<double, 3> x, y;
  double halfWidth, halfHeight, halfDepth, scale;  // they only frame the first picture

  // The third axis points from the target to the eye. For the front view, x = (1, 0, 0) and y =
  // (0, 0, 1) give (0, -1, 0): the camera stands on the negative Y side. x and y must be
  // perpendicular unit vectors.
  Dtk_transfo Orientation() const {
    const Dtk_dir right(x[0], x[1], x[2]), up(y[0], y[1], y[2]);
    return {right, up, right.CrossProduct(up), {}};
  }
};

constexpr double kHalfRoot2 = std::numbers::sqrt2 / 2;
// About 0.408, from a product because std::numbers has no root of 6. The isometric up direction is
// then (-0.408, 0.408, 0.816), whose squares add up to 1/6 + 1/6 + 4/6 = 1.
constexpr double kSixthRoot6 = std::numbers::sqrt2 * std::numbers::sqrt3 / 6;

// clang-format off
constexpr StandardView kViews[] = {
    {"TOP",     "Top",    {1, 0, 0},  {0, 1, 0},  kHalfWidth,  kHalfHeight, kHalfDepth,  0.2601534155},
    {"FRONT",   "Front",  {1, 0, 0},  {0, 0, 1},  kHalfWidth,  kHalfDepth,  707.7682305, 0.1473623282},
    {"RIGHT",   "Right",  {0, 1, 0},  {0, 0, 1},  kHalfHeight, kHalfDepth,  692.3657495, 0.1473623282},
    {"BACK",    "Back",   {-1, 0, 0}, {0, 0, 1},  kHalfWidth,  kHalfDepth,  707.7682305, 0.1473623282},
    {"BOTTOM",  "Bottom", {1, 0, 0},  {0, -1, 0}, kHalfWidth,  kHalfHeight, kHalfDepth,  0.2601534155},
    {"LEFT",    "Left",   {0, -1, 0}, {0, 0, 1},  kHalfHeight, kHalfDepth,  692.3657495, 0.1473623282},
    {"TFR-ISO", "Isometric", {kHalfRoot2, kHalfRoot2, 0}, {-kSixthRoot6, kSixthRoot6, 2 * kSixthRoot6},
     197.378546, 673.2309329, 701.5683711, 0.1499315268},
    {"TFR-TRI", "Trimetric", {0.6312190586476299, 0.7756046028744285, 0},
     {-0.2911768818262657, 0.2369717721699552, 0.9268551141815876},
     190.7696612, 710.6728823, 735.8321883, 0.142032353},
};
// clang-format on

// The records of one of them.
struct ViewRecords {
  ShaPtr<MATRIX> matrix;
  ShaPtr<Display::Camera> camera;
  ShaPtr<VIEW_base> view;
};
using Views = std::vector<ViewRecords>;  // by ViewName

JLTab<double> AxesOf(const StandardView& standard) {
  // z is computed and not kept in kViews, so it can't disagree with x and y. The nine numbers are
  // the axes one after the other.
  const Dtk_dir z = standard.Orientation().GetZdir();
  const auto &x = standard.x, &y = standard.y;
  return {x[0], x[1], x[2], y[0], y[1], y[2], z.x, z.y, z.z};
}

ShaPtr<POINT> AddPoint(const Records& records, const Dtk_pnt& position) {
  auto point = records.Add(PartList::kPoints, MakeShared<POINT>(position));
  point->rmeFlags = Records::kHelper;
  records.SetDefaultLook(*point);
  return point;
}

// In format 45 a camera links a copy that follows the point.
ShaPtr<POINT> AddCameraPoint(const Records& records, const Dtk_pnt& position) {
  // In format 45 this point becomes the source and a second one at the same position is returned.
  // With an eye and a target for each of eight cameras that makes 32 points, against 16 in format
  // 60.
  auto point = AddPoint(records, position);
  if (records.format != 45) {
    point->AddSubObject(MakeShared<OM::OptShortValue>("m_displayMarker", int16_t{1}));
    return point;
  }
  const auto source = MakeShared<POINT_extract_parms>();
  source->point = point;
  auto copy = AddPoint(records, position);
  // Makes the copy depend on the source. The camera gets the copy, so the source is reached
  // through this definition.
  copy->definition = source;
  return copy;
}

ShaPtr<Display::Camera> AddCamera(const Records& records, const StandardView& standard) {
  // The eye lies 0.1 beyond the front clipping plane: for the front view, 707.7682305 + 0.1 =
  // 707.8682305. The perspective must get the same distance as the eye point below.
  const double distance = standard.halfDepth + 0.1;
  const auto perspective = MakeShared<VIEW_perspective_relative>();
  perspective->values[0] = distance;

  auto camera = records.AddNew<Display::Camera>(PartList::kCameras);
  camera->GetOptPointerValue().SetName(records.ByFormat(standard.name45, standard.name60));
  camera->AddSubObject(MakeShared<OM::OptDoubleValues>("m_optTargetMatrix", AxesOf(standard)));
  camera->angle = 45;
  camera->scale = standard.scale;
  // Both planes are measured from the target, which is the origin, so they lie at equal distances
  // on either side of it.
  camera->frontZclip = standard.halfDepth;
  camera->backZclip = -standard.halfDepth;
  camera->values = {1, 1000};
  camera->perspective = perspective;
  // From the origin along the view's z axis, so the front view's eye is at about (0, -707.87, 0).
  camera->eye = AddCameraPoint(records, Dtk_pnt() + distance * standard.Orientation().GetZdir());
  camera->target = AddCameraPoint(records, Dtk_pnt());
  camera->numbers = {2, 0, 1, 2};
  camera->first = 0x0101;
  camera->second = 0x010100;
  return camera;
}

ViewRecords AddView(const Records& records, const StandardView& standard) {
  constexpr int16_t kCannedView = 7;

  const auto matrix = records.Add(PartList::kMatrices, MakeShared<MATRIX>(standard.Orientation()));
  matrix->SetRecordFlags(0, Records::kHelper, 1);
  const auto camera = AddCamera(records, standard);

  const auto shown = MakeShared<VIEW_canned>();
  shown->parameters = MakeShared<VIEW_parametric>();
  shown->perspective = MakeShared<VIEW_perspective_relative>();
  shown->camera = camera;

  const auto view = records.AddNew<VIEW_base>(PartList::kViews, kCannedView);
  view->GetOptPointerValue().AddLinkRecord(kOrientationArea, matrix);
  view->GetOptPointerValue().SetName(records.ByFormat(standard.name45, standard.name60));
  view->color = records.ByFormat<uint16_t>(2, 0);
  view->layer = 0;
  view->lineFont = 0;
  const double w = standard.halfWidth, h = standard.halfHeight, d = standard.halfDepth;
  // The limits come in pairs of low and high, symmetric about the centre, with the scale last. It
  // is the scale that the camera has, so the two must be changed together.
  view->values = {0, 0, 0, -w, w, -h, h, -d, d, standard.scale};
  view->shown = shown;
  // The view already reaches the camera through shown. The link back can only be set now, as the
  // camera had to exist first.
  camera->view = view;
  return {matrix, camera, view};
}

// Needs identity, and takes records as non-const because it stores workSystem for the settings.
void AddWorkSystem(Records& records) {
  auto system = MakeShared<CSYSTEM>(records.identity, Dtk_pnt());
  records.workSystem = records.Add(PartList::kCoordinateSystems, system, 1);
  // The system was built on the identity matrix, and that use has to be counted here.
  ++records.identity->cptLect;
  system->size = 1;
  system->flag = 0;
  system->color = records.ByFormat<uint16_t>(212, 124);
  system->lineWidth = Records::kThinWidth;
  system->flagBit6 = true;
}

// The window is a square around the origin.
constexpr double kEdge = 32000, kThird = kEdge / 3;

// A pane that names no limits fills the window, so the layouts give only the edges that differ:
// {.view = kFront, .right = 0} is the left half, from -32000 to 0.
struct Pane {
  ViewName view;
  double left = -kEdge, right = kEdge, bottom = -kEdge, top = kEdge;
};

// The view of the first pane is the main one.
template <class Layout>
ShaPtr<LAYOUT_base> AddLayout(const Records& records, const Views& views, std::string_view name,
                              std::initializer_list<Pane> panes) {
  // The comparison of types serves as the subtype: 1 for a LAYOUT_canned, 0 for a LAYOUT_base.
  auto layout = records.AddNew<Layout>(PartList::kLayouts, std::same_as<Layout, LAYOUT_canned>);
  layout->GetOptPointerValue().SetName(name);
  for (const Pane& pane : panes) {
    const auto member = MakeShared<LAYOUT_member_view>();
    member->window = {pane.left, pane.right, pane.bottom, pane.top};
    member->view = views[pane.view].view;
    // Tested before the member is added, so it holds for the first pane only. A layout without
    // panes, like "!DRAWING", gets no main view.
    if (layout->members.empty()) layout->mainView = member->view;
    layout->members.push_back(member);
  }
  return layout;
}

// What the window showed last: the trimetric view, framed like the one from the top.
ShaPtr<LAYOUT_view_cache> MakeViewCache(const ViewRecords& trimetric) {
  auto cache = MakeShared<LAYOUT_view_cache>();
  cache->values = {1, -kHalfWidth, kHalfWidth, -kHalfHeight, kHalfHeight};
  // A distance of its own, not the trimetric view's halfDepth of 735.8321883.
  cache->frontZclip = 702.0926346;
  cache->backZclip = -cache->frontZclip;
  const double step = 1 / kHalfWidth;
  // The first and third numbers scale the half sizes of the frame to the window's edge: kHalfWidth
  // * (kEdge / kHalfWidth) = 32000.
  cache->matrix = {kEdge / kHalfWidth, 0, kEdge / kHalfHeight, 0, 1, 0, step, 0, step, 0, step, 0};
  // The nine axis numbers fill places 3 to 11, so placement needs at least 12. The first three
  // keep their initial values.
  std::ranges::copy(AxesOf(kViews[kTrimetric]), cache->placement.begin() + 3);
  cache->perspective = MakeShared<VIEW_perspective_relative>();
  cache->view = trimetric.view;
  cache->camera = trimetric.camera;
  return cache;
}

// NX's own parts differ in the hash of the entry, so it isn't one of anything in the file. 0 goes
// with the first slot.
ShaPtr<LAYOUT_layout_cache> MakeLayoutCache(const ViewRecords& trimetric) {
  constexpr const char* kFunctions[] = {"LAYOUT__view_lookup_compare",
                                        "LAYOUT__view_object_compare", "LAYOUT__view_key_hash",
                                        "LAYOUT__view_object_hash"};

  const auto set = MakeShared<OM::OldHashSet>();
  for (size_t i = 0; i < set->functions.size(); ++i) set->functions[i].bytes = kFunctions[i];
  // The entry goes in first, at slot 0, and the resize then adds empty slots behind it. The hashes
  // get the same length, each 0, which suits an entry in slot 0. A second entry would need a real
  // hash and slot.
  set->slots = {MakeViewCache(trimetric)};
  set->slots.resize(OM::CountSlots(1));
  set->hashes.resize(set->slots.size());
  set->count = set->usedSlots = 1;
  set->slotCount = static_cast<int32_t>(set->slots.size());

  auto cache = MakeShared<LAYOUT_layout_cache>();
  cache->viewCaches = set;
  cache->view = trimetric.view;
  return cache;
}

void AddLayouts(Records& records, const Views& views) {
  const auto addCanned = [&](std::string_view name, std::initializer_list<Pane> panes) {
    return AddLayout<LAYOUT_canned>(records, views, name, panes);
  };
  // Must be stored before the settings are made, since format 45 links this layout from them.
  records.firstLayout = addCanned("L1", {{kTrimetric}});
  records.firstLayout->caches = {MakeLayoutCache(views[kTrimetric])};
  addCanned("L2", {{.view = kFront, .right = 0}, {.view = kRight, .left = 0}});
  addCanned("L3", {{.view = kTop, .bottom = 0}, {.view = kFront, .top = 0}});
  addCanned("L4", {{.view = kTop, .right = 0, .bottom = 0},
                   {.view = kFront, .right = 0, .top = 0},
                   {.view = kRight, .left = 0, .top = 0},
                   {.view = kIsometric, .left = 0, .bottom = 0}});
  // Three columns with borders at about -10667 and 10667, and two rows that meet at 0. The upper
  // row is trimetric, top, isometric; the lower one is left, front, right.
  addCanned("L6", {{.view = kTrimetric, .right = -kThird, .bottom = 0},
                   {.view = kLeft, .right = -kThird, .top = 0},
                   {.view = kTop, .left = -kThird, .right = kThird, .bottom = 0},
                   {.view = kFront, .left = -kThird, .right = kThird, .top = 0},
                   {.view = kIsometric, .left = kThird, .bottom = 0},
                   {.view = kRight, .left = kThird, .top = 0}});
  AddLayout<LAYOUT_base>(records, views, "!DRAWING", {})->flag = 1;
  // Kept for the drawing control of format 60, which links it.
  records.modelLayout = AddLayout<LAYOUT_base>(records, views, "!MODEL", {{kTop}});
}

}  // namespace

void AddViews(Records& records) {
  Views views;
  // One push for each row of kViews, in order, is what makes views[kTop] and the like valid.
  for (const StandardView& standard : kViews) views.push_back(AddView(records, standard));
  // The top view's axes are those of the model, so its matrix is the identity and no other is made
  // for it. AddWorkSystem builds on it, so this line can't move below that call.
  records.identity = views[kTop].matrix;
  AddWorkSystem(records);
  AddLayouts(records, views);
}

}  // namespace Dtk_Ugw::Seed
