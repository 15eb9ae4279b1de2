#include "sources/util/curves/Dtk_NurbsCurve.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "numeric/KnotVector.h"
#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/IdleEnds.h"

namespace {

constexpr double kSameWeight = 1e-10;
constexpr double kInPlane = 1e-10;  // the largest z of a curve of dimension 2

// Bits of the stored flag byte; the others tell nothing that isn't known without them.
constexpr uint8_t kHasHighMultiplicityKnot = 1;
constexpr uint8_t kIsRational = 2;
constexpr uint8_t kIsClosed = 4 + 8;  // looked at, and found closed

[[noreturn]] void ThrowOutOfRange(unsigned line) {
  throw Dtk_Exception("dtk_nurbscurve", line, "Out Of Range");
}

// Takes away weights that make no difference; false when they can't be weights.
bool SettleWeights(Dtk_NurbsDefinition& definition) {
  Dtk_tab<double>& weights = definition.weights;
  const auto isZero = [](double weight) { return std::abs(weight) < kSameWeight; };
  const auto isOne = [](double weight) { return std::abs(weight - 1) <= kSameWeight; };
  if (std::ranges::all_of(weights, isZero)) weights.Clear();
  if (weights.IsEmpty()) return true;
  if (weights.Count() != definition.points.Count()) return false;
  if (std::ranges::any_of(weights, isZero)) return false;
  if (!std::ranges::all_of(weights, [](double weight) { return std::isfinite(weight); }))
    return false;
  if (std::ranges::all_of(weights, isOne)) weights.Clear();
  return true;
}

std::array<double, 4> Weighted(const Dtk_pnt& point, double weight) {
  return {weight * point.x, weight * point.y, weight * point.z, weight};
}

std::vector<double> FullKnots(const Dtk_NurbsDefinition& definition) {
  return ToFullKnots({{definition.knots.begin(), definition.knots.end()},
                      {definition.multiplicities.begin(), definition.multiplicities.end()}});
}

BSpline ToSpline(const Dtk_NurbsDefinition& definition) {
  const bool isRational = !definition.weights.IsEmpty();
  BSpline spline{
      static_cast<int>(definition.degree), isRational ? 4 : 3, FullKnots(definition), {}};
  for (size_t i = 0; i < definition.points.Count(); ++i) {
    const auto point = Weighted(definition.points[i], isRational ? definition.weights[i] : 1);
    spline.points.insert(spline.points.end(), point.begin(), point.begin() + spline.dimension);
  }
  return spline;
}

void DropIdlePoints(Dtk_NurbsDefinition& definition) {
  const Dtk_tab<double> knots(FullKnots(definition));
  const IdleEnds idle = FindIdleEnds(knots, definition.degree);
  if (!idle.Any() || definition.points.Count() + definition.degree + 1 != knots.Count()) return;
  definition.knots = idle.TakenFrom(knots);
  definition.multiplicities = Dtk_tab<uint8_t>(definition.knots.Count(), 1);
  definition.points = idle.TakenFrom(definition.points);
  if (!definition.weights.IsEmpty()) definition.weights = idle.TakenFrom(definition.weights);
}

}  // namespace

Dtk_NurbsCurvePtr Dtk_NurbsCurve::CreateWithMultiplicities(const Dtk_NurbsDefinition& definition) {
  const Dtk_NurbsCurvePtr curve = new Dtk_NurbsCurve();
  if (!curve->SetDefinition(definition)) return nullptr;
  if (curve->GetKnotMultiplicity(curve->GetNumKnots() - 1) > definition.degree)
    curve->m_hasHighMultiplicityKnot = true;
  return curve;
}

Dtk_NurbsCurvePtr Dtk_NurbsCurve::Create(uint32_t degree, const Dtk_tab<double>& fullKnotVector,
                                         const Dtk_tab<Dtk_pnt>& points,
                                         const Dtk_tab<double>& weights) {
  const Dtk_NurbsCurvePtr curve = new Dtk_NurbsCurve();
  const Dtk_tab<uint8_t> once(fullKnotVector.Count(), 1);
  return curve->SetDefinition({degree, fullKnotVector, once, points, weights}) ? curve : nullptr;
}

