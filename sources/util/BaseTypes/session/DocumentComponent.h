// What the log and the reading dispatch ask of an input document, its components and their nodes.
#pragma once

#include "sources/util/BaseTypes/Dtk_Object.h"
#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/session/InputFormats.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"

// Whoever brings a reader implements this for its documents. A component stands for a part or an
// assembly, a node for a place in the tree of one; the document is its own root component.
class DocumentComponent : public Dtk_Object {
 public:
  using Handle = Dtk_SmartPtr<DocumentComponent>;
  enum class Storage { kUnknown, kOwnFile, kInsideAnotherFile };
  struct Instance {
    Handle component;
    bool isBlanked = false;
    bool isActivated = true;
  };

  bool IsOfType(Dtk_TypeId id) const override { return Dtk_Object::IsOfType(id); }

  virtual int Id() const = 0;  // 0 stands for no component
  virtual Dtk_string Path() const = 0;
  virtual Dtk_string Name() const { return {}; }
  virtual Dtk_string Version() const { return {}; }
  virtual Dtk_string ServicePack() const { return {}; }
  virtual double Unit() const { return 1; }  // millimetres
  virtual Storage GetStorage() const { return Storage::kUnknown; }
  virtual bool IsAssembly() const { return false; }
  virtual bool IsInBillOfMaterials() const { return true; }
  virtual Dtk_tab<Instance> Instances() const { return {}; }  // directly below it

  // Of a document.
  virtual int Format() const { return kUnknownFormat; }  // the index of its reader
  virtual Dtk_FileType::Kind Kind() const { return Dtk_FileType::kReadByModule; }
  virtual Handle MainPart() const { return {}; }
  virtual Dtk_tab<Dtk_string> MissingFiles() const { return {}; }
  virtual Dtk_tab<Dtk_string> AdditionalFiles() const { return {}; }

  // Of a node.
  virtual Handle Document() const { return {}; }
  virtual Dtk_tab<Dtk_SmartPtr<Dtk_Object>> Entities() const { return {}; }
};
