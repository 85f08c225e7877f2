/*
 * Stores a handoff that a later session can pick up, creating the project if it does not exist. An
 * Editor passes the summary and the lists through the sanitizer, cuts them to fixed limits and
 * records per field what was lost. The record then gets its owner, the calling agent and a
 * directory before admission is asked and the row is inserted. The Editor has to process the
 * fields before its account is read, because the answer reports truncation from it.
 */
#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/clip.h"
#include "mcp/handoff_tools.h"
#include "mcp/page_tools.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

using Texts = std::vector<std::string>;

struct HandoffBeginArgs {
  std::string summary;
  // An empty list passes through the Editor unchanged and leaves no entry in the truncation
  // account.
  Texts open_questions;
  Texts next_steps;
  Texts files_touched;
  std::optional<std::string> cwd;
  std::optional<bool> shared;
  std::optional<std::string> project;
  std::optional<std::string> workspace;

  static const record::Table& table() {
    using A = HandoffBeginArgs;
    static const auto table = record::Table::of<A>(
        "HandoffBeginArgs",
        {
            record::required<&A::summary>("summary").says(
                "Short prose summary of where the session left off. Capped at 3000 chars."),
            record::defaulted<&A::open_questions>("open_questions")
                .says("Questions the next agent should resolve. Each item is capped at\n"
                      "1500 chars; the list keeps at most 20 items and 6000 chars, counting\n"
                      "one separator char between items and the marker on a clipped item."),
            record::defaulted<&A::next_steps>("next_steps")
                .says("Suggested next steps. Each item is capped at 1500 chars; the list keeps\n"
                      "at most 20 items and 6000 chars, counting one separator char between\n"
                      "items and the marker on a clipped item."),
            record::defaulted<&A::files_touched>("files_touched")
                .says("Files touched during the session. Each entry is capped at 512 chars;\n"
                      "the list keeps at most 20 entries and 4096 chars, counting one\n"
                      "separator char between entries and the marker on a clipped entry."),
            record::optional<&A::cwd>("cwd").says(
                "Working directory at the time of handoff. Recorded on the handoff and\n"
                "used to scope AUTOMATIC session-end handoffs by path boundary. A handoff\n"
                "created through this tool is project-wide, so `cwd` does not narrow who\n"
                "receives it — ownership does."),
            record::optional<&A::shared>("shared").says(
                "Publish the handoff to everyone in the project instead of keeping it for\n"
                "you. By default a handoff belongs to the operator that created it, so that\n"
                "on a shared server a teammate's session cannot consume it by accident. Set\n"
                "this when you want to pass the baton to whoever picks the project up next."),
            record::optional<&A::project>("project").says(
                "Project to scope the handoff to. Session-aware clients may omit it for\n"
                "the current project. Static MCP clients must pass it together with\n"
                "`workspace` for every project-scoped call. When set to a name that\n"
                "doesn't exist yet, the project is **created**."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to scope the handoff to, together with `project`; created if it\n"
                      "doesn't exist. Session-aware clients may omit both for the current\n"
                      "project; static MCP clients must pass both. Missing explicit scope can\n"
                      "route a cross-workspace handoff to the wrong project."),
        });
    return table;
  }
};

// In characters.
constexpr std::size_t longest_summary = 3000;
constexpr std::size_t most_items = 20;

// Budget for one list, in code points: item caps a single entry, list caps the entries together
// with one separator between neighbours, and item_name is the label handed to clip.
struct ListLimits {
  std::size_t item;
  std::size_t list;
  std::string_view item_name;
};
// The list cap is reached long before twenty full entries: three notes of 1500 use 4502 with two
// separators, and a fourth would need 6003.
constexpr ListLimits of_notes{1500, 6000, "handoff item"};
// Seven entries of 512 use 3590 with six separators; an eighth would need 4103, so it is dropped.
constexpr ListLimits of_files{512, 4096, "handoff file"};

// Takes secrets out of the texts, cuts them to what the next agent can be expected to read, and
// keeps an account of what is gone. Secrets first: half of one is not recognised.
class Editor {
 public:
  explicit Editor(const Sanitizer& sanitizer) : sanitizer_(sanitizer) {}

  // Length is measured after cleaning, so original_chars describes the sanitized text, not the
  // caller's input. A cleaned text of 3200 code points is reported as 3200 original and 3000
  // stored; one of exactly 3000 is not reported.
  std::string summary(std::string_view given) {
    const std::string clean = sanitizer_.clean(given);
    const std::size_t length = text::count_code_points(clean);
    if (length > longest_summary)
      cut_["summary"] = {{"original_chars", length}, {"stored_chars", longest_summary}};
    return clip(clean, longest_summary, "handoff summary");
  }

