// What links, sub-blocks and the tables of a block can hold: the root of all record classes.
#pragma once

#include <string_view>

#include "sources/util/BaseTypes/LargePages.h"
#include "ugw/serial/ShaPtr.h"

namespace Dtk_Ugw {

class Flux;

class Serializable : public SharedObject {
 public:
  static constexpr std::string_view kClassName = "";  // the root of the class tree has no name

  // Hands the base's part and then each own member to the stream, in the order of the file. The
  // same sequence reads, writes and releases.
  virtual void Serialize(Flux& f) = 0;

  // The stored name, such as "UGS::DPLANE". It lives as long as the object.
  virtual std::string_view GetClassName() const = 0;

  // Whether it is a StorableObject. Asked for each link: a dynamic_cast takes ten times as long.
  virtual bool IsStorable() const { return false; }

  // Empties every link that Serialize passes in any format. A class that holds further pointers to
  // objects overrides it, hands them to Flux::Release and calls its base.
  virtual void ReleaseLinks(Flux& f);

  // Its place among the objects of a block, which sets it. Sub-objects have none.
  int32_t index = -1;
  static constexpr int32_t kReleased = -2;  // in place of one, from ReleaseGraph on
};

// Takes a graph of records apart, rings and long chains included: releases the links of these
// objects and of all that they reach, without recursion. Objects that nobody else holds are gone
// afterwards, the others are good for looking at only.
void ReleaseGraph(Dtk_LargeVector<ShaPtr<Serializable>> objects);

}  // namespace Dtk_Ugw
