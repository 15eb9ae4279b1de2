/*
 * Saves a part in two halves. FinalizeForSave brings the records up to date and has each block
 * build its content; WriteStreams arranges the objects, turns header and blocks into runs of bytes
 * and puts them into a compound document for format 45 or a stream container otherwise. Bulk data
 * is referred to where it lies in the part, so the part must not change until the file is written.
 * The output is committed only after everything has been written to it.
 */
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/files/CompoundFile.h"
#include "sources/util/BaseTypes/files/Dtk_OutputFile.h"
#include "ugw/file/BytesOf.h"
#include "ugw/file/ExtRefStream.h"
#include "ugw/file/File.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/file/Sommaire.h"
#include "ugw/file/StandardBloc.h"
#include "ugw/file/StreamContainer.h"
#include "ugw/om/part/ParameterRecords.h"
#include "ugw/om/part/RM_part.h"
#include "ugw/om/solid/SolidRecords.h"
#include "ugw/serial/Constants.h"

namespace Dtk_Ugw {
namespace {

using Bytes = std::vector<std::byte>;

// Bytes made for this save and, between them, those that lie in the part.
struct Stream {
  // Views of the bytes in made or in the part, in the order of the stream.
  Dtk_ByteRuns runs;
  std::vector<Bytes> made;

