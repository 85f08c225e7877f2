/*
 * Keeps each page in two places, a file under version control and rows in the database, and
 * changes both together or neither. A write has its paths checked and its webhooks asked while
 * nothing is locked; then put locks the places, and try_to_put keeps what people edited, installs
 * the new files and stores the rows, taking the files back if the database fails or objects.
 * Removal moves the file aside, deletes the rows and only then drops the file. Projects can be
 * merged into others meanwhile, so scopes are followed again once a lock is held.
 */
#include "wiki/wiki.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <map>
#include <set>
#include <thread>
#include <utility>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "core/okf.h"
#include "core/page_metadata.h"
#include "core/page_origin.h"
#include "core/page_path.h"
#include "store/care/backfills.h"
#include "store/learning/rejections.h"
#include "store/pages/trust.h"
#include "store/people/page_owner.h"
#include "store/projects/lookup.h"
#include "store/projects/successor.h"
#include "store/projects/workspaces.h"
#include "store/sessions/consolidation_queue.h"
#include "wiki/errors.h"
#include "wiki/own_words.h"
#include "wiki/page_files.h"
#include "wiki/staged_file.h"

namespace orvane {
namespace {

using wiki::file_of;

constexpr log::Target log_wiki{"orvane_wiki::wiki"};

WikiFile place_of(const pages::NewPage& page) {
  return {page.scope, page.path};
}

// A person who saves in this very instant, or a program that still writes the file, makes us begin
// again.
constexpr int most_attempts = 60;
// The pause after an attempt lasts as many milliseconds as the attempt's number, so 60 attempts
// wait 1 + 2 + ... + 60 = 1830 ms in all. The cap begins to matter once most_attempts goes beyond
// 100.
constexpr auto longest_pause = std::chrono::milliseconds(100);

// For the text that a write replaces: if a person broke its frontmatter, it counts as an empty
// page with nothing to carry over, and the write goes on.
ParsedPage readable(std::string_view text) {
  try {
    return parse_page(text);
  } catch (const FrontmatterError&) {
    return {};
  }
}

// Being noreturn, it may end functions that have to return a value.
[[noreturn]] void refuse_busy_file(const std::string& path) {
  throw WikiError(WikiError::Kind::io,
                  fmt::format("another program keeps writing {}; nothing was changed", path));
}

// What people keep in the frontmatter, and the writer of the page could not know.
void keep_properties(json::Value& frontmatter, std::string_view path, const json::Value& present) {
  if (!present.is_object() || !frontmatter.is_object()) return;
  json::Object& members = frontmatter.get_object();
  for (const auto& [name, value] : present.get_object()) {
    // Asks about this one member alone, so that whichever spelling is_pinned accepts is recognised
    // as the pin.
    const bool is_pin = is_pinned(json::Object{{name, value}});
    // A type that follows from the rest follows from the new page's.
    const bool is_own_type =
        name == "type" && json::text_of(present, name) != okf::type_of(path, present);
    // emplace leaves a member that is already there, so what the new page says wins over the file.
    // Known properties other than the pin and a type of one's own are not carried over.
    if (is_pin || is_own_type || !is_known_property(name)) members.emplace(name, value);
  }
}

// A page that was cut down when nobody read it any more is left alone from then on. Whoever writes more
// into it passes on its frontmatter, but begins its life anew.
void forget_compaction(json::Value& frontmatter, const json::Value& before) {
  // Goes by the file before the write, and only by a real true: a write that sets the mark on a
  // page which did not have it keeps the mark.
  const json::Value* const mark = json::find(before, "compacted");
  if (!mark || *mark != true || !frontmatter.is_object()) return;
  for (const std::string_view name : {"compacted", "merged_into"})
    frontmatter.get_object().erase(name);
}

}  // namespace

// was_killed_ looks for the mark before this run makes its own: a mark that is already there was
// left by a run that did not end in order. Members are initialised in the order in which the class
// declares them, so mark_ has to stand before was_killed_, and files_ before history_ and
// manifests_.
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
  const int cleaned = store_.write("remove_secrets", [&](db::Connection& db) {
    return backfills::remove_secrets(db, sanitizer);
  });
  if (cleaned > 0) log_wiki.info("secrets taken out of earlier pages", {{"versions", cleaned}});
  const bool has_pages = store_.read([](db::Connection& db) {
    return db.value<bool>("SELECT EXISTS (SELECT 1 FROM pages WHERE is_latest = 1)");
  });
  if (has_pages) files_.expect_files();
  try_to_follow([this] {
    follow_rows();
    forget_history();
  });
  if (was_killed_) finish_removals();
  // Holds the store and not the wiki, so the store has to live as long as the chain may call this.
  // Names come out as "workspace/project", the form of the webhooks' projects entries; an unknown
  // workspace or project gives an empty list.
  admission_.know_former_names([&store](const AdmissionContext& context) {
    return store.read([&](db::Connection& db) {
      std::vector<std::string> names;
      const auto workspace = workspaces::find(db, context.workspace);
      const auto project = workspace ? projects::find_exactly(db, *workspace, context.project) : std::nullopt;
      if (project)
        for (const auto& [former_workspace, name] : projects::former_names(db, project->scope.project))
          names.push_back(former_workspace + "/" + name);
      return names;
    });
  });
  // Comes last, so a start that fails earlier leaves no new mark. The flush of the directory makes
  // a newly created mark survive a loss of power; one that was there already needs none.
  if (files::create_private_file(mark_)) files::Directory(data_dir).flush();
}

