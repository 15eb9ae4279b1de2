/*
 * Converts the wires of a shell into SHELL nodes, from their edges where these have vertices with
 * points, else from their bare curves. Except for edges of a body with kept data, the elements are
 * first sorted into chains whose ends follow each other within a small gap, and each chain is
 * converted by itself. Chains that give no node stay in the results as null and are left out of
 * the count.
 */
#include "xt/convert/ShellWires.h"

#include <vector>

#include "sources/util/curves/Dtk_Curve.h"
#include "sources/util/curves/WireChains.h"
#include "sources/util/topology/Dtk_Edge.h"
#include "sources/util/topology/Dtk_Shell.h"
#include "sources/util/topology/Dtk_Vertex.h"
#include "xt/convert/CurveWires.h"
#include "xt/convert/EdgeWires.h"

namespace {

constexpr double kChainGap = 0.001;  // millimetres between ends that still follow each other

using Shells = std::vector<DtkXtNode*>;  // null for a chain that gave none

template <class T>
Dtk_tab<Dtk_SmartPtr<T>> ThoseOfClass(const Dtk_tab<Dtk_EntityPtr>& elements) {
  Dtk_tab<Dtk_SmartPtr<T>> found;
  for (const Dtk_EntityPtr& element : elements) {
    if (const auto match = Dtk_SmartPtr<T>::DynamicCastFrom(element)) found.PushBack(match);
  }
  return found;
}

// The items lie chain after chain, and the lengths cut them up: with lengths 2 and 3, the first
// call gets items 0 and 1, the second 2 to 4. The lengths mustn't add up to more than there are
// items.
template <class Item, class Convert>
Shells ConvertEachChain(std::span<const Item> items, const Dtk_tab<size_t>& lengths,
                        Convert convert) {
  Shells shells;
  for (const size_t length : lengths) {
    shells.push_back(convert(items.first(length)));
    items = items.subspan(length);
  }
  return shells;
}

Shells ConvertEdgeChains(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                         const Dtk_tab<Dtk_EdgePtr>& edges) {
  const Dtk_EdgeChains chains = Dtk_ChainEdges(edges, kChainGap);
  std::vector<XtChainedEdge> uses;
  for (size_t i = 0; i < chains.edges.Count(); ++i)
    uses.push_back({chains.edges[i], chains.senses[i]});
  return ConvertEachChain<XtChainedEdge>(
      uses, chains.lengths, [&](auto chain) { return ConvertEdgeWire(context, shell, chain); });
}

Shells ConvertWire(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell, size_t wire,
                   XtWireForm form) {
  const Dtk_tab<Dtk_EdgePtr> edges = ThoseOfClass<Dtk_Edge>(shell->GetWireVertices(wire).value);
  if (edges.IsEmpty()) return {};
  // The first edge speaks for the whole wire. If its start has no vertex or no point, all edges
  // are set aside and the curves are used.
  const Dtk_VertexPtr start = edges[0]->GetStartVertex().value;
  if (start && start->GetPoint()) {
    // Kept edges go over in one call in their stored order, since chaining could rearrange them.
    if (form == XtWireForm::kAsKept) return {ConvertKeptEdgeWire(context, shell, edges)};
    return ConvertEdgeChains(context, shell, edges);
  }
  const Dtk_CurveChains chains =
      Dtk_ChainCurves(ThoseOfClass<Dtk_Curve>(shell->GetWireCurves(wire).value), kChainGap);
  return ConvertEachChain<Dtk_CurvePtr>(chains.curves, chains.lengths, [&](auto chain) {
    return ConvertCurveWire(context, shell, chain);
  });
}

}  // namespace

size_t ConvertShellWires(DtkParasolidWriteContext& context, const Dtk_ShellPtr& shell,
                         DtkXtNodeList* shells, XtWireForm form) {
  size_t count = 0;
  for (size_t wire = 0; context.options.writesFacelessBodies && wire < shell->GetNumWires();
       ++wire) {
    for (DtkXtNode* node : ConvertWire(context, shell, wire, form)) {
      // Without a list the nodes are still made and counted, and placing them is left to the
      // caller.
      if (shells) shells->Append(node);
      count += node != nullptr;
    }
  }
  return count;
}
