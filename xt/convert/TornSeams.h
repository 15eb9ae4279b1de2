// A surface that closes only nearly, or with a corner, is an open one in transmit data. Of a face
// that goes round it a receiver sees what lies beside the seam, or nothing.
#pragma once

#include <array>

#include "sources/util/surfaces/Dtk_Surface.h"
#include "sources/util/topology/Dtk_Face.h"
#include "xt/model/DtkXtNode.h"

struct XtSeam {
  bool IsTorn() const { return meets && !isSmooth; }

  bool isSmooth = true;  // or there is none that a face could cross
  bool meets = false;    // within kStitchingDistance
};
XtSeam SeamOf(const Dtk_NurbsCurve& curve);
std::array<XtSeam, 2> SeamsOf(const Dtk_NurbsSurface& surface);  // in the order u, v

// Whether the face crosses one that isn't smooth. The node is that of its surface, under the
// offsets.
bool CrossesTornSeam(const Dtk_Face& face, const Dtk_SurfacePtr& surface, const DtkXtNode& written);

// Whether the record of this curve or surface, or of what it is built on, would say that it closes
// and isn't periodic. No receiver takes that.
bool ClosesWithCorner(const DtkXtNode& geometry);
