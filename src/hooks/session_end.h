// What is left of a session when it ends: its page in the wiki, and a handoff for whoever goes on.
#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <variant>

#include "base/workers.h"
#include "core/settings.h"
#include "knowledge/sessions/page.h"
#include "store/sessions/sessions.h"
#include "wiki/admission.h"
#include "wiki/wiki.h"

namespace orvane::hooks {

// Any number of threads may use it.
//
// A session stays open until its page is written; then it ends, together with its handoff, in one
// transaction. So whoever finds it open after a crash can do all of this again, and the agent that
// starts right after it finds the handoff. Only git's history, which is slow, follows later.
class SessionEnds {
 public:
  // All of them have to outlive it. `has_queued` is called when a model may have something to do; `has_model`:
  // one is there that writes pages of sessions.
  SessionEnds(Wiki& wiki, AdmissionChain& admission, const Config& config,
              std::function<void()> has_queued = {}, bool has_model = false)
      : store_(wiki.store()), wiki_(wiki), admission_(admission), config_(config),
        has_queued_(std::move(has_queued)), has_model_(has_model) {}

  struct End {
    Micros at;
    bool leaves_handoff = true;
    std::optional<std::string> key{};  // of the event that reports it, see store/ingest_keys.h
  };
  // For a session with work.
  void end(const sessions::Session& session, const End& end);

  // Writes down how far the session has come, because its agent may forget it or never say that it
  // ended. Never fails.
  void save(const sessions::Session& session, bool leaves_handoff);

  // Its agent is about to forget what it did, or just has: a model may write that down.
  void queue(const sessions::Session& session);

  // Writes the pages of sessions that rest: most agents never say that they end. They stay open, since somebody
  // may still be at work, and get their page anew when they rest again.
  void write_pages(const std::stop_token& stop);

  // Ends sessions whose agents have gone without a word, if that is wanted, and those that ended when
  // the server was killed. They leave a handoff too.
  void end_silent(const std::stop_token& stop);

 private:
  struct Silenced {
    int ended = 0, lifecycle_only = 0, skipped = 0, pages_written = 0;
  };

  // And sees to it that it gets into git's history.
  knowledge::SessionPage write_page(const sessions::Session& session);
  using NoHandoff = std::string_view;  // why there is none
  std::variant<AdmissionContext, NoHandoff> admit_handoff(const sessions::Session& session,
                                                          bool is_wanted);
  void leave_handoff(const sessions::Session& session, const knowledge::SessionStory& story,
                     bool is_wanted);
  // In the other projects to which its agent moved meanwhile. The page is in the first one alone.
  void hand_on_elsewhere(const sessions::Session& session, bool is_wanted);
  // In the transaction that ends a session with work.
  void close(db::Connection& db, const sessions::Session& session, const knowledge::SessionPage& page,
             Micros at) const;
  void end_if_silent(const sessions::Silent& silent, Silenced& done);
  // Whoever has begun a page goes on with it.
  bool is_for_model(const knowledge::SessionPage& page) const {
    return config_.consolidate_on_session_end || (has_model_ && page.is_by_model);
  }
  void commit_soon();

  Store& store_;
  Wiki& wiki_;
  AdmissionChain& admission_;
  const Config& config_;
  const std::function<void()> has_queued_;
  const bool has_model_;

  std::atomic<int> uncommitted_ = 0;
  Workers committer_{"orvane-commits", 1};  // last: finishes what is queued
};

}  // namespace orvane::hooks
