/*
 * Finds the directions in which the common curve of two touching surfaces leaves their contact
 * point, by comparing how both bend there. A surface that doesn't bend goes to AgainstFlat;
 * otherwise both get an indicatrix built against one and the same normal. Umbilics and shared
 * principal directions are then settled in closed form, and what is left goes to a numeric
 * crossing of the indicatrices. That step turns the second indicatrix in place, so it has to come
 * last.
 */
#include "cdtk/surfaces/TangentDirections.h"

#include <algorithm>

#include "cdtk/curves2d/CDtk2d_Ellipse.h"
#include "cdtk/curves2d/CDtk2d_Line.h"
#include "cdtk/curves2d/CDtk2d_OpenConics.h"
#include "cdtk/intersect/CDtkIntCv2d_CurveCurve.h"
#include "cdtk/surfaces/SurfacePair.h"

using cdtk::kTolerance;

namespace {

using Indicatrix = CDtk3d_DupinIndicatrix;
using Curves = std::vector<std::unique_ptr<CDtk2d_Curve>>;
using enum ContactKind;

bool IsZero(double curvature) { return std::abs(curvature) < kTolerance; }
// On k x^2 = 1 the curve lies 1 / sqrt(k) from the centre, so a curvature of 4 gives 0.5. The
// caller must rule out zero, which would divide by zero.
double SemiAxis(double curvature) { return 1 / std::sqrt(std::abs(curvature)); }

// The two curves that cross the axis whose curvature is `own`: lines, or branches of a hyperbola.
void AddCurvesAcross(Indicatrix& indicatrix, const Dtk_2ddir& axis, double own, double other) {
  if (IsZero(own)) return;
  // With curvatures 4 along x and -1 along y, 4 x^2 - y^2 = 1 crosses x at +-0.5 and goes to plus,
  // while the same form = -1 crosses y at +-1 and goes to minus.
  Curves& curves = own > 0 ? indicatrix.plus : indicatrix.minus;
  for (const Dtk_2ddir& x : {axis, -axis}) {
    if (IsZero(other))
      curves.push_back(std::make_unique<CDtk2d_Line>(SemiAxis(own) * x, x.Normal()));
    else
      curves.push_back(std::make_unique<CDtk2d_Hyperbola>(SemiAxis(other), SemiAxis(own),
                                                          Dtk_2dpnt(), x, x.Normal()));
  }
}

CDtk3d_Contact BothWays(const Dtk_dir& direction, ContactKind kind = kOneBranch) {
  return {kind, {direction, -direction}};
}

bool IsFlat(const CDtk3d_SurfPoint& at, const Dtk_dir& normal) {
  // Duv needs a test of its own: a saddle such as z = xy has Duu and Dvv without any part along
  // the normal, and yet it bends.
  return ClassifySecondFormSigns(normal, at.Duu, at.Dvv) == SecondFormSigns::kBothZero &&
         IsZero(normal.DotProduct(at.Duv));
}

// The branches run where the curved surface doesn't bend.
CDtk3d_Contact AgainstFlat(const CDtk3d_SurfPoint& curved, bool opposed) {
  const auto c = CDtk3d_Surf::PrincipalCurvatures(curved);
  if (!c) return {};
  const Dtk_dir d1 = opposed ? -c->d1 : c->d1, d2 = opposed ? -c->d2 : c->d2;
  // One zero curvature, as on a cylinder that lies on a plane: they meet along the generator,
  // which is the direction of that zero.
  if (IsZero(c->k1) != IsZero(c->k2)) return BothWays(IsZero(c->k1) ? d1 : d2);
  if (IsZero(c->k1) || c->k1 * c->k2 > 0) return {kIsolated};

  // Solves k1 x^2 + k2 y^2 = 0. For k1 = 4 and k2 = -1 the directions are 2 d2 + d1 and 2 d2 - d1,
  // as 4 * 1 - 1 * 4 = 0. The roots are real only while k1 is the positive one.
  const Dtk_dir first = std::sqrt(-c->k2) * d1, second = std::sqrt(c->k1) * d2;
  Dtk_dir one = (second + first).GetNormalized(), other = (second - first).GetNormalized();
  if (opposed) std::swap(one, other);
  return {kTwoBranches, {one, -one, other, -other}};
}

std::optional<CDtk3d_Contact> AtUmbilic(const Indicatrix& round, const Indicatrix& other) {
  if (!IsZero(round.kA - round.kB)) return std::nullopt;
  const bool sameA = IsZero(round.kA - other.kA), sameB = IsZero(round.kB - other.kB);
  if (sameA && sameB) return CDtk3d_Contact{kOsculating};
  // With a round curvature of 2 against 2 and 0, the surfaces bend alike along dA alone, so that
  // is the branch. The direction comes from the other surface, since the round one's own axes are
  // arbitrary.
  if (sameA || sameB) return BothWays(sameA ? other.dA : other.dB);
  return std::nullopt;
}

struct Principal {
  double curvature;
  Dtk_dir direction;
};
struct Likeness {
  double curvature;  // as a part of the two curvatures' sizes
  double sine;       // between two directions
};

bool AreAlike(const Principal& a, const Principal& b, double part) {
  const double size = std::abs(a.curvature) + std::abs(b.curvature);
  return size > kTolerance && std::abs(a.curvature - b.curvature) < part * size;
}

Dtk_dir Between(const Principal& a, const Principal& b) {
  // A principal direction may come out either way round. Without the sense, two nearly opposite
  // ones would cancel in the sum and leave nothing to normalize.
  const double sense = a.direction.DotProduct(b.direction) > 0 ? 1 : -1;
  return (a.direction + sense * b.direction).GetNormalized();
}

// Where the surfaces share their principal directions and one curvature, that is the branch.
std::optional<CDtk3d_Contact> InCommonFrame(const Indicatrix& first, const Indicatrix& second,
                                            bool crosswise, const Likeness& likeness) {
  const Principal a1{first.kA, first.dA}, b1{first.kB, first.dB};
  Principal a2{second.kA, second.dA}, b2{second.kB, second.dB};
  if (crosswise) std::swap(a2, b2);
  if (cdtk::CrossNorm(a1.direction, a2.direction) >= likeness.sine) return std::nullopt;
  if (AreAlike(a1, a2, likeness.curvature)) {
    const bool both =
        crosswise ? IsZero(b1.curvature - b2.curvature) : AreAlike(b1, b2, kTolerance);
    return BothWays(Between(a1, a2), both ? kOsculating : kOneBranch);
  }
  if (AreAlike(b1, b2, likeness.curvature)) return BothWays(Between(b1, b2));
  return std::nullopt;
}

void AddCrossings(const Indicatrix& frame, const CDtk2d_Curve& own, const CDtk2d_Curve& other,
                  std::vector<Dtk_dir>& directions) {
  // The cosine of about 11.5 degrees. Nearer directions count as one, while a direction and its
  // opposite have a negative product and are both kept.
  constexpr double kSameDirection = 0.98;
  // A fifth direction already makes the count fit no known kind, so more needn't be gathered.
  constexpr size_t kMostDirections = 5;
  const CDtkIntCv2d_CurveCurve crossings(own, other, kTolerance);
  for (const CDtkIntCv2d_Result& crossing : crossings.Results()) {
    const Dtk_dir way = (crossing.point.x * frame.dA + crossing.point.y * frame.dB).GetNormalized();
    const auto isSame = [&](const Dtk_dir& known) {
      return known.DotProduct(way) > kSameDirection;
    };
    if (directions.size() < kMostDirections && std::ranges::none_of(directions, isSame))
      directions.push_back(way);
  }
}

CDtk3d_Contact WhereIndicatricesCross(const Indicatrix& first, const Indicatrix& second,
                                      const Dtk_dir& normal) {
  constexpr double kNoAngle = 1e-8;
  const auto intoFirstFrame = CDtk2d_Matrix::Rotation(
      AngleAroundAxis({.from = first.dA, .to = second.dA, .axis = normal}, kNoAngle));
  CDtk3d_Contact contact;
  // A crossing is a direction in which both surfaces have the same normal curvature. Plus meets
  // only plus and minus only minus, as equal distances from the centre on unlike lists mean
  // curvatures of opposite sign.
  for (const auto curves : {&Indicatrix::plus, &Indicatrix::minus}) {
    for (const auto& other : second.*curves) other->Transform(intoFirstFrame);
    for (const auto& own : first.*curves) {
      for (const auto& other : second.*curves)
        AddCrossings(first, *own, *other, contact.directions);
    }
  }
  const size_t count = contact.directions.size();
  contact.kind = count == 0   ? kIsolated
                 : count == 2 ? kOneBranch
                 : count == 4 ? kTwoBranches
                              : kUnknown;
  return contact;
}

}  // namespace

