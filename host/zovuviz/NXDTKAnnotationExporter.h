// Annotation callouts: notes, and labels with a leader.
#pragma once

#include "host/zovuviz/CollectedModel.h"

namespace ZEK {

// Null for an empty callout. So are a callout that is neither and what the part's format can't
// hold, but those are losses.
class NXDTKAnnotationExporter {
 public:
  NXDTKAnnotationExporter(CollectedModel& model, const IAnnotationCallout& callout)
      : model_(model), callout_(callout) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  NXDTKGeometryProxyPtr Lose(const char* reason) const;

  CollectedModel& model_;
  const IAnnotationCallout& callout_;
};

}  // namespace ZEK
