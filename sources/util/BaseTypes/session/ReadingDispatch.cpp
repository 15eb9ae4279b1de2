#include "sources/util/BaseTypes/session/ReadingDispatch.h"

#include <map>

#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/BaseTypes/session/InputFormats.h"
#include "sources/util/BaseTypes/text/TextFormat.h"

namespace {

constexpr int kErrorUnknownFormat = -30;

std::map<int, Dtk_ReaderModule*>& Readers() {
  static std::map<int, Dtk_ReaderModule*> readers;
  return readers;
}

Dtk_ReaderModule* FindReader(int format) {
  const auto found = Readers().find(format);
  return found == Readers().end() ? nullptr : found->second;
}

int CheckFile(const Dtk_string& file) {
  if (!file.FileExists()) return dtkErrorFileNotExist;
  return file.GetFileSize() == 0 ? dtkErrorEmptyFile : dtkNoError;
}

// A file that no reader serves, as a document.
class PlainDocument : public DocumentComponent {
 public:
  PlainDocument(Dtk_string path, int format) : m_path(std::move(path)), m_format(format) {}

  int Id() const override { return 0; }
  Dtk_string Path() const override { return m_path; }
  int Format() const override { return m_format; }

 private:
  const Dtk_string m_path;
  const int m_format;
};

}  // namespace

Dtk_ReaderModuleEntry::Dtk_ReaderModuleEntry(int format, Dtk_ReaderModule& reader)
    : m_format(format), m_service({.version = reader.GetVersion()}) {
  Readers()[format] = &reader;
}

Dtk_ReaderModuleEntry::~Dtk_ReaderModuleEntry() { Readers().erase(m_format); }

int ReadingDispatch::TestFile(Form form, const Dtk_string& file, int argument) const {
  if (const int status = CheckFile(file)) return status;
  Dtk_ReaderModule* const reader = FindReader(Dtk_API::GetFormatIndex(file));
  return reader ? reader->TestFile(form, file, argument) : dtkErrorUnavailableReader;
}

Dtk_Result<ReadingDispatch::Document> ReadingDispatch::OpenInputFile(Form form,
                                                                     const Dtk_string& file) {
  if (m_isStopped) return {dtkErrorUserBreak};
  if (const int status = CheckFile(file)) return {status};
  m_reads.Begin();
  const int format = Dtk_API::GetFormatIndex(file);
  Dtk_ReaderModule* const reader = FindReader(format);
  if (!reader) return {dtkErrorUnavailableReader};
  m_session.GetSearchEngine().inputFiles.PushBack({file, format});
  const Dtk_Result<Document> opened = reader->Open(form, file);
  if (opened.value) PrintDocument(*opened.value, file);
  return opened;
}

void ReadingDispatch::PrintDocument(const DocumentComponent& document, const Dtk_string& file) {
  const auto print = [this](const Dtk_string& line) { m_session.PrintToLogFile(line); };
  const auto printFiles = [&print](const std::string& title, const Dtk_tab<Dtk_string>& files) {
    if (files.IsEmpty()) return;
    print("<" + title + ">");
    for (const Dtk_string& name : files) print(name);
    print("</" + title + ">");
  };
  Dtk_LogData& log = m_session.GetLog().Data();
  print("<FileName>" + file + "<\\FileName>");
  log.m_InputFileName = file;
  log.m_InputFormat = Dtk_GetFormatName(document.Format());
  if (const Document part = document.MainPart()) {
    print(dtk_FormatText("<UnitScale>%g<\\UnitScale>\n", part->Unit()));
    log.m_FileVersion = document.Version();
  }
  printFiles("MissingFiles", document.MissingFiles());
  printFiles("AdditionnalFiles", document.AdditionalFiles());
}

Dtk_Result<ReadingDispatch::Document> ReadingDispatch::OpenDocument(const Dtk_string& file,
                                                                    int options) const {
  if (m_isStopped) return {dtkErrorUserBreak};
  const int format = Dtk_API::GetFormatIndex(file);
  if (Dtk_ReaderModule* const reader = FindReader(format)) {
    return reader->OpenDocument(file, options);
  }
  return {dtkNoError, new PlainDocument(file, format)};
}

Dtk_Result<ReadingDispatch::Document> ReadingDispatch::BeginComponent(Form form,
                                                                      const Document& document) {
  if (!document) return {dtkErrorNullPointer};
  Dtk_Result<Document> component = BeginUnreported(form, *document);
  if (document->Kind() != Dtk_FileType::kDrawing || !component) {
    m_session.GetLog().AddComponentTree(*document, component.status);
  }
  return component;
}

Dtk_Result<ReadingDispatch::Document> ReadingDispatch::BeginUnreported(
    Form form, DocumentComponent& document) {
  if (m_current) return {dtkErrorComponentAlreadyLoaded};
  if (m_isStopped) return {dtkErrorUserBreak};
  Dtk_ReaderModule* const reader = FindReader(document.Format());
  if (!reader) return {dtkErrorUnavailableReader};
  if (Dtk_GetFileTypeOfFormat(document.Format()) == kUnknownFileType) return {kErrorUnknownFormat};
  if (document.Kind() != Dtk_FileType::kReadByModule) return {};
  m_current = &document;
  return reader->BeginComponent(form, document);
}

Dtk_Result<ReadingDispatch::Entities> ReadingDispatch::ReadNodeEntities(const Document& component,
                                                                        const Document& node) {
  if (m_isStopped) return {dtkErrorUserBreak};
  if (Dtk_ReaderModule* const reader = m_current ? FindReader(m_current->Format()) : nullptr) {
    Dtk_Result<Entities> read = reader->ReadNodeEntities(component.get(), node.get());
    if (read) return read;
  }
  if (!component) return {dtkErrorNullPointer};
  if (!node) return {dtkErrorInvalidNode};
  const Document document = node->Document();
  if (!document) return {dtkErrorInvalidComponent};
  if (document != m_current) {
    const Dtk_Result<Document> begun = BeginComponent(Form::kA, document);
    if (!begun) return {begun.status};
  }
  Entities entities = node->Entities();
  if (entities.IsEmpty()) return {dtkErrorCorruptedEntity};
  return {dtkNoError, std::move(entities)};
}

int ReadingDispatch::EndDocument(const Document& document) {
  m_current = nullptr;
  if (!document) return dtkErrorNullPointer;
  Dtk_ReaderModule* const reader = FindReader(document->Format());
  return reader ? reader->EndDocument(*document) : dtkNoError;
}

void ReadingDispatch::EndRead() {
  m_current = nullptr;
  m_session.ResetSearchEngine();
  for (const auto& [format, reader] : Readers()) reader->EndRead();
  m_reads.End();
}

int ReadingDispatch::CurrentComponent() const {
  return m_current ? m_current->Id() : Dtk_Log::kNoComponent;
}
