// The exporters of a part and of an assembly.
#pragma once

#include "host/legacy/NXBaseExporter.h"

namespace ZEK {

class NXPartExporter : public NXBaseExporter {
 public:
  NXPartExporter(LegacyModel& model, const IPart& part, const UTF8String& path)
      : NXBaseExporter(model, part, path) {}

  // In their order. Geometry without a colour, but for points, takes that of the part.
  void ExportChildren() override;
};

class NXAssemblyExporter : public NXBaseExporter {
 public:
  NXAssemblyExporter(LegacyModel& model, const IAssembly& assembly, const UTF8String& path)
      : NXBaseExporter(model, assembly, path) {}

  void ExportChildren() override;  // the last one first

  using NXBaseExporter::Visit;
  void Visit(const IInstance& instance) override;
};

}  // namespace ZEK
