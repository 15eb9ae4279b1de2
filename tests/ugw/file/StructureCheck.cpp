#include "tests/ugw/file/StructureCheck.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "tests/ugw/file/ContainerReader.h"

namespace {

constexpr size_t kHeaderSize = 540;

// For what the rest of a section can't be read without.
void Require(bool isSound, const std::string& fault) {
  if (!isSound) throw std::runtime_error(fault);
}

class Report {
 public:
  template <class Check>
  void Section(const std::string& name, Check check) {
    m_section = name;
    try {
      check();
    } catch (const std::runtime_error& error) {
      Expect(false, error.what());
    }
  }

  void Expect(bool isSound, const std::string& fault) {
    if (!isSound) findings.push_back(m_section + ": " + fault);
  }

  std::vector<std::string> findings;

 private:
  std::string m_section;
};

template <class T>
T BigEndian(ByteCursor& at) {
  T value = 0;
  for (const std::byte byte : at.Take(sizeof(T))) value = value << 8 | std::to_integer<T>(byte);
  return value;
}

uint32_t Adler32(ByteSpan bytes) {
  uint32_t a = 1;
  uint32_t b = 0;
  for (const std::byte byte : bytes) {
    a = (a + std::to_integer<uint32_t>(byte)) % 65521;
    b = (b + a) % 65521;
  }
  return b << 16 | a;
}

// ---- Blocks of records

constexpr size_t kSumsSize = 12;  // three sums at the end of a block, in format 60

struct AssociatedFile {
  std::string_view name;
  std::string_view block;  // its letter, for "F" with the block's id
};

struct ExternLink {
  int32_t file;
  int32_t tag;
};

struct ObjectBlock {
  std::string_view fileName;
  std::set<int32_t> tags;
  std::vector<AssociatedFile> files;
  std::vector<ExternLink> links;
};

class ObjectBlockCheck {
 public:
  ObjectBlockCheck(ByteSpan bytes, int format, Report& report)
      : m_at(bytes), m_format(format), m_report(report) {
    uint64_t length = BigEndian<uint32_t>(m_at);
    if (format == 60) {
      Require(length == 0xFFFFFFFF, "short form of the length");
      length = BigEndian<uint64_t>(m_at);
    }
    Require(length == m_at.Left() && length >= kSumsSize, "length");
    m_bytes = m_at.Take(m_at.Left());
    m_at = ByteCursor(m_bytes);
  }

  ObjectBlock Run() {
    ReadHead();
    if (m_format == 60) CheckSum("the whole block", m_bytes.first(m_bytes.size() - kSumsSize), 12);
    Require((m_flags & 4) == 0, "records in the compact form");
    if (m_format == 45)
      ReadClasses45();
    else
      ReadClasses60();
    CheckBases();
    const size_t taggedCount = ReadClassCounts();
    if (m_format == 60) {
      CheckSum("head and classes", m_bytes.first(m_at.Place()), 8);
      for (size_t i = 0; i < m_classCount; ++i) Expect(Int() == 0, "place of a text table");
    }
    ReadPlacesAndTags(taggedCount);
    ReadTails();
    return m_block;
  }

 private:
  struct Class {
    std::string_view name;
    int16_t base;
  };

  void Expect(bool isSound, const std::string& fault) { m_report.Expect(isSound, fault); }
  int32_t Int() { return m_at.Get<int32_t>(); }

  // One of the three sums at the end.
  void CheckSum(const std::string& what, ByteSpan summed, size_t fromEnd) {
    ByteCursor at(m_bytes, m_bytes.size() - fromEnd);
    Expect(BigEndian<uint32_t>(at) == Adler32(summed), "sum of " + what);
  }

  void ReadHead() {
    Expect(m_at.Text(3) == "OM\1" && Int() == 1, "start");
    Expect(Int() == (m_format == 45 ? 7 : 10), "version");
    m_flags = m_at.Get<uint32_t>();
    Int();  // date
    m_at.Text<int32_t>();
    m_block.fileName = m_at.Text<int32_t>();
    m_objectCount = m_at.Get<uint32_t>();
    Expect(Int() == 1 && Int() == 0, "constants");
    m_classCount = m_at.Get<uint32_t>();
    m_linkCount = m_at.Get<uint32_t>();
    if (m_format == 60) Int();
    m_fileCount = m_at.Get<uint32_t>();
    if (m_format == 60) Expect(Int() == 0, "constants");
    m_objectsEnd = m_at.Get<uint32_t>();
    m_linksAt = m_format == 45 ? m_at.Get<uint32_t>() : m_objectsEnd;
  }

