// The curves and surfaces of transmit data, evaluated by the formulas of their records alone: what
// a receiver of the file would make of them. Lengths are metres, as in the data.
#pragma once

#include <array>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <stdexcept>
#include <vector>

#include "xt/graph/XMT_Lowlevel_Accessors.h"

// A node of a kind that isn't known, or one whose values make no curve or surface.
struct BadGeometry : std::runtime_error {
  BadGeometry(int node, const std::string& what)
      : std::runtime_error("node " + std::to_string(node) + ": " + what) {}
};

// The values that one parameter takes.
struct ParameterAxis {
  static constexpr double kEndless = std::numeric_limits<double>::infinity();

  double Period() const { return high - low; }
  bool IsFinite() const { return Period() < kEndless; }
  double Inside(double t) const;                // by whole periods; else as it is
  double NearTo(double t, double other) const;  // the same, as near to the other as it gets
  std::vector<double> Cut(double from, double to) const;  // at the breaks, both ends included
  std::vector<double> Samples() const;                    // enough to start a search from
  std::vector<double> SamplesUpToEnds() const;            // edges like to lie there, and poles

  double low = -kEndless, high = kEndless;
  bool isPeriodic = false;
  std::vector<double> breaks{};   // rising; between two of them a short quadrature is exact
  double before = 0, behind = 0;  // how far the shape goes on there
};

using UV = std::array<double, 2>;

struct WrittenSurface {
  struct Place {
    Dtk_pnt point;
    std::array<Dtk_dir, 2> slopes;

    Dtk_dir Normal() const { return slopes[0].CrossProduct(slopes[1]); }
  };
  // An end of one parameter at which the surface shrinks to a point.
  struct Pole {
    size_t axis;
    bool isHigh;
    Dtk_pnt point;
  };

  Place At(const UV& uv) const { return evaluate({axes[0].Inside(uv[0]), axes[1].Inside(uv[1])}); }
  UV Project(const Dtk_pnt& point, const std::optional<UV>& near = {}) const;
  double DistanceTo(const Dtk_pnt& point) const {
    return (At(Project(point)).point - point).Norm();
  }
  std::vector<Pole> Poles() const;

  std::function<Place(const UV&)> evaluate;
  std::array<ParameterAxis, 2> axes{};
  std::function<UV(const Dtk_pnt&)> invert{};  // where a formula finds the nearest point
  std::function<double(double u, const Dtk_pnt&)> bestV{};  // where one finds its v
  bool isPositive = true;
};

struct WrittenCurve {
  struct Place {
    Dtk_pnt point;
    Dtk_dir slope;
  };

  Place At(double t) const { return evaluate(axis.Inside(t)); }
  double Project(const Dtk_pnt& point) const;

  std::function<Place(double)> evaluate;
  ParameterAxis axis{};
  bool isPositive = true;
  std::optional<std::array<double, 2>> trim{};  // where a trimmed curve starts and ends
  int surface = 0;                              // of a curve in (u, v) ...
  const WrittenCurve* inParameters = nullptr;   // ... and its B-curve, with u in x and v in y
};

// Reads each node once. Everything throws BadGeometry.
class WrittenGeometry {
 public:
  explicit WrittenGeometry(const XMT_Lowlevel_Accessors& graph) : m_graph(graph) {}

  const WrittenCurve& Curve(int node);
  const WrittenSurface& Surface(int node);
  std::vector<std::array<Dtk_pnt, 3>> Triangles(int meshSurface) const;

  const XMT_Lowlevel_Accessors& Graph() const { return m_graph; }
  Dtk_dir Vector(int node, XMT_FieldName field) const;
  Dtk_dir UnitVector(int node, XMT_FieldName field) const;
  double Length(int node, XMT_FieldName field) const;  // above 0

 private:
  const XMT_Lowlevel_Accessors& m_graph;
  std::map<int, std::optional<WrittenCurve>> m_curves;  // nothing while it is being read
  std::map<int, std::optional<WrittenSurface>> m_surfaces;
};

// --- What the readers of curves and of surfaces share ---

WrittenCurve ReadCurve(WrittenGeometry& geometry, int node);
WrittenSurface ReadSurface(WrittenGeometry& geometry, int node);

ParameterAxis AngleAxis(double low, double high, bool isPeriodic);
std::vector<double> ReadKnots(const XMT_Lowlevel_Accessors& graph, int knots, int multiplicities);
ParameterAxis KnotAxis(const std::vector<double>& knots, int degree, bool isPeriodic);

// A square frame of unit vectors about the axis that the field names.
struct WrittenFrame {
  WrittenFrame(const WrittenGeometry& geometry, int node, XMT_FieldName originField,
               XMT_FieldName axisField);

  Dtk_dir Radial(double angle) const { return std::cos(angle) * x + std::sin(angle) * y; }
  double Angle(const Dtk_pnt& p) const;
  double Height(const Dtk_pnt& p) const { return (p - origin).DotProduct(z); }
  double Radius(const Dtk_pnt& p) const { return (p - origin).CrossProduct(z).Norm(); }

  Dtk_pnt origin;
  Dtk_dir x, z, y;
};
