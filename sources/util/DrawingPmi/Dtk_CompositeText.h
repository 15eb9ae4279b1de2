// The texts of an annotation, in order.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/DrawingPmi/Dtk_Text.h"

// Copies share the attribute set and have their texts to themselves.
class Dtk_CompositeText {
 public:
  Dtk_CompositeText();
  explicit Dtk_CompositeText(Dtk_tab<Dtk_Text> texts);
  // The texts of both, with the attribute set and the width of the second.
  Dtk_CompositeText(Dtk_CompositeText first, const Dtk_CompositeText& second);

  const Dtk_InfoPtr& GetInfo() const { return m_info; }  // never null
  size_t GetNumTexts() const { return m_texts.Count(); }
  Dtk_Text& operator[](size_t i) { return m_texts[i]; }
  const Dtk_Text& operator[](size_t i) const { return m_texts[i]; }
  void AddText(Dtk_Text text) { m_texts.PushBack(std::move(text)); }
  void AddTexts(const Dtk_CompositeText& other) { m_texts.Append(other.m_texts); }

  // Along the first text, around all of them, and at least this wide.
  Dtk_Oriented2dBBox GetBoundingBox() const;
  void SetWidth(double width) { m_width = width; }

  void Translate(const Dtk_dir& v);
  void Transform(const Dtk_transfo& transform);

 private:
  Dtk_InfoPtr m_info;
  Dtk_tab<Dtk_Text> m_texts;
  double m_width = 0;
};
