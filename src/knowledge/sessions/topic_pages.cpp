/*
 * Turns the pages that a model proposes after a session into writes, deciding for each its title,
 * kind and path and whether it may be written at all. acceptable() passes the proposals one by one
 * to Acceptance, which looks for a page on the same subject, checks the path against the store and
 * the proposals accepted so far, and builds a guarded write. Links are repaired at the end, once
 * all accepted paths are known. A proposal turned down on the way is reported with a reason. The
 * tables at the bottom describe the form of the model's answer.
 */
#include "knowledge/sessions/topic_pages.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>
#include <set>

#include "base/log.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "core/page_metadata.h"
#include "core/page_path.h"
#include "core/title_key.h"
#include "core/topic_words.h"
#include "knowledge/consent.h"
#include "knowledge/sessions/additions.h"
#include "knowledge/sessions/link_guard.h"
#include "knowledge/sessions/page.h"
#include "knowledge/sessions/page_slug.h"
#include "knowledge/whose_page.h"
#include "store/pages/listing.h"
#include "wiki/links.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

constexpr std::string_view rules = "_rules/";

bool is_slot(std::string_view path) {
  return path.starts_with(page_path::slots);
}

class Acceptance {
 public:
  // Indexes the pages that a proposal may be led to by its title. Session pages and reserved
  // folders other than the rules stay out, so an equal title cannot steer a proposal into them. Of
  // several pages with the same title key, the first listed wins.
  Acceptance(db::Connection& db, const TopicContext& context) : db_(db), context_(context) {
    for (pages::Heading& heading : pages::headings(db, context.session.scope))
      if (!heading.path.starts_with("sessions/") &&
          (!heading.path.starts_with('_') || heading.path.starts_with(rules)))
        homes_.emplace(title_key(heading.title), std::move(heading.path));
  }

  // The steps depend on each other: the title decides the path of a rule, that path decides
  // whether the rule has to wait, and this in turn decides the final kind and path.
  void consider(const TopicPage& page) {
    const std::string title = text::is_blank(page.title)
                                  ? page_title({}, page.body_markdown, page.path)
                                  : usable_title(page.title);
    // Either the kind or the folder makes it a rule, so a page aimed at the rules folder is held
    // to the checks for rules whatever kind it claims.
    const bool is_rule = page.kind == TopicKind::rule || page.path.starts_with(rules);
    // The path proposed for a rule is not used; its file is named after its title.
    const std::string rule =
        is_rule ? home_of(fmt::format("{}{}.md", rules, page_slug(title)), title, true) : "";
    const bool is_refused_rule = is_rule && must_wait(page, title, rule);
    // Turning it into a gotcha would only repeat a rule that already stands.
    if (is_refused_rule && is_told(rule, title)) {
      accepted_.left_out.push_back({page.path, "a rule says so already"});
      return;
    }
    // A rule that has to wait is not lost: it is kept as a gotcha, named after the same title, so
    // what the session learned can still be found.
    const TopicKind kind = is_refused_rule ? TopicKind::gotcha
                           : is_rule       ? TopicKind::rule
                                           : page.kind;
    std::string path = is_refused_rule ? fmt::format("gotchas/{}.md", page_slug(title))
                       : is_rule       ? rule
                                       : page_path::of_proposal(page.path);
    // Slots keep fixed paths and are not looked up by title. One that this session may not write
    // becomes an empty path, which fault_of() turns into a reason.
    if (is_slot(path))
      path = page_path::for_writing(path, context_.own_slots).value_or("");
    else if (path != page_path::of_session(context_.session.id) && kind != TopicKind::rule)
      path = home_of(std::move(path), title, false);
    if (is_refused_rule)
      log_consolidator.warn("a rule that has to wait for a person; downgraded to gotchas/",
                            {{"session", context_.session.id.text()}, {"downgraded_path", path}});
    if (const std::string_view fault = fault_of(path, title); !fault.empty()) {
      accepted_.left_out.push_back({page.path, std::string(fault)});
      return;
    }
    // Other pages of the batch may link to the path that the model chose, so the move is noted for
    // take(). It is noted only for accepted pages, as nothing will stand at the new path of a
    // refused one.
    if (const auto named = wiki_link_path(page.path); named && *named != path)
      moved_[*named] = path;
    // Only now, after the checks: fault_of() would otherwise find the page in conflict with
    // itself.
    paths_.insert(path);
    accepted_.writes.push_back(write_of(page, kind, title, std::move(path)));
  }

