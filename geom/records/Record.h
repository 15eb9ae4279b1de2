// What all entity records rest on: their kinds, the header, members that they own, and selects.
//
// Records are values after the entities of STEP. One record holds another through `owned`: copying
// the outer one copies the inner, and `share` gives the inner one another holder. Points,
// directions and vectors inside a record are plain members. Counts are the sizes of the arrays.
// Nothing checks what a caller puts in: whoever computes with a record tests what it reads.
//
//   auto curve = holding<curve_entity>(new_circle_xy(0, 0, 5));
//   if (const circle* c = curve->as<circle>()) ...
//   switch (curve->member_kind()) { case code::circle: ...
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_pnt.h"
#include "sources/util/BaseTypes/text/PlainText.h"

namespace records {

// Kinds

#define RECORD_AS(number, name, short_name) struct name;
#include "geom/records/RecordKinds.def"

namespace code {
#define RECORD_AS(number, name, short_name) inline constexpr int name = number;
#include "geom/records/RecordKinds.def"
}  // namespace code

// One for each struct: some kinds have no code, and two share one.
enum class record_type {
#define RECORD_AS(number, name, short_name) name,
#include "geom/records/RecordKinds.def"
};

template <class T>
struct type_of;
#define RECORD_AS(number, name, short_name)                 \
  template <>                                               \
  struct type_of<name> {                                    \
    static constexpr record_type value = record_type::name; \
  };
#include "geom/records/RecordKinds.def"

struct record {
  virtual ~record() = default;
  virtual record_type type() const = 0;
  int kind() const;
  // A complete copy. Records that are held twice within this one are held twice within the copy.
  std::shared_ptr<record> clone() const;

 protected:
  record() = default;
  record(const record&) = default;
  record& operator=(const record&) = default;
};

// The record as a T, which is a kind or a group of fields such as `b_spline_curve_block`; else
// null.
template <class T>
T* as(record* r) {
  return dynamic_cast<T*>(r);
}
template <class T>
const T* as(const record* r) {
  return dynamic_cast<const T*>(r);
}

template <class T>
std::shared_ptr<T> clone_of(const T& source) {
  return std::static_pointer_cast<T>(source.clone());
}

// The header

// A text that is cut to so many bytes, between two characters.
template <size_t kBytes>
class bounded_text {
 public:
  bounded_text& operator=(std::string_view text) {
    m_text = dtk_CutUtf8(text, kBytes);
    return *this;
  }
  const std::string& str() const { return m_text; }
  bool empty() const { return m_text.empty(); }
  bool operator==(std::string_view text) const { return m_text == text; }

 private:
  std::string m_text;
};

struct entity_style {
  static constexpr double kUnset = 1e50;
  std::optional<std::string> text;
  Dtk_pnt position{kUnset, kUnset, kUnset};
  std::array<double, 3> values{};  // the first two are lengths
};

struct entity_extra {
  static constexpr int kIntegers = 1, kReals = 2;
  bounded_text<519> label;
  int value_kind = 0;  // which of the two arrays counts
  std::vector<double> values8;
  std::vector<int> values4;
  bounded_text<519> text;
};

// A value that few records have, and that takes the room of a pointer in the others.
template <class T>
class attachment {
 public:
  attachment() = default;
  attachment(const attachment& other) { *this = other; }
  attachment(attachment&&) noexcept = default;
  attachment& operator=(const attachment& other) {
    m_value = other ? std::make_unique<T>(*other) : nullptr;
    return *this;
  }
  attachment& operator=(attachment&&) noexcept = default;

  T& emplace(T value = {}) { return *(m_value = std::make_unique<T>(std::move(value))); }
  void reset() { m_value.reset(); }
  explicit operator bool() const { return m_value != nullptr; }
  T& operator*() { return *m_value; }
  const T& operator*() const { return *m_value; }
  T* operator->() { return m_value.get(); }
  const T* operator->() const { return m_value.get(); }

