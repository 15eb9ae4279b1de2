// Bezier segments cut at their middle, and the state that all curves share.
#pragma once

#include <array>

#include "include/tslib/gw_curve.h"

// The poles of both halves; the middle one belongs to both.
std::array<gw_hpoint, 7> IwHalveCubicSegment(const std::array<gw_hpoint, 4>& poles);
std::array<gw_hpoint, 5> IwHalveQuadraticSegment(const std::array<gw_hpoint, 3>& poles);

// How often B-spline curves were evaluated.
void IwCountEvaluation();
std::uint32_t IwGetEvaluationCount();

void* IwGetGlobalPointer();
void IwSetGlobalPointer(void* pointer);
