// What the exporters of the host side need around them.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "framework/JtLibrary.h"
#include "framework/MemoryModel.h"
#include "framework/ParasolidBridge.h"
#include "host/common/ZovuvizApiGuard.h"
#include "host/zovuviz/CollectedModel.h"
#include "sources/util/BaseTypes/log/Dtk_Log.h"
#include "sources/util/BaseTypes/session/Dtk_API.h"

// Running sessions, a model to take entities from, and one that collects what becomes of them.
class ExporterTest : public testing::Test {
 protected:
  ExporterTest() {
    ZEK::ParasolidBridgeSession::Start();
    ZEK::JTUtilSession::InitToolkit();
  }
  ~ExporterTest() override {
    ZEK::JTUtilSession::FiniToolkit();
    ZEK::ParasolidBridgeSession::Stop();
  }

  // The id of a render style that the model knows.
  ZEK::UTF8String AddStyle(const ZEK::RGBColor& colour) {
    auto& style = source.Add<ZEK::MemoryRenderStyle>();
    style.colour = colour;
    model.RenderStyles().ConvertAndCache(style);
    return style.Id();
  }

  // What was reported as lost, one "name: reason" each.
  static std::vector<std::string> Losses() {
    std::vector<std::string> losses;
    for (const Dtk_LogMessage& message :
         Dtk_API::GetAPI()->GetLog().GetErrors(Dtk_Log::kNoComponent))
      losses.push_back(message.m_Text.ToUtf8());
    return losses;
  }

  const ZEK::NXDTKZovuvizApiScope session;
  ZEK::MemoryModel source;
  ZEK::NXConsumerOptions options;  // for others than the defaults make a CollectedModel of your own
  ZEK::CollectedModel model{"out/root.prt", options};
};
