#include "numeric/NearestPoint.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "numeric/BezierNets.h"
#include "numeric/BoxTree.h"
#include "numeric/BracketedRoot.h"

// On a Bezier piece the squared distance to the target is a polynomial. Its Bernstein coefficients
// bound it from below, and the signs of its slope's coefficients tell how many minima there can be:
// a piece that has nothing nearer to offer is skipped, one with a single minimum is solved, and any
// other is halved.
namespace {

using Coefficients = std::vector<double>;  // of a polynomial on [0, 1], in Bernstein form

// Multiplies polynomials of two given degrees.
class Product {
 public:
  Product(size_t firstDegree, size_t secondDegree) : columns_(secondDegree + 1) {
    const std::vector<double> first = Binomials(firstDegree);
    const std::vector<double> second = Binomials(secondDegree);
    const std::vector<double> both = Binomials(firstDegree + secondDegree);
    for (size_t i = 0; i <= firstDegree; ++i) {
      for (size_t j = 0; j <= secondDegree; ++j) {
        factors_.push_back(first[i] * second[j] / both[i + j]);
      }
    }
  }

  void AddTo(Coefficients& sum, std::span<const double> first,
             std::span<const double> second) const {
    const double* factor = factors_.data();
    for (size_t i = 0; i < first.size(); ++i) {
      for (size_t j = 0; j < columns_; ++j) sum[i + j] += *factor++ * first[i] * second[j];
    }
  }

 private:
  size_t columns_;
  std::vector<double> factors_;
};

ValueAndSlope Evaluate(Coefficients polynomial, double t) {
  const size_t degree = polynomial.size() - 1;
  for (size_t left = degree; left > 1; --left) {
    for (size_t i = 0; i < left; ++i) polynomial[i] += t * (polynomial[i + 1] - polynomial[i]);
  }
  const double rise = polynomial[1] - polynomial[0];
  return {polynomial[0] + t * rise, static_cast<double>(degree) * rise};
}

// The only zero of a polynomial that is negative before it and positive behind it.
double FindRise(const Coefficients& polynomial) {
  return BracketedRoot([&](double t) { return Evaluate(polynomial, t); }, 0, 1,
                       std::numeric_limits<double>::epsilon());
}

// A Bezier piece, or a part of one, as seen from the target: the polynomials of its coordinates one
// behind the other. Those of a rational curve keep their weight, whose own polynomial comes last.
struct Part {
  double start = 0;
  double end = 0;
  std::vector<double> polynomials;
};

std::vector<AxisBox> BoxesOfPieces(const BSpline& pieces, Rational rational) {
  const size_t dimension = static_cast<size_t>(pieces.dimension);
  const size_t size = (static_cast<size_t>(pieces.degree) + 1) * dimension;
  std::vector<AxisBox> boxes;
  for (size_t i = 0; i < pieces.points.size(); i += size) {
    boxes.push_back(BoxOfBezier({&pieces.points[i], size}, dimension, rational));
  }
  return boxes;
}

CurveLocation NearestOrStart(const BSpline& curve, Rational rational,
                             std::span<const double> target) {
  const CurveLocation start{DomainStart(curve), kAnyDistance};
  return NearestPointOnCurve(curve, rational).Find(target).value_or(start);
}

}  // namespace

struct NearestPointOnCurve::Pieces {
  Pieces(const BSpline& source, Rational weighted)
      : curve(ToBezierPieces(source)),
        rational(weighted),
        degree(static_cast<size_t>(source.degree)),
        squared(degree, degree),
        riseTimesWeight(2 * degree - 1, degree),
        squareTimesFall(2 * degree, degree - 1),
        tree(BoxesOfPieces(curve, rational)) {}

  BSpline curve;
  Rational rational;
  size_t degree;
  Product squared, riseTimesWeight, squareTimesFall;
  BoxTree tree;
};

class NearestPointOnCurve::Search {
 public:
  Search(const Pieces& pieces, std::span<const double> target, double bound)
      : pieces_(pieces),
        target_(target),
        rational_(pieces.rational == Rational::kYes),
        degree_(pieces.degree),
        smallestSquare_(bound * bound) {}

  void StopAtFirst() { stopsAtFirst_ = true; }

  std::optional<CurveLocation> Run() {
    Part part;
    // The start comes first, so that the end of a closed curve can't take its place.
    Load(0, part);
    OfferPoint(part, 0, part.start);
    pieces_.tree.VisitNear(target_, smallestSquare_, [&](size_t piece) {
      Load(piece, part);
      OfferPoint(part, 0, part.start);
      OfferPoint(part, degree_, part.end);
      Visit(part);
    });
    if (!nearest_) return std::nullopt;
    return CurveLocation{*nearest_, std::sqrt(smallestSquare_)};
  }

 private:
  enum class Minima { kNone, kOne, kUnknown };

  // The coefficients of a squared distance may be negative, so 0 wouldn't do.
  static constexpr double kNothingIsNearer = -kAnyDistance;

  void Load(size_t piece, Part& part) {
    const size_t dimension = static_cast<size_t>(pieces_.curve.dimension);
    const size_t first = piece * (degree_ + 1);
    part.start = pieces_.curve.knots[first];
    part.end = pieces_.curve.knots[first + degree_ + 1];
    part.polynomials.resize(dimension * (degree_ + 1));
    for (size_t i = 0; i <= degree_; ++i) {
      const double* point = &pieces_.curve.points[(first + i) * dimension];
      const double weight = rational_ ? point[dimension - 1] : 1;
      double* seen = &part.polynomials[i];
      for (size_t k = 0; k < target_.size(); ++k, seen += degree_ + 1) {
        *seen = point[k] - weight * target_[k];
        rounding_ =
            std::max(rounding_, kCoordinateRounding * (std::abs(point[k]) + std::abs(*seen)));
      }
      if (rational_) *seen = weight;
    }
    // The same piece with a positive weight, which the signs of the slope rely on.
    if (rational_ && Weight(part).front() < 0) {
      for (double& coefficient : part.polynomials) coefficient = -coefficient;
    }
  }