  void ReadClasses45() {
    for (size_t i = 0; i < m_classCount; ++i) m_classes.push_back({"", m_at.Get<int16_t>()});
    for (Class& entry : m_classes) {
      Expect(m_at.Get<int8_t>() == 6, "mark of a class");
      m_at.Text<int16_t>();
      Int();
      entry.name = m_at.Text<int16_t>();
      Int();
    }
    if ((m_flags & 0x100) == 0) return;
    Expect(m_at.Text(7) == "opt_att", "mark of the attributes");
    for (int32_t count = Int(); count > 0; --count) {
      Expect(m_at.Get<int8_t>() == 7, "mark of an attribute");
      m_at.Text<int16_t>();
      Int();
      const std::string_view owner = m_at.Text<int16_t>();
      Expect(std::ranges::count(m_classes, owner, &Class::name) == 1, "owner of an attribute");
      m_at.Text<int16_t>();
      Int();
    }
  }

  void ReadClasses60() {
    const int32_t areaCount = Int();
    for (int32_t i = 0; i < areaCount; ++i) {
      m_at.Text<int16_t>();
      Int();
    }
    for (size_t i = 0; i < m_classCount; ++i) {
      const auto area = m_at.Get<int16_t>();
      Expect(area >= 0 && area < areaCount, "area of a class");
      const std::string_view name = m_at.Text<int16_t>();
      Int();
      m_classes.push_back({name, m_at.Get<int16_t>()});
      Expect(m_at.Get<uint64_t>() != 0, "no signature");
    }
    if ((m_flags & 0x100) == 0) return;
    for (int32_t count = Int(); count > 0; --count) {
      const auto owner = m_at.Get<uint16_t>();
      Expect(owner < m_classCount, "owner of an attribute");
      m_at.Text<int16_t>();
      Int();
    }
  }

  void CheckBases() {
    std::set<std::string_view> names;
    for (const Class& entry : m_classes) {
      Expect(names.insert(entry.name).second, "two classes " + std::string(entry.name));
      size_t steps = 0;
      for (int base = entry.base; base != -1; base = m_classes[size_t(base)].base)
        Require(base >= 0 && size_t(base) < m_classCount && ++steps < m_classCount,
                "bases of " + std::string(entry.name));
    }
  }

  bool Descends(const Class& entry, std::string_view from) const {
    return entry.name == from ||
           (entry.base != -1 && Descends(m_classes[size_t(entry.base)], from));
  }

  // The number of objects that have a tag.
  size_t ReadClassCounts() {
    size_t total = 0;
    size_t tagged = 0;
    for (const Class& entry : m_classes) {
      const auto count = m_at.Get<uint32_t>();
      total += count;
      if (Descends(entry, "UGS::OM::TaggedObject")) tagged += count;
      Expect(count == 0 || Descends(entry, "UGS::OM::StorableObject"),
             "objects of " + std::string(entry.name));
    }
    Expect(!m_classes.empty() && m_classes[0].name == "UGS::OM::RootObject",
           "the first object isn't the root");
    Expect(total == m_objectCount, "objects per class");
    return tagged;
  }

  void ReadPlacesAndTags(size_t taggedCount) {
    std::vector<uint32_t> places;
    for (size_t i = 0; i < m_objectCount; ++i) places.push_back(m_at.Get<uint32_t>());
    if (m_format == 60)
      CheckSum("tags and objects", ByteCursor(m_bytes, m_at.Place()).Take(m_at.Left() - kSumsSize),
               4);
    const auto tagCount = m_at.Get<uint32_t>();
    Expect(tagCount == taggedCount, "number of tags");
    for (size_t i = 0; i < tagCount; ++i) {
      const int32_t tag = Int();
      Expect(tag > 0 && m_block.tags.insert(tag).second, "tag " + std::to_string(tag));
    }
    Expect(!places.empty() && places.front() == m_at.Place(), "place of the first object");
    places.push_back(m_objectsEnd);
    Expect(std::ranges::is_sorted(places, std::less_equal()), "places of the objects");
  }