SecondFormSigns ClassifySecondFormSigns(const Dtk_dir& normal, const Dtk_dir& a, const Dtk_dir& b) {
  using enum SecondFormSigns;
  const double x = normal.DotProduct(a), y = normal.DotProduct(b);
  if (IsZero(x) || IsZero(y)) return IsZero(x) == IsZero(y) ? kBothZero : kOneZero;
  return x * y > 0 ? kSame : kOpposite;
}

std::optional<Indicatrix> BuildDupinIndicatrix(const CDtk3d_SurfPoint& at,
                                               const Dtk_dir& referenceNormal) {
  constexpr double kNegligible = 0.001;
  const auto c = CDtk3d_Surf::PrincipalCurvatures(at);
  if (!c) return std::nullopt;
  const double sense = c->normal.DotProduct(referenceNormal) < 0 ? -1 : 1;
  const auto beside = [&](double own, double other) {
    // With curvatures 0.0005 and 1 the first becomes 0, so a pair of lines replaces an ellipse
    // some 45 times longer than wide.
    return std::abs(own) < kNegligible * std::abs(other) ? 0 : sense * own;
  };
  Indicatrix result{beside(c->k1, c->k2), beside(c->k2, c->k1), c->d1, c->d2, {}, {}};
  const double kA = result.kA, kB = result.kB;
  if (!IsZero(kA) && !IsZero(kB) && kA * kB > 0) {
    (kA > 0 ? result.plus : result.minus)
        .push_back(std::make_unique<CDtk2d_Ellipse>(SemiAxis(kB), SemiAxis(kA), Dtk_2dpnt()));
  } else {
    AddCurvesAcross(result, {1, 0}, kA, kB);
    AddCurvesAcross(result, {0, 1}, kB, kA);
  }
  return result;
}

