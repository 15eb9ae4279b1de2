/*
 * Writes a file under a temporary name and renames it over its target at the end. Create opens
 * anything but a regular file directly; otherwise it makes a new file beside the target and State
 * keeps both names. The caller fills Stream(), then Commit closes it and renames. The destructor
 * of State closes and unlinks what was not committed, so early returns need no cleanup of their
 * own. A limit shared by the process is read as each stream opens.
 */
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <limits>
#include <string>
#include <utility>

#include "sources/util/BaseTypes/files/FilePaths.h"

namespace {

constexpr size_t kBufferSize = 1 << 18;  // bytes
constexpr uint64_t kNoLimit = std::numeric_limits<uint64_t>::max();

std::atomic<uint64_t> g_failWritesAfter = kNoLimit;

// A full disk for tests: takes the bytes up to the limit, then fails.
struct LimitedFile {
  int descriptor;
  uint64_t left;

  static ssize_t Write(void* cookie, const char* bytes, size_t count) {
    auto& file = *static_cast<LimitedFile*>(cookie);
    // With 10 bytes left, a write of 8 passes whole and the next 8 come back as 2, which the
    // stream takes for an error.
    const size_t taken = std::min<uint64_t>(count, file.left);
    file.left -= taken;
    return taken == 0 ? 0 : write(file.descriptor, bytes, taken);
  }
  static int Seek(void* cookie, off64_t* position, int whence) {
    *position = lseek64(static_cast<LimitedFile*>(cookie)->descriptor, *position, whence);
    return *position < 0 ? -1 : 0;
  }
  static int Close(void* cookie) {
    const std::unique_ptr<LimitedFile> file(static_cast<LimitedFile*>(cookie));
    return close(file->descriptor);
  }
};

std::FILE* OpenStream(int descriptor) {
  const uint64_t limit = g_failWritesAfter;
  if (limit == kNoLimit) return fdopen(descriptor, "wb");
  return fopencookie(new LimitedFile{descriptor, limit}, "wb",
                     {nullptr, LimitedFile::Write, LimitedFile::Seek, LimitedFile::Close});
}

// Where a link leads, also when nothing is there yet. Empty for a ring of links.
std::string FollowLinks(std::filesystem::path path) {
  // A ring never makes read_symlink fail, so the count ends it; a chain of 40 links gives the
  // empty path too.
  constexpr int kMostLinks = 40;
  std::error_code error;
  for (int i = 0; i < kMostLinks; ++i) {
    const std::filesystem::path link = std::filesystem::read_symlink(path, error);
    if (error) return path.string();
    // A relative link counts from the folder of the link itself; an absolute one replaces the
    // whole path.
    path = path.parent_path() / link;
  }
  return {};
}

struct TemporaryFile {
  int descriptor = -1;
  std::string path;
};

// Makes a new file in the folder of the target. Its rights are the target's, when there is one, and
// never wider in between.
TemporaryFile MakeFileBeside(const std::string& target, const struct stat* old) {
  static std::atomic<unsigned> number = 0;
  // The same folder keeps the rename within one file system. Without a slash, npos + 1 wraps to 0
  // and the folder is empty, meaning the current one.
  const std::string folder = target.substr(0, target.rfind('/') + 1);
  const mode_t rights = old ? old->st_mode & 0777 : 0666;
  TemporaryFile file;
  // O_EXCL refuses a name that exists, so the next number is tried; other errors leave the
  // descriptor negative.
  do {
    file.path = folder + ".saving-" + std::to_string(getpid()) + "-" + std::to_string(++number);
    file.descriptor = open(file.path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, rights);
  } while (file.descriptor < 0 && errno == EEXIST);
  if (file.descriptor >= 0 && old) {
    // Only root can hand a file to another owner; members of a group can keep the group.
    [[maybe_unused]] const bool hasOwner =
        fchown(file.descriptor, old->st_uid, old->st_gid) == 0 ||
        fchown(file.descriptor, static_cast<uid_t>(-1), old->st_gid) == 0;
    // The umask may have narrowed the rights in open(); this restores them once the owner is
    // settled.
    fchmod(file.descriptor, rights);
  }
  return file;
}

}  // namespace