 private:
  std::unique_ptr<T> m_value;
};

struct entity_header {
  int mat_id = 0;
  int view_id = 0;
  int form_flag = 0;
  int curve_line_type = 1;
  int color_id = 0;
  int layer = 0;
  int curve_thickness = 0;
  int blanked_status = 0;
  int subord_flag = 0;
  int use = 0;  // on topology: not 0 keeps the record from being moved
  int hierarchy = 0;
  bounded_text<79> name;
  int id = -1;
  int id2 = -1;
  attachment<entity_style> style;
  attachment<entity_extra> extra;
};

struct entity : record {
  entity_header header;
};

template <class Self, class Base = entity>
struct of_kind : Base {
  record_type type() const final { return type_of<Self>::value; }
};

// Members

// While one of these lives, a record that has several holders is copied once only on this thread,
// and its copy has as many.
class copy_scope {
 public:
  copy_scope();
  ~copy_scope();
  copy_scope(const copy_scope&) = delete;
  copy_scope& operator=(const copy_scope&) = delete;

  static std::shared_ptr<record> copy(const std::shared_ptr<record>& source);  // null for null
};

// A record inside another one, or none. Copying it copies the record, moving it doesn't.
template <class T>
class owned {
 public:
  owned() = default;
  owned(std::nullptr_t) {}
  template <class U>
  requires std::convertible_to<U*, T*> owned(std::shared_ptr<U> held) : m_record(std::move(held)) {}
  owned(const owned& other) : m_record(copy_scope::copy(other.m_record)) {}
  owned(owned&&) noexcept = default;
  owned& operator=(const owned& other) { return *this = owned(other); }
  owned& operator=(owned&&) noexcept = default;

  explicit operator bool() const { return m_record != nullptr; }
  T* get() { return static_cast<T*>(m_record.get()); }
  const T* get() const { return static_cast<const T*>(m_record.get()); }
  T& operator*() { return *get(); }
  const T& operator*() const { return *get(); }
  T* operator->() { return get(); }
  const T* operator->() const { return get(); }

  std::shared_ptr<T> share() const { return std::static_pointer_cast<T>(m_record); }
  const std::shared_ptr<record>& holder() const { return m_record; }
  long holders() const { return m_record.use_count(); }

 private:
  std::shared_ptr<record> m_record;
};

template <class T>
using list_of = std::vector<owned<T>>;
template <class T>
using grid_of = std::vector<std::vector<T>>;  // a row for each index along u

// The holders less one.
template <class T>
long reference_count(const std::shared_ptr<T>& held) {
  return held.use_count() - 1;
}
template <class T>
long reference_count(const owned<T>& held) {
  return held.holders() - 1;
}

// Selects

// A record that stands for one of several kinds, its member.
class select : public entity {
 public:
  int member_kind() const { return m_kind; }  // 0 without a member
  record* member() { return m_member.get(); }
  const record* member() const { return m_member.get(); }
  const owned<record>& held() const { return m_member; }

  template <class T>
  T* as() {
    return records::as<T>(member());
  }
  template <class T>
  const T* as() const {
    return records::as<T>(member());
  }
  std::shared_ptr<record> share() const { return m_member.share(); }
  template <class T>
  std::shared_ptr<T> share_as() const {
    return std::dynamic_pointer_cast<T>(share());
  }

  void set(std::shared_ptr<record> new_member);  // null empties the select
  // The point with a header may also be held under the code of the bare one.
  void set_point(std::shared_ptr<cartesian_point_with_infos> new_member);
  void drop_member() { m_member = nullptr; }  // and keeps its code

 private:
  int m_kind = 0;
  owned<record> m_member;
};

bool accepts(record_type select_type, int member_kind);
// For the selects that have a message.
void report_unexpected_member(record_type select_type, int member_kind);

template <class Self>
struct select_of : of_kind<Self, select> {
  select_of() = default;
  select_of(const select_of&) = default;
  select_of(select_of&&) noexcept = default;
  select_of& operator=(const select_of&) = default;
  select_of& operator=(select_of&&) noexcept = default;
  ~select_of() override { report_unexpected_member(type_of<Self>::value, this->member_kind()); }
};

// A new select around the record.
template <class Select>
std::shared_ptr<Select> holding(std::shared_ptr<record> member) {
  auto made = std::make_shared<Select>();
  made->set(std::move(member));
  return made;
}

// The member of a select that may be missing, if it is a T.
template <class T, class Select>
const T* member_as(const owned<Select>& holder) {
  return holder ? holder->template as<T>() : nullptr;
}
template <class T, class Select>
T* member_as(owned<Select>& holder) {
  return holder ? holder->template as<T>() : nullptr;
}

}  // namespace records
