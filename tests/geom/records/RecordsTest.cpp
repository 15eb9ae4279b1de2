// Making, sharing, copying and releasing records.
#include "geom/records/ArrowHead.h"
#include "geom/records/CalloutToSymbol.h"
#include "geom/records/RecordValues.h"
#include "tests/geom/records/HandmadeRecords.h"

namespace records::handmade {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Records, EveryKindIsCopiedOnItsOwn) {
  std::vector<std::shared_ptr<record>> kinds;
#define RECORD_AS(number, name, short_name) kinds.push_back(new_##short_name());
#include "geom/records/RecordKinds.def"
  auto tree = new_definitional_representation();
  for (const auto& kind : kinds) {
    if (auto* headed = as<entity>(kind.get())) headed->header.style.emplace().text = "source";
    tree->items.emplace_back(holding<representation_item>(kind));
  }

  definitional_representation copy;
  copy_definitional_representation(copy, *tree);
  ASSERT_EQ(copy.items.size(), kinds.size());
  for (size_t i = 0; i < kinds.size(); ++i) {
    ASSERT_EQ(copy.items[i]->member()->type(), kinds[i]->type());
    if (auto* headed = copy.items[i]->as<entity>()) {
      EXPECT_EQ(std::exchange(headed->header.style->text, "copy"), "source");
      EXPECT_EQ(as<entity>(kinds[i].get())->header.style->text, "source");
    }
  }
  EXPECT_EQ(fre_definitional_representation(tree), nullptr);
  for (const auto& kind : kinds) EXPECT_EQ(reference_count(kind), 0);
}

TEST(Records, ALongChainOfDimensionsIsCopiedWhole) {
  auto chain = Element(new_circle_xy(0, 0, 7));
  for (int i = 0; i < 1000; ++i)
    chain = Element(
        Made<associative_linear_dimension>([&](auto& r) { r.associated_geometry[1] = chain; }));
  geometric_set_select copy;
  ASSERT_EQ(copy_entity(264, copy, *chain), 0);
  chain.reset();
  int links = 0;
  const geometric_set_select* link = &copy;
  for (; const auto* next = link->as<associative_linear_dimension>(); ++links)
    link = next->associated_geometry[1].get();
  EXPECT_EQ(links, 1000);
  EXPECT_EQ(link->as<circle>()->radius, 7);
}

TEST(Records, LiveAsLongAsTheyHaveAHolder) {
  auto first = new_circle_xy(0, 0, 1);
  auto second = share_circle(first);
  const std::weak_ptr<axis2_placement> position = first->position.share();
  EXPECT_EQ(reference_count(first), 1);
  EXPECT_EQ(fre_circle(first), second.get());
  EXPECT_FALSE(position.expired());
  EXPECT_EQ(fre_circle(second), nullptr);
  EXPECT_TRUE(position.expired());
}

TEST(Records, DispatchersKnowTheirCodes) {
  Session session;
  const struct {
    std::shared_ptr<record> sample;
    bool isMade, isCopied, isReleased;
  } rows[] = {
      {new_placement(), true, true, true},
      {new_axis2_placement(), true, true, true},
      {new_cartesian_transformation_operator(), false, false, false},
      {new_cartesian_point(), true, true, true},
      {new_point_on_curve(), true, false, true},
      {new_super_curve(), false, false, true},
      {new_b_spline_curve(), true, true, true},
      {new_offset_curve_3d(), true, false, true},
      {new_blend_surface(), false, false, false},
      {new_b_spline_surface(), true, true, true},
      {new_geometric_curve_set(), false, false, false},
      {new_vertex(), false, false, true},
      {new_connected_edge_set(), false, false, false},
      {new_shell(), true, false, true},
      {new_leader_terminator(), true, true, true},
      {new_view(), true, false, true},
      {new_fdt(), true, false, true},
  };
  for (auto [sample, isMade, isCopied, isReleased] : rows) {
    const int kind = sample->kind();
    SCOPED_TRACE(kind);
    const auto made = new_entity(kind);
    EXPECT_EQ(made && made->type() == sample->type(), isMade);
    EXPECT_EQ(copy_entity(kind, *sample->clone(), *sample), isCopied ? 0 : -1000);
    EXPECT_EQ(fre_entity(kind, sample), 0);
    EXPECT_EQ(!sample, isReleased);
    EXPECT_EQ(session.Errors().empty(), isReleased);
  }
  EXPECT_FALSE(new_entity(0));
  EXPECT_EQ(copy_entity(111, *new_circle(), *new_ellipse()), -1000);
  std::shared_ptr<record> other = new_circle();
  fre_entity(100, other);
  EXPECT_TRUE(other);
  EXPECT_THAT(session.Errors(), ElementsAre("Libération: ERREUR liberation non prevue 100 \n"));
}

