/*
 * Parts are only collected while they are open; closing them writes each tree of components in one
 * go. RegisterPSComponent has to come first, as CreatePartFile refuses until the writer's session
 * scope exists. All parts share state_ by reference, and find each other by path through it.
 * CloseAllParts then gives each part that isn't a component to a TreeWriter, which nests the
 * components between opening and closing calls.
 */
#include "host/legacy/toolkit/WriterToolkit.h"

#include <unistd.h>

#include <filesystem>
#include <unordered_set>
#include <utility>

#include "ugw/writer/WriterInterface.h"

namespace ZEK {
namespace {

bool CanWriteBeside(const std::string& path) {
  // The added dot keeps a bare file name working: its parent path is empty, and the check then
  // falls on the current folder.
  const std::filesystem::path folder = std::filesystem::path(path).parent_path() / ".";
  return access(folder.c_str(), W_OK | X_OK) == 0;
}

// Writes a part with all its components. A component is filled where it comes first.
class TreeWriter {
 public:
  // The path of the first part that failed.
  std::optional<std::string> Save(CollectedPart& root) {
    WriterSession session;
    if (!session.Start(root.Path(), root.Format(), root.IsMetric())) return root.Path();
    if (auto failed = Fill(root)) return failed;
    // By now no single part is at hand to blame, so the writer is asked which one failed.
    if (!session.End()) return DtkUgw_FailedPart().ToUtf8();
    return std::nullopt;
  }

 private:
  std::optional<std::string> Fill(CollectedPart& part) {
    part.Write();
    for (const auto& [component, placement, info] : part.Components()) {
      if (DtkUgw_OpenPart(component->FileName().Value(), placement, info) != dtkNoError) {
        return component->Path();
      }
      // insert succeeds only the first time. A part placed three times is opened and closed three
      // times, each with its own placement, but filled once.
      if (written_.insert(component).second) {
        if (auto failed = Fill(*component)) return failed;
      }
      if (DtkUgw_ClosePart() != dtkNoError) return component->Path();
    }
    return std::nullopt;
  }

  std::unordered_set<const CollectedPart*> written_;
};

}  // namespace

WriterToolkit::WriterToolkit(std::shared_ptr<LossReport> losses)
    : state_{.losses = std::move(losses)} {}

int WriterToolkit::RegisterPSComponent(const PS_COMPONENT& functions) {
  if (!functions.PS_PART_transmit_b || !functions.PS_MEMORY_block_f) return kBadArgument;
  state_.parasolid = functions;
  // A second registration replaces the functions but keeps the running session.
  if (!api_) api_.emplace();
  return kDone;
}

UGW_RESULT<UGW_PART*> WriterToolkit::CreatePartFile(const std::string& path, int version,
                                                    UGW_UNITS units) {
  constexpr int kLastOfFormat45 = 25;
  if (!api_ || state_.openParts.contains(path)) return {kBadArgument};
  if (!CanWriteBeside(path)) return {kCannotWrite};
  // Version 25 still gives format 45; 26 gives 60.
  const int format = version <= kLastOfFormat45 ? 45 : 60;
  parts_.push_back(std::make_unique<CollectedPart>(state_, path, format, units != kUgwInches));
  return {kDone, state_.openParts[path] = parts_.back().get()};
}

UGW_RESULT<std::string> WriterToolkit::CloseAllParts() {
  // The local list keeps the parts alive until all are written, since components point to each
  // other without owning. Their paths are free again afterwards.
  const auto parts = std::exchange(parts_, {});
  state_.openParts.clear();
  std::optional<std::string> firstFailed;
  for (const auto& part : parts) {
    if (part->IsComponent()) continue;
    // A fresh writer for each root, so a component shared by two roots is filled in both sessions.
    const std::optional<std::string> failed = TreeWriter().Save(*part);
    if (!firstFailed) firstFailed = failed;
  }
  return {firstFailed ? kCannotWrite : kDone, firstFailed.value_or("")};
}

}  // namespace ZEK
