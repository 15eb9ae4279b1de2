// A model that goes through the plug-in into a folder of its own.
#pragma once

#include <memory>
#include <string>
#include <utility>

#include "framework/Translation.h"
#include "host/NXConsumer.h"
#include "tests/TemporaryFolder.h"

// At first an assembly with one empty part, which is saved as Part.prt.
struct SavedModel {
  SavedModel() {
    model.SetRoot(root);
    model.Place(part, root);
    options.SetWantAnnotation(true);
    options.GroupConversionSettings()->SetWantConvertGeometricSetToGroup(true);
  }

  // Once.
  bool Save(const std::string& fileName = "root.prt") {
    auto consumer = std::make_unique<ZEK::NXConsumer>(ZEK::UTF8String(folder / fileName), &options);
    return ZEK::Translation::Run(std::move(model), std::move(consumer));
  }

  ZEK::MemoryModel model;
  ZEK::MemoryAssembly& root = model.Add<ZEK::MemoryAssembly>(u"Root");
  ZEK::MemoryPart& part = model.Add<ZEK::MemoryPart>(u"Part");
  ZEK::NXConsumerOptions options;
  const TemporaryFolder folder;
};
