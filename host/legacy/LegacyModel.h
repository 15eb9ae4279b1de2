// What the framework has handed to the legacy back end so far, and what has become of it.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "framework/IConsumer.h"
#include "framework/ParasolidBridge.h"
#include "host/NXConsumerOptions.h"
#include "host/common/LossReport.h"
#include "host/legacy/NxToolkit.h"

namespace ZEK {

// The objects that one part has of an entity.
struct PartObjects {
  UGW_PART* part;
  UGW_TAGS tags;
  bool isGroup = false;
};

// Under each id the first that is stored stays. Entities are the framework's.
struct LegacyModel {
  template <class T>
  using ById = std::unordered_map<std::string, T>;

  const NXConsumerOptions& options;
  UGW& toolkit;
  LossReport& losses;
  UTF8String defaultsPath{};  // empty without one
  const EventManager* events = nullptr;

  ById<const IEntity*> entities{};  // they wait for the exporters of their components
  ById<UTF8String> componentFiles{};
  std::vector<const ILayer*> layers{};
  ParasolidBridgeRenderStyleCache renderStyles{};

  std::vector<UGW_PART*> parts{};
  UGW_PART* rootPart = nullptr;
  ById<std::vector<PartObjects>> objects{};  // of all parts

  int NXVersion() const { return static_cast<int>(options.NXVersion()); }
  bool IsMetric() const { return options.NXUnits() != NXConsumerOptions::NXUnitsEnum::kInches; }
};

}  // namespace ZEK
