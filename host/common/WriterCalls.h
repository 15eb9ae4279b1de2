// What both back ends say to the writer of part files, beside geometry.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "framework/ExtensionData.h"
#include "host/common/LayerNumbers.h"
#include "host/common/LossReport.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/entities/Dtk_LayerInfosSet.h"

namespace ZEK {

// Tells the failed checks, and throws a FileException.
[[noreturn]] void ThrowCannotWrite(const UTF8String& path);

// Unless the writer comes to its end, what it has open is dropped.
class WriterSession {
 public:
  WriterSession() = default;
  ~WriterSession();
  WriterSession(const WriterSession&) = delete;
  WriterSession& operator=(const WriterSession&) = delete;

  [[nodiscard]] bool Start(const UTF8String& rootPath, int format, bool isMetric);
  [[nodiscard]] bool End();  // else DtkUgw_FailedPart tells which file

 private:
  bool isRunning_ = false;
};

// Modelling tolerances of a part. What isn't set is left to the writer.
struct ModelingTolerances {
  std::optional<double> distance;
  std::optional<double> angle;
};

// The nearest that a part takes; the usual one for 0.
double NXDTKAngleTolerance(double angle);

// Into the part that the writer has open, which has this file name. An empty path is no colours.
void NXDTKWriteSettings(const UTF8String& coloursPath, const ModelingTolerances& tolerances,
                        const UTF8String& fileName, LossReport& losses);

// By layer number, 1 for yes.
struct LayerStates {
  LayerStates() { visible[kWorkLayer] = 1; }
  void Show(int number, bool isVisible);

  Dtk_tab<int32_t> visible = Dtk_tab<int32_t>(kLastLayer + 1);
  Dtk_tab<int32_t> selectable = Dtk_tab<int32_t>(kLastLayer + 1);
};

Dtk_LayerInfosSetPtr NXDTKMakeLayerSet(
    std::span<const LayerCategoryExtensionData::Category> categories);

}  // namespace ZEK
