// What the log tells about files, beside the members of Dtk_Log: names of units, and the listing
// file.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

// "Millimeters" for 1, "Inches" for 25.4; a length without a name as a number.
Dtk_string dtk_UnitName(double millimetres);

// The file that a reader is converting; null from the end of a session on.
Dtk_string& dtk_InputFilePath();

// The listing file is written when the setting WRITE_LST_FILE asks for it, details when it is 2.
// Opening and closing answer 0 or why there is no whole file.
int dtk_OpenLstFile(const Dtk_string& path);
void dtk_WriteLstLine(const Dtk_string& line, bool isDetail);
int dtk_CloseLstFile();
