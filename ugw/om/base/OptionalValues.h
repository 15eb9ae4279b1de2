// Optional values: what an entity carries beyond its own members.
#pragma once

#include "ugw/om/base/RecordAreas.h"

namespace Dtk_Ugw::UGS::OM {

// Stored as the number of the attribute's name in the block.
struct OptAttValue : Named<"UGS::OM::OptAttValue", SubObject> {
  explicit OptAttValue(std::string_view attributeName = "") : attributeName(attributeName) {}

  std::string attributeName;

  void Serialize(Flux& f) override;
};

template <ClassName Name, class T>
struct OptValue : Named<Name, OptAttValue> {
  OptValue() = default;
  OptValue(std::string_view attributeName, T value)
      : Named<Name, OptAttValue>(attributeName), value(std::move(value)) {}

  T value{};

  void Serialize(Flux& f) override {
    OptAttValue::Serialize(f);
    f(value);
  }
};

using OptBoolValue = OptValue<"UGS::OM::OptBoolValue", int8_t>;
using OptShortValue = OptValue<"UGS::OM::OptShortValue", int16_t>;
using OptIntValue = OptValue<"UGS::OM::OptIntValue", int32_t>;
using OptDoubleValue = OptValue<"UGS::OM::OptDoubleValue", double>;
using OptDoubleValues = OptValue<"UGS::OM::OptDoubleValues", JLTab<double>>;
using OptStringValue = OptValue<"UGS::OM::OptStringValue", UgString<3>>;
using OptUtf8StringValue = OptValue<"UGS::OM::OptUtf8StringValue", UgString<4>>;
using OptPointerValues = OptValue<"UGS::OM::OptPointerValues", JLTab<SubBloc<SubObject>>>;

// Holds sub-objects; the one named "first_record_area" holds an entity's record areas.
struct OptPointerValue : Named<"UGS::OM::OptPointerValue", OptAttValue> {
  explicit OptPointerValue(std::string_view attributeName = "first_record_area")
      : Named(attributeName) {}

  StackSub stack;

  // The first record area of this code; null when there is none, or when it is no T.
  template <class T = RM_record_area>
  ShaPtr<T> FindValue(int32_t code) const {
    return DynamicCast<T>(FindArea(code));
  }

  int FindLastAreaIndex(int32_t code) const;  // its place in the stack; -1 when there is none

  // The Add operations append a new area. With kJoin the record or link goes to the last area of
  // its code, when there is one of that kind.
  enum Joining { kAppend, kJoin };
  void AddComplexRecord(ShaPtr<RM_complex_record> record, Joining joining = kAppend);
  void AddLinkRecord(int32_t code, ShaPtr<StorableObject> target, Joining joining = kAppend);
  void AddRecordArea(int32_t code, int32_t value);
  void AddIntRecordArea(int32_t code, JLTab<int32_t> values);
  void AddDoubleRecordArea(int32_t code, JLTab<double> values);
  void AddStringRecordArea(int32_t code, JLTab<UgString<3>> values);

  // The name of the entity. Each call adds one.
  void SetName(std::string_view name);

  void Serialize(Flux& f) override;

 private:
  ShaPtr<RM_record_area> FindArea(int32_t code) const;
  template <class One, class Several, class T>
  void AddOrJoin(int32_t code, T value, Joining joining);
};

}  // namespace Dtk_Ugw::UGS::OM
