/*
 * Keeps the throw out of the inline index checks that call it.
 */
#include "sources/util/BaseTypes/Dtk_Exception.h"

void dtk_ThrowOutOfRange() { throw Dtk_Exception("util_stl_dtk", 20, "Out Of Range"); }