  std::span<const double> Polynomial(const Part& part, size_t i) const {
    return std::span(part.polynomials).subspan(i * (degree_ + 1), degree_ + 1);
  }
  std::span<const double> Weight(const Part& part) const {
    return Polynomial(part, target_.size());
  }

  // The part's first and last Bezier points lie on the curve.
  void OfferPoint(const Part& part, size_t point, double parameter) {
    double square = 0;
    for (size_t k = 0; k < target_.size(); ++k) {
      const double difference = Polynomial(part, k)[point];
      square += difference * difference;
    }
    if (rational_) square /= Weight(part)[point] * Weight(part)[point];
    if (square < smallestSquare_) {
      smallestSquare_ = stopsAtFirst_ ? kNothingIsNearer : square;
      nearest_ = parameter;
    }
  }

  // Cuts the part at t, offers the point there and gives back what lies before it.
  Part CutFront(Part& part, double t) {
    Part front = part;
    front.end = part.start = part.start + t * (part.end - part.start);
    for (size_t i = 0; i < part.polynomials.size(); i += degree_ + 1) {
      SplitBezier({&part.polynomials[i], degree_ + 1}, 1, t, {&front.polynomials[i], degree_ + 1});
    }
    OfferPoint(part, 0, part.start);
    return front;
  }

  // Looks between the ends of the part, which have been offered. The part is used up.
  void Visit(Part& part) {
    const double gain = PossibleGain(part);
    if (!(gain > 0)) return;
    FindSlope(part);
    const Minima minima = CountMinima();
    if (minima == Minima::kOne) CutFront(part, FindRise(slope_));
    if (minima != Minima::kUnknown || !(gain > Rounding(part))) return;
    Part front = CutFront(part, 0.5);
    Visit(front);
    Visit(part);
  }

  // By how much the part's squared distances can at the most be smaller than that of the nearest
  // point so far; for a rational curve both times the weight's square. Leaves them in square_.
  double PossibleGain(const Part& part) {
    square_.assign(2 * degree_ + 1, 0);
    for (size_t k = 0; k < target_.size(); ++k) {
      pieces_.squared.AddTo(square_, Polynomial(part, k), Polynomial(part, k));
    }
    if (!rational_) return smallestSquare_ - std::ranges::min(square_);
    Coefficients weight(square_.size());
    pieces_.squared.AddTo(weight, Weight(part), Weight(part));
    double gain = 0;
    for (size_t i = 0; i < weight.size(); ++i) {
      gain = std::max(gain, smallestSquare_ * weight[i] - square_[i]);
    }
    return gain;
  }

  // What may look like a gain when all points are equally near, as they are to an arc's centre.
  double Rounding(const Part& part) const {
    const double weight = rational_ ? std::ranges::max(Weight(part)) : 1;
    return rounding_ * (2 * std::sqrt(smallestSquare_) * weight + rounding_);
  }

  // The squared distance is square_ / weight^2; its slope, but for a positive factor,
  // square' * weight / 2 - square * weight'.
  void FindSlope(const Part& part) {
    Coefficients rise(2 * degree_);
    for (size_t i = 0; i < rise.size(); ++i) rise[i] = square_[i + 1] - square_[i];
    if (!rational_) {
      slope_ = std::move(rise);
      return;
    }
    const std::span<const double> weight = Weight(part);
    Coefficients fall(degree_);
    for (size_t i = 0; i < degree_; ++i) fall[i] = weight[i] - weight[i + 1];
    slope_.assign(3 * degree_, 0);
    pieces_.riseTimesWeight.AddTo(slope_, rise, weight);
    pieces_.squareTimesFall.AddTo(slope_, square_, fall);
  }

  // A polynomial has no more zeros than its coefficients have changes of sign, and as many if there
  // is just one.
  Minima CountMinima() const {
    int changes = 0;
    double last = 0;
    for (const double value : slope_) {
      if (value == 0) continue;
      if ((value < 0 && last > 0) || (value > 0 && last < 0)) ++changes;
      last = value;
    }
    if (changes > 1) return Minima::kUnknown;
    return changes == 1 && last > 0 ? Minima::kOne : Minima::kNone;
  }

  const Pieces& pieces_;
  const std::span<const double> target_;
  const bool rational_;
  const size_t degree_;
  bool stopsAtFirst_ = false;
  double rounding_ = 0;            // of coordinates
  std::optional<double> nearest_;  // the parameter
  double smallestSquare_;
  // Of the part that is looked at.
  Coefficients square_, slope_;
};

NearestPointOnCurve::NearestPointOnCurve(const BSpline& curve, Rational rational)
    : pieces_(std::make_shared<Pieces>(curve, rational)) {}

std::optional<CurveLocation> NearestPointOnCurve::Find(std::span<const double> target,
                                                       double bound) const {
  if (!(bound > 0)) return std::nullopt;
  return Search(*pieces_, target, bound).Run();
}

bool NearestPointOnCurve::HasPointWithin(std::span<const double> target, double bound) const {
  if (!(bound > 0)) return false;
  Search search(*pieces_, target, bound);
  search.StopAtFirst();
  return search.Run().has_value();
}

CurveLocation NearestPoint(const BSpline& curve, std::span<const double> target) {
  return NearestOrStart(curve, Rational::kNo, target);
}

CurveLocation NearestPointRational(const BSpline& curve, std::span<const double> target) {
  return NearestOrStart(curve, Rational::kYes, target);
}
