/*
 * Turns the collected nodes of an output into finished data and stores them. WriteRecords settles
 * the parts and the root and writes the records; FinishData checks them and changes the version if
 * needed; Store delivers the bytes to the buffer or the file. Problems noted in the context along
 * the way decide the status at the end, unless a graver failure comes first.
 */
#include "xt/writer/WriteDriver.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "sources/util/BaseTypes/text/TextFormat.h"
#include "xt/model/DtkXtOutput.h"
#include "xt/records/NodeRecords.h"
#include "xt/writer/SchemaVersion.h"
#include "xt/writer/WriteReport.h"

namespace {

std::vector<DtkXtNode*> FindTopParts(const DtkXtModel& model) {
  std::vector<DtkXtNode*> parts;
  for (DtkXtNode* node : model.Nodes()) {
    const bool isPart = node->type == kXmtAssembly || node->type == kXmtBody;
    // A part that an instance refers to is reached through that instance, and one without records
    // of its own has nothing to write.
    if (isPart && node->ownRecordCount > 0 && !node->FirstOf(XtList::kReferringInstances))
      parts.push_back(node);
  }
  return parts;
}

// Data of one part begin with it, others with the list of theirs.
void ChooseRoot(DtkParasolidWriteContext& context, const std::vector<DtkXtNode*>& parts) {
  // The part takes the place of the root, and the old root node is removed from the model. With no
  // part or several, the root stays and gets the list, which may be empty.
  if (parts.size() == 1) return std::exchange(context.root, parts.front())->Remove();
  DtkXtNodeList& list = context.root->FindOrAddAttribute(XtChain::kMember, XtList::kSubInstances);
  for (DtkXtNode* part : parts) list.Append(part);
}

// Answers whether they hold a body.
bool WriteRecords(XtOpenOutput& output) {
  constexpr size_t kBytesOfNode = 80;  // a little above the average of binary data
  DtkParasolidWriteContext& context = output.context;
  // Bodies added through the writer have filled the list already. It is empty if nodes reached the
  // model in another way, or if there are none.
  if (output.parts.empty()) output.parts = FindTopParts(context.model);
  ChooseRoot(context, output.parts);
  // The last argument is an estimate of the size: 1,000 nodes give 80,000 bytes.
  context.output = std::make_unique<DtkXtOutput>(output.isText, output.path,
                                                 kBytesOfNode * context.model.NodeCount());
  if (!output.parts.empty()) return WriteAllNodes(context) > 0;
  // Without parts the root is the only record, so it gets its index here.
  context.root->index = 1;
  WriteNode(context, *context.root);
  return false;
}

// In the version that they need. Nothing, and a line in the log, when they are unsound.
std::optional<std::vector<std::byte>> FinishData(XtOpenOutput& output,
                                                 const XtWriteReport& report) {
  DtkParasolidWriteContext& context = output.context;
  // Checked before the data are finished, so unsound records never reach the buffer or the file.
  if (const auto& record = context.output->FirstUnsoundRecord()) {
    report.Failure(dtk_FormatText(" PSW ER : Flottant incorrect , item %d  type:%d ", record->index,
                                  record->type));
    return std::nullopt;
  }
  std::vector<std::byte> data = context.output->Finish();
  // Meshes are merged in by UpgradeVersion, so they need a version other than the plain one, whose
  // data leave unchanged below.
  if (context.meshBuilder) context.RequireVersion(kXtMeshVersion);
  if (context.version == kXtPlainVersion) return data;
  Dtk_Result<std::vector<std::byte>> upgraded = UpgradeVersion(context, data, output.isText);
  if (upgraded) return std::move(upgraded.value);
  report.Failure(
      dtk_FormatText("Cannot change to version %d (%d)", context.version, upgraded.status));
  return std::nullopt;
}

bool Store(XtOpenOutput& output, std::vector<std::byte> data) {
  if (output.buffer) {
    *output.buffer = std::move(data);
    return true;
  }
  std::fwrite(data.data(), 1, data.size(), output.file->Stream());
  return output.file->Commit() == dtkNoError;
}

int StatusOfReports(const DtkParasolidWriteContext& context) {
  return std::ranges::any_of(context.reports, &XtReportRecord::IsLoss) ? dtkErrorCannotCompute
                                                                       : dtkNoError;
}

}  // namespace

int WriteFile(XtOpenOutput& output, XtEndMode mode) {
  const DtkParasolidWriteContext& context = output.context;
  const XtWriteReport report(output.path, mode == XtEndMode::kWriteQuietly);
  // Leaves before any record is written, so neither buffer nor file receives data.
  if (mode == XtEndMode::kReportOnly) {
    report.Problems(context.reports);
    return StatusOfReports(context);
  }

  const bool hasBody = WriteRecords(output);
  // Relies on WriteRecords, which may just have filled the list of parts.
  output.parts.empty() ? report.NothingWritten(context) : report.Contents(context);
  std::optional<std::vector<std::byte>> data = FinishData(output, report);
  if (!data) return dtkErrorCannotCompute;
  if (!Store(output, std::move(*data))) {
    report.Failure("Cannot store the data");
    return dtkErrorOutputFile;
  }
  // Data without a body are stored all the same, and dtkErrorEmptyFile then takes precedence over
  // reported losses.
  return hasBody ? StatusOfReports(context) : dtkErrorEmptyFile;
}
