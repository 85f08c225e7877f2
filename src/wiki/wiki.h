// The pages of the wiki. Each is a Markdown file that people open, edit and move with their own
// tools, a row of the database with all its versions, and a line in git's history:
//
//   const Uuid version =
//       wiki.write({.scope = scope, .path = "notes/plan.md", .body = text}, caller);
//
// Whoever writes first, the others follow. What comes through here goes into the file and then into
// the database; if that refuses it, the file becomes again what it was. What people write into the
// files comes into the database by a Watcher. A row always holds what the file reads back as, so
// neither finds anything to change in what the other did. Only secrets that people keep in their
// files are in no row.
//
// People and their programs know nothing of our locks. A text that somebody saves while we write
// the page counts as written before ours: it becomes a version of its own, and fails a guarded
// write.
#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

#include "core/caller.h"
#include "store/pages/pages.h"
#include "store/pages/retired_pages.h"
#include "store/store.h"
#include "wiki/admission.h"
#include "wiki/departures.h"
#include "wiki/files.h"
#include "wiki/frontmatter.h"
#include "wiki/history.h"
#include "wiki/manifests.h"
#include "wiki/page_locks.h"

namespace orvane {

struct PageWrite {
  Scope scope{};
  std::string path{};
  std::string body{};
  std::optional<std::string> title{};  // else what the frontmatter or the text says
  json::Value frontmatter{};
  Tier tier = Tier::semantic;
  bool pinned = false;
  // For writers who can't pass on what people keep in the frontmatter: properties that mean nothing
  // to us stay, and so does a pin.
  bool keeps_properties = false;

  // As in pages::NewPage.
  std::vector<PageEvidence> evidence{};
  std::optional<TrustClass> trust{};
  bool is_trusted_no_more_than_before = false;

  // A person has read the text and wants it: it is theirs from then on.
  bool is_accepted = false;
};

struct GuardedWrite {
  PageWrite page;
  std::optional<pages::Seen> only_if{};
};

class Wiki {
 public:
  using Outcome = std::variant<std::vector<Uuid>, pages::Conflict>;

  // Opens or makes `<data_dir>/wiki`. The others have to outlive it.
  Wiki(const std::filesystem::path& data_dir, Store& store, const Sanitizer& sanitizer,
       AdmissionChain& admission);
  ~Wiki();

  // --- Writing. Secrets are taken out; webhooks may change what is written, or refuse it.

  // Returns the new version, or the latest one if that says the same.
  Uuid write(PageWrite page, const Caller& writer);
  // All pages or, after a conflict or a failure, none. `record` stores what must stand or fall with them, and
  // gets their new versions.
  using Record = std::function<void(db::Connection&, const std::vector<Uuid>& versions)>;
  Outcome write_all(std::vector<GuardedWrite> pages, const Caller& writer, const Record& record = {});
  // Returns false when there was no page, or another latest version than `only_if`.
  bool remove(WikiFile page, const Caller& writer, const std::optional<Uuid>& only_if = {});

  // --- Forgetting, which nobody asked for: only what has not changed since that version goes.

  // The pages can come back until they are removed for good, and from the history after that. Returns the
  // versions that went. All at once: after each write, searches read much of the database anew.
  std::set<Uuid> evict(Scope scope, const std::vector<pages::Retired>& pages);
  // For good, with all its versions, where it was retired until then and is still gone. Returns how many.
  int remove_retired(const Scope& scope, const pages::Retired& page, Micros until);
  // Ledgers of ended months, by their names, with their sizes in bytes.
  std::map<std::string, std::uint64_t> ledgers(const Scope& scope) const;
  // Returns false when there is none.
  bool remove_ledger(const Scope& scope, const std::string& name);

  // What a page was in a commit, which may be named in each of git's ways. Its project may have lain elsewhere then.
  ParsedPage read_commit(const std::string& revision, const WikiFile& page) const;
  // The newest commits that changed it.
  std::vector<wiki::History::Entry> commits_of(const WikiFile& page, std::size_t limit) const;
  // Makes an earlier state of a page the latest version. It is trusted as it was then.
  Uuid restore(const WikiFile& page, const ParsedPage& state, const Caller& writer);

  // --- Following people

  // Makes the latest version what the page's file says. Returns whether it said something else.
  // Where the file was moved, the page at its former place goes: give that place, or else the pages
  // among which to look for its text.
  bool take_in(const WikiFile& page, std::optional<WikiFile> moved_from = {},
               wiki::Departures* departures = nullptr);
  // A page as its file says it, without secrets. Nothing where there is no file.
  std::optional<ParsedPage> read(const WikiFile& page);
  // Retires the version, if it is still the latest one and its file is missing.
  bool retire_missing(const WikiFile& page, const Uuid& version);
  // The same for a version whose path is that of no page, whoever made it one. Its file stays.
  bool retire_other(const WikiFile& page, const Uuid& version);
  // Whatever differs in a file from now on was written by people.
  void trust_files() { was_killed_ = false; }
  // How many files a pass through the tree has still to read: many where a wiki was brought from
  // elsewhere, and searches don't find their pages yet.
  void note_unread_files(std::size_t count) { unread_files_ = count; }
  std::size_t unread_files() const { return unread_files_; }

