/*
 * Builds blocks from small nodes and attributes, finalizes and writes them, and reads the bytes
 * into blocks of other files. The tests follow an object through this: whether it gets into the
 * block, which number and tag it receives, how links to it are written, and what they point to
 * after reading. Damaged bytes must end in an error. Tests that compare bytes holding dates fix
 * the clock first.
 */
#include "ugw/file/StandardBloc.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "sources/util/BaseTypes/Clock.h"
#include "sources/util/BaseTypes/Dtk_Status.h"
#include "tests/ugw/file/ByteCursor.h"
#include "tests/ugw/serial/TestBlock.h"
#include "ugw/file/BlocClasses.h"
#include "ugw/file/File.h"
#include "ugw/om/base/SmallBases.h"

namespace Dtk_Ugw {
namespace {

using testing::ElementsAre;
using UGS::ES_part_attribute;
using UGS::OM::StorableObject;

// A record of nothing but links. It names the first of them.
struct Node : UGS::OM::TaggedObject {
  // The name is kept as a view, so the text passed in has to outlive the node.
  explicit Node(std::string_view className = "UGS::IM::SaveInstance") : className(className) {}

  std::string_view className;
  LTab<StrongLink<StorableObject>> links;
  // All links are written, but only the first namedCount are reported as references. The others
  // may point to objects that don't get into the block.
  size_t namedCount = 0;

  std::string_view GetClassName() const override { return className; }
  void Serialize(Flux& f) override { f(links); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    for (size_t i = 0; i < namedCount; ++i) objects.Add(links[i]);
  }

