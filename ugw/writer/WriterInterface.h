// The writer of part files, as a host calls it: start, fill the root part, open, fill and close its
// components and theirs, end.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "sources/util/BaseTypes/Dtk_Status.h"
#include "sources/util/BaseTypes/Dtk_tab.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/text/Dtk_string.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "sources/util/Handles.h"
#include "sources/util/entities/Dtk_LayerInfosSet.h"
#include "ugw/writer/session/SanitizePartName.h"

class Dtk_AxisSystem;
namespace Dtk_Ugw {
class Assembly;
}

// There is at most one writer. All calls come from one thread, that of the running Dtk_API. Each
// answers 0 or a code of Dtk_Status; what it refuses doesn't get into the part. Without a writer
// that is dtkErrorAPINotStarted, after a start with an unknown format dtkErrorUnavailableWriter.
// Lengths are in the units of the part, but for those in transmit and JT data.

#pragma GCC visibility push(default)

// --- The session ---

// Opens the root part, which will be saved under this path; what stands there stays until then.
// Format 45 or 60; metric 1 for millimetres, 0 for inches; threaded 1 to save parts on threads. A
// writer that still runs is ended before. dtkErrorOutputFile when nothing can be written there; the
// writer runs all the same, and is to be ended or abandoned.
int DtkUgw_StartWriter(const Dtk_string& path, int format, int metric, int threaded);
int DtkUgw_EndWriter();          // saves what is open; answers the session's first failure
int DtkUgw_AbandonWriter();      // ends the session without the parts that are still open
Dtk_string DtkUgw_FailedPart();  // path of the part that failed first; known until the next start
// Why the last call refused content, in words; empty when its code says all that is known.
Dtk_string DtkUgw_Refusal();

// --- Parts ---

// Makes a component of the current part, and the current part of it. The same name is the same
// part: from the second time on it needs no content, and its attributes get "WasAlreadyInstancied".
// dtkErrorComponentAlreadyLoaded for a part that would contain itself, dtkErrorNullPointer for an
// empty name. Its file lies beside the root's: the cleaned name and ".prt".
int DtkUgw_OpenPart(const Dtk_string& name, const Dtk_transfo& placement,
                    const Dtk_InfoPtr& attributes);
// The same with a name and a colour for attributes. True for a part that needs no content.
Dtk_Result<bool> DtkUgw_OpenPart(const Dtk_string& name, const Dtk_transfo& placement,
                                 const Dtk_string& instanceName, const Dtk_RGB& color);
// The parent is the current part again; the root stays open. The end tells whether it was saved.
int DtkUgw_ClosePart();

// --- What the current part holds ---
// Attribute sets and the layer set may be null. Any other null handle is refused, as is every call
// while a part is current that needs no content: dtkErrorNullPointer.

int DtkUgw_WriteParasolidBody(std::span<const std::byte> transmit, const Dtk_InfoPtr& attributes);
// Its solids and sheets, free curves and points. The part gets them repaired; the body stays as it
// is. dtkErrorCannotCompute when some of it is missing in the part, or a solid arrived as sheets
// though it had all its faces; the log tells which. A solid or sheet stays out altogether with
// dtkWarningNoEntitiesWritten, and with dtkErrorVersionNotSupported when it lies on meshes and the
// format is 45.
int DtkUgw_WriteDtkBody(const Dtk_BodyPtr& body);
int DtkUgw_WriteDtkMesh(const Dtk_meshPtr& mesh);
int DtkUgw_WriteJtMesh(std::span<const std::byte> jtData, const Dtk_InfoPtr& attributes);
// A body of one plane face, one line or one point.
int DtkUgw_WriteWorkGeometry(const Dtk_BodyPtr& body);
int DtkUgw_WriteAxisSystem(const Dtk_SmartPtr<Dtk_AxisSystem>& axisSystem);
int DtkUgw_WriteAnnotations(const Dtk_FdtPtr& annotation);

// --- What is said about it ---

// An entry of the category "Modeling Preferences" sets a tolerance or the density, which components
// opened later take over; any other becomes a user attribute of the part.
int DtkUgw_SetModelingPreferences(const Dtk_MetaDataPtr& entry);
int DtkUgw_SetColorDefinitionFile(const Dtk_string& path);
// The attributes of a group. Its members name it in their "NXGROUPS".
int DtkUgw_SetGroups(const Dtk_string& name, const Dtk_InfoPtr& attributes);
// Both tables go by layer number, 1 for yes.
int DtkUgw_SetLayers(const Dtk_LayerInfosSetPtr& layers, const Dtk_tab<int32_t>& visible,
                     const Dtk_tab<int32_t>& selectable);

#pragma GCC visibility pop

// --- Within the library ---

// Start and end of a session that the caller owns and drives through Assembly.h. The other calls
// here don't know of it.
using DtkUgw_Session = std::unique_ptr<Dtk_Ugw::Assembly>;
int DtkUgw_StartWriter(DtkUgw_Session& session, const Dtk_string& path, int format, int metric,
                       int threaded);
int DtkUgw_EndWriter(DtkUgw_Session& session);
