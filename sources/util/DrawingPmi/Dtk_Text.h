// One piece of text in an annotation, with its place, style and frame.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/DrawingPmi/Dtk_Oriented2dBBox.h"
#include "sources/util/DrawingPmi/Dtk_TextStyle.h"
#include "sources/util/Handles.h"

// The kind of frame. It is stored next to the geometries of a Dtk_Frame and neither is worked out
// from the other, so whoever changes one must see to the other.
enum Dtk_frame_type : unsigned {
  DTK_FRAME_TYPE_NONE = 0,
  DTK_FRAME_TYPE_RECTANGLE = 1,
  DTK_FRAME_TYPE_SQUARE = 2,
  DTK_FRAME_TYPE_CIRCLE = 3,
  DTK_FRAME_TYPE_SCORED_CIRCLE = 4,
  DTK_FRAME_TYPE_DIAMOND = 5,
  DTK_FRAME_TYPE_TRIANGLE = 6,
  DTK_FRAME_TYPE_FLAG_RIGHT = 7,
  DTK_FRAME_TYPE_FLAG_LEFT = 8,
  DTK_FRAME_TYPE_FLAG_BOTH = 9,
  DTK_FRAME_TYPE_OBLONG = 10,
  DTK_FRAME_TYPE_OBLONG_RIGHT = 11,
  DTK_FRAME_TYPE_OBLONG_LEFT = 12,
  DTK_FRAME_TYPE_ELLIPSE = 13,
  DTK_FRAME_TYPE_STICKING = 14,
  DTK_FRAME_TYPE_SET = 15,
  DTK_FRAME_TYPE_FIXED_SUPPORT = 16,
  DTK_FRAME_TYPE_NOTA = 17,
  DTK_FRAME_TYPE_SYMMETRICAL_PART = 18,
  DTK_FRAME_TYPE_SYMMETRICAL_SET = 19,
  DTK_FRAME_TYPE_SCORED_RECTANGLE = 20,
  DTK_FRAME_TYPE_PARALLELOGRAM = 21,
  DTK_FRAME_TYPE_OCTANGLE = 22,
};

// A copy has geometry of its own.
struct Dtk_Frame {
  Dtk_frame_type type = DTK_FRAME_TYPE_NONE;
  Dtk_tab<Dtk_EntityPtr> geometries;

  Dtk_Frame() = default;
  Dtk_Frame(Dtk_frame_type frameType, Dtk_tab<Dtk_EntityPtr> frameGeometries);
  Dtk_Frame(const Dtk_Frame& other);
  // Has to be written out, because the declared copy constructor and destructor suppress the
  // implicit one, and moves would then clone the entities.
  Dtk_Frame(Dtk_Frame&&) noexcept = default;
  // Serves for copying and moving alike; a copy is finished before the old geometries are touched.
  Dtk_Frame& operator=(Dtk_Frame other) noexcept;
  ~Dtk_Frame();
};

// What a text is within its annotation.
enum Dtk_text_type : unsigned {
  dtk_text_type_prefix = 0,
  dtk_text_type_symbol = 1,
  dtk_text_type_value = 2,
  dtk_text_type_valueaff = 3,
  dtk_text_type_fakevalue = 4,
  dtk_text_type_unit = 5,
  dtk_text_type_tolerance = 6,
  dtk_text_type_suffix = 7,
  dtk_text_type_text_add = 8,
  dtk_text_type_modifier = 9,
  dtk_text_type_reference = 10,
  dtk_text_type_upper_text = 11,
  dtk_text_type_lower_text = 12,
  // The default of a text. Zero is a prefix, so a zeroed value doesn't mean that the type is
  // unknown.
  dtk_text_type_undefined = 13,
  dtk_text_type_roughness_text1 = 14,
  dtk_text_type_roughness_text2 = 15,
  dtk_text_type_roughness_text3 = 16,
  dtk_text_type_roughness_text4 = 17,
  dtk_text_type_roughness_text5 = 18,
  dtk_text_type_roughness_text6 = 19,
  dtk_text_type_roughness_mode = 20,
  dtk_text_type_roughness_type = 21,
  dtk_text_type_roughness_contact_area = 22,
  dtk_text_type_text_add_left = 23,
  dtk_text_type_text_add_right = 24,
  dtk_text_type_text_add_top = 25,
  dtk_text_type_text_add_bottom = 26,
};

