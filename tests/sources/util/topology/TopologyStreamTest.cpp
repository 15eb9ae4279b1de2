// The parts of a body in a file.
#include <gtest/gtest.h>

#include <cstdio>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "tests/sources/util/topology/TestBodies.h"

namespace {

std::string Write(const Dtk_Body& body) {
  char* bytes = nullptr;
  size_t size = 0;
  std::FILE* const stream = open_memstream(&bytes, &size);
  Dtk_SerialFile file(stream, Dtk_SerialFile::kWrite);
  for (const auto& entity : body.GetEntities<Dtk_TopologicalEntity>())
    EXPECT_EQ(entity->Serialize(file), dtkNoError);
  // Closing the stream settles bytes and size, which can't be relied on before. The buffer
  // outlives the stream and is freed here, after the copy.
  std::fclose(stream);
  const std::string written(bytes, size);
  std::free(bytes);
  return written;
}

// The bytes come by value because fmemopen takes a pointer to non-const. The results of the single
// entities are dropped; the status that the file object holds after the last one is the answer.
int Read(std::string bytes, const Dtk_Body& body) {
  std::FILE* const stream = fmemopen(bytes.data(), bytes.size(), "r");
  Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
  for (const auto& entity : body.GetEntities<Dtk_TopologicalEntity>()) entity->Serialize(file);
  std::fclose(stream);
  return file.Status();
}

// Fresh entities of the same classes.
Dtk_BodyPtr MakeLike(const Dtk_Body& body) {
  // Read fills the entities by position, so the fresh body has to list the same classes in the
  // same order as the one that was written.
  const Dtk_BodyPtr fresh = Dtk_Body::Create();
  for (const auto& entity : body.GetEntities<Dtk_TopologicalEntity>()) {
    switch (entity->GetType()) {
      case DTK_TYPE_LUMP:
        Dtk_Lump::Create(fresh);
        break;
      case DTK_TYPE_VOLUME:
        Dtk_Volume::Create(fresh);
        break;
      case DTK_TYPE_SHELL:
        Dtk_Shell::Create(fresh);
        break;
      case DTK_TYPE_FACE:
        Dtk_Face::Create(fresh);
        break;
      case DTK_TYPE_LOOP:
        Dtk_Loop::Create(fresh);
        break;
      case DTK_TYPE_COEDGE:
        Dtk_Coedge::Create(fresh);
        break;
      case DTK_TYPE_EDGE:
        Dtk_Edge::Create(fresh);
        break;
      default:
        Dtk_Vertex::Create(fresh);
    }
  }
  return fresh;
}

Dtk_BodyPtr WithWires(const Dtk_BodyPtr& body) {
  const Dtk_ShellPtr shell = Dtk_Shell::Create(body);
  // The null curve doesn't count later: this wire comes back with one curve.
  shell->AddWire({Dtk_Line::Create({0, 0, 0}, {0, 0, 9}), nullptr});
  shell->AddWirePoints({Dtk_Point::Create(7, 8, 9)});
  shell->AddWireVertices({Dtk_Vertex::Create(body)});  // without a point
  body->AddWireShell(shell);
  return body;
}

TEST(TopologyStream, EverythingComesBack) {
  const Dtk_BodyPtr body = WithWires(MakeBlock({1, 2, 3}));
  const std::string bytes = Write(*body);
  const Dtk_BodyPtr read = MakeLike(*body);
  EXPECT_EQ(Read(bytes, *read), dtkNoError);
  EXPECT_EQ(Write(*read), bytes);

  // Shell 0 is that of the block, shell 1 the one from WithWires. Its wires keep the order in
  // which they were added: line, point, vertex.
  const Dtk_ShellPtr wires = read->GetEntities<Dtk_Shell>()[1];
  EXPECT_EQ((*wires->GetWireCurves(0)).Count(), 1);
  const Dtk_EntityPtr point = (*wires->GetWireCurves(1))[0];
  EXPECT_EQ(Dtk_PointPtr::DynamicCastFrom(point)->GetPoint(), (Dtk_pnt{7, 8, 9}));
  EXPECT_TRUE((*wires->GetWireCurves(2)).IsEmpty());
  EXPECT_TRUE(read->GetEntities<Dtk_Shell>()[0]->IsTopologicallyClosed());
}

TEST(TopologyStream, CutFileFails) {
  PlaneBodyBuilder square({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
  square.AddFace({0, 1, 2, 3});
  const Dtk_BodyPtr body = WithWires(square.Body());
  const std::string bytes = Write(*body);
  const Dtk_BodyPtr read = MakeLike(*body);
  // Each cut must be noticed, from one byte up to all but the last. Length zero stays out, as
  // fmemopen may refuse it. All rounds read into the same body, so what a failed round left there
  // must not matter to the next.
  for (size_t size = 1; size < bytes.size(); ++size)
    ASSERT_EQ(Read(bytes.substr(0, size), *read), dtkErrorCorruptedEntity) << "after " << size;
}

}  // namespace
