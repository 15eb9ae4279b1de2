#include "cdtk/faces/EnclosedVolume.h"

#include <algorithm>
#include <limits>

#include "cdtk/curves2d/NodeCurve.h"
#include "cdtk/faces/NaturalBoundary.h"
#include "cdtk/nurbs/CDtk2d_CNurbs.h"
#include "cdtk/surfaces/CDtk3d_SMesh.h"
#include "cdtk/surfaces/Winding.h"
#include "cdtk/surfaces/nurbs/CDtk3d_SNurbs.h"
#include "cdtk/surfaces/swept/CDtk3d_ProfileSurf.h"
#include "cdtk/surfaces/swept/CDtk3d_SRuled.h"
#include "numeric/BracketedRoot.h"
#include "numeric/Quadrature.h"

namespace {

using cdtk::Coordinate;
using cdtk::kTolerance;

// In a piece. Six serve a quarter turn, or one span of a rational curve.
constexpr int kGaussPoints = 6;
constexpr int kFewGaussPoints = 3;  // for the short spans of a pcurve that has many
constexpr size_t kManySpans = 32;
constexpr double kSmoothTurn = cdtk::kPi / 2;
constexpr double kNoNaturalBound = 1e9;

// Parameters of a curve, or of one direction of a surface, between which it is smooth.
struct Breaks {
  std::vector<double> knots{};  // they rise
  double period = 0;
  double longest = std::numeric_limits<double>::infinity();
  int gaussPoints = kGaussPoints;  // in each piece

  // The end of the smooth piece that starts at `from`, on the way up to `to`.
  double NextAfter(double from, double to) const {
    double next = from + longest;
    if (!knots.empty()) {
      const double first = knots.front(), reached = from + kTolerance;
      const double shift = period > 0 ? period * std::floor((reached - first) / period) : 0;
      const auto knot = std::ranges::upper_bound(knots, reached - shift);
      if (knot != knots.end()) next = std::min(next, *knot + shift);
      if (knot == knots.end() && period > 0) next = std::min(next, first + shift + period);
    }
    return next > from && next < to - kTolerance ? next : to;
  }
  void ForEachPiece(double low, double high, const auto& visit) const {
    for (double at = low; at < high;) {
      const double next = NextAfter(at, high);
      visit(at, next);
      at = next;
    }
  }
};

void AddKnots(Breaks& breaks, std::span<const double> knots) {
  breaks.knots.insert(breaks.knots.end(), knots.begin(), knots.end());
  std::ranges::sort(breaks.knots);
}

void AddKnotsOf(Breaks& breaks, const CDtk3d_Curve& curve) {
  if (const auto* nurbs = curve.As<CDtk3d_CNurbs>()) AddKnots(breaks, nurbs->GetKnots());
}

Breaks BreaksOf(const CDtk3d_Surf& surface, Along along) {
  Breaks breaks;
  breaks.period = surface.Range(along).WrapLength();
  if (const auto* nurbs = surface.As<CDtk3d_SNurbs>()) {
    AddKnots(breaks, nurbs->Net().Knots(along));
    const int degree = 3 * (nurbs->Order(along) - 1);  // of the densities, one less
    if (!nurbs->IsRational()) breaks.gaussPoints = (degree + 1) / 2;
  } else if (const auto* swept = dynamic_cast<const CDtk3d_ProfileSurf*>(&surface);
             swept && along == kV) {
    AddKnotsOf(breaks, swept->Profile());
  } else if (const auto* ruled = surface.As<CDtk3d_SRuled>(); ruled && along == kV) {
    AddKnotsOf(breaks, ruled->FirstRail());
    AddKnotsOf(breaks, ruled->SecondRail());
  }
  if (breaks.knots.empty() && breaks.period > 0) breaks.longest = breaks.period / 4;
  return breaks;
}

Breaks BreaksOf(const CDtk2d_Curve& pcurve) {
  Breaks breaks;
  if (const auto* nurbs = pcurve.As<CDtk2d_CNurbs>()) {
    AddKnots(breaks, nurbs->GetKnots());
    breaks.period = nurbs->Period();
  } else if (const auto* nodes = dynamic_cast<const CDtk2d_NodeCurve*>(&pcurve)) {
    for (const auto& node : nodes->Nodes()) breaks.knots.push_back(node.t);
  } else if (pcurve.GetPointCount() == 0) {
    breaks.longest = kSmoothTurn;
  }
  if (breaks.knots.size() > kManySpans) breaks.gaussPoints = kFewGaussPoints;
  return breaks;
}

// One side of a region of (u, v).
struct Side {
  const CDtk2d_Curve* pcurve;
  bool reversed;

