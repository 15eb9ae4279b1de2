// Takes transmit data into a new block of a part, and attribute sets to what lies in them.
#pragma once

#include <cstddef>
#include <span>

#include "sources/util/Handles.h"
#include "ugw/writer/part/NewPart.h"

namespace Dtk_Ugw {

// Whether the data get the marks of this part, or stay as they are, with those that they bring.
enum class NxMarks { kAdd, kKeep };

// Both store the data in a block of their own and add the analysis of their body to the part, as
// the last one. dtkErrorNullPointer, and nothing gets into the part, unless the data are one body
// with faces or edges. Data that stay as they are must be binary, with marks that no other body of
// the part has.
int AddNXAttributesToTransmitBuffer(NewPart& part, std::span<const std::byte> transmitData,
                                    NxMarks marks = NxMarks::kAdd);
int AddNXAttributesToTransmitFile(NewPart& part, const Dtk_string& path,
                                  NxMarks marks = NxMarks::kAdd);

// The same for data made from this body, with the ids of its faces and edges: their attributes come
// from there.
int RegisterParasolidBuffer(NewPart& part, std::span<const std::byte> transmitData,
                            const Dtk_BodyPtr& source, NxMarks marks = NxMarks::kAdd);
int RegisterParasolidFile(NewPart& part, const Dtk_string& path, const Dtk_BodyPtr& source,
                          NxMarks marks = NxMarks::kAdd);

// Bodies, faces and edges take the attribute sets of those that they were made from: the id of the
// set is the "DTK_ID" in the transmit data.
void AttachZovuvizAttributes(Parasolid::SAnalyse::Body& body, const Dtk_Body& source);

// Each face takes an attribute set with the colour that the transmit data give it, and nothing
// else. Faces of one colour share it.
void ApplyFaceColours(Parasolid::SAnalyse::Body& body);

}  // namespace Dtk_Ugw
