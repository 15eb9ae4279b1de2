// What the base of all curves does itself, shown on the smallest class that it can have.
#include "sources/util/curves/Dtk_Curve.h"

#include <gtest/gtest.h>

#include <cmath>

#include "sources/util/BaseTypes/geometry/Dtk_transfo.h"
#include "sources/util/curves/Dtk_Line.h"
#include "sources/util/curves/Dtk_NurbsCurve.h"
#include "sources/util/curves/Dtk_Point.h"
#include "sources/util/curves/Dtk_Polyline.h"
#include "sources/util/entities/Dtk_Info.h"
#include "tests/sources/util/EntityFile.h"

namespace {

// An arc of the unit circle from 0 to 3, just not closed.
class Arc : public Dtk_Curve {
 public:
  size_t mutable evaluations = 0;

  Dtk_EntityPtr Clone() const override { return new Arc(*this); }
  Dtk_TypeId GetType() const override { return kTypeId; }
  Dtk_Result<Dtk_Range> GetDomain() const override { return {dtkNoError, {0, 3}}; }
  Dtk_Result<Dtk_pnt> EvaluatePoint(double t) const override {
    ++evaluations;
    if (t < 0 || t > 3) return {dtkErrorOutOfRange};
    return {dtkNoError, {std::cos(t), std::sin(t), 0}};
  }
  Dtk_Result<double> GetParameterOfPoint(const Dtk_pnt& p) const override {
    return {dtkNoError, std::atan2(p.y, p.x)};
  }
  Dtk_pnt GetStartPoint() const override { return StartPoint(); }
  Dtk_pnt GetEndPoint() const override { return EndPoint(); }
  Dtk_NurbsCurvePtr ToNurbs() const override { return nullptr; }
  void Reverse() override {}
};

}  // namespace

TEST(Dtk_CurveTest, TrimsWithinItsRange) {
  const struct {
    double start, end;
    int status;
    Dtk_Range range;
    bool isTrimmed;
  } cases[] = {{1, 2, dtkNoError, {1, 2}, true},
               {2, 1, dtkNoError, {2, 1}, true},
               {1, 1, dtkErrorCannotCompute, {0, 3}, false},
               {1, NAN, dtkErrorCannotCompute, {0, 3}, false},
               {0, 3, dtkNoError, {0, 3}, false},
               {-5, 5, dtkNoError, {0, 3}, false},
               {5, -5, dtkNoError, {3, 0}, true},
               {1, 5, dtkNoError, {1, 3}, true},
               {4, 5, dtkErrorCannotCompute, {0, 3}, false},
               {1e-11, 2, dtkNoError, {0, 2}, true}};
  for (const auto& [start, end, status, range, isTrimmed] : cases) {
    SCOPED_TRACE(testing::Message() << start << " to " << end);
    Arc arc;
    EXPECT_EQ(arc.TrimByParameters(start, end), status);
    EXPECT_EQ((Dtk_Range{arc.GetParamMin(), arc.GetParamMax()}), range);
    EXPECT_EQ(arc.IsTrimmed(), isTrimmed);
    EXPECT_EQ(arc.StartPoint(), (Dtk_pnt{std::cos(range.start), std::sin(range.start), 0}));
    EXPECT_EQ(arc.EndPoint(), (Dtk_pnt{std::cos(range.end), std::sin(range.end), 0}));
  }
}

TEST(Dtk_CurveTest, ItsOwnEndsAreNoTrim) {
  Arc arc;
  arc.SetTrimmingPoints(arc.StartPoint(), arc.EndPoint());
  EXPECT_FALSE(arc.IsTrimmed());
  arc.TrimByParameters(2, 1);
  arc.Discretize(3, 0.01);
  const size_t before = arc.evaluations;
  arc.SetTrimmingPoints(arc.StartPoint(), arc.EndPoint());
  arc.Discretize(3, 0.01);
  EXPECT_EQ(arc.evaluations, before) << "the polyline was kept";
  EXPECT_EQ(arc.GetParamMin(), 2);
}

TEST(Dtk_CurveTest, LengthDoesNotDependOnWhoAskedFirst) {
  Arc fresh, asked;
  EXPECT_LT(asked.Discretize(3, 1)->GetNumPoints(), 10);
  EXPECT_NEAR(fresh.GetLength(), 3, 0.01);
  EXPECT_EQ(asked.GetLength(), fresh.GetLength());
  EXPECT_FALSE(asked.IsStraight());
}

