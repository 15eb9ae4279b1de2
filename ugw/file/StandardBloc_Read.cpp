/*
 * Rebuilds the object graph from a block in two passes: first the tables and an empty object for
 * each record, then the contents of the records, which may name objects that stand further on.
 * Damage to the tables or the frame throws a FluxError, while a fault within one record is noted
 * and the next record is read all the same. The associated files and extern links behind the
 * records come last, and in newer layouts the check values after them.
 */
#include <algorithm>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "ugw/file/BuiltinClasses.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/registry/ObjectFactory.h"

namespace Dtk_Ugw {

using UGS::OM::StorableObject;

namespace {

void Require(bool isSound, const std::string& fault) {
  if (!isSound) throw FluxError(FluxError::kDamaged, fault);
}

std::span<const std::byte> TakeBlock(RFlux& f) {
  int32_t length = 0;
  f(BigEndian<int32_t>{length});
  int64_t longLength = length;
  // A 32-bit length of -1 says that the real one follows in 64 bits.
  if (length == -1) f(BigEndian<int64_t>{longLength});
  return f.Take(static_cast<size_t>(longLength));
}

std::vector<std::string> ReadChainTable(RFlux f) {
  // Two counts, then the texts of both in one row: counts of 2 and 3 give the indexes 0 to 4 that
  // ChainString takes.
  const size_t first = f.Count(0, 4), second = f.Count(0, 4);
  std::vector<std::string> texts;
  while (texts.size() < first + second) {
    PrefixedString<int32_t> text;
    f(text);
    texts.emplace_back(text.Text());
  }
  return texts;
}

}  // namespace

// What stands between the head of a block and its records. Places count from the block's begin.
struct StandardBloc::Tables {
  Tab<int32_t> objectsOfClass;
  Tab<int32_t> chainTables;  // places of texts between the records, in rising order
  Tab<int32_t> places;       // of the records, and behind them the end of the last one
  LTab<int32_t> tags;
  size_t countsEnd = 0, tagsBegin = 0;
};

int StandardBloc::Read(RFlux f) {
  const auto block = TakeBlock(f);
  // This stream begins behind the length, so its positions can be compared with the places in the
  // tables.
  RFlux content(block, f.format(), this);
  Counts counts;
  SerializeHead(content, counts);
  // Can be asked only now, as the head has just brought the flags of the file. The block keeps the
  // constructor's root object in this case.
  if (m_flags & kCompactRecords) return dtkErrorVersionNotSupported;

  const Tables tables = ReadTables(content, counts);
  const auto classNames = CreateObjects(tables);
  for (size_t i = 0; i < counts.externLinks; ++i) {
    // The links have to exist before the records are read, because a record may name one by an
    // index behind those of the objects.
    m_externLinks.push_back(MakeShared<UGS::Tail2>());
  }
  // Keeps hold of all that was read until the destructor, even if saving empties the tables.
  m_readObjects.assign(m_objects.begin(), m_objects.end());
  m_readObjects.insert(m_readObjects.end(), m_externLinks.begin(), m_externLinks.end());
  // Has to come before the records: faults are noted with the object's index, and IndexOf relies
  // on it.
  NumberObjects();

  ReadRecords(block, f.format(), tables, classNames);
  RFlux tails(block.subspan(static_cast<size_t>(tables.places.back())), f.format(), this);
  ReadTails(tails, counts.assocFiles);
  if (f.format() >= UGS::kNewBlockLayout) {
    // The check values cover all that stands before them, so the end is taken before the first of
    // them is read.
    const size_t end = block.size() - tails.Left();
    for (uint32_t value :
         ComputeCheckValues(block.first(end), tables.countsEnd, tables.tagsBegin, {})) {
      uint32_t stored = 0;
      tails(BigEndian<uint32_t>{stored});
      Require(stored == value, "check values of a block");
    }
  }
  Require(tails.Left() == 0, "end of a block");
  // Faulty records give an error code, yet the objects stay in the block and GetReadFaults tells
  // which ones are concerned.
  return m_readFaults.empty() ? dtkNoError : dtkErrorCorruptedFile;
}

StandardBloc::Tables StandardBloc::ReadTables(RFlux& f, Counts& counts) {
  const bool isNew = f.format() >= UGS::kNewBlockLayout;
  int32_t recordsEnd = 0, linksBegin = 0;
  f(recordsEnd);
  if (!isNew) f(linksBegin);
  if (recordsEnd == 0) {  // no associated files
    // In the older layout the records then reach up to the extern links. In the newer one
    // linksBegin is still 0, and the check of the places below fails.
    recordsEnd = linksBegin;
    counts.assocFiles = 0;
  }

  Tables tables;
  m_typePool.Read(f, counts.classes, m_flags & kHasAttributes);
  tables.objectsOfClass.resize(counts.classes);
  f(tables.objectsOfClass);
  tables.countsEnd = f.Position();
  if (isNew) tables.chainTables.resize(counts.classes);
  tables.places.resize(counts.objects);
  f(tables.chainTables, tables.places);
  tables.tagsBegin = f.Position();
  f(tables.tags);

  // A 0 stands for no chain table. The others come in the order of the classes, but ReadRecords
  // goes through them by place.
  std::erase(tables.chainTables, 0);
  std::ranges::sort(tables.chainTables);
  // With this end mark, record i always ends at places[i + 1] at the latest.
  tables.places.push_back(recordsEnd);
  const auto isInRecords = [&](int32_t place) {
    return std::cmp_greater_equal(place, f.Position()) && place <= recordsEnd;
  };
  // ReadRecords cuts its slices without further checks: rising places within the block keep each
  // end from lying before its begin or outside the block.
  Require(std::ranges::is_sorted(tables.places) &&
              std::ranges::all_of(tables.places, isInRecords) &&
              std::ranges::all_of(tables.chainTables, isInRecords) &&
              std::cmp_less_equal(recordsEnd, f.Position() + f.Left()),
          "places of the records");
  return tables;
}

// Gives the class of each record; its object may be of a base of that class. The constructor's root
// object stays until all others are there.
std::vector<std::string_view> StandardBloc::CreateObjects(const Tables& tables) {
  const size_t count = tables.places.size() - 1;
  ObjectTable objects;
  std::vector<std::string_view> classNames;
  for (size_t i = 0; i < tables.objectsOfClass.size(); ++i) {
    if (tables.objectsOfClass[i] == 0) continue;
    const auto ancestry = m_typePool.GetClassAncestry(static_cast<int16_t>(i));
    // Sub-objects are counted among the classes but have no record of their own, so they get no
    // place in the table.
    if (std::ranges::count(ancestry, UGS::OM::SubObject::kClassName) > 0) continue;
    const size_t end = objects.size() + static_cast<uint32_t>(tables.objectsOfClass[i]);
    // Checked before the objects are made, so that a damaged number can't ask for more of them
    // than there are records.
    Require(end <= count, "numbers of objects");
    while (objects.size() < end) objects.push_back(UGS::CreateStorableObject(ancestry));
    // All objects of one class are made from the same ancestry, so a look at the last is enough.
    Require(objects.back() != nullptr, "a class without a known base");
    // Fills in the name just for the objects that this class has added.
    classNames.resize(end, ancestry.front());
  }
  Require(objects.size() == count && count > 0 && DynamicCast<UGS::OM::RootObject>(objects.front()),
          "objects of a block");

  // Tags are stored without gaps for the tagged objects alone. Of three objects whose second is
  // untagged, the third gets the second tag. Too few or too many mean that the classes were taken
  // wrongly.
  auto tag = tables.tags.begin();
  for (const auto& object : objects) {
    if (!object->IsTagged()) continue;
    Require(tag != tables.tags.end(), "too few tags");
    static_cast<UGS::OM::TaggedObject&>(*object).tag = *tag++;
  }
  Require(tag == tables.tags.end(), "too many tags");
  m_objects = std::move(objects);
  return classNames;
}

// A record ends where the next one or a chain table begins.
void StandardBloc::ReadRecords(std::span<const std::byte> block, int format, const Tables& tables,
                               std::span<const std::string_view> classNames) {
  const auto slice = [&](int32_t begin, int32_t end) {
    const size_t first = static_cast<size_t>(begin);
    return RFlux(block.subspan(first, static_cast<size_t>(end) - first), format, this);
  };
  auto chainTable = tables.chainTables.begin();
  const auto noChainTable = tables.chainTables.end();
  for (size_t i = 0; i < m_objects.size(); ++i) {
    const int32_t begin = tables.places[i];
    // Each chain table replaces the one before and holds for all records up to the next. With
    // records at 100 and 180 and a table at 160, the first record is cut to 100 to 160, and the
    // table is read from 160 to 180 before the second record.
    for (; chainTable != noChainTable && *chainTable < begin; ++chainTable) {
      m_chainTable = ReadChainTable(slice(*chainTable, begin));
    }
    const int32_t next = tables.places[i + 1];
    const int32_t end = chainTable == noChainTable ? next : std::min(next, *chainTable);
    m_recordPlaces.push_back({static_cast<size_t>(begin), static_cast<size_t>(end)});
    // Each record gets a stream of its own, so one that is read wrongly doesn't shift the begin of
    // the next.
    ReadRecord(*m_objects[i], classNames[i], slice(begin, end));
  }
}

// What stands behind the known members of a base belongs to the class itself.
void StandardBloc::ReadRecord(StorableObject& object, std::string_view className, RFlux f) {
  std::string fault;
  try {
    f(object);
    // Bytes left over are a fault only if the object is of the record's own class; where a base
    // stands in for it, they are expected.
    if (f.Left() == 0 || object.GetClassName() != className) return;
    fault = std::to_string(f.Left()) + " bytes left over";
  } catch (const FluxError& error) {
    fault = error.reason == FluxError::kUnknownClass ? "holds an unknown " : "";
    fault += error.what();
  }
  m_readFaults.push_back({std::string(className), object.index, std::move(fault)});
}

void StandardBloc::ReadTails(RFlux& f, size_t fileCount) {
  for (; fileCount > 0; --fileCount) {
    auto file = MakeShared<Tail1>(*this);
    f(*file);
    AddAssocFile(std::move(file));
  }
  // The links stand behind all files. Their file indexes are turned into files later, in
  // ResolveExternLinks.
  for (const auto& link : m_externLinks) f(*link);
}

}  // namespace Dtk_Ugw
