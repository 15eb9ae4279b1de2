// A large assembly from the model to the disk. Twice the parts take twice the time.
#include "benchmarks/SaveAssembly.h"

BENCHMARK(SaveAssembly)->Apply(AssemblySizes);
