// Who calls. Routes stand behind a check of each request's credential (gates.h), and their handlers learn the
// outcome:
//
//   ... caller_of(request).actor.identity_key() ...
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/http_router.h"
#include "base/workers.h"
#include "core/caller.h"
#include "core/settings/auth.h"
#include "store/people/api_credentials.h"
#include "store/people/web_sessions.h"
#include "store/sessions/former_work.h"
#include "store/store.h"

namespace orvane {

class AuthState {
 public:
  // Uses the store as long as it lives.
  AuthState(const AuthSettings& settings, Store& store);

  // Whether nobody gets in without a credential. Never changes.
  bool is_required() const { return settings_.bearer_token || expects_people_; }
  // Whether people sign in with passwords: as it was at the start, when the settings could ask for
  // it too, ...
  bool expects_people() const { return expects_people_; }
  // ...and by now.
  bool people_sign_in();
  // Whether this server tells people apart: a proxy names them, or they have accounts. Until then
  // nothing has an owner. What there is by then is given to root, or the second person would see it
  // all.
  bool distinguishes_operators();

  // Whoever holds the server's own token, or works on its data directly.
  Caller root();
  bool is_name_of_root(std::string_view username) const;

  // With whose rights the caller works: the one answer for tools, hooks and routes.
  Viewer viewer_of(const Caller& caller);
  former_work::Worker worker_of(const Caller& caller);

  // Why the caller may not do what concerns everybody here; nothing for those who may. Where people
  // have accounts, only the server's root does.
  std::optional<std::string_view> refuses_as_operator(const Caller& caller);

  // Whether a proxy that signs people in has sent the request.
  bool comes_from_proxy(const http::Headers& headers) const;
  // Who sent the request, by its bearer token: that of the server itself, that of a proxy which has
  // signed somebody in, or an API credential. Nothing when it has none that is valid; throws
  // AssertionError when the proxy names nobody.
  std::optional<Caller> authenticate(const http::Headers& headers);
  // The same for a token that came in another way: no proxy sends its own there.
  std::optional<Caller> holder_of(std::string_view token);

  // Beside the request, and not each time.
  void note_use(const web_sessions::Session& session);

  const AuthSettings& settings() const { return settings_; }
  Store& store() { return store_; }

  // An answer that goes on lasts as long as the credential in the headers of its request: once that may have
  // been taken away, those that have lost theirs are ended.
  void watch(const http::Headers& headers, const std::shared_ptr<http::EventStream>& answer);
  void end_lost_answers();

 private:
  std::optional<Caller> find_user(std::string_view token);
  // Of whom a proxy names: people have the same rights, and one name, whichever way they come. False for those
  // who are to stay out.
  bool find_account(Caller& caller);
  bool give_past_to_root();
  void note_use(const api_credentials::Holder& holder);
  void note_visit(const ActorContext& visitor);
  // Runs `write` unless the same was noted less than `interval` ago.
  void note(const Uuid& what, Micros interval,
            std::function<void(db::Connection&, Micros now)> write);

  const AuthSettings settings_;
  const ActorContext root_;
  const ActorContext named_root_;  // among others, who must not take root's work for nobody's
  const std::optional<std::string> confined_token_;
  Store& store_;
  const bool expects_people_;

  // Whether there were ever others beside root: its work has had its name since.
  const bool was_shared_;
  std::atomic<bool> has_given_past_ = false;
  std::mutex giving_past_;  // taken before the store's

  struct OpenAnswer {
    http::Headers headers;
    std::weak_ptr<http::EventStream> events;
  };

  std::mutex lock_;
  std::vector<OpenAnswer> open_answers_;
  // Uses are noted beside the requests, so that a busy writer holds up none of them.
  std::unordered_map<Uuid, Micros> last_noted_;  // by credential or session
  Workers noting_{"orvane-auth", 1};             // its jobs use all of the above
};

// What the request's Authorization header holds for programs: nothing without one, and an empty
// text when there are several. Then a proxy may have added its own, and it would be chance who
// calls.
std::optional<std::string_view> bearer_token(const http::Headers& headers);

// Asks for a token, or lets a browser ask its user for one.
http::Response unauthorized(bool asks_browser = false);

enum class Callers {
  programs,
  programs_and_people,
  readers,  // the same, and pages that a browser opens by itself: see reader_guard
};

// The same routes behind the check. A server that requires no credentials takes everybody but web
// pages. `auth` must outlive the routes.
http::Router protect(http::Router routes, AuthState& auth, Callers callers = Callers::programs);

// Who sent a request to a protected route; elsewhere it fails. Identity and level are proven;
// agent, client and session are what the client says.
const Caller& caller_of(const http::Request& request);

}  // namespace orvane
