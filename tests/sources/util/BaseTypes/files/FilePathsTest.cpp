/*
 * Checks the path and file functions, partly as methods of Dtk_string and partly as free
 * functions, against real files in a temporary folder. The results are verified with the standard
 * library, so that an error shared by two of the tested functions cannot hide. Besides the return
 * values, the tests look at what a call leaves behind: contents, new files and errno.
 */
#include "sources/util/BaseTypes/files/FilePaths.h"

#include <gtest/gtest.h>

#include <fstream>

#include "tests/TemporaryFolder.h"
#include "tests/sources/util/BaseTypes/text/LocaleTest.h"

namespace {

namespace fs = std::filesystem;

void Write(const std::string& path, const std::string& content) { std::ofstream(path) << content; }

std::string Read(const std::string& path) {
  std::ifstream stream(path);
  return {std::istreambuf_iterator<char>(stream), {}};
}

TEST(FilePaths, PartsOfAPath) {
  // Backslashes come back as slashes, the directory keeps its last slash and the extension its
  // dot. The extension starts at the last dot after the last separator, so ".tutu.tete" gives
  // ".tutu" and ".tete", while the dot in "a.b/tutu" does not count. A colon further inside, as in
  // "/a:b/", makes no drive.
  const struct {
    const char *path, *drive, *directory, *name, *extension;
  } cases[] = {
      {"c:\\toto\\tata/tutu.tete", "c:", "/toto/tata/", "tutu", ".tete"},
      {"toto/tata/tutu.tete", "", "toto/tata/", "tutu", ".tete"},
      {"tutu", "", "", "tutu", ""},
      {"titi/.tutu", "", "titi/", "", ".tutu"},
      {".tutu.tete", "", "", ".tutu", ".tete"},
      {"a.b/tutu", "", "a.b/", "tutu", ""},
      {"\\\\server\\share\\tutu.tete", "", "//server/share/", "tutu", ".tete"},
      {"/a:b/m.prt", "", "/a:b/", "m", ".prt"},
      {"", "", "", "", ""},
  };
  for (const auto& c : cases) {
    const Dtk_PathParts parts = Dtk_string(c.path).SplitPath();
    EXPECT_EQ(parts.drive, c.drive) << c.path;
    EXPECT_EQ(parts.directory, c.directory) << c.path;
    EXPECT_EQ(parts.name, c.name) << c.path;
    EXPECT_EQ(parts.extension, c.extension) << c.path;
  }
  const Dtk_string path = "c:\\toto\\tutu.tete", name = "tutu.tete", null;
  EXPECT_EQ(path.GetFullPath(), "c:/toto/");
  EXPECT_EQ(path.GetFileNameExt(), name);
  EXPECT_EQ(name.GetFullPath(), null);
  EXPECT_EQ(name.GetFileNameExt(), name);
  EXPECT_EQ(Dtk_string("").GetFileNameExt(), null);
  EXPECT_TRUE(path.test_extension("tete"));
  // The argument differs from the one above in its dot and in its case, so this does not tell
  // which of them matters.
  EXPECT_FALSE(path.test_extension(".TETE"));
}

class FileNames : public LocaleTest {};
IN_EVERY_LOCALE(FileNames);

TEST_P(FileNames, AreUtf8) {
  const TemporaryFolder folder;
  // The three characters take two, three and four bytes in UTF-8.
  const std::string path = folder / "\u00E9\u65E5\U0001F600";
  std::FILE* stream = Dtk_string(path).FOpen("wb");
  ASSERT_NE(stream, nullptr);
  std::fputs("abc", stream);
  std::fclose(stream);
  EXPECT_EQ(fs::directory_iterator(folder.Path())->path().string(), path);
  EXPECT_EQ(Dtk_string(path).GetFileSize(), 3);
  EXPECT_EQ(Dtk_string(path).RemoveFile(), 0);
  EXPECT_TRUE(fs::is_empty(folder.Path()));
}

TEST(FilePaths, FoldersAreNoFiles) {
  const TemporaryFolder folder;
  // The backslash must act as a separator here, though the system would accept it as part of a
  // name.
  const Dtk_string path = folder / "made\\inside", parent = folder / "made";
  // MakeDir creates one level only, so it fails as long as the parent is missing.
  EXPECT_EQ(path.MakeDir(), -1);
  EXPECT_EQ(parent.MakeDir(), 0);
  EXPECT_EQ(path.MakeDir(), 0);
  EXPECT_TRUE(dtk_PathExists(path));
  EXPECT_FALSE(path.FileExists());
  EXPECT_FALSE(dtk_CanWriteFile(path));
  EXPECT_EQ(path.RemoveFile(), -1);
  EXPECT_EQ(parent.RemoveDir(), -1);
  EXPECT_EQ(path.RemoveDir(), 0);
  EXPECT_FALSE(dtk_PathExists(path));
  EXPECT_FALSE(dtk_PathExists(""));
  EXPECT_EQ(Dtk_string().RemoveFile(), -1);
}

TEST(FilePaths, AFailedOpenLeavesErrno) {
  // Opening a missing file sets errno to ENOENT, so a 7 afterwards shows that FOpen keeps the
  // caller's value.
  errno = 7;
  EXPECT_EQ(Dtk_string("/nowhere/file").FOpen("rb"), nullptr);
  EXPECT_EQ(errno, 7);
}

TEST(FilePaths, CanWriteFileLeavesEverythingAsItWas) {
  const TemporaryFolder folder;
  Write(folder / "old", "content");
  EXPECT_TRUE(dtk_CanWriteFile(folder / "old"));
  EXPECT_TRUE(dtk_CanWriteFile(folder / "new"));
  EXPECT_FALSE(dtk_CanWriteFile(folder / "none/new"));
  EXPECT_EQ(Read(folder / "old"), "content");
  // Trying to open a new file for writing would create it, so the check must not leave it behind.
  EXPECT_FALSE(fs::exists(folder / "new"));
}

TEST(FilePaths, CopyIsWholeOrNotThere) {
  const TemporaryFolder folder;
  // An odd size, so copying in blocks of any even size ends with a partial block.
  const std::string content(200'001, 'x');
  Write(folder / "source", content);
  Write(folder / "empty", "");
  EXPECT_EQ(dtk_CopyFile(folder / "copy", folder / "source"), 0);
  EXPECT_TRUE(Read(folder / "copy") == content);
  // Opening the destination for writing first would empty the source.
  EXPECT_EQ(dtk_CopyFile(folder / "source", folder / "source"), 0);
  EXPECT_TRUE(Read(folder / "source") == content);
  // The destination comes first in the call. Trouble with it gives -2, trouble with the source -1,
  // and an empty source counts as trouble too.
  EXPECT_EQ(dtk_CopyFile("/dev/full", folder / "source"), -2);
  EXPECT_EQ(dtk_CopyFile(folder / "none/copy", folder / "source"), -2);
  EXPECT_EQ(dtk_CopyFile(folder / "second", folder / "empty"), -1);
  EXPECT_EQ(dtk_CopyFile(folder / "second", folder / "missing"), -1);
  EXPECT_FALSE(fs::exists(folder / "second"));
}

TEST(FilePaths, AppendedStreamsArriveOrFail) {
  const TemporaryFolder folder;
  Write(folder / "a", "one\ntwo");
  Write(folder / "b", std::string(70'000, 'b'));
  const auto append = [&](const std::string& destination) {
    std::FILE* files[] = {fopen(destination.c_str(), "ab"), fopen((folder / "a").c_str(), "rb"),
                          fopen((folder / "b").c_str(), "rb")};
    // The status is taken before the streams are closed, so an error that only fclose reports
    // would not be in it. The caller keeps all three streams and closes them.
    const int status = dtk_AppendStreams(files[0], files[1], files[2]);
    for (std::FILE* file : files) std::fclose(file);
    return status;
  };
  EXPECT_EQ(append(folder / "sum"), 0);
  EXPECT_EQ(Read(folder / "sum"), "one\ntwo" + std::string(70'000, 'b'));
  EXPECT_NE(append("/dev/full"), 0);
}

TEST(FilePaths, SanitizedNames) {
  // The colon and backslash of the drive stay. Each other forbidden character and the space become
  // one underscore, so the five in ?"<>| give five.
  Dtk_string name = "c:\\a*b?\"<>|d e/f";
  dtk_SanitizeFileName(name);
  EXPECT_EQ(name, "c:\\a_b_____d_e_f");
}

}  // namespace