Wiki::~Wiki() {
  // With an error code the call reports instead of throwing, as nothing may leave a destructor.
  std::error_code ignored;
  if (!was_killed_) std::filesystem::remove(mark_, ignored);
}

// The database decides what became of a file that was moved aside. remove_locked moves the file
// first and deletes the row second: a row that is still there means the removal did not happen, so
// the file goes back; without one only the last step was left to do. The first failure ends the
// loop and is logged, and the start goes on.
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
        files_.put_back(aside, path);
    }
  } catch (const std::exception& error) {
    log_wiki.warn("files of an interrupted run were left as they are", {{"error", error.what()}});
  }
}

// --- Writing -------------------------------------------------------------------------------------

Uuid Wiki::write(PageWrite page, const Caller& writer) {
  // The write names no version in only_if, so the outcome is taken to hold versions; on a Conflict
  // std::get would throw.
  std::vector<GuardedWrite> one;
  one.push_back({std::move(page)});
  return std::get<std::vector<Uuid>>(write_all(std::move(one), writer)).front();
}

Wiki::Outcome Wiki::write_all(std::vector<GuardedWrite> writes, const Caller& writer, const Record& record) {
  // put looks at the first page, so an empty list must not get that far. The record is not called
  // either.
  if (writes.empty()) return {};
  // All paths come before the first webhook, so that a bad path in the last write leaves nobody
  // asked about the others.
  for (const auto& [page, only_if] : writes) check_path({page.scope, page.path});

  // Webhooks are asked before anything is locked: one that is slow holds up nobody else, and it may
  // write pages itself.
  std::vector<AdmissionContext> contexts;
  std::vector<pages::GuardedPage> pages;
  std::vector<Manner> manners;
  for (auto& [page, only_if] : writes) {
    // Copies what was sent before admit moves the page away and has it changed. try_to_put needs
    // the writer's own wording later, the title included, while the page gets the title as the
    // sanitizer leaves it.
    manners.push_back({.sent = {page.frontmatter, page.body},
                       .keeps_properties = page.keeps_properties,
                       .is_accepted = page.is_accepted});
    if (json::Value& sent = manners.back().sent.frontmatter; page.title) {
      if (!sent.is_object()) sent.emplace_object();
      sent.get_object()["title"] = *page.title;
    }
    contexts.push_back(context_of(page.scope, AdmissionOp::write_page, writer));
    pages.push_back({admit(std::move(page), contexts.back(), writer), only_if});
  }
  // The record runs inside the transaction that stores the pages, so both are committed or neither
  // is, and a conflict skips it. By then the pages hold what read_back took from the rendered
  // files.
  Outcome outcome = put(pages, manners, [&](db::Connection& db) {
    Outcome stored = pages::write_all(db, pages);
    const auto* versions = std::get_if<std::vector<Uuid>>(&stored);
    if (record && versions) record(db, *versions);
    return stored;
  });
  if (std::holds_alternative<pages::Conflict>(outcome)) return outcome;

  // Nothing is locked any more: whoever is told may be slow, or write pages in turn.
  for (std::size_t i = 0; i < pages.size(); ++i) {
    pages::NewPage& page = pages[i].page;
    admission_.notify(contexts[i],
                      {std::move(page.path), std::move(page.frontmatter), std::move(page.body)});
  }
  return outcome;
}

