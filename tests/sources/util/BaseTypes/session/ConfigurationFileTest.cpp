/*
 * Reads configuration files written for the occasion and compares the outcome with settings built
 * by hand. The reader works through the lines, remembers the current section and changes only
 * settings that it recognises there, leaving the rest as the caller passed them. The developer
 * section is kept as plain pairs instead. Two smaller tests cover the exception switch and the
 * parsing of colours.
 */
#include "sources/util/BaseTypes/session/ConfigurationFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "tests/TemporaryFolder.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

// Each odd line tests one rule. FILAIRE stands before any section and is ignored, as is
// WRITE_VERSION=7 in a section that doesn't own it. Comments after a value are cut off, so
// "0.5;half" gives 0.5, and Windows line ends are accepted. "many" and an empty value leave the
// defaults. Quotes are removed, and the WRITE_VERSION=1 at the end doesn't replace the 330.
TEST(ConfigurationFile, SetsJustWhatItNames) {
  const TemporaryFolder folder;
  std::ofstream(folder / "conf") << "FILAIRE=1\n"
                                    "[FILTRAGE DE DOMAINE]\n"
                                    "DRAW=1 # comment\n"
                                    "WRITE_VERSION=7\n"
                                    "[MODIFICATION D'ATTRIBUT]\r\n"
                                    "USE_VERTEX_INFO=-1\r\n"
                                    "; [DEV]\n"
                                    "[XMT CONF]\n"
                                    "WRITE_VERSION=330\n"
                                    "SEW_FACES=many\n"
                                    "READ_TOPO=\n"
                                    "[TRANSFORMATION ENTITES]\n"
                                    "TOLERANCE_3D=0.5;half\n"
                                    "[FILE CONF]\n"
                                    "XML_LOG_EXTENSION=\"é log\"\n"
                                    "FONT_SEARCH_FOLDER=/fonts\n"
                                    "MESH=2\n"
                                    "[XMT CONF]\n"
                                    "WRITE_VERSION=1\n";
  // Starting from the defaults, the comparison also catches a setting that was changed by mistake.
  Dtk_Configuration expected;
  expected.DRAW = 1;
  expected.USE_VERTEX_INFO = -1;
  expected.XMT_WRITE_VERSION = 330;
  expected.TOLERANCE_3D = 0.5;
  expected.XML_LOG_EXTENSION = "é log";
  expected.fontFolders = {"/fonts"};
  expected.MESH = 2;

  Dtk_Configuration read;
  EXPECT_EQ(ApplyConfigurationFile(folder / "conf", read), 0);
  EXPECT_TRUE(read == expected);
  // A file that can't be read gives -13 and leaves the earlier settings untouched.
  EXPECT_EQ(ApplyConfigurationFile(folder / "missing", read), -13);
  EXPECT_TRUE(read == expected);
}

TEST(ConfigurationFile, KeepsDeveloperSettingsAsTheyStand) {
  const TemporaryFolder folder;
  std::ofstream(folder / "conf") << "[DEV]\n"
                                    "QUOTED=\"two words\"\n"
                                    "PLAIN=two words\n"
                                    "LONG="
                                 << std::string(5000, 'x') << "\nFLAG\n";
  Dtk_Configuration read;
  EXPECT_EQ(ApplyConfigurationFile(folder / "conf", read), 0);
  // The pairs keep the order of the file. Quotes preserve the space, while a value without them
  // ends at the first one. Long values aren't cut, and a name without "=" gets an empty value.
  EXPECT_THAT(read.developerSettings,
              ElementsAre(Pair("QUOTED", "two words"), Pair("PLAIN", "two"),
                          Pair("LONG", std::string(5000, 'x')), Pair("FLAG", "")));
}

TEST(ConfigurationFile, TellsWhetherExceptionsAreOn) {
  const TemporaryFolder folder;
  std::ofstream(folder / "conf") << "[GENERAL CONF]\nACTIVATE_EXCEPTION=1\n";
  EXPECT_EQ(Dtk_ConfigFileActivatesExceptions(folder / "conf"), 1);
  // A missing file counts as switched off here; the caller gets no error code.
  EXPECT_EQ(Dtk_ConfigFileActivatesExceptions(folder / "missing"), 0);
}

TEST(ParseRGB, TakesThreeComponents) {
  EXPECT_EQ(dtk_ParseRGB("RGB,255,0,7"), (Dtk_RGB{255, 0, 7}));
  // In turn: a component above 255, a prefix in the wrong case, a missing component and an empty
  // text. Each gives the undefined colour, not a partly filled one.
  for (const char* const text : {"RGB,256,0,0", "rgb,255,0,0", "RGB,1,2", ""}) {
    EXPECT_TRUE(dtk_ParseRGB(text).IsUndefined()) << text;
  }
}

}  // namespace
