// The two sides of a body in a part: the records of its faces and edges, and the features that
// refer to them.
#include <gmock/gmock.h>

#include <map>
#include <set>
#include <tuple>

#include "sources/util/entities/Dtk_Info.h"
#include "tests/ugw/writer/StoredValues.h"
#include "tests/ugw/writer/TestPart.h"
#include "tests/ugw/writer/TransmitMarks.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/om/part/PartLists.h"
#include "ugw/writer/session/PartWriting.h"

namespace Dtk_Ugw {
namespace {

using namespace TransmitMarks;
using namespace UGS;
using Parasolid::SAnalyse::Body;
using testing::ElementsAre;

// Runs each of its tests once per file format, 45 and 60, with a fresh part of that format.
// AddBody hands back the entry that the analysis put last into accum.bodies, so a test can still
// change it before Save turns it into records.
struct BodyRecords : testing::TestWithParam<int> {
  Body& AddBody(const std::vector<std::byte>& transmitData, const Dtk_InfoPtr& info = nullptr) {
    EXPECT_EQ(AddParasolidBuffer(*part, transmitData, info), 0);
    return part->accum.bodies.back();
  }

  TestPart part{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, BodyRecords, testing::Values(45, 60));

// Block, node id and number of a face or edge.
using Reference = std::tuple<uint32_t, int32_t, int32_t>;

// Follows a chain of references to the records that they name.
template <class Record, class T>
std::vector<Reference> Follow(ShaPtr<T> reference) {
  // Walks the chain by next and collects one tuple per link. On the way it compares both sides:
  // the record behind the owner must name the same node, block and type as the reference. An empty
  // chain gives an empty vector; a link without a record ends the walk with a failure.
  std::vector<Reference> found;
  ShaPtr<OM::StorableObject> previous;
  while (reference) {
    // The first reference must have no predecessor, as previous is still null there; each later
    // one must point back to the link just left.
    EXPECT_EQ(reference->previous.GetTarget(), previous);
    const auto record = DynamicCast<Record>(Stored::Behind(reference->owner));
    if (!record) {
      ADD_FAILURE() << "reference " << found.size() << " leads to no such record";
      break;
    }
    const ParasolidIdentity& entity = reference->entity;
    EXPECT_EQ(record->entity.nodeId, entity.nodeId);
    EXPECT_EQ(record->entity.block.ugid, entity.block.ugid);
    EXPECT_EQ(record->entity.type, entity.type);
    found.emplace_back(entity.block.ugid, entity.nodeId, reference->otherID);
    previous = reference;
    reference = DynamicCast<T>(reference->next.GetTarget());
  }
  return found;
}

TEST_P(BodyRecords, BothSidesAndTheTransmitDataAgree) {
  ZEK::SolidSketch plate;
  plate.Box({0, 0, 0}, {50, 20, 5}, {{10, 10, 3}, {40, 10, 3}});
  AddBody(plate.Transmit(ZEK::TransmitVersion::k33));
  AddBody(SketchedBox());
  const SavedPart saved = part.Save();

  const CM_part& features = saved.Features();
  const auto faces = Follow<Solid::Face>(features.firstFaceReference.GetTarget());
  const auto edges = Follow<Solid::Edge>(features.firstEdgeReference.GetTarget());
  // These sets come from the transmit data alone, independent of the records. A face mark holds
  // the feature and then the number, so at(1) has to equal otherID. Edges of a sketched body carry
  // no mark with a number, so they are compared by block and node id.
  std::set<Reference> numberedFaces;
  std::set<std::pair<uint32_t, int32_t>> expectedEdges, foundEdges;
  for (const ParasolidBloc* block : saved.GetFile().GetParasolidBlocs()) {
    const TransmitNodes nodes(block->transmitData);
    for (const auto& [face, featureAndNumber] : Marks(nodes, "UG2/CMOD_FACR_ATTRIBUTE")) {
      numberedFaces.emplace(block->UGID(), face, featureAndNumber.at(1));
    }
    for (const int edge : NodeIdsOfType(nodes, kEdge)) expectedEdges.emplace(block->UGID(), edge);
  }
  // Each box has six faces and each hole adds one: 6 + 2 for the plate and 6 for the box. The
  // length of the vector is tested too, because a set would hide a reference that stands in the
  // chain twice.
  EXPECT_EQ(faces.size(), 14u);
  EXPECT_EQ(std::set(faces.begin(), faces.end()), numberedFaces);
  for (const auto& [block, node, number] : edges) foundEdges.emplace(block, node);
  // Twelve edges for a box and two rims for each hole: 12 + 4 + 12.
  EXPECT_EQ(edges.size(), 28u);
  EXPECT_EQ(foundEdges, expectedEdges);

  std::vector<uint32_t> blocks;
  // Body references form a chain of their own, and their records hang on tail instead of owner, so
  // Follow can't walk it.
  for (auto body = features.firstBodyReference.GetTarget(); body;
       body = DynamicCast<BREF>(body->next.GetTarget())) {
    const auto record = DynamicCast<Solid::Body>(Stored::Behind(body->tail));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->entity.block.ugid, body->body.block.ugid);
    blocks.push_back(body->body.block.ugid);
  }
  // The chain keeps the order in which the bodies were added; their Parasolid blocks get the ids 8
  // and 9.
  EXPECT_THAT(blocks, ElementsAre(8, 9));
}

size_t CountExternLinks(const SavedPart& part) {
  // A set of pointers, so a link that two references share counts once. That makes the result tell
  // whether each reference has a link of its own.
  std::set<ShaPtr<Serializable>> links;
  for (const auto& face : part.All<FACE_REFERENCE>(BlocType::kCM))
    links.insert(face->owner.Target());
  for (const auto& edge : part.All<EDGE_REFERENCE>(BlocType::kCM))
    links.insert(edge->owner.Target());
  for (const auto& body : part.All<BREF>(BlocType::kCM)) links.insert(body->tail.Target());
  for (const auto& link : links) EXPECT_TRUE(DynamicCast<Tail2>(link));
  return links.size();
}

TEST_P(BodyRecords, NumbersOfABox) {
  AddBody(SketchedBox());
  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.Listed(PartList::kSolids).size(), 19u);
  const StandardBloc& block = saved.Block(BlocType::kCM);
  // With the stub feature of every part. Format 45 has two more nodes, each in a list.
  EXPECT_EQ(block.GetObjects().size(), GetParam() == 45 ? 48u : 44u);
  // As many links as listed records, 1 body + 6 faces + 12 edges, so no two references share one.
  EXPECT_EQ(CountExternLinks(saved), 19u);
  EXPECT_EQ(block.GetAssocFiles().size(), 1u);
  const auto feature = Stored::FeaturesOf(saved).back();
  // The same numbers as in the marks of a first body: 13 for its feature and 14 for its body
  // reference.
  EXPECT_EQ(feature->tag, 13);
  EXPECT_EQ(feature->kind.text, "BREP");
  EXPECT_EQ(feature->bodyReferences.at(0).GetObject()->bodyReference.GetTarget()->tag, 14);
}

TEST_P(BodyRecords, BodiesThatNxSavedPassTheOtherReaders) {
  if (!SavedBody::ArePresent()) GTEST_SKIP() << "no files of NX";
  for (const SavedBody& body : {kBlock, kBracket, kPattern}) AddBody(body.Data());
  const SavedPart saved = part.Save();
  EXPECT_EQ(saved.All<Solid::Face>().size(), 6 + 13 + 28);
  EXPECT_EQ(saved.All<Solid::Edge>().size(), 12 + 29 + 68);
  EXPECT_EQ(saved.ForeignFindings(), "");
}

std::map<std::string, size_t> CountClasses(const StandardBloc& block) {
  std::map<std::string, size_t> counts;
  for (const auto& object : block.GetObjects()) ++counts[std::string(object->GetClassName())];
  return counts;
}

template <class Reference>
std::set<ParasolidNID> NodeIds(const StandardBloc& block) {
  std::set<ParasolidNID> ids;
  for (const auto& object : block.FindObjectsByClass(Reference::kClassName)) {
    ids.insert(static_cast<const Reference&>(*object).entity.nodeId);
  }
  return ids;
}

TEST(BodyRecordsOfFormat45, SameAsInAPartOfNx) {
  if (!SavedBody::ArePresent()) GTEST_SKIP() << "no files of NX";
  TestPart part(45);
  ASSERT_EQ(AddParasolidBuffer(*part, kBlock.Data(), nullptr), 0);
  const SavedPart saved = part.Save();
  File ofNx("part", "", {});
  ofNx.OpenFromFile(SavedBody::kFolder + kBlock.part);  // some settings in it aren't known here

  const StandardBloc& block = saved.Block(BlocType::kCM);
  const StandardBloc& blockOfNx = *ofNx.GetBloc<StandardBloc>(BlocType::kCM);
  // Equal counts for each class mean that the block has neither an object too many nor one too
  // few, compared with the part that NX saved.
  EXPECT_EQ(CountClasses(block), CountClasses(blockOfNx));
  EXPECT_THAT(NodeIds<FACE_REFERENCE>(block), ElementsAre(2, 9, 27, 30, 33, 36));
  EXPECT_EQ(NodeIds<EDGE_REFERENCE>(block), NodeIds<EDGE_REFERENCE>(blockOfNx));
}

// The record of the body takes the NXNAME attribute if that isn't empty and falls back to the name
// of the info; the feature looks at the name alone. With "Host" and no name, the record is called
// "Host" and the feature has an empty name.
TEST_P(BodyRecords, Names) {
  struct {
    const char *hostName, *name, *ofRecord, *ofFeature;
  } const cases[] = {
      {"Host", "Model", "Host", "Model"},   {"", "Model", "Model", "Model"},
      {nullptr, "Model", "Model", "Model"}, {"Host", nullptr, "Host", ""},
      {nullptr, nullptr, "", ""},
  };
  for (const auto& c : cases) {
    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->SetName(c.name);
    if (c.hostName) info->AddAttribute("NXNAME", Dtk_string(c.hostName));
    AddBody(SketchedBox(), info);
  }
  const SavedPart saved = part.Save();
  const auto records = saved.All<Solid::Body>();
  const auto features = Stored::FeaturesOf(saved);
  ASSERT_EQ(records.size(), std::size(cases));
  ASSERT_EQ(features.size(), std::size(cases));
  for (size_t i = 0; i < records.size(); ++i) {
    EXPECT_EQ(Stored::NameOf(*records[i]), cases[i].ofRecord) << i;
    EXPECT_EQ(Stored::NameOf(*features[i]), cases[i].ofFeature) << i;
  }
}

TEST_P(BodyRecords, EachFaceAndEdgeHasItsOwnAttributes) {
  const auto onLayer = [](int32_t layer) {
    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->SetLayer(layer);
    return info;
  };
  // The body is changed after the analysis and before Save, so what the records show below must
  // come from the entry in accum.bodies.
  Body& body = AddBody(SketchedBox(), onLayer(3));
  body.box = {{0, 0.01, 0.02}, {0.1, 0.2, 0.3}};
  body.kind = Solid::BodyKind::kSheet;
  body.faces[1].kind = Solid::SurfaceKind::kCylinder;
  body.faces[1].info = onLayer(4);
  body.faces[1].info->SetColor({1, 2, 3, 128});
  body.faces[2].translucency = 0.25;  // in the colour of the body
  body.edges[2].kind = Solid::CurveKind::kCircle;
  body.edges[2].info = onLayer(5);
  const SavedPart saved = part.Save();

  // The body, its faces, its edges.
  const auto records = saved.Listed(PartList::kSolids);
  // The index tells the kind: 0 is the body, 1 to 6 are the faces and 7 to 18 the edges. faceAt
  // and edgeAt rest on this order and count.
  ASSERT_EQ(records.size(), 19u);
  const auto& solid = dynamic_cast<const Solid::Body&>(*records[0]);
  const auto faceAt = [&](size_t i) {
    return dynamic_cast<const Solid::Face*>(records[1 + i].get());
  };
  const auto edgeAt = [&](size_t i) {
    return dynamic_cast<const Solid::Edge*>(records[7 + i].get());
  };
  ShaPtr<OM::OptDoubleValues> box;
  // The box is the first list of doubles among the sub-objects: three minima, then three maxima,
  // with the numbers of the analysis unchanged.
  for (const auto& item : solid.subObjects.items) {
    if (!box) box = DynamicCast<OM::OptDoubleValues>(item);
  }
  ASSERT_TRUE(box);
  EXPECT_THAT(box->value, ElementsAre(0, 0.01, 0.02, 0.1, 0.2, 0.3));
  EXPECT_EQ(solid.topolSubType, 2);
  EXPECT_EQ(solid.layer, 3);

  const auto &face = *faceAt(1), &plainFace = *faceAt(0);
  EXPECT_EQ(face.topolSubType, 22);
  EXPECT_EQ(face.layer, 4);
  // Stored in percent and cut down: alpha 128 of 255 leaves (255 - 128) / 255 = 0.498, hence 49.
  EXPECT_EQ(face.translucency, 49);
  // A face or edge for which the test sets no info is on layer 1; it doesn't inherit layer 3 from
  // the body.
  EXPECT_EQ(plainFace.layer, 1);
  EXPECT_EQ(plainFace.translucency, 254);
  // The 0.25 set on the face itself becomes 25 percent, and the colour stays that of a face to
  // which nothing was done.
  EXPECT_EQ(faceAt(2)->translucency, 25);
  EXPECT_EQ(faceAt(2)->color, plainFace.color);

  EXPECT_EQ(edgeAt(2)->topolSubType, 3);
  EXPECT_EQ(edgeAt(2)->layer, 5);
  EXPECT_EQ(edgeAt(0)->layer, 1);
}

}  // namespace
}  // namespace Dtk_Ugw
