// The page that a language model writes of a session. Whatever stands in it is outside input:
// `page_write` makes of it what may get into the wiki.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "store/sessions/sessions.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

// Paths of other pages.
struct Relations {
  std::vector<std::string> causes;
  std::vector<std::string> fixes;
  std::vector<std::string> contradicts;

  static const record::Table& table();
};

struct CompiledPage {
  std::string title;
  std::string body_markdown;
  std::vector<std::string> tags;
  std::optional<std::string> summary;
  Relations relations;

  static const record::Table& table();
};

// The session's page, under a title that no other page has.
PageWrite page_write(db::Connection& db, const sessions::Session& session, CompiledPage page);

// Where another page has the title, the session's id tells them apart, in the heading too.
void make_title_unique(db::Connection& db, const sessions::Session& session, std::string& title,
                       std::string& body);

// In one line, which ends.
std::string usable_title(std::string_view title);

// Those that are short words, the first ten.
std::vector<std::string> usable_tags(std::vector<std::string> tags);

// The summary, if it is one plain line that says more than the title.
std::optional<std::string> usable_summary(const std::optional<std::string>& summary,
                                          std::string_view title);

}  // namespace orvane::knowledge
