// The value of an attribute: one of eleven kinds.
#pragma once

#include <cstdint>
#include <optional>
#include <variant>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/BaseTypes/values/Dtk_uuid.h"

class Dtk_SerialFile;

// The kinds, as files hold them.
enum Dtk_ValType : int {
  // Each number is also the position of the type in m_value: GetType casts the index, and
  // Serialize puts it in front of the value. A new kind therefore goes at the end of both lists.
  DTK_VAL_TYPE_UNKNOWN = 0,
  DTK_VAL_TYPE_INT = 1,
  DTK_VAL_TYPE_CHAR = 2,
  DTK_VAL_TYPE_DOUBLE = 3,
  DTK_VAL_TYPE_STRING = 4,
  DTK_VAL_TYPE_RGB = 5,
  DTK_VAL_TYPE_PNT = 6,
  DTK_VAL_TYPE_DIR = 7,
  DTK_VAL_TYPE_UUID = 8,
  DTK_VAL_TYPE_INTARRAY = 9,
  DTK_VAL_TYPE_CHARARRAY = 10,
};

// A getter answers only for its own kind: nothing is converted. `value_or` gives the neutral value.
class Dtk_Val {
 public:
  // Holds std::monostate, so the type is DTK_VAL_TYPE_UNKNOWN and each getter gives nullopt.
  Dtk_Val() = default;
  // The type of the argument chooses the kind: 65 becomes an INT, 'A' a CHAR and 65.0 a DOUBLE.
  Dtk_Val(int32_t value) : m_value(value) {}
  Dtk_Val(char value) : m_value(value) {}
  Dtk_Val(double value) : m_value(value) {}
  Dtk_Val(Dtk_string value) : m_value(std::move(value)) {}
  Dtk_Val(const Dtk_RGB& value) : m_value(value) {}
  Dtk_Val(const Dtk_pnt& value) : m_value(value) {}
  Dtk_Val(const Dtk_dir& value) : m_value(value) {}
  Dtk_Val(const Dtk_uuid& value) : m_value(value) {}
  Dtk_Val(Dtk_tab<int32_t> value) : m_value(std::move(value)) {}
  Dtk_Val(Dtk_tab<char> value) : m_value(std::move(value)) {}

  Dtk_ValType GetType() const { return static_cast<Dtk_ValType>(m_value.index()); }
  // The getters give copies, so changing the result leaves the value as it is.
  std::optional<int32_t> GetInt() const { return Get<int32_t>(); }
  std::optional<char> GetChar() const { return Get<char>(); }
  std::optional<double> GetDouble() const { return Get<double>(); }
  std::optional<Dtk_string> GetString() const { return Get<Dtk_string>(); }
  std::optional<Dtk_RGB> GetRGB() const { return Get<Dtk_RGB>(); }
  std::optional<Dtk_pnt> GetPnt() const { return Get<Dtk_pnt>(); }
  std::optional<Dtk_dir> GetDir() const { return Get<Dtk_dir>(); }
  std::optional<Dtk_uuid> GetUuid() const { return Get<Dtk_uuid>(); }
  std::optional<Dtk_tab<int32_t>> GetIntArray() const { return Get<Dtk_tab<int32_t>>(); }
  std::optional<Dtk_tab<char>> GetCharArray() const { return Get<Dtk_tab<char>>(); }
  void Clear() { m_value = std::monostate(); }

  // Reads or writes, as the file is open for: first the number of the kind, then the content. A
  // failed read leaves the value UNKNOWN, and a colour travels without its index.
  int Serialize(Dtk_SerialFile& file);  // 0 or the channel's status

 private:
  // Asking by type works only while each type stands in the variant once.
  template <class T>
  std::optional<T> Get() const {
    const T* value = std::get_if<T>(&m_value);
    return value ? std::optional<T>(*value) : std::nullopt;
  }

  // The order belongs to the file format. With two types exchanged, files written before would be
  // read as the wrong kind.
  std::variant<std::monostate, int32_t, char, double, Dtk_string, Dtk_RGB, Dtk_pnt, Dtk_dir,
               Dtk_uuid, Dtk_tab<int32_t>, Dtk_tab<char>>
      m_value;
};
