// What speaks for the entries of profiles: preferences that people showed in their projects, each
// with the prompt or page that states it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"
#include "core/stack_tags.h"

namespace orvane::profile_evidence {

// --- Looking for it ------------------------------------------------------------------------------

// One that may be searched, and how far that was done: until which prompt arrived, and which page
// changed.
struct Project {
  Scope scope;
  std::string workspace;
  std::string name;
  Micros prompts_until = 0;
  Micros pages_until = 0;

  std::string label() const { return workspace + "/" + name; }
};
// All that have not opted out, but for those that hold profiles or what belongs nowhere else.
std::vector<Project> contributing_projects(db::Connection& db);

struct Prompt {
  Uuid session;
  std::string text;
  std::optional<std::string> owner;  // of the session
  Micros at;
  Micros arrived;  // perhaps much later: events wait until they find the server
  bool is_doubtful = false;  // the whole of it may be somebody else's
};
struct Page {
  std::string path;
  std::string title;
  std::string body;
  json::Value frontmatter;
  std::optional<std::string> author;  // "user:anna", if nobody else ever wrote the page
  bool is_by_person;                  // or by an agent on a person's order
  Micros at;
};
struct News {
  std::vector<Prompt> prompts;
  std::vector<Page> pages;  // rules, decisions, gotchas and procedures
  StackTags stack;

  static constexpr std::size_t most =
      2000;  // prompts; and pages, with those that changed with the last
  bool has_more() const { return prompts.size() >= most || pages.size() >= most; }
};
// Since the last search, in the order in which they came. Pages that come from tools are left out,
// and what the server has approved by itself: nobody has said that.
News news(db::Connection& db, const Project& project, bool is_interactive_only);

// --- What was found ------------------------------------------------------------------------------

enum class Source { prompt, page, stack };
const record::Names& names_of(Source);

struct Evidence {
  Source source;
  std::string reference;  // "session:<id>", "page:_rules/cache.md", "stack:rust"
  std::string topic;      // topic_key
  std::string category;
  std::string statement;
  std::string quote;
  std::vector<std::string> applies_to{};
  Micros observed_at = 0;
  std::optional<std::string>
      contributor{};        // whose word it is; nothing where people are not told apart
  bool is_general = false;  // said of all projects
  double confidence = 0.5;
  std::string doubt{};  // why it may not be theirs: "pasted", "filled-in"
};

// The same source may change its mind about a topic: the later word counts. The next search begins
// where the project says. Pages that were read state this by now, and nothing else. Returns how much was new.
int add(db::Connection& db, const Project& project, const std::vector<Evidence>& found,
        const std::vector<Page>& read = {});
// The next search begins at the beginning. What it doesn't find any more goes at its end.
void forget_marks(db::Connection& db);
void end_search(db::Connection& db, const Project& project);

struct Known : Evidence {
  Uuid project;
  std::string workspace;
  std::string project_label;  // with the workspace
  bool is_restricted;         // the project
};
// Of contributing projects, newest first, at most 20000. What was said in a session or on a page that is gone is gone
// too.
std::vector<Known> all(db::Connection& db);

// Whether it counts no longer: its session is gone, or its project, or that has opted out since.
// What is for everybody must not come from a closed project either.
bool is_taken_back(db::Connection& db, std::string_view project_label, std::string_view reference,
                   bool is_for_everybody);

}  // namespace orvane::profile_evidence