  // When made grows, its vectors move but their bytes stay where they are, so earlier runs remain
  // valid. A copied Stream would still refer to the bytes of the first one.
  void Add(Bytes bytes) { runs.push_back(made.emplace_back(std::move(bytes))); }
  void Add(const Dtk_ByteRuns& lying) { runs.insert(runs.end(), lying.begin(), lying.end()); }
};

ShaPtr<UGS::RM_part> GetRMPart(const File& file) {
  const auto* const records = file.GetBloc<StandardBloc>(BlocType::kRM);
  return records ? records->GetPartObject<UGS::RM_part>() : nullptr;
}

// Records hold the units of the header and the preferences as well.
void StoreSettings(const File& file, const UGS::RM_part& part) {
  if (const auto application = part.Find<UGS::ACOM_parameter>()) {
    application->SetUnitFlag(file.GetHeader().isMetric);
  }
  if (const auto modelling = part.Find<UGS::Solid::Parameter>()) {
    const ModelingPreferences& preferences = file.preferences;
    modelling->SetParameter1(preferences.distanceTolerance, file.format());
    modelling->SetParameter2(preferences.angleTolerance, file.format());
    modelling->SetParameter0(preferences.density, preferences.densityUnits, file.format());
  }
}

// NX wants header lines, and something behind the data, in the first block of this kind.
void CompleteFirst(const std::vector<ParasolidBloc*>& blocs) {
  if (blocs.empty()) return;
  // An empty trailer becomes a single '0'; a longer one is cut to its first byte, and a single
  // byte stays as it is.
  blocs[0]->trailer.resize(1, std::byte{'0'});
  // A header that was read from the seed or set before is kept.
  if (blocs[0]->header.empty()) blocs[0]->SetDefaultHeader();
}

// All that follows the header: the table of contents and the blocks.
Stream WriteBlocs(const File& file, const Bytes& header) {
  // The part of the header that places count. With a header of 100 bytes, origin 0 gives 100 and
  // origin 100 gives 0.
  const size_t begin = header.size() - Sommaire::GetOrigin(file.format(), header.size());
  Sommaire contents;
  for (const auto& bloc : file.GetBlocs()) {
    contents.entries.push_back({bloc->UGID(), bloc->Type()});
  }
  Stream stream;
  stream.Add(BytesOf(contents, file.format()));  // without places: its size counts
  // Where the next delimiter goes, measured from the origin.
  size_t place = begin + stream.made[0].size();
  for (size_t i = 0; i < contents.entries.size(); ++i) {
    BigBloc& bloc = *file.GetBlocs()[i];
    WFlux f(file.format());
    f(constant(Sommaire::kDelimiter));
    // The place lies behind the delimiter. With begin 100, contents of 50 bytes and a delimiter of
    // 4, the first is 154. If that block writes 20 bytes and has 1,000 of bulk, the next delimiter
    // is at 1,174 and the next place is 1,178.
    contents.entries[i].place = static_cast<int64_t>(place + f.Size());
    bloc.Write(f);
    const Dtk_ByteRuns bulk = bloc.GetBulk();
    place += f.Size() + dtk_CountBytes(bulk);
    stream.Add(f.TakeBytes());
    stream.Add(bulk);
  }
  // Now with the places. The table must have the same size as the first time, or every place would
  // be off. The run is set again because the new bytes lie elsewhere in memory.
  stream.runs[0] = stream.made[0] = BytesOf(contents, file.format());
  stream.Add(BytesOf(constant(Sommaire::kEndMark), file.format()));
  return stream;
}

Stream WriteJtData(const File& file) {
  WFlux f(file.format());
  file.jtData.Write(f);
  Stream stream;
  stream.Add(f.TakeBytes());
  // Stays in jtData and isn't copied, so the file must outlive the stream.
  stream.Add(file.jtData.GetBulk());
  return stream;
}

bool WriteCompoundDocument(const File& file, const Bytes& header, const Stream& blocs) {
  const Stream jt = WriteJtData(file);
  // Joins views only; the header and the blocks stay with the caller until the document is
  // written.
  Dtk_ByteRuns part = {header};
  part.insert(part.end(), blocs.runs.begin(), blocs.runs.end());
  const Dtk_CompoundStream streams[] = {{u"JT", jt.runs}, {u"UG_PART", part}};
  auto output = Dtk_OutputFile::Create(file.GetOutputPath());
  return output && dtk_WriteCompoundFile(output->Stream(), u"UG_PART", streams) &&
         output->Commit() == dtkNoError;
}

bool WriteContainer(const File& file, const Bytes& header, const Stream& blocs) {
  const Stream jt = WriteJtData(file);
  // Has to live until the container is written, since the list of streams refers to its bytes.
  WFlux references(file.format());
  WriteExternalReferences(file, references);
  std::vector<ContainerStream> streams = {
      {"/Root/", {}},
      {"/Root/FastLoad/", {}},
      {"/Root/UG_PART/", {}},
      {"/Root/UG_PART/UG_PART", blocs.runs},
      {"/Root/UG_PART/ExternalReferences", {references.Written()}},
  };
  // Without JT data the stream is left out, while its folder entry stays.
  if (dtk_CountBytes(jt.runs) > 0) streams.push_back({"/Root/FastLoad/JT", jt.runs});
  auto output = Dtk_OutputFile::Create(file.GetOutputPath());
  return output && WriteStreamContainer(output->Stream(), header, streams) &&
         output->Commit() == dtkNoError;
}

}  // namespace

int File::FinalizeForSave() {
  constexpr int kNoContent = -34;

  const RecordArena arena;
  const ShaPtr<UGS::RM_part> part = GetRMPart(*this);
  // The settings go into the records before the blocks are finalized, so that what the blocks
  // build includes them.
  if (part) StoreSettings(*this, *part);
  CompleteFirst(GetParasolidBlocs());
  for (const auto& bloc : m_blocs) {
    if (bloc->FinalizeForSave() != dtkNoError) return kNoContent;
  }
  // Asked only after all blocks are finalized. A part without a record manager block passes.
  return part && part->HasRecordInTwoLists() ? kNoContent : dtkNoError;
}

void File::ArrangeObjects() {
  for (const auto& bloc : m_blocs) bloc->ArrangeObjects();
}

int File::WriteStreams(const std::function<void()>& wait) {
  constexpr int kNoContainer = -1002, kNoDocument = -1003;

  // Covers all blocks before the first one is written, because a link in one block stores the tag
  // of an object in another.
  ArrangeObjects();
  const bool isDocument = format() == 45;
  const Bytes header = BytesOf(m_header, format());
  try {
    const Stream blocs = WriteBlocs(*this, header);
    // All blocks are in memory by now and no output file has been created. If making them throws,
    // the wait is skipped.
    wait();
    const auto write = isDocument ? WriteCompoundDocument : WriteContainer;
    // JT data and external references are made in this call, so a FluxError from them ends in the
    // same status as a failed write.
    if (write(*this, header, blocs)) return dtkNoError;
  } catch (const FluxError&) {  // something is too large for the format, or of a class it hasn't
  }
  return isDocument ? kNoDocument : kNoContainer;
}

std::vector<std::byte> File::GetPartStream() {
  ArrangeObjects();
  Bytes bytes = BytesOf(Header(m_header), format());
  // Needs the size of the header alone, so it comes before anything is appended to these bytes.
  // Errors go to the caller here, unlike in WriteStreams.
  const Stream blocs = WriteBlocs(*this, bytes);
  for (const auto run : blocs.runs) bytes.insert(bytes.end(), run.begin(), run.end());
  return bytes;
}

int File::Save() {
  const int status = FinalizeForSave();
  return status == dtkNoError ? WriteStreams() : status;
}

}  // namespace Dtk_Ugw
