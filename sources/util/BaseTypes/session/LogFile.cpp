#include "sources/util/BaseTypes/session/LogFile.h"

#include "sources/util/BaseTypes/session/Dtk_API.h"

int LogFile::Open(const Dtk_string& name) {
  Close();
  m_stream = name == "stdout" ? stdout : name == "stderr" ? stderr : name.FOpen("w");
  m_name = name;
  const int status = Print("<DtkApiVersion>" + Dtk_API::GetVersionText() + "<\\DtkApiVersion>");
  if (status != dtkNoError) Close();
  return status;
}

int LogFile::Print(const Dtk_string& line) {
  if (line.IsNull()) return dtkNoError;
  if (!m_stream) return dtkErrorOpenFiles;
  const bool isWritten =
      std::fputs((line.ToUtf8() + "\n").c_str(), m_stream) >= 0 && std::fflush(m_stream) == 0;
  return isWritten ? dtkNoError : dtkErrorOpenFiles;
}

void LogFile::Close() {
  if (m_stream && m_stream != stdout && m_stream != stderr) std::fclose(m_stream);
  m_stream = nullptr;
  m_name.Reset();
}
