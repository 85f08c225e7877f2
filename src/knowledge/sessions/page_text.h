// What rules make of a session's page.
#pragma once

#include "knowledge/sessions/story.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

// Earlier versions told only how each prompt begins. Pages of theirs must not pass for what people have changed.
enum class PageForm { titles, words };
PageForm form_of(std::string_view body);

PageWrite session_page_text(const sessions::Session& session, const SessionStory& story,
                            PageForm form = PageForm::words);

}  // namespace orvane::knowledge
