#include "store/migrations.h"

namespace orvane::migrations {

void run(db::Connection&) {}

}  // namespace orvane::migrations
