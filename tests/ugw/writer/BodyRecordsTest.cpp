// The two sides of a body in a part: the records of its faces and edges, and the features that
// refer to them.
#include <gmock/gmock.h>

#include <map>
#include <set>
#include <tuple>

#include "sources/util/BaseTypes/session/Dtk_API.h"
#include "sources/util/Dtk_Info.h"
#include "tests/TemporaryFolder.h"
#include "tests/framework/TransmitNodes.h"
#include "tests/ugw/file/RealPartFiles.h"
#include "tests/ugw/file/StructureCheck.h"
#include "tests/ugw/writer/BarePart.h"
#include "tests/xt/graph/SampleBodies.h"
#include "ugw/file/ParasolidBloc.h"
#include "ugw/writer/CmBodyRecords.h"
#include "ugw/writer/CmContent.h"
#include "ugw/writer/PartWriting.h"
#include "ugw/writer/SolidBodyRecords.h"

namespace Dtk_Ugw {
namespace {

using namespace UGS;
using Parasolid::SAnalyse::Body;
using testing::ElementsAre;
using testing::IsEmpty;

// Runs each test once per part format, 45 and 60. A test adds bodies to the part, then either
// looks at the records in memory or calls SaveAndOpen and looks at what the file gives back.
struct BodyRecords : testing::TestWithParam<int> {
  // Colours live in the session.
  void SetUp() override { ASSERT_EQ(Dtk_API::StartAPI(folder.Path().string()), 0); }
  // The bodies hold infos with colours, so they are dropped while the session still runs; the part
  // itself is destroyed only after TearDown.
  void TearDown() override {
    part.accum = {};
    Dtk_API::StopAPI(false);
  }

  // The reference is to the entry in the part's own list, so what a test changes in it goes into
  // the records built later. A failure is reported with EXPECT, because ASSERT can't be used in a
  // function that returns a value.
  Body& AddBody(const std::vector<std::byte>& transmitData, const Dtk_InfoPtr& info = nullptr) {
    EXPECT_EQ(AddParasolidBuffer(part, transmitData, info), 0);
    return part.accum.bodies.back();
  }

  // The part as it comes back from its file.
  std::unique_ptr<File> SaveAndOpen() {
    // The records of the bodies are built first, for all bodies, because the features in the kCM
    // block refer to them.
    for (Body& body : part.accum.bodies) BuildSolidBodyRecords(part, body);
    part.Block(BlocType::kCM).SetContent(std::make_unique<CmContent>(part));
    EXPECT_EQ(part.file.Save(), 0);
    // The part was given the path any.prt, but the file is found as part.prt, after the name of
    // the entry.
    EXPECT_THAT(StructureFindings(FileBytes(folder / "part.prt")), IsEmpty());
    auto file = std::make_unique<File>("part", "", Header{});
    EXPECT_EQ(file->OpenFromFile(folder / "part.prt"), 0);
    return file;
  }

