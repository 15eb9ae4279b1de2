// Nodes that a test makes itself, written and read back.
#pragma once

#include <gtest/gtest.h>

#include "sources/util/entities/Dtk_Entity.h"
#include "sources/util/entities/Dtk_Info.h"
#include "sources/util/entities/Dtk_KernelData.h"
#include "xt/graph/XMT_Lowlevel_Accessors.h"
#include "xt/model/DtkParasolidWriteContext.h"
#include "xt/model/DtkXtOutput.h"
#include "xt/records/NodeRecords.h"

// The nodes then have the indices of their records. In value mode they have lost their entities.
inline XMT_Lowlevel_Accessors WriteAndRead(DtkParasolidWriteContext& context, bool isText = false) {
  for (DtkXtNode* node : context.model.Nodes()) {
    if (node->GetExtras().values) node->entity = nullptr;
  }
  context.output = std::make_unique<DtkXtOutput>(isText, "nodes.x_t", 0);
  WriteAllNodes(context);
  EXPECT_FALSE(context.output->FirstUnsoundRecord());
  XMT_Lowlevel_Accessors graph(context.output->Finish());
  EXPECT_EQ(graph.Status(), 0);
  return graph;
}

// By the number that the data have for the field, which the list of keys has to match.
template <class T>
void Keep(Dtk_Entity& entity, uint8_t key, const T& value) {
  Dtk_KernelData data(entity.EditInfo());
  data.SetField(key, value);
  data.StoreIn(entity.EditInfo());
}

inline void UseKeptData(DtkParasolidWriteContext& context) {
  context.body.hasKeptData = context.model.makesKeptNodes = true;
}
