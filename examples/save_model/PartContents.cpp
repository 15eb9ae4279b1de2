/*
 * Opens a part file, counts its records by class name and joins the counts into one line of text.
 * Each kind in the table gathers the classes that stand for it and makes its own pass over all
 * records. The status of reading only adds a note at the end, so a damaged file is still described
 * by the records it yielded.
 */
#include "examples/save_model/PartContents.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/geometry/Datums.h"

using namespace Dtk_Ugw;

namespace {

struct Kind {
  const char* one;
  const char* many;
  std::array<std::string_view, 4> classes;  // of the records
};

constexpr Kind kKinds[] = {
    {"component", "components", {"UGS::OCC_instance", "UGS::OCC::BasicInstance"}},
    {"solid", "solids", {"UGS::Solid::Body"}},
    {"face", "faces", {"UGS::Solid::Face"}},
    {"mesh", "meshes", {"UGS::FACET_topology", "UGS::Facet::JT::Body"}},
    {"curve", "curves", {"UGS::WireFrame::Line", "UGS::ARC", "UGS::ELLIPSE", "UGS::BCURVE"}},
    {"point", "points", {"UGS::POINT"}},
    {"datum plane", "datum planes", {"UGS::DPLANE"}},
    {"datum axis", "datum axes", {"UGS::DAXIS"}},
    {"annotation",
     "annotations",
     {"UGS::ANN_LABEL", "UGS::Annot::LabelObject", "UGS::Annot::BasicNote"}},
    {"group", "groups", {"UGS::GROUP"}},
};

// The points that cameras look from and at lack the flag of those that a user sees.
bool IsPointOfCamera(const Serializable& record) {
  constexpr int16_t kStandsAlone = 1;
  const auto* point = dynamic_cast<const UGS::POINT*>(&record);
  // A record of another class gives a null pointer and so false, which keeps it in the count.
  return point && !(point->rmeFlags & kStandsAlone);
}

size_t Count(const File& part, const Kind& kind) {
  size_t count = 0;
  for (const auto& block : part.GetBlocs()) {
    const auto* records = dynamic_cast<const StandardBloc*>(block.get());
    if (!records) continue;
    for (const auto& record : records->GetObjects()) {
      if (!record || IsPointOfCamera(*record)) continue;
      if (std::ranges::count(kind.classes, record->GetClassName())) ++count;
    }
  }
  return count;
}

}  // namespace

std::string DescribePart(const std::string& path) {
  File part("", path, {});
  const int status = part.OpenFromFile(path);
  std::string text;
  for (const Kind& kind : kKinds) {
    // Two UGS::ARC records and one UGS::WireFrame::Line make "3 curves". Kinds follow the order of
    // the table, and those without records are left out.
    const size_t count = Count(part, kind);
    if (count == 0) continue;
    if (!text.empty()) text += ", ";
    text += std::to_string(count) + " " + (count == 1 ? kind.one : kind.many);
  }
  if (text.empty()) text = "nothing";
  if (status != 0) text += " (damaged: " + dtk_StatusName(status).ToUtf8() + ")";
  return text;
}
