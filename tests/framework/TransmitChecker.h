#pragma once

#include <stdlib.h>

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/RunCommand.h"

// The independent checker of transmit data that may lie beside the checkout. Tests that need it
// skip themselves where it is absent.
class TransmitChecker {
 public:
  static bool IsPresent() {
    static const bool isPresent =
        std::filesystem::exists(kScript) && RunCommand("python3 -c ''").status == 0;
    return isPresent;
  }

  // What it finds wrong with any of these data; empty when all are sound.
  static std::string FaultsOf(const std::vector<std::vector<std::byte>>& all) {
    std::string folder = std::filesystem::temp_directory_path() / "transmit.XXXXXX";
    if (!mkdtemp(folder.data())) throw std::runtime_error("no temporary folder");
    for (size_t i = 0; i < all.size(); ++i) {
      std::ofstream file(folder + "/" + std::to_string(i), std::ios::binary);
      file.write(reinterpret_cast<const char*>(all[i].data()), std::ssize(all[i]));
    }
    const auto [status, said] = RunCommand("python3 " + std::string(kScript) + " " + folder + "/*");
    std::filesystem::remove_all(folder);
    return status == 0 ? "" : "status " + std::to_string(status) + "\n" + said;
  }

 private:
  static constexpr const char* kScript = "../shared/formats/xtcheck.py";
};
