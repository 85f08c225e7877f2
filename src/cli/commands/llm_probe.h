// `orvane llm-test`: does a language model answer?
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command llm_test_command();

}  // namespace orvane::cli
