// A toolkit that makes nothing, and writes down what it is asked.
#pragma once

#include <deque>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "framework/Strings.h"
#include "host/legacy/NxToolkit.h"

namespace ZEK {

// Outlives the toolkit. The tag of an object is the number of the call that made it, from 1 on.
struct ToolkitRecord {
  struct Call {
    std::string part, operation;
    std::string arguments;  // those that tests ask for, with spaces between them
  };

  // "part: arguments" of each call of this operation.
  std::vector<std::string> Of(std::string_view operation) const {
    std::vector<std::string> found;
    for (const Call& call : calls) {
      if (call.operation == operation) found.push_back(call.part + ": " + call.arguments);
    }
    return found;
  }

  template <class... Arguments>
  UGW_RESULT<UGW_TAG> Add(const std::string& part, const char* operation,
                          const Arguments&... arguments) {
    std::ostringstream text;
    ((text << (text.tellp() > 0 ? " " : "") << arguments), ...);
    calls.push_back({part, operation, text.str()});
    return {operation == failing ? 7 : 0, static_cast<UGW_TAG>(calls.size())};
  }

  std::vector<Call> calls;
  std::string failing;  // the operation that answers 7
};

class RecordingPart : public UGW_PART, private UGW_ANNOTATION {
 public:
  using Made = UGW_RESULT<UGW_TAG>;

  RecordingPart(ToolkitRecord& record, std::string name) : record_(record), name_(name) {}

  Made CreatePoint(const Position& p) override { return Add(__func__, p.x, p.y, p.z); }
  Made CreateLine(const UGW_LINE&) override { return Add(__func__); }
  Made CreateArc(const UGW_ARC&) override { return Add(__func__); }
  Made CreateEllipse(const UGW_ELLIPSE&) override { return Add(__func__); }
  Made CreateBSplineCurve(const UGW_BSPLINE&) override { return Add(__func__); }
  UGW_RESULT<UGW_TAGS> AddParasolidBodies(std::span<const int>) override {
    const auto [code, tag] = Add(__func__);
    return {code, {tag}};
  }
  Made CreateDatumAxis(const UGW_DATUM_AXIS&) override { return Add(__func__); }
  Made CreateDatumPlane(const UGW_DATUM_PLANE&) override { return Add(__func__); }
  Made CreateBoundedDatumPlane(const UGW_BOUNDED_PLANE&) override { return Add(__func__); }
  Made CreateFacetBody(const UGW_FACET_BODY&) override { return Add(__func__); }
  Made AddJtMesh(std::span<const std::byte> data) override {
    return Add(__func__, static_cast<int>(data.front()));
  }
  Made AddComponent(const std::string& path, const std::string& name, const Matrix3d&) override {
    return Add(__func__, path, name);
  }

  Made CreateMatrix(const Vector&, const Vector&) override { return Add(__func__); }
  Made CreateCsys(const Position&, UGW_TAG) override { return Add(__func__); }
  int SetWorkCsys(UGW_TAG csys) override { return Add(__func__, MakerOf(csys)).code; }
  Made AskWorkCsys() override { return Add(__func__); }
  UGW_RESULT<Position> MapPoint(UGW_SYSTEM, const Position& point, UGW_SYSTEM) override {
    return {Add(__func__).code, point};
  }
  UGW_RESULT<Position> PointInMatrix(const Position& point, UGW_TAG) override {
    return {Add(__func__).code, point};
  }

  int SetName(UGW_TAG tag, const std::string& name) override {
    return Add(__func__, MakerOf(tag), name).code;
  }
  int SetColor(UGW_TAG tag, const RGBColor&) override { return Add(__func__, MakerOf(tag)).code; }
  int SetBlanked(UGW_TAG tag, bool isBlanked) override {
    return Add(__func__, MakerOf(tag), isBlanked).code;
  }
  int SetLayer(UGW_TAG tag, int layer) override { return Add(__func__, MakerOf(tag), layer).code; }
  int SetLayerState(int layer, UGW_LAYER_STATE state) override {
    return Add(__func__, layer, state).code;
  }
  Made CreateLayerCategory(const UGW_LAYER_CATEGORY& category) override {
    return Add(__func__, category.name, category.description.size(), category.layers.count());
  }
  Made CreateGroup(const UGW_GROUP& group) override {
    std::string members;
    for (const UGW_TAG tag : group.members) members += " " + MakerOf(tag);
    return Add(__func__, group.name + members);
  }

  UGW_RESULT<UGW_DEFAULTS> LoadDefaults(const std::string& path) override {
    return {Add(__func__, path).code, {path}};
  }
  int ApplyDefaults(const UGW_DEFAULTS&) override { return Add(__func__).code; }
  int SetAngleTolerance(double degrees) override { return Add(__func__, degrees).code; }
  int SetDistanceTolerance(double length) override { return Add(__func__, length).code; }

  UGW_RESULT<int> FindFont(const std::string& name, bool isStandardFont) override {
    return {Add(__func__, name, isStandardFont).code, 1};
  }
  UGW_ANNOTATION* GetAnnotation() override { return Add(__func__).code == 0 ? this : nullptr; }

 private:
  Made CreateNote(const UGW_TEXT& text, const Position&) override {
    return Add(__func__, text.lines.at(0), text.size);
  }
  Made CreateLabel(const UGW_TEXT& text, std::span<const UGW_LEADER>,
                   std::span<const UGW_ARROW> arrows, const Position&) override {
    return Add(__func__, text.lines.at(0), arrows.front().angle * 180 / MathUtil::kPI);
  }

  template <class... Arguments>
  Made Add(const char* operation, const Arguments&... arguments) {
    return record_.Add(name_, operation, arguments...);
  }
  std::string MakerOf(UGW_TAG tag) const {
    const ToolkitRecord::Call& call = record_.calls.at(tag - 1);
    return call.part == name_ ? call.operation : "FOREIGN";
  }

  ToolkitRecord& record_;
  const std::string name_;
};

class RecordingToolkit : public UGW {
 public:
  explicit RecordingToolkit(ToolkitRecord& record) : record_(record) {}

  int RegisterPSComponent(const PS_COMPONENT&) override { return record_.Add("", __func__).code; }
  UGW_RESULT<UGW_PART*> CreatePartFile(const std::string& path, int version,
                                       UGW_UNITS units) override {
    const std::string name = StringUtil::ExtractFileNameNoExtension(path).Value();
    return {record_.Add(name, __func__, version, units).code, &parts_.emplace_back(record_, name)};
  }
  UGW_RESULT<std::string> CloseAllParts() override {
    return {record_.Add("", __func__).code, "stuck.prt"};
  }

 private:
  ToolkitRecord& record_;
  std::deque<RecordingPart> parts_;
};

}  // namespace ZEK
