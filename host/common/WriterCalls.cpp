/*
 * Wraps the writer's plain calls so that their failures can't go unnoticed: as an exception, as a
 * bool that must be looked at, or as an entry in the loss report. A WriterSession brackets the
 * work from Start to End, and the settings go into the part that is open in between. The layer
 * helpers turn layer numbers into the tables and filters that the writer takes.
 */
#include "host/common/WriterCalls.h"

#include <algorithm>

#include "framework/Exceptions.h"
#include "sources/util/BaseTypes/text/NumberText.h"
#include "sources/util/entities/Dtk_MetaData.h"
#include "ugw/writer/WriterInterface.h"

namespace ZEK {

void ThrowCannotWrite(const UTF8String& path) {
  FileException exception;
  exception.SetErrorCode(FileException::ErrorCode::kCannotWrite);
  exception.SetReporter(Exception::Reporter::kConsumer);
  exception.SetFileName(path);
  AssertOption::ReportFailure(exception.what());
  throw exception;
}

WriterSession::~WriterSession() {
  // Still true only when End was never reached, as after an early return or an exception.
  if (isRunning_) DtkUgw_AbandonWriter();
}

bool WriterSession::Start(const UTF8String& rootPath, int format, bool isMetric) {
  constexpr int kThreaded = 1;
  isRunning_ = true;  // also when the start fails
  return DtkUgw_StartWriter(rootPath.Value(), format, isMetric, kThreaded) == dtkNoError;
}

bool WriterSession::End() {
  // Cleared before the call, so that the destructor doesn't abandon a session that End has already
  // closed, even if closing it failed.
  isRunning_ = false;
  return DtkUgw_EndWriter() == dtkNoError;
}

double NXDTKAngleTolerance(double angle) {
  constexpr double kUsualAngle = 0.05, kLeastAngle = 0.0001, kGreatestAngle = 0.5;
  // 0 is picked out before the clamp, which would make it the least angle. So 0 gives 0.05,
  // 0.00001 gives 0.0001 and 2 gives 0.5.
  return angle == 0 ? kUsualAngle : std::clamp(angle, kLeastAngle, kGreatestAngle);
}

void NXDTKWriteSettings(const UTF8String& coloursPath, const ModelingTolerances& tolerances,
                        const UTF8String& fileName, LossReport& losses) {
  if (!coloursPath.IsEmpty()) {
    losses.CheckWritten(DtkUgw_SetColorDefinitionFile(coloursPath.Value()), coloursPath, fileName);
  }
  for (const auto& [title, value] : {std::pair("Distance Tolerance", tolerances.distance),
                                     std::pair("Angle Tolerance", tolerances.angle)}) {
    // Asks whether there is a value, not whether it is zero: a tolerance set to 0 is still
    // written.
    if (!value) continue;
    const Dtk_MetaDataPtr entry = Dtk_MetaData::CreateMetaData(
        MetaDataTypeEnum::TypeProperty, title, dtk_RealText(*value), "STRING");
    entry->SetCategory("Modeling Preferences");
    losses.CheckWritten(DtkUgw_SetModelingPreferences(entry), title, fileName);
  }
}

void LayerStates::Show(int number, bool isVisible) {
  // The number is used as an index unchecked, so it must lie between 0 and kLastLayer.
  const auto layer = static_cast<size_t>(number);
  selectable[layer] = isVisible;
  // Hiding the work layer takes away only its selectability; it stays visible.
  visible[layer] = isVisible || number == kWorkLayer;
}

Dtk_LayerInfosSetPtr NXDTKMakeLayerSet(
    std::span<const LayerCategoryExtensionData::Category> categories) {
  // One more than the last number, because the numbers themselves are the indices.
  const Dtk_LayerInfosSetPtr layers = Dtk_LayerInfosSet::Create(kLastLayer + 1);
  for (const auto& category : categories) {
    const Dtk_LayerFilterInfosPtr filter =
        layers->AddLayerFilter(category.name.Value(), category.description.Value(), false, false);
    for (int number : category.layerNumbers) filter->SelectLayer(number);
  }
  return layers;
}

}  // namespace ZEK
