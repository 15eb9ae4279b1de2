#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <tuple>
#include <vector>

#include "framework/Export.h"

namespace ZEK {

// A point, a direction or a size; lengths in millimetres.
struct SketchVector {
  double x, y, z;
};
inline constexpr SketchVector kUp{0, 0, 1};
inline constexpr SketchVector kDown{0, 0, -1};

// Components from 0 to 1.
struct SketchColour {
  double red, green, blue;
};

// Where the material lies, seen from a cylinder's axis.
enum class Material { kInside, kOutside };

// The modeller release whose data are written.
enum class TransmitVersion { k18 = 18, k33 = 33 };

// Solids without a modelling kernel: edges and faces are given as they are, and `Transmit` writes
// them as Parasolid transmit data.
//
// Edges and faces are numbered from 1, in the order in which they are added. A loop names its edges
// in turn, +n along edge n and -n against it, and has the face on its left, seen from outside the
// material. Lines that end at the same point, to the last bit, share the vertex. Faces that hang
// together by their edges make one lump; a body may have several lumps, but no cavities.
// What can't be part of a solid is refused with std::invalid_argument.
//
//   SolidSketch pin;
//   pin.Circle({0, 0, 0}, 4);
//   pin.Circle({0, 0, 25}, 4);
//   pin.Plane({0, 0, 0}, kDown, {{-1}});
//   pin.Plane({0, 0, 25}, kUp, {{+2}});
//   pin.Cylinder({0, 0, 0}, kUp, 4, Material::kInside, {{+1}, {-2}});
class ZEK_API SolidSketch {
 public:
  using Loops = std::vector<std::vector<int>>;
  struct Hole {
    double x, y, radius;
  };

  // Edges; each answers its number. A circle runs counter-clockwise about its axis.
  int Line(const SketchVector& from, const SketchVector& to);
  int Circle(const SketchVector& centre, double radius, const SketchVector& axis = kUp);

  // Faces; each answers its number. The normal of a plane points out of the material.
  int Plane(const SketchVector& point, const SketchVector& normal, Loops loops);
  int Cylinder(const SketchVector& centre, const SketchVector& axis, double radius,
               Material material, Loops loops);

  // A whole box along the axes, with round holes through it along Z. Its faces are the bottom, the
  // top, the sides at the least y, greatest x, greatest y and least x, then the walls of the holes.
  // Answers the number of the first one.
  int Box(const SketchVector& corner, const SketchVector& size,
          const std::vector<Hole>& holes = {});

  void ColourFace(int face, const SketchColour& colour);
  void ColourBody(const SketchColour& colour);

  // The body in binary form. Throws when the faces enclose no solid: an edge without one face on
  // either side, or a loop that isn't closed.
  std::vector<std::byte> Transmit(TransmitVersion version) const;

 private:
  class Topology;
  class Writer;

  static constexpr size_t kNone = SIZE_MAX;

  struct Edge {
    SketchVector origin;     // a line's start, a circle's centre
    SketchVector direction;  // a line's direction, a circle's axis
    double radius;           // 0 for a line
    size_t start, end;       // vertices, a circle has none
  };
  struct Face {
    SketchVector origin;
    SketchVector direction;  // a plane's normal, a cylinder's axis
    double radius;           // 0 for a plane
    Material material;
    Loops loops;
    size_t colour = kNone;  // place in faceColours_
  };
  struct FaceColour {
    size_t face;
    SketchColour colour;
  };

  size_t VertexAt(const SketchVector& point);

  std::vector<SketchVector> vertices_;
  std::map<std::tuple<double, double, double>, size_t> vertexAt_;
  std::vector<Edge> edges_;
  std::vector<Face> faces_;
  std::vector<FaceColour> faceColours_;
  std::optional<SketchColour> bodyColour_;
};

}  // namespace ZEK
