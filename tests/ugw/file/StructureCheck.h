// Holds a part file against the layout of containers, header, blocks and streams, without any code
// of the system. Every test that writes a part file runs this on it:
//   EXPECT_THAT(StructureFindings(file), testing::IsEmpty());
#pragma once

#include <string>
#include <vector>

#include "tests/ugw/file/ByteCursor.h"

// What is wrong with the file, place by place. It looks at everything around the records, at the
// links from block to block, and at the tags in the JT stream; not into the records.
std::vector<std::string> StructureFindings(ByteSpan file);
