/*
 * Finds out who sent a request and attaches the answer to it as a Caller before the route's
 * handler runs. The layer tries the bearer token first, then a browser's session where people are
 * admitted, and refuses or lets in as nobody according to the settings. A token can be the
 * server's own, the one derived from it for confined agents, a proxy's that speaks for a person,
 * or an API credential looked up in the store. Asking whether people are told apart also hands
 * root the earlier work, so rights are worked out only through that question. One mutex guards the
 * open answers and the times of the last notes, which a worker writes beside the requests.
 */
#include "auth/auth_state.h"

#include <algorithm>
#include <stdexcept>

#include "auth/actor_headers.h"
#include "auth/browser_sessions.h"
#include "auth/request_guards.h"
#include "auth/root_name.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/event_stream.h"
#include "base/log.h"
#include "base/text.h"
#include "core/account.h"
#include "store/people/accounts.h"
#include "store/people/operators.h"
#include "store/people/other_names.h"
#include "store/people/ownership.h"
#include "store/people/users.h"
#include "store/people/visitors.h"

namespace orvane {
namespace {

constexpr log::Target log_auth{"orvane_mcp::auth"};

// A write after each request would more than double what the request costs: readers must look at
// the changed database anew.
constexpr Micros between_uses_of_tokens = micros_per_second,
                 between_uses_of_sessions = 60 * micros_per_second,
                 between_visits = micros_per_day;

// An unset secret matches nothing, not even the empty text that callers pass for a missing token.
// The time taken must not tell how much of a guess was right.
bool is_equal(const std::optional<std::string>& secret, std::string_view token) {
  return secret && digest::equal_in_constant_time(*secret, token);
}

http::Layer auth_layer(AuthState& auth, Callers callers) {
  return [&auth, callers](http::Request& request, const http::Handler& next) {
    std::optional<Caller> caller;
    try {
      caller = auth.authenticate(request.headers);
    } catch (const AssertionError& error) {
      log_auth.debug("auth rejected: invalid trusted-proxy identity assertion",
                     {{"error", error.what()}});
      return http::Response::text(std::string(error.what()) + "\n", 400);
    }
    // A session is tried only when no bearer token was sent. A wrong token, or several, thus ends
    // in a refusal and does not fall back on the browser's session.
    if (!caller && callers != Callers::programs && !bearer_token(request.headers)) {
      auto found = browser::find_caller(request, auth);
      if (auto* refusal = std::get_if<http::Response>(&found)) return std::move(*refusal);
      caller = std::get<std::optional<Caller>>(std::move(found));
    }
    // Behind a proxy that signs people in, a browser may send requests at the bidding of another
    // site, and the proxy would vouch for them too.
    if (caller && auth.comes_from_proxy(request.headers))
      if (auto refusal = refuse_other_sites(request)) return *std::move(refusal);
    if (!caller && auth.is_required()) {
      log_auth.debug("auth rejected: invalid or missing token");
      return unauthorized();
    }
    // An open server still attaches a Caller, with no identity, so that caller_of works in its
    // handlers.
    if (!caller) caller.emplace();
    // Comes after the check and touches only agent, client and session: someone with Ann's token
    // who sends the user "bob" remains Ann.
    describe_client(caller->actor, request.headers);
    caller->skipped_webhooks = webhooks_to_skip(request.headers);
    // The wish is dropped without an error, and the request goes on with no webhook left out. The
    // empty list is tested first to spare the question to the database.
    if (!caller->skipped_webhooks.empty() && auth.refuses_as_operator(*caller))
      caller->skipped_webhooks.clear();
    request.attach(*std::move(caller));
    http::Response response = next(request);
    // The credential was checked only once, but the stream goes on. It is remembered with its
    // headers so that end_lost_answers can check again.
    if (response.events && auth.is_required()) auth.watch(request.headers, response.events);
    return response;
  };
}

}  // namespace

std::optional<std::string_view> bearer_token(const http::Headers& headers) {
  std::optional<std::string_view> token;
  // Goes through all headers instead of stopping at the first match, to notice a second token.
  // Other schemes and unreadable values are passed over and do not count as one.
  for (const auto& [name, value] : headers) {
    if (!text::equal_ignoring_ascii_case(name, "authorization") || !http::is_plain_text(value))
      continue;
    const std::string_view credentials = text::trim(value);
    // With no blank the whole text is the scheme, so "Bearer" alone gives an empty token.
    // "bEARER\t  root-token" is cut at the tab and trimmed to root-token.
    const std::size_t scheme = std::min(credentials.find_first_of(" \t"), credentials.size());
    if (!text::equal_ignoring_ascii_case(credentials.substr(0, scheme), "bearer")) continue;
    // A second token makes the result empty, and a third leaves it so.
    token = token ? std::string_view() : text::trim(credentials.substr(scheme));
  }
  return token;
}

http::Response unauthorized(bool asks_browser) {
  http::Response response = http::Response::text("auth required\n", 401);
  response.headers.add("www-authenticate",
                       asks_browser
                           ? R"(Basic realm="orvane", Bearer realm="orvane", error="invalid_token")"
                           : R"(Bearer realm="orvane", error="invalid_token")");
  return response;
}

// The initializer of expects_people_ reads the database through store_, so store_ has to stay
// declared before it. That read is skipped when a setting already says that people are expected.
AuthState::AuthState(const AuthSettings& settings, Store& store)
    : settings_(settings),
      root_(root_actor(settings)),
      named_root_(named_root(settings)),
      confined_token_(settings.bearer_token ? std::optional(account::confined_token(*settings.bearer_token)) : std::nullopt),
      store_(store),
      expects_people_(settings.initial_root_password || settings.recovery_token ||
                      people_sign_in()),
      was_shared_(store.read(owner_of_the_rest).has_value()) {}

bool AuthState::people_sign_in() {
  return store_.read(accounts::people_sign_in);
}

bool AuthState::distinguishes_operators() {
  // Where the settings say it, a database that fails keeps nobody out.
  const bool does = settings_.actor_proxy_bearer_token || store_.read([&](db::Connection& db) {
    return has_operators(db, settings_);
  });
  // Looked at without the lock for speed, and again under it, since another thread may have
  // finished meanwhile. Only a success sets the flag, so a failure is tried again at the next
  // question.
  if (does && !has_given_past_) {
    // Whoever asks meanwhile waits, or they would see it.
    const std::lock_guard lock(giving_past_);
    if (!has_given_past_) has_given_past_ = give_past_to_root();
  }
  return does;
}

Caller AuthState::root() {
  Caller root{.level = AuthLevel::root};
  // The name stays even when the other accounts are gone again, because root's work was stored
  // under it.
  root.actor = distinguishes_operators() || was_shared_ ? named_root_ : root_;
  return root;
}

bool AuthState::is_name_of_root(std::string_view username) const {
  // Requires that named_root_ has an identity. When its key holds no user name, no name is root's.
  const auto root = ActorContext::of_identity(*named_root_.identity_key()).user;
  return root && is_same_name(*root, username);
}

bool AuthState::give_past_to_root() {
  try {
    const int sessions = store_.write("give_past_to_root", [&](db::Connection& db) {
      return give_rest_to(db, *named_root_.identity_key());
    });
    if (sessions > 0)
      log_auth.info("earlier sessions belong to root now", {{"sessions", sessions}});
    // True also when there was nothing to give, or each question would write to the database
    // again.
    return true;
  } catch (const std::exception& error) {
    log_auth.error("earlier sessions could not be given to root", {{"error", describe(error)}});
    return false;
  }
}

Viewer AuthState::viewer_of(const Caller& caller) {
  // To ask is to give root what was there before the others came: nobody may look sooner.
  return orvane::viewer_of(caller, distinguishes_operators());
}

former_work::Worker AuthState::worker_of(const Caller& caller) {
  // Where people are not told apart the worker has no identity, even if the caller does.
  return {viewer_of(caller), distinguishes_operators() ? caller.actor.identity_key() : std::nullopt};
}

std::optional<std::string_view> AuthState::refuses_as_operator(const Caller& caller) {
  // Has to come before the level: a confined agent is made from root and would pass the next line.
  if (caller.is_confined) return "an agent in a sandbox can not manage the server";
  if (caller.level == AuthLevel::root || !distinguishes_operators()) return std::nullopt;
  return caller.level == AuthLevel::user
             ? "admin operation is root-only in multi-user mode"
             : "admin operation requires authentication in multi-user mode";
}

bool AuthState::comes_from_proxy(const http::Headers& headers) const {
  return is_equal(settings_.actor_proxy_bearer_token, bearer_token(headers).value_or(""));
}

std::optional<Caller> AuthState::authenticate(const http::Headers& headers) {
  if (comes_from_proxy(headers)) {
    Caller caller{asserted_identity(headers), AuthLevel::user};
    // May replace the user name by the account's spelling, so the identity is read only
    // afterwards.
    if (!find_account(caller)) return std::nullopt;
    const auto identity = caller.actor.identity_key();
    // The caller has a key by now, so a root_ without one equals nobody. The proxy can then not
    // become root by any name, and the reserved one is refused below.
    if (identity == root_.identity_key()) {
      caller.level = AuthLevel::root;
    } else if (identity == named_root_.identity_key()) {
      throw AssertionError(
          "the proxy must not assert the user root: that is the server's own, unless "
          "[auth].root_username names another");
    }
    // People with an account attached are known by it; the others are remembered as visitors.
    if (!caller.user_id) note_visit(caller.actor);
    log_auth.debug("identity asserted by trusted proxy",
                   {{"actor", *identity}, {"level", record::name(caller.level)}});
    return caller;
  }
  return holder_of(bearer_token(headers).value_or(""));
}

bool AuthState::find_account(Caller& caller) {
  ActorContext& actor = caller.actor;
  // Somebody known only by issuer and subject has no name to look up.
  if (!actor.user) return true;
  const auto [meant, visitors] = store_.read([&](db::Connection& db) {
    const std::string_view name = text::trim(*actor.user);
    auto accounts = users::meant_by(db, name);
    // An account of nearly its name must not take root's place.
    if (actor.identity_key() == root_.identity_key())
      std::erase_if(accounts, [&](const users::User& user) { return user.username != name; });
    // A subject, or an earlier visit under exactly this identity, settles who it is. Only a
    // newcomer is compared with visitors of a similar name.
    const bool is_known = actor.sub || visitors::identity_of(db, visitor_id(*actor.identity_key()));
    return std::pair(std::move(accounts), is_known ? std::vector<std::string>() : visitors_called(db, name));
  });
  // One disabled account among those meant is enough to keep the person out, even if another would
  // match.
  if (std::ranges::any_of(meant, [](const users::User& user) { return user.disabled_at.has_value(); }))
    return false;
  // A single earlier visitor lends the newcomer its spelling. With two or more it would be a
  // guess, and the name stays as sent.
  if (meant.empty() && visitors.size() == 1) actor.user = ActorContext::of_identity(visitors.front()).user;
  if (meant.size() != 1) return true;
  actor.user = meant.front().username;
  // Someone with a subject takes the account's name but not its id: issuer and subject remain the
  // identity.
  if (!actor.sub) caller.user_id = meant.front().id;
  return true;
}

std::optional<Caller> AuthState::holder_of(std::string_view token) {
  if (token.empty()) return std::nullopt;
  if (is_equal(settings_.bearer_token, token)) return root();
  // The agent gets root's identity and level. The flag alone tells it apart, so code that grants
  // root's rights must look at it too.
  if (is_equal(confined_token_, token)) {
    Caller agent = root();
    agent.is_confined = true;
    return agent;
  }
  // Stored hashes are made with the pepper, so without one no credential can be matched.
  return settings_.token_pepper ? find_user(token) : std::nullopt;
}

std::optional<Caller> AuthState::find_user(std::string_view token) {
  const digest::Sha256 hash = api_credentials::hash_of(token, *settings_.token_pepper);
  std::optional<api_credentials::Holder> holder;
  try {
    holder = store_.read(
        [&](db::Connection& db) { return api_credentials::find_holder(db, hash, now_micros()); });
  } catch (const std::exception& error) {
    // Refused like an unknown token, so that trouble in the database opens no door.
    log_auth.error("auth: api_credentials lookup failed", {{"error", describe(error)}});
  }
  if (!holder) return std::nullopt;
  log_auth.debug("authenticated as DB user", {{"actor.user", holder->username}});
  note_use(*holder);
  // The level is user whatever role the account has; root comes only by the server's token or the
  // proxy's word.
  return Caller{{.user = holder->username, .name = holder->name, .email = holder->email},
                AuthLevel::user,
                holder->user};
}

void AuthState::watch(const http::Headers& headers, const std::shared_ptr<http::EventStream>& answer) {
  const std::lock_guard lock(lock_);
  // Streams that have ended are cleared out whenever one is added, which keeps the list from
  // growing with each answer ever given.
  std::erase_if(open_answers_, [](const OpenAnswer& open) { return open.events.expired(); });
  open_answers_.push_back({headers, answer});
}

void AuthState::end_lost_answers() {
  std::vector<OpenAnswer> open;
  {
    const std::lock_guard lock(lock_);
    // Copied so that the check runs without the lock: authenticate may reach note, which takes the
    // same mutex and would wait for itself.
    open = open_answers_;
  }
  for (const OpenAnswer& answer : open)
    if (const auto events = answer.events.lock(); events && !authenticate(answer.headers)) events->end();
}

void AuthState::note_use(const api_credentials::Holder& holder) {
  // The job may run after the holder is gone, so it captures copies of the ids.
  note(holder.credential, between_uses_of_tokens,
       [credential = holder.credential, user = holder.user](db::Connection& db, Micros now) {
         api_credentials::touch(db, credential, now);
         users::touch_last_seen(db, user, now);
       });
}

void AuthState::note_visit(const ActorContext& visitor) {
  // A visitor has no account id. The one made from the identity stands in as the key.
  note(visitor_id(*visitor.identity_key()), between_visits,
       [identity = *visitor.identity_key()](db::Connection& db, Micros) { visitors::note(db, identity); });
}

void AuthState::note_use(const web_sessions::Session& session) {
  note(session.id, between_uses_of_sessions,
       [id = session.id, user = session.user.id](db::Connection& db, Micros now) {
         web_sessions::touch(db, id, now);
         users::touch_last_seen(db, user, now);
       });
}

void AuthState::note(const Uuid& what, Micros interval,
                     std::function<void(db::Connection&, Micros)> write) {
  const Micros now = now_micros();
  {
    const std::lock_guard lock(lock_);
    // A new key starts at zero, so the first use is written. With an interval of one second, a use
    // at 10.0 s is noted, one at 10.4 s is not, and one at 11.0 s is again.
    Micros& last = last_noted_[what];
    if (now - last < interval) return;
    // Set before the write has run, so that requests at the same time queue one job. A failed
    // write is therefore not repeated until the interval is over.
    last = now;
  }
  noting_.run([this, what, write = std::move(write), now] {
    try {
      store_.write("note_use", [&](db::Connection& db) { write(db, now); });
    } catch (const std::exception& error) {
      log_auth.warn("the use of a credential could not be noted",
                    {{"error", describe(error)}, {"credential_id", what.text()}});
    }
  });
}

http::Router protect(http::Router routes, AuthState& auth, Callers callers) {
  routes.wrap(auth_layer(auth, callers));
  // Readers' routes get their own guard whether or not credentials are required; browser_guard is
  // for the other routes of an open server.
  if (callers == Callers::readers)
    routes.wrap(reader_guard);
  else if (!auth.is_required())
    routes.wrap(browser_guard);
  return routes;
}

const Caller& caller_of(const http::Request& request) {
  // Missing only where the layer did not run, a mistake in the setup of the routes and not of the
  // client.
  if (const Caller* caller = request.find<Caller>()) return *caller;
  throw std::logic_error("this route is not protected: nobody checked who calls");
}

}  // namespace orvane
