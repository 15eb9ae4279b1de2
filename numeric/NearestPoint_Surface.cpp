/*
 * Finds the point of a B-spline surface nearest to a target by branch and bound. Patches is built
 * once and only read afterwards; each call of Find makes its own Search, which holds everything
 * that changes. The tree hands over whole patches, and Examine drops each one, shrinks it to an
 * edge, solves it or halves it; the halves wait in a heap until the tree is done. What links all
 * pieces is smallestSquare_: the sooner it falls, the more of them are dropped. The squares and h_
 * belong to the piece at hand, so they must be computed anew before it is tested.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "numeric/BezierNets.h"
#include "numeric/BoxTree.h"
#include "numeric/NearestPoint.h"
#include "numeric/PatchDescent.h"

// On a Bezier patch with the numerator D, seen from the target, and the weight W, the polynomial
// h = D.D - b W^2 is negative just where the squared distance is below b. Its Bernstein
// coefficients tell whether a piece has nothing nearer to offer, has it on an edge only, or has a
// single minimum. Any other piece is halved, the most promising one first.
namespace {

constexpr int kMostPieces = 5000;
constexpr size_t kSpace = 3;
// These index counts, places and the corners of rectangles, and 1 - direction is the other
// direction, so they have to be 0 and 1.
constexpr size_t kU = 0;
constexpr size_t kV = 1;

using Counts = std::array<size_t, 2>;  // of coefficients, along u and v

// A polynomial on the unit square in Bernstein form.
struct Polynomial {
  Counts counts{};
  // Row by row with v running fastest: coefficient (i, j) is at i * counts[kV] + j.
  std::vector<double> values;

  size_t Stride(size_t direction) const { return direction == kU ? counts[kV] : 1; }
};

// Starts out empty, with least above most. Its magnitude is then 0, but its bounds pass every test
// of sign.
struct Range {
  double least = kAnyDistance;
  double most = -kAnyDistance;

  double Magnitude() const { return std::max({0.0, -least, most}); }
};

// Of difference(first coefficient) over all places that have so many more coefficients behind them.
template <class Difference>
Range RangeOf(const Polynomial& polynomial, const Counts& reach, const Difference& difference) {
  Range range;
  for (size_t i = 0; i + reach[kU] < polynomial.counts[kU]; ++i) {
    for (size_t j = 0; j + reach[kV] < polynomial.counts[kV]; ++j) {
      const double value = difference(&polynomial.values[i * polynomial.counts[kV] + j]);
      range = {std::min(range.least, value), std::max(range.most, value)};
    }
  }
  return range;
}

Counts Steps(size_t direction, size_t count) {
  return direction == kU ? Counts{count, 0} : Counts{0, count};
}

// These differences times the degree are the Bernstein coefficients of the derivative, so if none
// is negative the polynomial can't fall. The degree is left out, as it doesn't change a sign.
Range Rises(const Polynomial& polynomial, size_t direction) {
  const size_t next = polynomial.Stride(direction);
  return RangeOf(polynomial, Steps(direction, 1), [&](const double* c) { return c[next] - c[0]; });
}

// A lower bound of the second derivative; without end along a direction that the piece lacks.
double LeastBend(const Polynomial& polynomial, size_t direction) {
  const size_t next = polynomial.Stride(direction);
  const double degree = static_cast<double>(polynomial.counts[direction] - 1);
  if (degree == 0) return kAnyDistance;
  const auto bend = [&](const double* c) { return c[2 * next] - 2 * c[next] + c[0]; };
  // The second differences times this factor are the coefficients of the second derivative, which
  // is nowhere below the least of them. Coefficients 1, 0, 1 give 2 * 1 * 2 = 4, and the
  // polynomial 1 - 2t + 2t^2 does bend by 4.
  return degree * (degree - 1) * RangeOf(polynomial, Steps(direction, 2), bend).least;
}

// Sufficient but not necessary: the least bends along u and v are set against the largest twist,
// even if these occur at different places. Bends of 4 and 4 with a twist of 3 pass, since 16 > 9.
// On an edge the twist is 0 and the missing direction bends without end, so the other one decides.
bool IsConvex(const Polynomial& polynomial) {
  const double alongU = LeastBend(polynomial, kU);
  const double alongV = LeastBend(polynomial, kV);
  if (!(alongU > 0 && alongV > 0)) return false;
  const auto [rows, columns] = polynomial.counts;
  const auto mixed = [row = columns](const double* c) { return c[row + 1] - c[row] - c[1] + c[0]; };
  const double twist = static_cast<double>((rows - 1) * (columns - 1)) *
                       RangeOf(polynomial, {1, 1}, mixed).Magnitude();
  return alongU * alongV > twist * twist;
}

// A rectangle of a patch, or an edge of one, with its own Bezier net as seen from the target.
struct Piece {
  size_t patch = 0;
  // In the patch's own parameters, which run from 0 to 1 whatever the knots are.
  PatchRectangle part{{0, 0}, {1, 1}};
  // 1 along a direction in which the piece has been shrunk to an edge.
  Counts counts{};
  std::vector<double> net;
  double promise = 0;  // about the least squared distance that it may have

  size_t Dimension() const { return net.size() / (counts[kU] * counts[kV]); }
  std::span<const double> Point(size_t i, size_t j) const {
    return std::span(net).subspan((i * counts[kV] + j) * Dimension(), Dimension());
  }
};

// Leaves the second half in the piece.
Piece CutFirstHalf(Piece& piece, size_t direction) {
  Piece first = piece;
  first.part.high[direction] = piece.part.low[direction] = piece.part.Middle()[direction];
  const size_t row = piece.counts[kV] * piece.Dimension();
  if (direction == kU) {
    // Along u a whole row of the net serves as one point with many coordinates, so a single split
    // does all columns. Along v each row is a curve of its own.
    SplitBezier(piece.net, row, 0.5, first.net);
    return first;
  }
  for (size_t start = 0; start < piece.net.size(); start += row) {
    SplitBezier({&piece.net[start], row}, piece.Dimension(), 0.5, {&first.net[start], row});
  }
  return first;
}

void ShrinkToEdge(Piece& piece, size_t direction, bool atEnd) {
  const size_t fixed = atEnd ? piece.counts[direction] - 1 : 0;
  // Point reads the net and the counts, so both stay as they are until the edge has been gathered.
  std::vector<double> edge;
  for (size_t k = 0; k < piece.counts[1 - direction]; ++k) {
    const auto point = direction == kU ? piece.Point(fixed, k) : piece.Point(k, fixed);
    edge.insert(edge.end(), point.begin(), point.end());
  }
  piece.net = std::move(edge);
  piece.counts[direction] = 1;
  double& low = piece.part.low[direction];
  double& high = piece.part.high[direction];
  // The rectangle loses its width, so its middle and its corners all lie on the edge.
  low = high = atEnd ? high : low;
}

// Squares the polynomials of a piece. With the binomials multiplied in, that is a convolution.
class Squarer {
 public:
  explicit Squarer(size_t highestDegree) {
    // A square has twice the degree, so its binomials are needed as well.
    for (size_t k = 0; k <= 2 * highestDegree; ++k) binomials_.push_back(Binomials(k));
  }

  // The sum of the squares of kCount coordinates, from `first` on.
  template <size_t kCount>
  void Square(const Piece& piece, size_t first, Polynomial& sum) const {
    const auto [rows, columns] = piece.counts;
    sum.counts = {2 * rows - 1, 2 * columns - 1};
    sum.values.assign(sum.counts[kU] * sum.counts[kV], 0);
    const std::vector<Term<kCount>> terms = Terms<kCount>(piece, first);
    // Each pair of terms is visited once and each term's own square is halved; the 2 below makes
    // up for both. Coefficients 1 and 3 of a line give 0.5, 3, 4.5, and times 2 / (1, 2, 1) that
    // is 1, 3, 9, the square of 1 + 2t.
    for (size_t a = 0; a < terms.size(); ++a) {
      double* from = &sum.values[terms[a].place];
      from[terms[a].place] += terms[a].Dot(terms[a]) / 2;
      for (size_t b = 0; b < a; ++b) from[terms[b].place] += terms[a].Dot(terms[b]);
    }
    double* value = sum.values.data();
    for (const double u : binomials_[2 * rows - 2]) {
      for (const double v : binomials_[2 * columns - 2]) *value++ *= 2 / (u * v);
    }
  }

 private:
  template <size_t kCount>
  struct Term {
    std::array<double, kCount> values;
    size_t place;  // among the coefficients of the square

    double Dot(const Term& other) const {
      double sum = 0;
#pragma GCC unroll 4
      for (size_t k = 0; k < kCount; ++k) sum += values[k] * other.values[k];
      return sum;
    }
  };

  template <size_t kCount>
  std::vector<Term<kCount>> Terms(const Piece& piece, size_t first) const {
    const auto [rows, columns] = piece.counts;
    const size_t dimension = piece.Dimension();
    std::vector<Term<kCount>> terms(rows * columns);
    for (size_t i = 0, at = 0; i < rows; ++i) {
      for (size_t j = 0; j < columns; ++j, ++at) {
        const double factor = binomials_[rows - 1][i] * binomials_[columns - 1][j];
        // Counted with the row length of the square, so that the places of two terms add up to
        // that of their product. With 4 columns a row has 7: (1, 2) is at 9, (2, 3) at 17, and
        // their sum 26 is (3, 5).
        terms[at].place = i * (2 * columns - 1) + j;
        for (size_t k = 0; k < kCount; ++k) {
          terms[at].values[k] = factor * piece.net[at * dimension + first + k];
        }
      }
    }
    return terms;
  }

  std::vector<std::vector<double>> binomials_;
};

BSplineSurface ToBezierPatches(const BSplineSurfaceView& surface) {
  BSplineSurface patches{surface.uDegree, surface.vDegree, surface.dimension, {}, {}, {}};
  // The second cut works on the result of the first, so the v knots have to be there before it.
  patches.vKnots.assign(surface.vKnots.begin(), surface.vKnots.end());
  SetFromCurve(patches, Along::kU, ToBezierPieces(AsCurve(surface, Along::kU)));
  SetFromCurve(patches, Along::kV, ToBezierPieces(AsCurve(patches, Along::kV)));
  return patches;
}

// For 4 coefficients 0 0 0 0 1 1 1 1, the knots of a single Bezier piece.
std::vector<double> BezierKnots(size_t count) {
  std::vector<double> knots(count, 0);
  knots.resize(2 * count, 1);
  return knots;
}

}  // namespace

// Patches are counted row by row, like the points of a net.
struct NearestPointOnSurface::Patches {
  Patches(const BSplineSurfaceView& source, Rational weighted)
      : surface(ToBezierPatches(source)),
        rational(weighted),
        counts{static_cast<size_t>(source.uDegree) + 1, static_cast<size_t>(source.vDegree) + 1},
        perRow(surface.VCount() / counts[kV]),
        unitKnots{BezierKnots(counts[kU]), BezierKnots(counts[kV])},
        squarer(std::max(counts[kU], counts[kV]) - 1),
        tree(Boxes()) {}

  // Neighbouring patches don't share points, so each starts a full count after the one before.
  // With 3 patches per row and 4 by 4 points, patch 5 starts at (4, 8).
  Counts FirstPoint(size_t patch) const {
    return {patch / perRow * counts[kU], patch % perRow * counts[kV]};
  }

  std::vector<double> Net(size_t patch) const {
    const size_t dimension = static_cast<size_t>(surface.dimension);
    const size_t row = counts[kV] * dimension;
    const Counts first = FirstPoint(patch);
    std::vector<double> net(counts[kU] * row);
    for (size_t i = 0; i < counts[kU]; ++i) {
      const size_t point = (first[kU] + i) * surface.VCount() + first[kV];
      std::copy_n(&surface.points[point * dimension], row, &net[i * row]);
    }
    return net;
  }

  std::vector<AxisBox> Boxes() const {
    std::vector<AxisBox> boxes(surface.UCount() / counts[kU] * perRow);
    for (size_t i = 0; i < boxes.size(); ++i) {
      boxes[i] = BoxOfBezier(Net(i), static_cast<size_t>(surface.dimension), rational);
    }
    return boxes;
  }

  double Parameter(size_t patch, size_t direction, const PatchPlace& place) const {
    const std::vector<double>& knots = direction == kU ? surface.uKnots : surface.vKnots;
    // Each end of a patch is a knot repeated as often as the patch has points that way, so the
    // next different one is that many places on. In 0 0 0 0 1 1 1 1 2 2 2 2, patch 1 runs from
    // knots[4] = 1 to knots[8] = 2.
    const size_t first = FirstPoint(patch)[direction];
    return std::lerp(knots[first], knots[first + counts[direction]], place[direction]);
  }

  // Boxes() runs while the tree is initialised and reads the surface, the counts and perRow, so
  // these must be declared before it.
  BSplineSurface surface;
  Rational rational;
  Counts counts;
  size_t perRow;
  std::array<std::vector<double>, 2> unitKnots;
  Squarer squarer;
  BoxTree tree;
};

// A single query. It starts with the bound as the distance to beat, so nearestPatch_ stays empty
// if no point is nearer than that. The target is only viewed and has to outlive the search.
class NearestPointOnSurface::Search {
 public:
  Search(const Patches& patches, std::span<const double> target, double bound)
      : patches_(patches),
        rational_(patches.rational == Rational::kYes),
        target_(target),
        smallestSquare_(bound * bound) {}

  std::optional<SurfaceLocation> Run() {
    patches_.tree.VisitNear(target_, smallestSquare_, [&](size_t patch) {
      Examine({.patch = patch, .counts = patches_.counts, .net = SeenFromTarget(patch)});
    });
    // By now every patch that the tree offered has been examined once, so the halves meet a
    // distance that is already small. Only pieces from the heap count towards the limit; when it
    // is reached, the best point so far stands.
    for (int count = 0; count < kMostPieces && !waiting_.empty(); ++count) Examine(TakeWaiting());
    if (!nearestPatch_) return std::nullopt;
    return SurfaceLocation{patches_.Parameter(*nearestPatch_, kU, nearest_),
                           patches_.Parameter(*nearestPatch_, kV, nearest_),
                           std::sqrt(smallestSquare_)};
  }

 private:
  std::vector<double> SeenFromTarget(size_t patch) {
    std::vector<double> net = patches_.Net(patch);
    for (size_t i = 0; i < net.size(); i += rational_ ? kSpace + 1 : kSpace) {
      const double weight = rational_ ? net[i + kSpace] : 1;
      for (size_t k = 0; k < kSpace; ++k) {
        // Rational points are stored times their weight, so the target is too: 6 with weight 2 and
        // target 1 becomes 4, which is 2 * (3 - 1).
        net[i + k] -= weight * target_[k];
        // A single coefficient of the weight may be 0 even if the weight itself is nowhere 0.
        if (weight == 0) continue;
        const double size = std::abs(target_[k]) + std::abs(net[i + k] / weight);
        rounding_ = std::max(rounding_, kCoordinateRounding * size);
      }
    }
    return net;
  }

  void Examine(Piece piece) {
    // The target lies on the surface as far as rounding can tell, so all further pieces end here
    // at once.
    if (smallestSquare_ <= rounding_ * rounding_) return;
    FindSquares(piece);
    if (!MayBeNearer()) return;
    // The second test also brings h_ up to date, which the steps below read. Without a bound the
    // first test returns before h_ is computed, and only the corners supply a distance for it.
    if (DescendFromNearerCorner(piece) && !MayBeNearer()) return;
    // Goes at most two levels deep, since each shrinking takes away one direction. The edge needs
    // squares of its own.
    if (ShrinkIfMonotone(piece)) return Examine(std::move(piece));
    // A single point, which has just been offered as a corner.
    if (piece.counts == Counts{1, 1}) return;
    if (IsConvex(h_) && FindOnlyMinimum(piece)) return;
    Halve(std::move(piece));
  }

  void FindSquares(const Piece& piece) {
    patches_.squarer.Square<kSpace>(piece, 0, square_);
    if (rational_) patches_.squarer.Square<1>(piece, kSpace, weightSquare_);
  }

  double WeightSquare(size_t i) const { return rational_ ? weightSquare_.values[i] : 1; }

  void FindH(double squaredDistance) {
    h_ = square_;
    for (size_t i = 0; i < h_.values.size(); ++i) h_.values[i] -= squaredDistance * WeightSquare(i);
  }

  // By more than rounding, which is all that differs where points are equally near.
  bool MayBeNearer() {
    // Nothing can be ruled out yet, and h would have no finite coefficients.
    if (smallestSquare_ == kAnyDistance) return true;
    FindH(smallestSquare_);
    // An error r in a distance d changes its square by 2dr + r^2: for 10 and 0.001 that is
    // 0.020001.
    const double noise = rounding_ * (2 * std::sqrt(smallestSquare_) + rounding_);
    for (size_t i = 0; i < h_.values.size(); ++i) {
      // Coefficients of the squared weight may be negative, though the square itself isn't.
      if (h_.values[i] < -noise * std::abs(WeightSquare(i))) return true;
    }
    return false;
  }

  // Over the whole patch: halving alone would creep downhill in tiny pieces.
  bool DescendFromNearerCorner(const Piece& piece) {
    const double before = smallestSquare_;
    const auto [rows, columns] = square_.counts;
    for (const size_t i : {size_t{0}, rows - 1}) {
      for (const size_t j : {size_t{0}, columns - 1}) {
        const PatchPlace corner{(i == 0 ? piece.part.low : piece.part.high)[kU],
                                (j == 0 ? piece.part.low : piece.part.high)[kV]};
        const size_t at = i * columns + j;
        // Corner coefficients are values of the polynomials, so this is the true squared distance
        // there.
        Offer(piece.patch, corner, square_.values[at] / WeightSquare(at));
      }
    }
    // Only a corner that improved the distance is worth a descent; it has just become nearest_.
    if (smallestSquare_ < before) Descend(piece.patch, {{0, 0}, {1, 1}}, nearest_);
    return smallestSquare_ < before;
  }

  // If D.D and h both rise, so does h for every smaller b.
  bool ShrinkIfMonotone(Piece& piece) const {
    for (const size_t direction : {kU, kV}) {
      // The empty range of a missing direction would pass as falling, and Examine would call
      // itself without end.
      if (piece.counts[direction] == 1) continue;
      const Range ofSquare = Rises(square_, direction);
      // Without weights h is the square less a constant, so both have the same rises.
      const Range ofH = rational_ ? Rises(h_, direction) : ofSquare;
      const bool falls = ofSquare.most <= 0 && ofH.most <= 0;
      if (!falls && !(ofSquare.least >= 0 && ofH.least >= 0)) continue;
      ShrinkToEdge(piece, direction, falls);
      return true;
    }
    return false;
  }

  // A minimum is the least value of the piece if h is convex for the distance there.
  bool FindOnlyMinimum(const Piece& piece) {
    // The nearest point so far is a better start than the middle if it lies in this very piece.
    const bool holdsNearest = nearestPatch_ == piece.patch && piece.part.Holds(nearest_);
    const PatchMinimum minimum =
        Descend(piece.patch, piece.part, holdsNearest ? nearest_ : piece.part.Middle());
    // h_ now belongs to this minimum instead of smallestSquare_. If the test fails, Halve sees it
    // like that, but uses it only to choose a direction.
    FindH(minimum.square);
    return minimum.converged && IsConvex(h_);
  }

  PatchMinimum Descend(size_t patch, const PatchRectangle& part, PatchPlace start) {
    const BSplineSurface& surface = patches_.surface;
    // The descent works on the whole patch and is held within the part, so it needs the patch's
    // net and not the piece's.
    const std::vector<double> net = SeenFromTarget(patch);
    const PatchMinimum minimum =
        DescendToOrigin({surface.uDegree, surface.vDegree, surface.dimension,
                         patches_.unitKnots[kU], patches_.unitKnots[kV], net},
                        part, start);
    Offer(patch, minimum.place, minimum.square);
    return minimum;
  }

  void Offer(size_t patch, const PatchPlace& place, double square) {
    // Of equally near points the first one stays, and not-a-number is turned away. The three
    // values below change nowhere else, so they always fit together.
    if (!(square < smallestSquare_)) return;
    smallestSquare_ = square;
    nearestPatch_ = patch;
    nearest_ = place;
  }

  // In the direction in which h changes more.
  void Halve(Piece piece) {
    const auto change = [&](size_t direction) {
      // Times the degree, the rises become slopes, which can be compared between directions. A
      // missing direction gets 0.
      return Rises(h_, direction).Magnitude() * static_cast<double>(h_.counts[direction] - 1);
    };
    // Set before the cut, so that both halves inherit it. It only orders the heap; whether a piece
    // is dropped is decided in Examine.
    piece.promise = smallestSquare_;
    for (size_t i = 0; i < square_.values.size(); ++i) {
      piece.promise = std::min(piece.promise, square_.values[i] / std::abs(WeightSquare(i)));
    }
    Wait(CutFirstHalf(piece, change(kU) > change(kV) ? kU : kV));
    Wait(std::move(piece));
  }

  void Wait(Piece piece) {
    waiting_.push_back(std::move(piece));
    // With std::greater the least promise is on top. Pushing and popping must use the same order,
    // or the heap breaks.
    std::ranges::push_heap(waiting_, std::greater(), &Piece::promise);
  }

  Piece TakeWaiting() {
    std::ranges::pop_heap(waiting_, std::greater(), &Piece::promise);
    Piece piece = std::move(waiting_.back());
    waiting_.pop_back();
    return piece;
  }

  const Patches& patches_;
  const bool rational_;
  const std::span<const double> target_;
  double rounding_ = 0;  // of coordinates
  double smallestSquare_;
  std::optional<size_t> nearestPatch_;
  PatchPlace nearest_{};
  std::vector<Piece> waiting_;  // a heap
  // Of the piece that is looked at.
  Polynomial square_, weightSquare_, h_;
};

NearestPointOnSurface::NearestPointOnSurface(const BSplineSurfaceView& surface, Rational rational)
    : patches_(std::make_shared<Patches>(surface, rational)) {}

std::optional<SurfaceLocation> NearestPointOnSurface::Find(std::span<const double> target,
                                                           double bound) const {
  // Squaring would turn a bound of -2 into 4, so it has to be refused here; the negated test
  // refuses not-a-number too.
  if (!(bound > 0)) return std::nullopt;
  return Search(*patches_, target, bound).Run();
}
