// `orvane llm-test`: does a language model answer?
#pragma once

#include "cli/command.h"

namespace orvane::cli {

Command llm_test_command();

}  // namespace orvane::cli
