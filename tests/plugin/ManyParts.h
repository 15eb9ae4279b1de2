// A model as large as asked for.
#pragma once

#include <memory>
#include <string>

#include "framework/MemoryModel.h"
#include "framework/SolidSketch.h"

// An assembly of the parts "part 1", "part 2" and so on. Part n holds a box of 1 × 1 × n on layer 2
// and, where wanted, a line on layer 3.
inline ZEK::MemoryModel ManyParts(int count, bool haveLines) {
  using namespace ZEK;
  MemoryModel model;
  auto& root = model.Add<MemoryAssembly>(u"Root");
  model.SetRoot(root);
  auto &solids = model.Add<MemoryLayer>(), &lines = model.Add<MemoryLayer>();
  solids.number = 2;
  lines.number = 3;
  for (int n = 1; n <= count; ++n) {
    const double height = n;
    auto& part = model.Add<MemoryPart>(UTF8String("part " + std::to_string(n)));
    model.Place(part, root);

    SolidSketch box;
    box.Box({0, 0, 0}, {1, 1, height});
    auto& body = model.AddTo<MemoryBrep>(part);
    body.parasolidBodies = {
        std::make_shared<ParasolidBody>(ParasolidBody{{33, box.Transmit(TransmitVersion::k33)}})};
    solids.members.Add(body.Id());
    if (!haveLines) continue;

    auto& line = model.AddTo<MemoryCurve>(part);
    line.segments = {IStraightData{{0, 0, 0}, {0, 0, height}}};
    lines.members.Add(line.Id());
  }
  return model;
}
