# The test programs, in the same tree shape as the sources.
find_package(GTest REQUIRED)
find_package(ZLIB REQUIRED)  # unpacks the transmit data in part files that NX saved
include(GoogleTest)

nxpw_tests(framework USES framework)
nxpw_tests(examples USES examples/save_model framework numeric)
nxpw_tests(numeric USES numeric)
nxpw_tests(sources/util/BaseTypes USES sources/util/BaseTypes)
foreach(folder curves surfaces topology mesh DrawingPmi entities)
  nxpw_tests(sources/util/${folder} USES sources/util)
endforeach()

nxpw_tests(ugw/serial USES ugw/serial)
nxpw_tests(ugw/om USES ugw/om)
nxpw_tests(ugw/file USES ugw/file)
nxpw_tests(ugw/writer USES ugw/writer framework LINKS ZLIB::ZLIB
  SOURCES tests/ugw/file/StructureCheck.cpp tests/ugw/file/ContainerReader.cpp)
# A program of its own, since it watches all memory that is asked for.
nxpw_tests(damaged_parts USES ugw/writer/seed SOURCES tests/MemoryRequests.cpp
  LINKS -Wl,--wrap=mmap)

nxpw_tests(xt/graph USES xt/graph framework LINKS ZLIB::ZLIB -Wl,--wrap=mmap
  SOURCES tests/MemoryRequests.cpp)
nxpw_tests(xt/model USES xt/model)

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
