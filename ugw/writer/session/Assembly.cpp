/*
 * Keeps a stack of open parts, the root at the bottom, and turns those that are closed into files.
 * Opening takes a blank part, gives it a name and an entry in the registry and puts it on the
 * stack; the parent's entry then gets an instance of it. Closing takes it off, makes its records
 * on the caller's thread and hands the writing to the save queue. End and Abandon wait for that
 * queue and bring out the first failure.
 */
#include "ugw/writer/session/Assembly.h"

#include <algorithm>
#include <utility>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/entities/Dtk_Info.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/writer/session/FinalizePart.h"
#include "ugw/writer/session/SanitizePartName.h"

namespace Dtk_Ugw {
namespace {

// Takes over what the files of other parts need to know of one that was saved before.
int ReadExistingPart(PartEntry& entry, const Dtk_string& path) {
  File file(entry.name, path, Header());
  if (const int status = file.OpenFromFile(path)) return status;
  const auto* const block = file.GetBloc<StandardBloc>(BlocType::kOCC);
  if (!block) return dtkErrorCorruptedFile;

  entry.identity = file.GetHeader().identity;
  // Tags are taken in pairs up to the first gap: with instances at offsets 0, 1 and 3, two pairs
  // are added and the loop stops at 2.
  for (int32_t i = 0; block->FindObjectByTag(PartEntry::kFirstInstanceTag + i); ++i) {
    entry.AddTags(PartEntry::kFirstComponentTag + i, PartEntry::kFirstInstanceTag + i);
  }
  return dtkNoError;
}

}  // namespace

Assembly::Assembly(Settings settings)
    : m_settings(std::move(settings)),
      m_blankParts(m_settings.format, m_settings.isMetric),
      m_saveQueue(m_settings.workerCount) {
  if (Dtk_API* const api = Dtk_API::GetAPI()) {
    Dtk_LogData& report = api->GetLog().Data();
    report.m_OutputFileName = m_settings.path;
    report.m_OutputFormat = "UNIGRAPHICS";
  }
}

int Assembly::OpenRoot() {
  return OpenNewPart(m_registry.NewRoot(m_settings.path.GetFileName()), m_settings.path);
}

int Assembly::OpenPart(const Dtk_string& givenName, const Dtk_transfo& placement,
                       const Dtk_InfoPtr& attributes) {
  if (const int status = CheckComponent(givenName)) return status;
  // Stays valid when the stack grows, since it refers to the entry itself and not to the element
  // of m_openParts.
  PartEntry& parent = *m_openParts.back().entry;

  // A known part goes on the stack without content. GetCurrentPart is then null, so nothing can be
  // opened inside it, and ClosePart takes it off without saving.
  if (PartEntry* const known = m_registry.Find(givenName)) {
    m_openParts.push_back({known, nullptr});
    if (attributes) attributes->AddAttribute(kWasAlreadyInstancied, 1);
  } else {
    const PartEntry entry = m_registry.NewComponent(givenName);
    if (const int status = OpenNewPart(entry, ComponentPath(entry))) return status;
    if (attributes) attributes->RemoveAttribute(kWasAlreadyInstancied);
  }
  parent.AddInstance(*m_openParts.back().entry, placement, attributes);
  return dtkNoError;
}

int Assembly::InstanceExistingPart(const Dtk_string& givenName, const Dtk_transfo& placement,
                                   const Dtk_InfoPtr& attributes) {
  if (m_openParts.empty()) return dtkErrorEmptyFile;
  if (const int status = CheckComponent(givenName)) return status;

  const PartEntry* part = m_registry.Find(givenName);
  if (!part) {
    auto entry = std::make_unique<PartEntry>(m_registry.NewComponent(givenName));
    // NewComponent adds a number when the cleaned name is taken. After a part "a:b", the name
    // "a?b" gives "a_b_2", while its file would be a_b.prt, which belongs to the first.
    const bool isFileOfAnotherPart = entry->name != DtkUgw_SanitizePartName(givenName);
    if (isFileOfAnotherPart) return dtkErrorComponentAlreadyLoaded;
    if (const int status = ReadExistingPart(*entry, ComponentPath(*entry))) return status;
    // Registered only after the file was read, so a failure leaves the name free.
    part = &m_registry.Register(std::move(entry));
  }
  m_openParts.back().entry->AddInstance(*part, placement, attributes);
  return dtkNoError;
}

int Assembly::ClosePart() {
  if (m_openParts.size() < 2) return dtkErrorNullPointer;
  if (std::shared_ptr<NewPart> part = PopFinalized()) {
    const Dtk_string path = part->file.GetOutputPath();
    const std::thread::id openedBy = part->openedBy;
    auto save = [this, part = std::move(part)] {
      const int status = part->file.WriteStreams();
      if (m_settings.workerCount > 0) m_blankParts.ReadAhead();
      return status;
    };
    m_saveQueue.Add(path, std::move(save), openedBy);
  }
  return dtkNoError;
}

int Assembly::End() {
  // Comes first, so that saves still in the queue start no more reading ahead.
  m_blankParts.Close();
  while (m_openParts.size() > 1) ClosePart();
  const std::unique_ptr<NewPart> root = m_openParts.empty() ? nullptr : PopFinalized();
  if (root) m_saveQueue.Run(root->file.GetOutputPath(), [&] { return WriteRoot(root->file); });
  m_saveQueue.Finish();
  return GetFirstFailure().code;
}

// Its bytes are made while the others are saved. But the file that names them appears last, and a
// failure of theirs comes before its own.
int Assembly::WriteRoot(File& file) try {
  const int status = file.WriteStreams([this] { m_saveQueue.Finish(); });
  // Whether or not the callback ran, the failures of the others are noted before Run notes the
  // root's. A second Finish finds no job and no worker.
  m_saveQueue.Finish();
  return status;
} catch (...) {
  m_saveQueue.Finish();
  throw;
}

int Assembly::Abandon() {
  m_openParts.clear();
  return End();
}

NewPart* Assembly::GetCurrentPart() const {
  return m_openParts.empty() ? nullptr : m_openParts.back().part.get();
}

int Assembly::OpenNewPart(const PartEntry& entry, const Dtk_string& path) {
  auto [status, blank] = m_blankParts.Take();
  if (status != dtkNoError) return status;
  *blank.entry = entry;
  // The part refers to the entry that it was made with. So the values were copied into that one,
  // and it is that one which gets registered.
  std::unique_ptr<NewPart> part = std::move(blank.part);
  part->TakeNameOfEntry(path);
  if (const NewPart* const parent = GetCurrentPart()) {
    part->file.preferences = parent->file.preferences;
  }
  if (Dtk_API* const api = Dtk_API::GetAPI()) {
    api->GetLog().AddOutputFile(part->file.GetOutputPath());
  }
  m_openParts.push_back({&m_registry.Register(std::move(blank.entry)), std::move(part)});
  return dtkNoError;
}

// 0 when the current part can have a component of this name.
int Assembly::CheckComponent(const Dtk_string& givenName) const {
  // The root is registered under an empty given name, so an empty name here would find the root.
  if (!GetCurrentPart() || givenName.IsEmpty()) return dtkErrorNullPointer;
  // A part can't contain itself: while A is open with B inside it, another A under B is refused.
  const bool isOpen = std::ranges::any_of(
      m_openParts, [&](const OpenedPart& open) { return open.entry->givenName == givenName; });
  return isOpen ? dtkErrorComponentAlreadyLoaded : dtkNoError;
}

// Always ".prt", whatever the root has: that is how assemblies name the files of their components.
Dtk_string Assembly::ComponentPath(const PartEntry& entry) const {
  return m_settings.path.GetDrive() + m_settings.path.GetDirectory() + entry.name + ".prt";
}

// Takes the current part off the stack, with all its records made. Null when there is nothing to
// write: it was written before, or its records can't be made.
std::unique_ptr<NewPart> Assembly::PopFinalized() {
  std::unique_ptr<NewPart> part = std::move(m_openParts.back().part);
  m_openParts.pop_back();
  // The part is off the stack by now, so its parent is current again even if the records fail.
  const bool isFinalized =
      part && m_saveQueue.Run(part->file.GetOutputPath(), [&] { return FinalizeForSave(*part); });
  return isFinalized ? std::move(part) : nullptr;
}

}  // namespace Dtk_Ugw