  Dtk_2ddir Step() const {
    const Dtk_2ddir step = pcurve->EndPoint() - pcurve->StartPoint();
    return reversed ? -step : step;
  }
};

// The integral of a density over a face, by Green's theorem: first along one parameter, from a line
// on which that one is constant, and then along the loops.
template <class Density>
class FaceIntegral {
 public:
  FaceIntegral(const CDtkTopo_Face& face, const Density& density)
      : m_face(face),
        m_surface(*face.Surface()),
        m_density(density),
        m_breaks{BreaksOf(m_surface, kU), BreaksOf(m_surface, kV)} {}

  // Positive when the loops run as they should.
  std::optional<double> Value() {
    if (!CollectSides()) return std::nullopt;
    ChooseStartLine();
    double sum = 0;
    for (const Side& side : m_sides) sum += (side.reversed ? -1 : 1) * AlongPCurve(*side.pcurve);
    if (m_failed) return std::nullopt;
    return (m_inner == kU) == m_face.IsSameSense() ? -sum : sum;
  }

 private:
  bool CollectSides() {
    if (m_face.Wires().IsEmpty()) return CollectWholeRange();
    for (const CDtkTopo_Wire& wire : m_face.Wires()) {
      Dtk_2ddir way;
      for (const CDtkTopo_CoEdge& coedge : wire.CoEdges()) {
        if (!coedge.Has(CoEdgeFlag::kInLoop)) continue;
        if (!coedge.PCurve() || !coedge.PCurve()->HasFiniteRange()) return false;
        m_sides.push_back({coedge.PCurve(), coedge.IsReversed()});
        way = way + m_sides.back().Step();
      }
      m_ways.push_back(way);
    }
    return !CDtk_WindsTooOften(m_surface, m_face.GetUVBox());
  }

  bool CollectWholeRange() {
    if (!m_surface.Range(kU).IsFinite() || !m_surface.Range(kV).IsFinite()) return false;
    m_rectangle = CDtkTopo_MakeParamBoxLines(m_surface);
    for (const auto& line : m_rectangle) {
      if (line) m_sides.push_back({line.get(), m_face.IsSameSense()});
    }
    return true;
  }

  // A loop may close only across a seam, and lack its edges there and at a pole. These add nothing
  // when the other parameter is constant along the seam, and the pole is the line to start from.
  void ChooseStartLine() {
    // Any other way is a gap.
    const auto goesRound = [&](const Dtk_2ddir& way, Along along) {
      const double half = m_surface.Range(along).WrapLength() / 2;
      return half > 0 && std::abs(Coordinate(way, along)) > half;
    };
    const auto oneGoesRound = [&](Along along) {
      return std::ranges::any_of(m_ways, [&](const auto& way) { return goesRound(way, along); });
    };
    if (oneGoesRound(kU) && !oneGoesRound(kV)) m_inner = kV;

    Dtk_2ddir whole;
    for (const Dtk_2ddir& way : m_ways) whole = whole + way;
    m_start = Coordinate(m_face.GetUVBox().Center(), m_inner);
    if (!goesRound(whole, Across(m_inner))) return;
    const double round = Coordinate(whole, Across(m_inner));
    const bool towardsEnd = ((round > 0) == m_face.IsSameSense()) == (m_inner == kU);
    const CDtk3d_ParamRange& range = m_surface.Range(m_inner);
    const double pole = towardsEnd ? range.boundMax : range.boundMin;
    if (std::abs(pole) < kNoNaturalBound) m_start = pole;
  }

  double AlongPCurve(const CDtk2d_Curve& pcurve) {
    double sum = 0;
    const auto slice = [&](double t) {
      const auto at = pcurve.EvaluateD1(t);
      if (!at) m_failed = true;
      return at ? FromStartLine(at->P) * Coordinate(at->D1, Across(m_inner)) : 0;
    };
    const Breaks breaks = BreaksOf(pcurve);
    breaks.ForEachPiece(pcurve.Start(), pcurve.End(), [&](double from, double to) {
      const std::vector<double> cuts = CutsOnPCurve(pcurve, from, to);
      for (size_t i = 1; i < cuts.size(); ++i)
        sum += Integrate(slice, cuts[i - 1], cuts[i], breaks.gaussPoints);
    });
    return sum;
  }

  // Where a smooth piece of a pcurve comes to the next piece of the surface.
  std::vector<double> CutsOnPCurve(const CDtk2d_Curve& pcurve, double from, double to) const {
    std::vector<double> cuts{from, to};
    for (const Along along : kBothDirections) {
      const double a = Coordinate(pcurve.PointAt(from), along);
      const double b = Coordinate(pcurve.PointAt(to), along);
      const double sense = a < b ? 1 : -1;
      m_breaks[along].ForEachPiece(std::min(a, b), std::max(a, b), [&](double, double line) {
        if (line == std::max(a, b)) return;
        const auto beyondLine = [&](double t) {
          return ValueAndSlope{sense * (Coordinate(pcurve.PointAt(t), along) - line),
                               sense * Coordinate(pcurve.TangentAt(t), along)};
        };
        cuts.push_back(BracketedRoot(beyondLine, from, to));
      });
    }
    std::ranges::sort(cuts);
    return cuts;
  }

