// What links, sub-blocks and the tables of a block can hold: the root of all record classes.
#pragma once

#include <string_view>
#include <vector>

#include "ugw/serial/ShaPtr.h"

namespace Dtk_Ugw {

class Flux;

class Serializable {
 public:
  static constexpr std::string_view kClassName = "";  // the root of the class tree has no name

  Serializable() = default;
  Serializable(const Serializable&) = delete;
  Serializable& operator=(const Serializable&) = delete;
  virtual ~Serializable() = default;

  // Hands the base's part and then each own member to the stream, in the order of the file. The
  // same sequence reads, writes and releases.
  virtual void Serialize(Flux& f) = 0;

  // The stored name, such as "UGS::DPLANE". It lives as long as the object.
  virtual std::string_view GetClassName() const = 0;

  // Empties every link that Serialize passes in any format. A class that holds further pointers to
  // objects overrides it, hands them to Flux::Release and calls its base.
  virtual void ReleaseLinks(Flux& f);
};

// Takes a graph of records apart, rings and long chains included: releases the links of these
// objects and of all that they reach, without recursion. Objects that nobody else holds are gone
// afterwards.
void ReleaseGraph(std::vector<ShaPtr<Serializable>> objects);

}  // namespace Dtk_Ugw
