// Notes and labels: the annotation itself, the lines and texts that it consists of, and the point
// that it belongs to.
#pragma once

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "ugw/om/base/RM_displayable_entity.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// --- The point ---

struct ASSOC : Named<"UGS::ASSOC", OM::VersionedObject> {};

struct ASSOC_annotation_point : Named<"UGS::ASSOC_annotation_point", ASSOC> {
  UnreadData<8> links;
  FixedSizeTab<double, 3> point;
  UnreadData<4> view;

  void SetAssocPointData(const Dtk_pnt& newPoint);

  void Serialize(Flux& f) override;
};

// --- Settings of each annotation ---

namespace Annot {

struct BreakSetting : Named<"UGS::Annot::BreakSetting", OM::SubObject> {
  double gap = 6.35;

  void Serialize(Flux& f) override;
};

struct ForeshorteningSymbolSetting
    : Named<"UGS::Annot::ForeshorteningSymbolSetting", OM::SubObject> {
  double width = 6.35, height = 6.35, angle = 45;
  int16_t first = 1, second = 1;

  void Serialize(Flux& f) override { f(width, height, angle, first, second); }
};

}  // namespace Annot

// --- The annotation ---

struct DRAFT_base : Named<"UGS::DRAFT_base", RM_displayable_entity> {
  struct Layout {
    Dtk_pnt origin;
    ShaPtr<ASSOC_annotation_point> assocPoint;
    Dtk_pnt lowestCorner, highestCorner;
    double horizontalBeforeGapFactor = 0, horizontalAfterGapFactor = 0;
    double verticalAboveGapFactor = 0, verticalBelowGapFactor = 0;
  };

  int16_t kindCode = 21;
  StrongLink<ASSOC_annotation_point> assocPoint;
  SubBloc<Annot::BreakSetting> breakSetting = MakeShared<Annot::BreakSetting>();
  SubBloc<Annot::ForeshorteningSymbolSetting> foreshortening =
      MakeShared<Annot::ForeshorteningSymbolSetting>();
  float verticalAboveGapFactor = 0, verticalBelowGapFactor = 0;
  float horizontalBeforeGapFactor = 0, horizontalAfterGapFactor = 0;
  FixedSizeTab<double, 3> origin;  // as exact as a float
  FixedSizeTab<float, 4> box;      // x and y of the lowest corner, then of the highest
  float unitFactor = 1;
  double reservedA = 0, reservedB = 0;
  double symbolAspectRatio = 1;

  void SetLayout(const Layout& layout);
  // Moves the annotation and its point, and notes the place among the record areas.
  void SetOriginPoint(const Dtk_pnt& point);
  // How far the text reaches over the line that a label's leader starts with.
  virtual void SetStubTextFactor(double) {}

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(assocPoint);
  }

 private:
  void SetOrigin(const Dtk_pnt& point);
  void Serialize45(Flux& f);
  void SerializeLater(Flux& f);
};

// A class of annotations with a leader.
template <ClassName Name, class Base>
struct Label : Named<Name, Base> {
  double stubTextFactor = 0;

  void SetStubTextFactor(double value) override { stubTextFactor = value; }

  void Serialize(Flux& f) override {
    Base::Serialize(f);
    f(stubTextFactor);
  }
};

// In format 45.
struct ANNOT_annotation : Named<"UGS::ANNOT_annotation", DRAFT_base> {};
struct ANN_BASE : Named<"UGS::ANN_BASE", ANNOT_annotation> {};
struct DRF_AID : Named<"UGS::DRF_AID", ANN_BASE> {};
struct DRF_AID_simple_text : Named<"UGS::DRF_AID_simple_text", DRF_AID> {};
struct ANN_NOTLBL : Named<"UGS::ANN_NOTLBL", DRF_AID_simple_text> {};
struct ANN_LABEL : Label<"UGS::ANN_LABEL", ANN_NOTLBL> {
  ANN_LABEL() { stubTextFactor = 0.1; }
};

// In the later formats.
namespace Annot {

struct AnnotationObject : Named<"UGS::Annot::AnnotationObject", DRAFT_base> {};
struct AnnotationObjectWithText : Named<"UGS::Annot::AnnotationObjectWithText", AnnotationObject> {
};
struct BaseNote : Named<"UGS::Annot::BaseNote", AnnotationObjectWithText> {};
struct BasicBaseNote : Named<"UGS::Annot::BasicBaseNote", BaseNote> {};
struct BasicNote : Named<"UGS::Annot::BasicNote", BasicBaseNote> {};
struct LabelObject : Label<"UGS::Annot::LabelObject", BaseNote> {};

}  // namespace Annot

// --- Its texts and lines ---

struct ANN_SUBENT : Named<"UGS::ANN_SUBENT", RM_entity> {};
struct ANN_SUBENT_text : Named<"UGS::ANN_SUBENT_text", ANN_SUBENT> {};
struct ANN_SUBENT_geom : Named<"UGS::ANN_SUBENT_geom", ANN_SUBENT> {};

// The lines of the text are among the record areas.
struct ANN_TEXT_dim_or_main_text : Named<"UGS::ANN_TEXT_dim_or_main_text", ANN_SUBENT_text> {
  UnreadData<5> style;
  FixedSizeTab<float, 10> values;
  int8_t justification = 1, lineAlignment = 1;

  void InitMainTextPlaceholder();  // values by which each place is told apart in a dump

  void Serialize(Flux& f) override;
};

// The end points are among the record areas.
struct ANN_LINE : Named<"UGS::ANN_LINE", ANN_SUBENT_geom> {
  int16_t number = 216;
  UnreadData<3> style = {1, 0, 1};

  void Serialize(Flux& f) override;
};

// The line under the text, and the one from there to the arrow.
struct ANN_LINE_stub_line : Named<"UGS::ANN_LINE_stub_line", ANN_LINE> {};
struct ANN_LINE_dimension_line : Named<"UGS::ANN_LINE_dimension_line", ANN_LINE> {};
struct ANN_LINE_dimension_line1 : Named<"UGS::ANN_LINE_dimension_line1", ANN_LINE_dimension_line> {
};

}  // namespace Dtk_Ugw::UGS
