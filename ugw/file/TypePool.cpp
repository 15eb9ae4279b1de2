/*
 * Keeps the class and attribute names of a block in two tables, where the position of a name is
 * its index, and beside them m_bases with the index of each class's base. Read replaces all three
 * from a file. Write first completes the class table with ancestors, then rebuilds m_bases, and
 * only then writes, so indices given out earlier stay valid. Either way the format picks one of
 * two layouts, and the reader and writer of a layout must keep the same order of fields.
 */
#include "ugw/file/TypePool.h"

#include <limits>

#include "ugw/file/BuiltinClasses.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS {
namespace {

// Class indices are stored in 16 bits with a sign, and -1 is taken for "no class".
constexpr size_t kMostClasses = std::numeric_limits<int16_t>::max();
// Each record pays for the bases of its class, and may keep a copy of a name. NX stays far
// below these.
constexpr size_t kMostBases = 64, kLongestName = 255;

using Name = PrefixedString<int16_t>;
using AttributeMark = BrutChain<7>;

const BuiltinClass& Builtin(std::string_view name, int format) {
  const BuiltinClass* entry = FindBuiltinClass(name, format);
  if (!entry) throw FluxError(FluxError::kUnknownClass, std::string(name));
  return *entry;
}

std::string_view NameAt(const NameIndexTable& names, int32_t index) {
  if (!names.Has(index)) throw FluxError(FluxError::kDamaged, "no such name in the class table");
  return names[index];
}

void AddNew(NameIndexTable& names, const Name& name) {
  if (name.bytes.size() > kLongestName) throw FluxError(FluxError::kDamaged, "name of a class");
  const int32_t next = names.Count();
  // A name that is already there returns its old index: with two names in the table, next is 2,
  // but a repeated first name gives 0. Letting it pass would shift all later names against
  // m_bases.
  if (names.FindOrAdd(name.Text()) != next) {
    throw FluxError(FluxError::kDamaged, "two entries " + name.bytes + " in the class table");
  }
}

Name Stored(std::string_view name) { return {std::string(name)}; }

}  // namespace

int16_t TypePool::GetClassIndex(std::string_view name) {
  return name == "NULL" ? int16_t{-1} : static_cast<int16_t>(m_classes.FindOrAdd(name));
}

std::string_view TypePool::GetClassName(int16_t index) const {
  return index == -1 ? "NULL" : NameAt(m_classes, index);
}

int32_t TypePool::GetAttributeIndex(std::string_view name) { return m_attributes.FindOrAdd(name); }

std::string_view TypePool::GetAttributeName(int32_t index) const {
  return NameAt(m_attributes, index);
}

std::vector<std::string_view> TypePool::GetClassAncestry(int16_t index) const {
  std::vector<std::string_view> names;
  while (index != -1) {
    // Without the sign, -2 becomes 65534, so the one comparison below rejects negative indices as
    // well as those past the end.
    const size_t i = static_cast<uint16_t>(index);
    // The second test ends a circle, such as two classes that name each other as base. The class
    // itself and 64 bases still pass.
    if (i >= m_bases.size() || names.size() > kMostBases) {
      throw FluxError(FluxError::kDamaged, "bases of a class that lead to no root");
    }
    names.push_back(m_classes[index]);
    index = m_bases[i];
  }
  return names;
}

void TypePool::Reset() {
  m_classes.Clear();
  m_attributes.Clear();
  m_bases.clear();
}

void TypePool::Read(RFlux& f, size_t classCount, bool hasAttributes) {
  if (classCount > kMostClasses) throw FluxError(FluxError::kDamaged, "too many classes");
  Reset();
  // The size of m_bases tells both readers how many classes follow.
  m_bases.resize(classCount);
  f.format() < kNewBlockLayout ? ReadOld(f, hasAttributes) : ReadNew(f, hasAttributes);
}

void TypePool::ReadOld(RFlux& f, bool hasAttributes) {
  Name area, owner, name;
  int8_t mark = 0;
  int32_t areaNumber = 0, number = 0;
  // In this layout the bases of all classes stand together in front of the names.
  f.Items(std::span(m_bases));
  for (size_t i = 0; i < m_bases.size(); ++i) {
    f(mark, area, areaNumber, name, number);
    AddNew(m_classes, name);
  }
  if (!hasAttributes) return;
  AttributeMark attributes;
  f(attributes);
  for (size_t left = f.Count(0, 1); left > 0; --left) {
    f(mark, area, areaNumber, owner, name, number);
    AddNew(m_attributes, name);
  }
}

