#include <gtest/gtest.h>

#include <functional>

#include "cdtk/topology/CDtkTopo_Attribut.h"
#include "cdtk/topology/CDtkTopo_Model.h"

namespace {

struct Letter : CDtkTopo_Link {
  explicit Letter(char c) : letter(c) {}
  ~Letter() override {
    if (atEnd) atEnd(this);
  }
  char letter;
  std::function<void(Letter*)> atEnd;
};
using Word = CDtkTopo_List<Letter>;

void Fill(Word& word, std::string_view letters) {
  for (const char c : letters) word.Append(std::make_unique<Letter>(c));
}

std::string Read(const Word& word) {
  std::string forwards, backwards;
  for (const Letter* l = word.First(); l; l = Word::Next(l)) forwards += l->letter;
  for (const Letter* l = word.Last(); l; l = Word::Previous(l)) backwards = l->letter + backwards;
  EXPECT_EQ(forwards, backwards);
  EXPECT_EQ(forwards.size(), word.Count());
  return forwards;
}

TEST(TopologyList, InsertsAndRemovesAtBothEndsAndInside) {
  Word word;
  EXPECT_EQ(word.Append(nullptr), nullptr);
  Letter* c = word.InsertAfter(nullptr, std::make_unique<Letter>('c'));
  word.InsertAfter(nullptr, std::make_unique<Letter>('a'));
  word.InsertBefore(c, std::make_unique<Letter>('b'));
  word.InsertBefore(nullptr, std::make_unique<Letter>('d'));
  EXPECT_EQ(Read(word), "abcd");
  EXPECT_EQ(word.IndexOf(c), 2u);
  EXPECT_EQ(word.At(4), nullptr);

  const auto removed = word.Remove(c);
  EXPECT_FALSE(word.IndexOf(c));
  EXPECT_FALSE(word.Remove(c));
  word.Delete(word.First());
  word.Delete(word.Last());
  EXPECT_EQ(Read(word), "b");
}

TEST(TopologyList, MovesARun) {
  const struct {
    size_t after, first, last;
    const char* result;
  } cases[] = {{0, 2, 3, "acdbe"}, {4, 0, 1, "cdeab"}, {0, 3, 4, "adebc"}, {1, 2, 3, "abcde"}};
  for (const auto& [after, first, last, result] : cases) {
    Word word;
    Fill(word, "abcde");
    word.MoveAfter(word.At(after), word.At(first), word.At(last));
    EXPECT_EQ(Read(word), result);
  }
}

TEST(TopologyList, AnElementThatGoesSeesItsNeighboursAndMayTakeThemAlong) {
  Word word;
  Fill(word, "abcd");
  word.At(2)->atEnd = [&](Letter* self) { word.Delete(Word::Previous(self)); };
  word.Delete(word.At(2));
  EXPECT_EQ(Read(word), "ad");
}

TEST(TopologyModel, DestroysShellsFirstAndCoedgesLast) {
  struct AnyList : CDtkTopo_LinkList {
    static void Prepend(CDtkTopo_LinkList& list, Letter* l) { (list.*&AnyList::Link)(nullptr, l); }
  };
  std::string order;
  {
    CDtkTopo_Model model;
    const std::pair<CDtkTopo_LinkList&, char> shapes[] = {
        {model.edges, 'e'},  {model.coedges, 'c'}, {model.shells, 's'}, {model.wires, 'w'},
        {model.solids, 'o'}, {model.faces, 'f'},   {model.faces, 'g'},  {model.vertices, 'v'}};
    for (const auto& [list, letter] : shapes) {
      auto* shape = new Letter(letter);
      shape->atEnd = [&](Letter* self) { order += self->letter; };
      AnyList::Prepend(list, shape);
    }
  }
  EXPECT_EQ(order, "sfgevowc");
}

TEST(TopologyAttribute, CopiesAndAssignmentsLeaveTheChainAlone) {
  CDtkTopo_AttributInt first("first", 1);
  first.next = std::make_unique<CDtkTopo_AttributNoShow>();
  EXPECT_FALSE(first.Clone()->next);
  first = CDtkTopo_AttributRecord(7);
  EXPECT_EQ(first.Name().ToUtf8(), "RECORD");
  EXPECT_EQ(first.value, 7);
  ASSERT_TRUE(first.next);
  EXPECT_EQ(first.next->Name().ToUtf8(), "NOSHOW");
}

}  // namespace
