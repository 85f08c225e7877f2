#include "wiki/wiki.h"

#include <map>
#include <set>
#include <utility>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "core/page_metadata.h"
#include "core/page_path.h"
#include "store/page_trust.h"
#include "store/users.h"
#include "wiki/errors.h"
#include "wiki/links.h"
#include "wiki/page_files.h"

namespace orvane {
namespace {

using wiki::file_of;

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

WikiFile place_of(const pages::NewPage& page) {
  return {page.scope, page.path};
}

// Before a page gets its path.
void check_path(const WikiFile& page, const wiki::Files& files) {
  files.kind(file_of(page));  // refuses what leads out of the wiki
  auto fault = page_path::form_fault(page.path);
  if (!fault) fault = page_path::name_fault(page.path);
  if (fault) throw StoreError(StoreError::Kind::memory, "invalid page path: " + *fault);
}

// Makes the page what its file says, whoever wrote that. Fails where it makes no sense.
void read_back(pages::NewPage& page, std::string_view text) {
  ParsedPage parsed = parse_page(text);
  PageMetadata::read(page.path, parsed.frontmatter);
  page.title = page_title(parsed.frontmatter, parsed.body, page.path);
  page.links = page_links(parsed.frontmatter, parsed.body, page.path);
  page.frontmatter = std::move(parsed.frontmatter);
  page.body = std::move(parsed.body);
}

// A page that the database does not know, or no longer, is whose its file says. People write pages, and agents
// do when somebody asks them to; only what was made from a session says so.
void attribute(db::Connection& db, pages::NewPage& page) {
  const bool is_from_session = !json::text_of(page.frontmatter, "session_id").empty() ||
                               !json::text_of(page.frontmatter, "generated_by_model").empty();
  page.trust = is_from_session ? TrustClass::model_generated : TrustClass::operator_authored;
  if (const json::Value* person = json::find(page.frontmatter, "last_modified_by"))
    page.author = users::find(db, json::text_of(*person, "username"));
}

}  // namespace

Wiki::Wiki(const std::filesystem::path& data_dir, Store& store, const Sanitizer& sanitizer,
           AdmissionChain& admission)
    : store_(store),
      sanitizer_(sanitizer),
      admission_(admission),
      files_(data_dir / "wiki"),
      history_(files_),
      manifests_(files_),
      mark_(data_dir / "wiki.open"),
      was_killed_(std::filesystem::exists(mark_)) {
  if (was_killed_) finish_removals();
  if (files::create_private_file(mark_)) files::Directory(data_dir).flush();
}

Wiki::~Wiki() {
  std::error_code ignored;
  if (!was_killed_) std::filesystem::remove(mark_, ignored);
}

void Wiki::finish_removals() {
  try {
    for (const auto& [path, aside] : files_.tidy()) {
      const auto page = wiki::page_at(path);
      const bool was_removed = !page || !store_.read([&](db::Connection& db) {
        return pages::latest_id(db, page->scope, page->path);
      });
      if (was_removed)
        files_.remove(aside);
      else
        files_.rename(aside, path);
    }
  } catch (const std::exception& error) {
    log_wiki.warn("files of an interrupted run were left as they are", {{"error", error.what()}});
  }
}

// --- Writing -------------------------------------------------------------------------------------

Uuid Wiki::write(PageWrite page, const Caller& writer) {
  std::vector<GuardedWrite> one;
  one.push_back({std::move(page)});
  return std::get<std::vector<Uuid>>(write_all(std::move(one), writer)).front();
}

Wiki::Outcome Wiki::write_all(std::vector<GuardedWrite> writes, const Caller& writer) {
  if (writes.empty()) return {};
  for (const auto& [page, only_if] : writes) check_path({page.scope, page.path}, files_);

  // Webhooks are asked before anything is locked: one that is slow holds up nobody else, and it may
  // write pages itself.
  std::vector<AdmissionContext> contexts;
  std::vector<pages::GuardedPage> pages;
  for (auto& [page, only_if] : writes) {
    contexts.push_back(context_of(page.scope, AdmissionOp::write_page, writer));
    pages.push_back({admit(std::move(page), contexts.back(), writer), only_if});
  }
  Outcome outcome =
      put(pages, false, [&](db::Connection& db) { return pages::write_all(db, pages); });
  if (std::holds_alternative<pages::Conflict>(outcome)) return outcome;

  // Here the new versions will be embedded: models are slow, and nothing is locked any more.
  for (std::size_t i = 0; i < pages.size(); ++i) {
    pages::NewPage& page = pages[i].page;
    admission_.notify(contexts[i],
                      {std::move(page.path), std::move(page.frontmatter), std::move(page.body)});
  }
  return outcome;
}

AdmissionContext Wiki::context_of(const Scope& scope, AdmissionOp op, const Caller& writer) {
  projects::Project project =
      store_.read([&](db::Connection& db) { return projects::require(db, scope); });
  return {.workspace = std::move(project.workspace_name),
          .project = std::move(project.name),
          .actor = writer.actor,
          .op = op,
          .skipped_webhooks = writer.skipped_webhooks};
}

pages::NewPage Wiki::admit(PageWrite page, const AdmissionContext& context, const Caller& writer) {
  if (const auto& user = writer.actor.user; user && !text::is_blank(*user)) {
    json::Object person = {{"username", *user}};
    if (writer.actor.name) person["name"] = *writer.actor.name;
    if (writer.actor.email) person["email"] = *writer.actor.email;
    if (!page.frontmatter.is_object()) page.frontmatter = json::Object();
    page.frontmatter.get_object()["last_modified_by"] = std::move(person);
  }
  AdmissionPage admitted = admission_.admit_page(
      context, {std::move(page.path), std::move(page.frontmatter), std::move(page.body)});

  json::Object& frontmatter = admitted.frontmatter.get_object();
  if (page.title) frontmatter["title"] = sanitizer_.clean(*page.title);
  frontmatter["tier"] = record::name(page.tier);
  const json::Value* pinned = frontmatter.if_contains("pinned");
  if (page.pinned || admitted.path.starts_with(page_path::slots) || (pinned && *pinned == true))
    frontmatter["pinned"] = true;
  else
    frontmatter.erase("pinned");

  return {.scope = page.scope,
          .path = std::move(admitted.path),
          .body = std::move(admitted.body),
          .frontmatter = std::move(admitted.frontmatter),
          .evidence = std::move(page.evidence),
          .author = writer.user_id,
          .trust = page.trust,
          .is_trusted_no_more_than_before = page.is_trusted_no_more_than_before};
}

Wiki::Outcome Wiki::put(std::vector<pages::GuardedPage>& pages, bool keeps_time,
                        const std::function<Outcome(db::Connection&)>& store_them) {
  std::set<WikiFile> places;
  for (const auto& [page, only_if] : pages) places.insert(place_of(page));
  const auto lock = locks_.lock(places);

  std::map<WikiFile, std::string> texts;  // of the files
  for (const WikiFile& place : places) {
    const auto text = files_.read(file_of(place));
    if (text) keep_edit(place, *text);
    texts[place] = text.value_or("");
  }
  std::vector<projects::Project> projects;
  const auto conflict = store_.read([&](db::Connection& db) {
    for (const auto& [page, only_if] : pages) projects.push_back(projects::require(db, page.scope));
    return pages::find_conflict(db, pages);
  });
  if (conflict) return *conflict;
  for (const projects::Project& project : projects) manifests_.ensure(project);

  const Micros now = now_micros();
  std::vector<wiki::Files::Staged> staged;
  for (auto& [page, only_if] : pages) {
    std::string& present = texts[place_of(page)];
    ParsedPage said{std::move(page.frontmatter), std::move(page.body)};
    stamp_generated(said, page.path, present, now, keeps_time);
    std::string text = render_page(said, present);
    read_back(page, text);
    if (text == present) {
      files_.report(file_of(place_of(page)));  // tells the checkpoint that nobody took a change along
      continue;
    }
    staged.push_back(files_.stage(file_of(place_of(page)), text));
    present = std::move(text);
  }

  Outcome outcome;
  try {
    for (wiki::Files::Staged& file : staged) files_.install(file);
    outcome = store_.write("write_pages", store_them);
  } catch (const std::exception& failure) {
    files_.undo(staged, failure.what());
    throw;
  }
  if (std::holds_alternative<pages::Conflict>(outcome))
    files_.undo(staged, "a page write precondition no longer held");
  return outcome;
}

bool Wiki::remove(const WikiFile& page, const Caller& writer, const std::optional<Uuid>& only_if) {
  const std::string file = file_of(page);
  files_.kind(file);  // refuses what leads out of the wiki
  if (page.path == page_path::manifest) return false;  // no page
  const auto latest =
      store_.read([&](db::Connection& db) { return pages::latest_id(db, page.scope, page.path); });
  if (only_if && latest != only_if) return false;
  const AdmissionContext context = context_of(page.scope, AdmissionOp::delete_page, writer);
  admission_.admit(context, page.path);

  const auto lock = locks_.lock({page});
  if (const auto text = files_.read(file)) keep_edit(page, *text);
  const std::optional<std::string> aside = files_.move_aside(file);
  const auto put_back = [&] {
    try {
      if (aside) files_.rename(*aside, file);
    } catch (const std::exception& error) {
      log_wiki.error(
          "page removal: conditional store mutation failed and restoring quarantined file also "
          "failed",
          {{"path", page.path}, {"quarantine", *aside}, {"error", error.what()}});
    }
  };
  try {
    const bool was_there = store_.write("delete_page", [&](db::Connection& db) {
      return pages::remove(db, page.scope, page.path, writer.user_id, only_if);
    });
    // A file that the database does not know goes too, when no version was asked for.
    if (!was_there && (only_if || !aside)) {
      put_back();
      return false;
    }
  } catch (...) {
    put_back();
    throw;
  }
  if (aside) files_.remove(*aside);
  admission_.notify(context, {.path = page.path});
  return true;
}

ParsedPage Wiki::read_commit(const std::string& revision, const WikiFile& page) const {
  const std::string text = history_.read(revision, file_of(page));
  if (!text::is_valid_utf8(text)) {
    throw WikiError(WikiError::Kind::io,
                    fmt::format("{} at {} is not valid UTF-8 markdown", page.path, revision));
  }
  return parse_page(text);
}

Uuid Wiki::restore(const WikiFile& page, const ParsedPage& state, const Caller& writer) {
  check_path(page, files_);
  const PageMetadata metadata = PageMetadata::read(page.path, state.frontmatter);
  PageWrite text{.scope = page.scope,
                 .path = page.path,
                 .body = state.body,
                 .frontmatter = state.frontmatter,
                 .tier = metadata.tier,
                 .pinned = metadata.pinned};
  // What somebody wants back must not expire at once.
  if (metadata.expires_at && *metadata.expires_at <= now_micros())
    for (const std::string_view name : {"expires_at", "stale_after"})
      text.frontmatter.get_object().erase(name);

  const AdmissionContext context = context_of(page.scope, AdmissionOp::write_page, writer);
  std::vector<pages::GuardedPage> restored(1);
  restored[0].page = admit(std::move(text), context, writer);
  const Outcome outcome = put(restored, true, [&](db::Connection& db) {
    restored[0].page.trust =
        page_trust::of_restored(db, page.scope, page.path, state.frontmatter, state.body);
    return std::vector{pages::write_from_disk(db, restored[0].page)};
  });
  pages::NewPage& written = restored[0].page;
  admission_.notify(context, {std::move(written.path), std::move(written.frontmatter),
                              std::move(written.body)});
  return std::get<std::vector<Uuid>>(outcome).front();
}

// --- Following people ----------------------------------------------------------------------------

bool Wiki::take_in(const WikiFile& page, const std::optional<WikiFile>& moved_from) {
  std::set<WikiFile> places = {page};
  if (moved_from) places.insert(*moved_from);
  const auto lock = locks_.lock(std::move(places));
  const std::optional<std::string> text = files_.read(file_of(page));
  if (!text) return false;  // gone again
  history_.edits().add(file_of(page));

  std::optional<pages::Page> former;
  if (moved_from && files_.kind(file_of(*moved_from)) == files::Kind::missing) {
    former = store_.read(
        [&](db::Connection& db) { return pages::latest(db, moved_from->scope, moved_from->path); });
  }
  const bool is_news = adopt(page, *text, former ? &*former : nullptr);
  if (former) retire(*moved_from, former->id);
  return is_news;
}

bool Wiki::adopt(const WikiFile& file, std::string_view text, const pages::Page* former) {
  // A text is trusted no more because somebody moved it.
  pages::NewPage page{
      .scope = file.scope, .path = file.path, .trust = former ? former->trust : trust_in_files()};
  read_back(page, text);
  const auto project = store_.read([&](db::Connection& db) {
    if (!former && !pages::latest_id(db, page.scope, page.path)) attribute(db, page);
    return pages::is_stored(db, page) ? std::nullopt
                                      : std::optional(projects::require(db, page.scope));
  });
  if (!project) return false;
  manifests_.ensure(*project);
  try {
    store_.write("upsert_page_from_disk",
                 [&](db::Connection& db) { pages::write_from_disk(db, std::move(page)); });
  } catch (const StoreError& error) {
    if (error.kind() != StoreError::Kind::session_purged) throw;
    log_wiki.debug("skipping a purged session page", {{"path", file.path}});
    return false;
  }
  return true;
}

void Wiki::keep_edit(const WikiFile& page, std::string_view text) {
  const bool is_kept = history_.keep({file_of(page)}, "before writing " + page.path);
  try {
    adopt(page, text);
  } catch (const std::exception& error) {
    if (!is_kept) throw;
    log_wiki.warn("page file cannot be read; its text is kept in the history only",
                  {{"path", page.path}, {"error", error.what()}});
  }
}

std::optional<TrustClass> Wiki::trust_in_files() const {
  return was_killed_ ? std::nullopt : std::optional(TrustClass::operator_authored);
}

bool Wiki::retire_missing(const WikiFile& page, const Uuid& version) {
  {
    const auto lock = locks_.lock({page});
    if (files_.kind(file_of(page)) != files::Kind::missing || !retire(page, version)) return false;
  }
  admission_.notify(context_of(page.scope, AdmissionOp::delete_page, {}), {.path = page.path});
  return true;
}

bool Wiki::retire(const WikiFile& page, const Uuid& version) {
  return store_.write("soft_delete_for_reconcile", [&](db::Connection& db) {
    return pages::retire(db, page.scope, page.path, version, "soft_delete_for_reconcile");
  });
}

// --- Names of projects ---------------------------------------------------------------------------

std::optional<std::string> Wiki::refresh_renamed_scope(const Scope& scope) {
  try {
    {
      const auto lock = locks_.lock_tree();
      manifests_.write(
          store_.read([&](db::Connection& db) { return projects::require(db, scope); }));
    }
    history_.commit_reported(
        fmt::format("rename-project {}/{}", scope.workspace.text(), scope.project.text()));
    return std::nullopt;
  } catch (const std::exception& error) {
    const std::string warning = fmt::format(
        "project name promotion committed, but _meta.md refresh/checkpoint failed and needs "
        "startup repair: {}",
        describe(error));
    log_wiki.warn(warning);
    return warning;
  }
}

int Wiki::refresh_scope_manifests() {
  const auto lock = locks_.lock_tree();
  int changed = 0;
  for (const projects::Project& project :
       store_.read([](db::Connection& db) { return projects::all(db); }))
    changed += manifests_.write(project);
  return changed;
}

}  // namespace orvane
