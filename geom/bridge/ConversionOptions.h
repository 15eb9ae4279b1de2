// The two words of bits that steer a body on its way through the conversion's geometry library and
// back.
#pragma once

#include <cstdint>

using ConversionOptions = uint32_t;
enum ConversionOption : ConversionOptions {
  kRenewPCurves = 0x1,   // by projection, also where a loop has them
  kKeepPCurves = 0x2,    // never do that
  kReorientFaces = 0x4,  // a face whose loops don't tell its side has it found anew
  kExtraHealing = 0x20,
  kSplitAtOuterLoops = 0x40,  // a face with several becomes several
  kRenewCurves = 0x80,
  kThoroughLoopRebuild = 0x100,
  kNestByGeometry = 0x400,  // voids are told by where they lie, not by their source shells
  kMergeByLayer = 0x800,    // the open shells of a body become one solid
  kKeepOpenFaces = 0x1000,  // in kUVCurveMode; else faces whose loops stay open don't come back
  kRepairingLoops = 0x2000,
  kKeepNonManifoldEdges = 0x4000,
  kSewSheets = 0x10000,
  kKeepPeriodicFaces = 0x20000,    // else faces that go once round are cut, and closed edges
  kTrustPCurves = 0x40000,         // kKeepPCurves, and they are checked against curves in space
  kRespaceKnots = 0x80000,         // by the poles' spacing; only together with kUVCurveMode
  kCutAtCorners = 0x100000,        // edges of one loop
  kSnapVertices = 0x200000,        // to the curves of their edges
  kAngleInU = 0x400000,            // of the surfaces of revolution that are handed back
  kRepairMode = 0x800000,          // of loops on spheres, cones and angular parameters
  kNarrowSurfaces = 0x1000000,     // to their faces, on the way back
  kForTransmitData = 0x2000000,    // faces and edges are cut until such data can hold them
  kUVCurveMode = 0x4000000,        // loops may lack curves in space or in (u, v)
  kSplitNurbsFaces = 0x8000000,    // at their kinks
  kKeepLoopGeometry = 0x10000000,  // loops keep both kinds of curves as they come
  kSplitByLayer = 0x20000000,      // a solid for each layer, if there are several
  kOrientLoopsByArea = 0x40000000,
  kKeepPolylines = 0x80000000,  // in (u, v)
};

// The configuration's HEALING.
using HealingOptions = uint32_t;
enum HealingOption : HealingOptions {
  kHealFaceLoops = 0x1,
  kHealByThoroughRebuild = 0x2,  // asks for kThoroughLoopRebuild
  kHealSliverFaces = 0x4,
  kHealLoopCrossings = 0x8,
  kHealInValueMode = 0x10,  // no repair: the transmit writer takes it out
  kHealTolerantEdges = 0x20,
  kHealOuterLoops = 0x40,  // asks for kSplitAtOuterLoops
  kHealEdgeCurves = 0x1000,
  kHealOffsetFaces = 0x2000,
  kHealExtra = 0x4000,        // asks for kExtraHealing
  kHealByNewCurves = 0x8000,  // asks for kRenewCurves
};
