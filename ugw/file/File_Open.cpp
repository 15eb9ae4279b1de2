/*
 * Opens a part from a seed, a file or separate streams; all three ways end in ReadFromBuffer. That
 * reads the blocks, the external references and the JT data, and then lets the blocks resolve
 * their links. The blocks come first because the references look them up by number. A damaged
 * block or stream doesn't stop the others from being read, and the first failure in reading order
 * becomes the status.
 */
#include <algorithm>
#include <optional>
#include <utility>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/files/CompoundFile.h"
#include "sources/util/BaseTypes/files/FilePaths.h"
#include "ugw/file/BlocClasses.h"
#include "ugw/file/ExtRefStream.h"
#include "ugw/file/File.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/Sommaire.h"
#include "ugw/file/StreamContainer.h"
#include "ugw/file/VideBloc.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;

struct PartStreams {
  Bytes part, externalReferences, jtData;
};

std::optional<PartStreams> ReadContainer(std::FILE* file) {
  std::optional<StreamContainer> container = ReadStreamContainer(file);
  if (!container) return std::nullopt;
  auto& [header, streams] = *container;
  const Bytes& blocks = streams["/Root/UG_PART/UG_PART"];
  // The container keeps the header apart from the blocks. Joined, they form the one part stream
  // that ReadFromBuffer expects.
  header.insert(header.end(), blocks.begin(), blocks.end());
  return PartStreams{std::move(header), std::move(streams["/Root/UG_PART/ExternalReferences"]),
                     std::move(streams["/Root/FastLoad/JT"])};
}

std::optional<PartStreams> ReadCompoundDocument(std::FILE* file) {
  std::optional<Dtk_CompoundContent> streams = dtk_ReadCompoundFile(file, u"UG_PART");
  if (!streams) return std::nullopt;
  // No external references are taken from this kind of document, so that stream stays empty.
  return PartStreams{std::move((*streams)[u"UG_PART"]), {}, std::move((*streams)[u"JT"])};
}

std::unique_ptr<BigBloc> NewBloc(File& file, const Sommaire::Entry& entry) {
  if (entry.type == BlocType::kParasolid || entry.type == BlocType::kOtherParasolid) {
    return std::make_unique<ParasolidBloc>(file, entry.ugid, entry.type);
  }
  // A type for which NewStandardBloc gives nothing still gets a block. This keeps the blocks and
  // the entries of the contents in step, which ReadBlocs needs to pair them by index.
  if (auto block = NewStandardBloc(file, entry.ugid, entry.type)) return block;
  return std::make_unique<VideBloc>(file, entry.ugid);
}

template <class T>
void Expect(RFlux& f, T expected) {
  T found{};
  f(found);
  if (found != expected) throw FluxError(FluxError::kDamaged, "frame of a block");
}

// The block of this entry, up to the delimiter of the next one or the end mark. The stream begins
// where places count from, and only ever moves on: no bytes are read as two blocks.
RFlux TakeBloc(size_t index, const std::vector<Sommaire::Entry>& entries, RFlux& f) {
  // A place before the one that is reached comes out as more than there is.
  const auto bytesToDelimiter = [&](size_t i) {
    // A place points just behind the delimiter. With a delimiter of 4 bytes, place 100 and
    // position 60 leave 36 bytes to skip.
    return static_cast<size_t>(entries[i].place) - sizeof Sommaire::kDelimiter - f.Position();
  };
  // Passes over what lies before the first delimiter. Later it has nothing to skip, unless the
  // call before failed and left the position further back.
  f.Take(bytesToDelimiter(index));
  Expect(f, Sommaire::kDelimiter);
  if (index + 1 < entries.size()) return f.Slice(bytesToDelimiter(index + 1));
  // The last block has no next place to end at, so it takes all but the end mark, which must close
  // the stream.
  RFlux last = f.Slice(f.Left() - sizeof Sommaire::kEndMark);
  Expect(f, Sommaire::kEndMark);
  return last;
}

// Reading goes on after a failure, so that there is something to be looked at.
template <class Step>
int CodeOf(Step read) {
  // Only a FluxError is turned into a status; other exceptions pass through.
  try {
    return read();
  } catch (const FluxError&) {
    return dtkErrorCorruptedFile;
  }
}

int FirstFailure(const std::vector<int>& codes) {
  const auto failure = std::ranges::find_if(codes, [](int code) { return code != dtkNoError; });
  return failure == codes.end() ? dtkNoError : *failure;
}

}  // namespace

int File::OpenFromSeed(std::span<const std::byte> seed) {
  if (format() != 45 && format() != 60) return -1;
  // Reading replaces m_header by the seed's, whose format is needed to read the blocks. The file's
  // own header comes back right after, also when reading failed.
  const Header header = m_header;
  const int status = ReadFromBuffer(seed, {}, {});
  const int seedFormat = std::exchange(m_header, header).format;
  if (status != dtkNoError) return status;
  // The blocks were read in the seed's format and will be written in that of the file, so the two
  // must agree.
  if (seedFormat != format()) return dtkErrorCorruptedFile;
  for (const auto& bloc : m_blocs) bloc->PrepareForSave();
  return dtkNoError;
}

int File::OpenFromFile(const Dtk_string& path) {
  const Dtk_OpenFile file(path.FOpen("rb"));
  if (!file) return dtkErrorFileNotExist;
  std::optional<PartStreams> streams = ReadContainer(file.get());
  if (!streams) streams = ReadCompoundDocument(file.get());
  if (!streams) return dtkErrorCorruptedFile;
  return ReadFromBuffer(streams->part, streams->externalReferences, streams->jtData);
}

int File::ReadFromBuffer(std::span<const std::byte> part,
                         std::span<const std::byte> externalReferences,
                         std::span<const std::byte> jtBytes) {
  const RecordArena arena;
  // The braces guarantee that the steps run from top to bottom. ReadBlocs sets m_header, so
  // format() in the two later steps is that of the part just read.
  const int status = FirstFailure({
      CodeOf([&] { return ReadBlocs(part); }),
      CodeOf([&] { return ReadExternalReferences(*this, RFlux(externalReferences, format())); }),
      CodeOf([&] {
        jtData.Read(RFlux(jtBytes, format()));
        return dtkNoError;
      }),
  });
  // Also runs after a failure, for the blocks that could be read.
  for (const auto& bloc : m_blocs) bloc->ResolveExternLinks();
  return status;
}

int File::ReadBlocs(std::span<const std::byte> part) {
  RFlux f(part, format());
  f(m_header);
  // A new reader, because the format is known only now that the header has been read. It begins
  // where the places in the contents count from.
  RFlux section(part.subspan(Sommaire::GetOrigin(format(), f.Position())), format());
  Sommaire contents;
  f(contents);
  // The map goes first, as it points to the blocks that the next line destroys.
  m_blocOfUGID.clear();
  m_blocs.clear();
  for (const Sommaire::Entry& entry : contents.entries) AppendBloc(NewBloc(*this, entry));
  if (m_blocs.empty()) return dtkErrorCorruptedFile;

  std::vector<int> codes;
  for (size_t i = 0; i < m_blocs.size(); ++i) {
    // All blocks draw on the same section, so they must be taken in file order. The step is
    // guarded for each block, and after a failure the next one is still tried.
    codes.push_back(
        CodeOf([&] { return m_blocs[i]->Read(TakeBloc(i, contents.entries, section)); }));
  }
  return FirstFailure(codes);
}

}  // namespace Dtk_Ugw
