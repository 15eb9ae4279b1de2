// Saves a model as NX part files. `Save` is what a host program does; the rest reads the command
// line and tells what was written.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "examples/save_model/ExampleModel.h"
#include "examples/save_model/GivenFiles.h"
#include "examples/save_model/PartContents.h"
#include "framework/Exceptions.h"
#include "framework/Translation.h"
#include "host/NXConsumer.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr const char* kUsage =
    "save_model OUT.prt [--format 45|60] [--inch] [--groups] [--legacy] [--colours FILE] [--jt "
    "FILE] [BODY ...]\n"
    "  --format   of the part files; 60 unless given\n"
    "  --inch     saves parts in inches, not in millimetres\n"
    "  --groups   makes groups of geometric sets\n"
    "  --legacy   saves through the second back end\n"
    "  --colours  a colour definition file for all parts\n"
    "  --jt       a JT file for a mesh of the example model\n"
    "  BODY       files of Parasolid transmit data (.x_t, .x_b), saved in place of the example "
    "model\n";

struct Arguments {
  std::string output, colours, jt;
  bool isFormat45 = false, isInch = false, wantGroups = false, isLegacy = false;
  std::vector<std::string> bodies;
};

struct UsageError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Walks the arguments once. Options and file names may be mixed: "out.prt --format 45 a.x_t" gives
// the output out.prt, format 45 and one body, a.x_t.
Arguments ReadArguments(const std::vector<std::string>& given) {
  Arguments arguments;
  for (auto next = given.begin(); next != given.end();) {
    const std::string argument = *next++;
    // Shares the iterator with the loop, so a value that is taken here is not read again as an
    // argument. It is taken as it stands, even when it begins with dashes.
    const auto value = [&] {
      if (next == given.end()) throw UsageError(argument + " needs a value");
      return *next++;
    };
    if (argument == "--format") {
      const std::string format = value();
      if (format != "45" && format != "60") throw UsageError("no format " + format);
      arguments.isFormat45 = format == "45";
    } else if (argument == "--inch") {
      arguments.isInch = true;
    } else if (argument == "--groups") {
      arguments.wantGroups = true;
    } else if (argument == "--legacy") {
      arguments.isLegacy = true;
    } else if (argument == "--colours") {
      arguments.colours = value();
    } else if (argument == "--jt") {
      arguments.jt = value();
    } else if (argument.starts_with("--")) {
      throw UsageError("no option " + argument);
    } else if (argument.empty()) {
      throw UsageError("an empty file name");
    } else if (arguments.output.empty()) {
      arguments.output = argument;
    } else {
      arguments.bodies.push_back(argument);
    }
  }
  if (arguments.output.empty()) throw UsageError("no file to write");
  // Can be checked only after the loop, since --jt and the bodies may come in either order.
  if (!arguments.jt.empty() && !arguments.bodies.empty()) {
    throw UsageError("--jt belongs to the example model, which is not saved with a BODY");
  }
  return arguments;
}

// Bodies take the place of the example model. For the example, the JT encoder is installed first
// and the cube is asked for only when there is a file for it; the note is left out for format 45,
// which can't hold one.
ZEK::MemoryModel MakeModel(const Arguments& arguments) {
  if (!arguments.bodies.empty()) return ModelOfBodies(arguments.bodies);
  const bool hasJtCube = !arguments.jt.empty();
  if (hasJtCube) UseJtFile(arguments.jt, kJtCubeName);
  return ExampleModel({.hasNote = !arguments.isFormat45, .hasJtCube = hasJtCube});
}

// One line a second, so that small models are saved without a word.
void ShowProgress(std::string_view step, size_t done, size_t total) {
  // Set at the first call, so that call prints nothing and the first line comes a second later at
  // the earliest. The time moves on only when a line is printed.
  static Clock::time_point last = Clock::now();
  if (Clock::now() - last < std::chrono::seconds(1)) return;
  last = Clock::now();
  std::fprintf(stderr, "%.*s: %zu of %zu\n", static_cast<int>(step.size()), step.data(), done,
               total);
}

