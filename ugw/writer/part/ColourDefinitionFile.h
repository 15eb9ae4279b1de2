// A host's own palette, from a colour definition file.
//
// The file is text. Lines of up to 34 bytes, the line end counted as one, are headings and are
// skipped. Each longer one is the next colour of the palette, from the background on:
//
//   Light Grey          0.800000 0.800000 0.800000   7
//
// that is, with blanks between them: a name; red, green and blue from 0 to 1; and, for a colour
// among the preferred ones, its place there.
#pragma once

#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// 0; dtkErrorFileNotExist for a file that can't be read; dtkErrorCorruptedFile for a line that is
// no colour, and for more than 217 colours. A file that is refused changes nothing. Records that
// have their colour keep its index, so this comes before the content.
int ReadColorDefinitionFile(NewPart& part, const Dtk_string& path);

}  // namespace Dtk_Ugw
