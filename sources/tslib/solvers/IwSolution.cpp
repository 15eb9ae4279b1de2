/*
 * Tells where an end of one solution lies relative to another solution, and prints and joins
 * solutions. LocateEnd first makes sure that both describe the same thing, then hands a single
 * value to PlaceBesidePoint, or takes a range through Narrowed one parameter at a time. The place
 * found so far is passed from one parameter to the next, and a contradiction between them ends the
 * search with kNotComparable. The array methods insert a whole array and dump its records.
 */
#include "include/tslib/IwSolution.h"

namespace {

using enum IwSolutionPlace;

bool HaveSameValue(const IwSolutionEnd& a, const IwSolutionEnd& b) {
  return std::abs(a.value - b.value) <= kIwSameValue;
}

// The first parameter decides when it differs: a point at (2, 5) against an end at (3, 5) gives
// kAfter, since the end comes after the point. When the first agrees, a difference in a later one
// can't be put in order, so it gives kNotComparable.
IwSolutionPlace PlaceBesidePoint(const IwSolution& point, const IwSolutionEnd& other) {
  if (point.parameterCount == 0 || !HaveSameValue(point.start, other)) return kNotComparable;
  for (size_t i = 0; i < point.parameterCount; ++i) {
    const double own = point.start.parameters[i];
    if (IwAreEqual(own, other.parameters[i])) continue;
    if (i > 0) return kNotComparable;
    return own > other.parameters[i] ? kBefore : kAfter;
  }
  return kInside;
}

// The place that is left after parameter i has had its say; none when it contradicts the others.
std::optional<IwSolutionPlace> Narrowed(IwSolutionPlace soFar, const IwSolution& range,
                                        const IwSolutionEnd& other, size_t i) {
  const double start = range.start.parameters[i];
  const double end = range.end.parameters[i];
  const double t = other.parameters[i];
  // A place stands only if the distance values bear it out and no earlier parameter chose another
  // one. Here kNotComparable means that nothing is decided yet.
  const auto agreed = [&](IwSolutionPlace place, bool valueFits) {
    const bool fits = valueFits && (soFar == kNotComparable || soFar == place);
    return fits ? std::optional(place) : std::nullopt;
  };
  const bool atStart = IwAreEqual(t, start);
  const bool atEnd = IwAreEqual(t, end);
  // A parameter that is constant over the range says nothing. Nor does touching one end undo an
  // earlier finding that the end lies inside.
  if ((atStart && atEnd) || ((atStart || atEnd) && soFar == kInside)) return soFar;
  const bool likeStart = HaveSameValue(range.start, other);
  const bool likeEnd = HaveSameValue(range.end, other);
  if (atStart) return agreed(kAtStart, likeStart);
  if (atEnd) return agreed(kAtEnd, likeEnd);
  if (IwIsStrictlyBetween(start, t, end)) return agreed(kInside, likeStart && likeEnd);
  if (IwIsStrictlyBetween(t, start, end)) return agreed(kBefore, true);
  if (IwIsStrictlyBetween(start, end, t)) return agreed(kAfter, true);
  return std::nullopt;
}

void DumpParameters(const char* title, const IwSolutionEnd& end, size_t count) {
  IwDumpLine(title);
  for (size_t i = 0; i < count; ++i) IwDumpFormatted("[%zu] = %16.16f, ", i, end.parameters[i]);
  IwDumpLine("\n");
}

}  // namespace

bool IwSolution::IsComparableTo(const IwSolution& other) const {
  // The counts are compared first, since std::equal reads as many of the other's references as
  // this solution has.
  return parameterCount == other.parameterCount && referenceCount == other.referenceCount &&
         std::equal(references.begin(), references.begin() + referenceCount,
                    other.references.begin());
}

IwSolutionPlace IwSolution::LocateEnd(const IwSolution& other,
                                      IwSolutionEnd IwSolution::*which) const {
  if (!IsComparableTo(other)) return kNotComparable;
  if (type == IwSolutionType::kSingleValue) return PlaceBesidePoint(*this, other.*which);
  // If no parameter decides, as when the range is constant in all of them, this value is also the
  // answer.
  IwSolutionPlace place = kNotComparable;
  for (size_t i = 0; i < parameterCount; ++i) {
    const std::optional<IwSolutionPlace> narrowed = Narrowed(place, *this, other.*which, i);
    if (!narrowed) return kNotComparable;
    place = *narrowed;
  }
  return place;
}

void IwSolution::Dump() const {
  if (type == IwSolutionType::kSingleValue) {
    IwDumpFormatted("Type - IW_ST_SINGLE_VALUE, Value - %16.16f\n", start.value);
    DumpParameters("\t       Parameters - ", start, parameterCount);
  } else {
    IwDumpFormatted("Type - IW_ST_RANGE_OF_VALUES, Start Value - %16.16f,  End Value - %16.16f\n",
                    start.value, end.value);
    DumpParameters("\t        Start Parameters -", start, parameterCount);
    DumpParameters("\t        End   Parameters -", end, parameterCount);
  }
  IwDumpFormatted("            Nodes = %x, %x\n", IwLow32(nodes[0]), IwLow32(nodes[1]));
}

void IwSolutionArray::Dump() const {
  IwDumpFormatted("IwSolutionArray size=%zu, alloc size=%zu  ", size(), GetAllocSize());
  IwObject::Dump();
  for (size_t i = 0; i < size(); ++i) {
    IwDumpFormatted("\t[%zu] = ", i);
    (*this)[i].Dump();
  }
}

void IwSolutionArray::InsertArrayAt(size_t index, const IwSolutionArray& other) {
  const std::vector<IwSolution> copies(other.begin(), other.end());  // the other may be this one
  InsertAt(index, std::span(copies));
}

size_t IwSolutionArray::Append(const IwSolutionArray& other) {
  // Taken before the insertion, because the size grows with it. The caller gets the index of the
  // first added record.
  const size_t first = size();
  InsertArrayAt(first, other);
  return first;
}