  // Keeps a leading run of the items in their given order and drops everything from the first one
  // that does not fit.
  Texts list(std::string_view field, const Texts& given, const ListLimits& limits) {
    Texts kept;
    std::size_t used = 0, original_chars = 0, stored_chars = 0;
    bool has_room = true;
    for (const std::string& item : given) {
      const std::string clean = sanitizer_.clean(item);
      const std::size_t length = text::count_code_points(clean);
      // Counted for dropped items too, which is why the loop goes on after the room has run out.
      original_chars += length;
      std::string clipped = clip(clean, limits.item, limits.item_name);
      const std::size_t with_it = used + text::count_code_points(clipped) + (kept.empty() ? 0 : 1);
      // Once false it stays false, so a short item after a rejected long one is dropped as well
      // and the kept items have no gap.
      has_room = has_room && kept.size() < most_items && with_it <= limits.list;
      if (!has_room) continue;
      kept.push_back(std::move(clipped));
      used = with_it;
      // Counts original text without the clip marker: a note of 1600 adds 1600 to original_chars
      // and 1500 here.
      stored_chars += std::min(length, limits.item);
    }
    // Taken before the notice is appended, so the notice does not count as a stored item.
    const std::size_t stored_items = kept.size();
    // Both comparisons are needed: with 20 short items and an empty 21st, the characters agree but
    // one item was dropped.
    if (stored_chars == original_chars && stored_items == given.size()) return kept;

    cut_[field] = {{"original_items", given.size()},
                   {"stored_items", stored_items},
                   {"original_chars", original_chars},
                   {"stored_chars", stored_chars}};
    // There must be room for a separator and at least one character, which also keeps the unsigned
    // subtraction below from wrapping. With 5999 of 6000 used, no notice is added.
    if (stored_items < given.size() && used + 1 < limits.list) {
      kept.push_back(fmt::format("[handoff {} truncated; {} additional item(s) omitted]", field,
                                 given.size() - stored_items));
      // resize works on bytes, which equal characters here because the notice and the field names
      // passed in are plain ASCII.
      kept.back().resize(std::min(kept.back().size(), limits.list - used - 1));
    }
    return kept;
  }

  const json::Object& cut() const { return cut_; }

 private:
  // Held by reference, so the sanitizer must outlive the Editor; begin passes the one from its
  // context.
  const Sanitizer& sanitizer_;
  // Keyed by field name. A field that was stored whole has no entry, so an empty object means that
  // nothing was cut.
  json::Object cut_;
};

json::Value begin(const HandoffBeginArgs& args, ToolContext& context) {
  // It would take the place of what the session leaves by itself.
  if (text::is_blank(args.summary)) {
    throw Error(Error::invalid_params,
                "the summary is blank: say in 2-3 short sentences where the session left off");
  }
  const PageProject project =
      project_to_write({args.workspace, args.project}, context, {.creates = true});
  const ResolvedScope& scope = project.scope;
  // A named local, so it lives until begin returns or throws and spans the editing, the admission
  // and the insert.
  const scope::NewProjectGuard guard(context.store, scope);
  Editor editor(context.sanitizer);
  handoffs::NewHandoff handoff{
      .scope = scope.ids,
      .from_agent = AgentKind::other,
      .summary = editor.summary(args.summary),
      .open_questions = editor.list("open_questions", args.open_questions, of_notes),
      .next_steps = editor.list("next_steps", args.next_steps, of_notes),
      .files_touched = editor.list("files_touched", args.files_touched, of_files)};
  // A shared handoff keeps the default owner. Otherwise the operator's identity key is stored,
  // provided the server tells operators apart.
  if (!args.shared.value_or(false))
    handoff.owner = context.auth.distinguishes_operators() ? context.caller.actor.identity_key().value_or("") : "";
  const CallingAgent agent =
      context.store.read([&](db::Connection& db) { return calling_agent(db, scope.ids, context); });
  handoff.from_agent = agent.kind;
  handoff.from_session = agent.session;
  // A path that the sanitizer would alter is not stored in altered form, since it would no longer
  // name the real directory. The agent's own directory is used instead, as it is when cwd is
  // missing.
  const bool is_clean = args.cwd && context.sanitizer.clean(*args.cwd) == *args.cwd;
  handoff.directory = is_clean ? args.cwd : agent.directory;

  // Admission precedes the insert, and notify runs only after the write has returned an id.
  const AdmissionContext admitted = admit(AdmissionOp::handoff_begin, scope, context);
  const Uuid id = context.store.write("insert_handoff", [&](db::Connection& db) {
    return handoffs::begin(db, handoff, now_micros());
  });
  context.admission.notify(admitted);

  json::Object answer = {{"handoff_id", id.text()}};
  // Both keys are left out when the fields were stored whole, so their presence is the signal that
  // text was lost.
  if (!editor.cut().empty()) {
    answer["truncated"] = true;
    answer["truncated_fields"] = editor.cut();
  }
  if (scope.is_new_project) answer["created_project"] = scope.label();
  if (project.warning) answer["manifest_warning"] = *project.warning;
  return answer;
}

}  // namespace

Tool memory_handoff_begin() {
  return Tool::of<HandoffBeginArgs>("memory_handoff_begin", "Begin handoff", {.reaches_out = true},
                                    begin);
}

}  // namespace orvane::mcp