  // Format 60 keeps the associated files in a stream of their own.
  void ReadTails() {
    m_at = ByteCursor(m_bytes, m_objectsEnd);
    for (size_t i = 0; m_format == 45 && i < m_fileCount; ++i) {
      const std::string_view text = m_at.Text<int32_t>();
      const size_t blank = text.rfind(' ');
      Require(text.size() > 3 && blank != text.npos && blank >= 3, "name of an associated file");
      m_block.files.push_back({text.substr(3, blank - 3), text.substr(blank + 1)});
      m_at.Text<int32_t>();
      m_at.Take(8 * size_t{m_at.Get<uint32_t>()});
    }
    Expect(m_at.Place() == m_linksAt, "place of the extern links");
    for (size_t i = 0; i < m_linkCount; ++i) {
      Expect(m_at.Get<int8_t>() == 5, "mark of an extern link");
      const int32_t file = Int();
      Expect(file >= 0 && size_t(file) < m_fileCount, "file of an extern link");
      m_block.links.push_back({file, Int()});
      Int();
      if (m_format == 45) continue;
      Int();
      Expect(m_at.Get<int8_t>() == 78, "end of an extern link");
    }
    Expect(m_at.Left() == (m_format == 45 ? 0 : kSumsSize), "end");
  }

  ByteSpan m_bytes;
  ByteCursor m_at;
  int m_format;
  Report& m_report;
  ObjectBlock m_block;
  uint32_t m_flags = 0;
  size_t m_objectCount = 0;
  size_t m_classCount = 0;
  size_t m_linkCount = 0;
  size_t m_fileCount = 0;
  size_t m_objectsEnd = 0;
  size_t m_linksAt = 0;
  std::vector<Class> m_classes;
};

// ---- The whole file

class PartCheck {
 public:
  explicit PartCheck(const PartStreams& streams) : m_streams(streams) {}

  std::vector<std::string> Run() {
    m_report.Section("header", [this] { CheckHeader(); });
    m_report.Section("contents", [this] { ReadContents(); });
    for (size_t i = 0; i < m_entries.size(); ++i)
      m_report.Section("block " + std::to_string(m_entries[i].id), [this, i] { CheckBlock(i); });
    if (m_format == 60)
      m_report.Section("external references", [this] { ReadExternalReferences(); });
    m_report.Section("links between blocks", [this] { CheckLinks(); });
    m_report.Section("JT", [this] { CheckJt(); });
    return m_report.findings;
  }

 private:
  struct Entry {
    uint32_t id;
    uint32_t type;
    int64_t place = 0;
    int32_t d4 = 0;
  };

  void Expect(bool isSound, const std::string& fault) { m_report.Expect(isSound, fault); }

  void CheckHeader() {
    ByteCursor at(m_streams.part);
    Expect(at.Text(8) == "\x0D\x01UGII  ", "start");
    m_format = at.Get<int16_t>();
    Require(m_format == (m_streams.isCompound ? 45 : 60), "format in the wrong container");
    Expect(ByteCursor(m_streams.part, 28).Text(1) == (m_format == 45 ? "O" : "R"), "letter");
    at = ByteCursor(m_streams.part, 304);
    const std::string_view identity = at.Text(100);
    Expect(identity.find_first_not_of('\0', identity.find('\0')) == identity.npos, "identity");
    Expect(at.Get<int16_t>() == 13 && at.Get<int16_t>() == 255, "constants");
    const auto units = at.Get<uint8_t>();
    Expect(units == 1 || units == 2, "units");
  }

