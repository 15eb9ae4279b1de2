// How far one curve strays from another: the largest distance of evenly spaced samples, at least 2,
// from the target's range. kUnbounded when a sample has no foot there, so that any test fails.
#pragma once

class CDtk2d_Curve;
class CDtk3d_Curve;
class CDtk3d_Surf;

double CDtkTools_MaxCurveDeviation(const CDtk3d_Curve& sampled, const CDtk3d_Curve& target,
                                   int sampleCount);

// The samples are the pcurve's, taken onto the surface.
double CDtkTools_MaxPCurveDeviationSimple(const CDtk2d_Curve& pcurve, const CDtk3d_Curve& target,
                                          const CDtk3d_Surf& surface, int sampleCount);

// The same for two forms of one edge: the ends are held against each other, and each foot is looked
// for from the one before. An open target may run either way, but a ring that runs against the
// pcurve counts as far off. Two more samples lie near the ends.
double CDtkTools_MaxPCurveDeviation(const CDtk2d_Curve& pcurve, const CDtk3d_Surf& surface,
                                    const CDtk3d_Curve& target, int sampleCount);
