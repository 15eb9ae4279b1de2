// Hands input files to the readers of their formats. No reader comes with this system.
#pragma once

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/session/DocumentComponent.h"
#include "sources/util/BaseTypes/session/SessionServices.h"

class Dtk_API;

// What a reader answers. Several calls have two forms; the reader knows what they mean.
class Dtk_ReaderModule {
 public:
  using Document = DocumentComponent::Handle;
  using Entities = Dtk_tab<Dtk_SmartPtr<Dtk_Object>>;
  enum class Form { kA, kB };

  virtual ~Dtk_ReaderModule() = default;

  virtual int GetVersion() const = 0;  // that of the library
  virtual int TestFile(Form form, const Dtk_string& file, int argument) = 0;
  virtual Dtk_Result<Document> Open(Form form, const Dtk_string& file) = 0;
  virtual Dtk_Result<Document> OpenDocument(const Dtk_string& file, int options) = 0;
  virtual Dtk_Result<Document> BeginComponent(Form form, DocumentComponent& document) = 0;
  virtual Dtk_Result<Entities> ReadNodeEntities(DocumentComponent* component,
                                                DocumentComponent* node) = 0;
  virtual int EndDocument(DocumentComponent& document) = 0;
  virtual void EndRead() = 0;
};

// A reader enters itself for as long as its entry lives, as services do. Its format is an index of
// InputFormats.h.
class Dtk_ReaderModuleEntry {
 public:
  Dtk_ReaderModuleEntry(int format, Dtk_ReaderModule& reader);
  ~Dtk_ReaderModuleEntry();  // takes it out again
  Dtk_ReaderModuleEntry(const Dtk_ReaderModuleEntry&) = delete;
  Dtk_ReaderModuleEntry& operator=(const Dtk_ReaderModuleEntry&) = delete;

 private:
  const int m_format;
  const Dtk_SessionServiceEntry m_service;  // has its version checked
};

// What stands behind the reading calls of Dtk_API.
class ReadingDispatch {
 public:
  using Form = Dtk_ReaderModule::Form;
  using Document = Dtk_ReaderModule::Document;
  using Entities = Dtk_ReaderModule::Entities;

  explicit ReadingDispatch(Dtk_API& session) : m_session(session) {}

  void Stop() { m_isStopped = true; }  // for the rest of the session
  bool IsStopped() const { return m_isStopped; }

  int TestFile(Form form, const Dtk_string& file, int argument) const;
  Dtk_Result<Document> OpenInputFile(Form form, const Dtk_string& file);
  Dtk_Result<Document> OpenDocument(const Dtk_string& file, int options) const;
  Dtk_Result<Document> BeginComponent(Form form, const Document& document);
  Dtk_Result<Entities> ReadNodeEntities(const Document& component, const Document& node);
  int EndDocument(const Document& document);
  void EndRead();

  // The one that messages now belong to; Dtk_Log::kNoComponent while none is read.
  int CurrentComponent() const;

 private:
  Dtk_Result<Document> BeginUnreported(Form form, DocumentComponent& document);
  void PrintDocument(const DocumentComponent& document, const Dtk_string& file);

  Dtk_API& m_session;
  Dtk_ServiceReads m_reads;
  bool m_isStopped = false;
  Document m_current;  // the document that is read
};
