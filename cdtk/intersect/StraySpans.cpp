#include "cdtk/intersect/StraySpans.h"

#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Polygon.h"

using namespace cdtk;

namespace {

double DistanceToChord(const Dtk_pnt& point, const Dtk_pnt& from, const Dtk_pnt& to) {
  const Dtk_dir chord = to - from;
  const double square = chord.SquareNorm();
  const double share =
      square > 0 ? std::clamp((point - from).DotProduct(chord) / square, 0.0, 1.0) : 0;
  return Distance(from + share * chord, point);
}

void RemoveSeamJumps(const CDtk3d_Surf& surface, std::vector<Dtk_2dpnt>& uvs) {
  for (const Along along : kBothDirections) {
    const double length = surface.Range(along).WrapLength();
    for (size_t i = 1; length > 0 && i < uvs.size(); ++i) {
      double& value = Coordinate(uvs[i], along);
      value -= length * std::round((value - Coordinate(uvs[i - 1], along)) / length);
    }
  }
}

void MarkStraySpans(const CDtk3d_Surf& surface, std::vector<Dtk_2dpnt> uvs,
                    std::span<const Dtk_pnt> points, double tolerance, std::vector<bool>& strays) {
  RemoveSeamJumps(surface, uvs);
  const auto pcurve = CDtk2d_Polygon::Make(uvs);
  // Points that coincide in (u, v) have no span of their own.
  if (!pcurve || pcurve->Nodes().size() != points.size()) return;
  for (size_t i = 0; i < strays.size(); ++i) {
    strays[i] = strays[i] || std::ranges::any_of(std::array{0.25, 0.5, 0.75}, [&](double share) {
                  const Dtk_pnt image =
                      surface.PointAt(pcurve->PointAt(static_cast<double>(i) + share));
                  return DistanceToChord(image, points[i], points[i + 1]) > tolerance;
                });
  }
}

}  // namespace

std::vector<bool> CDtkIntSf_StraySpans(const std::array<const CDtk3d_Surf*, 2>& surfaces,
                                       std::span<const CDtk3d_ParamPair> uvs,
                                       std::span<const Dtk_pnt> points, double tolerance) {
  std::vector<bool> strays(points.size() - 1);
  for (const size_t side : {0u, 1u}) {
    if (!surfaces[side]) continue;
    std::vector<Dtk_2dpnt> onSide;
    for (const CDtk3d_ParamPair& uv : uvs) onSide.push_back(uv[side]);
    MarkStraySpans(*surfaces[side], std::move(onSide), points, tolerance, strays);
  }
  return strays;
}