  // The order of these members matters: the part is built from the folder and the entry, and it is
  // destroyed before them.
  const TemporaryFolder folder;
  const PartEntry entry = NewEntry("part");
  BarePart part{entry, folder / "any.prt", GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Formats, BodyRecords, testing::Values(45, 60));

// Block, node id and number of a face or edge.
using Reference = std::tuple<uint32_t, int32_t, int32_t>;

// Follows a chain of references to the records that they name.
template <class Record, class T>
std::vector<Reference> Follow(ShaPtr<T> reference) {
  // Walks the chain by its next links and checks at each step that the previous link leads back to
  // the reference just visited, which is null for the first one. The record is reached over the
  // owner, a Tail2 whose object must be of the class Record. Record and reference must then name
  // the same entity by node id, block and type.
  std::vector<Reference> found;
  ShaPtr<OM::StorableObject> previous;
  while (reference) {
    EXPECT_EQ(reference->previous.GetTarget(), previous);
    const auto link = std::dynamic_pointer_cast<Tail2>(reference->owner.GetTarget());
    const auto record = link ? std::dynamic_pointer_cast<Record>(link->object) : nullptr;
    // Without a record there is nothing to compare, so the walk ends here and the caller gets the
    // references found so far, along with the failure.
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
    reference = std::dynamic_pointer_cast<T>(reference->next.GetTarget());
  }
  return found;
}

// The faces as their numbers stand in the transmit data.
std::set<Reference> NumberedFaces(const ParasolidBloc& block) {
  // A face's number isn't in the face itself but in an attribute attached to it. The attribute's
  // definition leads to its name, its owner to the node id of the face, and its fields to the
  // number.
  constexpr int kAttribute = 81;
  const TransmitNodes nodes(block.transmitData);
  std::set<Reference> faces;
  for (const int node : nodes.OfType(kAttribute)) {
    const auto& attribute = nodes[node];
    const int name = nodes[attribute.Ref("definition")].Ref("identifier");
    // Other attributes share this node type, so they are told apart by the name of their
    // definition.
    if (nodes[name].Text("string") != "UG2/CMOD_FACR_ATTRIBUTE") continue;
    // The second field is not yet the number but the index of one more node, whose values entry
    // holds it.
    const int number = static_cast<int>(attribute.fields.at("fields").at(1));
    faces.emplace(block.UGID(), nodes[attribute.Ref("owner")].Ref("node_id"),
                  nodes[number].Ref("values"));
  }
  return faces;
}

// Edges are compared by block and node id alone; unlike for faces, no number is read from the
// transmit data.
std::set<std::pair<uint32_t, int32_t>> Edges(const ParasolidBloc& block) {
  constexpr int kEdge = 16;
  const TransmitNodes nodes(block.transmitData);
  std::set<std::pair<uint32_t, int32_t>> edges;
  for (const int node : nodes.OfType(kEdge)) {
    edges.emplace(block.UGID(), nodes[node].Ref("node_id"));
  }
  return edges;
}

// Two bodies show that the chains run on from one body to the next, over the borders of their
// blocks. The block's id is part of each key, so equal node ids in different blocks stay apart.
TEST_P(BodyRecords, BothSidesAndTheTransmitDataAgree) {
  ZEK::SolidSketch plate;
  plate.Box({0, 0, 0}, {50, 20, 5}, {{10, 10, 3}, {40, 10, 3}});
  AddBody(plate.Transmit(ZEK::TransmitVersion::k33));
  AddBody(SketchedBox());
  const auto file = SaveAndOpen();

  const auto features = file->GetBloc<StandardBloc>(BlocType::kCM)->GetPartObject<CM_part>();
  const auto faces = Follow<Solid::Face>(features->firstFaceReference.GetTarget());
  const auto edges = Follow<Solid::Edge>(features->firstEdgeReference.GetTarget());
  std::set<Reference> numberedFaces;
  std::set<std::pair<uint32_t, int32_t>> expectedEdges, foundEdges;
  for (const ParasolidBloc* block : file->GetParasolidBlocs()) {
    numberedFaces.merge(NumberedFaces(*block));
    expectedEdges.merge(Edges(*block));
  }
  // The plate has the 6 sides of its box and 2 walls of holes, the second box has 6 sides: 8 + 6 =
  // 14. The size is checked on the vector because the set below would hide a reference that occurs
  // twice.
  EXPECT_EQ(faces.size(), 14u);
  EXPECT_EQ(std::set(faces.begin(), faces.end()), numberedFaces);
  for (const auto& [block, node, number] : edges) foundEdges.emplace(block, node);
  // Each hole adds a circle at either end: 12 + 2 * 2 edges on the plate and 12 on the box make
  // 28.
  EXPECT_EQ(edges.size(), 28u);
  EXPECT_EQ(foundEdges, expectedEdges);

  std::vector<uint32_t> blocks;
  for (auto body = features->firstBodyReference.GetTarget(); body;
       body = std::dynamic_pointer_cast<BREF>(body->next.GetTarget())) {
    const auto link = std::dynamic_pointer_cast<Tail2>(body->tail.GetTarget());
    const auto record = link ? std::dynamic_pointer_cast<Solid::Body>(link->object) : nullptr;
    // A fatal check, since the next line reads from the record.
    ASSERT_TRUE(record);
    EXPECT_EQ(record->entity.block.ugid, body->body.block.ugid);
    blocks.push_back(body->body.block.ugid);
  }
  // Checks the order too: the chain names the bodies in the order of their blocks.
  EXPECT_THAT(blocks, ElementsAre(8, 9));
}

// Pins the counts and tags for the simplest body, so that a record too many or too few shows up
// even where all links are sound.
TEST_P(BodyRecords, NumbersOfABox) {
  AddBody(SketchedBox());
  const auto file = SaveAndOpen();
  // One body, 6 faces and 12 edges: 1 + 6 + 12 = 19.
  EXPECT_EQ(part.records->GetPartTabList(70).size(), 19u);
  const auto& block = *file->GetBloc<StandardBloc>(BlocType::kCM);
  // The same box takes four more objects in format 45 than in format 60.
  EXPECT_EQ(block.GetObjects().size(), GetParam() == 45 ? 47u : 43u);
  EXPECT_EQ(block.GetAssocFiles().size(), 1u);
  const auto feature = block.GetPartObject<CM_part>()->features.at(0);
  EXPECT_EQ(feature->tag, 13);
  EXPECT_EQ(feature->kind.text, "BREP");
  EXPECT_EQ(feature->bodyReferences.at(0).GetObject()->bodyReference.GetTarget()->tag, 14);
}

// A class that doesn't occur has no entry rather than a zero, so two maps are equal only if the
// same classes occur equally often.
std::map<std::string, size_t> CountClasses(const StandardBloc& block) {
  std::map<std::string, size_t> counts;
  for (const auto& object : block.GetObjects()) ++counts[std::string(object->GetClassName())];
  return counts;
}

// The static_cast has no check of its own; it relies on the search by class name to give objects
// of this class only. The set sorts the ids, so the order of the objects in the block doesn't
// matter to the comparison.
template <class Reference>
std::set<ParasolidNID> NodeIds(const StandardBloc& block) {
  std::set<ParasolidNID> ids;
  for (const auto& object : block.FindObjectsByClass(Reference::kClassName)) {
    ids.insert(static_cast<const Reference&>(*object).entity.nodeId);
  }
  return ids;
}

// NX's own part has the stub feature "DELETE" besides, which a part gets from the seed.
TEST_P(BodyRecords, SameAsInAPartOfNx) {
  if (!SavedBody::ArePresent()) GTEST_SKIP() << "no files of NX";
  if (GetParam() != 45) GTEST_SKIP() << "a part of format 45";
  AddBody(kBlock.Data());
  const auto file = SaveAndOpen();
  File saved("part", "", {});
  saved.OpenFromFile(SavedBody::kFolder + kBlock.part);  // some settings in it aren't known here

  const auto& block = *file->GetBloc<StandardBloc>(BlocType::kCM);
  const auto& savedBlock = *saved.GetBloc<StandardBloc>(BlocType::kCM);
  auto counts = CountClasses(block);
  // The seed isn't used here, so its stub is added to the count instead of to the part.
  ++counts["UGS::FEATURE_RECORD"];
  EXPECT_EQ(counts, CountClasses(savedBlock));
  EXPECT_THAT(NodeIds<FACE_REFERENCE>(block), ElementsAre(2, 9, 27, 30, 33, 36));
  EXPECT_EQ(NodeIds<EDGE_REFERENCE>(block), NodeIds<EDGE_REFERENCE>(savedBlock));
}

// An empty answer can mean that there is no record of a name or that the stored name is empty; the
// tests don't tell these apart.
std::string NameOf(const RM_entity& record) {
  const auto area = record.FindValue<RM_one_complex_record_area>(NAMREC::kRecordCode);
  return area ? area->value.GetObject()->strings3[0].text : "";
}

// The record of the body takes the attribute NXNAME and falls back to the name of the info if the
// attribute is absent or empty. The feature takes the name of the info in every case, even where
// that leaves it empty, as with "Host" and no name.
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
    // A null host name means no attribute at all, which differs from the attribute with an empty
    // text in the second case.
    if (c.hostName) info->AddAttribute("NXNAME", Dtk_string(c.hostName));
    Body& body = AddBody(SketchedBox(), info);
    // The cases share one part, which gains a body each time. The solid records come before the
    // feature that refers to them, and the newest feature is then the last one.
    BuildSolidBodyRecords(part, body);
    EXPECT_EQ(NameOf(*body.solidBody), c.ofRecord);
    BuildCMBodyRecords(part, body);
    EXPECT_EQ(NameOf(*part.features->features.back()), c.ofFeature);
  }
}

// Only one face and one edge get settings of their own. The others show what a record holds by
// default and that the body's layer 3 isn't passed down to them.
TEST_P(BodyRecords, EachFaceAndEdgeHasItsOwnAttributes) {
  // Makes a new info at each call, so a colour set on one face later doesn't reach the body or the
  // edge.
  const auto onLayer = [](int32_t layer) {
    const Dtk_InfoPtr info = Dtk_Info::Create();
    info->SetLayer(layer);
    return info;
  };
  Body& body = AddBody(SketchedBox(), onLayer(3));
  // All of this has to be set before the records are built, as they take their values from the
  // body at that point.
  body.box = {{0, 0.01, 0.02}, {0.1, 0.2, 0.3}};
  body.kind = Solid::BodyKind::kSheet;
  body.faces[1].kind = Solid::SurfaceKind::kCylinder;
  body.faces[1].info = onLayer(4);
  body.faces[1].info->SetColor({1, 2, 3, 128});
  body.edges[2].kind = Solid::CurveKind::kCircle;
  body.edges[2].info = onLayer(5);
  BuildSolidBodyRecords(part, body);

  const auto& items = body.solidBody->subObjects.items;
  const auto box = std::dynamic_pointer_cast<OM::OptDoubleValues>(items.at(0));
  ASSERT_TRUE(box);
  // The two corners stand one after the other as six numbers, the lower corner first.
  EXPECT_THAT(box->value, ElementsAre(0, 0.01, 0.02, 0.1, 0.2, 0.3));
  EXPECT_EQ(body.solidBody->topolSubType, 2);
  EXPECT_EQ(body.solidBody->layer, 3);

  const auto &face = *body.faces[1].solidFace, &plainFace = *body.faces[0].solidFace;
  EXPECT_EQ(face.topolSubType, 22);
  EXPECT_EQ(face.layer, 4);
  // An alpha of 128 is stored as 49, while the face without an info has 254.
  EXPECT_EQ(face.translucency, 49);
  EXPECT_EQ(plainFace.layer, 1);
  EXPECT_EQ(plainFace.translucency, 254);

  EXPECT_EQ(body.edges[2].solidEdge->topolSubType, 3);
  EXPECT_EQ(body.edges[2].solidEdge->layer, 5);
  EXPECT_EQ(body.edges[0].solidEdge->layer, 1);
}

}  // namespace
}  // namespace Dtk_Ugw
