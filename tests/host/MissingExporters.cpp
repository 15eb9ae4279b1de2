// Lets the tests link while exporters are still being written. Whoever adds one takes its lines out
// here; the last one removes the file.
#include "framework/Exceptions.h"
#include "host/NXDTKAnnotationExporter.h"
#include "host/NXDTKGeometricSetExporter.h"
#include "host/PartFileWriter.h"
#include "ugw/writer/WriterInterface.h"

#define MISSING __attribute__((weak))

namespace ZEK {

// Writing part files
MISSING void NXDTKWriteFile(CollectedModel& model, const IFile&) {
  const PartFileSettings& settings = model.Settings();
  const Dtk_string path(model.FileNames().RootPath().Value());
  const int status = DtkUgw_StartWriter(path, settings.format, settings.isMetric, 1);
  DtkUgw_EndWriter();
  if (status != dtkNoError) throw FileException();
}

// Sets and callouts
MISSING NXDTKGeometryProxyList NXDTKGeometricSetExporter::Export() const { return {}; }
MISSING NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Export() const { return nullptr; }

}  // namespace ZEK
