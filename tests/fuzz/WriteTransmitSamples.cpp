// write_transmit_samples FOLDER
// Sound transmit data for the fuzzer to start from: a plate with a coloured hole, in each version
// and form.
#include <filesystem>
#include <string>

#include "framework/SolidSketch.h"
#include "xt/graph/XMT_Resaver.h"

int main(int argc, char** argv) {
  using ZEK::TransmitVersion;
  if (argc != 2) return 2;
  ZEK::SolidSketch plate;
  const int firstFace = plate.Box({0, 0, 0}, {100, 60, 10}, {{.x = 50, .y = 30, .radius = 12}});
  plate.ColourFace(firstFace + 6, {1, 0, 0});

  for (const TransmitVersion version : {TransmitVersion::k18, TransmitVersion::k33}) {
    const XMT_Resaver data(plate.Transmit(version));
    const std::string path =
        std::filesystem::path(argv[1]) / ("plate-" + std::to_string(static_cast<int>(version)));
    if (data.SaveToFile(path + ".x_b") != 0) return 1;
    if (data.SaveToFile(path + ".x_t", {.hasHeaderSection = true, .isText = true}) != 0) return 1;
  }
}
