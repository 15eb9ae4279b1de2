# One object library for each folder of sources, and one test program for each folder of tests.
#
# Object libraries, because services enter themselves in lists when a program starts: the linker
# would drop such an object file from an archive, since nobody names a symbol in it.

set(NXPW_STANDARD_HEADERS <algorithm> <array> <cmath> <cstdint> <functional> <limits> <map> <memory>
  <numbers> <numeric> <optional> <set> <span> <string> <string_view> <unordered_map> <unordered_set>
  <utility> <variant> <vector>)

# The object library of a folder: ugw.file for ugw/file.
function(nxpw_target_of result folder)
  string(REPLACE "/" "." target "${folder}")
  set(${result} ${target} PARENT_SCOPE)
endfunction()

# nxpw_precompile(<target> <owner> <header>...)
# Has the headers that nearly every file needs read once, for the owner, and lends them to the other
# targets that are compiled alike. Clang does without, and so finds the file that forgot to include
# one.
function(nxpw_precompile target owner)
  if(NOT CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    return()
  endif()
  # With them GCC 12 raises false alarms about what strings copy.
  target_compile_options(${target} PRIVATE
    -Wno-array-bounds -Wno-restrict -Wno-stringop-overflow -Wno-stringop-overread)
  if(target STREQUAL owner)
    target_precompile_headers(${target} PRIVATE ${ARGN})
  else()
    target_precompile_headers(${target} REUSE_FROM ${owner})
  endif()
endfunction()

# nxpw_folder(<folder> [RECURSE] [EXPORTED] [WITHOUT <file>...] [USES <folder>...]
#             [LINKS <library>...])
# The sources in a folder, but for those that only a program takes. USES names the folders that its
# code calls; their own ones follow. What is EXPORTED needs no export mark: exports.map chooses among
# it, and its own calls stay as direct as those of hidden code.
function(nxpw_folder folder)
  cmake_parse_arguments(ARG "RECURSE;EXPORTED" "" "WITHOUT;USES;LINKS" ${ARGN})
  set(glob GLOB)
  if(ARG_RECURSE)
    set(glob GLOB_RECURSE)
  endif()
  file(${glob} sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
  list(TRANSFORM ARG_WITHOUT PREPEND ${PROJECT_SOURCE_DIR}/${folder}/)
  list(REMOVE_ITEM sources ${ARG_WITHOUT})

  nxpw_target_of(target ${folder})
  add_library(${target} OBJECT ${sources})
  target_include_directories(${target} PUBLIC ${PROJECT_SOURCE_DIR} ${PROJECT_BINARY_DIR}/generated)
  target_compile_options(${target} PRIVATE ${NXPW_SOURCE_WARNINGS})
  if(ARG_EXPORTED)
    set_target_properties(${target} PROPERTIES CXX_VISIBILITY_PRESET default)
    target_compile_options(${target} PRIVATE -fno-semantic-interposition)
    nxpw_precompile(${target} sources.util.BaseTypes ${NXPW_STANDARD_HEADERS})
  else()
    nxpw_precompile(${target} framework ${NXPW_STANDARD_HEADERS})
  endif()
  target_link_libraries(${target} PUBLIC ${ARG_LINKS})
  set_target_properties(${target} PROPERTIES NXPW_USES "${ARG_USES}")
endfunction()

# Links the objects of these folders, and of all that they need, into a library or program.
function(nxpw_link target)
  target_include_directories(${target} PRIVATE ${PROJECT_SOURCE_DIR})
  set(open ${ARGN})
  set(linked "")
  while(open)
    list(POP_FRONT open folder)
    if(NOT folder IN_LIST linked)
      list(APPEND linked ${folder})
      nxpw_target_of(objects ${folder})
      target_link_libraries(${target} PRIVATE $<BUILD_INTERFACE:${objects}>)
      get_target_property(uses ${objects} NXPW_USES)
      list(APPEND open ${uses})
    endif()
  endwhile()
endfunction()

# A shared library of these folders and all that they need. It shows what exports.map names.
# A program that brings a model of its own doesn't replace the library's; only ZEK is one for all.
function(nxpw_library name)
  add_library(${name} SHARED)
  nxpw_link(${name} ${ARGN})
  target_compile_features(${name} INTERFACE cxx_std_20)
  target_include_directories(${name} INTERFACE
    $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}> $<INSTALL_INTERFACE:${NXPW_INCLUDE_FOLDER}>)
  set(exports ${PROJECT_SOURCE_DIR}/cmake/exports.map)
  target_link_options(${name} PRIVATE LINKER:--no-undefined LINKER:--version-script=${exports}
    LINKER:-Bsymbolic "LINKER:--export-dynamic-symbol=_ZN3ZEK*"
    "LINKER:--export-dynamic-symbol=_ZT?N3ZEK*")
  set_target_properties(${name} PROPERTIES LINK_DEPENDS ${exports} VERSION ${PROJECT_VERSION}
    SOVERSION ${PROJECT_VERSION_MAJOR} INSTALL_RPATH $ORIGIN)
endfunction()

# nxpw_tests(<folder> [USES <folder>...] [SOURCES <file>...] [LINKS <library>...])
# The tests of tests/<folder>, its subfolders included, as one program. SOURCES names files from
# elsewhere.
function(nxpw_tests folder)
  cmake_parse_arguments(ARG "" "" "USES;SOURCES;LINKS" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/tests/${folder}/*.cpp)
  nxpw_target_of(name test/${folder})
  add_executable(${name} ${sources} ${ARG_SOURCES})
  nxpw_link(${name} ${ARG_USES})
  target_link_libraries(${name} PRIVATE GTest::gtest_main GTest::gmock ${ARG_LINKS})
  nxpw_precompile(${name} test.framework ${NXPW_STANDARD_HEADERS} <gmock/gmock.h> <gtest/gtest.h>)
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 TEST_PREFIX "${folder}/"
    WORKING_DIRECTORY ${PROJECT_SOURCE_DIR} PROPERTIES TIMEOUT 600)

  # The thread sanitizer's build needs only the programs that have a test named for threads.
  foreach(source ${sources})
    file(STRINGS ${source} threaded REGEX "^TEST.*Thread")
    if(threaded)
      add_dependencies(threaded_tests ${name})
    endif()
  endforeach()
endfunction()
