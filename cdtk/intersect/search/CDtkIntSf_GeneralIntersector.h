// The intersection of any two surfaces: through a point, along a curve, or all that their sample
// grids show. The surfaces aren't changed.
//
// The search's pieces end at seams, borders and crossings, and their number depends on the grids.
// Next to a crossing they may overlap or stop short. It may miss a loop that slips between the grid
// lines, a contact along a curve, and a branch along a border.
#pragma once

#include <vector>

#include "cdtk/intersect/search/SearchPair.h"

class CDtkIntSf_GeneralIntersector {
 public:
  using Setting = cdtk::search::Setting;
  using Results = std::vector<CDtkIntSf_Result>;

  explicit CDtkIntSf_GeneralIntersector(const Setting& setting) : m_setting(setting) {}

  // The branches through the common point that is next to this one. They don't end at the borders
  // of a NURBS surface without seams, which goes on straight beyond them.
  Results TraceFromPoint(const Dtk_pnt& reference) const;

  // The branch near a curve that has these pcurves. Nothing when it lies on both surfaces already.
  Results TraceAlongCurve(const std::array<const CDtk2d_Curve*, 2>& pcurves,
                          const CDtk3d_Curve& curve) const;

  struct Found {
    Results results;
    size_t flaws = 0;  // as FlawCount finds them
  };
  // One search, on grids with so many times the surfaces' own intervals.
  Found March(int fineness) const;
  // Up to three, each twice as fine, until one has no flaws: the first of the best.
  Results Search() const;

 private:
  Setting m_setting;
};
