// All that belongs to one output of transmit data, from its opening to its end. Converters and
// record writers take it as their first argument.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "sources/util/BaseTypes/geometry/Dtk_Box.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/values/Dtk_RGB.h"
#include "xt/model/ConversionReport.h"
#include "xt/model/DtkXtModel.h"

struct Dtk_Configuration;
class DtkXtOutput;
class XMT_MeshBuilder;

// Versions of transmit data: ten times the release.
inline constexpr int kXtPlainVersion = 180;
inline constexpr int kXtMeshVersion = 310;  // the first with meshes and polylines

// Marks in the attribute sets of the model.
inline const Dtk_string kXtPreparedMark = "#DTK_SPLIT";       // a body that needs no preparation
inline const Dtk_string kXtFailedFaceMark = "#DTK_OPENLOOP";  // a face not to be tried again

// Which attributes of entities go along. Each level adds to those below it.
enum XtAttributeLevel : int {
  kXtNoAttributes = 0,
  kXtNamesAndColours = 1,
  kXtIds = 2,            // and the mark of reference entities
  kXtAllAttributes = 3,  // blanked state, layer, persistent name
  kXtEntityIds = 4,      // as kXtIds, under the name "XT_ENTITY_ID"
};

enum class XtColourTransfer { kNone = 0, kFromEntities = 1, kTestColours = 3 };

// What the repair of a body is asked for.
struct XtPreparationOptions {
  double tolerance = 0.001, largestTolerance = 0.1;  // of sewing, in millimetres
  int steps = 5;                                     // from the one to the other
  uint32_t healing = 0;                              // bits of HealingOption
  bool splitsFacesAtKinks = false;
  bool splitsPeriodicFaces = false;
  bool mergesByLayer = false;
  bool keepsNonManifoldEdges = false;
  bool sewsFaces = false;
};

struct XtOptions {
  static XtOptions From(const Dtk_Configuration& configuration);

  double smallDistance = 1e-5;  // millimetres: points closer than this are one
  double zeroDistance = 1e-9;   // the shortest parameter range of a curve
  double scale = 1000;          // millimetres in a unit of the data
  Dtk_dir translation;          // added to what was scaled

  // Nodes take their numbers along when they are made, and the model can go before the output ends.
  bool isValueMode = false;
  bool writesFacesAsBodies = false;
  bool mergesOpenShells = false;     // into one sheet body
  bool writesFacelessBodies = true;  // wires and points
  bool writesMeshes = true;          // those of the mesh builder
  int attributeLevel = kXtAllAttributes;
  int lastAttributeClass = 0;
  XtColourTransfer colourTransfer = XtColourTransfer::kFromEntities;
  int approximationLevel = 0;  // see IsApproximatedType
  XtPreparationOptions preparation;
};

// Of the body that is being converted, or was last.
struct XtBodyState {
  struct FaceInShell {
    Dtk_ShellPtr shell;
    bool isForward = false;
  };

  bool hasKeptData = false;   // it was read from transmit data
  bool isMesh = false;        // also set for a while by whoever wants polylines to stay such
  bool isNoSeparate = false;  // it is converted as it is
  bool mayHaveMeshes = true;  // among the surfaces of its faces
  bool hasNonManifoldEdge = false;
  int32_t faceCount = 0;
  Dtk_RGB colour;                       // that faces without one inherit
  std::vector<FaceInShell> faceShells;  // by the id of the face in its body
  std::vector<DtkXtNode*> nodes;        // the finished BODY nodes that were made of it
};

// Of the face that is being converted.
struct XtFaceState {
  Dtk_transfo parameterMap;  // takes (u, v, 0) to the parameters of the surface as it is written
  bool hasOtherParameters = false;  // the map may not hold: see XtSurfaceParameters
  Dtk_SurfacePtr writtenSurface;    // on whose parameters the map acts
  Dtk_VertexPtr loopStart;          // where the first fin of the current loop begins
  Dtk_VertexPtr loopEnd;            // where its last fin ends
};

struct DtkParasolidWriteContext {
  DtkParasolidWriteContext();
  DtkParasolidWriteContext(const DtkParasolidWriteContext&) = delete;
  DtkParasolidWriteContext& operator=(const DtkParasolidWriteContext&) = delete;
  ~DtkParasolidWriteContext();

  // Under the id of the entity's attribute set, else under its own.
  void Report(XtReport code, const Dtk_Entity& entity);
  void Report(XtReport code, int32_t entityId) { reports.push_back({code, entityId}); }
  void RequireVersion(int needed) { version = std::max(version, needed); }

  // The face has kXtFailedFaceMark until the context ends.
  void MarkFailedFace(Dtk_Entity& face);

  // A new instance of a body or an assembly in an assembly; without a placement it lies as it is.
  DtkXtNode& AddInstance(DtkXtNode& assembly, DtkXtNode& part, const Dtk_transfo* placement);

  // A point and a length of the model, as the data hold them.
  Dtk_pnt Placed(const Dtk_pnt& point) const { return point / options.scale + options.translation; }
  double Scaled(double length) const { return length / options.scale; }

  XtOptions options;
  XtBodyState body;
  XtFaceState face;

  DtkXtModel model;
  DtkXtNode* root = nullptr;  // the first node of the data: the list of parts, or the only one
  std::vector<Dtk_transfo> instanceTransforms;
  std::shared_ptr<XMT_MeshBuilder> meshBuilder;  // may be null
  Dtk_Box box;                                   // of all that was converted, in millimetres
  std::vector<XtReportRecord> reports;
  int version = kXtPlainVersion;  // that the data need

  std::unique_ptr<DtkXtOutput> output;     // null until the records are written
  const DtkXtNode* currentBody = nullptr;  // whose records are being written

 private:
  std::vector<Dtk_InfoPtr> m_failedFaces;
};
