/*
 * Checks type queries, reference counts and cloning through Dtk_SmartPtr on three small classes.
 * Their IsOfType overrides answer for their own id and pass other ids to the base, which is what
 * lets a cast succeed for a class and its bases. CastsOf gathers six casts of one object into a
 * value that a single comparison can check. The remaining tests follow the count through copies,
 * assignments, two threads and CloneInto.
 */
#include "sources/util/BaseTypes/Dtk_Object.h"

#include <gtest/gtest.h>

#include <thread>

#include "sources/util/BaseTypes/Dtk_SmartPtr.h"
#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"

namespace {

struct Shape : Dtk_Object {
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_CURVE;
  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Dtk_Object::IsOfType(id); }
  virtual Dtk_SmartPtr<Shape> Clone() const { return new Shape(*this); }
};

struct Round : Shape {
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_ELLIPSE;
  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Shape::IsOfType(id); }
  Dtk_SmartPtr<Shape> Clone() const override { return new Round(*this); }
};

// It has no Clone of its own; the clone test uses it only as the object that gets replaced.
struct Straight : Shape {
  static constexpr Dtk_TypeId kTypeId = DTK_TYPE_LINE;
  bool IsOfType(Dtk_TypeId id) const override { return id == kTypeId || Shape::IsOfType(id); }
};

struct Casts {
  bool toObject, toShape, toRound, toStraight, toTransform, toLog;
  bool operator==(const Casts&) const = default;
};

// A cast counts as successful only if it returns a handle to the same object, so the handle passed
// in must not be empty.
Casts CastsOf(const Dtk_SmartPtr<Dtk_Object>& object) {
  return {Dtk_SmartPtr<Dtk_Object>::DynamicCastFrom(object) == object,
          Dtk_SmartPtr<Shape>::DynamicCastFrom(object) == object,
          Dtk_SmartPtr<Round>::DynamicCastFrom(object) == object,
          Dtk_SmartPtr<Straight>::DynamicCastFrom(object) == object,
          Dtk_SmartPtr<Dtk_transfo>::DynamicCastFrom(object) == object,
          Dtk_SmartPtr<Dtk_Log>::DynamicCastFrom(object) == object};
}

TEST(Dtk_Object, CastsSucceedExactlyForTheClassAndItsBases) {
  EXPECT_EQ(CastsOf(new Shape), (Casts{true, true, false, false, false, false}));
  EXPECT_EQ(CastsOf(new Round), (Casts{true, true, true, false, false, false}));
  EXPECT_EQ(CastsOf(new Straight), (Casts{true, true, false, true, false, false}));
  // A transform has no id of its own.
  EXPECT_EQ(CastsOf(new Dtk_transfo), (Casts{true, false, false, false, true, false}));
  EXPECT_EQ(CastsOf(Dtk_Log::Create()), (Casts{true, false, false, false, false, true}));
}

TEST(Dtk_Object, KeepsItsCountToItself) {
  Dtk_SmartPtr<Shape> first(new Round);
  const Dtk_SmartPtr<Shape> second = first, other(new Shape);
  // A reference is no handle, so the assignment below is one of a handle to itself and must leave
  // the count at 2.
  const Dtk_SmartPtr<Shape>& same = first;
  first = same;
  // The count belongs to the object's handles, not to its value: a copy starts at 0, and an
  // assigned object keeps its own 1.
  EXPECT_EQ(Shape(*first).ReferenceCount(), 0);
  *other = *first;
  EXPECT_EQ(other->ReferenceCount(), 1);

  testing::internal::CaptureStdout();
  first->DumpXml(stdout);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "<Object>\n<count>2</count>\n</Object>\n");
}

TEST(Dtk_SmartPtr, CountsHandlesOfTwoThreads) {
  const Dtk_SmartPtr<Shape> shape(new Round);
  const auto copyAndDrop = [&shape] {
    // Each copy dies at the end of its pass, so both threads raise and lower one count a million
    // times. Updates that were not atomic could get lost and leave something other than 1.
    for (int i = 0; i < 1'000'000; ++i) Dtk_SmartPtr<Shape> copy(shape);
  };
  std::thread other(copyAndDrop);
  copyAndDrop();
  other.join();
  EXPECT_EQ(shape->ReferenceCount(), 1);
}

TEST(Dtk_SmartPtr, ClonesIntoAHandleOfItsClass) {
  Dtk_SmartPtr<Shape> target(new Straight);
  const Dtk_SmartPtr<Shape> kept = target;
  // An empty source leaves the target as it is.
  Dtk_SmartPtr<Shape>().CloneInto(target);
  EXPECT_EQ(target, kept);

  const Dtk_SmartPtr<Shape> source(new Round);
  source.CloneInto(target);
  EXPECT_NE(target, source);
  EXPECT_TRUE(target->IsOfType(DTK_TYPE_ELLIPSE));
  // The clone belongs to target alone, and kept is now the only handle of the old object.
  EXPECT_EQ(target->ReferenceCount(), 1);
  EXPECT_EQ(kept->ReferenceCount(), 1);
}

}  // namespace