// Which part of a dimension a text is: bits of its subtype.
enum Dtk_text_subtype : uint32_t {
  // Bits to be joined with |: DTK_TEXTSUBTYPE_TOLVALPART and DTK_TEXTSUBTYPE_UPPERTOL give 262144
  // + 524288 = 786432, which is no enumerator, so the field is a plain uint32_t.
  DTK_TEXTSUBTYPE_DUAL = 1u << 0,
  DTK_TEXTSUBTYPE_LEFT = 1u << 1,
  DTK_TEXTSUBTYPE_RIGHT = 1u << 2,
  DTK_TEXTSUBTYPE_UP = 1u << 3,
  DTK_TEXTSUBTYPE_DOWN = 1u << 4,
  DTK_TEXTSUBTYPE_PREFIX = 1u << 5,
  DTK_TEXTSUBTYPE_SUFFIX = 1u << 6,
  DTK_TEXTSUBTYPE_CHAMFERSIGN = 1u << 7,
  DTK_TEXTSUBTYPE_CHAMFERRIGHT = 1u << 8,
  DTK_TEXTSUBTYPE_MAINVALPART = 1u << 9,
  DTK_TEXTSUBTYPE_BASISVAL = 1u << 10,
  DTK_TEXTSUBTYPE_POW = 1u << 11,
  DTK_TEXTSUBTYPE_UPPERFRAC = 1u << 12,
  DTK_TEXTSUBTYPE_LOWERFRAC = 1u << 13,
  DTK_TEXTSUBTYPE_VALSPLITPART1 = 1u << 14,
  DTK_TEXTSUBTYPE_VALSPLITPART2 = 1u << 15,
  DTK_TEXTSUBTYPE_VALSPLITPART3 = 1u << 16,
  DTK_TEXTSUBTYPE_TOLBLOC = 1u << 17,
  DTK_TEXTSUBTYPE_TOLVALPART = 1u << 18,
  DTK_TEXTSUBTYPE_UPPERTOL = 1u << 19,
  DTK_TEXTSUBTYPE_LOWERTOL = 1u << 20,
  DTK_TEXTSUBTYPE_SYMETRICALTOL = 1u << 21,
  DTK_TEXTSUBTYPE_TOLSIGN = 1u << 22,
  DTK_TEXTSUBTYPE_TOLPREFIX = 1u << 23,
  DTK_TEXTSUBTYPE_LEFTPARENTHESIS = 1u << 24,
  DTK_TEXTSUBTYPE_RIGHTPARENTHESIS = 1u << 25,
  DTK_TEXTSUBTYPE_SEPARATOR = 1u << 26,
  DTK_TEXTSUBTYPE_URL = 1u << 27,
  DTK_TEXTSUBTYPE_FRACTION_BAR = 1u << 28,
};

// Copies share the attribute set and have everything else to themselves.
class Dtk_Text {
 public:
  Dtk_Text();
  // The values for the constructor below. lengthsSwapped is taken as a statement about the boxes:
  // they must come with their lengths swapped already, as the constructor doesn't do it.
  struct Content {
    Dtk_string text = u"";
    Dtk_Oriented2dBBox inner{}, outer{};
    Dtk_TextStyle style{};
    Dtk_text_type type = dtk_text_type_undefined;
    bool lengthsSwapped = false;
  };
  // Subtype, frame and anchor aren't in the content and keep their defaults. A null info gives a
  // new attribute set.
  Dtk_Text(const Content& content, const Dtk_InfoPtr& info);  // with a copy of the attributes

  const Dtk_InfoPtr& GetInfo() const { return m_info; }  // never null
  Dtk_string text = u"";
  Dtk_TextStyle style;
  Dtk_Oriented2dBBox inner_box, outer_box;
  Dtk_text_type type = dtk_text_type_undefined;
  uint32_t subtype = 0;  // of Dtk_text_subtype
  Dtk_Frame frame;
  // Translate and Transform leave it, as it names a point of the box and not a place.
  Dtk_anchor_type anchor = DTK_ANCHOR_BOTTOM_LEFT;

  bool IsEmpty() const { return text.IsEmpty(); }
  bool AreLengthsSwapped() const { return m_lengthsSwapped; }
  // Exchanges x_length and y_length in both boxes when the flag changes. Setting the same value
  // again does nothing, so a repeated call can't swap them back.
  void SetLengthsSwapped(bool swapped);
  void Translate(const Dtk_dir& v);
  // Scales the style too: a transform whose length scale is 2 turns a char_height of 3.5 into 7.
  // An identity changes nothing.
  void Transform(const Dtk_transfo& transform);

 private:
  Dtk_InfoPtr m_info;
  bool m_lengthsSwapped = false;
};
