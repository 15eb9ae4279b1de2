# All measurements as one program. Each of its files measures one subject.
find_package(benchmark REQUIRED)
find_path(OPENCASCADE_INCLUDE_DIR Geom_BSplineCurve.hxx PATH_SUFFIXES opencascade REQUIRED)

file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/benchmarks/*.cpp)
add_executable(benchmarks ${sources} tests/xt/BodyBuilder.cpp)
nxpw_link(benchmarks cdtk geom/records host ugw/writer framework)
target_include_directories(benchmarks SYSTEM PRIVATE ${OPENCASCADE_INCLUDE_DIR})
target_link_libraries(benchmarks PRIVATE benchmark::benchmark_main TKGeomAlgo TKGeomBase TKG3d TKMath TKernel)

# The host side without the writer.
add_executable(host_side_benchmark benchmarks/host_side/HostSideBenchmark.cpp
  ugw/writer/session/SanitizePartName.cpp)
nxpw_link(host_side_benchmark host framework)
target_link_libraries(host_side_benchmark PRIVATE benchmark::benchmark_main)
add_dependencies(benchmarks host_side_benchmark)
