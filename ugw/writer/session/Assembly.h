// The writer session: the open parts, one inside the other, and what became of the closed ones.
// It sees to what goes beyond one part: names and components (PartRegistry), empty parts
// (BlankParts), threads and the first failure (SaveQueue). Whatever takes content in gets the
// NewPart, and nothing else of the session.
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
