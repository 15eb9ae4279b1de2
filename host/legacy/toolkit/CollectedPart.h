// An open part of the WriterToolkit: all that it was given, ready for the writer. The class lies in
// three files: tags, attributes and components here; ToolkitGeometry; ToolkitAnnotations.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <variant>
#include <vector>

#include "host/common/GroupPaths.h"
#include "host/common/ModelCurves.h"
#include "host/common/WriterCalls.h"
#include "host/legacy/NxToolkit.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"

namespace ZEK {

class CalloutBuilder;
class CollectedPart;

// What the toolkit answers.
enum ToolkitCode { kDone = 0, kBadArgument, kUnknownTag, kCannotWrite, kNotInThisFormat };

// What its parts share.
struct ToolkitState {
  std::shared_ptr<LossReport> losses;
  PS_COMPONENT parasolid{};
  UGW_TAG lastTag = 0;
  std::unordered_map<std::string, CollectedPart*> openParts{};  // by path
};

class CollectedPart : public UGW_PART, private UGW_ANNOTATION {
 public:
  CollectedPart(ToolkitState& toolkit, std::string path, int format, bool isMetric);

  // --- For the toolkit ---
  struct Component {
    CollectedPart* part;
    Dtk_transfo placement;
    Dtk_InfoPtr info;
  };
  const std::string& Path() const { return path_; }
  UTF8String FileName() const { return StringUtil::ExtractFileNameNoExtension(path_); }
  int Format() const { return format_; }
  bool IsMetric() const { return isMetric_; }
  bool IsComponent() const { return isComponent_; }
  const std::vector<Component>& Components() const { return components_; }
  void Write();  // all but these, into the part that the writer has open

  // --- For its user ---
  UGW_RESULT<UGW_TAG> CreatePoint(const Position& point) override;
  UGW_RESULT<UGW_TAG> CreateLine(const UGW_LINE& line) override;
  UGW_RESULT<UGW_TAG> CreateArc(const UGW_ARC& arc) override;
  UGW_RESULT<UGW_TAG> CreateEllipse(const UGW_ELLIPSE& ellipse) override;
  UGW_RESULT<UGW_TAG> CreateBSplineCurve(const UGW_BSPLINE& curve) override;
  UGW_RESULT<UGW_TAGS> AddParasolidBodies(std::span<const int> bodies) override;  // all or none
  UGW_RESULT<UGW_TAG> CreateDatumAxis(const UGW_DATUM_AXIS& axis) override;
  UGW_RESULT<UGW_TAG> CreateDatumPlane(const UGW_DATUM_PLANE& plane) override;
  UGW_RESULT<UGW_TAG> CreateBoundedDatumPlane(const UGW_BOUNDED_PLANE& plane) override;
  UGW_RESULT<UGW_TAG> CreateFacetBody(const UGW_FACET_BODY& body) override;  // of triangles
  UGW_RESULT<UGW_TAG> AddJtMesh(std::span<const std::byte> data) override;
  // Of a part in the same folder, format and unit that doesn't hold this one. The placement only
  // turns and moves.
  UGW_RESULT<UGW_TAG> AddComponent(const std::string& path, const std::string& name,
                                   const Matrix3d& placement) override;

  // Matrices and coordinate systems are not saved.
  UGW_RESULT<UGW_TAG> CreateMatrix(const Vector& x, const Vector& y) override;
  UGW_RESULT<UGW_TAG> CreateCsys(const Position& origin, UGW_TAG matrix) override;
  int SetWorkCsys(UGW_TAG csys) override;
  UGW_RESULT<UGW_TAG> AskWorkCsys() override { return {kDone, workCsys_}; }
  UGW_RESULT<Position> MapPoint(UGW_SYSTEM from, const Position& point, UGW_SYSTEM to) override;
  UGW_RESULT<Position> PointInMatrix(const Position& point, UGW_TAG matrix) override;

  int SetName(UGW_TAG object, const std::string& name) override;
  int SetColor(UGW_TAG object, const RGBColor& colour) override;
  int SetBlanked(UGW_TAG object, bool isBlanked) override;  // a group hides all that is in it
  int SetLayer(UGW_TAG object, int layer) override;
  int SetLayerState(int layer, UGW_LAYER_STATE state) override;
  UGW_RESULT<UGW_TAG> CreateLayerCategory(const UGW_LAYER_CATEGORY& category) override;
  UGW_RESULT<UGW_TAG> CreateGroup(const UGW_GROUP& group) override;

  UGW_RESULT<UGW_DEFAULTS> LoadDefaults(const std::string& path) override;
  int ApplyDefaults(const UGW_DEFAULTS& defaults) override;
  int SetAngleTolerance(double degrees) override;
  int SetDistanceTolerance(double length) override;

  UGW_RESULT<int> FindFont(const std::string& name, bool isStandardFont) override;
  UGW_ANNOTATION* GetAnnotation() override { return this; }

 private:
  struct Group : GroupPath {
    using GroupPath::GroupPath;
    std::vector<NXDTKGeometryProxy*> members;
    std::vector<Group*> subgroups;  // made before it
  };
  struct Object {  // behind a tag
    Dtk_InfoPtr info;
    std::variant<std::monostate, NXDTKGeometryProxy*, Group*, Dtk_transfo> content;
  };

  UGW_RESULT<UGW_TAG> CreateNote(const UGW_TEXT& text, const Position& origin) override;
  UGW_RESULT<UGW_TAG> CreateLabel(const UGW_TEXT& text, std::span<const UGW_LEADER> leaders,
                                  std::span<const UGW_ARROW> arrows,
                                  const Position& origin) override;
  bool AddText(const UGW_TEXT& text, CalloutBuilder& callout) const;

  UGW_RESULT<UGW_TAG> AddObject(Object object);
  UGW_RESULT<UGW_TAG> AddGeometry(NXDTKGeometryProxy::Content content);
  UGW_RESULT<UGW_TAG> AddCurve(const ICurveData& data);
  UGW_RESULT<UGW_TAG> AddWorkGeometry(const Dtk_BodyPtr& body);
  const Dtk_transfo* FindFrame(UGW_TAG tag) const;  // null when the part has none under it
  template <class Change>
  int ChangeInfo(UGW_TAG tag, const Change& change);
  bool Holds(const CollectedPart& other) const;  // at any depth; also when it is that one
  void DeclareGroups();

  ToolkitState& toolkit_;
  const std::string path_;
  const int format_;
  const bool isMetric_;
  bool isComponent_ = false;

  std::unordered_map<UGW_TAG, Object> objects_;
  std::vector<std::unique_ptr<NXDTKGeometryProxy>> geometry_;
  std::vector<std::unique_ptr<Group>> groups_;
  std::vector<Component> components_;
  std::vector<LayerCategoryExtensionData::Category> categories_;
  LayerStates layers_;
  ModelingTolerances tolerances_;
  UTF8String coloursPath_;
  std::vector<std::string> fonts_;  // font 1 first
  UGW_TAG workCsys_;
};

}  // namespace ZEK
