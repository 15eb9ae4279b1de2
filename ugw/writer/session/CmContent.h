// The content of the modelling block: a feature for each body, curve, point and datum.
#pragma once

#include "ugw/file/BlocContent.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

class CmContent : public BlocContent {
 public:
  explicit CmContent(NewPart& part) : m_part(part) {}

  int Build(StandardBloc& block) override;
  void Complete(StandardBloc& block) override;  // chains the references to faces, edges and bodies

 private:
  NewPart& m_part;
};

}  // namespace Dtk_Ugw