// Webhooks hear the name of the project that took this one in, if there is one. Both lookups share
// one read, so no merge can slip in between them.
AdmissionContext Wiki::context_of(const Scope& scope, AdmissionOp op, const Caller& writer) {
  projects::Project project = store_.read([&](db::Connection& db) {
    auto heir = projects::successor(db, scope);
    return heir ? *std::move(heir) : projects::require(db, scope);
  });
  return {.workspace = std::move(project.workspace_name),
          .project = std::move(project.name),
          .actor = writer.actor,
          .op = op,
          .skipped_webhooks = writer.skipped_webhooks};
}

// The order decides who has the last word. The person is entered before the webhooks are asked, so
// they see who writes; the owner, a title given apart, the tier and the form of the pin are
// settled afterwards, over whatever they answered. Only path, frontmatter and body are moved out
// of the page, so its other fields can still be used below.
pages::NewPage Wiki::admit(PageWrite page, const AdmissionContext& context, const Caller& writer) {
  if (writer.actor.identity_key()) {  // else the server itself, which leaves whose words they are
    json::Object person;
    for (const auto& [name, value] : {std::pair("username", &writer.actor.user), std::pair("name", &writer.actor.name),
                                      std::pair("email", &writer.actor.email)})
      if (*value && !text::is_blank(**value)) person[name] = **value;
    if (!page.frontmatter.is_object()) page.frontmatter = json::Object();
    // With no usable name the property goes, or the one that came along in the frontmatter would
    // credit somebody else with this write.
    if (person.empty())
      page.frontmatter.get_object().erase("last_modified_by");
    else
      page.frontmatter.get_object()["last_modified_by"] = std::move(person);
  }
  AdmissionPage admitted = admission_.admit_page(
      context, {std::move(page.path), std::move(page.frontmatter), std::move(page.body)});

  json::Object& frontmatter = admitted.frontmatter.get_object();
  if (owner_in(admitted.frontmatter)) frontmatter.erase(owner_property);  // not up to writers
  if (page.title) frontmatter["title"] = sanitizer_.clean(*page.title);
  frontmatter["tier"] = record::name(page.tier);
  // Leaves either true or nothing at all. Pages below the slots are pinned whatever the writer
  // says, and a webhook may pin a page as well.
  if (page.pinned || admitted.path.starts_with(page_path::slots) || is_pinned(admitted.frontmatter))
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

// Throws for the first fault it finds; later checks are skipped once there is one. Length comes
// first, so the file system is not asked about a name that is too long. PATH_MAX counts the
// closing zero, so where it is 4096 a full name of 4095 bytes passes and one of 4096 does not.
void Wiki::check_path(const WikiFile& page) {
  const std::string file = file_of(page);
  auto fault = page_path::length_fault(page.path);
  if (!fault) {
    files_.kind(file);  // refuses what leads out of the wiki
    fault = page_path::fault(page.path);
  }
  // Git and most programs name files in full.
  if (!fault && (files_.root() / file).native().size() >= PATH_MAX)
    fault = "the file's full name would be longer than the system allows";
  if (!fault && files_.is_log_page(file)) fault = page.path + " is the ledger of events";
  // It would stand in the file's name, in git's log, and in each list of pages.
  if (const std::string path = "/" + page.path; !fault && sanitizer_.clean(path) != path)
    fault = "it holds what looks like a secret; choose a path without it";
  if (fault) throw StoreError(StoreError::Kind::memory, "invalid page path: " + *fault);
}

Wiki::Outcome Wiki::put(std::vector<pages::GuardedPage>& pages, const std::vector<Manner>& manners,
                        const Storing& store_them) {
  std::vector<ParsedPage> wanted;
  // Moves text and frontmatter out of the pages into wanted, which stays as it is through all
  // attempts; each attempt builds its pages anew from it.
  for (auto& [page, only_if] : pages) wanted.push_back({std::move(page.frontmatter), std::move(page.body)});
  for (int attempt = 1; attempt <= most_attempts;) {
    // Two writes to the same path give one place here and so one lock. The set is built again in
    // each round, because the scopes may have changed.
    std::set<WikiFile> places;
    for (const auto& [page, only_if] : pages) places.insert(place_of(page));
    const auto lock = locks_.lock(std::move(places));
    // Minutes may have passed since the writer read, and a merge since it asked for the lock.
    bool has_moved = false;
    // Written with |= so that each page is followed, also after one has moved; a shortcut would
    // leave later scopes behind.
    for (auto& [page, only_if] : pages) has_moved |= follow_project(page.scope);
    // Lets go of the lock and takes those of the new places. This does not count as an attempt,
    // since both loops share a counter that only the inner one raises.
    if (has_moved) continue;
    for (; attempt <= most_attempts; ++attempt) {
      // Nothing returned means that a file changed under our hands. The lock is kept during the
      // pause: what is waited for is a program that does not know our locks.
      if (auto outcome = try_to_put(pages, manners, wanted, store_them)) return *std::move(outcome);
      std::this_thread::sleep_for(std::min(std::chrono::milliseconds(attempt), longest_pause));
    }
  }
  refuse_busy_file(pages.front().page.path);
}

std::optional<Wiki::Outcome> Wiki::try_to_put(std::vector<pages::GuardedPage>& pages,
                                              const std::vector<Manner>& manners,
                                              const std::vector<ParsedPage>& wanted,
                                              const Storing& store_them) {
  // Keyed by place, so that several writes to one page share an entry: each builds on the text the
  // one before it left there. present_texts keeps what was really on disk.
  std::map<WikiFile, std::optional<std::string>> texts;  // of the files
  std::map<WikiFile, std::string> present_texts;
  for (const auto& [page, only_if] : pages) {
    const std::string file = file_of(place_of(page));
    files_.make_way(file);
    const auto text = files_.read_page(file);
    texts.emplace(place_of(page), text);
    if (text) present_texts.emplace(place_of(page), *text);
  }
  const bool is_guarded =
      std::ranges::any_of(pages, [](const auto& page) { return page.only_if.has_value(); });
  // Has to come before the files are replaced, or what a person saved in them would be lost. The
  // message names the first page, however many are written.
  keep_edits(present_texts, "before writing " + pages.front().page.path, is_guarded);
  std::vector<projects::Project> projects;
  std::vector<std::optional<TrustClass>> trust;
  std::vector<std::optional<Uuid>> owners;
  // One read for everything, so that projects, trust, owners and conflicts belong to the same
  // state of the database. The frontmatter comes from wanted, as put has emptied the pages.
  const auto conflict = store_.read([&](db::Connection& db) {
    for (std::size_t i = 0; i < pages.size(); ++i) {
      pages::NewPage asked = pages[i].page;
      asked.frontmatter = wanted[i].frontmatter;
      projects.push_back(projects::require(db, asked.scope));
      trust.push_back(pages::trust_to_be(db, asked));
      owners.push_back(id_of_owner(db, pages::owner_to_be(db, asked)));
    }
    return pages::find_conflict(db, pages);
  });
  // Ends the write before a file is touched. The check cannot be final: the rows may change until
  // the write transaction, which can report a conflict of its own.
  if (conflict) return *conflict;
  for (const projects::Project& project : projects) manifests_.ensure(project);

  const Micros now = now_micros();
  std::vector<wiki::StagedFile> staged;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    pages::NewPage& page = pages[i].page;
    const std::string file = file_of(place_of(page));
    std::optional<std::string>& present = texts[place_of(page)];
    ParsedPage said = wanted[i];
    if (present) {
      const ParsedPage before = readable(*present);
      if (manners[i].keeps_properties)
        keep_properties(said.frontmatter, page.path, before.frontmatter);
      if (!manners[i].restored) wiki::restore_own_words(said, manners[i].sent, before, sanitizer_);
      // Comes after the two steps above, since both may change what the page says: own words put
      // back can make the bodies equal again, and then the page stays compacted.
      if (said.body != before.body) forget_compaction(said.frontmatter, before.frontmatter);
    }
    // Stands outside the branch above because a page that is brought back may have no file now.
    // Its words are compared with the restored state and not with the file.
    if (manners[i].restored) wiki::restore_own_words(said, said, *manners[i].restored, sanitizer_);
    // So that copies, other folders and a new database know it. Whom this server doesn't know, another one does.
    const auto owner = owners[i] || !present ? owners[i] : owner_in(readable(*present).frontmatter);
    if (owner) said.frontmatter.get_object()[owner_property] = owner->text();
    stamp_generated(said, page.path, present.value_or(""), now, manners[i].keeps_time);
    mark_origin(said, present.value_or(""), trust[i].value_or(TrustClass::operator_authored),
                manners[i].is_accepted);
    std::string text = render_page(said, present.value_or(""));
    files_.check_page(file, text);
    std::string ignored;
    // Fills the page from the rendered text and not from said, so that the database holds what a
    // later reading of the file would give.
    read_back(page, text, page.is_by_hand ? &ignored : nullptr);
    if (text == present) {
      files_.report(file);  // tells the checkpoint that nobody took a change along
      continue;
    }
    // Passes on the text it expects to replace, so that install can notice a change made since.
    // The next line has to follow it: a second write to the same place must expect this new text.
    staged.emplace_back(files_, file, text, present);
    present = std::move(text);
  }

  Outcome outcome;
  // Files go first, since they can be taken back when the database fails; a committed transaction
  // could not be. A failed install ends this attempt with nothing, which makes put try again,
  // while an exception is passed on once the files are back.
  try {
    if (!wiki::install(staged)) {
      wiki::take_back(staged, "a page file was changed in the same instant");
      return std::nullopt;
    }
    outcome = store_.write("write_pages", store_them);
  } catch (const std::exception& failure) {
    wiki::take_back(staged, failure.what());
    throw;
  }
  if (std::holds_alternative<pages::Conflict>(outcome))
    wiki::take_back(staged, "a page write precondition no longer held");
  return outcome;
}

