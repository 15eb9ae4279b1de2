// Data are written for release 18. Those that need a later one are laid out anew.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "xt/model/DtkParasolidWriteContext.h"

// The number of the last schema among these files' names that belongs to the version: "31001" for
// 310 and "sch_31001.sch_txt".
std::optional<std::string> FindSchemaKey(int version, std::span<const std::string> schemaNames);

// The data in the version of the context, with the meshes of its builder and a header section. The
// status is one of XMT_ReadStatus.
Dtk_Result<std::vector<std::byte>> UpgradeVersion(const DtkParasolidWriteContext& context,
                                                  std::span<const std::byte> data, bool isText);
