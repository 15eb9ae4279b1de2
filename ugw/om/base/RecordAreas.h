// Record areas: values of one kind under a code, among the optional values of an entity.
#pragma once

#include "ugw/om/base/ComplexRecords.h"
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw::UGS {

// Ties a value to a code, by which an entity finds it again among its optional values. One
// template supplies the constructors and the storing for the various kinds: areas with "one" in
// their name hold a single value, the others a table. The code goes into the file ahead of the
// value. Nothing here keeps two areas from having the same code.
struct RM_record_area : Named<"UGS::RM_record_area", OM::SubObject> {
  int32_t code = 0;

  void Serialize(Flux& f) override;
};

template <ClassName Name, class T>
struct RecordArea : Named<Name, RM_record_area> {
  RecordArea() = default;
  // The code belongs to a base, so it cannot stand in the initializer list, and `this->` tells it
  // from the parameter.
  RecordArea(int32_t code, T value) : value(std::move(value)) { this->code = code; }

  // The braces start a number at 0.
  T value{};

  void Serialize(Flux& f) override {
    RM_record_area::Serialize(f);
    f(value);
  }
};

using RM_one_int_record_area = RecordArea<"UGS::RM_one_int_record_area", int32_t>;
using RM_one_double_record_area = RecordArea<"UGS::RM_one_double_record_area", double>;
using RM_one_string_record_area = RecordArea<"UGS::RM_one_string_record_area", UgString<3>>;
using RM_one_link_record_area =
    RecordArea<"UGS::RM_one_link_record_area", StrongLink<OM::StorableObject>>;
using RM_one_one_way_flink_ra =
    RecordArea<"UGS::RM_one_one_way_flink_ra", StrongLink<OM::StorableObject>>;
using RM_one_complex_record_area =
    RecordArea<"UGS::RM_one_complex_record_area", SubBloc<RM_complex_record>>;

using RM_double_record_area = RecordArea<"UGS::RM_double_record_area", JLTab<double>>;
using RM_string_record_area = RecordArea<"UGS::RM_string_record_area", JLTab<UgString<3>>>;
using RM_link_record_area =
    RecordArea<"UGS::RM_link_record_area", JLTab<StrongLink<OM::StorableObject>>>;
using RM_complex_record_area =
    RecordArea<"UGS::RM_complex_record_area", JLTab<SubBloc<RM_complex_record>>>;

struct RM_int_record_area : RecordArea<"UGS::RM_int_record_area", JLTab<int32_t>> {
  using RecordArea::RecordArea;

  // The integers as a set of bits: bit i is bit i mod 32 of integer i / 32.
  bool GetBit(size_t i) const;
  // The other 31 bits of the integer stay as they are, and the table does not grow.
  void SetBit(size_t i, bool isSet);
};

}  // namespace Dtk_Ugw::UGS
