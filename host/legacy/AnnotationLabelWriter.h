// Annotation callouts, through the toolkit: a note for each text, or one label with its leaders.
#pragma once

#include "framework/Geometry.h"
#include "host/legacy/ObjectAttributes.h"

namespace ZEK {

// The callout's plane is the part's work coordinate system meanwhile. Its objects are black.
void WriteCallout(const IAnnotationCallout& callout, EntityObjects& objects);

}  // namespace ZEK
