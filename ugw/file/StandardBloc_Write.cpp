#include <limits>

#include "ugw/file/BuiltinClasses.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw {
namespace {

constexpr size_t kUsualRecord = 64;  // bytes; those that come in large numbers are smaller

void WriteLength(WFlux& f, size_t length) {
  if (length > std::numeric_limits<int32_t>::max()) {  // all places in a block have 32 bits
    throw FluxError(FluxError::kTooLarge, "a block of 2 GB and more");
  }
  if (f.format() < UGS::kNewBlockLayout) {
    int32_t field = static_cast<int32_t>(length);
    f(BigEndian<int32_t>{field});
  } else {
    int64_t field = static_cast<int64_t>(length);
    f(constant<int32_t>(-1), BigEndian<int64_t>{field});
  }
}

}  // namespace

// An object's class gets its number before those of its sub-objects.
StandardBloc::Records StandardBloc::WriteRecords(int format) {
  WFlux f(format, this);
  f.Reserve(kUsualRecord * m_objects.size());
  Records records;
  records.places.reserve(m_objects.size());
  auto object = m_objects.begin();
  for (const auto& [className, count] : m_classRuns) {
    ClassIndex(className);
    for (size_t i = 0; i < count; ++i) {
      records.places.push_back(static_cast<uint32_t>(f.Size()));  // WriteLength finds an overflow
      f(**object++);
    }
  }
  records.bytes = f.TakeBytes();
  return records;
}

// The parts are written apart: what stands in front tells sizes and places of what follows.
void StandardBloc::WriteAround(WFlux& f, Records records) {
  const bool isNew = f.format() >= UGS::kNewBlockLayout;

  WFlux classes(f.format(), this);
  const size_t countsEnd = WriteClasses(classes);
  WFlux tails(f.format(), this);
  const size_t linksBegin = WriteTails(tails);
  WFlux head(f.format(), this);
  WriteHead(head);

  const size_t classesBegin = head.Size() + (isNew ? 4 : 8);
  const size_t tagsBegin = classesBegin + classes.Size() + 4 * records.places.size();
  const size_t recordsBegin = tagsBegin + 4 + 4 * m_tags.size();
  const size_t recordsEnd = recordsBegin + records.bytes.size();
  const size_t tailsEnd = recordsEnd + tails.Size();
  WriteLength(f, tailsEnd + (isNew ? sizeof(CheckValues) : 0));
  const size_t begin = f.Size();
  f.Reserve(begin + recordsBegin);

  f.Append(head.Written());
  const auto writePlace = [&f](size_t place) { f(constant(static_cast<int32_t>(place))); };
  writePlace(recordsEnd);
  if (!isNew) writePlace(recordsEnd + linksBegin);
  f.Append(classes.Written());
  for (size_t place : records.places) writePlace(recordsBegin + place);
  f(m_tags);
  if (isNew) {
    for (uint32_t value : ComputeCheckValues(f.Written().subspan(begin), classesBegin + countsEnd,
                                             tagsBegin, {records.bytes, tails.Written()})) {
      tails(BigEndian<uint32_t>{value});
    }
  }
  m_writtenRecords = std::move(records.bytes);
  m_writtenTails = tails.TakeBytes();
}

void StandardBloc::WriteHead(WFlux& f) {
  m_fileName.bytes = GetFileName();
  m_flags = m_typePool.HasAttributes() ? m_flags | kHasAttributes : m_flags & ~kHasAttributes;
  Counts counts{m_objects.size(), static_cast<size_t>(m_typePool.ClassCount()),
                m_externLinks.size(), m_assocFiles.size()};
  SerializeHead(f, counts);
}

// The class table and the number of objects of each class. Gives their end; in newer formats the
// places of texts between the objects follow, of which this system writes none.
size_t StandardBloc::WriteClasses(WFlux& f) {
  m_typePool.Write(f);
  Tab<int32_t> counts(static_cast<size_t>(m_typePool.ClassCount()));
  int16_t last = 0;
  for (const auto& [className, count] : m_classRuns) {
    const int16_t index = ClassIndex(className);
    if (index < last) {  // readers deal the records out in the order of the class table
      throw FluxError(FluxError::kDamaged, "records that aren't grouped by class");
    }
    counts[static_cast<size_t>(index)] += static_cast<int32_t>(count);
    last = index;
  }
  f(counts);
  const size_t end = f.Size();
  if (f.format() >= UGS::kNewBlockLayout) f(constants<int32_t>(0, counts.size()));
  return end;
}

// The associated files, which newer formats keep elsewhere, and the extern links. Gives the place
// of the links.
size_t StandardBloc::WriteTails(WFlux& f) const {
  if (f.format() < UGS::kNewBlockLayout) {
    for (const auto& file : m_assocFiles) f(*file);
  }
  const size_t linksBegin = f.Size();
  f.Reserve(linksBegin + kUsualRecord * m_externLinks.size());
  std::vector<StandardBloc*> targetBlocks;
  for (const auto& file : m_assocFiles) targetBlocks.push_back(file->GetTargetBlock());
  for (const auto& link : m_externLinks) {
    const ShaPtr<Tail1>& file = link->assocFile;
    link->Serialize(f, file ? targetBlocks.at(static_cast<size_t>(file->index)) : nullptr);
  }
  return linksBegin;
}

}  // namespace Dtk_Ugw
