/*
 * Keeps all frames in one vector. Opening a frame stores the old mark as an ordinary entry and
 * begins right above it; the pop that empties the frame takes that entry out and so returns to the
 * frame below.
 */
#include "sources/util/BaseTypes/IntegerStack.h"

#include <vector>

namespace {

struct Stack {
  std::vector<int32_t> entries;  // below each frame lies the mark of the one before
  size_t mark = 0;               // where the frame begins
};
Stack g_stack;

}  // namespace

void dtk_StackClear() { g_stack = {}; }

size_t dtk_StackPush(int32_t value) {
  g_stack.entries.push_back(value);
  return g_stack.entries.size() - 1;
}

size_t dtk_StackPushMark() {
  dtk_StackPush(static_cast<int32_t>(g_stack.mark));
  return g_stack.mark = g_stack.entries.size();
}

int32_t dtk_StackTop() { return g_stack.entries.empty() ? 0 : g_stack.entries.back(); }

int32_t dtk_StackPeek() {
  return g_stack.mark < g_stack.entries.size() ? g_stack.entries[g_stack.mark] : 0;
}

int32_t dtk_StackPop() {
  auto& [entries, mark] = g_stack;
  if (mark >= entries.size()) return 0;
  const int32_t value = entries[mark];
  entries.erase(entries.begin() + static_cast<std::ptrdiff_t>(mark));
  // The bottom frame has no stored mark. After push 7, mark, push 8 the entries are 7, 0, 8 with
  // mark 2; popping 8 sets mark to 0 and leaves 7.
  if (mark > 0 && mark == entries.size()) {
    mark = static_cast<size_t>(entries.back());
    entries.pop_back();
  }
  return value;
}
