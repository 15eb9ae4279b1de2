// The share of framework and host side in saving a large assembly: a program of its own, whose
// writer takes everything and does nothing.
#include "benchmarks/SaveAssembly.h"
#include "ugw/writer/WriterInterface.h"

// These definitions stand in for the writer at link time, so their parameters must match the
// declarations in the interface header. They keep nothing and answer 0, which callers take as
// success, so the time measured is spent on the callers' side.
int DtkUgw_StartWriter(const Dtk_string&, int, int, int) { return 0; }
int DtkUgw_EndWriter() { return 0; }
int DtkUgw_AbandonWriter() { return 0; }
// The two text queries answer with an empty string, in keeping with calls that never fail.
Dtk_string DtkUgw_Refusal() { return {}; }
Dtk_string DtkUgw_FailedPart() { return {}; }
int DtkUgw_OpenPart(const Dtk_string&, const Dtk_transfo&, const Dtk_InfoPtr&) { return 0; }
int DtkUgw_ClosePart() { return 0; }
int DtkUgw_WriteParasolidBody(std::span<const std::byte>, const Dtk_InfoPtr&) { return 0; }
int DtkUgw_WriteDtkBody(const Dtk_BodyPtr&) { return 0; }
int DtkUgw_WriteDtkMesh(const Dtk_meshPtr&) { return 0; }
int DtkUgw_WriteJtMesh(std::span<const std::byte>, const Dtk_InfoPtr&) { return 0; }
int DtkUgw_WriteWorkGeometry(const Dtk_BodyPtr&) { return 0; }
int DtkUgw_WriteAnnotations(const Dtk_FdtPtr&) { return 0; }
int DtkUgw_SetModelingPreferences(const Dtk_MetaDataPtr&) { return 0; }
int DtkUgw_SetColorDefinitionFile(const Dtk_string&) { return 0; }
int DtkUgw_SetGroups(const Dtk_string&, const Dtk_InfoPtr&) { return 0; }
int DtkUgw_SetLayers(const Dtk_LayerInfosSetPtr&, const Dtk_tab<int32_t>&,
                     const Dtk_tab<int32_t>&) {
  return 0;
}

// The name of its own keeps these results apart from those of the same function run with a working
// writer.
BENCHMARK(SaveAssembly)->Name("SaveAssemblyWithoutWriter")->Apply(AssemblySizes)->Iterations(5);
