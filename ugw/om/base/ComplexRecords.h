// Records of an older kind: five tables whose sizes belong to the class.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {

struct RM_complex_record : Named<"UGS::RM_complex_record", OM::SubObject> {
  RM_complex_record(size_t doubles, size_t strings3, size_t strings4, size_t links, size_t ints);

  Tab<double> doubles;
  Tab<UgString<3>> strings3;
  Tab<UgString<4>> strings4;
  Tab<StrongLink<OM::StorableObject>> links;
  Tab<int32_t> ints;

  // The code of the record area that holds such records.
  virtual int32_t GetRecordCode() const = 0;

  void Serialize(Flux& f) override;
};

// The sizes stand in the order of the tables.
template <ClassName Name, int32_t Code, size_t Doubles, size_t Strings3, size_t Strings4,
          size_t Links, size_t Ints>
struct ComplexRecord : Named<Name, RM_complex_record> {
  ComplexRecord() : Named<Name, RM_complex_record>(Doubles, Strings3, Strings4, Links, Ints) {}

  static constexpr int32_t kRecordCode = Code;
  int32_t GetRecordCode() const override { return Code; }
};

struct ANASOC : ComplexRecord<"UGS::ANASOC", 0x1C056BE3, 0, 0, 0, 0, 5> {
  ANASOC() { ints = {-1, 6, 0, 1, 0}; }
};
struct ARWBLK : ComplexRecord<"UGS::ARWBLK", 0x001B45C2, 6, 0, 0, 0, 3> {};
struct ATTDIS : ComplexRecord<"UGS::ATTDIS", 0x480E0203, 3, 0, 0, 1, 1> {};
struct ATTRBF : ComplexRecord<"UGS::ATTRBF", 0x000B46E6, 1, 0, 1, 0, 1> {};
struct ATTRBI : ComplexRecord<"UGS::ATTRBI", 0x00084726, 0, 0, 1, 0, 2> {};
// A user attribute of format 45: title and value.
struct ATTRBT : ComplexRecord<"UGS::ATTRBT", 0x000D01EE, 0, 0, 2, 0, 1> {};
struct BCSAPR : ComplexRecord<"UGS::BCSAPR", 0x00056DA2, 1, 0, 0, 0, 1> {
  BCSAPR() { doubles = {645.16}; }
};
struct BSSAPR : ComplexRecord<"UGS::BSSAPR", 0x00017AA2, 0, 0, 0, 0, 1> {};
struct CAATTR : ComplexRecord<"UGS::CAATTR", 0x001B7A22, 6, 0, 0, 0, 3> {};
// A colour of the palette: red, green and blue from 0 to 1, and its name.
struct CLRDEF : ComplexRecord<"UGS::CLRDEF", 0x00130AC6, 3, 1, 0, 0, 1> {};
struct EDTEXT : ComplexRecord<"UGS::EDTEXT", 0x00070686, 0, 0, 1, 0, 1> {};
struct FTE : ComplexRecord<"UGS::FTE", 0x00070546, 0, 1, 0, 0, 1> {};
struct HTCHNG : ComplexRecord<"UGS::HTCHNG", 0x00115EC2, 4, 0, 0, 0, 1> {};
struct LIGHT : ComplexRecord<"UGS::LIGHT", 0x003E6062, 14, 0, 0, 0, 6> {};
struct LINEBK : ComplexRecord<"UGS::LINEBK", 0x4C0302C3, 0, 0, 0, 1, 2> {};
// The name of an entity.
struct NAMREC : ComplexRecord<"UGS::NAMREC", 0x00070166, 0, 1, 0, 0, 1> {};
struct PBDIMR : ComplexRecord<"UGS::PBDIMR", 0x005A6282, 14, 0, 0, 0, 34> {};
struct PBFMDP : ComplexRecord<"UGS::PBFMDP", 0x000B42E2, 3, 0, 0, 0, 1> {
  explicit PBFMDP(double first = 2) { doubles = {first, 0.0508, 0}; }
};
struct PBLBL4 : ComplexRecord<"UGS::PBLBL4", 0x002F4A82, 6, 0, 0, 0, 23> {};
struct PBNOT3 : ComplexRecord<"UGS::PBNOT3", 0x00164AA2, 4, 0, 0, 0, 6> {
  PBNOT3() {
    doubles = {3.175, 0.0508, 0.5236, 1.016};
    ints = {4, 1, 2, 2, 1, 3};
  }
};
struct TXTBL1 : ComplexRecord<"UGS::TXTBL1", 0x4C2E4B23, 10, 0, 0, 1, 5> {};

// A box: centre, half extents, three axes and half the diagonal.
struct BBOXVL : ComplexRecord<"UGS::BBOXVL", 0x00406A62, 16, 0, 0, 0, 0> {
  using Corner = FixedSizeTab<double, 3>;

  BBOXVL();  // 0.01 everywhere, for want of a real one
  BBOXVL(const Corner& lowest, const Corner& highest);
};

// Mass properties of what a reference set holds.
struct MASSPR : ComplexRecord<"UGS::MASSPR", 0x0067714E, 21, 2, 0, 0, 7> {
  MASSPR();

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