  // Empties accepted_, so it is to be called once, after the last consider().
  AcceptedPages take() {
    std::set<std::string> arriving;
    // All paths are gathered first, so that a link to a page later in the batch, which is not
    // stored yet, is not taken for a dead one.
    for (const GuardedWrite& write : accepted_.writes) arriving.insert(write.page.path);
    for (GuardedWrite& write : accepted_.writes) {
      PageWrite& page = write.page;
      // Links are moved before dead ones are removed; in the other order, a link to a proposed
      // path would go before it could be led to the real one.
      if (!moved_.empty()) page.body = retarget_wiki_links(page.body, moved_);
      remove_dead_links(db_, page.scope, page.path, page.body, page.frontmatter, arriving);
    }
    for (const auto& [path, reason] : accepted_.left_out)
      log_consolidator.warn("skipped consolidation page update",
                            {{"path", path}, {"reason", reason}});
    return std::move(accepted_);
  }

 private:
  bool must_wait(const TopicPage& page, const std::string& title, const std::string& path) const {
    // Where only tools spoke, or the context demands it, the wording of the rule makes no
    // difference.
    if (context_.is_by_tools_alone || context_.rules_must_wait) return true;
    return reason_to_wait(db_, context_.session.scope, {context_.session},
                          {.path = path,
                           .title = title,
                           .body = page.body_markdown,
                           .is_rule = true,
                           .words = {.statement = title, .texts = {page.body_markdown}}})
        .has_value();
  }

  bool is_told(const std::string& path, const std::string& title) const {
    const auto rule = pages::latest(db_, context_.session.scope, path);
    return rule && name_the_same(rule->title, title);
  }

  // The page that tells of the same thing, wherever somebody has moved it. Else the path, unless
  // another thing has it: short names meet all the time.
  std::string home_of(std::string path, const std::string& title, bool is_rule) const {
    // A match counts only within the same group: an ordinary page is not led into the rules folder
    // by an equal title, nor a rule out of it.
    if (const auto home = homes_.find(title_key(title));
        home != homes_.end() && home->second.starts_with(rules) == is_rule)
      return home->second;
    // Rules are also compared by meaning of title, not just by key, so that a reworded rule
    // updates the one that exists.
    if (is_rule)
      for (const auto& [other, home] : homes_)
        if (home.starts_with(rules) && say_the_same(other, title)) return home;
    // A stored page with the same title key does not make the path taken: the proposal is an
    // update of it. With another title, "gotchas/cache.md" becomes "gotchas/cache-", the hash of
    // the title and ".md".
    const auto present = pages::latest(db_, context_.session.scope, path);
    const bool is_taken =
        paths_.contains(path) || (present && title_key(present->title) != title_key(title));
    if (!is_taken || !path.ends_with(".md")) return path;
    return fmt::format("{}-{}.md", path.substr(0, path.size() - 3), title_hash(title));
  }

