# nxpw_embed_text(<folder> <text file>...)
# Compiles text files into a folder of sources, each as a std::string_view. The text
# ugw/file/data/classes.txt is embedded::classes from "ugw/file/data/classes.txt.h".
function(nxpw_embed_text folder)
  nxpw_target_of(target ${folder})
  foreach(file ${ARGN})
    set(source ${PROJECT_SOURCE_DIR}/${file})
    set(generated ${PROJECT_BINARY_DIR}/generated/${file})
    get_filename_component(name ${file} NAME_WE)
    string(MAKE_C_IDENTIFIER ${name} name)
    file(READ ${source} text)
    file(CONFIGURE OUTPUT ${generated}.h @ONLY CONTENT [[
#pragma once
#include <string_view>
namespace embedded {
extern const std::string_view @name@;
}
]])
    file(CONFIGURE OUTPUT ${generated}.cpp @ONLY CONTENT [[
#include "@file@.h"
constinit const std::string_view embedded::@name@ = R"text(@text@)text";
]])
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${source})
    target_sources(${target} PRIVATE ${generated}.cpp)
  endforeach()
endfunction()
