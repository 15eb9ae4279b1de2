/*
 * Checks how a file is assigned to a format, from its name, its first bytes or both. The result
 * has three numbers: a code, a kind and a finer detail. Other functions use numberings of their
 * own for formats, and the later tests pin how these relate, so equal numbers from different
 * functions needn't mean the same format.
 */
#include "sources/util/BaseTypes/session/InputFormats.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/FormatNames.h"
#include "tests/TemporaryFolder.h"

namespace {

TEST(InputFormats, RecognisesPartFiles) {
  const std::filesystem::path folder = "../shared/formats/parts";
  // The path is relative to the working directory, and without these samples the test is skipped,
  // not failed.
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no real part files";
  int parts = 0;
  for (const auto& file : std::filesystem::directory_iterator(folder)) {
    if (file.path().extension() != ".prt") continue;
    EXPECT_EQ(Dtk_GetFileType(file.path().string()).code, 1) << file;
    ++parts;
  }
  // Without this count, a folder with no matching file would pass without checking anything.
  EXPECT_EQ(parts, 6);
}

TEST(InputFormats, GoByExtensionAndContent) {
  // Makes 160 bytes: 80 spaces, four bytes FF and 76 bytes 40. The file using them has no
  // extension, so the content alone must decide.
  const std::string catiaV4 = std::string(80, ' ') + "\xFF\xFF\xFF\xFF" + std::string(76, '\x40');
  struct Case {
    const char* name;
    std::string content;
    int code, kind, detail;
  };
  // Upper case in the extension doesn't matter, and a number after it, as in ".prt.12", is passed
  // over. Where an extension is shared, the content decides: "pin.asm" gives 33 with its header
  // and 12 when empty. The detail separates what the code joins: 34 for a part and 35 for an
  // assembly, both with code 33.
  const Case cases[] = {
      {"PIN.STP", "", 50, 3, 50},
      {"pin.slddrw", "", 5, 2, 8},
      {"pin.3dxml", "", 66, 1, 66},
      {"sheet.CATDrawing", "V5_CFV2\n", 17, 2, 28},
      {"pin.cgr", "V5_CFV2\n", 31, 3, 31},
      {"pin.prt", "SPLMSSTR", 1, 1, 1},
      {"pin.prt.12", "#UGC:2 PART\n", 33, 3, 34},
      {"pin.asm", "#UGC:2 ASSEMBLY\n", 33, 3, 35},
      {"pin.asm", "", 12, 3, 14},
      {"tooth.art", "text", 62, 3, 62},
      {"tooth.art", "\xD0\xCF\x11\xE0", 86, 3, 86},
      {"_pd", "", 56, 3, 56},
      {"pin", catiaV4, 41, 1, 41},
      {"pin.prt", "UGII", 94, 0, 94},
  };
  for (const Case& c : cases) {
    // Each case gets a fresh folder, because several of them use the same file name.
    const TemporaryFolder folder;
    std::ofstream(folder / c.name) << c.content;
    const Dtk_FileType type = Dtk_GetFileType(folder / c.name);
    EXPECT_EQ(type.code, c.code) << c.name;
    EXPECT_EQ(type.kind, c.kind) << c.name;
    EXPECT_EQ(type.detail, c.detail) << c.name;
  }
}

TEST(InputFormats, HaveIndicesAndNames) {
  // The index depends on the name alone; no such file exists here. Index 9 corresponds to file
  // type 50, while the index 50 that "pin.txt" gets below is a different thing.
  EXPECT_EQ(Dtk_API::GetFormatIndex("pin.stp"), 9);
  EXPECT_EQ(Dtk_GetFormatName(9), "STEP");
  EXPECT_EQ(Dtk_GetFileTypeOfFormat(9), 50);
  EXPECT_EQ(Dtk_API::GetFormatIndex("frame.sdnf"), 40);
  EXPECT_EQ(Dtk_GetFileTypeOfFormat(40), 94);
  EXPECT_EQ(Dtk_API::GetFormatIndex("pin.txt"), 50);
  EXPECT_EQ(Dtk_GetFormatName(12), "UnknownFormat");
}

TEST(FormatNames, BelongToTheirCodes) {
  EXPECT_EQ(dtk_FormatCodeName(17), "UNIGRAPHICS");
  EXPECT_EQ(dtk_FormatCodeName(46), "PARASOLIDB");
  EXPECT_EQ(dtk_FormatCodeName(111), "XML_NEW_FDT");
  // The values 0 and 112 lie at the edges and 51 between named codes, so the names can't be looked
  // up by range alone.
  for (const int code : {-1, 0, 51, 112}) EXPECT_EQ(dtk_FormatCodeName(code), "UnknownFormat");
}

}  // namespace
