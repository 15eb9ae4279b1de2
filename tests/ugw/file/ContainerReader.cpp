/*
 * Splits a part file into the streams that the tests compare. The first eight bytes decide between
 * a container with a directory of its own and a compound file; both ways end in the same
 * PartStreams. Each broken rule throws through Require, so a result means that all the checks
 * held.
 */
#include "tests/ugw/file/ContainerReader.h"

#include <xxhash.h>

#include <map>
#include <stdexcept>
#include <string>
#include <utility>

#include "tests/sources/util/BaseTypes/files/CompoundReader.h"

namespace {

void Require(bool isSound, const std::string& fault) {
  if (!isSound) throw std::runtime_error("container: " + fault);
}

// NX puts more behind the directory and behind the streams than a reader of parts needs.
PartStreams ReadStreamContainer(ByteSpan file) {
  // 25 is 8 bytes of signature, 1 of version and two places of 8 bytes each.
  constexpr size_t kDirectory = 25;
  ByteCursor at(file, 8);
  Require(at.Get<uint8_t>() == 6, "version");
  const auto partPlace = at.Get<uint64_t>();
  const bool hasMore = at.Get<uint64_t>() != ~uint64_t{0};
  Require(at.Text(6) == "HEADER", "head of the directory");
  std::map<std::string, ByteSpan> streams;
  std::map<uint64_t, uint64_t> ends;  // by start
  for (auto count = at.Get<uint32_t>(); count > 0; --count) {
    const std::string name(at.Text<int32_t>());
    const auto start = at.Get<uint64_t>();
    const auto size = at.Get<uint64_t>();
    // Folders and empty streams take up no bytes, so they stay out of the chain that is checked
    // below.
    if (name.ends_with('/') || size == 0) continue;
    streams[name] = ByteCursor(file, start).Take(size);
    ends[start] = start + size;
  }
  const ByteSpan header = at.Take(2 * size_t{at.Get<uint16_t>()});
  // Taken before the check value is read, so that the value isn't part of what it covers.
  const size_t checked = at.Place() - kDirectory;
  Require(at.Get<uint32_t>() == XXH32(file.data() + kDirectory, checked, 0), "check value");

  Require(!ends.empty(), "no streams");
  // Without further data the first stream must follow the directory at once and the last must end
  // the file. Otherwise the chain starts wherever the first stream lies.
  uint64_t end = hasMore ? ends.begin()->first : at.Place();
  // The map sorts by start. Each stream must begin where the one before ended: with 100 to 150
  // read, the next start has to be 150.
  for (const auto& [start, streamEnd] : ends)
    Require(start == std::exchange(end, streamEnd), "streams don't lie one behind the other");
  Require(hasMore || end == file.size(), "bytes behind the last stream");
  // A name that isn't there yields an empty span, whose null pointer fails the next check.
  const ByteSpan part = streams["/Root/UG_PART/UG_PART"];
  Require(part.data() == file.data() + partPlace, "place of the part stream");
  return {.isCompound = false,
          .part = Joined({header, part}),
          .jt = Joined({streams["/Root/FastLoad/JT"]}),
          .externalReferences = Joined({streams["/Root/UG_PART/ExternalReferences"]})};
}

}  // namespace

PartStreams ReadPartStreams(ByteSpan file, SavedBy savedBy) {
  if (ByteCursor(file).Text(8) == "SPLMSSTR") return ReadStreamContainer(file);
  Require(ByteCursor(file).Text(8) == "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", "no part file");
  std::map<std::string, StreamRuns> streams = CompoundStreams(file);
  Require(streams.contains("UG_PART/UG_PART"), "no stream of the part");
  Require(savedBy == SavedBy::kNx || streams.contains("UG_PART/JT"), "no stream of JT data");
  return {.isCompound = true,
          .part = Joined(streams.at("UG_PART/UG_PART")),
          .jt = Joined(streams["UG_PART/JT"]),
          .externalReferences = {}};
}
