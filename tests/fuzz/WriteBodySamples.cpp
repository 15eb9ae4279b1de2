// write_body_samples FOLDER
// Small sound bodies for the fuzzer to start from.
#include <filesystem>
#include <fstream>
#include <string>

#include "tests/fuzz/BodyStream.h"
#include "tests/xt/BodyBuilder.h"

int main(int argc, char** argv) {
  if (argc != 2) return 2;
  int number = 0;
  const auto write = [&](const Dtk_BodyPtr& body) {
    std::ofstream(std::filesystem::path(argv[1]) / std::to_string(number++), std::ios::binary)
        << BodyStream::Write(*body);
  };
  for (const bool hasUVCurves : {false, true}) {
    const auto builder = [&] { return BodyBuilder({.hasUVCurves = hasUVCurves}); };
    BodyBuilder block = builder(), cone = builder(), ball = builder(), torus = builder(),
                sheet = builder();
    write(block.Solid(block.Block({0, 0, 0}, {10, 20, 30})));
    write(cone.Solid(cone.Turned({{0, 0}, {5, 0}, {0, 10}})));
    write(ball.Solid(ball.Turned({ball.RoundWall({0, 0}, 10, {-M_PI / 2, M_PI / 2})})));
    write(torus.Solid(torus.Turned({torus.RoundWall({10, 0}, 3, {0, 2 * M_PI})})));
    write(sheet.Sheet(sheet.Flat({RectangleContour({0, 0, 0}, 9, 9), RoundHole({4, 4, 0}, 2)})));
  }
  return 0;
}