struct Dtk_OutputFile::State {
  std::unique_ptr<char[]> buffer = std::make_unique_for_overwrite<char[]>(kBufferSize);
  std::FILE* stream = nullptr;
  std::string target;
  std::string temporary;  // empty when the stream writes into a device or pipe

  State() = default;
  State(const State&) = delete;
  ~State() {
    // Closing flushes through the buffer, so it must come before the members are destroyed.
    if (stream) std::fclose(stream);
    Discard();
  }

  bool Open(int descriptor) {
    if (descriptor < 0) return false;
    stream = OpenStream(descriptor);
    if (!stream) {
      close(descriptor);
      return false;
    }
    return std::setvbuf(stream, buffer.get(), _IOFBF, kBufferSize) == 0;
  }

  void Discard() {
    if (!temporary.empty()) unlink(std::exchange(temporary, {}).c_str());
  }
};

std::optional<Dtk_OutputFile> Dtk_OutputFile::Create(const Dtk_string& path) {
  const std::string name = dtk_SystemPath(path);
  if (name.empty()) return std::nullopt;
  auto state = std::make_unique<State>();

  struct stat old;
  const bool hasEntry = lstat(name.c_str(), &old) == 0;  // each look waits for the folder's writers
  const bool isLink = hasEntry && S_ISLNK(old.st_mode);
  const bool isThere = isLink ? stat(name.c_str(), &old) == 0 : hasEntry;
  if (isThere && !S_ISREG(old.st_mode)) {
    if (!state->Open(open(name.c_str(), O_WRONLY | O_CLOEXEC))) return std::nullopt;
    return Dtk_OutputFile(std::move(state));
  }
  // A rename asks only for rights to the folder, so a write-protected target has to be refused
  // here.
  if (isThere && faccessat(AT_FDCWD, name.c_str(), W_OK, AT_EACCESS) != 0) return std::nullopt;

  state->target = isLink ? FollowLinks(name) : name;
  if (state->target.empty()) return std::nullopt;
  TemporaryFile file = MakeFileBeside(state->target, isThere ? &old : nullptr);
  // Kept only for a file made here, and before Open, so that a failure there still removes it.
  if (file.descriptor >= 0) state->temporary = std::move(file.path);
  if (!state->Open(file.descriptor)) return std::nullopt;
  return Dtk_OutputFile(std::move(state));
}

Dtk_OutputFile::Dtk_OutputFile(std::unique_ptr<State> state) : m_state(std::move(state)) {}
Dtk_OutputFile::Dtk_OutputFile(Dtk_OutputFile&&) noexcept = default;
Dtk_OutputFile& Dtk_OutputFile::operator=(Dtk_OutputFile&&) noexcept = default;
Dtk_OutputFile::~Dtk_OutputFile() = default;

std::FILE* Dtk_OutputFile::Stream() { return m_state->stream; }

int Dtk_OutputFile::Commit() {
  State& state = *m_state;
  if (!state.stream) return dtkErrorOutputFile;
  const bool wroteAll = std::ferror(state.stream) == 0;
  // The last buffered bytes are written here, so a full disk may show only now. The null pointer
  // keeps the destructor from closing again and makes a second Commit fail.
  const bool closed = std::fclose(std::exchange(state.stream, nullptr)) == 0;
  const bool isWhole = wroteAll && closed;
  if (state.temporary.empty()) return isWhole ? dtkNoError : dtkErrorOutputFile;
  if (!isWhole || std::rename(state.temporary.c_str(), state.target.c_str()) != 0) {
    state.Discard();
    return dtkErrorOutputFile;
  }
  // The file now bears the target's name; an empty path leaves the destructor nothing to unlink.
  state.temporary.clear();
  return dtkNoError;
}

void Dtk_OutputFile::FailWritesAfter(std::optional<uint64_t> bytes) {
  g_failWritesAfter = bytes.value_or(kNoLimit);
}
