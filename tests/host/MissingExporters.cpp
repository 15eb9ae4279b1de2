// Lets the tests link while exporters are still being written. Whoever adds one takes its lines out
// here; the last one removes the file.
#include "framework/Exceptions.h"
#include "host/NXDTKAnnotationExporter.h"
#include "host/NXDTKAssemblyExporter.h"
#include "host/NXDTKBrepExporter.h"
#include "host/NXDTKCurveExporter.h"
#include "host/NXDTKGeometricSetExporter.h"
#include "host/NXDTKJTMeshExporter.h"
#include "host/NXDTKMeshExporter.h"
#include "host/NXDTKPartExporter.h"
#include "host/NXDTKPointExporter.h"
#include "host/PartFileWriter.h"
#include "host/WorkGeometryExporters.h"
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

// Parts, bodies, meshes, assemblies
MISSING NXDTKPartExporter::NXDTKPartExporter(CollectedModel& model, const IPart& part)
    : NXDTKComponentExporter(model, part) {}
MISSING NXDTKAssemblyExporter::NXDTKAssemblyExporter(CollectedModel& model,
                                                     const IAssembly& assembly)
    : NXDTKComponentExporter(model, assembly) {}
MISSING NXDTKInstance::NXDTKInstance(const IInstance&) {}
MISSING NXDTKGeometryProxyList NXDTKBrepExporter::Export() const { return {}; }
MISSING NXDTKGeometryProxyPtr NXDTKMeshExporter::Export() const { return nullptr; }
MISSING NXDTKGeometryProxyPtr NXDTKJTMeshExporter::Export() const { return nullptr; }

// Curves, points, work geometry
MISSING NXDTKGeometryProxyList NXDTKCurveExporter::Export(std::span<const ICurveData>) const {
  return {};
}
MISSING NXDTKGeometryProxyList NXDTKCurveExporter::Export(std::span<const Edge>) const {
  return {};
}
MISSING NXDTKGeometryProxyPtr NXDTKPointExporter::Export() const { return nullptr; }
MISSING NXDTKGeometryProxyPtr NXDTKWorkAxisExporter::Export() const { return nullptr; }
MISSING NXDTKGeometryProxyPtr NXDTKWorkPlaneExporter::Export() const { return nullptr; }
MISSING NXDTKGeometryProxyPtr NXDTKWorkPointExporter::Export() const { return nullptr; }

// Sets and callouts
MISSING NXDTKGeometryProxyList NXDTKGeometricSetExporter::Export() const { return {}; }
MISSING NXDTKGeometryProxyPtr NXDTKAnnotationExporter::Export() const { return nullptr; }

}  // namespace ZEK
