/*
 * Turns a curve into text and back. The text gives the index of the last pole, the degree, whether
 * there are weights and the dimension, then the poles and the knots, and reading follows the same
 * order. The reader remembers the first bad word and gives 0 from there on, so the loops over
 * poles and knots need no tests of their own.
 */
#include <charconv>

#include "sources/tslib/my_nurbs/gw_hpoint.h"
#include "sources/util/BaseTypes/text/NumberText.h"

using enum gw_status;

namespace {

constexpr int kDecimals = 16;
constexpr std::string_view kBlanks = " \t\r\n\f\v";

// Numbers between blanks. After the first word that is none, all are 0.
class NumberReader {
 public:
  explicit NumberReader(std::string_view text) : m_rest(text) {}

  template <class T>
  T Read() {
    // With nothing but blanks left the search finds no place, and the minimum then removes them
    // all. The empty word that follows counts as bad, so a text that ends early fails.
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(kBlanks), m_rest.size()));
    const std::string_view word = m_rest.substr(0, m_rest.find_first_of(kBlanks));
    m_rest.remove_prefix(word.size());
    T value{};
    const auto [end, error] = std::from_chars(word.begin(), word.end(), value);
    // The whole word has to be a number: 3.5 read as an int stops at the point and is bad.
    // from_chars accepts inf and nan, which isfinite turns away.
    m_isGood = m_isGood && error == std::errc() && end == word.end() && std::isfinite(value);
    return m_isGood ? value : T{};
  }

  bool IsGood() const { return m_isGood; }
  size_t Left() const { return m_rest.size(); }

 private:
  std::string_view m_rest;
  bool m_isGood = true;
};

}  // namespace

std::string gw_curve_text(const gw_curve& curve) {
  std::string text = std::to_string(PointCount(curve) - 1) + "\n" + std::to_string(curve.degree);
  text += gw_curve_is_rational(curve) ? "\n1\n" : "\n0\n";
  text += curve.planar ? "2\n" : "3\n";
  for (size_t i = 0; i < PointCount(curve); ++i) {
    const gw_hpoint pole = curve.Pole(i);
    text += dtk_FixedText(pole.x, kDecimals) + " " + dtk_FixedText(pole.y, kDecimals);
    if (!curve.planar) text.append(" ").append(dtk_FixedText(pole.z, kDecimals));
    if (gw_curve_is_rational(curve)) text.append(" ").append(dtk_FixedText(pole.w, kDecimals));
    text += "\n";
  }
  for (const double knot : curve.knots) text += dtk_FixedText(knot, kDecimals) + "\n";
  return text;
}

gw_status gw_curve_write_text(const gw_curve& curve, std::FILE* file) {
  if (!file) return gw_fail(gw_error::no_file, iw_site::kNoTextFile);
  // Flushing brings out write errors that buffering would hide until later.
  return std::fputs(gw_curve_text(curve).c_str(), file) >= 0 && std::fflush(file) == 0 ? ok
                                                                                       : failed;
}

gw_result<gw_read_curve> gw_curve_read(std::string_view text) {
  NumberReader reader(text);
  const auto lastPole = reader.Read<size_t>();
  const int degree = reader.Read<int>();
  const int isRational = reader.Read<int>();
  const int dimension = reader.Read<int>();
  constexpr size_t kLeastBytesOfPole = 6;  // two coordinates and a knot, each behind a blank
  // Tested before the allocation, so the count can't ask for far more than the text could fill.
  // With 60 bytes left, the last pole is at most 9.
  if (lastPole >= reader.Left() / kLeastBytesOfPole || degree < 1 || degree > kGwMostDegree ||
      (isRational != 0 && isRational != 1) || (dimension != 2 && dimension != 3)) {
    return {failed};
  }

  gw_curve curve = gw_curve_alloc(lastPole + 1, degree);
  curve.planar = dimension == 2;
  for (size_t i = 0; i <= lastPole; ++i) {
    // Braces evaluate their elements from left to right, which keeps the reads in the order of the
    // text; plain function arguments wouldn't promise that.
    curve.SetPole(i, {reader.Read<double>(), reader.Read<double>(),
                      curve.planar ? GW_NO_Z : reader.Read<double>(),
                      isRational ? reader.Read<double>() : GW_NO_WEIGHT});
  }
  for (double& knot : curve.knots) knot = reader.Read<double>();
  if (!reader.IsGood() || gw_curve_check(curve)) return {failed};
  // The second value tells how far the last knot reaches into the text, without the blank behind
  // it.
  return {ok, {std::move(curve), text.size() - reader.Left()}};
}
