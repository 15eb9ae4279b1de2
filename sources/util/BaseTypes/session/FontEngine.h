// The FreeType library, which lives as long as the session.
#pragma once

struct FT_LibraryRec_;

class FontEngine {
 public:
  FontEngine();
  ~FontEngine();
  FontEngine(const FontEngine&) = delete;
  FontEngine& operator=(const FontEngine&) = delete;

 private:
  FT_LibraryRec_* m_library = nullptr;  // null when it didn't start
};
