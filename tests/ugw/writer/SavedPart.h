// A part as it comes back from its file.
#pragma once

#include <gmock/gmock.h>

#include <filesystem>
#include <memory>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "tests/RunCommand.h"
#include "tests/framework/TransmitChecker.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "ugw/file/File.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {

// Opening it fails the test unless the file passes the structure check and all its records can be
// read. Records live as long as this object.
class SavedPart {
 public:
  explicit SavedPart(std::filesystem::path path)
      : m_path(std::move(path)),
        m_file(std::make_unique<File>(m_path.stem().string(), "", Header{})) {
    SCOPED_TRACE(m_path);
    EXPECT_THAT(StructureFindings(FileBytes(m_path)), testing::IsEmpty());
    EXPECT_EQ(m_file->OpenFromFile(m_path.string()), 0);
  }

  const std::filesystem::path& Path() const { return m_path; }
  const File& GetFile() const { return *m_file; }
  const StandardBloc& Block(BlocType type) const { return *m_file->GetBloc<StandardBloc>(type); }
  const UGS::RM_part& Records() const {
    return *Block(BlocType::kRM).GetPartObject<UGS::RM_part>();
  }
  const UGS::CM_part& Features() const {
    return *Block(BlocType::kCM).GetPartObject<UGS::CM_part>();
  }

  // All objects of a class, and of those derived from it, in the order of the block.
  template <class T>
  std::vector<ShaPtr<T>> All(BlocType block = BlocType::kRM) const {
    std::vector<ShaPtr<T>> found;
    for (const auto& object : Block(block).GetObjects()) {
      if (auto wanted = DynamicCast<T>(object)) found.push_back(std::move(wanted));
    }
    return found;
  }

  // The records of a list of the part table (PartLists.h), as their chain in the file leads to
  // them.
  std::vector<ShaPtr<UGS::RM_entity>> Listed(int32_t list) const {
    const size_t most = Block(BlocType::kRM).GetObjects().size();
    std::vector<ShaPtr<UGS::RM_entity>> records;
    for (auto record = Records().GetFirstInPartTab(list); record && records.size() <= most;) {
      records.push_back(record);
      record = record->owner.GetTarget();
      if (record == records.front()) break;  // format 45 has rings
    }
    return records;
  }

  // What the independent readers beside the checkout find wrong: objects that their layout doesn't
  // consume exactly, and faults in transmit data. Empty as well where they are absent. They take
  // seconds: ask for one file of each kind.
  std::string ForeignFindings() const {
    if (!TransmitChecker::IsPresent()) return "";
    std::vector<std::vector<std::byte>> bodies;
    for (const ParasolidBloc* block : m_file->GetParasolidBlocs()) {
      bodies.push_back(block->transmitData);
    }
    return RecordFindings() + (bodies.empty() ? "" : TransmitChecker::FaultsOf(bodies));
  }

 private:
  // The reader lacks the layouts of some classes, "layout of X not known": that says nothing of
  // them.
  std::string RecordFindings() const {
    const auto dump = RunCommand("python3 ../shared/formats/nxdump.py '" + m_path.string() + "'");
    if (dump.status != 0) return dump.output;
    std::string findings;
    int classes = 0;
    std::istringstream lines(dump.output);
    for (std::string line; std::getline(lines, line);) {
      if (line.ends_with(" consumed exactly")) ++classes;
      const std::string_view start = std::string_view(line).substr(0, line.find(':'));
      if (start.ends_with(" bytes left over") || start.ends_with(" misread")) {
        findings += line + '\n';
      }
    }
    return classes > 0 ? findings : "no records:\n" + dump.output;
  }

  std::filesystem::path m_path;
  std::unique_ptr<File> m_file;
};

}  // namespace Dtk_Ugw
