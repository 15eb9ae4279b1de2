// A note, label, datum or other symbol: texts in a frame.
#pragma once

#include "sources/util/DrawingPmi/Dtk_Annotation.h"

// Adds texts, a frame and loose geometries to an annotation. Both constructors are private, so
// symbols come from Create or Clone and live on the heap behind a handle.
class Dtk_Symbol : public Dtk_Annotation {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_SYMBOL;
  enum Type : unsigned {
    TypeNote = 0,
    TypeDatum = 1,
    TypeBalloon = 2,
    TypeDatumTarget = 3,
    TypeRoughness = 4,
    TypeDimension = 5,
    TypeFlagNote = 6,
    TypeGeometricalTolerance = 7,
    TypeAnnotationTable = 8,
    TypeCell = 9,
    TypeTable = 10,
    TypeCallout = 11,
    TypeWelding = 12,
    TypeCoordinateDimension = 13,
    TypeGeom = 14,
    TypeAxis = 15,
    TypeAxisSystem = 16,
    TypeCenterLine = 17,
    TypeCenterMark = 18,
    TypeGrid = 19,
    // 20 is left out, so a number between 0 and 26 isn't by itself a valid type.
    TypeHatching = 21,
    TypeFullBoltCircle = 22,
    TypeCustomSymbol = 23,
    TypeHoleNote = 24,
    TypeUrl = 25,
    TypeArrow = 26,
  };

  static Dtk_SymbolPtr Create() { return new Dtk_Symbol(); }
  static Dtk_SymbolPtr Create(const Dtk_pnt& location, Dtk_anchor_type anchor);

  Dtk_CompositeText& TextRef() { return m_text; }
  const Dtk_CompositeText& GetText() const { return m_text; }
  Type GetSymbolType() const { return m_type; }
  void SetSymbolType(Type type) { m_type = type; }
  const Dtk_Frame& GetFrame() const { return m_frame; }
  // A frame passed by name is cloned with its geometries; one passed with std::move hands them
  // over.
  void SetFrame(Dtk_Frame frame) { m_frame = std::move(frame); }
  // Keeps the handle it is given, so the symbol and the caller hold the same entity.
  void AddGeometry(const Dtk_EntityPtr& geometry) { m_geometries.PushBack(geometry); }
  size_t GetNumGeometries() const { return m_geometries.Count(); }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_Annotation::IsOfType(id);
  }
  Dtk_EntityPtr Clone() const override;
  Dtk_TypeId GetType() const override { return kTypeId; }
  int Transform(const Dtk_transfo& transform) override;  // all but the location
  int MoveTo(const Dtk_pnt& location) override;          // with all texts but the first
  int SetRotationAngle(double angle) override;           // dtkErrorNotYetImplemented

 private:
  Dtk_Symbol() = default;
  // For Clone: it copies the handles in m_geometries, which Clone then replaces with copies of the
  // entities.
  Dtk_Symbol(const Dtk_Symbol&) = default;

  Type m_type = TypeNote;
  Dtk_CompositeText m_text;
  Dtk_Frame m_frame;
  Dtk_tab<Dtk_EntityPtr> m_geometries;
};
