// The half of Wiki that follows people: what they write into its files becomes versions of pages.
#include <algorithm>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "core/page_metadata.h"
#include "core/page_origin.h"
#include "core/page_path.h"
#include "core/session_page.h"
#include "store/learning/profile.h"
#include "store/pages/profile_ledger.h"
#include "store/pages/trust.h"
#include "store/people/ownership.h"
#include "store/people/users.h"
#include "store/sessions/consolidation_queue.h"
#include "store/sessions/sessions.h"
#include "wiki/errors.h"
#include "wiki/links.h"
#include "wiki/page_files.h"
#include "wiki/wiki.h"

namespace orvane {

using wiki::file_of;

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

// Files from before there was core/page_origin.h show only by what they are whether the server made
// them. They may repeat what a tool said, unless it was never asked for.
static TrustClass trust_by_kind(const json::Value& frontmatter) {
  for (const char* name : {"consolidated", "auto_improve_run_id", "bootstrapped_at"})
    if (json::find(frontmatter, name) && json::text_of(frontmatter, "consolidated_by").empty())
      return TrustClass::tool_result;
  const bool is_by_server = !json::text_of(frontmatter, "session_id").empty() ||
                            !json::text_of(frontmatter, "generated_by_model").empty() ||
                            json::text_of(frontmatter, profile_writer_key) == profile_writer;
  return is_by_server ? TrustClass::model_generated : TrustClass::operator_authored;
}

static std::optional<Uuid> named_author(db::Connection& db, const json::Value& frontmatter) {
  const json::Value* person = json::find(frontmatter, "last_modified_by");
  return person ? users::find(db, json::text_of(*person, "username")) : std::nullopt;
}

// A session that only its page knows, as after the loss of the database, is its owner's. It would be everybody's else.
static void restore_session(db::Connection& db, const pages::NewPage& page) {
  const auto id = page_path::session_of(page.path);
  if (!id || json::text_of(page.frontmatter, "session_id") != id->text() || sessions::find(db, *id))
    return;
  const json::Value* made = json::find(page.frontmatter, "generated");
  const Micros at = parse_rfc3339(made ? json::text_of(*made, "at") : "").value_or(0);
  const auto owner = pages::owner_to_be(db, page);
  sessions::begin(db, {.id = *id,
                       .scope = page.scope,
                       .agent = parse_agent_kind(json::text_of(page.frontmatter, "agent")),
                       .owner = owner && !owner->empty() ? owner : owner_of_the_rest(db),
                       .started_at = std::min(session_page::began_at(page.body).value_or(at), at)});
  sessions::end(db, *id, std::nullopt, at, 0);
}

std::optional<ParsedPage> Wiki::read(const WikiFile& page) {
  const auto text = files_.read_page(file_of(page));
  if (!text) return std::nullopt;
  return clean(parse_page(*text));
}

ParsedPage Wiki::clean(ParsedPage page) const {
  sanitizer_.clean_texts(page.frontmatter);
  page.body = sanitizer_.clean(page.body);
  return page;
}

void Wiki::read_back(pages::NewPage& page, std::string_view text, std::string* fault) {
  ParsedPage parsed = clean(parse_page(text, fault));
  PageMetadata::read(page.path, parsed.frontmatter, fault);
  page.title = page_title(parsed.frontmatter, parsed.body, page.path);
  page.links = page_links(parsed.frontmatter, parsed.body, page.path);
  page.frontmatter = std::move(parsed.frontmatter);
  page.body = std::move(parsed.body);
}

bool Wiki::take_in(const WikiFile& place, std::optional<WikiFile> moved_from,
                   wiki::Departures* departures) {
  const std::string file = file_of(place);
  if (!moved_from && departures && !departures->is_empty()) {
    // What to lock is known only when the file was read.
    const auto page = read(place);
    if (page) moved_from = departures->take(place, page->body);
  }
  std::set<WikiFile> places = {place};
  if (moved_from) places.insert(*moved_from);
  const auto lock = locks_.lock(std::move(places));
  const auto text = files_.read_page(file);
  if (!text) return false;  // gone again
  history_.edits().add(file);

  std::string fault;
  pages::NewPage page{.scope = place.scope, .path = place.path, .is_by_hand = true};
  read_back(page, *text, &fault);
  const bool is_news = adopt(std::move(page), std::move(moved_from));
  if (fault.empty())
    files_.forget_fault(file);
  else
    files_.note_fault(file, fault);
  return is_news;
}

// Nobody looks for a page that was cut down or merged away. A person who writes more into its file
// leaves the marks there: they count only as long as the text is the one that they were set with.
static void forget_outdated_compaction(db::Connection& db, pages::NewPage& page) {
  const auto is_compacted = [](const json::Value& frontmatter) {
    const json::Value* const mark = json::find(frontmatter, "compacted");
    return mark && *mark == true;
  };
  if (!is_compacted(page.frontmatter)) return;
  const auto latest = pages::latest(db, page.scope, page.path);
  // A database that was lost has no earlier text to compare with. The file says whether somebody
  // changed it.
  const bool is_outdated = latest ? latest->body != page.body || !is_compacted(latest->frontmatter)
                                  : page_origin::is_marked(page.frontmatter) &&
                                        !page_origin::trust(page.frontmatter, page.body);
  if (!is_outdated) return;
  for (const std::string_view name : {"compacted", "merged_into"})
    page.frontmatter.get_object().erase(name);
}

bool Wiki::adopt(pages::NewPage page, std::optional<WikiFile> former) {
  const auto [project, moved] = store_.read([&](db::Connection& db) {
    forget_outdated_compaction(db, page);
    // A file that was renamed in its letter case alone.
    if (!former)
      if (auto twin = pages::twin(db, page.scope, page.path))
        former = WikiFile{page.scope, *std::move(twin)};
    if (former && files_.kind(file_of(*former)) != files::Kind::missing) former.reset();
    auto page_before = former ? pages::latest(db, former->scope, former->path) : std::nullopt;
    if (!page_before && !pages::latest_id(db, page.scope, page.path))
      page.author = named_author(db, page.frontmatter);
    const bool is_known = !page_before && pages::is_stored(db, page);
    return std::pair(is_known ? std::nullopt : std::optional(projects::require(db, page.scope)),
                     std::move(page_before));
  });
  if (!project) return false;
  // A text is trusted no more because somebody moved it.
  page.trust = moved ? moved->trust : trust_in(page);
  if (moved) page.moved_from = moved->id;
  manifests_.ensure(*project);
  const std::string path = page.path;
  try {
    store_.write("upsert_page_from_disk", [&](db::Connection& db) {
      // First: the two paths may be one for systems that ignore letter case.
      if (moved)
        pages::retire(db, former->scope, former->path, moved->id, "soft_delete_for_reconcile");
      restore_session(db, page);
      pages::write_from_disk(db, std::move(page));
    });
  } catch (const StoreError& error) {
    if (error.kind() != StoreError::Kind::session_purged) throw;
    log_wiki.debug("skipping a purged session page", {{"path", path}});
    return false;
  }
  return true;
}

void Wiki::keep_edits(const std::map<WikiFile, std::string>& texts, const std::string& message,
                      bool is_guarded) {
  if (texts.empty()) return;
  std::set<std::string> files;
  for (const auto& [place, text] : texts) files.insert(file_of(place));
  const bool is_kept = history_.keep(files, message);
  for (const auto& [place, text] : texts) {
    try {
      pages::NewPage page{.scope = place.scope, .path = place.path, .is_by_hand = true};
      std::string fault;
      read_back(page, text, &fault);
      adopt(std::move(page), {});
    } catch (const std::exception& error) {
      // Whoever asks for a certain state of the page cannot know this one.
      if (is_guarded || !is_kept) {
        throw WikiError(WikiError::Kind::io,
                        fmt::format("{} holds what somebody wrote by hand and cannot be read ({}); "
                                    "nothing was changed",
                                    place.path, error.what()));
      }
      log_wiki.warn("page file cannot be read; its text is kept in the history only",
                    {{"path", place.path}, {"error", error.what()}});
    }
  }
}

// Known texts come back with a checkout of an earlier state, or with other line ends. Texts of the
// server that its database does not know come from another machine, or from a moment before it was
// killed.
std::optional<TrustClass> Wiki::trust_in(const pages::NewPage& page) {
  const auto [known, is_new] = store_.read([&](db::Connection& db) {
    return std::pair(page_trust::of_known(db, page.scope, page.path, page.frontmatter, page.body),
                     !pages::latest_id(db, page.scope, page.path));
  });
  if (known) return known;
  if (const auto said = page_origin::trust(page.frontmatter, page.body)) return said;
  if (page_origin::is_marked(page.frontmatter))
    return TrustClass::operator_authored;  // changed since
  if (is_new) return trust_by_kind(page.frontmatter);
  return was_killed_ ? std::nullopt : std::optional(TrustClass::operator_authored);
}

bool Wiki::retire_missing(const WikiFile& page, const Uuid& version) {
  {
    const auto lock = locks_.lock({page});
    const auto removed =
        store_.read([&](db::Connection& db) { return pages::latest(db, page.scope, page.path); });
    if (files_.kind(file_of(page)) != files::Kind::missing || !retire_other(page, version))
      return false;
    files_.forget_fault(file_of(page));
    if (removed)
      store_.write("note_deleted_page",
                   [&](db::Connection& db) { note_unwanted(db, page, *removed); });
  }
  admission_.notify(context_of(page.scope, AdmissionOp::delete_page, {}), {.path = page.path});
  return true;
}

bool Wiki::retire_other(const WikiFile& page, const Uuid& version) {
  return store_.write("soft_delete_for_reconcile", [&](db::Connection& db) {
    if (pages::latest_id(db, page.scope, page.path) != version) return false;
    const Micros now = now_micros();
    profile_ledger::note_removed(db, page.scope, page.path, now);
    // No model writes the page again.
    if (const auto session = page_path::session_of(page.path))
      consolidation_queue::let_go(db, *session, now);
    return pages::retire(db, page.scope, page.path, version, "soft_delete_for_reconcile");
  });
}

}  // namespace orvane
