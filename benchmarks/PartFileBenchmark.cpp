// Saving one part: 200 MB of transmit or JT data beside one fwrite of as many bytes, and very many
// records.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "tests/PeakMemory.h"
#include "tests/TemporaryFolder.h"
#include "ugw/file/File.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/om/geometry/Datums.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/writer/seed/SeedPart.h"

namespace {

using namespace Dtk_Ugw;
using Bytes = std::vector<std::byte>;

constexpr size_t kPieces = 100, kPieceSize = 2'000'000, kDataSize = kPieces * kPieceSize;

// Times the saving of a part that `fill` has filled, each time into a new file.
template <class Fill>
void MeasureSaves(benchmark::State& state, Fill fill) {
  const int format = static_cast<int>(state.range(0));
  const TemporaryFolder folder;
  File file("part", folder / "part.prt", {format, "identity", true, {}});
  if (file.OpenFromSeed(MakeSeedPart(format, true)) != 0) return state.SkipWithError("not opened");
  fill(file);
  for (auto _ : state) {
    state.PauseTiming();
    std::filesystem::remove(folder / "part.prt");
    state.ResumeTiming();
    if (file.Save() != 0) return state.SkipWithError("not saved");
  }
}

// The peak counts the data itself: 1 means that saving takes no memory of its own.
template <class AddPiece>
void MeasureLargeSaves(benchmark::State& state, AddPiece add) {
  const PeakMemory peak;
  MeasureSaves(state, [add](File& file) {
    for (size_t i = 0; i < kPieces; ++i) add(file, Bytes(kPieceSize, std::byte{'B'}));
  });
  state.counters["peak/data"] = peak.Bytes() / kDataSize;
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kDataSize));
}

ShaPtr<UGS::RM_part> RecordsOf(const File& file) {
  return file.GetBloc<StandardBloc>(BlocType::kRM)->GetPartObject<UGS::RM_part>();
}

void TenSaves(benchmark::internal::Benchmark* benchmark) {
  benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(10);
}

// The two below should take at most twice as long, and peak below 2.5.
void Save200MBWithOneFwrite(benchmark::State& state) {
  const Bytes data(kDataSize, std::byte{'B'});
  const TemporaryFolder folder;
  const std::string path = folder / "bytes";
  for (auto _ : state) {
    state.PauseTiming();
    std::filesystem::remove(path);
    state.ResumeTiming();
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    if (!file) return state.SkipWithError("not opened");
    const bool isWritten = std::fwrite(data.data(), 1, data.size(), file) == data.size();
    if (std::fclose(file) != 0 || !isWritten) return state.SkipWithError("not written");
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(kDataSize));
}
BENCHMARK(Save200MBWithOneFwrite)->Apply(TenSaves);

void Save200MBOfTransmitData(benchmark::State& state) {
  MeasureLargeSaves(state, [](File& file, Bytes piece) {
    auto block = std::make_unique<ParasolidBloc>(file, file.NextBlocID(), BlocType::kParasolid);
    block->transmitData = std::move(piece);
    file.AddBloc(std::move(block));
  });
}
BENCHMARK(Save200MBOfTransmitData)->ArgName("format")->Arg(45)->Arg(60)->Apply(TenSaves);

void Save200MBOfJtData(benchmark::State& state) {
  MeasureLargeSaves(state, [](File& file, Bytes piece) {
    file.jtData.AddChunk(RecordsOf(file), std::move(piece));
  });
}
BENCHMARK(Save200MBOfJtData)->ArgName("format")->Arg(45)->Arg(60)->Apply(TenSaves);

// Collected, numbered and written. Half of them link another one from a record area. Twice the
// records should take twice the time.
void SaveRecords(benchmark::State& state) {
  MeasureSaves(state, [count = state.range(1)](File& file) {
    const auto part = RecordsOf(file);
    for (int64_t i = 0; i < count; i += 2) {
      const auto matrix = MakeShared<UGS::MATRIX>(Dtk_transfo());
      part->AddToPartTab(UGS::PartList::kMatrices, matrix);
      part->AddToPartTab(UGS::PartList::kCoordinateSystems,
                         MakeShared<UGS::CSYSTEM>(matrix, Dtk_pnt()));
    }
  });
  state.SetItemsProcessed(state.iterations() * state.range(1));
}
BENCHMARK(SaveRecords)
    ->ArgNames({"format", "records"})
    ->ArgsProduct({{45, 60}, {50'000, 100'000, 200'000}})
    ->Apply(TenSaves);

}  // namespace
