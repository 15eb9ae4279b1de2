// The schemas of the Parasolid releases that the system knows, by their numbers.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "xt/graph/XMT_Schema.h"

// The text of a schema. Its name is "sch_", the number and ".sch_txt"; empty when there is none.
//
// For each node type it has a line "CODE NAME; DESCRIPTION; 1 FIELDS VARIABLE ", then one for each
// field, "NAME; TYPE; STORED CLASS COUNT ". A line "*" ends it.
std::optional<std::string> GetBuiltinSchemaText(std::string_view name);
std::vector<std::string> ListBuiltinSchemaNames();  // from the oldest release on

// The schema of a number, or of the last known release before it; null when there is none. Each is
// parsed once and stays; any thread may ask.
const XMT_Schema* FindBuiltinSchema(std::string_view number);
const XMT_Schema* FindBuiltinSchemaUpTo(std::string_view number);
