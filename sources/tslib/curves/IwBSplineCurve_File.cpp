// B-spline curves as text: in files, and in dumps.
#include "include/tslib/IwBSplineCurve.h"
#include "sources/util/BaseTypes/files/FilePaths.h"

using enum IwStatus;

namespace {

// An empty file gives an empty string, and a missing or unreadable one gives no value. A read of
// zero bytes ends the loop both at the end of the file and on an error, so the error flag has to
// be asked afterwards.
std::optional<std::string> TextOfFile(const std::string& path) {
  const Dtk_OpenFile file(std::fopen(path.c_str(), "r"));
  if (!file) return std::nullopt;
  std::string text;
  char block[BUFSIZ];
  while (const size_t size = std::fread(block, 1, sizeof block, file.get()))
    text.append(block, size);
  if (std::ferror(file.get())) return std::nullopt;
  return text;
}

bool AppendToFile(const std::string& path, std::string_view text) {
  Dtk_OpenFile file(std::fopen(path.c_str(), "a"));
  if (!file) return false;
  std::setbuf(file.get(), nullptr);  // one write, so that descriptions don't mingle
  const bool written = std::fwrite(text.data(), 1, text.size(), file.get()) == text.size();
  // The file is closed before the write result is looked at, so it is closed after a short write
  // too. Releasing it first prevents a second close.
  return std::fclose(file.release()) == 0 && written;
}

}  // namespace

// Only levels 1 and 2 look at the record; other levels answer kValid even without one.
IwValidity IwBSplineCurve::PassesValidityCheck(int level) const {
  const gw_curve* record = GetCurveData();
  if (level != 1 && level != 2) return IwValidity::kValid;
  return !record || gw_curve_check(*record) ? IwValidity::kBadRecord : IwValidity::kValid;
}

IwStatus IwBSplineCurve::WriteToFile(const std::string& path, IwFileHeader header) const {
  const gw_curve* record = GetCurveData();
  if (!record) return kError;
  std::string text;
  if (header == IwFileHeader::kWith) {
    text = "Curve Type: " + std::to_string(static_cast<int>(IwType::kBSplineCurve)) + "\n";
  }
  // The header and the curve are joined into one text first, so they are added to the file
  // together.
  return AppendToFile(path, text + gw_curve_text(*record)) ? kSuccess : kError;
}

IwResult<IwBSplinePtr> IwBSplineCurve::ReadFromFile(IwContext* context, const std::string& path,
                                                    size_t skippedCharacters) {
  const auto text = TextOfFile(path);
  // Skipping more characters than the file has is an error, which also keeps substr from throwing.
  if (!text || skippedCharacters > text->size()) return {kError};
  auto read = gw_curve_read(std::string_view(*text).substr(skippedCharacters));
  if (!read) return {kError};
  // The new curve is given dimension 3, so a planar record has to be converted to match.
  if (read->curve.planar) gw_curve_make_3d(read.value.curve);
  return {kSuccess, IwNew<IwBSplineCurve>(context, 3u, std::move(read.value.curve))};
}

void IwBSplineCurve::Dump() const {
  IwDumpFormatted("IwBSplineCurve = %x", IwLow32(this));
  IwCurve::Dump();
  const gw_curve* record = GetCurveData();
  if (!record) return;
  IwDumpFormatted("     Degree = %d, Num Control Points = %zu, Num Knots = %zu\n", record->degree,
                  PointCount(*record), record->knots.size());
  IwDumpLine("\n     ***** Knots ******\n");
  for (size_t i = 0; i < record->knots.size(); ++i) {
    IwDumpFormatted("    [%zu] = %16.16f\n", i, record->knots[i]);
  }
  IwDumpLine("\n     ***** Control Points ******\n");
  for (size_t i = 0; i < PointCount(*record); ++i) {
    // The pole is printed as stored, with its coordinates already multiplied by the weight. A
    // missing z or weight is left out of the line.
    const gw_hpoint pole = record->Pole(i);
    IwDumpFormatted("    [%zu] = [%16.16f,%16.16f", i, pole.x, pole.y);
    if (pole.z != GW_NO_Z) IwDumpFormatted(",%16.16f", pole.z);
    if (pole.w != GW_NO_WEIGHT) IwDumpFormatted(",%16.16f", pole.w);
    IwDumpLine("]\n");
  }
}
