// `orvane reclaim-ledger-versions`: deletes old copies of event ledgers from the database.
#pragma once

#include "cli/line/command.h"

namespace orvane::cli {

Command reclaim_ledger_versions_command();

}  // namespace orvane::cli