Dtk_NurbsCurvePtr Dtk_NurbsCurve::Create(BSpline spline) {
  const bool isInSpace = spline.dimension == 3 || spline.dimension == 4;
  if (!isInSpace || !IsValid(spline) || spline.degree > int{kHighestDegree}) return nullptr;
  const Dtk_NurbsCurvePtr curve = new Dtk_NurbsCurve();
  curve->SetSpline(std::move(spline));
  return curve;
}

bool Dtk_NurbsCurve::SetDefinition(Dtk_NurbsDefinition definition) {
  if (definition.degree > kHighestDegree) return false;
  if (definition.knots.Count() != definition.multiplicities.Count()) return false;
  if (!SettleWeights(definition)) return false;
  DropIdlePoints(definition);
  BSpline spline = ToSpline(definition);
  if (!IsValid(spline)) return false;

  m_definition = std::move(definition);
  m_spline = std::move(spline);
  SetKnots(m_spline.knots);
  return true;
}

void Dtk_NurbsCurve::SetSpline(BSpline spline) {
  m_definition.degree = static_cast<uint32_t>(spline.degree);
  m_definition.points.Clear();
  m_definition.weights.Clear();
  const size_t dimension = static_cast<size_t>(spline.dimension);
  for (size_t i = 0; i < spline.points.size(); i += dimension) {
    const double* point = &spline.points[i];
    const double weight = dimension == 4 ? point[3] : 1;
    m_definition.points.PushBack({point[0] / weight, point[1] / weight, point[2] / weight});
    if (dimension == 4) m_definition.weights.PushBack(weight);
  }
  m_spline = std::move(spline);
  SetKnots(m_spline.knots);
}

void Dtk_NurbsCurve::SetKnots(std::vector<double> fullKnots) {
  m_spline.knots = std::move(fullKnots);
  DistinctKnots distinct = ToDistinctKnots(m_spline.knots);
  m_definition.knots = Dtk_tab<double>(std::move(distinct.values));
  m_definition.multiplicities.Clear();
  for (const int multiplicity : distinct.multiplicities)
    m_definition.multiplicities.PushBack(static_cast<uint8_t>(multiplicity));
  NoteInnerKnotsFrom(GetDegree() + 1);
  ReleaseForms();
}

void Dtk_NurbsCurve::NoteInnerKnotsFrom(uint32_t multiplicity) {
  for (size_t i = 1; i + 1 < GetNumKnots(); ++i)
    if (GetKnotMultiplicity(i) >= multiplicity) m_hasHighMultiplicityKnot = true;
}

uint32_t Dtk_NurbsCurve::GetDegree() const { return m_definition.degree; }
size_t Dtk_NurbsCurve::GetNumKnots() const { return m_definition.knots.Count(); }
size_t Dtk_NurbsCurve::GetNumPoints() const { return m_definition.points.Count(); }

double Dtk_NurbsCurve::GetKnotValue(size_t i) const {
  if (i >= GetNumKnots()) ThrowOutOfRange(983);
  return m_definition.knots.data()[i];
}

uint8_t Dtk_NurbsCurve::GetKnotMultiplicity(size_t i) const {
  if (i >= GetNumKnots()) ThrowOutOfRange(989);
  return m_definition.multiplicities.data()[i];
}

const Dtk_pnt& Dtk_NurbsCurve::GetPoint(size_t i) const {
  if (i >= GetNumPoints()) ThrowOutOfRange(999);
  return m_definition.points.data()[i];
}

void Dtk_NurbsCurve::SetPoint(size_t i, const Dtk_pnt& point) {
  if (i >= GetNumPoints()) ThrowOutOfRange(1010);
  StorePoint(i, point);
  UpdateTrimPoints();
}

void Dtk_NurbsCurve::StorePoint(size_t i, const Dtk_pnt& point) {
  m_definition.points.data()[i] = point;
  const size_t dimension = static_cast<size_t>(m_spline.dimension);
  std::copy_n(Weighted(point, GetWeight(i)).begin(), dimension, &m_spline.points[i * dimension]);
}

