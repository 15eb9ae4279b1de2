// Messages for whoever runs the conversion. They go into the session's log and its log file;
// without a session they go nowhere.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

// `origin` names the operation or function that reports. The channel says where a message is shown
// beside the log: 0 with the ordinary output, 1 with the errors, others nowhere.
void dtk_ReportMessage(const Dtk_string& message, const Dtk_string& origin);  // an error
void dtk_ReportWarning(const Dtk_string& message, const Dtk_string& origin, int channel = 0);
void dtk_ReportInfo(const Dtk_string& message, const Dtk_string& origin, int channel = 0);
