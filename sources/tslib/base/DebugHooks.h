// Debug drawing. The display is on while a receiver is set; no part of the system sets one.
#pragma once

#include <optional>
#include <span>

#include "include/tslib/IwVector3d.h"

// One point is a marker, more are a polyline. The colour is red, green and blue.
using IwDebugReceiver = void (*)(std::span<const IwVector3d> points, const IwVector3d& colour);
void IwSetDebugReceiver(IwDebugReceiver receiver);

void IwDebugSetPoint(const IwVector3d& colour);
IwVector3d IwDebugGetPoint();
void IwDebugNextColour();
inline double IwDebugGetScale() { return 1; }
void IwDebugSetMode(std::int32_t mode);

// Open and close a group of drawings. The first answers the depth, which is 0 without a display.
std::uint32_t IwDebugTick();
void IwDebugEndGroup();

void IwDebugShowValue(const IwVector3d& point);
void IwDebugShowRange(const IwVector3d& start, const IwVector3d& end);
void IwDebugShowPolyline(std::span<const IwVector3d> points);
void IwDebugShowPoints(std::span<const IwVector3d> points);
// A group of its own: the vector as a point, or as a segment from the start.
void IwDebugDrawVector(const IwVector3d& vector,
                       const std::optional<IwVector3d>& start = std::nullopt);

// Where a display that buffers or keeps colours would hook in. The receiver needs none of them.
inline void IwDebugFlush() {}
inline void IwDebugClose() {}
inline std::int32_t IwDebugBeginCurveGroup() { return 0; }
inline void IwDebugEndCurveGroup(std::int32_t) {}
inline void IwDebugKeepColour(const IwVector3d&) {}
inline void IwDebugRestoreColour() {}
