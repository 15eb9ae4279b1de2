// Where annotations, placements and matrices of the Zovuviz model take or give records.
#pragma once

#include "geom/records/SetRecords.h"
#include "geom/records/motion/Operator.h"
#include "sources/util/BaseTypes/geometry/Dtk_matrix.h"
#include "sources/util/DrawingPmi/Dtk_Leader.h"
#include "sources/util/DrawingPmi/Dtk_Symbol.h"

// A record among a symbol's geometries, which is copied and moved with them.
class Dtk_RecordGeometry : public Dtk_Entity {
 public:
  explicit Dtk_RecordGeometry(std::shared_ptr<records::geometric_set_select> record)
      : m_record(std::move(record)) {}

  Dtk_EntityPtr Clone() const override { return new Dtk_RecordGeometry(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;

 private:
  records::owned<records::geometric_set_select> m_record;
};

void AddRecordGeometry(Dtk_Symbol& symbol, std::shared_ptr<records::geometric_set_select> record);

// The leader's line with its colour, line type and thickness; null when it has no points.
std::shared_ptr<records::polyline> PolylineRecord(const Dtk_Leader& leader);
// Always null: the line of a leader is a polyline.
inline std::shared_ptr<records::trimmed_curve> TrimmedCurveRecord(const Dtk_Leader&) {
  return nullptr;
}

inline constexpr auto& Dtk_TransfoToCartesianOperator = records::transfo_to_operator;

// The matrix times the column (x, y, z, 1) or (x, y, z, 0). Null unless it has four columns and at
// least three rows.
std::shared_ptr<records::cartesian_point> TransformPointRecord(
    const Dtk_matrix& matrix, const records::cartesian_point& point);
std::shared_ptr<records::direction> TransformVectorRecord(const Dtk_matrix& matrix,
                                                          const records::direction& vector);
