// Node types of transmit data that the code knows by name.
#pragma once

enum XMT_NodeType : int {
  kXmtTerminator = 1,
  kXmtBody = 12,
  kXmtLimit = 41,
  kXmtList = 70,
  kXmtPointerListBlock = 74,
  kXmtAttributeName = 79,
  kXmtAttributeDefinition = 80,
  kXmtAttribute = 81,
  kXmtIntValues = 82,
  kXmtRealValues = 83,
  kXmtCharValues = 84,
  kXmtFeature = 90,
  kXmtFeatureMember = 91,
  kXmtMesh = 189,
  kXmtIntegerBlock = 190,
  kXmtIntegerPool = 191,
  kXmtRealBlock = 192,
  kXmtVectorPool = 193,
  kXmtMeshSurface = 201,
};
