#include "framework/Translation.h"
#include "host/NXConsumer.h"

int main() {
  using namespace ZEK;

  MemoryModel model;  // in millimetres
  auto& rod = model.Add<MemoryPart>(u"Rod");
  model.AddTo<MemoryCurve>(rod, u"Centre line").segments = {IStraightData{{0, 0, 0}, {0, 0, 80}}};
  auto& pair = model.Add<MemoryAssembly>(u"Pair");
  model.Place(rod, pair);
  model.Place(rod, pair, Matrix3d({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {40, 0, 0}));
  model.SetRoot(pair);

  // Writes pair.prt and Rod.prt. False when something is not in them; throws a FileException when
  // a file can't be written.
  const NXConsumerOptions options;
  auto consumer = std::make_unique<NXConsumer>(u"pair.prt", &options);
  return Translation::Run(std::move(model), std::move(consumer)) ? 0 : 1;
}
