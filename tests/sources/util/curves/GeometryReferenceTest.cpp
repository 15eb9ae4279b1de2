/*
 * Sends curve handles through Dtk_SerializeCurveRef into a memory stream and back, then compares
 * what returns with what went in. Write turns a handle into bytes and Read turns bytes into a
 * handle; both return the stream status beside the result, so that failures can be checked too.
 * The tests cover the curves that CurvesOfEveryClass builds, a null handle, and a class that has
 * no reader.
 */
#include "sources/util/GeometryReference.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "sources/util/BaseTypes/files/Dtk_SerialFile.h"
#include "sources/util/curves/Dtk_Ellipse.h"
#include "sources/util/curves/Dtk_Hyperbola.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Parabola.h"
#include "sources/util/curves/Dtk_ParametricCurve.h"
#include "sources/util/curves/Dtk_Polyline.h"

namespace {

Dtk_Result<std::string> Write(Dtk_CurvePtr curve) {
  char* bytes = nullptr;
  size_t size = 0;
  // The buffer and its size are settled once the stream is closed, so fclose comes before the
  // copy. The buffer belongs to the caller, hence the free.
  std::FILE* const stream = open_memstream(&bytes, &size);
  Dtk_SerialFile file(stream, Dtk_SerialFile::kWrite);
  Dtk_SerializeCurveRef(file, curve);
  std::fclose(stream);
  const std::string written(bytes, size);
  std::free(bytes);
  return {file.Status(), written};
}

// Takes the bytes by value because fmemopen wants a writable pointer. The curve passed in is what
// the handle holds before the read, which shows whether the read replaced it.
Dtk_Result<Dtk_CurvePtr> Read(std::string bytes, Dtk_CurvePtr curve = nullptr) {
  std::FILE* const stream = fmemopen(bytes.data(), bytes.size(), "r");
  Dtk_SerialFile file(stream, Dtk_SerialFile::kRead);
  Dtk_SerializeCurveRef(file, curve);
  std::fclose(stream);
  return {file.Status(), curve};
}

Dtk_tab<Dtk_CurvePtr> CurvesOfEveryClass() {
  const Dtk_ConicPlacement placement{{1, 2, 3}, {0, 3, 4}, {-1, 0, 0}};
  const Dtk_tab<Dtk_pnt> points{{1, 2, 3}, {4, 5, 6}, {7, 8, 0}};
  const Dtk_tab<Dtk_CurvePtr> curves{
      Dtk_Line::Create(points[0], points[1]),
      Dtk_Polyline::Create(points),
      Dtk_Ellipse::Create(placement, 5, 2),
      Dtk_Hyperbola::Create(placement, 5, 2),
      Dtk_Parabola::Create(placement, 5),
      Dtk_NurbsCurve::Create(2, {0, 0, 0, 1, 1, 1}, points, {1, 2, 3}),
      Dtk_ParametricCurve::Create({.coefficients = 3, .segments = 2})};
  for (const Dtk_CurvePtr& curve : curves) {
    curve->SetName("edge");
    curve->TrimByParameters(0.75, 0.25);
  }
  return curves;
}

// A class that no reader can make.
class OffsetCurve : public Dtk_Curve {
  Dtk_EntityPtr Clone() const override { return nullptr; }
  Dtk_TypeId GetType() const override { return DTK_TYPE_OFFSET_CURVE; }
  Dtk_Result<Dtk_Range> GetDomain() const override { return {}; }
  Dtk_Result<Dtk_pnt> EvaluatePoint(double) const override { return {}; }
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt&) const override { return {}; }
  Dtk_pnt GetStartPoint() const override { return {}; }
  Dtk_pnt GetEndPoint() const override { return {}; }
  Dtk_NurbsCurvePtr ToNurbs() const override { return nullptr; }
  void Reverse() override {}
};

}  // namespace

TEST(GeometryReferenceTest, EveryClassComesBackOrFailsWhenCut) {
  for (const Dtk_CurvePtr& curve : CurvesOfEveryClass()) {
    SCOPED_TRACE(curve->GetType());
    const std::string bytes = *Write(curve);
    const Dtk_Result<Dtk_CurvePtr> read = Read(bytes);
    ASSERT_EQ(read.status, dtkNoError);
    EXPECT_EQ(read.value->GetType(), curve->GetType());
    EXPECT_EQ(read.value->GetName(), "edge");
    EXPECT_EQ(read.value->GetParamMin(), curve->GetParamMin());
    EXPECT_EQ(read.value->EvaluatePoint(0.4).value, curve->EvaluatePoint(0.4).value);
    // Writing the copy again must give the same bytes, which also covers stored values that the
    // checks above do not ask for.
    EXPECT_EQ(*Write(*read), bytes);
    // Each shorter piece must be refused, so a reader may not treat any trailing part as optional.
    for (size_t size = 1; size < bytes.size(); ++size)
      ASSERT_EQ(Read(bytes.substr(0, size)).status, dtkErrorCorruptedEntity) << size;
  }
}

TEST(GeometryReferenceTest, NoCurveIsOneByteAndLeavesTheHandle) {
  const Dtk_CurvePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});
  EXPECT_EQ(*Write(nullptr), std::string(1, '\0'));
  // Reading the zero byte keeps the line that is already in the handle instead of clearing it.
  EXPECT_EQ(*Read(*Write(nullptr), line), line);
}

TEST(GeometryReferenceTest, ClassWithoutReaderFailsBothWays) {
  const Dtk_Result<std::string> written = Write(new OffsetCurve());
  EXPECT_EQ(written.status, dtkErrorOutputFile);
  // The zero bytes follow whatever the failed write left, so that the reader does not fail merely
  // for want of input.
  const Dtk_Result<Dtk_CurvePtr> read = Read(*written + std::string(200, '\0'));
  EXPECT_EQ(read.status, dtkErrorCorruptedEntity);
  EXPECT_FALSE(*read);
}