void Wiki::mark_origin(ParsedPage& page, std::string_view present, TrustClass trust,
                       bool is_accepted) const {
  // By what will be read from the file: some values look different there.
  const ParsedPage read = clean(parse_page(render_page(page, present)));
  // Marks a copy and takes over "generated" alone, so that the cleaning done for the comparison
  // does not reach the rest of the page.
  json::Value marked = read.frontmatter;
  page_origin::mark(marked, read.body, trust, is_accepted);
  if (const json::Value* generated = json::find(marked, "generated"))
    page.frontmatter.get_object()["generated"] = *generated;
}

// Remembers a deleted page as rejected if it was learned rather than written by somebody. Either
// property counts by being there, whatever its value. Expired pages and those with an owner are
// left out: their removal does not say that nobody wants them.
void Wiki::note_unwanted(db::Connection& db, const WikiFile& place, const pages::Page& page) {
  const bool is_learned = json::find(page.frontmatter, "auto_improve_run_id") ||
                          json::find(page.frontmatter, "consolidated");
  const bool is_for_all = !pages::owner_to_be(db, {.scope = place.scope, .path = place.path, .frontmatter = page.frontmatter});
  if (is_learned && !page.is_expired() && is_for_all)
    rejections::add_deleted(db, place.scope, place.path, page.title, now_micros());
}

