/*
 * Writes a wiki page for an agent, creating the project if need be, and tells the caller what the
 * write did besides. The arguments become a page draft, the destination is resolved, and the page
 * then gets either the session it was written from as evidence or a trust level from the context.
 * What the answer says about the replaced page, redactions and the profile digest is worked out
 * before the write, because the write takes the page over and changes what is the latest version.
 * Settling the session's job, the checkpoint and the search for similar pages follow it.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "core/excerpt.h"
#include "core/page_path.h"
#include "core/profile_digest.h"
#include "mcp/page_tools.h"
#include "mcp/session_page.h"
#include "mcp/similar_pages.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

// Path, body, title, tags, pinned and expires_at are used below but not declared here: they come
// from PageDraft, which is also the part that page_from turns into a page.
struct WritePageArgs : PageDraft {
  std::optional<std::string> tier;
  std::optional<std::string> project;
  std::optional<std::string> project_id;
  std::optional<std::string> workspace;
  std::optional<std::string> scope;
  std::optional<std::string> session_id;
  std::optional<std::string> expected_page_id;
  // Off by default. Together with expected_page_id it goes to seen_page, which gives the condition
  // that the write is made under.
  bool create_only = false;

  static const record::Table& table() {
    static const auto table = record::Table::of<WritePageArgs>(
        "WritePageArgs",
        with_metadata({
            record::required<&WritePageArgs::path>("path").says(
                "Relative wiki path to write, e.g. `notes/budget.md`."),
            record::required<&WritePageArgs::body>("body").says(
                "Markdown body. Pass the durable fact/note content, not a handoff\n"
                "summary. Start the body with `# Some Title` — orvane derives the\n"
                "page title from that H1 automatically, so you do not need (and should\n"
                "not pass) the `title` argument."),
            record::optional<&WritePageArgs::title>("title").says(
                "**Prefer omitting this.** The title is derived from the first `# H1` of\n"
                "`body`, or from the path stem when there is no heading. Passing a title\n"
                "forces you to JSON-escape it, a known source of JSON parsing errors; set\n"
                "it only when the body has no usable H1."),
            record::optional<&WritePageArgs::tier>("tier").says(
                "Tier (`working`, `episodic`, `semantic`, `procedural`). Default semantic."),
            record::defaulted<&WritePageArgs::tags>("tags").says("Tags to attach to the page."),
            record::defaulted<&WritePageArgs::pinned>("pinned").says(
                "Pin the page so the decay sweep skips it."),
            record::optional<&WritePageArgs::project>("project").says(
                "Project to write into. Session-aware clients may omit it for the current\n"
                "project; static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call. Omit it with `scope: \"global\"`. A name that\n"
                "does not exist yet is created."),
            record::optional<&WritePageArgs::project_id>("project_id")
                .says("Stable id of an existing project. Requires `workspace`, is mutually\n"
                      "exclusive with `project` and `scope`, and never creates a project."),
            record::optional<&WritePageArgs::workspace>("workspace")
                .says("Workspace to write into. Only honoured together with an explicit\n"
                      "`project`; created if it doesn't exist. Session-aware clients may omit\n"
                      "both for the current project; static MCP clients must pass both. Omit\n"
                      "both when `scope: \"global\"`."),
            record::optional<&WritePageArgs::scope>("scope").says(
                "Set to `\"profile\"` to add a standing preference to the cross-project\n"
                "profile (the path is placed under `profile/`; every project receives\n"
                "it as a default), or to `\"global\"` to write the reserved `_global`\n"
                "preferences scope directly. Both are unioned into default `memory_query`\n"
                "reads. Cannot be combined with `workspace`/`project`."),
            record::optional<&WritePageArgs::expires_at>("expires_at")
                .says("Optional TTL: RFC3339 instant (`2026-09-01T12:00:00Z`) or bare\n"
                      "date (`2026-09-01` = end of that day, UTC). After this instant\n"
                      "the page is hidden from search/recent/briefing and hard-deleted\n"
                      "by the next forget sweep. Omit for pages that never expire."),
            record::optional<&WritePageArgs::session_id>("session_id")
                .says("Optional session this page was written from. The session must belong to\n"
                      "the project the page is written to. The page records it as evidence, and\n"
                      "a pinned page is not overwritten. Writing `sessions/<session_id>.md` also\n"
                      "stamps the session-page frontmatter and marks the session's pending\n"
                      "consolidation job completed, so that you can write the session page with\n"
                      "your own model. Not combinable with `scope`."),
            record::optional<&WritePageArgs::expected_page_id>("expected_page_id")
                .says("Write only if this is still the page's latest version id (the\n"
                      "`page_id` that `memory_read_page` or an earlier write returned). If\n"
                      "someone changed the page since, nothing is written and the call fails\n"
                      "with `reason: \"precondition_failed\"` and the current id. Omit for a\n"
                      "normal write. Not combinable with `create_only`."),
            record::defaulted<&WritePageArgs::create_only>("create_only")
                .says("Write only if no page exists at `path` yet; otherwise fail with\n"
                      "`reason: \"precondition_failed\"`. Not combinable with\n"
                      "`expected_page_id`."),
        }));
    return table;
  }
};

// Three outcomes: no session named gives an empty result, a malformed id throws, and a valid id
// throws as well if a scope is given. The scope is examined last, so a call without a session may
// use one freely.
std::optional<Uuid> session_id(const WritePageArgs& args) {
  const auto text = given(args.session_id);
  if (!text) return std::nullopt;
  const auto id = Uuid::parse(*text);
  if (!id) throw Error(Error::invalid_params, "invalid uuid: " + *text);
  if (given(args.scope)) {
    throw Error(Error::invalid_params,
                "session_id cannot be combined with scope; a session belongs to one project");
  }
  return id;
}

// The page that the caller is about to replace, as far as they don't say that they know it.
std::optional<pages::Page> unseen_page(const WikiFile& page, const std::optional<pages::Seen>& seen,
                                       const ToolContext& context) {
  // A caller who stated what they expect has the write checked against that, so there is no page
  // to point out to them. An empty result therefore doesn't prove that the path is free.
  if (seen) return std::nullopt;
  return context.store.read([&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
}

// Of a page of the profile, sessions are told one line.
std::optional<std::string> digest_warning(const PageWrite& page) {
  // An explicit title wins; otherwise it is derived from frontmatter, body and path, so the entry
  // is judged by the title it will carry.
  const auto entry = ProfileEntry::of(
      page.path, page.title ? *page.title : page_title(page.frontmatter, page.body, page.path),
      page.body, page.frontmatter);
  // Counts bytes, not characters, so text beyond ASCII reaches the bound sooner. A summary of
  // exactly most_told bytes still fits and gives no warning.
  if (!entry || entry->summary.size() <= ProfileEntry::most_told) return std::nullopt;
  return fmt::format(
      "The session-start profile digest shows only the first {} bytes of this entry's {}-byte "
      "statement. Set a shorter summary to keep the whole rule visible.",
      ProfileEntry::most_told, entry->summary.size());
}

json::Value write_page(const WritePageArgs& args, ToolContext& context) {
  // The checks of the arguments down to the tier come before project_to_write, which may create a
  // project. A mistyped tier or session id thus fails before a project comes into being for it.
  const auto seen = seen_page(args.expected_page_id, args.create_only);
  const auto cited = session_id(args);
  // The test of cited comes first for a reason: two empty optionals compare equal, so an ordinary
  // page written without a session would otherwise count as a session page. The path is the one
  // the caller wrote, before it is resolved.
  const bool is_session_page = cited && page_path::session_of(args.path) == cited;
  // Only a missing tier is replaced by a default, episodic for a session page and semantic for
  // others; a given but unknown one is refused below. The error there can read args.tier because
  // both defaults are valid names.
  const auto tier =
      record::find<Tier>(args.tier.value_or(is_session_page ? "episodic" : "semantic"));
  if (!tier)
    throw Error(Error::invalid_params,
                fmt::format("unknown tier: {}; pass working, episodic, semantic or procedural",
                            text::shortened_to_characters(*args.tier, 60)));
  PageWrite page = page_from(args, *tier);

  const PageProject project = project_to_write(
      {args.workspace, args.project, args.project_id, args.scope}, context, {.creates = true});
  // Needs its name: an unnamed temporary would be gone at the end of this line, while this one
  // lives until the function returns or throws, and so covers the write.
  const scope::NewProjectGuard guard(context.store, project.scope);
  page.scope = project.scope.ids;
  // The path is first placed within the project and then checked for being changeable. From here
  // on page.path may differ from args.path, and the later steps use the resolved one.
  page.path = changeable_path(project.scope.ids, project.path_of(page.path, context), "write", context);
  check_profile_fields(page, project);
  std::optional<sessions::Session> session;
  // A cited session replaces the page's evidence, and trust is then left as page_from set it;
  // without a session it is the trust that gets set. The session is fetched with the resolved
  // project and path, so this can't move above them.
  if (cited) {
    session = cited_session(*cited, project, page.path, context);
    page.evidence = {{PageEvidenceKind::session, cited->text(), {}, true}};
    if (is_session_page) {
      // Changes the frontmatter and must come before digest_warning and write, which both read the
      // page.
      stamp(page.frontmatter, *session);
      entitle(page, *session, context);
    }
  } else {
    page.trust = trust_in(context);
  }

  // Keeps its own scope and path, because page is moved away by the write while the checkpoint,
  // the answer and the similar pages still need them.
  const WikiFile file{page.scope, page.path};
  const auto warning = project.is_profile ? digest_warning(page) : std::nullopt;
  // Has to be read before the write; afterwards the latest version at this path would be the one
  // just written.
  const auto replaced = unseen_page(file, seen, context);
  // Two ways to learn the same thing. If the caller stated an expectation, the page is new when
  // that holds no latest version; otherwise it is new when the lookup found nothing to replace.
  const bool is_new = seen ? !seen->latest : !replaced;
  // An empty topic switches off the search for similar pages at the end, so profile entries and
  // rewrites of existing pages go without it.
  const std::string topic = !project.is_profile && is_new ? topic_of(page) : std::string();
  // The caller is told only if old text was lost. If the old body is "A" and the new one "A, then
  // B", the old text is still there and nothing is said; "B" alone brings the hint. Trimming keeps
  // a differing final line break from counting as a loss, and a blank old body is found in any
  // text.
  const bool is_told = replaced && !is_session_page && page.body.find(text::trim(replaced->body)) == std::string::npos;
  // Looks at the body while page still holds it; after the move below there would be nothing
  // dependable to examine.
  const auto redacted = redactions(page.body, context);
  const Uuid version = write(std::move(page), seen, context);
  // Follows the write, so a write that throws leaves the consolidation unsettled. The session is
  // set here, as is_session_page implies a cited one.
  if (is_session_page) settle_consolidation(*session, context);
  // The checkpoint is made while the answer is built, after the page is written, and its message
  // carries the resolved path.
  json::Object answer{{"page_id", version.text()},
                      {"path", file.path},
                      {"checkpoint", checkpoint("memory_write_page: " + file.path, context)}};
  if (project.scope.is_new_project) answer["created_project"] = project.scope.label();
  if (is_told)
    answer["replaced"] = {{"page_id", replaced->id.text()},
                          {"hint", "this path had a page with another text, which is gone from it now; unless your user "
                                   "wanted that, bring it back with memory_restore_page and patch it"}};
  if (redacted) answer["redacted"] = *redacted;
  if (project.warning) answer["manifest_warning"] = *project.warning;
  if (warning) answer["digest_warning"] = *warning;
  // Runs after the write and gets the page's own file along with the topic. The key is added only
  // if something similar turned up.
  if (!topic.empty()) {
    if (json::Array similar = similar_pages(file, topic, context); !similar.empty())
      answer["similar_existing_pages"] = std::move(similar);
  }
  return answer;
}

}  // namespace

Tool memory_write_page() {
  // Declared as reaching out and not as a reading tool, unlike memory_resolve_write_target, which
  // only looks up a destination.
  return Tool::of<WritePageArgs>("memory_write_page", "Write memory page", {.reaches_out = true},
                                 write_page);
}

}  // namespace orvane::mcp
