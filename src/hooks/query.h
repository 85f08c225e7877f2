// What hooks say in the query of their requests: the events that they report (`POST /hook`, and each
// `url` of `POST /hook/batch`), and the texts that they fetch for their agents.
//
// All of it is kept as it was sent. Blank values count as absent, and a value that doesn't fit does
// too, unless something else is said.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "base/text.h"
#include "base/time.h"
#include "store/people/ownership.h"
#include "store/sessions/project_of_work.h"

namespace orvane::hooks {

// Where the agent works. The records of all requests begin with it as their base.
struct PlaceQuery {
  std::string cwd;
  std::string workspace;
  std::string project;
  std::string project_src;
  std::string identity;
  std::string identity_src;
  std::string identity_style;
  std::string remote;  // in place of these three, from whoever can't tell them: the repository's address
  std::optional<std::string> aliases;  // ones that don't fit refuse the request
  std::string repository;     // the main working tree
  std::string repository_id;  // of that folder, whatever it is called
  std::string origin;         // the folder from which it was cloned
  std::string default_global;  // searches that name no project look into all of them
  std::string managed_run;  // to which the session belongs

  // `directory` is what the agent itself says of it. Throws AliasError.
  work::Place place(std::string_view directory = {}) const;
};

// What a query says of it that is about nothing else. Throws AliasError.
work::Place place_in(std::string_view query);

// For the tables of such records: their own fields, then those of the place.
std::vector<record::Field> with_place(std::vector<record::Field> fields);

struct HookQuery : PlaceQuery {
  std::string event;
  std::string agent;
  std::string session_id;
  std::string extension;
  std::string source_event;
  std::string drop_subagent;
  std::string session_origin;
  std::string capture_assistant;
  std::string ingest_key;
  std::string all_owners;
  std::string auto_handoff;
  std::string profile_contribute;
  std::string doubtful;  // perhaps nobody has typed the prompt: it stands in a file of the checkout, or came out of one
  std::string unread_answer;  // to a ContextQuery, by its `request`: the agent never got it
  std::string ws_idle;  // as in ContextQuery, of a session that may be in a workstream

  static const record::Table& table();
};

// Of the texts that an agent gets back. Switches are left to the configuration unless they are on or
// off.
struct ContextQuery : PlaceQuery {
  std::string agent;
  std::string session_id;
  std::string briefing;
  std::string briefing_budget;
  std::string profile_contribute;
  std::string profile_consume;
  std::optional<std::string> default_result_limit;  // blank ones remove what the project had
  std::optional<std::string> min_relevance;
  std::string profile_digest;
  std::string handoff;
  std::string recovery;
  std::string claim;
  std::string inbox_only;
  std::string project_change;
  std::string auto_handoff;  // as in HookQuery: who leaves none gets none
  std::string from_conversation;  // it begins out of another one, which was put away for it or copied
  std::string checkout;      // where the marker file, or the repository around it, is
  std::string request;       // a random name, for HookQuery::unread_answer
  // The checkout wants its sessions to work in a workstream, also where nobody has started them by `orvane run`.
  std::string ws_attach;
  std::string ws_select;       // "newest", "new", or a name
  std::string ws_idle;         // for so many seconds it keeps its place there without doing anything
  std::string ws_repo_fp;      // see CheckoutRequest
  std::string ws_worktree_fp;

  std::optional<Uuid> session(db::Connection& db, const OwnerVisibility& who) const;
  // In bytes; nothing when no brief is wanted.
  std::optional<std::size_t> brief_budget() const;

  static const record::Table& table();
};

// As `ws_idle` says it.
Micros longest_silence(std::string_view seconds);

// A number in a query; nothing for every other text.
template <class T>
std::optional<T> read_number(std::string_view text) {
  try {
    return record::from_json<T>(json::Value(text::trim(text)), record::Source::texts);
  } catch (const record::Error&) {
    return std::nullopt;
  }
}

}  // namespace orvane::hooks