  // Places count from the start of the part stream in format 45, from the header's end in 60.
  void ReadContents() {
    Require(m_streams.part.size() > kHeaderSize, "missing");
    m_blocks = ByteSpan(m_streams.part).subspan(m_format == 45 ? 0 : kHeaderSize);
    ByteCursor at(m_blocks, m_format == 45 ? kHeaderSize : 0);
    Expect(at.Get<int32_t>() == (m_format == 45 ? 1 : 2), "version");
    const auto count = at.Get<uint32_t>();
    const auto nextId = at.Get<uint32_t>();
    uint32_t largestId = 0;
    for (uint32_t i = 0; i < count; ++i) {
      Entry entry{at.Get<uint32_t>(), at.Get<uint32_t>()};
      entry.place = m_format == 45 ? at.Get<int32_t>() : at.Get<int64_t>();
      entry.d4 = at.Get<int32_t>();
      largestId = std::max(largestId, entry.id);
      m_entries.push_back(entry);
    }
    Expect(nextId == largestId + 1, "next id");
    for (const uint32_t type : {1, 3, 4, 5, 6})
      Expect(std::ranges::count(m_entries, type, &Entry::type) == 1,
             "not one block of type " + std::to_string(type));
    Expect(!m_entries.empty() && m_entries[0].place == int64_t(at.Place() + 4), "first place");
    Expect(ByteCursor(m_blocks, m_blocks.size() - 2).Get<uint16_t>() == 0xFFFF, "end mark");
  }

  void CheckBlock(size_t index) {
    const Entry& entry = m_entries[index];
    const bool isLast = index + 1 == m_entries.size();
    const int64_t end = isLast ? int64_t(m_blocks.size()) - 2 : m_entries[index + 1].place - 4;
    Require(entry.place >= 4 && entry.place <= end, "place");
    ByteCursor at(m_blocks, size_t(entry.place) - 4);
    Expect(at.Get<uint32_t>() == 0xEDF1D1C0, "delimiter");
    const ByteSpan bytes = at.Take(size_t(end - entry.place));

    int64_t d4 = 0;
    switch (entry.type) {
      case 1:
      case 3:
      case 4:
      case 6:
      case 9:
      case 15:
        m_objectBlocks[entry.id] = ObjectBlockCheck(bytes, m_format, m_report).Run();
        break;
      case 5:
        Expect(bytes.empty(), "not empty");
        d4 = 8;
        break;
      case 10:
      case 13:
        CheckParasolid(bytes);
        d4 = 4 * int64_t{entry.id} + 2;
        break;
      default:
        Require(false, "type " + std::to_string(entry.type));
    }
    Expect(entry.d4 == d4, "last number of the entry is " + std::to_string(entry.d4));
  }

  // The first of these blocks has the header lines of a transmit file.
  void CheckParasolid(ByteSpan bytes) {
    const bool isFirst = !std::exchange(m_hasParasolid, true);
    ByteCursor at(bytes);
    auto headerLength = at.Get<uint32_t>();
    const auto length = at.Get<uint32_t>();
    if (m_format == 60) {
      Expect(headerLength >> 24 == 0x40, "flags of the header's length");
      headerLength &= 0xFFFFFF;
      Expect(at.Get<int32_t>() == 37 && at.Get<int32_t>() == 4, "constants");
      Expect(at.Text(17) == std::string(17, '\0'), "constants");
    }
    const std::string_view header = at.Text(headerLength);
    Expect(isFirst ? header.starts_with("**ABC") && header.find("\n**END_OF_HEADER*") != header.npos
                   : header.empty(),
           "header lines");
    const std::string_view data = at.Text(length);
    Expect(data.starts_with("PS") || data.starts_with("B"), "no transmit data");
    Expect(at.Left() <= 1, std::to_string(at.Left()) + " bytes behind the data");
  }

