/*
 * Checks that a file is replaced as a whole or not at all. Save creates an output file, writes
 * through its stream and commits, and the tests then read the target and count the entries of its
 * folder, so that leftovers show as well as damage. The write limit is static state, which stays
 * in force for later files until it is lifted.
 */
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>
#include <thread>
#include <vector>

#include "tests/TemporaryFolder.h"

namespace {

namespace fs = std::filesystem;

std::string Read(const std::string& path) {
  std::ifstream stream(path);
  return {std::istreambuf_iterator<char>(stream), {}};
}

// Gives 0 only when the commit succeeds. The results of fputc are ignored, so a failed write has
// to show in Commit.
int Save(const std::string& path, const std::string& content) {
  auto file = Dtk_OutputFile::Create(path);
  if (!file) return -1;
  for (const char byte : content) std::fputc(byte, file->Stream());
  return file->Commit();
}

size_t CountFiles(const TemporaryFolder& folder) {
  return std::distance(fs::directory_iterator(folder.Path()), {});
}

unsigned Rights(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 ? status.st_mode & 0777 : 0;
}

TEST(DtkOutputFile, FailedWritesLeaveTheOldFile) {
  const TemporaryFolder folder;
  const std::string path = folder / "part.prt";
  ASSERT_EQ(Save(path, "old"), 0);
  // One byte too many can wait in the stream's buffer until the commit, while a million are more
  // than it holds and fail during the writing.
  for (const uint64_t limit : {0, 1, 100'000}) {
    for (const size_t behind : {1, 1'000'000}) {
      Dtk_OutputFile::FailWritesAfter(limit);
      EXPECT_NE(Save(path, std::string(limit + behind, 'n')), 0) << limit << ' ' << behind;
      // Exactly as many bytes as the limit still pass, although the save before used the limit up:
      // it counts anew for each file.
      EXPECT_EQ(Save(folder / "whole", std::string(limit, 'w')), 0) << limit;
      Dtk_OutputFile::FailWritesAfter({});
      EXPECT_EQ(Read(path), "old");
      EXPECT_EQ(fs::file_size(folder / "whole"), limit);
      fs::remove(folder / "whole");
      EXPECT_EQ(CountFiles(folder), 1u);
    }
  }
}

TEST(DtkOutputFile, NothingHappensWithoutCommit) {
  const TemporaryFolder folder;
  ASSERT_EQ(Save(folder / "old", "old"), 0);
  for (const char* name : {"old", "new"}) {
    auto file = Dtk_OutputFile::Create(folder / name);
    ASSERT_TRUE(file);
    std::fputs("other", file->Stream());
    // The second entry is the unfinished file, which exists beside "old" even when "old" is its
    // target.
    EXPECT_EQ(CountFiles(folder), 2u);
  }
  EXPECT_EQ(CountFiles(folder), 1u);
  EXPECT_EQ(Read(folder / "old"), "old");
  EXPECT_FALSE(Dtk_OutputFile::Create(folder / "none/new"));
  EXPECT_FALSE(Dtk_OutputFile::Create(folder.Path().string()));
  EXPECT_FALSE(Dtk_OutputFile::Create({}));
}

TEST(DtkOutputFile, FollowsLinksAndKeepsRights) {
  const TemporaryFolder folder;
  // With this mask a new file gets 0666 & ~027 = 0640. The mask belongs to the whole process, so
  // it is put back at the end.
  const mode_t mask = umask(027);
  fs::create_directory(folder / "store");
  fs::create_symlink("store/part", folder / "link");
  fs::create_symlink("ring", folder / "ring");

  EXPECT_EQ(Save(folder / "link", "first"), 0);  // nothing is there yet
  EXPECT_EQ(Rights(folder / "store/part"), 0640u);
  // The mask could not produce 0606, so finding it after the next save shows that the rights came
  // from the old file.
  fs::permissions(folder / "store/part", fs::perms(0606));
  EXPECT_EQ(Save(folder / "link", "second"), 0);
  EXPECT_EQ(Rights(folder / "store/part"), 0606u);
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
  EXPECT_EQ(Read(folder / "store/part"), "second");
  EXPECT_FALSE(Dtk_OutputFile::Create(folder / "ring"));
  umask(mask);
}

TEST(DtkOutputFile, ReadOnlyFilesAreRefused) {
  const TemporaryFolder folder;
  ASSERT_EQ(Save(folder / "part", "old"), 0);
  fs::permissions(folder / "part", fs::perms(0444));
  fs::permissions(folder.Path(), fs::perms::all);  // the folder would let the file be replaced

  constexpr uid_t kNobody = 65534;
  const uid_t user = geteuid();
  // Permission bits do not stop root. Only the effective user changes, so that the last line can
  // change it back.
  if (user == 0 && seteuid(kNobody) != 0)
    GTEST_SKIP() << "only root here, who may write everything";
  EXPECT_FALSE(Dtk_OutputFile::Create(folder / "part"));
  EXPECT_TRUE(Dtk_OutputFile::Create(folder / "other"));
  EXPECT_EQ(seteuid(user), 0);
}

TEST(DtkOutputFile, DevicesAreWrittenDirectly) {
  EXPECT_EQ(Save("/dev/null", "text"), 0);
  EXPECT_NE(Save("/dev/full", "text"), 0);
  // Renaming a finished file onto the device would have left a regular file here.
  EXPECT_TRUE(fs::is_character_file("/dev/null"));
}

TEST(DtkOutputFile, ThreadsSaveSideBySide) {
  const TemporaryFolder folder;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&, i] {
      const std::string content(300'000, char('a' + i));
      for (int k = 0; k < 20; ++k) {
        EXPECT_EQ(Save(folder / std::to_string(i), content), 0);
        EXPECT_EQ(Save(folder / "shared", content), 0);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  // Four files of their own and the shared one, with no temporary file left.
  EXPECT_EQ(CountFiles(folder), 5u);
  for (const auto& entry : fs::directory_iterator(folder.Path())) {
    const std::string content = Read(entry.path());
    // Whichever thread saved last, the content must be one letter throughout.
    EXPECT_EQ(content, std::string(300'000, content.at(0)));
  }
}

}  // namespace
