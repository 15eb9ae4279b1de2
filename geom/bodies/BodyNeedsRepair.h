// Whether a body of the model can do without the repair.
#pragma once

#include "sources/util/topology/Dtk_Body.h"

struct RepairChecks {
  bool uvCurves = false;    // a coedge lacks its curve in (u, v)
  bool edgeCurves = false;  // an edge lacks its curve, though it stands for something
  // A face covers more than 95 % of a closed direction of its surface, or, where one of the other
  // checks is on, a coedge lacks its curve in (u, v).
  bool span = false;
};

// Each is true when one of the checks finds something. Null needs no repair.
bool Dtk_BodyNeedsRepair(const Dtk_BodyPtr& body, const RepairChecks& checks);
bool Dtk_ShellNeedsRepair(const Dtk_ShellPtr& shell, const RepairChecks& checks);
bool Dtk_FaceNeedsRepair(const Dtk_FacePtr& face, const RepairChecks& checks);
