/*
 * Turns a dimension or other callout into a symbol by reading its contents by position. Place 0
 * gives the text, and the places after it give terminators or curves, in an order that depends on
 * the kind. callout_to_symbol picks the ranges of places, and SymbolBuilder fetches, unwraps and
 * converts what lies there. A place that gives nothing usable is skipped, so the symbol's lists
 * can be shorter than the ranges and their indices aren't place numbers.
 */
#include "geom/records/CalloutToSymbol.h"

#include "geom/records/RecordsByKind.h"

namespace records {

namespace {

constexpr int kExtensionLineForm = 11;

// Out of the selects around it.
std::shared_ptr<entity> ContentAt(const callout_fields& callout, size_t place) {
  // A place past the end is answered like an empty one, so callers may ask for places that a short
  // callout doesn't have.
  if (place >= callout.contents.size() || !callout.contents[place]) return nullptr;
  auto content = callout.contents[place]->share_as<entity>();
  while (const auto* wrapper = as<select>(content.get())) {
    // An empty select ends the descent and is itself the answer, so a result that isn't null can
    // still be a select.
    if (!wrapper->member()) break;
    content = wrapper->share_as<entity>();
  }
  return content;
}

// The content itself, or a new record of the kind that a symbol can hold, with the content's parts.
template <class T>
std::shared_ptr<T> ContentAs(std::shared_ptr<entity> content,
                             std::initializer_list<code_range> convertible) {
  // A record that already has the wanted type is shared, not copied, so later changes to it show
  // in the dimension too.
  if (auto same = std::dynamic_pointer_cast<T>(content)) return same;
  if (!content || !is_among(content->kind(), convertible)) return nullptr;
  auto made = std::make_shared<T>();
  made->header = content->header;
  // The cast isn't checked, so each kind listed in `convertible` must be a styled_item. The new
  // record has its own list of styles, but the styles in it are shared.
  const styled_item& parts = *as<styled_item>(content.get());
  made->item = parts.item.share();
  for (const auto& style : parts.styles) made->styles.emplace_back(style.share());
  // Only terminators have an annotated curve. Here too the listed kinds must derive from
  // terminator_fields, because the cast is dereferenced at once.
  if constexpr (std::derived_from<T, terminator_fields>)
    made->annotated_curve = as<terminator_fields>(content.get())->annotated_curve.share();
  return made;
}

// Takes a dimension's parts, place by place.
class SymbolBuilder {
 public:
  explicit SymbolBuilder(const entity& dimension) : m_callout(*as<callout_fields>(&dimension)) {
    m_symbol->header = dimension.header;
    const auto words = ContentAt(m_callout, 0);
    if (const auto* occurrence = as<styled_item>(words.get()); occurrence && occurrence->item)
      m_symbol->text = occurrence->item->share_as<composite_text>();
  }

  // Both ends of the range are included, and the terminators found keep the order of their places.
  SymbolBuilder& Terminators(size_t first, size_t last) {
    for (size_t place = first; place <= last; ++place)
      if (auto terminator = ContentAs<leader_terminator>(
              ContentAt(m_callout, place),
              {code::dimension_curve_terminator, code::terminator_symbol}))
        m_symbol->terminators.emplace_back(std::move(terminator));
    return *this;
  }

  SymbolBuilder& Curves(size_t first, size_t last) {
    for (size_t place = first; place <= last; ++place)
      if (auto curve = ContentAs<dimension_curve>(
              ContentAt(m_callout, place),
              {code::leader_curve, code::projection_curve, code::annotation_curve_occurrence}))
        m_symbol->geometries.emplace_back(holding<geometric_set_select>(std::move(curve)));
    return *this;
  }

  std::shared_ptr<symbol> Result() const { return m_symbol; }

 private:
  // Only a reference, so the dimension must outlive the builder. The callers use a builder within
  // one expression and keep just the shared result.
  const callout_fields& m_callout;
  std::shared_ptr<symbol> m_symbol = new_symbol();
};

}  // namespace

std::shared_ptr<symbol> linear_dimension_to_callout(linear_dimension& dimension) {
  auto made = SymbolBuilder(dimension).Terminators(1, 2).Curves(3, 4).Result();
  // The flag tells these curves from other dimension curves. One that was a dimension_curve
  // already is shared, so the flag appears in the dimension as well, which is why the parameter
  // isn't const.
  for (owned<geometric_set_select>& curve : made->geometries)
    curve->as<entity>()->header.form_flag = kExtensionLineForm;
  return made;
}

std::shared_ptr<symbol> callout_to_symbol(const std::shared_ptr<geometric_set_select>& callout) {
  if (!callout || !callout->member()) return nullptr;
  const entity* const member = callout->as<entity>();
  switch (callout->member_kind()) {
    // The places are the reverse of a linear dimension's: curves at 1 and 2, terminators at 3 and
    // 4.
    case code::angular_dimension:
      return SymbolBuilder(*member).Terminators(3, 4).Curves(1, 2).Result();
    case code::curve_dimension:
    case code::diameter_dimension:
      // The last place asked for is one past the end, where ContentAt gives null. With 3 contents,
      // places 1, 2 and 3 are tried and the third adds nothing; with none, the loop doesn't run.
      return SymbolBuilder(*member)
          .Terminators(1, callout->as<callout_fields>()->contents.size())
          .Result();
    case code::linear_dimension:
      return linear_dimension_to_callout(*callout->as<linear_dimension>());
    case code::radius_dimension:
      return SymbolBuilder(*member).Terminators(1, 1).Result();
    case code::ordinate_dimension:
      return SymbolBuilder(*member).Curves(1, 1).Result();
    case code::symbol:
      return callout->share_as<symbol>();
    default:
      auto made = new_symbol();
      // The text is tried first. Only when the member isn't a composite_text does the select
      // itself go into the geometries.
      made->text = callout->share_as<composite_text>();
      if (!made->text) made->geometries.emplace_back(callout);
      return made;
  }
}

std::shared_ptr<drawing_replica> drawing_replica_to_symbol(const drawing_replica& replica) {
  auto content = callout_to_symbol(holding<geometric_set_select>(replica.share()));
  if (!content) return nullptr;
  auto made = holding<drawing_replica>(std::move(content));
  made->header = replica.header;
  made->transformation = replica.transformation.share();
  return made;
}

}  // namespace records