double Dtk_NurbsCurve::GetWeight(size_t i) const {
  if (i >= GetNumPoints()) ThrowOutOfRange(1019);
  return IsRational() ? m_definition.weights.data()[i] : 1;
}

int Dtk_NurbsCurve::Redefine(Dtk_NurbsDefinition definition) {
  if (!SetDefinition(std::move(definition))) return dtkErrorCannotCompute;
  UpdateTrimPoints();
  return dtkNoError;
}

int Dtk_NurbsCurve::SetKnotVector(const Dtk_tab<double>& fullKnotVector) {
  const Dtk_tab<uint8_t> once(fullKnotVector.Count(), 1);
  return Redefine({GetDegree(), fullKnotVector, once, m_definition.points, m_definition.weights});
}

int Dtk_NurbsCurve::SetPoints(const Dtk_tab<Dtk_pnt>& points) {
  Dtk_NurbsDefinition definition = m_definition;
  definition.points = points;
  return Redefine(std::move(definition));
}

int Dtk_NurbsCurve::SetWeights(const Dtk_tab<double>& weights) {
  Dtk_NurbsDefinition definition = m_definition;
  definition.weights = weights;
  return Redefine(std::move(definition));
}

void Dtk_NurbsCurve::SetClosedFlag(bool closed) {
  m_isClosed = closed;
  ReleaseForms();
}

size_t Dtk_NurbsCurve::GetSize() const {
  return Dtk_Curve::GetSize() + sizeof(Dtk_NurbsCurve) - sizeof(Dtk_Curve) +
         GetNumKnots() * (sizeof(double) + sizeof(uint8_t)) + GetNumPoints() * sizeof(Dtk_pnt) +
         m_definition.weights.Count() * sizeof(double) +
         (m_spline.knots.size() + m_spline.points.size()) * sizeof(double);
}

int Dtk_NurbsCurve::Transform(const Dtk_transfo& transform) {
  Dtk_Curve::Transform(transform);
  for (size_t i = 0; i < GetNumPoints(); ++i) {
    StorePoint(i, transform.TransformPoint(GetPoint(i)));
    if (GetDimension() == 2 && std::abs(GetPoint(i).z) > kInPlane) SetDimension(3);
  }
  return dtkNoError;
}

int Dtk_NurbsCurve::Serialize(Dtk_SerialFile& file) {
  Dtk_Curve::Serialize(file);
  Dtk_NurbsDefinition definition = m_definition;
  uint8_t flags =
      static_cast<uint8_t>((HasHighMultiplicityKnot() ? kHasHighMultiplicityKnot : 0) |
                           (IsRational() ? kIsRational : 0) | (m_isClosed ? kIsClosed : 0));
  size_t pointCount = definition.points.Count();
  size_t weightCount = definition.weights.Count();
  size_t knotCount = definition.knots.Count();
  file.Transfer(definition.degree);
  file.Transfer(flags);
  file.TransferCount(pointCount, sizeof(Dtk_pnt));
  file.TransferCount(weightCount, sizeof(double));
  file.TransferCount(knotCount, sizeof(double) + sizeof(int32_t));

  definition.points.Resize(pointCount);
  definition.weights.Resize(weightCount);
  definition.knots.Resize(knotCount);
  definition.multiplicities.Resize(knotCount);
  file.TransferBytes(definition.points.data(), pointCount * sizeof(Dtk_pnt));
  file.TransferBytes(definition.weights.data(), weightCount * sizeof(double));
  for (size_t i = 0; i < knotCount; ++i) {
    int32_t multiplicity = definition.multiplicities[i];
    file.Transfer(definition.knots[i]);
    file.Transfer(multiplicity);
    definition.multiplicities[i] = static_cast<uint8_t>(multiplicity);
  }
  if (file.IsWriting() || file.HasFailed()) return file.Status();

  if (!SetDefinition(std::move(definition))) file.Fail();
  if (flags & kHasHighMultiplicityKnot) m_hasHighMultiplicityKnot = true;
  SetClosedFlag((flags & kIsClosed) == kIsClosed);
  return file.Status();
}
