// Settings from a text file.
#pragma once

#include "sources/util/BaseTypes/session/Dtk_Configuration.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"

// A file has sections, "[XMT CONF]", of lines "KEY=value" without blanks around the sign. A value
// with blanks stands in double quotes. "#" starts a comment, ";" a line of comment. Of two sections
// of one name the first counts. Settings that the file doesn't name, or names with a value that
// isn't of their type, stay as they are. 0 or dtkErrorOpenConfigFile.
int ApplyConfigurationFile(const Dtk_string& path, Dtk_Configuration& configuration);

// ACTIVATE_EXCEPTION in the file; 0 without it.
int Dtk_ConfigFileActivatesExceptions(const Dtk_string& path);

// "RGB,255,0,0" is red; everything else the undefined colour.
Dtk_RGB dtk_ParseRGB(const Dtk_string& text);
