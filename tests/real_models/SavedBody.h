// A body's way into a part, and what a reader finds in the file.
#pragma once

#include <filesystem>
#include <set>
#include <string>
#include <vector>

#include "tests/real_models/Models.h"
#include "tests/xt/BodyRules.h"

struct Way {
  std::string name;
  int format;
  bool inSpaceOnly = false, isMirrored = false, isLoose = false;
  unsigned damage = 0;  // the number of what is done to the body before
};
inline const Way kWays[] = {{"as read", 60},
                            {.name = "in space only", .format = 45, .inSpaceOnly = true},
                            {.name = "mirrored", .format = 60, .isMirrored = true},
                            {.name = "loose", .format = 60, .isLoose = true}};
// Of a model with few digits.
inline const Way kRoundedWay{.name = "rounded", .format = 60};

struct SavedBody {
  int answer = 0;
  double ms = 0, mb = 0;  // how long it took, and the most memory that it needed
  std::vector<BodyReport> reports;
  std::set<size_t> colours;  // numbers of the source faces that the colours found may tell
  std::string log;           // what was reported
  std::string damage;        // what was done to it before
};

// Saves the body as a part of the given path.
SavedBody SaveBody(const RealBody& body, const Way& way, const std::filesystem::path& part);
// Adds what a reader finds in the part, and saves its transmit data beside it.
void ReadBack(const std::filesystem::path& part, const RealBody& body, SavedBody& saved);

// What is wrong with it; empty when it is right.
std::string FaultOf(const RealBody& body, const Way& way, const SavedBody& saved);
// The same for a damaged body, which needn't be the one that was meant. Where it counts as saved,
// it can be read back, and no face is missing.
std::string FaultOfDamaged(const RealBody& body, const SavedBody& saved);
