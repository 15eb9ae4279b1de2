// What a modelling kernel left with the entity of a node, by the fields of the records.
#pragma once

#include <cmath>
#include <cstdint>
#include <optional>

#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "xt/model/DtkXtNode.h"

class XtKeptValues {
 public:
  explicit XtKeptValues(const Dtk_Entity* entity) {
    if (entity && entity->GetInfo()) m_data.emplace(*entity->GetInfo()).BuildFieldIndex();
  }
  // None unless the node was made from kept data.
  explicit XtKeptValues(const DtkXtNode& node)
      : XtKeptValues(node.isKept ? node.entity.get() : nullptr) {}

  explicit operator bool() const { return m_data.has_value(); }  // there is an attribute set

  template <class T>
  std::optional<T> Get(int key) const {
    return m_data ? m_data->GetField<T>(static_cast<uint8_t>(key)) : std::nullopt;
  }
  // The field stays as it is when nothing was kept for it.
  template <class T>
  void Replace(T& field, int key) const {
    field = Get<T>(key).value_or(field);
  }
  void Replace(uint8_t& field, int key) const {  // kept in 32 bits
    field = static_cast<uint8_t>(Get<int32_t>(key).value_or(field));
  }
  // One that has grown with its body gets the length 1 again.
  void ReplaceDirection(Dtk_dir& field, int key) const {
    constexpr double kUnitLength = 1e-12;
    Replace(field, key);
    if (std::abs(field.Norm() - 1) > kUnitLength) field = field.GetNormalized();
  }

 private:
  std::optional<Dtk_KernelData> m_data;
};

// The first field of that key.
inline std::optional<int32_t> GetKeptKernelInt(const Dtk_InfoPtr& info, Dtk_KernelKey key) {
  return info ? Dtk_KernelData(*info).GetField<int32_t>(key) : std::nullopt;
}

// Nothing unless the node was made from kept data, and these tell it.
inline std::optional<bool> KeptSenseOf(const DtkXtNode& node) {
  const auto sense =
      node.isKept ? GetKeptKernelInt(node.entity->GetInfo(), kKeptSense) : std::nullopt;
  return sense ? std::optional(*sense != 0) : std::nullopt;
}

// The entity of a node, whose type tells its class.
template <class T>
const T& EntityOf(const DtkXtNode& node) {
  return dynamic_cast<const T&>(*node.entity);
}
