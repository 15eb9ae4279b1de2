#include "sources/util/surfaces/Dtk_StandardRevolutionSurface.h"

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"

namespace {

constexpr double kUnsetCoordinate = 1e10;

// What a modelling kernel leaves with the surface: its axis, and two points that may be unset.
void MoveKernelData(Dtk_Info& info, const Dtk_transfo& transform) {
  Dtk_KernelData data(info);
  const auto origin = data.GetField<Dtk_pnt>(kKeptBase);
  if (!origin) return;
  data.SetField(kKeptBase, transform.TransformPoint(*origin));
  if (const auto axis = data.GetField<Dtk_dir>(kKeptAxis))
    data.SetField(kKeptAxis, transform.TransformDir(*axis));
  for (const uint8_t key : {kKeptStart, kKeptEnd}) {
    const auto point = data.GetField<Dtk_pnt>(key);
    if (point && std::abs(point->x) < kUnsetCoordinate)
      data.SetField(key, transform.TransformPoint(*point));
  }
  data.StoreIn(info);
}

}  // namespace

Dtk_StandardRevolutionSurfacePtr Dtk_StandardRevolutionSurface::Create(
    const Dtk_CurvePtr& profile, const Dtk_RevolutionFrame& frame) {
  const std::optional<Dtk_RevolutionFrame> unit = frame.Normalized();
  if (!profile || !unit) return nullptr;
  return new Dtk_StandardRevolutionSurface(profile, *unit);
}

int Dtk_StandardRevolutionSurface::Transform(const Dtk_transfo& transform) {
  const int status = Dtk_TurnedSurface::Transform(transform);
  if (status == dtkNoError && GetInfo()) MoveKernelData(*GetInfo(), transform);
  return status;
}

bool Dtk_StandardRevolutionSurface::IsUClosed() const {
  const Dtk_Curve& profile = *GetRevolvedCurve();
  return profile.IsClosed() && CoversAll(RangeOf(GetDomain(), Along::kU), *profile.GetDomain());
}
