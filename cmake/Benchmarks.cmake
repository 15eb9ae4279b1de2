# All measurements as one program. Each of its files measures one subject; the folders that it calls
# are named here.
find_package(benchmark REQUIRED)
find_path(OPENCASCADE_INCLUDE_DIR Geom_BSplineCurve.hxx PATH_SUFFIXES opencascade REQUIRED)

file(GLOB sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/benchmarks/*.cpp)
add_executable(benchmarks ${sources})
nxpw_link(benchmarks sources/util geom/numeric)
target_include_directories(benchmarks SYSTEM PRIVATE ${OPENCASCADE_INCLUDE_DIR})
target_link_libraries(benchmarks PRIVATE benchmark::benchmark_main TKG3d TKMath TKernel)
