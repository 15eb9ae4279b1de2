// Named values on shapes: marks that outlast the passes over a solid. Those of one shape form a
// chain. A copy is no part of one, and an assignment leaves its target where it is.
#pragma once

#include <cstdint>
#include <memory>

#include "sources/util/BaseTypes/text/Dtk_string.h"

class CDtkTools_BrepFile;

// The numbers stand in dump files.
enum class CDtkTopo_AttributKind : int32_t { kNone = 0, kInt = 1, kReal = 2, kString = 3 };

class CDtkTopo_Attribut {
 public:
  virtual ~CDtkTopo_Attribut() = default;
  virtual std::unique_ptr<CDtkTopo_Attribut> Clone() const = 0;
  virtual void Write(CDtkTools_BrepFile& file) const;  // name and kind; each class adds its value

  const Dtk_string& Name() const { return m_name; }
  CDtkTopo_AttributKind Kind() const { return m_kind; }

  std::unique_ptr<CDtkTopo_Attribut> next;

 protected:
  CDtkTopo_Attribut() = default;
  CDtkTopo_Attribut(const Dtk_string& name, CDtkTopo_AttributKind kind)
      : m_name(name), m_kind(kind) {}
  CDtkTopo_Attribut(const CDtkTopo_Attribut& other)
      : CDtkTopo_Attribut(other.m_name, other.m_kind) {}
  CDtkTopo_Attribut& operator=(const CDtkTopo_Attribut& other);

 private:
  Dtk_string m_name;
  CDtkTopo_AttributKind m_kind = CDtkTopo_AttributKind::kNone;
};

template <class Value, CDtkTopo_AttributKind kKind>
class CDtkTopo_AttributOf : public CDtkTopo_Attribut {
 public:
  CDtkTopo_AttributOf() = default;  // without a name, and of no kind
  CDtkTopo_AttributOf(const Dtk_string& name, const Value& initial)
      : CDtkTopo_Attribut(name, kKind), value(initial) {}

  std::unique_ptr<CDtkTopo_Attribut> Clone() const override;  // of this class, not a derived one
  void Write(CDtkTools_BrepFile& file) const override;

  Value value{};
};

using CDtkTopo_AttributInt = CDtkTopo_AttributOf<int32_t, CDtkTopo_AttributKind::kInt>;
using CDtkTopo_AttributReal = CDtkTopo_AttributOf<double, CDtkTopo_AttributKind::kReal>;
using CDtkTopo_AttributString = CDtkTopo_AttributOf<Dtk_string, CDtkTopo_AttributKind::kString>;

// Marks a hidden shape.
struct CDtkTopo_AttributNoShow : CDtkTopo_AttributInt {
  static constexpr const char* kName = "NOSHOW";
  CDtkTopo_AttributNoShow() : CDtkTopo_AttributInt(kName, 1) {}
};

// What the validation of a face notes on it.
struct CDtkTopo_AttributRecord : CDtkTopo_AttributInt {
  static constexpr const char* kName = "RECORD";
  explicit CDtkTopo_AttributRecord(int32_t record) : CDtkTopo_AttributInt(kName, record) {}
};

// One entry of a shape's list: the kind, then the record. For null only a 0.
void CDtkTopo_WriteAttribute(CDtkTools_BrepFile& file, const CDtkTopo_Attribut* attribute);
