// Gives a record class its stored name.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

namespace Dtk_Ugw {

template <size_t N>
struct ClassName {
  consteval ClassName(const char (&name)[N]) { std::copy_n(name, N, text); }

  char text[N];
};

// `struct DPLANE : Named<"UGS::DPLANE", SO>` is an SO that is stored as "UGS::DPLANE". Its base has
// the constructors of SO: a constructor of DPLANE calls it by the name `Named`.
template <ClassName Name, class B>
struct Named : B {
  using Base = B;
  using B::B;

  static constexpr std::string_view kClassName{Name.text, sizeof Name.text - 1};
  std::string_view GetClassName() const override { return kClassName; }
};

}  // namespace Dtk_Ugw
