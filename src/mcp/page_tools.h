// What the tools for pages have in common.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mcp/error.h"
#include "mcp/tool.h"
#include "wiki/page_draft.h"

namespace orvane::mcp {

// --- Where a page is -----------------------------------------------------------------------------

// The arguments by which a project is named. Blank ones count as not given.
struct ProjectArgs {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<std::string> project_id{};
  std::optional<std::string> scope{};  // "global" or "profile", in place of the others
};

struct PageProject {
  ResolvedScope scope;
  bool is_profile = false;
  std::optional<std::string> warning{};  // see Wiki::refresh_renamed_scope

  // Where the page lies that a caller calls `path`: in a profile, below "profile/", and under the
  // name that it has if that differs in the way accents are written.
  std::string path_of(std::string_view path, const ToolContext& context) const;
};

// Neither named nor where the caller's own session works.
bool is_guessed(const ResolvedScope& scope);

// For tools that must not do to one project what is meant for another: they want one that is named, or in which their
// caller's own session works, and refuse a guess. `verb` is what they do, `advice` which arguments name the project.
struct Certainty {
  std::string_view verb;
  std::string_view advice;
};

PageProject project_to_read(const ProjectArgs& args, const ToolContext& context, const std::optional<Certainty>& wanted = {});

// Agents write pages when their user asks for it. Of one in a sandbox nobody knows.
TrustClass trust_in(const ToolContext& context);

// `only_scope` is for tools that know no other value of that argument.
struct WriteOptions {
  bool creates = false;  // a workspace and a project that are missing
  std::string_view only_scope{};
  std::optional<Certainty> wanted{};
};
PageProject project_to_write(const ProjectArgs& args, const ToolContext& context,
                             const WriteOptions& options = {});

// "; `decisions/payments.md` is there", for callers that have `path` from memory. Empty where no page is called alike.
std::string similar_name(std::string_view path, const PageProject& project, const ToolContext& context);

// Whether the page is somebody else's. Who asks for it by its path gets what a search would show. The frontmatter is of
// the file, where one was read.
bool belongs_to_others(const Scope& project, std::string_view path, const ToolContext& context,
                       const json::Value& frontmatter = {});

// Where the page lies that the caller may change by the name `path`: where people have slots of
// their own, a shared one means theirs. Refuses what belongs to others; `verb` is what the call
// does.
std::string changeable_path(const Scope& project, std::string path, std::string_view verb, const ToolContext& context);

// --- What becomes of it --------------------------------------------------------------------------

// `page_of` and the rule on fields of the profile, refused in the way of tools.
PageWrite page_from(const PageDraft& draft, Tier tier, std::string_view where = {});
void check_profile_fields(const PageWrite& page, const PageProject& project);

// Returns the new version. Fails when the page is not what its writer saw.
Uuid write(PageWrite page, const std::optional<pages::Seen>& seen, const ToolContext& context);

// Where placeholders will stand in the stored text that its writer did not write: {"count": 2, "lines": [4, 9]}.
// Nothing when the text stays as it is. Who isn't told believes that the whole text was kept.
std::optional<json::Value> redactions(std::string_view body, const ToolContext& context);

// Commits the changes, and returns the commit's id or null.
json::Value checkpoint(const std::string& message, const ToolContext& context);

// --- What the caller saw there -------------------------------------------------------------------

// By the arguments `expected_page_id` and `create_only`. Nothing when neither is given.
std::optional<pages::Seen> seen_page(const std::optional<std::string>& expected_page_id,
                                     bool create_only = false);

json::Value id_or_null(const std::optional<Uuid>& page);

// Somebody else changed the page since. `advice` ends the message.
Error precondition_failed(std::string_view path, const pages::Seen& seen,
                          const std::optional<Uuid>& latest, std::string_view advice = {});

}  // namespace orvane::mcp
