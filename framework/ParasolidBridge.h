// The framework's way to Parasolid. There is no kernel behind it: bodies bring their transmit data,
// and the bridge hands them out through a kernel's functions.
#pragma once

#include <cstddef>
#include <optional>
#include <unordered_map>
#include <vector>

#include "framework/Components.h"
#include "framework/Export.h"
#include "framework/Geometry.h"
#include "framework/ServiceSettings.h"

namespace ZEK {

class EventManager;

// One session for the process. Bodies are exported and transmitted while it runs, on one thread.
class ZEK_API ParasolidBridgeSession {
 public:
  static bool Start();  // false while a session runs: somebody else's, or one that nobody stopped
  static void Stop();   // for whoever started it; the tags of all bodies end here
};

namespace ParasolidBridgeUtility {
// Asks for bodies in the form that ParasolidBridgeBodyExporter takes.
ZEK_API void SetSettingsForBodyExports(ModelingServiceSettings& settings,
                                       bool approximateASMBodyToSourceTolerance);
}  // namespace ParasolidBridgeUtility

class ZEK_API ParasolidBridgeRenderStyleCache {
 public:
  void ConvertAndCache(const IRenderStyle& style);
  std::optional<RGBColor> Find(const UTF8String& styleId) const;

 private:
  std::unordered_map<std::string, RGBColor> colours_;
};

enum class ParasolidBridgeGeometryRepairTypeEnum { kDefault = 0 };
enum class ParasolidBridgeGeometryRepairLevelEnum { kNone = 0, kDefault = 1 };

// Turns a body of the model into Parasolid bodies. Repair and colours are up to a kernel: transmit
// data that a model brings leave as they are.
class ZEK_API ParasolidBridgeBodyExporter {
 public:
  ParasolidBridgeBodyExporter(const IBrep& body, const ParasolidBridgeRenderStyleCache&,
                              ParasolidBridgeGeometryRepairTypeEnum,
                              ParasolidBridgeGeometryRepairLevelEnum, const EventManager*)
      : body_(body) {}

  // Whether a kernel marks the body with its colour, and its faces in its place.
  void SetWantBodyColor(bool want) { wantsBodyColor_ = want; }
  void SetWantDowngradeBodyColorToFace(bool want) { wantsColorOnFaces_ = want; }
  bool WantBodyColor() const { return wantsBodyColor_; }
  bool WantDowngradeBodyColorToFace() const { return wantsColorOnFaces_; }

  // The tags of the Parasolid bodies; none when the body can't be exported.
  std::vector<int> ExportBody() const;

 private:
  const IBrep& body_;
  bool wantsBodyColor_ = true, wantsColorOnFaces_ = true;
};

// One piece of transmit data, with the next one behind it.
struct PS_MEMORY_block_s {
  PS_MEMORY_block_s* next = nullptr;
  size_t n_bytes = 0;
  const std::byte* bytes = nullptr;
};

namespace ParasolidBridgePSComponent {
inline constexpr int kTransmitFormat = 18221;

// Writes one body into a chain of records of at most 64 KiB, headed by the given one, which must be
// empty. The data are the newest whose version is not above `version`, given as ten times the
// schema's (180, 330). Answers 0, or another number and no records.
ZEK_API int PS_PART_transmit_b(int count, const int* bodies, int format, int version,
                               PS_MEMORY_block_s* block);

// Frees the bytes and all records behind the given one, which is empty afterwards.
ZEK_API void PS_MEMORY_block_f(PS_MEMORY_block_s* block);
}  // namespace ParasolidBridgePSComponent

}  // namespace ZEK
