// Stands in for the writer of part files in the tests of the host side.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_LayerInfosSet.h"
#include "sources/util/entities/Dtk_MetaData.h"

// One at a time takes all DtkUgw_* calls while it lives, writes them down and answers 0 or what it
// was told:
//
//   RecordingWriter writer;
//   writer.answers["OpenPart"] = dtkErrorOutputFile;
//
// Functions are named without "DtkUgw_". Questions (FailedPart, SanitizePartName) aren't written
// down; the latter is the writer's own.
class RecordingWriter {
 public:
  struct Call {
    std::string function{};
    std::string part{};  // the current one, as OpenPart or StartWriter named it
    std::string text{};  // the path, name or title that the function got
    int format = 0, metric = 0;
    Dtk_transfo placement{};
    Dtk_InfoPtr attributes{};  // a copy, as they were; of an entity too
    std::vector<std::byte> bytes{};
    Dtk_EntityPtr entity{};
    Dtk_MetaDataPtr entry{};
    Dtk_LayerInfosSetPtr layers{};
    Dtk_tab<int32_t> visible{}, selectable{};
  };

  RecordingWriter();
  ~RecordingWriter();
  RecordingWriter(const RecordingWriter&) = delete;
  RecordingWriter& operator=(const RecordingWriter&) = delete;

  std::vector<Call> CallsOf(std::string_view function) const;
  bool IsRunning() const { return !openParts.empty(); }

  std::vector<Call> calls;
  std::map<std::string, int> answers;
  std::string failedPart;
  std::vector<std::string> openParts;  // the root first
};
