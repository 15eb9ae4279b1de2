// Records of classes that this system doesn't model.
#pragma once

#include <string>

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/RawData.h"

namespace Dtk_Ugw::UGS {

// Such a record is read as its nearest modelled base T. It keeps the name of its class and the rest
// of its bytes, so it comes out as it was read; numbers of other objects in the rest stay old.
template <class T>
struct UnreadBloc : T {
  explicit UnreadBloc(std::string_view className) : className(className) {}

  std::string className;
  UnreadVarData remainder;

  std::string_view GetClassName() const override { return className; }

  void Serialize(Flux& f) override {
    T::Serialize(f);
    f(remainder);
  }
};

}  // namespace Dtk_Ugw::UGS
