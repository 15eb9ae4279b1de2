#include "examples/save_model/PartContents.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"

using namespace Dtk_Ugw;

namespace {

struct Kind {
  const char* one;
  const char* many;
  std::array<std::string_view, 4> classes;  // of the records
  size_t inEmptyPart45 = 0, inEmptyPart60 = 0;
};

constexpr Kind kKinds[] = {
    {"component", "components", {"UGS::OCC_instance", "UGS::OCC::BasicInstance"}},
    {"solid", "solids", {"UGS::Solid::Body"}},
    {"face", "faces", {"UGS::Solid::Face"}},
    {"mesh", "meshes", {"UGS::FACET_topology", "UGS::Facet::JT::Body"}},
    {"curve", "curves", {"UGS::WireFrame::Line", "UGS::ARC", "UGS::ELLIPSE", "UGS::BCURVE"}},
    {"point", "points", {"UGS::POINT"}, 32, 16},  // the cameras have theirs
    {"datum plane", "datum planes", {"UGS::DPLANE"}},
    {"datum axis", "datum axes", {"UGS::DAXIS"}},
    {"annotation",
     "annotations",
     {"UGS::ANN_LABEL", "UGS::Annot::LabelObject", "UGS::Annot::BasicNote"}},
    {"group", "groups", {"UGS::GROUP"}},
};

size_t Count(const File& part, const Kind& kind) {
  size_t count = 0;
  for (const auto& block : part.GetBlocs()) {
    const auto* records = dynamic_cast<const StandardBloc*>(block.get());
    if (!records) continue;
    for (const auto& record : records->GetObjects()) {
      if (record && std::ranges::count(kind.classes, record->GetClassName())) ++count;
    }
  }
  return count - std::min(count, part.format() == 45 ? kind.inEmptyPart45 : kind.inEmptyPart60);
}

}  // namespace

std::string DescribePart(const std::string& path) {
  File part("", path, {});
  const int status = part.OpenFromFile(path);
  std::string text;
  for (const Kind& kind : kKinds) {
    const size_t count = Count(part, kind);
    if (count == 0) continue;
    if (!text.empty()) text += ", ";
    text += std::to_string(count) + " " + (count == 1 ? kind.one : kind.many);
  }
  if (text.empty()) text = "nothing";
  if (status != 0) text += " (damaged: " + dtk_StatusName(status).ToUtf8() + ")";
  return text;
}
