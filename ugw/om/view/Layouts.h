// Layouts: which views share the window, and where.
#pragma once

#include "ugw/om/base/RM_entity.h"

namespace Dtk_Ugw::UGS {

struct VIEW_base;
namespace Display {
struct Camera;
}

struct LAYOUT_member_view : Named<"UGS::LAYOUT_member_view", OM::SubObject> {
  FixedSizeTab<double, 4> window;  // x from and to, y from and to; the whole is -32000 to 32000
  StrongLink<VIEW_base> view;

  void Serialize(Flux& f) override { f(window, view); }
};

struct LAYOUT_base : Named<"UGS::LAYOUT_base", RM_entity> {
  JLTab<SubBloc<OM::SubObject>> members;  // LAYOUT_member_view
  JLTab<StrongLink<OM::StorableObject>> caches;
  StrongLink<VIEW_base> mainView;
  int8_t flag = 0;  // 1 for drawings

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override;
};

struct LAYOUT_canned : Named<"UGS::LAYOUT_canned", LAYOUT_base> {};

// Links the set of the view caches, and the view that was shown.
struct LAYOUT_layout_cache : Named<"UGS::LAYOUT_layout_cache", OM::StorableObject> {
  StrongLink<OM::StorableObject> viewCaches;
  StrongLink<VIEW_base> view;

  void Serialize(Flux& f) override { f(viewCaches, view); }
  void CollectReferencedObjects(ReferencedObjects& objects) const override {
    objects.Add(viewCaches);
  }
};

// How a view was shown last.
struct LAYOUT_view_cache : Named<"UGS::LAYOUT_view_cache", OM::StorableObject> {
  FixedSizeTab<double, 5> values;
  double frontZclip = 0, backZclip = 0;
  FixedSizeTab<double, 12> matrix;
  FixedSizeTab<double, 12> placement = {0, 0, 0, 1, 0, 0,
                                        0, 1, 0, 0, 0, 1};  // origin, X, Y, Z axis
  SubBloc<OM::SubObject> perspective;  // a VIEW_perspective_relative; other readers need it
  StrongLink<VIEW_base> view;
  StrongLink<Display::Camera> camera;

  void Serialize(Flux& f) override;
};

}  // namespace Dtk_Ugw::UGS