  // Why nothing may be written there. Empty where something may.
  std::string_view fault_of(const std::string& path, const std::string& title) const {
    if (path.empty()) return "it is somebody else's slot";
    if (page_path::fault(path)) return "its path is invalid";
    // All are written or none: one that can't be would take the others with it.
    if (path.find(".md/") != path.npos) return "its folder has the name of a page";
    const auto is_same_file = [&](const std::string& other) {
      return page_path::key(other) == page_path::key(path);
    };
    // Catches two proposals that home_of() led to the same existing page; otherwise the second
    // would overwrite the first.
    if (std::ranges::any_of(paths_, is_same_file)) return "another update has its path";
    if (pages::twin(db_, context_.session.scope, path))
      return "another page has this path but for letter case or accents";
    const bool is_own = path == page_path::of_session(context_.session.id);
    if (path.starts_with("sessions/") && !is_own) return "it sums up another session";
    // What is in the other folders steers the server, or was made by it.
    if (path.starts_with('_') && !is_slot(path) && !path.starts_with(rules))
      return "its folder is reserved";
    const auto present = pages::latest(db_, context_.session.scope, path);
    // An invariant slot can be created but not changed afterwards, while a state slot can be
    // rewritten.
    if (is_slot(path)) {
      if (context_.is_by_tools_alone) return "nobody but tools asked for it";
      return present && slot_kind(db_, *present) == SlotKind::invariant ? "the slot is invariant"
                                                                        : "";
    }
    // With no page there, the session's own page is free to be written, and other paths still
    // depend on refusal().
    if (!present)
      return is_own ? ""
                    : refusal(db_, context_.session.scope, {context_.session}, path, title)
                          .value_or("");
    if (present->pinned) return "the existing page is pinned";
    // The session's own page is judged by is_own_work(), which knows the session; other pages may
    // be replaced only if a model alone wrote them.
    const bool is_somebodys =
        is_own ? is_own_work(db_, context_.session, *present) : !is_by_model_alone(db_, *present);
    return is_somebodys ? "a person or an agent wrote the page" : "";
  }

  GuardedWrite write_of(const TopicPage& page, TopicKind kind, const std::string& title,
                        std::string path) const {
    const sessions::Session& session = context_.session;
    const auto seen = context_.seen.find(path);
    // Looked up by the final path, not the proposed one, as the condition has to concern the page
    // that will be written. A path that the context has not seen gives an empty value.
    GuardedWrite write{
        .only_if =
            pages::Seen{seen == context_.seen.end() ? std::nullopt : std::optional(seen->second)}};
    const std::vector<PageEvidence> evidence = {
        {PageEvidenceKind::session, session.id.text(), context_.covered}};
    // The session's page is built by page_write() and returns early, so it gets neither a kind nor
    // a merge with what is stored.
    if (path == page_path::of_session(session.id)) {
      write.page = page_write(db_, session,
                              {title, page.body_markdown, page.tags, page.summary, page.relations});
      write.page.evidence = evidence;
      return write;
    }
    json::Object frontmatter = {{"title", title}, {"kind", record::name(kind)}};
    if (auto summary = usable_summary(page.summary, title))
      frontmatter["summary"] = *std::move(summary);
    if (const auto tags = usable_tags(page.tags); !tags.empty())
      frontmatter["tags"] = record::to_json(tags);
    if (const auto entities = normalize_entities(page.entities); !entities.empty())
      frontmatter["entities"] = record::to_json(entities);
    if (is_slot(path)) frontmatter["slot_kind"] = record::name(page.slot_kind);
    frontmatter["relations"] = record::to_json(page.relations);
    frontmatter["consolidated"] = true;
    write.page = {.scope = session.scope,
                  .path = std::move(path),
                  .body = page.body_markdown,
                  .title = title,
                  .frontmatter = std::move(frontmatter),
                  .tier = page.tier,
                  .keeps_properties = true,
                  .evidence = evidence,
                  .trust = TrustClass::model_generated};
    // Slots are replaced as a whole. The path is read from the write because the local one has
    // been moved from.
    if (!is_slot(write.page.path)) keep_what_others_taught(write.page);
    return write;
  }

  // Decides between replacing the stored text and adding to it. If its evidence names this session
  // alone, the new text replaces it, so a second run does not pile up. If it names this session
  // and another, the texts are merged, this session's old entries give way to the new one, and the
  // other's are carried over.
  void keep_what_others_taught(PageWrite& page) const {
    const auto present = pages::latest(db_, page.scope, page.path);
    if (!present) return;
    const std::string own = context_.session.id.text();
    std::vector<PageEvidence> before = page_evidence::of_version(db_, present->id);
    // A file that was moved or read back names no session: others may have taught it.
    const bool is_its_own = std::erase_if(before, [&](const PageEvidence& entry) {
                              return entry.source_id == own;
                            }) > 0;
    if (is_its_own && before.empty()) return;
    page.body = with_additions(present->body, page.body);
    // The merged text still holds older words, so this write must not raise the trust that they
    // had.
    page.is_trusted_no_more_than_before = true;
    std::ranges::move(before, std::back_inserter(page.evidence));
  }

