// What agents report through their hooks.
#pragma once

#include "base/record.h"

namespace orvane {

enum class HookEvent {
  session_start,
  user_prompt,
  pre_tool_use,
  post_tool_use,
  pre_compact,
  post_compaction,
  notification,
  stop,
  session_end,
  subagent_start,
  subagent_stop,
  other,
};

// Our names and those that agents use. A name that is not among them is `other`.
const record::Names& names_of(HookEvent);

}  // namespace orvane
