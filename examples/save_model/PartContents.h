// What a part file on the disk holds. A host has no need for this: it shows that the files can be
// read, and that they hold what the model had.
#pragma once

#include <string>

// Such as "1 solid, 7 faces". Says so when something in the file can't be read.
std::string DescribePart(const std::string& path);
