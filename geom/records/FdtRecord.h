// The geometry of a container of annotations as a record, and the questions to it.
#pragma once

#include "geom/records/SetRecords.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace records {

inline constexpr int kUnspecifiedFdtKind = 9;

struct fdt_block {
  std::array<int, 7> values{};
};
struct fdt_triple {
  std::array<owned<record>, 3> items;
  std::array<int, 2> links{};  // between successive items
  std::array<int, 3> item_kinds{};
  int item_count = 0;
};
using fdt_array_triples = std::array<std::array<std::vector<int>, 3>, 3>;

struct fdt final : of_kind<fdt, record> {
  double scale = 1;
  std::vector<fdt_block> blocks;
  list_of<geometric_set_select> geometric_sets;
  std::optional<fdt_block> extra_block;
  owned<operator_3d> transformation;
  std::vector<int> values;
  std::vector<Dtk_pnt> points;
  std::optional<fdt_array_triples> array_triples;
  int fdt_type = 0;
  int fdt_kind = kUnspecifiedFdtKind;
  int fdt_index = -1;  // not set
  bool flag_a = true;
  bool flag_b = false;
};
struct fdt_link final : of_kind<fdt_link, record> {};
struct solid_array final : of_kind<solid_array, record> {};

inline fdt_block new_fdt_block() { return {}; }
inline fdt_triple new_fdt_triple() { return {}; }

// The status is -1 for a null record, an index outside its array and a part that is missing. The
// value is then zero or null, but 1 for the scale, -1 for the index and 9 for an item's kind.
template <class T>
struct fdt_answer {
  int status = -1;
  T value{};
};

fdt_answer<double> fdt_get_scale(const fdt* source);
fdt_answer<bool> fdt_get_flag(const fdt* source);
fdt_answer<int> fdt_get_type(const fdt* source);
fdt_answer<int> fdt_get_index(const fdt* source);
fdt_answer<int> fdt_get_geometric_set_count(const fdt* source);
fdt_answer<const geometric_set_select*> fdt_get_geometric_set(const fdt* source, int index);
fdt_answer<int> fdt_get_value_count(const fdt* source);
fdt_answer<int> fdt_get_value(const fdt* source, int index);
fdt_answer<int> fdt_get_point_count(const fdt* source);
fdt_answer<Dtk_pnt> fdt_get_point(const fdt* source, int index);
fdt_answer<const fdt_array_triples*> fdt_get_array_triples(const fdt* source);
fdt_answer<Dtk_pnt> fdt_get_origin(const fdt* source);
fdt_answer<Dtk_dir> fdt_get_x_direction(const fdt* source);
fdt_answer<Dtk_dir> fdt_get_y_direction(const fdt* source);
fdt_answer<Dtk_dir> fdt_get_z_direction(const fdt* source);
fdt_answer<Dtk_transfo> fdt_get_transfo(const fdt* source);  // without the scale

fdt_answer<int> fdt_triple_get_count(const fdt_triple* triple);
fdt_answer<const record*> fdt_triple_get_item(const fdt_triple* triple, int index);
fdt_answer<int> fdt_triple_get_kind(const fdt_triple* triple, int index);
fdt_answer<int> fdt_triple_get_link(const fdt_triple* triple, int index);

}  // namespace records
