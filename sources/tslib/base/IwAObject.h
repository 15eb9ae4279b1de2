// Objects that carry attributes, and tell them when they are copied, changed or deleted. An owner
// holds its attributes without owning them: they are detached when it ends.
#pragma once

#include "include/tslib/IwTA.h"

class IwAObject;

class IwAttribute : public IwObject {
 public:
  IwAttribute(IwContext* context, std::uint32_t id) : IwObject(context), m_id(id) {}

  std::uint32_t GetId() const { return m_id; }
  IwType GetType() const override { return IwType::kAttribute; }

  virtual void HandleEvent0(const IwAObject& /*owner*/, IwObject* /*copy*/) {}
  virtual void HandleEvent1(IwAObject& /*owner*/, IwObject*, IwObject*) {}
  virtual void HandleEvent2(IwAObject& /*owner*/, IwObject*, IwObject*) {}
  virtual void HandleEvent3(IwAObject& /*owner*/) {}  // before it changes
  virtual void HandleEvent6(IwAObject& /*owner*/) {}  // before it ends
  virtual IwStatus Attach(IwAObject& /*owner*/) { return IwStatus::kSuccess; }
  virtual IwStatus Detach(IwAObject& /*owner*/, std::int32_t /*argument*/) {
    return IwStatus::kSuccess;
  }

 private:
  std::uint32_t m_id;
};

class IwVector3dAttribute : public IwAttribute {
 public:
  IwVector3dAttribute(IwContext* context, std::uint32_t id, const IwVector3d& value)
      : IwAttribute(context, id), m_value(value) {}

  const IwVector3d& GetValue() const { return m_value; }
  IwType GetType() const override { return IwType::kVector3dAttribute; }

 private:
  IwVector3d m_value;
};

class IwAObject : public IwObject {
 public:
  explicit IwAObject(IwContext* context = nullptr) : IwObject(context), m_attributes(context) {}
  // The source's attributes hear of the copy, and may attach themselves to it.
  IwAObject(IwContext* context, const IwAObject& source);
  IwAObject(const IwAObject&) = delete;
  IwAObject& operator=(const IwAObject&) = delete;
  ~IwAObject() override;

  IwTA<IwAttribute*> GetAttributes() const { return m_attributes; }
  IwAttribute* FindAttribute(std::uint32_t id) const;  // the oldest with this id
  IwStatus AddAttribute(IwAttribute& attribute);
  IwStatus RemoveAttribute(IwAttribute& attribute, std::int32_t argument = 0);

  // Handlers may add and remove attributes meanwhile.
  void NotifyAttributes(IwEvent event, IwObject* a = nullptr, IwObject* b = nullptr) override;
  IwType GetType() const override { return IwType::kAObject; }
  void Dump() const override;

 private:
  IwTA<IwAttribute*> m_attributes;
};
