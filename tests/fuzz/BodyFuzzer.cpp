// Reads any bytes as a body of the model and saves it. What is answered as saved must be readable.
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "tests/fuzz/BodyStream.h"
#include "xt/graph/XMT_Resaver.h"
#include "xt/writer/DtkParasolidWriter.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const int started = Dtk_API::StartAPI("/tmp");
  if (started != dtkNoError) std::abort();
  const Dtk_BodyPtr body = BodyStream::Read({data, size});

  DtkParasolidWriter writer;
  std::vector<std::byte> transmit;
  if (writer.OpenBuffer(transmit) != dtkNoError) std::abort();
  const int written = writer.WriteBody(body);
  if (writer.EndWrite({}) == dtkNoError && written == dtkNoError && !transmit.empty() &&
      XMT_Resaver(transmit).Status() != 0)
    std::abort();
  return 0;
}
