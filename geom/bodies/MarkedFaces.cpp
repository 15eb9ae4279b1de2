#include "geom/bodies/MarkedFaces.h"

#include <optional>

#include "cdtk/surfaces/RangeRules.h"
#include "geom/solid/NurbsFaces.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/topology/Dtk_Face.h"

namespace {

struct Division {
  Along along;
  int pieces;
};

// u comes first; a face is cut in one direction only.
std::optional<Division> DivisionOf(const Dtk_Body& body, const CDtkTopo_Face& face) {
  constexpr int kTurnsInPiece = 5;
  const auto source =
      Dtk_FacePtr::DynamicCastFrom(body.GetEntityById(static_cast<Dtk_ID>(face.sourceEntityId)));
  const Dtk_InfoPtr info = source ? source->GetInfo() : nullptr;
  if (!info) return std::nullopt;
  for (const Along along : kBothDirections) {
    if (const auto* turns =
            info->GetAttributePtr(along == kU ? "#dtk_needusplit" : "#dtk_needvsplit"))
      return Division{along, turns->GetInt().value_or(0) / kTurnsInPiece};
  }
  return std::nullopt;
}

std::vector<double> InnerBorders(const Dtk_Range& range, int pieces) {
  std::vector<double> values;
  for (int i = 1; i < pieces; ++i) values.push_back(range.start + i * range.Length() / pieces);
  return values;
}

}  // namespace

void CDtk_SplitMarkedFaces(CDtkTopo_Solid& solid, const Dtk_BodyPtr& body) {
  if (!body) return;
  for (CDtkTopo_Face& face : solid.Faces()) {
    if (!face.Has(FaceFlag::kSplitRequested) || face.sourceEntityId == 0) continue;
    face.Clear(FaceFlag::kSplitRequested);
    if (const auto division = DivisionOf(*body, face)) {
      const auto [along, pieces] = *division;
      SplitAtIsoParameters(face, along, InnerBorders(cdtk::SideOf(face.GetUVBox(), along), pieces));
    }
  }
}