TEST(Records, SelectsReportWhatTheyDidNotExpect) {
  Session session;
  const std::pair<std::function<void()>, std::string> rows[] = {
      {[] { Curve(nullptr); }, ""},
      {[] { Curve(new_circle()); }, ""},
      {[] { holding<font_select>(new_circle()); }, ""},
      {[] { Curve(new_plane()); },
       "curve entity: ERREUR liberation non prevue dans [curve entity]"},
      {[] { holding<point>(new_line()); },
       "fre_point: ERREUR liberation non prevue dans [ point ]"},
      {[] { new_loop(); }, "loop: ERREUR liberation non prevue dans [loop]"},
      {[] { holding<drawing_replica>(new_drawing()); },
       "drawing replica: ERREUR liberation non prevue dans [drawing replica]"},
      {[] {
         auto curve = Curve(new_plane());
         libere_curve_entity(curve);
       },
       "libere curve entity: ERREUR liberation non prevue dans [libere curve entity]"},
  };
  for (const auto& [release, message] : rows) {
    release();
    EXPECT_EQ(session.Errors(),
              message.empty() ? std::vector<std::string>() : std::vector{message});
  }
}

TEST(Records, CurveSelectsAreEmptiedInTwoWays) {
  const auto curve = Curve(new_circle());
  empty_curve_entity(*curve);
  EXPECT_EQ(curve->member(), nullptr);
  EXPECT_EQ(curve->member_kind(), 111);
  clear_curve_entity(curve.get());
  EXPECT_EQ(curve->member_kind(), 0);
}

TEST(Records, HeadersKeepWhatTheyShould) {
  entity_header source, destination;
  source.name = std::string(78, 'a') + "é";
  EXPECT_EQ(source.name.str(), std::string(78, 'a'));
  source.style.emplace().position = {1, 2, 3};
  source.extra.emplace() = {
      .label = {}, .value_kind = 3, .values8 = {1}, .values4 = {2}, .text = {}};
  destination.style.emplace().text = "own";
  copy_entity_header(destination, source);
  EXPECT_EQ(destination.style->text, "own");
  EXPECT_THAT(destination.style->position, IsAt({1, 2, 3}));
  EXPECT_THAT(destination.extra->values4, IsEmpty());

  source.layer = 7;
  entity_header nameless;
  for (entity_header* heir : {&destination, &nameless}) inherit_name_and_display(*heir, source);
  EXPECT_EQ(destination.layer, 0) << "it has a name";
  EXPECT_EQ(nameless.layer, 7);
  EXPECT_EQ(nameless.name.str(), source.name.str());

  const int id = new_shell()->header.id;
  EXPECT_EQ(new_shell()->header.id, id + 1);
}

TEST(Records, TwoCopiesTidyUp) {
  auto chain = new_composite_curve_with_segments(3);
  chain->segments[1]->parent_curve = Curve(new_circle());
  composite_curve shorter;
  copy_composite_curve(shorter, *chain);
  EXPECT_EQ(shorter.segments.size(), 1u);

  leader_terminator source, copy;
  source.header.color_id = 12345;
  auto arrow = new_defined_symbol();
  arrow->definition = holding<defined_symbol_select>(
      Made<pre_defined_terminator_symbol>([](auto& r) { r.name = "filled arrow"; }));
  arrow->target = new_symbol_target();
  arrow->target->placement = holding<axis2_placement>(new_axis2_placement_2d());
  source.item = holding<representation_item>(arrow);
  const auto nameOf = [](const leader_terminator& r) {
    return r.item->as<defined_symbol>()->definition->as<named>()->name;
  };
  copy_leader_terminator(copy, source);
  EXPECT_EQ(nameOf(copy), "filled arrow") << "it has no leader yet";

  source.annotated_curve = holding<annotation_curve_occurrence>(Made<leader_curve>([](auto& r) {
    r.item = holding<representation_item>(Polyline({{}, {1, 0, 0}}));
  }));
  copy_leader_terminator(copy, source);
  EXPECT_EQ(nameOf(copy), "fill");
  const leader_curve& leader = *copy.annotated_curve->as<leader_curve>();
  EXPECT_EQ(leader.item->as<polyline>()->points.size(), 2u);
  EXPECT_EQ(leader.styles.at(0)->styles.at(0)->as<curve_style>()->curve_colour->name, "12345");
}