bool Wiki::remove(WikiFile page, const Caller& writer, const std::optional<Uuid>& only_if) {
  const std::string file = file_of(page);
  files_.kind(file);  // refuses what leads out of the wiki
  if (!files_.is_page(file)) return false;
  files_.check_presence();
  // Taken before the scope is followed, so that it still names the project the caller meant.
  const Uuid project = page.scope.project;
  follow_project(page.scope);
  const auto latest =
      store_.read([&](db::Connection& db) { return pages::latest_id(db, page.scope, page.path); });
  // Spares the webhooks a question about a version that is already gone. The version is checked
  // again in the transaction that deletes it.
  if (only_if && latest != only_if) return false;
  const AdmissionContext context = context_of(page.scope, AdmissionOp::delete_page, writer);
  admission_.admit(context, page.path);
  // The webhooks were asked without a lock, so the project may have been merged since. If so, the
  // lock is given back and the new place is locked. Without a version to go by, a page found in
  // another project than the one asked for is left alone.
  for (;;) {
    const auto lock = locks_.lock({page});
    if (follow_project(page.scope)) continue;
    // A project that has taken this one in may have had a page of its own at the path.
    const bool is_certain = page.scope.project == project || only_if;
    return is_certain && remove_locked(page, context, writer, only_if);
  }
}