void TypePool::ReadNew(RFlux& f, bool hasAttributes) {
  Name name;
  int16_t area = 0, owner = 0;
  int32_t number = 0;
  int64_t key = 0;
  // The areas are read only to get past them; nothing here needs them later.
  for (size_t left = f.Count(0, 1); left > 0; --left) f(name, number);
  // A base may stand further down in the table, so its index isn't checked here but when
  // GetClassAncestry follows it.
  for (int16_t& base : m_bases) {
    f(area, name, number, base, key);
    AddNew(m_classes, name);
  }
  if (!hasAttributes) return;
  for (size_t left = f.Count(0, 1); left > 0; --left) {
    f(owner, name, number);
    AddNew(m_attributes, name);
  }
}

void TypePool::AddBases(std::string_view name, int format) {
  while (!(name = Builtin(name, format).baseName).empty()) GetClassIndex(name);
}

void TypePool::Write(WFlux& f) {
  // The count is taken before the table grows. Names that AddBases appends need no turn of their
  // own, because the walk that added them went on up to the root.
  const int32_t count = m_classes.Count();
  for (int32_t i = 0; i < count; ++i) AddBases(m_classes[i], f.format());
  for (const std::string& attribute : m_attributes) AddBases(attribute, f.format());

  m_bases.clear();
  // All bases are in the table by now, so GetClassIndex only finds them and doesn't grow the table
  // under this loop. A single class with a base and a root above that gives three names and the
  // bases 1, 2, -1.
  for (const std::string& name : m_classes) {
    const std::string_view base = Builtin(name, f.format()).baseName;
    m_bases.push_back(base.empty() ? int16_t{-1} : GetClassIndex(base));
  }
  f.format() < kNewBlockLayout ? WriteOld(f) : WriteNew(f);
}

void TypePool::WriteOld(WFlux& f) {
  f.Items(std::span(m_bases));
  for (const std::string& name : m_classes) {
    BuiltinClass entry = Builtin(name, f.format());
    f(constant<int8_t>(6), Stored(entry.areaName), entry.areaNumber, Stored(name), entry.number);
  }
  if (!HasAttributes()) return;
  f(AttributeMark{"opt_att"});
  f.Count(static_cast<size_t>(m_attributes.Count()), 1);
  for (const std::string& name : m_attributes) {
    BuiltinClass entry = Builtin(name, f.format());
    f(constant<int8_t>(7), Stored(entry.areaName), entry.areaNumber);
    f(Stored(entry.baseName), Stored(name), entry.number);
  }
}

void TypePool::WriteNew(WFlux& f) {
  NameIndexTable areas;
  // The areas stand in front of the classes but are known only after all classes have been
  // visited, hence two buffers that are joined at the end.
  WFlux areaTable(f.format()), classes(f.format());
  auto base = m_bases.begin();
  for (const std::string& name : m_classes) {
    BuiltinClass entry = Builtin(name, f.format());
    const int32_t areaCount = areas.Count();
    int16_t area = static_cast<int16_t>(areas.FindOrAdd(entry.areaName));
    // The index equals the earlier count only when the area is new, so each area gets one row.
    // Classes from a first, a second and again the first area get 0, 1, 0 and make two rows.
    if (area == areaCount) areaTable(Stored(entry.areaName), entry.areaNumber);
    classes(area, Stored(name), entry.number, *base++, entry.key);
  }
  f.Count(static_cast<size_t>(areas.Count()), 1);
  f.Append(areaTable.Written());
  f.Append(classes.Written());

  if (!HasAttributes()) return;
  f.Count(static_cast<size_t>(m_attributes.Count()), 1);
  for (const std::string& name : m_attributes) {
    BuiltinClass entry = Builtin(name, f.format());
    // Write has already added this class through AddBases. Were it new here, it would get an index
    // that the class table written above doesn't have.
    int16_t owner = GetClassIndex(entry.baseName);
    f(owner, Stored(name), entry.number);
  }
}

}  // namespace Dtk_Ugw::UGS
