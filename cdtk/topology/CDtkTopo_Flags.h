// The marks in a shape's flags word, for each kind of shape. The values stand in dump files. A bit
// that is used in several ways has a name for each; kSelected and kVisited belong to the pass that
// is running.
#pragma once

#include <cstdint>

struct VertexFlag {
  enum : uint32_t {
    kPassMark = 0x20,  // goes when the rings of edges are rebuilt
    kKeepUnused = 0x1000,
    kAtBranchingEdge = 0x10000,
    kLoose = 0x40000,
    kSelected = 0x1000000,
    kAwaitsCurve = 0x2000000,  // moves onto the end of its edge's curve once there is one
    kDetachedCopy = 0x40000000,
  };
};

struct EdgeFlag {
  enum : uint32_t {
    kMade = 0x1,       // by a builder or a repair
    kBehindCut = 0x2,  // of two halves, the one against the direction that the cut was given
    kPlaced = 0x4,     // kBehindCut is decided
    kJoinMark = 0x4,
    kUsedByOneLoop = 0x8,  // in the model that it was converted from
    kSplitApart = 0x10,    // from an edge of more than two coedges
    kFree = 0x10,          // together with kConvex
    kSmooth = 0x20,        // also seams, and edges without a curve
    kConvex = 0x40,
    kCurvatureClass1 = 0x100,
    kCurvatureClass2 = 0x200,
    kCurvatureClass3 = 0x400,
    kProtected = 0x2000,   // stays when nothing uses it, and keeps its tolerances
    kBranching = 0x10000,  // one of several for an edge that three or more loops use
    kLoose = 0x40000,      // an end may be extended; such edges come first when coedges are chained
    kCutBySection = 0x800000,
    kSelected = 0x1000000,
    kVisited = 0x2000000,
    kAwaitsCurve = 0x2000000,  // while its loops are converted
    kCurveToRelease = 0x4000000,
    kDetachedCopy = 0x40000000,
  };
};

struct CoEdgeFlag {
  enum : uint32_t {
    kReversed = 0x1,  // runs against its edge and its pcurve
    kActive = 0x2,    // from the start; sections and chains prefer such coedges
    kJoinMark = 0x4,
    kInLoop = 0x10,  // only these count for areas, and for what lies inside a face
    kLoose = 0x40000,
    kPiece = 0x100000,  // of a coedge of the model that was cut when it was converted
  };
};

struct WireFlag {
  enum : uint32_t {
    kReversed = 0x1,  // the loop runs against the order of storage
    kCutMark = 0x4,
    kInLoops = 0x10,
    kAcrossUSeam = 0x20,  // closes only there
    kAcrossVSeam = 0x40,
    kOpen = 0x80,
    kEndsApart = 0x100,  // open between two different vertices
    kBetweenPolesPeriodicV = 0x200,
    kBetweenPolesPeriodicU = 0x400,
    kCrossing = 0x800,  // itself or another wire
    kDegenerate = 0x1000,
    kSplitMark1 = 0x20000000,
    kSplitMark2 = 0x40000000,

    kNotClosedInUV =
        kAcrossUSeam | kAcrossVSeam | kOpen | kBetweenPolesPeriodicV | kBetweenPolesPeriodicU,
  };
};

struct FaceFlag {
  enum : uint32_t {
    kSameSense = 0x1,  // the face's normal is the surface's
    kUnsplit = 0x4,    // the split by outer loops clears it
    kPlaced = 0x10,
    kInClosedShell = 0x10,
    kNoPoleRepair = 0x20,
    kSplitRequested = 0x20,
    kHasNaturalBoundary = 0x20,
    kSeveralOuterLoops = 0x40,
    kInvalidLoops = 0x80,
    kBrokenLoop = 0x100,  // a gap of more than 0.1 in space
    kCrossingLoops = 0x800,
    kPreferred = 0x1000,  // by CDtkTopo_Edge::GetAdjacentFace; it keeps its tiny edges
    kNotToBeSewn = 0x2000,
    kInvalidTrim = 0x4000,
    kModified = 0x800000,  // its wires or their coedges have changed
    kSelected = 0x1000000,
    kToRework = 0x1000000,
    kVisited = 0x2000000,
    kSenseDoubtful = 0x2000000,
    kWireEmptied = 0x4000000,
    kNoWireYet = 0x8000000,
    kLoopSenseNotGiven = 0x40000000,
    kSenseSettled = 0x80000000,  // work on the loops doesn't turn the face
    kSenseByArea = 0x80000000,
  };
};

struct ShellFlag {
  enum : uint32_t { kMade = 0x1, kOpen = 0x80, kSelected = 0x1000000 };
};

struct SolidFlag {
  enum : uint32_t {
    kMade = 0x1,
    kNoClosedShell = 0x80,
    kSplitRequested = 0x2000000,
    kEmptied = 0x8000000,  // sewing has left nothing of it
  };
};
