// A part from its opening until it is saved.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <thread>

#include "ugw/file/ExternLinks.h"
#include "ugw/file/File.h"
#include "ugw/om/display/COLOR_table.h"
#include "ugw/writer/part/FileAccum.h"
#include "ugw/writer/part/PartEntry.h"

namespace Dtk_Ugw {

namespace UGS {
struct CM_part;
struct RM_part;
}  // namespace UGS

inline constexpr double kMillimetresPerInch = 25.4;

// The first argument of every function that takes content in or makes records of it. A test can do
// without a seed: it sets the links that its records need.
struct NewPart {
  // The file gets the folder and extension of this path, and the name of the entry, which must
  // outlive the part.
  NewPart(const PartEntry& entry, const Dtk_string& path, int format, bool isMetric)
      : entry(entry), file(entry.name, path, {format, entry.identity, isMetric, {}}) {}

  // 0 or a status code. From then on all links below are there.
  int OpenFromSeed(std::span<const std::byte> seed);
  // For a part that was opened before its entry had a name, and holds nothing yet.
  void TakeNameOfEntry(const Dtk_string& path);
  // Answers the status, and keeps in words why content didn't get into the part.
  int Refuse(int status, std::string reason);

  const PartEntry& entry;  // its name and its components
  File file;               // blocks and bytes; the preferences too
  FileAccum accum;         // emptied once the records are made: a save thread sees no model

  std::string refusal;       // the last one
  std::thread::id openedBy;  // the thread that read the seed

  ShaPtr<UGS::RM_part> records;     // main object of the record manager's block
  ShaPtr<UGS::CM_part> features;    // main object of the modelling block
  ShaPtr<UGS::COLOR_table> colors;  // the palette
  // Features link a record by an extern link node, a UGS::Tail2 of this and the record.
  ShaPtr<Tail1> recordsTail;

  int format() const { return file.format(); }
  bool isMetric() const { return file.GetHeader().isMetric; }

  // Records hold part units, and so does the model.
  double FromMillimetres(double length) const {
    return isMetric() ? length : length / kMillimetresPerInch;
  }
};

}  // namespace Dtk_Ugw
