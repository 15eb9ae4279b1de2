// The orders in which the components of an assembly can be listed. Only format 60 has them.
#pragma once

#include "ugw/om/base/StorableObject.h"
#include "ugw/serial/Tables.h"
#include "ugw/serial/Texts.h"

namespace Dtk_Ugw::UGS::Assy::Core {

struct Order : Named<"UGS::Assy::Core::Order", OM::VersionedObject> {
  explicit Order(std::string_view name = "") : name(name) {}

  UgString<4> name;

  void Serialize(Flux& f) override;
};

struct ChronologicalComponentOrder : Named<"UGS::Assy::Core::ChronologicalComponentOrder", Order> {
  ChronologicalComponentOrder() : Named("Chronological") {}
};

struct AlphanumericComponentOrder : Named<"UGS::Assy::Core::AlphanumericComponentOrder", Order> {
  AlphanumericComponentOrder() : Named("Alphanumeric") {}
};

struct AlphabeticComponentOrder : Named<"UGS::Assy::Core::AlphabeticComponentOrder", Order> {
  AlphabeticComponentOrder() : Named("Alphabetic") {}
};

struct OrderManager : Named<"UGS::Assy::Core::OrderManager", OM::TaggedObject> {
  JLTab<StrongLink<Order>> orders;
  StrongLink<Order> current;
  UgString<4> attribute, path;

  // The three orders above, of which the first is the current one.
  void FillDefaultOrders();

  void Serialize(Flux& f) override;
  void CollectReferencedObjects(ReferencedObjects& objects) const override { objects.Add(orders); }
};

}  // namespace Dtk_Ugw::UGS::Assy::Core
