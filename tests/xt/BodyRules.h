// Judges transmit data as a receiver would, knowing nothing of the model or the writer: whether
// each body holds together by the rules that NX's own files keep, and how large it is.
#pragma once

#include <cstddef>
#include <iosfwd>
#include <span>
#include <string>
#include <vector>

class XMT_Lowlevel_Accessors;

struct BodyCounts {
  size_t faces = 0, loops = 0, edges = 0, vertices = 0;

  bool operator==(const BodyCounts&) const = default;
};
std::ostream& operator<<(std::ostream& stream, const BodyCounts& counts);

struct BodyReport {
  enum Type { kSolid = 1, kWire = 2, kSheet = 3, kGeneral = 6 };

  std::vector<std::string> faults;  // none for a sound body
  bool holdsTogether = false;       // by its references; the faults, if any, are of geometry
  int node = 0;
  int type = 0;
  BodyCounts counts;
  size_t regions = 0;
  // In millimetres. They are measured only where the links between the nodes are sound.
  double volume = 0, area = 0;
  double length = 0;  // of all edges
};

// How far geometry without a tolerance of its own may be from where it belongs, in millimetres.
inline constexpr double kLinearResolution = 1e-5;

// One report for each body, in the order of the nodes. Data that can't be read give one report
// with that fault.
std::vector<BodyReport> CheckBodies(std::span<const std::byte> data,
                                    double resolution = kLinearResolution);
std::vector<BodyReport> CheckBodies(const XMT_Lowlevel_Accessors& graph,
                                    double resolution = kLinearResolution);
