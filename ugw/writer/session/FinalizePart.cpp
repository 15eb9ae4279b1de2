/*
 * Gives three blocks of a part their content, has the file make the records and then empties what
 * the part gathered.
 */
#include "ugw/writer/session/FinalizePart.h"

#include "ugw/file/StandardBloc.h"
#include "ugw/writer/session/CmContent.h"
#include "ugw/writer/session/RmContent.h"
#include "ugw/writer/structure/AssemblyContent.h"

namespace Dtk_Ugw {

int FinalizeForSave(NewPart& part) {
  File& file = part.file;
  file.GetBloc<StandardBloc>(BlocType::kRM)->SetContent(std::make_unique<RmContent>(part));
  file.GetBloc<StandardBloc>(BlocType::kCM)->SetContent(std::make_unique<CmContent>(part));
  file.GetBloc<StandardBloc>(BlocType::kOCC)->SetContent(std::make_unique<AssemblyContent>(part));
  const int status = file.FinalizeForSave();
  // Done on failure too. A part that waits in the save queue no longer holds the model.
  part.accum = FileAccum();
  return status;
}

}  // namespace Dtk_Ugw