CDtk3d_Contact CDtk3d_Surf::TangentContactDirections(const CDtk3d_Surf& other,
                                                     const CDtk3d_ParamPair& uv,
                                                     const CDtk3d_OffsetPair& offsets) const {
  const auto at = cdtk::pair::Surfaces{{this, &other}, offsets}.Evaluate(uv, 2);
  if (!at) return {};
  const auto normalOf = [](const CDtk3d_Surf& surface, const CDtk3d_SurfPoint& point) {
    const Dtk_dir normal = point.Du.CrossProduct(point.Dv);
    return normal.Norm() < kTolerance ? surface.Normal(point.uv) : normal.GetNormalized();
  };
  const auto& [onThis, onOther] = *at;
  const Dtk_dir normal = normalOf(*this, onThis), otherNormal = normalOf(other, onOther);
  const bool opposed = normal.DotProduct(otherNormal) < 0;
  if (IsFlat(onThis, normal)) return AgainstFlat(onOther, opposed);
  if (IsFlat(onOther, otherNormal)) return AgainstFlat(onThis, opposed);

  const auto first = BuildDupinIndicatrix(onThis, normal);
  // The first surface's normal on purpose: with its own, opposed normals would give equally bent
  // surfaces opposite signs.
  const auto second = BuildDupinIndicatrix(onOther, normal);
  if (!first || !second) return {};
  // Umbilics come before InCommonFrame, since their principal directions are arbitrary and would
  // match or miss by chance.
  if (const auto contact = AtUmbilic(*first, *second)) return *contact;
  if (const auto contact = AtUmbilic(*second, *first)) return *contact;
  constexpr Likeness kOfAnalytic{1e-4, 0.001}, kOfFreeForm{0.05, 0.05};
  const Likeness likeness = IsAnalytic() && other.IsAnalytic() ? kOfAnalytic : kOfFreeForm;
  for (const bool crosswise : {false, true}) {
    if (const auto contact = InCommonFrame(*first, *second, crosswise, likeness)) return *contact;
  }
  return WhereIndicatricesCross(*first, *second, normal);
}
