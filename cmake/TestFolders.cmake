# The test programs, in the same tree shape as the sources.
find_package(GTest REQUIRED)
find_package(ZLIB REQUIRED)  # unpacks the transmit data in part files that NX saved
include(GoogleTest)
add_custom_target(threaded_tests)

# What makes bodies for tests, and judges the transmit data that are made of them.
nxpw_folder(tests/xt USES xt/graph sources/util)

nxpw_tests(framework USES framework)
nxpw_tests(examples USES examples/save_model framework numeric)
nxpw_tests(numeric USES numeric)
nxpw_tests(sources/util/BaseTypes USES sources/util/BaseTypes)
foreach(folder curves surfaces mesh DrawingPmi entities projection)
  nxpw_tests(sources/util/${folder} USES sources/util)
endforeach()
nxpw_tests(sources/util/topology USES sources/util SOURCES tests/xt/BodyBuilder.cpp)

nxpw_tests(cdtk/base USES cdtk)
nxpw_tests(cdtk/curves USES cdtk)
nxpw_tests(cdtk/curves2d USES cdtk)
nxpw_tests(cdtk/faces USES cdtk)
nxpw_tests(cdtk/loops USES cdtk)
nxpw_tests(cdtk/intersect USES cdtk)
nxpw_tests(cdtk/surfaces USES cdtk)
nxpw_tests(cdtk/tools USES cdtk)
nxpw_tests(cdtk/topology USES cdtk)
nxpw_tests(geom/records USES geom/records)
nxpw_tests(geom/record_parts USES geom/records ugw/writer tests/xt framework LINKS ZLIB::ZLIB
  SOURCES tests/ugw/file/StructureCheck.cpp tests/ugw/file/ContainerReader.cpp)
nxpw_tests(sources/tslib/base USES sources/tslib)
nxpw_tests(sources/tslib/curves USES sources/tslib)
nxpw_tests(sources/tslib/geometry USES sources/tslib)
nxpw_tests(sources/tslib/my_nurbs USES sources/tslib)
nxpw_tests(sources/tslib/solvers USES sources/tslib)
nxpw_tests(geom/bridge USES geom/bridge xt/writer tests/xt)
nxpw_tests(geom/solid USES geom/solid)
nxpw_tests(geom/bodies USES geom/bodies xt/writer tests/xt)

nxpw_tests(ugw/serial USES ugw/serial)
nxpw_tests(ugw/om USES ugw/om)
nxpw_tests(ugw/file USES ugw/file)
nxpw_tests(ugw/writer USES ugw/writer framework tests/xt LINKS ZLIB::ZLIB
  SOURCES tests/ugw/file/StructureCheck.cpp tests/ugw/file/ContainerReader.cpp)
# A program of its own, since it watches all memory that is asked for.
nxpw_tests(damaged_parts USES ugw/writer/seed SOURCES tests/MemoryRequests.cpp
  LINKS -Wl,--wrap=mmap)

nxpw_tests(cdtk/nurbs USES cdtk)

nxpw_tests(xt/graph USES xt/graph sources/util framework LINKS ZLIB::ZLIB -Wl,--wrap=mmap
  SOURCES tests/MemoryRequests.cpp)
nxpw_tests(xt/convert USES ugw/writer tests/xt framework LINKS ZLIB::ZLIB
  SOURCES tests/ugw/file/StructureCheck.cpp tests/ugw/file/ContainerReader.cpp)
nxpw_tests(xt/rules USES tests/xt framework LINKS ZLIB::ZLIB)
nxpw_tests(xt/model USES xt/model)
nxpw_tests(xt/records USES xt/convert tests/xt)
nxpw_tests(xt/writer USES xt/writer tests/xt SOURCES tests/MemoryRequests.cpp LINKS -Wl,--wrap=mmap)

nxpw_tests(host USES host framework examples/save_model SOURCES ugw/writer/session/SanitizePartName.cpp)

# The whole, as a host gets it: through the two libraries. The files are read with objects of the
# tests' own.
nxpw_tests(plugin USES examples/save_model ugw/file xt/graph LINKS nx_part_writer ZLIB::ZLIB
  SOURCES tests/ugw/file/StructureCheck.cpp tests/ugw/file/ContainerReader.cpp)
add_dependencies(test.plugin save_model)
target_compile_definitions(test.plugin PRIVATE SAVE_MODEL="$<TARGET_FILE:save_model>")
if(CMAKE_BUILD_TYPE STREQUAL "Release")  # a host without the sanitizers can't load what has them
  add_test(NAME plugin/InstalledPackage WORKING_DIRECTORY ${PROJECT_SOURCE_DIR}
    COMMAND tests/plugin/installed-package.sh ${PROJECT_BINARY_DIR})
endif()
