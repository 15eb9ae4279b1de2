// Messages for whoever runs the conversion. They go into the session's log and its log file;
// without a session they go nowhere.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"

// `origin` names the operation or function that reports. Messages on channel 0, the ordinary
// output, and on channel 1, that of errors, are printed to the log file too; others are only kept.
// Information belongs to the component that is being read only on channel 0.
void dtk_ReportMessage(const Dtk_string& message, const Dtk_string& origin);  // an error
void dtk_ReportWarning(const Dtk_string& message, const Dtk_string& origin, int channel = 0);
void dtk_ReportInfo(const Dtk_string& message, const Dtk_string& origin, int channel = 0);

void dtk_TraceMessage(const Dtk_string& message);  // to the log file alone
