// The writer session: the open parts, one inside the other, and what became of the closed ones.
//
// How this folder works
//
//   WriterInterface   the host's calls. Each asks the Assembly for the current part and hands it on
//                     to the function that takes the content in.
//   Assembly          what goes beyond one part: PartRegistry (names and components), BlankParts
//                     (read from seed/SeedPart), SaveQueue (threads and the first failure).
//   NewPart           one part: its file, its FileAccum, the main objects of its blocks. Every
//                     function below gets it, and nothing else of the session.
//
// While a part is open
//   PartWriting       transmit data, through NxAttributes and SAnalyse, into a Parasolid block;
//                     curves and points (Wire); work geometry; JT data
//   FacetBodies       meshes, each face into a block
//   AnnotationWriting callouts, into records at once
//   ColourDefinitionFile, LayerData, ModelingPreferences
//
// When it is closed, its blocks are filled in this order, each by a BlocContent that holds the
// NewPart. Records come first, since features and components link them.
//   RmContent         application name
//                     axis systems: WorkGeometry
//                     bodies: SolidBodyRecords, FacetBodies; their sets: ModelReferenceSets
//                     user attributes: RecordAttributes
//                     layers: LayerData
//                     curves and points: WireRecords
//                     datum planes, axes and points: WorkGeometry
//                     named sets: ReferenceSet
//                     groups: GroupData
//   CmContent         features, in the same files: axis systems, bodies (CmBodyRecords), curves and
//                     points, datums
//   AssemblyContent   components, from the part's entry in the registry
// Then the FileAccum is emptied and the part goes to the SaveQueue. Only there do the records of
// any block get their numbers and tags: a step above links a record, and never reads its tag.
#pragma once

#include <memory>
#include <vector>

#include "ugw/writer/part/NewPart.h"
#include "ugw/writer/session/BlankParts.h"
#include "ugw/writer/session/PartRegistry.h"
#include "ugw/writer/session/SaveQueue.h"

namespace Dtk_Ugw {

// Set on the attributes of a component whose part needs no content any more.
inline constexpr const char* kWasAlreadyInstancied = "WasAlreadyInstancied";

// One thread calls, that of the running Dtk_API. A session that is destroyed before its End still
// saves the closed parts, and drops the open ones.
class Assembly {
 public:
  struct Settings {
    Dtk_string path;  // of the root part; components lie beside it
    int format = 60;  // or 45
    bool isMetric = true;
    size_t workerCount = 0;  // threads that write closed parts; without any, the caller's does
  };

  explicit Assembly(Settings settings);

  // Each answers 0 or a status code, and changes nothing when it refuses. Opening the root comes
  // first; closing doesn't reach it. A part that can't be saved is closed all the same.
  int OpenRoot();
  int OpenPart(const Dtk_string& givenName, const Dtk_transfo& placement,
               const Dtk_InfoPtr& attributes);
  int ClosePart();

  // Makes a component of the part that an earlier session saved under this name beside the current
  // one. The file stays as it is, and so does the current part; the components inside it are known
  // by their tags alone.
  int InstanceExistingPart(const Dtk_string& givenName, const Dtk_transfo& placement,
                           const Dtk_InfoPtr& attributes);

  // Both wait for the closed parts and answer the code of the first save that failed. No part is
  // open afterwards.
  int End();      // saves what is open, the root last
  int Abandon();  // drops what is open

  // Null while a part is current that was written before.
  NewPart* GetCurrentPart() const;
  SaveFailure GetFirstFailure() const { return m_saveQueue.GetFirstFailure(); }

 private:
  struct OpenedPart {
    PartEntry* entry;
    std::unique_ptr<NewPart> part;  // null for one that was written before
  };

  int OpenNewPart(const PartEntry& entry, const Dtk_string& path);
  int CheckComponent(const Dtk_string& givenName) const;
  Dtk_string ComponentPath(const PartEntry& entry) const;
  std::unique_ptr<NewPart> PopFinalized();
  int WriteRoot(File& file);

  const Settings m_settings;
  BlankParts m_blankParts;
  PartRegistry m_registry;
  std::vector<OpenedPart> m_openParts;  // the root first
  SaveQueue m_saveQueue;                // last: its threads end before the rest goes
};

}  // namespace Dtk_Ugw
