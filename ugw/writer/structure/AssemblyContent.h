// The content of the assembly block: the components of the part.
#pragma once

#include "ugw/file/BlocContent.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Adds nothing to a part without components. Those of the components are closed by then: the
// registry knows all that there are, at all depths.
class AssemblyContent : public BlocContent {
 public:
  explicit AssemblyContent(NewPart& part) : m_part(part) {}

  int Build(StandardBloc& block) override;

 private:
  NewPart& m_part;
};

}  // namespace Dtk_Ugw