TEST(Dtk_CurveTest, RefiningStopsButSamplesDoNot) {
  const Arc arc;
  EXPECT_EQ(arc.Discretize(3, 0)->GetNumPoints(), 5000);
  EXPECT_EQ(arc.Discretize(7000, 0)->GetNumPoints(), 7000);
}

TEST(Dtk_CurveTest, TangentUpToTheLastParameter) {
  const Arc arc;
  for (const double t : {0.0, 1.0, 3.0}) {
    const auto found = arc.EvaluatePointAndTangent(t);
    EXPECT_EQ(found.status, dtkNoError);
    EXPECT_NEAR(found->tangent.x, -std::sin(t), 1e-6) << t;
    EXPECT_NEAR(found->tangent.y, std::cos(t), 1e-6) << t;
  }
}

TEST(Dtk_CurveTest, FormsCarryAttributesAndDimension) {
  const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 5}, {1, 0, 5});
  line->ToNurbs();
  line->SetName("edge");
  line->SetDimension(2);
  for (const Dtk_CurvePtr& form :
       {Dtk_CurvePtr(line->ToNurbs()), Dtk_CurvePtr(line->Discretize(2, 0.1)),
        Dtk_CurvePtr(line->Discretize(5, 0.1))}) {
    EXPECT_EQ(form->GetName(), "edge");
    EXPECT_EQ(form->GetDimension(), 2);
    EXPECT_FALSE(form->GetInfo() == line->GetInfo());
  }
  EXPECT_EQ(line->GetBoundingBox(false)->max, (Dtk_pnt{1, 0, 0})) << "flat in a parameter plane";
}

TEST(Dtk_CurveTest, BoxInAFrame) {
  const Dtk_LinePtr line = Dtk_Line::Create({1, 2, 3}, {1, 5, 4});
  const Dtk_transfo frame({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {1, 2, 3});
  const Dtk_Result<Dtk_Box> box = line->GetBoxInFrame(frame);
  EXPECT_EQ(box->min, (Dtk_pnt{0, 0, 0}));
  EXPECT_EQ(box->max, (Dtk_pnt{3, 1, 0}));
  EXPECT_EQ(Arc().GetBoxInFrame(frame).status, dtkTypeNotSupported);
}

TEST(Dtk_CurveTest, MarksThatItWasMoved) {
  const Dtk_transfo move({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 7});
  const Dtk_LinePtr line = Dtk_Line::Create({0, 0, 0}, {1, 0, 0});
  line->Transform(move);
  EXPECT_FALSE(line->GetInfo());
  line->ResetTransformedFlag();
  line->Transform(move);
  EXPECT_EQ(line->GetInfo()->GetAttributePtr("_dtk_transformed")->GetChar(), 1);
  line->Transform(move);
  EXPECT_EQ(line->StartPoint(), (Dtk_pnt{0, 0, 21})) << "whoever moves shared curves asks the mark";
}

TEST(Dtk_CurveTest, ComesBackFromAFile) {
  EntityFile file;
  const Dtk_LinePtr line = Dtk_Line::Create({1, 2, 3}, {4, 5, 6});
  const long trimmedSize = file.Write(*line);
  const Dtk_LinePtr readLine = Dtk_Line::CreateFromPointDirection({});
  EXPECT_EQ(file.Read(*readLine), dtkNoError);
  EXPECT_EQ(readLine->GetDomain().value, (Dtk_Range{0, 1}));
  EXPECT_EQ(readLine->ToNurbs()->GetEndPoint(), (Dtk_pnt{4, 5, 6}));

  line->TrimByParameters(-kUnbounded, kUnbounded);
  EXPECT_EQ(file.Write(*line), trimmedSize - 64);

  const Dtk_PolylinePtr polyline =
      Dtk_Polyline::Create(Dtk_tab<Dtk_pnt>{{1, 2, 3}, {4, 5, 6}, {7, 8, 0}});
  file.Write(*polyline);
  const Dtk_PolylinePtr readPolyline = Dtk_Polyline::Create({}, {});
  EXPECT_EQ(file.Read(*readPolyline), dtkNoError);
  EXPECT_EQ(readPolyline->GetPoints(), polyline->GetPoints());

  file.Write(*Dtk_Point::Create(1, 2, 3));
  const Dtk_PointPtr readPoint = Dtk_Point::Create({});
  EXPECT_EQ(file.Read(*readPoint), dtkNoError);
  EXPECT_EQ(readPoint->GetPoint(), (Dtk_pnt{1, 2, 3}));
}
