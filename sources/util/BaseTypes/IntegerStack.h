// A stack of integers in frames, one for the process. A frame gives its integers back in the order
// in which they came; when it is empty, the one below it goes on.
#pragma once

#include <cstddef>
#include <cstdint>

void dtk_StackClear();
size_t dtk_StackPush(int32_t value);  // the value's index
size_t dtk_StackPushMark();           // opens a frame; the index of its first value

// 0 when there is none.
int32_t dtk_StackTop();   // the value pushed last
int32_t dtk_StackPeek();  // the frame's first value
int32_t dtk_StackPop();   // takes it out
