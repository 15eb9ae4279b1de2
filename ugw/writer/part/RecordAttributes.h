// Carries the attribute set of a model entity over to its record in the part.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/Handles.h"
#include "ugw/serial/ShaPtr.h"

namespace Dtk_Ugw {

namespace UGS {
struct ATTRBT;
struct COLOR_table;
struct RM_displayable_entity;
struct RM_entity;
struct RM_part;
namespace Facet::JT {
struct Body;
}
}  // namespace UGS

// An entity may have no attribute set: `info` is null, and the record stays as it is.

// Layer, colour, visibility, line font and width. The layer stays unless the entity has one from 1
// to 257; the colour stays when the entity has none, and without a colour table.
void SetDisplayFromInfo(UGS::RM_displayable_entity& record, const Dtk_InfoPtr& info,
                        UGS::COLOR_table* colors);

// The name is the text under the key; without a key, that of the entity. An empty one is no name.
void SetNameFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, const Dtk_string& key = "");

// Title and value of user attributes, as format 45 holds them.
ShaPtr<UGS::ATTRBT> MakeAttributeRecord(const Dtk_MetaData& attribute);
std::vector<ShaPtr<UGS::ATTRBT>> MakeAttributeRecords(const Dtk_tab<Dtk_MetaDataPtr>& attributes);

// Adds them, as texts. Format 45 has no categories.
void SetUserAttributes(UGS::RM_entity& record, const Dtk_tab<Dtk_MetaDataPtr>& attributes,
                       int format);
// 0, or -1 without an attribute set.
int SetUserAttributesFromInfo(UGS::RM_entity& record, const Dtk_InfoPtr& info, int format);

// In percent, from the alpha of the colour; nothing when that isn't known.
std::optional<uint8_t> GetTranslucency(const Dtk_InfoPtr& info);

// The record of a mesh that comes as JT data, listed in the part.
ShaPtr<UGS::Facet::JT::Body> CreateJtBody(UGS::RM_part& part, const Dtk_InfoPtr& info);

}  // namespace Dtk_Ugw
