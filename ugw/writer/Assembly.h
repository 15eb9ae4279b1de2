// The writer session: the open parts, one inside the other, and what became of the closed ones.
//
// How this folder works
//
//   WriterInterface   the host's calls. Each asks the Assembly for the current part and hands it on
//                     to the function that takes the content in.
//   Assembly          what goes beyond one part: PartRegistry (names and components), the seed, the
//                     SaveQueue, the first failure.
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
//   RmContent         unit flag, preferences, application name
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
// Then the FileAccum is emptied and the part goes to the SaveQueue.
#pragma once

#include <memory>
#include <mutex>
#include <vector>

#include "ugw/writer/NewPart.h"
#include "ugw/writer/PartRegistry.h"

namespace Dtk_Ugw {

class SaveQueue;

// One thread calls; save threads report their results.
class Assembly {
 public:
  struct Settings {
    Dtk_string path;  // of the root part
    int format = 60;
    bool isMetric = true;
    bool isThreaded = true;
  };

  explicit Assembly(Settings settings);
  // Closed parts are still saved, open ones are dropped.
  ~Assembly();

  // Each answers 0 or a status code. Opening the root comes first; closing doesn't reach it.
  int OpenRoot();
  int OpenPart(const Dtk_string& givenName, const Dtk_transfo& placement,
               const Dtk_InfoPtr& attributes);
  int ClosePart();
  int End();  // saves what is open, the root last; answers the first failure

  // Null while a part is current that was written before.
  NewPart* GetCurrentPart() const;

  struct Failure {
    int code = 0;
    Dtk_string path;
  };
  Failure GetFirstFailure() const;

 private:
  struct OpenedPart {
    const PartEntry* entry;
    std::unique_ptr<NewPart> part;  // null for one that was written before
  };

  const Settings m_settings;
  std::vector<std::byte> m_seed;
  PartRegistry m_registry;
  std::vector<OpenedPart> m_openParts;  // the root first

  mutable std::mutex m_failureMutex;
  Failure m_firstFailure;
  std::unique_ptr<SaveQueue> m_saveQueue;  // last: its threads end before the rest goes
};

}  // namespace Dtk_Ugw
