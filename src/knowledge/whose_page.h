// Whose text a page has. What people wrote, changed or approved changes by others' words only when
// they agree; what a model wrote may be written anew.
#pragma once

#include "store/pages/pages.h"

namespace orvane::knowledge {

// An agent wrote it in place of the model.
bool is_by_agent(const pages::Page& page);
// Made of sessions or of the repository, whatever people did with it since.
bool is_by_model(const pages::Page& page);
// The same, and nobody has changed or approved that.
bool is_by_model_alone(db::Connection& db, const pages::Page& page);

}  // namespace orvane::knowledge