// Contents: w for the words, t for a terminator, s for one in a select, d for one of a dimension
// curve, c for a curve, - for none.
TEST(Callouts, BecomeSymbolsThatShareTheirParts) {
  const struct {
    std::shared_ptr<record> callout;
    std::string contents;
    size_t terminators, geometries;
  } rows[] = {
      {new_angular_dimension(), "wc-tt", 2, 1}, {new_angular_dimension(), "wc", 0, 1},
      {new_curve_dimension(), "wttt", 3, 0},    {new_diameter_dimension(), "-tt", 2, 0},
      {new_linear_dimension(), "wtt-c", 2, 1},  {new_linear_dimension(), "wsd-c", 2, 1},
      {new_radius_dimension(), "wt", 1, 0},     {new_radius_dimension(), "", 0, 0},
      {new_ordinate_dimension(), "wc", 0, 1},   {new_projection_directed_callout(), "", 0, 1},
  };
  for (const auto& row : rows) {
    SCOPED_TRACE(row.callout->kind());
    const auto words = new_composite_text();
    const auto curve = new_dimension_curve();
    const std::map<char, std::shared_ptr<record>> parts = {
        {'w', Made<annotation_text_occurrence>(
                  [&](auto& r) { r.item = holding<representation_item>(words); })},
        {'t', new_leader_terminator()},
        {'s', holding<terminator_symbol>(new_leader_terminator())},
        {'d', new_dimension_curve_terminator()},
        {'c', curve}};
    for (const char part : row.contents) {
      as<callout_fields>(row.callout.get())
          ->contents.emplace_back(
              part == '-' ? nullptr : holding<draughting_callout_element>(parts.at(part)));
    }
    const auto made = callout_to_symbol(Element(row.callout));
    EXPECT_EQ(made->text.get(), row.contents.starts_with('w') ? words.get() : nullptr);
    EXPECT_EQ(made->terminators.size(), row.terminators);
    EXPECT_EQ(made->geometries.size(), row.geometries);
    EXPECT_EQ(curve->header.form_flag, row.callout->kind() == 855 ? 11 : 0);
    EXPECT_EQ(callout_to_symbol(Element(made)), made);
  }

  auto replica = holding<drawing_replica>(new_composite_text());
  replica->transformation = Shift({1, 0, 0});
  const auto converted = drawing_replica_to_symbol(*replica);
  EXPECT_EQ(converted->as<symbol>()->text.get(), replica->member());
  EXPECT_EQ(converted->transformation.get(), replica->transformation.get());
}

TEST(ArrowHeads, AreOpenClosedOrNone) {
  const auto outline = [](int type) {
    const auto made = arrow_head_polyline({type, {0, 0, 1}, kPi / 2, 2, 1}, {});
    return made ? made->as<polyline>()->points : std::vector<Dtk_pnt>();
  };
  EXPECT_THAT(outline(1), ElementsAre(IsAt({-0.5, 2, 1}), IsAt({0, 0, 1}), IsAt({0.5, 2, 1})));
  for (const int type : {2, 4, 11, 13, 16}) EXPECT_EQ(outline(type).size(), 4u);
  for (const int type : {0, 5, 10, 14, 15}) EXPECT_THAT(outline(type), IsEmpty());
}

TEST(Fdt, AnswersOnlyForWhatItHas) {
  fdt filled;
  filled.values = {4, 5};
  EXPECT_EQ(fdt_get_value(&filled, 1).value, 5);
  for (const int index : {-1, 2}) EXPECT_EQ(fdt_get_value(&filled, index).status, -1);
  EXPECT_EQ(fdt_get_index(&filled).status, -1);
  EXPECT_EQ(fdt_get_origin(&filled).status, -1);
  EXPECT_EQ(fdt_get_scale(nullptr).value, 1);
  filled.transformation = Shift({1, 2, 3});
  filled.transformation->scale = 2;
  EXPECT_THAT(fdt_get_transfo(&filled).value.TransformPoint({1, 0, 0}), IsAt({2, 2, 3}));

  fdt_triple triple;
  triple.item_count = 2;
  EXPECT_EQ(fdt_triple_get_link(&triple, 0).status, 0);
  EXPECT_EQ(fdt_triple_get_link(&triple, 1).status, -1);
  EXPECT_EQ(fdt_triple_get_kind(&triple, -1).value, 9);
}

}  // namespace
}  // namespace records::handmade
