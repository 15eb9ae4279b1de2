#include "ugw/writer/structure/ReferenceSet.h"

#include <algorithm>

#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/part/ReferenceSets.h"
#include "ugw/writer/part/NameLists.h"
#include "ugw/writer/part/OrientationMatrices.h"

namespace Dtk_Ugw {
namespace {

// Takes the digits off the front of the text. A number that no text can match stays one.
size_t TakeCount(std::u16string_view& text) {
  constexpr size_t kTooLong = size_t{1} << 40;
  size_t count = 0;
  for (; !text.empty() && text[0] >= u'0' && text[0] <= u'9'; text.remove_prefix(1)) {
    count = std::min(10 * count + static_cast<size_t>(text[0] - u'0'), kTooLong);
  }
  return count;
}

std::vector<Dtk_string> NamesInCountedFields(const Dtk_string& text) {
  std::vector<Dtk_string> names;
  for (std::u16string_view rest = text.Units(); !rest.empty();) {
    const size_t count = TakeCount(rest);
    if (count > rest.size() || rest.empty()) break;  // the last count may include the end mark
    const std::u16string_view token = rest.substr(1, count);
    rest.remove_prefix(1 + token.size());
    const size_t underscore = token.find(u'_');
    if (underscore != token.npos) names.emplace_back(token.substr(underscore + 1));
  }
  return names;
}

void WriteBaseReferenceSets(NewPart& part) {
  if (part.accum.referenceSets.empty()) return;
  const auto identity = OrientationMatrices(*part.records).FindOrCreateMatrix(Dtk_transfo());
  for (const auto& [name, members] : part.accum.referenceSets) {
    const auto set = MakeShared<UGS::ES_base_reference_set>(!members.empty());
    set->SetRecordFlags(0, 3, 0);
    UGS::FillReferenceSet(set, name.ToUtf8(), identity, members);
    part.records->AddToPartTab(UGS::PartList::kReferenceSets, set);
  }
}

void WriteAssyReferenceSets(NewPart& part) {
  for (const auto& [name, members] : part.accum.referenceSets) {
    const auto set = MakeShared<UGS::Assy::ReferenceSet>(!members.empty());
    set->GetOptPointerValue().SetName(name.ToUtf8());
    UGS::Assy::AddMembers(set->solidBodies, members);
    part.records->AddToPartTab(UGS::PartList::kReferenceSets, set);
  }
}

}  // namespace

void AddToReferenceSet(NewPart& part, const Dtk_string& name, ShaPtr<UGS::RM_entity> record) {
  auto& members = part.accum.referenceSets[name];
  if (record) members.push_back(std::move(record));
}

void AddToReferenceSets(NewPart& part, const Dtk_InfoPtr& info, ShaPtr<UGS::RM_entity> record) {
  for (const Dtk_string& name : NamesInCountedFields(GetTextAttribute(info, "#DtkReferenceSet"))) {
    AddToReferenceSet(part, name, record);
  }
  for (const Dtk_string& name : GetNameList(info, "NXREFERENCESET")) {
    AddToReferenceSet(part, name, record);
  }
}

void WriteReferenceSets(NewPart& part) {
  if (part.format() == 45) {
    WriteBaseReferenceSets(part);
  } else {
    WriteAssyReferenceSets(part);
  }
}

}  // namespace Dtk_Ugw
