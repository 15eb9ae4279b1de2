// Links and embedded objects, and how a graph of them is taken apart.
#include <gtest/gtest.h>

#include "tests/ugw/serial/TestBlock.h"
#include "ugw/serial/SubBloc.h"

namespace Dtk_Ugw {
namespace {

// The number of living nodes, by which the last test sees that a whole graph was freed.
int alive = 0;

struct Node : Serializable {
  Node(int8_t number = 0) : number(number) { ++alive; }
  ~Node() override { --alive; }

  int8_t number;
  StrongLink<Node> next;   // in format 45 only
  StrongLink<Node> other;  // in the others
  SubBloc<Serializable> part;

  std::string_view GetClassName() const override { return "Node"; }
  // One pass sees only one of the two links, so a graph can be held together by links that a
  // single format doesn't show. An empty node is 7 bytes: the number, FF*4 for the link and FF*2
  // for the part.
  void Serialize(Flux& f) override { f(number, f.format() == 45 ? next : other, part); }
};

struct Leaf : Serializable {
  std::string_view GetClassName() const override { return "Leaf"; }
  void Serialize(Flux&) override {}
};

struct Links : testing::Test {
  Links() {
    // Any class but Node counts as unknown here, as null tells the reader.
    block.newSubObject = [](std::string_view name) -> ShaPtr<Serializable> {
      if (name == "Node") return MakeShared<Node>();
      return nullptr;
    };
  }

  TestBlock block;
};

TEST_F(Links, AreWrittenAsTheNumberOfTheVeryObject) {
  const auto a = MakeShared<Node>(), b = MakeShared<Node>();
  block.objects = {a, b};
  block.tagged = {{77, b}};

  EXPECT_EQ(WrittenHex(StrongLink<Node>(b), 45, block), "01 00 00 00");
  EXPECT_EQ(WrittenHex(PersistantIDLink<Node>(b), 45, block), "4D 00 00 00");
  EXPECT_EQ(WrittenHex(StrongLink<Node>(), 45, block), "FF FF FF FF");
  // This node is like the others but not in the block, so it has no number.
  EXPECT_EQ(WrittenHex(StrongLink<Node>(MakeShared<Node>()), 45, block), "FF FF FF FF");
}

TEST_F(Links, ReadBack) {
  const auto node = MakeShared<Node>();
  block.objects = {MakeShared<Leaf>(), node};
  block.tagged = {{-2, node}};
  const auto read = [&](auto link, int32_t stored) {
    RFlux f(std::as_bytes(std::span(&stored, 1)), 45, &block);
    f(link);
    return link;
  };

  EXPECT_EQ(read(StrongLink<Node>(), 1).GetTarget(), node);
  EXPECT_EQ(read(PersistantIDLink<Node>(), -2).GetTarget(), node);
  // The link is set beforehand to show that reading clears it. -5 is below the range, and 2 is
  // just past the two objects. For a PersistantIDLink a negative number can be valid, like -2
  // above.
  EXPECT_FALSE(read(StrongLink<Node>(node), -5));
  EXPECT_FALSE(read(StrongLink<Node>(node), 2));

  auto toLeaf = read(StrongLink<Node>(), 0);
  EXPECT_EQ(toLeaf.GetTarget(), nullptr);  // no Node
  // The link can't be used as a Node, but it keeps its number, so writing it again loses nothing.
  EXPECT_EQ(WrittenHex(toLeaf, 45, block), "00 00 00 00");
}

TEST_F(Links, SubObjectsBehindTheirClass) {
  // Takes class number 0, so Node becomes 1 and the bytes below start with 01 00. Class 0 then
  // serves as the one that can't be made.
  block.classes.FindOrAdd("Other");
  SubBloc<Node> part(MakeShared<Node>(int8_t{9}));
  const auto bytes = Written(part, 45, block);
  EXPECT_EQ(Hex(bytes), "01 00 09 FF FF FF FF FF FF");

  SubBloc<Node> copy;
  RFlux(bytes, 45, &block)(copy);
  EXPECT_EQ(copy.GetObject()->number, 9);

  const std::byte unknownClass[] = {std::byte{0}, std::byte{0}};
  try {
    RFlux(unknownClass, 45, &block)(copy);
    FAIL();
  } catch (const FluxError& error) {
    EXPECT_EQ(error.reason, FluxError::kUnknownClass);
    EXPECT_STREQ(error.what(), "Other");
  }
}

TEST_F(Links, AStackHasItsClassesInReverse) {
  block.newSubObject = [](std::string_view name) -> ShaPtr<Serializable> {
    if (name == "Leaf") return MakeShared<Leaf>();
    return MakeShared<Node>();
  };
  StackSub stack;
  stack.items = {MakeShared<Node>(int8_t{1}), MakeShared<Leaf>()};
  stack.intercaledValue = 1;

  struct Case {
    std::string_view attribute, expected;
  };
  // The classes come first, last item first: Leaf is 0, Node is 1, and FF FF ends them. Then come
  // the items' own bytes, of which Leaf has none. Under m_nextInstance the value 1 is put in as a
  // double behind the first class number, and under m_reuseManagers the items aren't written at
  // all.
  for (const auto& [attribute, expected] : {
           Case{"", "00 00 01 00 FF FF 01 FF FF FF FF FF FF"},
           Case{"m_nextInstance", "00 00 00 00 00 00 00 00 F0 3F 01 00 FF FF 01 FF FF FF FF FF FF"},
           Case{"m_reuseManagers", "FF FF FF FF"},
       }) {
    WFlux written(45, &block);
    stack.Serialize(written, attribute);
    const auto bytes = written.TakeBytes();
    EXPECT_EQ(Hex(bytes), expected);

    StackSub copy;
    RFlux read(bytes, 45, &block);
    copy.Serialize(read, attribute);
    WFlux again(45, &block);
    copy.Serialize(again, attribute);
    EXPECT_EQ(Hex(again.TakeBytes()), expected);
  }
}

// Class 0 inside class 0 inside …
TEST_F(Links, EndlessNestingThrows) {
  block.classes.FindOrAdd("Node");
  std::vector<std::byte> bytes;
  for (int i = 0; i < 100'000; ++i) {
    const auto one = Written(Node(), 45, block);
    bytes.insert(bytes.end(), 2, std::byte{0});
    // Leaves out the last two bytes, the empty part, so that the next 00 00 is read as a node
    // inside this one. That nests 100,000 deep, and the reader has to throw before its own stack
    // runs out.
    bytes.insert(bytes.end(), one.begin(), one.end() - 2);
  }
  SubBloc<Node> part;
  EXPECT_THROW(RFlux(bytes, 45, &block)(part), FluxError);
}

TEST_F(Links, ReleaseFreesRingsAndLongChains) {
  alive = 0;
  {
    const auto first = MakeShared<Node>(), part = MakeShared<Node>();
    auto last = first;
    // The nodes are tied both ways, by next and by other, so no count falls to zero by itself.
    // Freeing such a chain one node inside another would also need a very deep stack.
    for (int i = 0; i < 200'000; ++i) {
      const auto node = MakeShared<Node>();
      last->next.SetTarget(node);
      node->other.SetTarget(last);
      last = node;
    }
    last->next.SetTarget(first);
    first->part.SetObject(part);
    part->next.SetTarget(first);
    // Starts from the last node and has to put up with the null before it. The block ends here so
    // that the local pointers are gone before the count.
    ReleaseGraph({nullptr, last});
  }
  EXPECT_EQ(alive, 0);
}

}  // namespace
}  // namespace Dtk_Ugw
