/*
 * Reads a line pattern element by element. GetLength also compares the kind, so asking for the
 * dash length where a gap stands fails instead of giving the gap's length.
 */
#include "sources/util/BaseTypes/values/Dtk_LineTypeDefinition.h"

Dtk_Result<Dtk_LineTypeDefinition::PatternType> Dtk_LineTypeDefinition::GetPatternType(
    size_t position) const {
  if (position >= m_pattern.Count()) return {dtkErrorOutOfRange};
  return {dtkNoError, m_pattern[position].type};
}

Dtk_Result<double> Dtk_LineTypeDefinition::GetLength(size_t position, PatternType type) const {
  if (position >= m_pattern.Count() || m_pattern[position].type != type)
    return {dtkErrorOutOfRange};
  return {dtkNoError, m_pattern[position].length};
}
