// A body of several shells becomes several bodies.
#pragma once

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/Handles.h"

// A new body for each shell with faces; a void stays with the outer shell of its volume. Nothing
// for a body of one volume whose shells are all closed. Open shells that are kept together, and are
// all that the only volume has, become one shell.
//
// The pieces share surfaces and the attribute sets of faces and edges with the body. They have none
// of its wires.
Dtk_tab<Dtk_BodyPtr> SeparateBodyByShells(const Dtk_BodyPtr& body, bool keepsOpenShellsTogether);
