// One item of user-level data: a property, a parameter, an attribute.
#pragma once

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"

enum class MetaDataTypeEnum : unsigned {
  Unknown = 0,
  TypeProperty = 1,
  TypeFileProperty = 2,
  TypeConfigurationProperty = 3,
  TypeSheetMetal = 4,
  TypeParameter = 5,
  TypeMassProperty = 6,
  TypeElectricalProperty = 7,
  TypeAttributeSet = 8,
  TypeUserAttribute = 9,
  TypeUserExpression = 10,
};

struct Dtk_Formula {
  Dtk_string formula, estimatedValue, title;
  Dtk_string resultType;  // "REAL" and so on
};

// A value as somebody wrote it, with what it came to when it was last worked out.
struct Dtk_Estimate {
  Dtk_string value, estimatedValue;
};

// A title, a value, and how the value's text is to be read: "STRING", "REAL", "INTEGER", "BOOLEAN",
// "DATE", "REFERENCE", "NULL", or "FORMULA@" and the type of the result.
class Dtk_TypedText : public Dtk_Object {
 public:
  const Dtk_string& GetTitle() const { return m_title; }
  const Dtk_string& GetType() const { return m_type; }
  const Dtk_string& GetValue() const { return m_value; }
  void SetTitle(const Dtk_string& title) { m_title = title; }
  void SetType(const Dtk_string& type) { m_type = type; }
  void SetValue(const Dtk_string& value) { m_value = value; }

  bool IsBoolean() const;
  bool IsInteger() const;
  bool IsReal() const;
  bool IsDate() const;
  bool IsFormula() const;
  bool IsNull() const;
  bool IsReference() const;
  bool IsString() const;

  void SetFormula(const Dtk_Formula& formula);
  Dtk_Result<Dtk_Formula> GetFormula() const;  // dtkErrorCorruptedEntity unless it is one
  struct WithEstimate {};
  Dtk_Estimate GetValue(WithEstimate) const;  // of a plain item the value alone

 protected:
  Dtk_TypedText() : m_type(u""), m_title(u""), m_value(u"") {}
  Dtk_TypedText(const Dtk_string& title, const Dtk_string& value, const Dtk_string& type)
      : m_type(type), m_title(title), m_value(value) {}

 private:
  Dtk_string m_type, m_title, m_value;
};

class Dtk_MetaData : public Dtk_TypedText {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_METADATA;

  static Dtk_MetaDataPtr CreateMetaData(MetaDataTypeEnum kind, const Dtk_string& title,
                                        const Dtk_string& value, const Dtk_string& type) {
    return new Dtk_MetaData(kind, title, value, type);
  }
  static Dtk_MetaDataPtr CreateFromProperties(const Dtk_Properties& properties);

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  MetaDataTypeEnum GetMetaDataType() const { return m_kind; }
  void SetMetaDataType(MetaDataTypeEnum kind) { m_kind = kind; }
  const Dtk_string& GetCategory() const { return m_category; }
  void SetCategory(const Dtk_string& category) { m_category = category; }
  // Without a unit: an empty text with dtkErrorAttributeNotFound, and "None".
  virtual Dtk_Result<Dtk_string> GetUnits() const { return {dtkErrorAttributeNotFound, u""}; }
  Dtk_string GetUnitsText() const { return GetUnits() ? *GetUnits() : "None"; }

  // The item as properties when it is of this kind, else null.
  Dtk_PropertiesPtr ToProperties(MetaDataTypeEnum kind) const;

 protected:
  Dtk_MetaData(MetaDataTypeEnum kind, const Dtk_string& title, const Dtk_string& value,
               const Dtk_string& type)
      : Dtk_TypedText(title, value, type), m_kind(kind), m_category(u"") {}

 private:
  MetaDataTypeEnum m_kind;
  Dtk_string m_category;
};

class Dtk_MetaDataWithUnit : public Dtk_MetaData {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_METADATA_WITH_UNIT;

  static Dtk_MetaDataPtr CreateMetaDataWithUnits(MetaDataTypeEnum kind, const Dtk_string& title,
                                                 const Dtk_string& value, const Dtk_string& units,
                                                 const Dtk_string& type) {
    return new Dtk_MetaDataWithUnit(kind, title, value, units, type);
  }

  bool IsOfType(Dtk_TypeId id) const override {
    return id == kTypeId || Dtk_MetaData::IsOfType(id);
  }
  Dtk_Result<Dtk_string> GetUnits() const override { return {dtkNoError, m_units}; }
  void ClearUnits() { m_units.Reset(); }

 private:
  Dtk_MetaDataWithUnit(MetaDataTypeEnum kind, const Dtk_string& title, const Dtk_string& value,
                       const Dtk_string& units, const Dtk_string& type)
      : Dtk_MetaData(kind, title, value, type), m_units(units) {}

  Dtk_string m_units;
};

// Items that belong together under a name.
class Dtk_MetaDataGroup : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_METADATA_GROUP;

  static Dtk_SmartPtr<Dtk_MetaDataGroup> Create(const Dtk_string& name,
                                                Dtk_tab<Dtk_MetaDataPtr> items) {
    return new Dtk_MetaDataGroup(name, std::move(items));
  }

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }

  const Dtk_string& GetGroupName() const { return m_name; }
  void SetGroupName(const Dtk_string& name) { m_name = name; }
  void AddMetaData(const Dtk_MetaDataPtr& item) { m_items.PushBack(item); }
  size_t GetNumMetaData() const { return m_items.Count(); }
  Dtk_MetaDataPtr GetMetaDataByPos(size_t i) const;  // null beyond the end

 private:
  Dtk_MetaDataGroup(const Dtk_string& name, Dtk_tab<Dtk_MetaDataPtr> items)
      : m_name(name), m_items(std::move(items)) {}

  Dtk_string m_name;
  Dtk_tab<Dtk_MetaDataPtr> m_items;
};
