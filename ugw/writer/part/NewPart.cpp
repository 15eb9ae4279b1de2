/*
 * Brings a new part to the state in which content can be added: the seed's blocks are read and
 * checked, and their main objects linked for the writers. A later change of name goes through here
 * too, since the extern link tail is made with the file's name.
 */
#include "ugw/writer/part/NewPart.h"

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/feature/CM_part.h"
#include "ugw/om/part/RM_part.h"

namespace Dtk_Ugw {
namespace {

ShaPtr<Tail1> MakeRecordsTail(const File& file) {
  // Dereferenced without a test, so the feature block must be there: OpenFromSeed checks that
  // first.
  const StandardBloc& featureBlock = *file.GetBloc<StandardBloc>(BlocType::kCM);
  return MakeShared<Tail1>(featureBlock, featureBlock.GetFileName(), "RM", "R");
}

}  // namespace

int NewPart::OpenFromSeed(std::span<const std::byte> seed) {
  if (const int status = file.OpenFromSeed(seed)) return status;

  const auto* const recordBlock = file.GetBloc<StandardBloc>(BlocType::kRM);
  const auto* const featureBlock = file.GetBloc<StandardBloc>(BlocType::kCM);
  if (!recordBlock || !featureBlock || !file.GetBloc<StandardBloc>(BlocType::kOCC)) {
    return dtkErrorCorruptedFile;
  }
  records = recordBlock->GetPartObject<UGS::RM_part>();
  features = featureBlock->GetPartObject<UGS::CM_part>();
  colors = records ? records->Find<UGS::COLOR_table>() : nullptr;
  // A missing record object shows up here as well, since it leaves the colors null.
  if (!features || !colors) return dtkErrorCorruptedFile;
  colors->PrepareForSearch();
  recordsTail = MakeRecordsTail(file);
  openedBy = std::this_thread::get_id();
  return dtkNoError;
}

void NewPart::TakeNameOfEntry(const Dtk_string& path) {
  file.Rename(entry.name, path, entry.identity);
  // The old tail was made with the former file name.
  recordsTail = MakeRecordsTail(file);
}

int NewPart::Refuse(int status, std::string reason) {
  refusal = std::move(reason);
  return status;
}

}  // namespace Dtk_Ugw
