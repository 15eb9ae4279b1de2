// The nodes around a fin.
#pragma once

#include "xt/model/DtkXtNode.h"

inline DtkXtNode* LoopOf(const DtkXtNode& fin) {
  return fin.GetOwner(XtChain::kMember);
}  // or null
inline DtkXtNode* FaceOf(const DtkXtNode& fin) {  // null for a fin without a loop
  const DtkXtNode* const loop = LoopOf(fin);
  return loop ? loop->GetOwner(XtChain::kMember) : nullptr;
}
inline DtkXtNode* EdgeOf(const DtkXtNode& fin) {  // null for the fin of a vertex loop
  return fin.GetOwner(XtChain::kAcross);
}
inline DtkXtNode* VertexOf(const DtkXtNode& fin) {  // in which it ends
  return fin.GetOwner(XtChain::kListed);
}