// False when something of the model is not in the files. Throws when a file can't be written.
bool Save(const Arguments& arguments) {
  ZEK::MemoryModel model = MakeModel(arguments);

  using Options = ZEK::NXConsumerOptions;
  // Static, so it holds for the whole process and not just for the options object below. It is set
  // in both cases, true or false.
  Options::SetUseLegacyToolkit(arguments.isLegacy);
  Options options;
  if (arguments.isFormat45) options.SetNXVersion(Options::NXVersionEnum::kFormat45);
  if (arguments.isInch) options.SetNXUnits(Options::NXUnitsEnum::kInches);
  options.SetCDFPath(ZEK::UTF8String(arguments.colours));
  options.SetWantAnnotation(true);
  options.GroupConversionSettings()->SetWantConvertGeometricSetToGroup(arguments.wantGroups);

  // Whatever can't be saved is named on standard error.
  ZEK::AssertOption::SetAssertEnabled(true);

  // The consumer gets a pointer to the options, which live until this function returns and so last
  // through the whole run.
  auto consumer = std::make_unique<ZEK::NXConsumer>(ZEK::UTF8String(arguments.output), &options);
  return ZEK::Translation::Run(std::move(model), std::move(consumer),
                               ZEK::EventManager(ShowProgress));
}

// --- What was written ---

using PartFiles = std::map<std::filesystem::path, std::filesystem::file_time_type>;

// The folder must exist, or the iterator throws. Only the exact, lower-case extension counts.
PartFiles PartFilesIn(const std::filesystem::path& folder) {
  PartFiles files;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::error_code leadsNowhere;
    // With an error code, a link to nowhere gives false instead of an exception, and its write
    // time is never asked for.
    if (entry.path().extension() != ".prt" || !entry.is_regular_file(leadsNowhere)) continue;
    files[entry.path()] = entry.last_write_time();
  }
  return files;
}

void PrintNewFiles(const PartFiles& before, const PartFiles& after) {
  for (const auto& [path, time] : after) {
    const auto old = before.find(path);
    // A file is passed over only if it was there before with the same write time. One that was
    // overwritten has a new time and is listed like a new one.
    if (old != before.end() && old->second == time) continue;
    std::printf("%s, %ju bytes: %s\n", path.c_str(), std::filesystem::file_size(path),
                DescribePart(path).c_str());
  }
}

bool SaveAndTell(const Arguments& arguments) {
  // Made absolute first because a bare "out.prt" has no parent path; this way it gives the current
  // folder.
  const auto folder = std::filesystem::absolute(arguments.output).parent_path();
  std::filesystem::create_directories(folder);
  // Has to be taken before saving, as it is what new and changed files are told apart by.
  const PartFiles before = PartFilesIn(folder);
  const Clock::time_point start = Clock::now();
  // If this throws, nothing is listed, even if some files were already written. The time measured
  // includes making the model.
  const bool isWhole = Save(arguments);
  const std::chrono::duration<double> seconds = Clock::now() - start;

  PrintNewFiles(before, PartFilesIn(folder));
  if (isWhole) {
    std::printf("Saved in %.2f seconds.\n", seconds.count());
  } else {
    // The lines it points to come from the assert switch that Save turns on.
    std::fprintf(stderr, "Not everything could be saved; see above.\n");
  }
  return isWhole;
}

}  // namespace

int main(int argc, char** argv) {
  enum { kSaved = 0, kFailed = 1, kBadUsage = 2 };
  const std::vector<std::string> given(argv + 1, argv + argc);
  // Comes before the parsing, so --help works beside wrong arguments. fputs returns a negative
  // number on failure, which makes the exit code 1, and otherwise 0.
  if (std::ranges::count(given, "--help") > 0) return std::fputs(kUsage, stdout) < 0;
  try {
    return SaveAndTell(ReadArguments(given)) ? kSaved : kFailed;
  } catch (const UsageError& error) {
    std::fprintf(stderr, "%s\n\n%s", error.what(), kUsage);
    return kBadUsage;
  } catch (const ZEK::FileException& error) {
    // An error that the consumer reported counts as told already, so it isn't printed twice. The
    // exit code is the same.
    const bool isTold = error.GetReporter() == ZEK::Exception::Reporter::kConsumer;
    if (!isTold) std::fprintf(stderr, "%s\n", error.what());
    return kFailed;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return kFailed;
  }
}