  // Replaces the links and names all of them. A link appended afterwards is not named.
  void Name(std::initializer_list<ShaPtr<StorableObject>> objects) {
    links.assign(objects.begin(), objects.end());
    namedCount = links.size();
  }
};
constexpr std::string_view kClasses[] = {"UGS::IM::SaveInstance", "UGS::OM::ObjectState",
                                         "UGS::Sketch::Colors"};

File NewFile(int format, const char* name = "plate") {
  Header header;
  header.format = format;
  return {name, "/parts/x.prt", header};
}

StandardBloc& AddBlock(File& file, BlocType type) {
  // The type also serves as the number of the block.
  auto block = NewStandardBloc(file, static_cast<uint32_t>(type), type);
  // The reference is taken before the pointer is moved away. It stays valid, since the block
  // itself doesn't move, for as long as the file owns it.
  StandardBloc& added = *block;
  file.AddBloc(std::move(block));
  return added;
}

// The objects have their final order only after both steps; the tests look at numbers or write
// after this. The status is that of the first step.
int Finalize(StandardBloc& block) {
  const int status = block.FinalizeForSave();
  block.ArrangeObjects();
  return status;
}

std::vector<std::byte> Written(StandardBloc& block) {
  WFlux f(block.GetFile().format());
  block.Write(f);
  for (const auto run : block.GetBulk()) f.Append(run);
  return f.TakeBytes();
}

int Read(StandardBloc& block, std::span<const std::byte> bytes) {
  return block.Read(RFlux(bytes, block.GetFile().format()));
}

// ---- The objects of a block and their numbers

using Objects = std::vector<const StorableObject*>;

void Walk(const ShaPtr<StorableObject>& object, Objects& met) {
  // Ends the recursion where nodes name each other in a circle.
  if (std::ranges::count(met, object.get()) > 0) return;
  met.push_back(object.get());
  // The cast is unchecked, so everything that can be reached by names must be a Node.
  const auto& node = static_cast<const Node&>(*object);
  for (size_t i = 0; i < node.namedCount; ++i) Walk(node.links[i].GetTarget(), met);
}

// Moves the objects of a class up to the first of them and keeps their order otherwise: A1 B1 A2
// C1 B2 becomes A1 A2 B1 B2 C1.
Objects GroupedByClass(const Objects& objects) {
  Objects grouped;
  for (const StorableObject* first : objects) {
    if (std::ranges::count(grouped, first) > 0) continue;
    std::ranges::copy_if(objects, std::back_inserter(grouped), [first](const auto* object) {
      return object->GetClassName() == first->GetClassName();
    });
  }
  return grouped;
}

Objects ObjectsOf(const StandardBloc& block) {
  Objects objects;
  for (const auto& object : block.GetObjects()) objects.push_back(object.get());
  return objects;
}

TEST(StandardBloc, CollectsTheNamedObjectsAndNumbersTheirLinks) {
  // The seed is fixed and the standard defines the sequence of this generator, so each run builds
  // the same graph.
  std::mt19937 random(7);
  File file = NewFile(45);
  StandardBloc& block = AddBlock(file, BlocType::kCM);
  std::vector<ShaPtr<Node>> nodes;
  for (int i = 0; i < 1000; ++i) nodes.push_back(MakeShared<Node>(kClasses[i % 3]));
  for (const auto& node : nodes) {
    for (int i = 0; i < 4; ++i) node->links.emplace_back(nodes[random() % nodes.size()]);
    // Between none and three of the four links are named, so at least one link of each node is
    // not.
    node->namedCount = random() % 4;
  }
  block.GetRootObject().partObject.SetTarget(nodes[0]);
  ASSERT_EQ(Finalize(block), 0);

  // The root isn't a Node and can't be walked, so it is put in by hand.
  Objects met = {&block.GetRootObject()};
  Walk(nodes[0], met);
  const Objects objects = ObjectsOf(block);
  EXPECT_EQ(objects, GroupedByClass(met));
  // Makes sure that the graph suits the test: many objects are reached, yet some are not, so that
  // links to absent objects can occur.
  EXPECT_GT(objects.size(), 500u);
  EXPECT_LT(objects.size(), 1000u);

  const auto records = block.WriteRecords(45);
  for (size_t i = 1; i < objects.size(); ++i) {
    // Starts behind the root, which has no list of links. The 4 bytes skipped are the count in
    // front of the links.
    ByteCursor at(records.bytes, records.places[i] + 4);
    for (const auto& link : static_cast<const Node*>(objects[i])->links) {
      const auto place = std::ranges::find(objects, link.GetTarget().get()) - objects.begin();
      // If find reaches the end, the place equals the number of objects: the target isn't in the
      // block and its link is written as -1.
      EXPECT_EQ(at.Get<int32_t>(), place == std::ssize(objects) ? -1 : place);
    }
  }
}

TEST(StandardBloc, GroupsClassesAndTagsNewObjects) {
  File file = NewFile(60);
  StandardBloc& block = AddBlock(file, BlocType::kESS);
  const auto a1 = MakeShared<Node>(kClasses[0]), a2 = MakeShared<Node>(kClasses[0]);
  const auto b1 = MakeShared<Node>(kClasses[1]), b2 = MakeShared<Node>(kClasses[1]);
  const auto c = MakeShared<Node>(kClasses[2]);
  // Names the classes in mixed order, so that a2 has to move up behind a1 and c stays last.
  a1->Name({b1, a2, b2, c});
  block.GetRootObject().tag = 1;
  a1->tag = 5;
  a2->tag = 0x10000000;
  b1->tag = 12;
  block.GetRootObject().partObject.SetTarget(a1);
  ASSERT_EQ(Finalize(block), 0);
  EXPECT_THAT(ObjectsOf(block),
              ElementsAre(&block.GetRootObject(), a1.get(), a2.get(), b1.get(), b2.get(), c.get()));
  // New tags go on from 12, the tag of b1, although a2 has 0x10000000: b2 gets 13, c gets 14, and
  // 15 is the next one free.
  EXPECT_EQ(b2->tag, 13);
  EXPECT_EQ(c->tag, 14);
  EXPECT_EQ(block.GetRootObject().nextID, 15);
  EXPECT_EQ(block.FindObjectByTag(12), b1);
}

// A part object, two attributes of which the second links the first, and bytes of it all.
std::vector<std::byte> BlockOfTwoAttributes(int format) {
  File file = NewFile(format);
  StandardBloc& block = AddBlock(file, BlocType::kRM);
  const auto part = MakeShared<Node>();
  const auto first = MakeShared<ES_part_attribute>();
  const auto second = MakeShared<ES_part_attribute>();
  // The two own each other, so the bytes hold one link forwards and one backwards.
  second->owner = first;
  first->owner = second;
  part->Name({first, second});
  block.GetRootObject().partObject.SetTarget(part);
  EXPECT_EQ(Finalize(block), 0);
  return Written(block);
}

// The number under which the first attribute was read belongs to another object now.
TEST(StandardBloc, ObjectsThatLeaveTheBlockAreLinkedNoMore) {
  const auto bytes = BlockOfTwoAttributes(45);
  File file = NewFile(45);
  StandardBloc& block = AddBlock(file, BlocType::kRM);
  ASSERT_EQ(Read(block, bytes), 0);
  const auto found = block.FindObjectsByClass(ES_part_attribute::kClassName);
  const std::vector attributes(found.begin(), found.end());
  ASSERT_EQ(attributes.size(), 2u);
  block.PrepareForSave();

  const auto part = MakeShared<Node>();
  // The block will hold the root at 0, the part at 1, the second attribute at 2 and a new one at
  // 3. The first attribute, which was number 2, is linked below without being named and so stays
  // outside.
  part->Name({attributes[1], MakeShared<ES_part_attribute>()});
  part->links.emplace_back(attributes[0]);
  block.GetRootObject().partObject.SetTarget(part);
  ASSERT_EQ(Finalize(block), 0);
  // Its old index now finds another object, so the index alone doesn't tell whether an object is
  // in the block; IndexOf does.
  EXPECT_NE(block.Object(attributes[0]->index), nullptr);
  EXPECT_EQ(block.IndexOf(*attributes[0]), -1);

  const auto records = block.WriteRecords(45);
  // Three links: to number 2, to number 3, and to the attribute that left, as -1.
  EXPECT_EQ(Hex(std::span(records.bytes).subspan(records.places[1], 16)),
            "03 00 00 00 02 00 00 00 03 00 00 00 FF FF FF FF");
  // The second attribute still has the first as its owner, and that link has to become -1 too.
  ByteCursor owner(records.bytes, records.places[2] + 4);
  EXPECT_EQ(owner.Get<int32_t>(), -1);
}

// ---- Reading and writing

TEST(StandardBloc, ComesOutAsItWasRead) {
  // Fixed before the first bytes are made, so that both writings carry the same date.
  Clock::Fix(1'000'000'000);
  for (int format : {45, 60}) {
    const auto bytes = BlockOfTwoAttributes(format);
    File file = NewFile(format);
    StandardBloc& block = AddBlock(file, BlocType::kIM);
    ASSERT_EQ(Read(block, bytes), 0);
    block.PrepareForSave();
    ASSERT_EQ(Finalize(block), 0);  // leaves this kind of block alone
    EXPECT_EQ(Written(block), bytes) << format;
  }
  Clock::Fix({});
}

int ReadStatus(int format, std::span<const std::byte> bytes) {
  File file = NewFile(format);
  // Damage shows either as a status or as an exception; both become a status here. Other
  // exceptions are let through and fail the test.
  try {
    return Read(AddBlock(file, BlocType::kRM), bytes);
  } catch (const FluxError&) {
    return dtkErrorCorruptedFile;
  }
}

// Newer formats have check values, so any byte counts.
TEST(StandardBloc, ReportsDamage) {
  for (int format : {45, 60}) {
    auto bytes = BlockOfTwoAttributes(format);
    for (size_t i = 0; i < bytes.size(); ++i) {
      EXPECT_NE(ReadStatus(format, std::span(bytes).first(i)), 0) << format << " cut at " << i;
      for (int change : {0x01, 0x80, 0xFF}) {
        // Flipping bits with a value other than 0 changes the byte in any case. The old value is
        // put back afterwards, so just one byte is damaged at a time.
        const std::byte sound = std::exchange(bytes[i], bytes[i] ^ std::byte(change));
        const int status = ReadStatus(format, bytes);
        EXPECT_TRUE(status != 0 || format == 45) << "changed at " << i;
        bytes[i] = sound;
      }
    }
  }
}

// The block is left with the beginning of them, and has to take that apart.
TEST(StandardBloc, ReportsObjectsThatAreNestedTooDeep) {
  File file = NewFile(45);
  StandardBloc& block = AddBlock(file, BlocType::kRM);
  const auto attribute = MakeShared<ES_part_attribute>();
  UGS::OM::OptPointerValue* inner = &attribute->GetOptPointerValue();
  for (int depth = 0; depth < 100; ++depth) {
    const auto next = MakeShared<UGS::OM::OptPointerValue>();
    // Puts the new value into the one that was innermost until now and goes on from the new one.
    // The plain pointer stays valid because the list that encloses the value holds it.
    std::exchange(inner, next.get())->stack.items.push_back(next);
  }
  block.GetRootObject().partObject.SetTarget(attribute);
  ASSERT_EQ(Finalize(block), 0);
  EXPECT_EQ(ReadStatus(45, Written(block)), dtkErrorCorruptedFile);
}

// Worked out with another program: Adler-32 of all that stands in front of them, of the beginning
// up to the numbers of objects, and of the rest from the tags on.
TEST(StandardBloc, CheckValues) {
  // The written block contains the time, so the check values are fixed only if the clock is.
  Clock::Fix(0);
  File file = NewFile(60);
  const auto bytes = Written(AddBlock(file, BlocType::kESS));
  Clock::Fix({});
  EXPECT_EQ(Hex(std::span(bytes).last(12)), "D8 04 43 E6 2B A8 3D B3 48 E5 05 FC");
}

// Texts may stand between two records. None are written, so they are put there: the check values
// are wrong then, but all is read before they are looked at.
TEST(StandardBloc, ReadsTextsBetweenRecords) {
  File file = NewFile(60);
  StandardBloc& block = AddBlock(file, BlocType::kESS);
  block.GetRootObject().partObject.SetTarget(MakeShared<ES_part_attribute>());
  ASSERT_EQ(Finalize(block), 0);

  WFlux texts(60);
  int32_t first = 1, second = 1;
  texts(first, second, PrefixedString<int32_t>{"one"}, PrefixedString<int32_t>{"two"});
  auto records = block.WriteRecords(60);
  // The root's record starts at 0, so the place of the second record is also the size of the
  // first.
  const size_t rootSize = records.places[1];
  records.bytes.insert(records.bytes.begin() + static_cast<ptrdiff_t>(rootSize),
                       texts.Written().begin(), texts.Written().end());
  // The record behind the texts has moved by their size, and its place must follow.
  records.places[1] += texts.Size();
  WFlux f(60);
  block.WriteAround(f, records);
  for (const auto run : block.GetBulk()) f.Append(run);

  constexpr size_t kLength = 12, kCheckValues = 12, kPlacesAndTags = 2 * 4 + 3 * 4;
  const size_t recordsBegin = f.Size() - kCheckValues - records.bytes.size();
  // Places count from behind the first 12 bytes. The texts begin where the root's record ends.
  const auto place = static_cast<int32_t>(recordsBegin - kLength + rootSize);
  // Written into the finished bytes, in the 4 bytes in front of the places and tags, after the
  // check values were computed.
  std::memcpy(f.Written().data() + recordsBegin - kPlacesAndTags - 4, &place, 4);

  File copy = NewFile(60);
  StandardBloc& read = AddBlock(copy, BlocType::kESS);
  EXPECT_THROW(Read(read, f.Written()), FluxError);
  EXPECT_TRUE(read.GetReadFaults().empty());
  // Texts are numbered from 0 and there are two, so number 2 must throw.
  EXPECT_EQ(read.ChainString(1), "two");
  EXPECT_THROW(read.ChainString(2), FluxError);
}

// ---- Links to other blocks

TEST(StandardBloc, LinksToOtherBlocksFollowTheirObjects) {
  for (int format : {45, 60}) {
    SCOPED_TRACE(format);
    File file = NewFile(format);
    StandardBloc& records = AddBlock(file, BlocType::kRM);
    StandardBloc& features = AddBlock(file, BlocType::kCM);
    const auto attribute = MakeShared<ES_part_attribute>();
    // This attribute is put into no block, so the second link has no target that could be found
    // again.
    const auto lost = MakeShared<ES_part_attribute>();
    records.GetRootObject().partObject.SetTarget(attribute);
    // The name "plate.prt" fits the file that holds both blocks, so the target is found among its
    // blocks.
    const auto assocFile = MakeShared<Tail1>(features, "plate.prt", "RM", "R");
    EXPECT_EQ(assocFile->GetTargetBlock(), &records);
    const auto part = MakeShared<Node>();
    part->Name(
        {MakeShared<UGS::Tail2>(assocFile, attribute), MakeShared<UGS::Tail2>(assocFile, lost)});
    features.GetRootObject().partObject.SetTarget(part);
    ASSERT_EQ(Finalize(records), 0);
    ASSERT_EQ(Finalize(features), 0);
    // Both links share the one associated file, and it is listed once.
    EXPECT_EQ(features.GetAssocFiles().size(), 1u);

    File copy = NewFile(format, "copy");
    StandardBloc& copiedRecords = AddBlock(copy, BlocType::kRM);
    StandardBloc& copiedFeatures = AddBlock(copy, BlocType::kCM);
    ASSERT_EQ(Read(copiedRecords, Written(records)), 0);
    ASSERT_EQ(Read(copiedFeatures, Written(features)), 0);
    if (format == 60) {  // which has these files in another stream
      copiedFeatures.AddAssocFile(MakeShared<Tail1>(copiedFeatures, "plate.prt", "RM", "R"));
    }
    // Comes after both blocks were read, as the targets are objects of the other block.
    copiedFeatures.ResolveExternLinks();
    // Number 0 is the root and 1 the part, so the two links have 2 and 3, in the order in which
    // they were named.
    const auto link = DynamicCast<UGS::Tail2>(copiedFeatures.Object(2));
    const auto lostLink = DynamicCast<UGS::Tail2>(copiedFeatures.Object(3));
    ASSERT_TRUE(link && lostLink);
    // The stored name was "plate.prt"; the link follows the file that holds the blocks now.
    EXPECT_EQ(link->assocFile->GetFileName(), "copy.prt");
    EXPECT_EQ(link->object, copiedRecords.GetObjects()[1]);
    // A link without its target still gets an object to point to, with the tag -1.
    EXPECT_EQ(lostLink->object->GetTag(), -1);
  }
}

// ---- The end

TEST(StandardBloc, LeavesNoObjectAlive) {
  const auto bytes = BlockOfTwoAttributes(60);
  std::vector<ShaPtr<StorableObject>> objects;
  for (int i = 0; i < 1000; ++i) {
    File file = NewFile(60);
    StandardBloc& block = AddBlock(file, BlocType::kRM);
    ASSERT_EQ(Read(block, bytes), 0);
    // Keeps one reference to each object beyond the life of its file. The attributes own each
    // other, so a count above 1 would show that such a circle was left closed.
    objects.insert(objects.end(), block.GetObjects().begin(), block.GetObjects().end());
    block.PrepareForSave();
  }
  for (const auto& object : objects) ASSERT_EQ(object->ReferenceCount(), 1u);  // ours
}

TEST(StandardBloc, KeepsAddedObjectsThatNothingNames) {
  File file = NewFile(45);
  StandardBloc& block = AddBlock(file, BlocType::kRM);
  const auto loose = MakeShared<Node>(), behind = MakeShared<Node>(kClasses[1]);
  loose->Name({behind});
  // The root names nothing here. The added object is kept all the same, and so is the one that it
  // names.
  block.AddObjects(std::vector<ShaPtr<StorableObject>>{loose});
  ASSERT_EQ(Finalize(block), 0);
  EXPECT_THAT(ObjectsOf(block), ElementsAre(&block.GetRootObject(), loose.get(), behind.get()));
}

}  // namespace
}  // namespace Dtk_Ugw
