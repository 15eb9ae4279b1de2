/*
 * Stores the associated files of each standard block as numbers into one table of texts that all
 * blocks share, and makes them again on reading. The stream holds a start, a table of blocks and
 * places, the groups of entries, and last the texts. Writing builds the groups aside, because
 * their places depend on the size of the start and the table in front of them. Reading runs
 * straight through in the same order and doesn't use the places.
 */
#include "ugw/file/ExtRefStream.h"

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "ugw/file/BytesOf.h"
#include "ugw/file/File.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/serial/Constants.h"
#include "ugw/serial/NameIndexTable.h"

namespace Dtk_Ugw {
namespace {

constexpr int32_t kVersion = 1;  // NX writes 3, with another layout

struct Start {
  BrutChain<12> mark{"EXTREFSTREAM"};
  int32_t version = kVersion;
  uint32_t textsPlace = 0;

  void Serialize(Flux& f) { f(mark, version, textsPlace); }
};

struct GroupPlace {
  uint32_t ugid = 0, place = 0;

  void Serialize(Flux& f) { f(ugid, place); }
};

struct BlockTable {
  LTab<GroupPlace> groups;

  void Serialize(Flux& f) { f(constant<int8_t>(2), groups, constant<int32_t>(0)); }
};

// An associated file: four numbers of texts.
struct Entry {
  int32_t fileName = 0, blockKey = 0, path = 0, code = 0;

  void Serialize(Flux& f) {
    LTab<int32_t> none;
    f(constant<int8_t>(1), fileName, blockKey, path, code, constant<int16_t>(0), none, none);
  }
};

struct Group {
  LTab<Entry> entries;

  void Serialize(Flux& f) {
    f(constant<int32_t>(1), constant<int8_t>(0), entries, constant<int32_t>(0));
  }
};

using Texts = LTab<PrefixedString<int16_t>>;

// The texts get their numbers in this order.
Entry MakeEntry(const Tail1& file, NameIndexTable& texts) {
  // The numbering order differs from the stored order: the file name is numbered last here but
  // comes first in Entry::Serialize.
  Entry entry;
  entry.blockKey = texts.FindOrAdd(file.GetBlocKey());
  entry.path = texts.FindOrAdd(file.GetPath());
  entry.code = texts.FindOrAdd(file.GetCode());
  entry.fileName = texts.FindOrAdd(file.GetFileName());
  return entry;
}

void AddAssocFiles(StandardBloc& block, const Group& group, const Texts& texts) {
  const auto hasText = [&texts](int32_t index) {
    // A negative number becomes a very large unsigned one, so this one comparison checks both ends
    // of the range.
    return static_cast<uint32_t>(index) < texts.size();
  };
  const auto text = [&texts](int32_t index) { return texts[static_cast<size_t>(index)].Text(); };
  for (const Entry& entry : group.entries) {
    // The path needs no check, as it isn't used here: the new Tail1 takes its path from the output
    // path of its owner's file.
    if (!hasText(entry.fileName) || !hasText(entry.code) || !hasText(entry.blockKey)) continue;
    block.AddAssocFile(
        MakeShared<Tail1>(block, text(entry.fileName), text(entry.code), text(entry.blockKey)));
  }
}

}  // namespace

void WriteExternalReferences(const File& file, WFlux& f) {
  NameIndexTable texts;
  // The part's own file name is the first text, even when no block has associated files.
  texts.FindOrAdd(file.GetPartName().ToUtf8() + ".prt");
  BlockTable table;
  WFlux groups(f.format());
  for (const auto& bloc : file.GetBlocs()) {
    const auto* block = dynamic_cast<const StandardBloc*>(bloc.get());
    if (!block) continue;
    // For now the place counts from the first group. A block without associated files gets an
    // entry and an empty group too.
    table.groups.push_back({block->UGID(), static_cast<uint32_t>(groups.Size())});
    Group group;
    for (const auto& assocFile : block->GetAssocFiles()) {
      group.entries.push_back(MakeEntry(*assocFile, texts));
    }
    groups(group);
  }

  Start start;
  // Both are measured before their places are filled in, so their size must not depend on those
  // values. If they take 100 bytes together, a group at 30 gets place 130.
  const auto groupsPlace =
      static_cast<uint32_t>(BytesOf(start, f.format()).size() + BytesOf(table, f.format()).size());
  for (GroupPlace& group : table.groups) group.place += groupsPlace;
  start.textsPlace = groupsPlace + static_cast<uint32_t>(groups.Size());
  Texts stored;
  for (const std::string& text : texts) stored.push_back({text});
  f(start, table);
  f.Append(groups.Written());
  f(stored);
}

int ReadExternalReferences(File& file, RFlux f) {
  // An empty stream is no error; OpenFromSeed, for one, passes none.
  if (f.Left() == 0) return dtkNoError;
  Start start;
  f(start);
  if (start.mark.text != Start().mark.text) return dtkErrorCorruptedFile;
  if (start.version != kVersion) return dtkErrorVersionNotSupported;
  BlockTable table;
  f(table);
  // One group follows for each table entry, in the same order, so the index alone ties a group to
  // its block.
  std::vector<Group> groups(table.groups.size());
  for (Group& group : groups) f(group);
  Texts texts;
  f(texts);
  for (size_t i = 0; i < groups.size(); ++i) {
    auto* block = dynamic_cast<StandardBloc*>(file.GetBlocByUGID(table.groups[i].ugid));
    if (block) AddAssocFiles(*block, groups[i], texts);
  }
  return dtkNoError;
}

}  // namespace Dtk_Ugw
