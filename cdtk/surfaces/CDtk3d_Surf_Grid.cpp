// The grid and the box that a surface keeps.
#include <utility>

#include "cdtk/surfaces/CDtk3d_Surf.h"
#include "cdtk/surfaces/SampleGrid.h"

using FloatPnt = CDtkTools_FloatPnt;

// The grid is built on the first call and kept, so later calls cost nothing until ClearSampleGrid.
// The surface owns it: the pointer must not be held across a call that clears or replaces the
// grid. Null means that a direction is infinite or has no interval.
const SampleGrid* CDtk3d_Surf::BuildSampleGrid() const {
  if (m_grid) return m_grid.get();
  std::array<GridLines, 2> lines;
  for (const Along along : kBothDirections) {
    if (!Range(along).IsFinite() || Range(along).intervals < 1) return nullptr;
    lines[along] = GridLines::Of(Range(along), KnotDomain(along));
  }
  // The points have to be sampled before the next statement, which moves the lines away.
  std::vector<FloatPnt> points = SamplePoints(lines[kU].params, lines[kV].params);
  m_grid = std::make_shared<const SampleGrid>(std::move(lines), std::move(points));
  return m_grid.get();
}

std::vector<FloatPnt> CDtk3d_Surf::SamplePoints(std::span<const double> us,
                                                std::span<const double> vs) const {
  std::vector<FloatPnt> points;
  points.reserve(us.size() * vs.size());
  // u runs fastest: point k lies in column k % us.size() and row k / us.size(). OffsetSampleGrid
  // counts on this order.
  for (const double v : vs) {
    for (const double u : us) points.emplace_back(PointAt({u, v}));
  }
  return points;
}

void CDtk3d_Surf::ClearSampleGrid() {
  m_grid.reset();
  // The box is computed from the grid points, so it goes with them.
  m_box = {};
}

void CDtk3d_Surf::SetSampleGrid(std::span<const FloatPnt> points) {
  // New points are taken only in place of an existing grid with the same count, and in the same
  // order; otherwise the call changes nothing.
  if (!m_grid || points.size() != m_grid->Points().size()) return;
  m_grid = std::make_shared<const SampleGrid>(m_grid->Lines(),
                                              std::vector(points.begin(), points.end()));
  m_box = {};
}

CDtk3d_SampleCounts CDtk3d_Surf::GetSampleCounts(const CDtk3d_SampleRequest&) const {
  // Three intervals have four grid lines. The request plays no part here.
  return {{Range(kU).intervals + 1, Range(kV).intervals + 1}};
}

const CDtk3d_Box& CDtk3d_Surf::GetBoundingBox() const {
  // The box is computed when first asked for. The reference is to the kept box itself, so a later
  // move or clearing shows through it.
  if (!m_box.valid) m_box = ComputeBoundingBox();
  return m_box;
}

CDtk3d_Box CDtk3d_Surf::ComputeBoundingBox() const {
  constexpr double kRoomForBulges = 1.2;
  CDtk3d_Box box;
  // Without a grid the box is returned with no point added.
  if (const SampleGrid* grid = BuildSampleGrid()) {
    for (const FloatPnt& point : grid->Points()) box.AddPoint(point.Widened());
    // The samples lie on the surface, but the surface can bulge out between them, so the box grows
    // about its centre: a side of 10 becomes 12.
    box.ScaleAboutCenter(kRoomForBulges);
  }
  return box;
}

// Moves

// `move` is given the points in their order.
void CDtk3d_Surf::MoveGridPoints(const auto& move) {
  // The box is dropped even when there is no grid, since the surface has moved all the same.
  m_box = {};
  if (!m_grid) return;
  // The grid is const and held by a shared pointer, so a copy of the points is moved and put into
  // a new grid. The lines are reused, because a move in space leaves the parameters as they were.
  std::vector points(m_grid->Points().begin(), m_grid->Points().end());
  for (FloatPnt& point : points) move(point);
  m_grid = std::make_shared<const SampleGrid>(m_grid->Lines(), std::move(points));
}

void CDtk3d_Surf::TranslateSampleGrid(const Dtk_dir& vector) {
  MoveGridPoints([&](FloatPnt& p) { p.Translate(vector); });
}

void CDtk3d_Surf::RotateSampleGrid(const Dtk_Axis& axis, double angle) {
  // The matrix holds only the turn; the axis point is supplied for each point below.
  const auto rotation = CDtk3d_Matrix::Rotation(axis.direction, angle);
  MoveGridPoints([&](FloatPnt& p) { p.TransformAbout(axis.point, rotation); });
}

void CDtk3d_Surf::MirrorSampleGrid(const Dtk_Plane& plane) {
  MoveGridPoints([&](FloatPnt& p) { p.MirrorAboutPlane(plane); });
}

void CDtk3d_Surf::ScaleSampleGrid(const Dtk_pnt& centre, double factor) {
  MoveGridPoints([&](FloatPnt& p) { p = p.ScaledAbout(centre, factor); });
}

void CDtk3d_Surf::TransformSampleGrid(const CDtk3d_Matrix& matrix) {
  MoveGridPoints([&](FloatPnt& p) { p.Transform(matrix); });
}

void CDtk3d_Surf::ScaleSampleGridAxes(const Dtk_dir& factors) {
  MoveGridPoints([&](FloatPnt& p) { p = p.ScaledAxes(factors); });
}

void CDtk3d_Surf::ScaleSampleGridInFrame(const Dtk_pnt::ScalingFrame& frame) {
  MoveGridPoints([&](FloatPnt& p) { p.ScaleInFrame(frame); });
}

void CDtk3d_Surf::OffsetSampleGrid(double distance) {
  // A negligible distance leaves both the grid and the box alone.
  if (std::abs(distance) < cdtk::kTolerance) return;
  size_t k = 0;
  MoveGridPoints([&](FloatPnt& p) {
    // The index k finds the parameters of each point again: with 4 columns, point 6 is in column 2
    // of row 1. m_grid is still the old grid here, as MoveGridPoints replaces it only after the
    // last point.
    const size_t columns = m_grid->Lines(kU).params.size();
    p.Translate(distance * Normal(m_grid->ParamsAt({k % columns, k / columns})));
    ++k;
  });
}