  db::Connection& db_;
  const TopicContext& context_;
  AcceptedPages accepted_;
  std::set<std::string> paths_;               // of the accepted ones
  std::map<std::string, std::string> homes_;  // of pages, by the keys of their titles
  std::map<std::string, std::string> moved_;  // where links of the model mean to lead
};

}  // namespace

// A kind recorded in the slot decides. Without a valid one, a slot that a model alone wrote may
// change, and one that somebody else had a hand in may not.
SlotKind slot_kind(db::Connection& db, const pages::Page& slot) {
  const auto said = record::find<SlotKind>(json::text_of(slot.frontmatter, "slot_kind"));
  return said.value_or(is_by_model_alone(db, slot) ? SlotKind::state : SlotKind::invariant);
}

AcceptedPages acceptable(db::Connection& db, const TopicPages& pages, const TopicContext& context) {
  constexpr std::size_t most = 5;
  Acceptance acceptance(db, context);
  // Goes in the model's order, so of two proposals for one path the earlier gets it. Those after
  // the fifth are not looked at and do not appear among the ones left out.
  for (std::size_t i = 0; i < std::min(most, pages.updates.size()); ++i)
    acceptance.consider(pages.updates[i]);
  return acceptance.take();
}

// The unnamed parameter only selects the overload. The table is built on the first call and lives
// on, so the reference stays valid.
const record::Names& names_of(TopicKind) {
  using enum TopicKind;
  static const record::Names names(
      "PageKind",
      {
          {rule, "rule", {}, "Project-wide constraint or convention."},
          {decision, "decision", {}, "The project chose X over Y."},
          {gotcha, "gotcha", {}, "A failure mode or surprise worth remembering."},
          {procedure, "procedure", {}, "A reusable multi-step workflow or operating procedure."},
          {fact, "fact", {}, "Anything that doesn't fit a stronger category."},
      });
  return names;
}

const record::Names& names_of(SlotKind) {
  using enum SlotKind;
  static const record::Names names(
      "SlotKind",
      {
          {invariant, "invariant", {}, "Stable context or preference. High write resistance."},
          {state, "state", {}, "Mutable current-state slot."},
      });
  return names;
}

// Says which fields the model must give and which may be missing. The descriptions are part of the
// schema, so changing their wording changes what the model is told. The slot kind is asked for on
// any page, but write_of() uses it for slots alone.
const record::Table& TopicPage::table() {
  using P = TopicPage;
  static const auto table =
      record::Table::of<P>(
          "ConsolidatedPageUpdate",
          {
              record::required<&P::path>("path").says(
                  "Relative wiki path (`concepts/foo.md`, `decisions/0001.md`, …)."),
              record::required<&P::tier>("tier").says(
                  "Tier classification: working, episodic, semantic, or procedural."),
              record::defaulted<&P::kind>("kind").says("Semantic classification."),
              record::required<&P::title>("title").says("New page title."),
              record::required<&P::body_markdown>("body_markdown").says("New markdown body."),
              record::optional<&P::summary>("summary").says(
                  "One plain sentence describing the page. No heading, bullet, list item, or "
                  "repeated title. Omit rather than guess."),
              record::defaulted<&P::tags>("tags").says("Optional tags surfaced into frontmatter."),
              record::defaulted<&P::slot_kind>("slot_kind")
                  .says(
                      "Write-regime hint for `_slots/*.md` updates. Ignored for non-slot\npaths."),
              record::defaulted<&P::entities>("entities")
                  .says("Salient nouns this page is about — the specific technologies,\n"
                        "components, services, and files the content names."),
              record::defaulted<&P::relations>("relations").says("Typed edges to existing pages."),
          })
          .says("One update inside a multi-page consolidation batch.");
  return table;
}

// The rationale may be missing, and nothing here decides by it; the list of updates is required.
const record::Table& TopicPages::table() {
  static const auto table = record::Table::of<TopicPages>(
      "ConsolidatedBatch",
      {
          record::required<&TopicPages::updates>("updates").says("Pages to create / update."),
          record::defaulted<&TopicPages::rationale>("rationale")
              .says("Brief note about *why* this batch was produced."),
      });
  return table;
}

}  // namespace orvane::knowledge
