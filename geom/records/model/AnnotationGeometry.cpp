/*
 * Links annotations of the model with records. A record wrapped as an entity can stand among a
 * symbol's geometries and is moved by the code for records; a leader's polyline becomes a record
 * that carries its look in the header. Points and directions go through one matrix product and
 * differ only in their fourth coordinate.
 */
#include "geom/records/model/AnnotationGeometry.h"

#include "geom/records/RecordBuilders.h"
#include "geom/records/model/RecordToCurve.h"
#include "geom/records/motion/RecordMotion.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"

namespace {

// A fourth of 1 takes in the matrix's last column, 0 leaves it out: a shift by 5 in x turns the
// point (1, 2, 3) into (6, 2, 3) and keeps the direction (1, 2, 3). A fourth row isn't read, so
// nothing is divided by it.
std::optional<Dtk_pnt> Product(const Dtk_matrix& matrix, const Dtk_pnt& p, double fourth) {
  if (matrix.RowCount() < 3 || matrix.ColumnCount() != 4) return std::nullopt;
  const auto row = [&](size_t i) {
    return matrix(i, 0) * p.x + matrix(i, 1) * p.y + matrix(i, 2) * p.z + matrix(i, 3) * fourth;
  };
  return Dtk_pnt{row(0), row(1), row(2)};
}

}  // namespace

int Dtk_RecordGeometry::Transform(const Dtk_transfo& transform) {
  return records::transform_entity_by_transfo(transform, records::code::geometric_set_select,
                                              m_record.get());
}

void AddRecordGeometry(Dtk_Symbol& symbol, std::shared_ptr<records::geometric_set_select> record) {
  if (record) symbol.AddGeometry(new Dtk_RecordGeometry(std::move(record)));
}

std::shared_ptr<records::polyline> PolylineRecord(const Dtk_Leader& leader) {
  const Dtk_CurvePtr curve = leader.GetLeaderCurve();
  const Dtk_Polyline* line = dtk_Cast<Dtk_Polyline>(curve.get());
  if (!line) return nullptr;
  auto made = records::new_polyline();
  made->points.assign(line->GetPoints().begin(), line->GetPoints().end());

  const Dtk_Info& look = curve->EditInfo();
  // A negative colour id is stored as 0.
  made->header.color_id = std::max(look.GetColorId(), 0);
  made->header.curve_line_type = static_cast<int>(look.GetCurveLineType());
  // Written as text behind the tag that dtk_ApplyRecordStyleThickness looks for, so it can be read
  // back in millimetres. Without a positive thickness the header gets no style.
  if (const double millimetres = look.GetCurveThicknessInMM(); millimetres > 0) {
    made->header.style.emplace().text =
        std::string(kMillimetreThicknessTag) + dtk_RealText(millimetres);
  }
  return made;
}

std::shared_ptr<records::cartesian_point> TransformPointRecord(
    const Dtk_matrix& matrix, const records::cartesian_point& point) {
  const std::optional<Dtk_pnt> p = Product(matrix, point.coordinates, 1);
  return p ? records::new_cartesian_point_xyz(p->x, p->y, p->z) : nullptr;
}

std::shared_ptr<records::direction> TransformVectorRecord(const Dtk_matrix& matrix,
                                                          const records::direction& vector) {
  const std::optional<Dtk_pnt> d = Product(matrix, vector.direction_ratios, 0);
  return d ? records::new_direction_xyz(d->x, d->y, d->z) : nullptr;
}
