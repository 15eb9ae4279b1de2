// Where the files are looked for that an input document refers to.
#pragma once

#include <cstdint>
#include <optional>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// The places and their order, for readers that search.
struct Dtk_SearchFileEngine {
  struct Directory {
    Dtk_string path;
    std::optional<uint8_t> flag;

    bool operator==(const Directory&) const = default;
  };
  struct InputFile {
    Dtk_string path;
    int format = 0;
  };

  Dtk_tab<Directory> directories;
  Dtk_tab<int32_t> order{0, 1, 2, 3, 4, 5};
  Dtk_tab<InputFile> inputFiles;  // opened since the last reset; searches begin beside them
  bool searchSwitch = false;
};
