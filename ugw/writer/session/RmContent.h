// The content of the record manager's block: a record for everything that the part took in.
#pragma once

#include "ugw/file/BlocContent.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

class RmContent : public BlocContent {
 public:
  explicit RmContent(NewPart& part) : m_part(part) {}

  int Build(StandardBloc& block) override;

 private:
  NewPart& m_part;
};

}  // namespace Dtk_Ugw
