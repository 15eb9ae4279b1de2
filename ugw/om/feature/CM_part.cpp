/*
 * Keeps the features of a part as a list in memory and as a chain in the file, where the owner of
 * a feature is the next one. Writing chains the list first. Reading yields just the first feature
 * and the number of the others; RebuildFeatureList later follows the owners to get the rest.
 */
#include "ugw/om/feature/CM_part.h"

#include <unordered_set>

#include "ugw/serial/Constants.h"

namespace Dtk_Ugw::UGS {
namespace {

void Append(StrongLink<CM_LIST>& list, ShaPtr<CM_GENERIC_NODE> node) {
  if (!list) list = MakeShared<CM_LIST>();
  list.GetTarget()->Append(std::move(node));
}

}  // namespace

void CM_part::AddToNodeLists(ShaPtr<CM_EID_NODE> eidNode, ShaPtr<CM_KI_NODE> kiNode) {
  Append(eidNodeList, std::move(eidNode));
  Append(kiNodeList, std::move(kiNode));
}

void CM_part::ChainFeatures() {
  for (size_t i = 0; i < features.size(); ++i) {
    if (i > 0) features[i - 1]->SetOwner(features[i]);
    features[i]->featureIndex = static_cast<int32_t>(i);
  }
}

void CM_part::RebuildFeatureList() {
  m_unlistedFeatures = 0;
  if (features.empty()) return;
  std::unordered_set<const FEATURE_RECORD*> visited;  // damaged data may run in circles
  auto feature = features.front();
  features.clear();
  // Ends at a missing owner, at one that is no feature, or at a feature met before. Features that
  // the chain doesn't reach drop out of the list. The front has to be non-null, so that at least
  // one feature is there for back() below.
  while (feature && visited.insert(feature.get()).second) {
    features.push_back(feature);
    feature = DynamicCast<FEATURE_RECORD>(feature->owner.GetTarget());
  }
  features.back()->SetOwner(nullptr);
}

void CM_part::Serialize(Flux& f) {
  if (f.IsWriting()) ChainFeatures();
  StrongLink<FEATURE_RECORD> firstFeature;
  if (!features.empty()) firstFeature = features.front();
  auto bodyReference = firstBodyReference;  // it stands in the file twice
  // Counts the features not yet listed too, so that a part written before its list is rebuilt
  // keeps the full number.
  uint32_t count = static_cast<uint32_t>(features.size()) + m_unlistedFeatures;

  VersionedObject::Serialize(f);
  if (f.format() == 45) {
    f(spareLinks[0], constant<int32_t>(-1), kiNodeList, eidNodeList);
    f(firstFaceReference, firstEdgeReference, spareLinks[1], spareLinks[2], firstFeature);
    f(spareLinks[3], firstBodyReference, bodyReference, subObjects, featureRecord);
    f(constants<int32_t>(-1, 2), constant<int16_t>(-1), count);
  } else {
    f(constants<int32_t>(-1, 2), firstFaceReference, firstEdgeReference);
    f(constants<int32_t>(-1, 2), firstFeature, constant<int32_t>(-1));
    f(firstBodyReference, bodyReference, constant<int8_t>(0), featureRecord);
    f(constants<int32_t>(-1, 4), constant<int16_t>(-1), count);
    f(constants<int8_t>(0, f.format() == 49 ? 1 : 6));
  }

  if (!f.IsReading()) return;
  features.clear();
  if (auto first = firstFeature.GetTarget()) features.push_back(std::move(first));
  // A count of 5 with a first feature leaves 4. Should the file hold a smaller count than features
  // found, the unsigned difference wraps round, and the sum at writing gives the same count again.
  m_unlistedFeatures = count - static_cast<uint32_t>(features.size());
}

void CM_part::CollectReferencedObjects(ReferencedObjects& objects) const {
  objects.Add(features, featureRecord, eidNodeList, kiNodeList);
}

void CM_part::ReleaseLinks(Flux& f) {
  VersionedObject::ReleaseLinks(f);
  for (auto& feature : features) f.Release(std::move(feature));
  features.clear();
}

}  // namespace Dtk_Ugw::UGS
