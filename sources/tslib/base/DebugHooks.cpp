/*
 * Passes points and polylines to a receiver set at run time, together with the current colour, and
 * drops them while there is none. Drawing calls funnel into IwDebugShowPolyline, the one place
 * that looks at the receiver. Receiver, colour and group depth are file-wide state that all
 * callers share.
 */
#include "sources/tslib/base/DebugHooks.h"

#include <array>

namespace {

constexpr std::uint32_t kDeepestGroup = 10000;  // beyond it, groups were closed that never opened
constexpr std::array<IwVector3d, 6> kColours{
    {{1, 0, 1}, {0, 0, 1}, {0, 1, 1}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}};

struct Display {
  IwDebugReceiver receiver = nullptr;
  IwVector3d colour;
  size_t coloursUsed = 0;
  std::uint32_t depth = 0;
  std::int32_t mode = 0;
} display;

}  // namespace

void IwSetDebugReceiver(IwDebugReceiver receiver) { display.receiver = receiver; }
void IwDebugSetPoint(const IwVector3d& colour) { display.colour = colour; }
IwVector3d IwDebugGetPoint() { return display.colour; }
// The count goes up before it picks, so the first call gives kColours[1], {0, 0, 1}, and the sixth
// wraps round to kColours[0].
void IwDebugNextColour() { IwDebugSetPoint(kColours[++display.coloursUsed % kColours.size()]); }
void IwDebugSetMode(std::int32_t mode) { display.mode = mode; }

std::uint32_t IwDebugTick() {
  if (display.depth > kDeepestGroup) return std::exchange(display.depth, 0);
  // An open group goes on counting after the receiver is taken away, so that later ends still
  // match their ticks.
  if (display.depth > 0 || display.receiver) ++display.depth;
  return display.depth;
}

void IwDebugEndGroup() {
  if (display.depth > 0) --display.depth;
}

void IwDebugShowPolyline(std::span<const IwVector3d> points) {
  if (display.receiver) display.receiver(points, display.colour);
}

void IwDebugShowValue(const IwVector3d& point) { IwDebugShowPolyline({&point, 1}); }

void IwDebugShowRange(const IwVector3d& start, const IwVector3d& end) {
  IwDebugShowPolyline(std::array{start, end});
}

void IwDebugShowPoints(std::span<const IwVector3d> points) {
  for (const IwVector3d& point : points) IwDebugShowValue(point);
}

void IwDebugDrawVector(const IwVector3d& vector, const std::optional<IwVector3d>& start) {
  IwDebugTick();
  if (start) {
    IwDebugShowRange(*start, *start + vector);
  } else {
    IwDebugShowValue(vector);
  }
  IwDebugEndGroup();
}