bool Wiki::remove_locked(const WikiFile& page, const AdmissionContext& context, const Caller& writer,
                         const std::optional<Uuid>& only_if) {
  const std::optional<std::string> aside = move_aside_with_history(page, only_if.has_value());
  try {
    const bool was_there = store_.write("delete_page", [&](db::Connection& db) {
      // Read before the removal, after which there would be no latest page to judge.
      const auto removed = pages::latest(db, page.scope, page.path);
      if (!pages::remove(db, page.scope, page.path, writer.user_id, only_if)) return false;
      if (removed) note_unwanted(db, page, *removed);
      if (const auto session = page_path::session_of(page.path))
        consolidation_queue::let_go(db, *session, now_micros());
      return true;
    });
    // A file that the database does not know goes too, when no version was asked for.
    if (!was_there && (only_if || !aside)) {
      // Either another version stands there than the one asked for, so the file belongs to it and
      // goes back, or there was neither row nor file. A file without a row, and with no version
      // asked for, is deleted below and counts as removed.
      if (aside) put_back(page, *aside);
      return false;
    }
  } catch (...) {
    if (aside) put_back(page, *aside);
    throw;
  }
  // Only now is the removal certain. If the process ends just before this, finish_removals finds
  // no row and drops the file.
  if (aside) files_.remove(*aside);
  admission_.notify(context, {.path = page.path});
  return true;
}

// Does not pass on a failure, because it also runs while another exception is being handled, and
// that one has to reach the caller. The file then stays where it was moved, and the log names the
// place.
void Wiki::put_back(const WikiFile& page, const std::string& aside) {
  try {
    files_.put_back(aside, file_of(page));
  } catch (const std::exception& error) {
    log_wiki.error(
        "page removal: conditional store mutation failed and restoring quarantined file also "
        "failed",
        {{"path", page.path}, {"quarantine", aside}, {"error", error.what()}});
  }
}

// What goes must be in the history, or nobody could bring it back: also what somebody saves
// meanwhile.
std::optional<std::string> Wiki::move_aside_with_history(const WikiFile& page, bool is_guarded) {
  // Reads the file, puts that text into the history, moves the file aside and compares. If
  // somebody saved between reading and moving, the texts differ: the file goes back and the next
  // round keeps the newer text too. Returns nothing when there is no file, also when it vanished
  // meanwhile.
  const std::string file = file_of(page);
  for (int attempt = 1; attempt <= most_attempts; ++attempt) {
    const auto text = files_.read(file);
    if (!text) return std::nullopt;
    const std::string message = "before deleting " + page.path;
    if (is_guarded) {
      files_.check_page(file, *text);
      keep_edits({{page, *text}}, message, true);
    } else {
      history_.keep({file}, message);
    }
    auto aside = files_.move_aside(file);
    if (!aside || files_.read(*aside) == text) return aside;
    files_.put_back(*aside, file);
  }
  refuse_busy_file(page.path);
}

