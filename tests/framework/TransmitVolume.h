#pragma once

#include <cmath>
#include <limits>
#include <numbers>
#include <stdexcept>

#include "tests/framework/TransmitNodes.h"

// The volume that a body's faces enclose, in cubic millimetres, from its transmit data. Each face
// adds the flow of (p - origin) / 3 through it, computed along its loops; so a loop, a sense or a
// normal turned round anywhere gives another volume, or an infinite one where a face would then lie
// outside its loops. Planes bounded by lines and full circles, and cylinders bounded by full
// circles.
class TransmitVolume {
 public:
  static double Of(const TransmitNodes& nodes) {
    double volume = 0;
    for (int face : nodes.OfType(kFace)) volume += TransmitVolume(nodes, face).Flow();
    return 1e9 * volume;
  }

 private:
  enum { kFace = 14, kLine = 30, kCircle = 31, kPlane = 50, kCylinder = 51 };

  struct Vector {
    double x, y, z;
    Vector operator-(const Vector& b) const { return {x - b.x, y - b.y, z - b.z}; }
    double operator*(const Vector& b) const { return x * b.x + y * b.y + z * b.z; }
    Vector Cross(const Vector& b) const {
      return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x};
    }
  };
  // In no plane and on no axis of the bodies measured: there a fault would add nothing.
  static constexpr Vector kOrigin{-0.0031, -0.0017, -0.0023};
  static constexpr double kInfinity = std::numeric_limits<double>::infinity();

  TransmitVolume(const TransmitNodes& nodes, int face)
      : nodes_(nodes), face_(nodes[face]), surface_(nodes[face_.Ref("surface")]) {}

  static Vector Get(const TransmitNodes::Node& node, const std::string& field) {
    const TransmitNodes::Values& values = node.fields.at(field);
    return {values.at(0), values.at(1), values.at(2)};
  }
  static Vector Place(const TransmitNodes::Node& node, const std::string& field) {
    return Get(node, field) - kOrigin;
  }
  static int Sense(const TransmitNodes::Node& node) { return node["sense"] == '+' ? 1 : -1; }

  double Flow() const {
    double area = 0;  // counted positive for loops that run counter-clockwise about the normal
    for (int loop : nodes_.Chain(face_.Ref("loop"), "next")) {
      for (int halfedge : nodes_.Chain(nodes_[loop].Ref("halfedge"), "forward")) {
        area += Swept(nodes_[halfedge]);
      }
    }
    if (area * Sense(face_) * Sense(surface_) <= 0) return kInfinity;
    if (surface_.type == kCylinder) return area * surface_["radius"] / 3;
    return area * (Place(surface_, "pvec") * Get(surface_, "normal")) / 3;
  }

  // What a halfedge adds to the face's area.
  double Swept(const TransmitNodes::Node& halfedge) const {
    const TransmitNodes::Node& curve = nodes_[nodes_[halfedge.Ref("edge")].Ref("curve")];
    if (surface_.type == kPlane && curve.type == kLine) {
      return Sense(halfedge) * SweptByLine(halfedge, curve);
    }
    const int sense = Sense(halfedge) * Sense(curve);
    if (curve.type != kCircle) throw std::runtime_error("a curve that isn't measured");
    const double radius = curve["radius"];
    if (surface_.type == kPlane) {
      const double turn = Get(curve, "normal") * Get(surface_, "normal");
      return sense * turn * std::numbers::pi * radius * radius;
    }
    if (surface_.type != kCylinder) throw std::runtime_error("a surface that isn't measured");
    const Vector axis = Get(surface_, "axis");
    const double turn = Get(curve, "normal") * axis;
    return -sense * turn * 2 * std::numbers::pi * radius * (Place(curve, "centre") * axis);
  }

  double SweptByLine(const TransmitNodes::Node& halfedge, const TransmitNodes::Node& line) const {
    const TransmitNodes::Node& along = nodes_[nodes_[halfedge.Ref("edge")].Ref("halfedge")];
    const Vector start = VertexOf(nodes_[along.Ref("other")]), end = VertexOf(along);
    if ((end - start) * Get(line, "direction") * Sense(line) <= 0) return kInfinity;
    return start.Cross(end) * Get(surface_, "normal") / 2;
  }

  Vector VertexOf(const TransmitNodes::Node& halfedge) const {
    return Place(nodes_[nodes_[halfedge.Ref("vertex")].Ref("point")], "pvec");
  }

  const TransmitNodes& nodes_;
  const TransmitNodes::Node& face_;
  const TransmitNodes::Node& surface_;
};
