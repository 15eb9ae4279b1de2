// The base of everything in the model that can carry a name, a colour, a layer or other attributes.
#pragma once

#include <cstdint>

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"

class Dtk_SerialFile;
class Dtk_transfo;

// Each entity gets the next number of the process as its id, a copy too. A copy has an attribute
// set of its own.
class Dtk_Entity : public Dtk_Object {
 public:
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_ENTITY;

  ~Dtk_Entity() override;

  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  size_t GetSize() const override;

  virtual Dtk_EntityPtr Clone() const = 0;  // null for what can't be copied alone
  virtual Dtk_TypeId GetType() const = 0;   // of the object's own class
  virtual int Transform(const Dtk_transfo& transform) = 0;
  virtual int Serialize(Dtk_SerialFile& file);  // 0 or the channel's status
  virtual int ResetTransformedFlag();

  uint32_t GetId() const { return m_id; }
  void SetId(uint32_t id) { m_id = id; }

  // The attribute set, null when there is none. It may be shared with other objects.
  const Dtk_InfoPtr& GetInfo() const { return m_info; }
  Dtk_InfoPtr& GetInfoRef() { return m_info; }
  void SetInfo(const Dtk_InfoPtr& info);
  Dtk_Info& EditInfo();                     // makes an empty set when there is none
  void CopyInfo(const Dtk_Entity& source);  // a source without set changes nothing

  // Of the attribute set; without one the defaults.
  Dtk_string GetName() const;
  void SetName(const Dtk_string& name);
  void Blank();
  void Unblank();
  bool IsBlanked() const;
  bool IsVisible() const;

  // The last id given out. Reading stored data may only raise it.
  static uint32_t LastId();
  static void RaiseLastId(uint32_t id);

 protected:
  Dtk_Entity();
  Dtk_Entity(const Dtk_Entity& other);
  Dtk_Entity& operator=(const Dtk_Entity& other);

  void SetTransformedFlag();  // once ResetTransformedFlag has made it

 private:
  Dtk_InfoPtr m_info;
  uint32_t m_id;
};