// The present place comes first, the former ones after it. read_commit takes the first that the
// commit knows, and commits_of lists them in this order.
std::vector<std::string> Wiki::files_of(const WikiFile& page) const {
  std::vector<std::string> files = {file_of(page)};
  for (const Scope& place :
       store_.read([&](db::Connection& db) { return projects::former_places(db, page.scope.project); }))
    if (place != page.scope) files.push_back(file_of({place, page.path}));
  return files;
}

ParsedPage Wiki::read_commit(const std::string& revision, const WikiFile& page) const {
  const std::vector<std::string> files = files_of(page);
  for (const std::string& file : files) {
    try {
      return parse_page(history_.read(revision, file));
    } catch (const WikiError&) {
      // A commit from before a move knows the page only by its former name, so a miss counts only
      // at the last file, whose error the caller gets.
      if (file == files.back()) throw;
    }
  }
  throw WikiError(WikiError::Kind::io, wiki::History::not_in_commit);
}

std::vector<wiki::History::Entry> Wiki::commits_of(const WikiFile& page, std::size_t limit) const {
  std::vector<wiki::History::Entry> commits;
  for (const std::string& file : files_of(page)) {
    if (commits.size() >= limit) break;
    // A move is the oldest commit at the new place and the newest at the old one, so it comes
    // twice in a row and comparing with the last entry is enough. The limit is an upper bound:
    // such a double is asked for but not added.
    for (wiki::History::Entry& entry : history_.log(limit - commits.size(), file))
      // The one that moved the page stands in the history of both places.
      if (commits.empty() || commits.back().commit != entry.commit) commits.push_back(std::move(entry));
  }
  return commits;
}

// Brings back a state from the history as a new version. It takes the path of a write through
// webhooks and put, but its trust is worked out from the restored state, and write_from_disk
// stores it without asking for a version.
Uuid Wiki::restore(const WikiFile& page, const ParsedPage& state, const Caller& writer) {
  check_path(page);
  std::string ignored;  // a person may have written it
  const PageMetadata metadata = PageMetadata::read(page.path, state.frontmatter, &ignored);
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
  // admit has just taken the owner out, as it does for each writer. Here it comes from the page's
  // own history and is put in again.
  if (const auto owner = owner_in(state.frontmatter))
    restored[0].page.frontmatter.get_object()[owner_property] = owner->text();
  restored[0].page.is_by_hand = true;
  restored[0].page.trust = store_.read([&](db::Connection& db) {
    return page_trust::of_restored(db, page.scope, page.path, state.frontmatter, state.body);
  });
  // Points to the caller's state, which outlives put. sent can stay empty, since it is not used
  // when restored is set.
  const Manner manner{.keeps_time = true, .is_accepted = true, .restored = &state};
  const Outcome outcome = put(restored, {manner}, [&](db::Connection& db) {
    return std::vector{pages::write_from_disk(db, restored[0].page)};
  });
  pages::NewPage& written = restored[0].page;
  admission_.notify(
      context, {std::move(written.path), std::move(written.frontmatter), std::move(written.body)});
  return std::get<std::vector<Uuid>>(outcome).front();
}

// --- Names of projects ---------------------------------------------------------------------------

std::optional<std::string> Wiki::refresh_renamed_scope(const Scope& scope) {
  try {
    {
      // The inner block frees the tree before the commit is made.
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

// Writes the manifests from the names in the database, which also makes up for one that
// refresh_renamed_scope could not write. The tree stays locked for the whole round, and the result
// counts those that changed.
int Wiki::refresh_scope_manifests() {
  const auto lock = locks_.lock_tree();
  int changed = 0;
  for (const projects::Project& project :
       store_.read([](db::Connection& db) { return projects::all(db); }))
    changed += manifests_.write(project);
  return changed;
}

}  // namespace orvane
