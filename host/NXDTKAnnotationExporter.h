// Annotation callouts: notes, and labels with a leader.
#pragma once

#include "host/CollectedModel.h"

namespace ZEK {

// Null for a callout that is neither.
class NXDTKAnnotationExporter {
 public:
  NXDTKAnnotationExporter(CollectedModel& model, const IAnnotationCallout& callout)
      : model_(model), callout_(callout) {}

  NXDTKGeometryProxyPtr Export() const;

 private:
  CollectedModel& model_;
  const IAnnotationCallout& callout_;
};

}  // namespace ZEK
