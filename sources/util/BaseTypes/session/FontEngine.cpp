#include "sources/util/BaseTypes/session/FontEngine.h"

#include <ft2build.h>
#include FT_FREETYPE_H

FontEngine::FontEngine() {
  if (FT_Init_FreeType(&m_library) != 0) m_library = nullptr;
}

FontEngine::~FontEngine() {
  if (m_library) FT_Done_FreeType(m_library);
}