  // --- Names of projects, which their directories show

  // After a project got another name. Commits. Returns a warning if that failed: the next start
  // catches up on it.
  std::optional<std::string> refresh_renamed_scope(const Scope& project);
  // Of all projects. Returns how many files changed.
  int refresh_scope_manifests();

  // --- Whatever changes more than the text of pages: wiki/relocation.h

  // Changes rows while nobody else changes a page, and then the files that have to follow them
  // (store/projects/file_moves.h). After a kill in between they follow when the wiki is opened again. Returns why they
  // still wait for that.
  std::optional<std::string> relocate(std::string_view op, const std::function<void(db::Connection&)>& change);
  // For copies of the whole memory: between the two, which see the same moment, nothing moves, joins another or goes.
  // `files` may be called twice.
  void read_together(const std::function<void()>& files, const std::function<void(db::Connection&)>& rows);
  // The page as it would be read from a file with this text.
  pages::NewPage read_text(const WikiFile& place, std::string_view text);

  // Writers commit when they have done all that belongs together.
  wiki::History& history() { return history_; }
  wiki::Files& files() { return files_; }
  // What moved or was purged while another program was at work there may still have its files, or be in the history.
  // Throws while it can't be done.
  void finish_relocations();

  Store& store() { return store_; }
  const Sanitizer& sanitizer() const { return sanitizer_; }

 private:
  // How a page is put into its file.
  struct Manner {
    ParsedPage sent;  // before it was admitted
    bool keeps_properties = false;
    bool keeps_time = false;
    bool is_accepted = false;
    const ParsedPage* restored = nullptr;  // the earlier state that it brings back
  };
  using Storing = std::function<Outcome(db::Connection&)>;

  // Everything above that writes ends here. `store_them` gets the pages as their files say them.
  Outcome put(std::vector<pages::GuardedPage>& pages, const std::vector<Manner>& manners,
              const Storing& store_them);
  // Nothing when somebody changed one of the files meanwhile.
  std::optional<Outcome> try_to_put(std::vector<pages::GuardedPage>& pages,
                                    const std::vector<Manner>& manners,
                                    const std::vector<ParsedPage>& wanted,
                                    const Storing& store_them);
  pages::NewPage admit(PageWrite page, const AdmissionContext& context, const Caller& writer);
  AdmissionContext context_of(const Scope& scope, AdmissionOp op, const Caller& writer);

  // For whoever holds the lock of the tree. Throws with the first file that can't follow.
  void follow_rows();
  void join_files(const std::string& source, const std::string& target, std::string_view mark);
  // What was purged goes from the history, too.
  void forget_history();
  std::optional<std::string> try_to_follow(const std::function<void()>& step);
  // Makes it the place where the project is by now, which its caller has looked up earlier. Whoever has waited for the
  // lock of a page asks this before anything else. Returns whether the project was elsewhere.
  bool follow_project(Scope& place);

  // The page's files since its project is known, the present one first.
  std::vector<std::string> files_of(const WikiFile& page) const;
  void put_back(const WikiFile& page, const std::string& aside);
  bool remove_locked(const WikiFile& page, const AdmissionContext& context, const Caller& writer,
                     const std::optional<Uuid>& only_if);
  std::optional<std::string> move_aside_with_history(const WikiFile& page, bool is_guarded);
  std::set<Uuid> evict_locked(const Scope& scope, const std::vector<pages::Retired>& pages,
                              const AdmissionContext& context);
  void finish_removals();
  // What was learned and then deleted by somebody must not be learned again of the same words.
  static void note_unwanted(db::Connection& db, const WikiFile& place, const pages::Page& page);
  // Before a page gets its path.
  void check_path(const WikiFile& page);
  // As the database has it: without secrets.
  ParsedPage clean(ParsedPage page) const;
  void mark_origin(ParsedPage& page, std::string_view present, TrustClass trust,
                   bool is_accepted) const;
  // Makes the page what its file says, whoever wrote that.
  void read_back(pages::NewPage& page, std::string_view text, std::string* fault = nullptr);

  // For whoever holds the lock of the page:
  bool adopt(pages::NewPage page, std::optional<WikiFile> former);
  // What somebody wrote into the files a moment ago must not be lost under the next texts: it
  // becomes versions of the pages, and is in a commit.
  void keep_edits(const std::map<WikiFile, std::string>& texts, const std::string& message,
                  bool is_guarded);
  std::optional<TrustClass> trust_in(const pages::NewPage& page);

  Store& store_;
  const Sanitizer& sanitizer_;
  AdmissionChain& admission_;
  wiki::Files files_;
  wiki::History history_;
  wiki::Manifests manifests_;
  wiki::PageLocks locks_;
  std::atomic<std::uint64_t> relocations_ = 0;  // counted by whoever holds the lock of the tree, before they begin

  // Exists while the wiki is open: whoever finds it knows that the last run was killed. Then a file
  // may hold what one of the writers here had not told the database yet, and that must not pass for
  // the word of a person.
  const std::filesystem::path mark_;
  std::atomic<bool> was_killed_;
  std::atomic<std::size_t> unread_files_ = 0;
};

}  // namespace orvane
