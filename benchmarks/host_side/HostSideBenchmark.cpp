// The share of framework and host side in saving a large assembly: a program of its own, whose
// writer only notes the calls.
#include "benchmarks/SaveAssembly.h"
#include "tests/host/RecordingWriter.h"

static void SaveAssemblyWithoutWriter(benchmark::State& state) {
  RecordingWriter writer;
  SaveAssembly(state);
}
BENCHMARK(SaveAssemblyWithoutWriter)->Apply(AssemblySizes)->Iterations(5);
