/*
 * Gives derived classes their common start: equality compares kinds alone, and a record begins
 * with its head.
 */
#include "cdtk/base/CDtk2d_Abs.h"

#include "cdtk/base/CDtkTools_BrepFile.h"

bool CDtk2d_Abs::IsEqual(const CDtk2d_Abs& other, double) const { return Kind() == other.Kind(); }

void CDtk2d_Abs::Write(CDtkTools_BrepFile& file, int owners) const {
  file.WriteRecordHead(BrepFamily::kPlane, static_cast<int32_t>(Kind()), owners);
}