  void ReadExternalReferences() {
    const ByteSpan stream = m_streams.externalReferences;
    ByteCursor at(stream);
    Expect(at.Text(12) == "EXTREFSTREAM", "start");
    Require(at.Get<int32_t>() == 1, "version");
    const auto textsAt = at.Get<uint32_t>();
    const std::vector<std::string_view> texts = ReadTexts(ByteCursor(stream, textsAt));
    const auto text = [&texts](int32_t index) {
      Require(index >= 0 && size_t(index) < texts.size(), "number of a text");
      return texts[size_t(index)];
    };

    Expect(at.Get<int8_t>() == 2, "mark of the blocks");
    const auto count = at.Get<uint32_t>();
    Expect(count == m_objectBlocks.size(), "number of blocks");
    ByteCursor group(stream, at.Place() + 8 * size_t{count});
    Expect(group.Get<int32_t>() == 0, "separator");
    for (uint32_t i = 0; i < count; ++i) {
      const auto block = m_objectBlocks.find(at.Get<uint32_t>());
      Require(block != m_objectBlocks.end(), "no such block");
      Expect(at.Get<uint32_t>() == group.Place(), "place of a group");
      Expect(group.Get<int32_t>() == 1 && group.Get<int8_t>() == 0, "start of a group");
      for (auto files = group.Get<uint32_t>(); files > 0; --files) {
        Expect(group.Get<int8_t>() == 1, "mark of a file");
        const std::string_view name = text(group.Get<int32_t>());
        block->second.files.push_back({name, text(group.Get<int32_t>())});
        text(group.Get<int32_t>());
        text(group.Get<int32_t>());
        Expect(group.Text(10) == std::string(10, '\0'), "end of a file");
      }
      Expect(group.Get<int32_t>() == 0, "end of a group");
    }
    Expect(group.Place() == textsAt, "place of the texts");
  }

  std::vector<std::string_view> ReadTexts(ByteCursor at) {
    std::vector<std::string_view> texts;
    for (auto count = at.Get<uint32_t>(); count > 0; --count) texts.push_back(at.Text<int16_t>());
    Expect(at.Left() == 0, "bytes behind the texts");
    return texts;
  }

  // Null when the letter names no block of this file.
  const ObjectBlock* Target(std::string_view key) const {
    static const std::map<std::string_view, uint32_t> kTypes = {
        {"R", 1}, {"C", 3}, {"E", 4}, {"O", 6}};
    const auto type = kTypes.find(key);
    for (const Entry& entry : m_entries)
      if (type != kTypes.end() ? entry.type == type->second : key == "F" + std::to_string(entry.id))
        return m_objectBlocks.contains(entry.id) ? &m_objectBlocks.at(entry.id) : nullptr;
    return nullptr;
  }

  void CheckLinks() {
    for (const auto& [id, block] : m_objectBlocks) {
      for (const ExternLink& link : block.links) {
        const std::string what =
            "tag " + std::to_string(link.tag) + " in block " + std::to_string(id);
        Require(size_t(link.file) < block.files.size(), "no file for " + what);
        const AssociatedFile& file = block.files[size_t(link.file)];
        if (file.name != block.fileName) continue;
        const ObjectBlock* target = Target(file.block);
        Expect(target && target->tags.contains(link.tag), "nothing at " + what);
      }
    }
  }

  // Each piece belongs to a record of the first block.
  void CheckJt() {
    const ObjectBlock* records = Target("R");
    if (m_streams.jt.empty() || !records) return;
    ByteCursor at(m_streams.jt);
    const auto number = [this, &at] {
      return m_format == 45 ? int64_t{at.Get<int32_t>()} : at.Get<int64_t>();
    };
    Require(at.Get<int32_t>() == (m_format == 45 ? 7 : 9), "version");
    std::vector<int64_t> places;
    for (int64_t count = number(); count > 0; --count) {
      const int64_t tag = number();
      Expect(records->tags.contains(int32_t(tag)), "tag " + std::to_string(tag));
      places.push_back(number());
    }
    Expect(!places.empty() && places[0] == int64_t(at.Place()), "first place");
    places.push_back(int64_t(m_streams.jt.size()));
    Expect(std::ranges::is_sorted(places), "places");
  }

  const PartStreams& m_streams;
  Report m_report;
  int m_format = 0;
  ByteSpan m_blocks;
  std::vector<Entry> m_entries;
  std::map<uint32_t, ObjectBlock> m_objectBlocks;  // by id
  bool m_hasParasolid = false;
};

}  // namespace

std::vector<std::string> StructureFindings(ByteSpan file) {
  try {
    const PartStreams streams = ReadPartStreams(file);
    return PartCheck(streams).Run();
  } catch (const std::runtime_error& error) {
    return {error.what()};
  }
}
