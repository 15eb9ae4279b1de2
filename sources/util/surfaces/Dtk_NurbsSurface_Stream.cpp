// The record of a NURBS surface in a stream.
#include <array>
#include <utility>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/surfaces/Dtk_NurbsSurface.h"

namespace {

using Direction = Dtk_NurbsSurfaceDefinition::Direction;

constexpr size_t kKnotBytes = sizeof(double) + sizeof(uint32_t);

// The record has room for the lowest byte of the type only, which tells these apart.
Dtk_TypeId TypeWithLowByte(uint8_t byte) {
  for (const Dtk_TypeId type :
       {DTK_TYPE_PLANE, DTK_TYPE_CYLINDRICAL_SURFACE, DTK_TYPE_CONICAL_SURFACE,
        DTK_TYPE_SPHERICAL_SURFACE, DTK_TYPE_TOROIDAL_SURFACE, DTK_TYPE_RULED_SURFACE,
        DTK_TYPE_BLEND_SURFACE, DTK_TYPE_OFFSET_SURFACE, DTK_TYPE_FILLET_SURFACE,
        DTK_TYPE_REVOLUTION_SURFACE, DTK_TYPE_STANDARD_REVOLUTION_SURFACE,
        DTK_TYPE_LINEAR_EXTRUSION_SURFACE, DTK_TYPE_TRANSFORMED_SURFACE})
    if (static_cast<uint8_t>(type) == byte) return type;
  return DTK_TYPE_NURBS_SURFACE;
}

// Three overlapping views of degrees, rational flag and type.
void TransferHead(Dtk_SerialFile& file, Dtk_NurbsSurfaceDefinition& surface) {
  constexpr size_t kUDegree = 0, kVDegree = 4, kType = 7;
  const auto byte = [](auto value) { return static_cast<uint8_t>(value); };
  const uint8_t isRational = byte(!surface.weights.IsEmpty());
  std::array<uint8_t, 9> head{byte(surface.u.degree),
                              byte(surface.v.degree),
                              isRational,
                              0,
                              byte(surface.v.degree),
                              isRational,
                              0,
                              byte(surface.typeBeforeConversion),
                              isRational};
  file.TransferBytes(head.data(), head.size());
  surface.u.degree = head[kUDegree];
  surface.v.degree = head[kVDegree];
  surface.typeBeforeConversion = TypeWithLowByte(head[kType]);
}

struct Shape {
  size_t rows = 0, columns = 0;
};

template <class T>
Shape TransferShape(Dtk_SerialFile& file, const Dtk_tab<Dtk_tab<T>>& table) {
  Shape shape{table.Count(), table.IsEmpty() ? 0 : table[0].Count()};
  file.TransferCount(shape.rows, sizeof(T));
  file.TransferCount(shape.columns, sizeof(T));
  return shape;
}

// The product of the two counts may exceed what the file holds, so rows are made as they are read.
template <class T>
void TransferRows(Dtk_SerialFile& file, Dtk_tab<Dtk_tab<T>>& table, const Shape& shape) {
  for (size_t i = 0; i < shape.rows && shape.columns > 0 && !file.HasFailed(); ++i) {
    if (!file.IsWriting()) table.PushBack(Dtk_tab<T>(shape.columns));
    file.TransferBytes(table[i].data(), shape.columns * sizeof(T));
  }
}

void TransferKnots(Dtk_SerialFile& file, Direction& direction, size_t count) {
  direction.knots.Resize(count);
  direction.multiplicities.Resize(count);
  for (size_t i = 0; i < count; ++i) {
    uint32_t multiplicity = direction.multiplicities[i];
    file.Transfer(direction.knots[i]);
    file.Transfer(multiplicity);
    direction.multiplicities[i] = static_cast<uint8_t>(multiplicity);
  }
}

void Transfer(Dtk_SerialFile& file, Dtk_NurbsSurfaceDefinition& surface) {
  TransferHead(file, surface);
  const Shape points = TransferShape(file, surface.points);
  const Shape weights = TransferShape(file, surface.weights);
  size_t uKnots = surface.u.knots.Count(), vKnots = surface.v.knots.Count();
  file.TransferCount(uKnots, kKnotBytes);
  file.TransferCount(vKnots, kKnotBytes);
  TransferRows(file, surface.points, points);
  TransferRows(file, surface.weights, weights);
  TransferKnots(file, surface.u, uKnots);
  TransferKnots(file, surface.v, vKnots);
}

template <class T>
Dtk_tab<Dtk_tab<T>> RowsOf(const Dtk_tab<T>& all, size_t columns) {
  Dtk_tab<Dtk_tab<T>> rows;
  for (size_t i = 0; i < all.Count(); i += columns)
    rows.PushBack(Dtk_tab<T>(std::vector<T>(all.data() + i, all.data() + i + columns)));
  return rows;
}

}  // namespace

int Dtk_NurbsSurface::Serialize(Dtk_SerialFile& file) {
  Dtk_Surface::Serialize(file);
  Dtk_NurbsSurfaceDefinition definition;
  if (file.IsWriting())
    definition = {Knots(Along::kU), Knots(Along::kV), RowsOf(m_points, GetNumVPoints()),
                  RowsOf(m_weights, GetNumVPoints()), m_typeBeforeConversion};
  Transfer(file, definition);
  if (file.IsWriting() || file.HasFailed()) return file.Status();

  const Dtk_NurbsSurfacePtr read = Create(definition);
  if (!read || SetArrays(read->GetArrays()) != dtkNoError) file.Fail();
  m_closure = {};
  return file.Status();
}
