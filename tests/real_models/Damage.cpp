#include "tests/real_models/Damage.h"

#include <limits>
#include <random>

#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/topology/Dtk_Coedge.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Face.h"
#include "sources/util/topology/Dtk_Loop.h"
#include "sources/util/topology/Dtk_Vertex.h"

namespace {

Dtk_Orientation Turned(Dtk_Orientation orientation) {
  return orientation == Dtk_Orientation::kForward ? Dtk_Orientation::kReversed
                                                  : Dtk_Orientation::kForward;
}

class Damager {
 public:
  Damager(const Dtk_Body& body, unsigned number) : m_body(body), m_random(number) {}

  std::string Do(unsigned kind) {
    const auto [face, otherFace] = TwoOf<Dtk_Face>();
    const auto [loop, otherLoop] = TwoOf<Dtk_Loop>();
    const auto [edge, otherEdge] = TwoOf<Dtk_Edge>();
    const auto [vertex, otherVertex] = TwoOf<Dtk_Vertex>();
    if (!face || !loop || !edge || !vertex) return "nothing";
    const size_t use = m_random() % loop->GetNumCoedges();
    switch (kind % 8) {
      case 0:
        face->RemoveLoop(face->GetLoop(m_random() % face->GetNumLoops()).value);
        return "a loop is left out";
      case 1:
        loop->RemoveCoedge(loop->GetCoedge(use)->coedge);
        return "a coedge is left out";
      case 2: {
        const Dtk_OrientedCoedge coedge = *loop->GetCoedge(use);
        loop->SetCoedge(use, {coedge.coedge, Turned(coedge.orientation)});
        return "a coedge is turned";
      }
      case 3:
        loop->SetOrientation(Turned(loop->GetOrientation()));
        return "a loop is turned";
      case 4:
        edge->SetCurve(otherEdge->GetCurve(Dtk_Edge::Trim::kAsStored));
        return "an edge has another one's curve";
      case 5:
        face->SetSurface(otherFace->GetSurface(Dtk_Face::Bounds::kAsStored));
        return "a face has another one's surface";
      case 6:
        vertex->SetPoint(Dtk_Point::Create(vertex->GetPoint()->GetPoint() + Dtk_dir(0, 1, 0)));
        return "a vertex has moved by 1";
      default:
        vertex->SetPoint(Dtk_Point::Create(0, std::numeric_limits<double>::quiet_NaN(), 0));
        return "a number isn't finite";
    }
  }

 private:
  template <class Entity>
  std::pair<Dtk_SmartPtr<Entity>, Dtk_SmartPtr<Entity>> TwoOf() {
    const auto all = m_body.GetEntities<Entity>();
    if (all.IsEmpty()) return {};
    return {all[m_random() % all.Count()], all[m_random() % all.Count()]};
  }

  const Dtk_Body& m_body;
  std::mt19937 m_random;
};

}  // namespace

std::string DoDamage(const Dtk_Body& body, unsigned number) {
  return Damager(body, number).Do(number);
}