  double FromStartLine(const Dtk_2dpnt& uv) {
    const double end = Coordinate(uv, m_inner);
    const auto density = [&](double value) {
      const auto at =
          m_surface.EvaluateD1(cdtk::Uv(m_inner, value, Coordinate(uv, Across(m_inner))));
      if (!at) m_failed = true;
      return at ? m_density(*at) : 0;
    };
    if (m_surface.Kind() == CDtk3d_Kind::kPlan) return density(end) * (end - m_start);
    double sum = 0;
    const Breaks& breaks = m_breaks[m_inner];
    breaks.ForEachPiece(
        std::min(m_start, end), std::max(m_start, end),
        [&](double from, double to) { sum += Integrate(density, from, to, breaks.gaussPoints); });
    return m_start < end ? sum : -sum;
  }

  const CDtkTopo_Face& m_face;
  const CDtk3d_Surf& m_surface;
  const Density& m_density;
  std::array<Breaks, 2> m_breaks;
  std::array<std::unique_ptr<CDtk2d_Curve>, 4> m_rectangle{};
  std::vector<Side> m_sides{};
  std::vector<Dtk_2ddir> m_ways{};  // from the start of each loop to its end
  Along m_inner = kU;
  double m_start = 0;
  bool m_failed = false;
};

double SumOverTriangles(const CDtk3d_SMesh& mesh, const auto& share) {
  const auto& points = mesh.GetPoints();
  const auto& indices = mesh.GetTriangleIndices();
  double sum = 0;
  for (size_t i = 0; i + 2 < indices.size(); i += 3)
    sum += share(points[indices[i]], points[indices[i + 1]], points[indices[i + 2]]);
  return sum;
}

// Of `ofFace(face)`, as long as that has a value.
std::optional<double> SumOverFaces(const CDtkTopo_Shell& shell, const auto& ofFace) {
  double sum = 0;
  for (const CDtkTopo_Face& face : shell.Faces()) {
    const std::optional<double> share = face.Surface() ? ofFace(face) : std::nullopt;
    if (!share) return std::nullopt;
    sum += *share;
  }
  return sum;
}

// A point near the shell, so that no digits are lost far from the origin.
Dtk_pnt PointOfShell(const CDtkTopo_Shell& shell) {
  for (const CDtkTopo_Face& face : shell.Faces()) {
    for (const CDtkTopo_CoEdge* coedge : face.CoEdges()) {
      if (const CDtkTopo_Vertex* vertex = coedge->GetStartVertex()) return vertex->Point();
    }
  }
  return {};
}

}  // namespace

std::optional<double> EnclosedVolume(const CDtkTopo_Shell& shell) {
  const Dtk_pnt apex = PointOfShell(shell);
  // Three times the volume of the cone from there to the face.
  return SumOverFaces(shell, [&](const CDtkTopo_Face& face) -> std::optional<double> {
    const double sense = face.IsSameSense() ? 1.0 / 3 : -1.0 / 3;
    const auto triple = [&](const Dtk_pnt& a, const Dtk_dir& b, const Dtk_dir& c) {
      return (a - apex).DotProduct(b.CrossProduct(c));
    };
    if (const auto* mesh = face.Surface()->As<CDtk3d_SMesh>())
      return sense / 2 * SumOverTriangles(*mesh, [&](const auto& a, const auto& b, const auto& c) {
               return triple(a, b - a, c - a);
             });
    const auto density = [&](const CDtk3d_SurfPoint& at) { return triple(at.P, at.Du, at.Dv); };
    const auto flux = FaceIntegral(face, density).Value();
    return flux ? std::optional(sense * *flux) : std::nullopt;
  });
}

std::optional<double> SurfaceArea(const CDtkTopo_Shell& shell) {
  return SumOverFaces(shell, [](const CDtkTopo_Face& face) -> std::optional<double> {
    if (const auto* mesh = face.Surface()->As<CDtk3d_SMesh>())
      return SumOverTriangles(*mesh, [](const auto& a, const auto& b, const auto& c) {
        return cdtk::CrossNorm(b - a, c - a) / 2;
      });
    const auto density = [](const CDtk3d_SurfPoint& at) { return cdtk::CrossNorm(at.Du, at.Dv); };
    return FaceIntegral(face, density).Value();
  });
}
