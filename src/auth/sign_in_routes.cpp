/*
 * Signs people in and out, changes passwords, recovers root and tells a proxy whether a session is
 * good. A request runs through the wrapper in add_sign_in_routes, which turns exceptions into
 * answers, into a method of the one SignIns that all routes share, and with it the limits of wrong
 * tries. Passwords and the recovery token are tested inside `check`, so that a try is counted
 * before it is tested. Store reads come before the slow hashing and writes after it, so neither is
 * held open meanwhile.
 */
#include "auth/sign_in_routes.h"

#include <memory>

#include "auth/browser_sessions.h"
#include "auth/client_address.h"
#include "auth/new_password.h"
#include "auth/root_name.h"
#include "auth/secret_hash.h"
#include "auth/sign_in_limits.h"
#include "auth/sign_in_records.h"
#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/text.h"
#include "store/people/accounts.h"

namespace orvane {
namespace {

using browser::refuse;
using web_sessions::Session;

constexpr log::Target log_people{"orvane_mcp::human_auth"};

// Names and passwords; strangers send them.
constexpr std::size_t longest_body = 64 * 1024;

http::Response done() {
  return browser::not_kept({.status = 204});
}

template <class T>
http::Response answer(const T& record) {
  return browser::not_kept(http::Response::json(record::to_json(record)));
}

// One text for whatever is wrong: strangers learn nothing from it.
template <class Input>
std::optional<http::Response> read_strangers_body(const http::Request& request, Input& input) {
  // What exactly was wrong is dropped here. The routes behind the other gates return the refusal
  // of http::read_body as it is.
  if (http::refuse_other_than_json(request))
    return refuse(415, "expected Content-Type: application/json");
  if (http::read_body(request, Input::table(), &input))
    return refuse(400, "invalid body");
  return std::nullopt;
}

// While the password must be changed, all capabilities stay false. After that everybody may read
// and write, and root may also administer and manage users.
SignedIn summary_of(const users::User& user) {
  SignedIn summary{.username = user.username,
                   .name = user.name,
                   .role = user.role,
                   .must_change_password = user.must_change_password,
                   .via = "session"};
  const bool is_root = user.role == users::Role::root;
  if (!user.must_change_password)
    summary.capabilities = {
        .normal_read = true, .normal_write = true, .admin = is_root, .user_management = is_root};
  return summary;
}

class SignIns {
 public:
  // Keeps references to `auth`, which must therefore outlive the routes.
  SignIns(AuthState& auth, std::string_view base_path)
      : auth_(auth), settings_(auth.settings()), cookies_{base_path.empty() ? "/" : std::string(base_path), settings_.secure_cookie} {
    for (const std::string& network : settings_.trusted_proxy_cidrs)
      trusted_.push_back(Network::parse(network));
  }

  http::Response log_in(const http::Request& request);
  http::Response recover(const http::Request& request);
  http::Response tell_who(const http::Request& request);
  http::Response change_password(const http::Request& request);
  http::Response log_out(const http::Request& request);
  http::Response introspect(const http::Request& request);

 private:
  std::string source_of(const http::Request& request);
  // Whether the attempt was right. Nothing when there were too many; then, and when checking fails,
  // it does not count.
  std::optional<bool> check(const SignInLimits::Try& attempt,
                            const std::function<bool(AskedBy)>& is_right);

  AuthState& auth_;
  // Must stay declared before `cookies_`: members are initialized in this order, and the cookies
  // take a setting from here.
  const AuthSettings& settings_;
  const browser::CookieScope cookies_;
  std::vector<Network> trusted_;
  // Shared by sign-in, recovery and password change, which keep apart by the keys they use.
  SignInLimits limits_;
  std::atomic<bool> has_warned_ = false;
};

// Gives the text under which tries are counted. The warning is for requests that name a forwarded
// address while the peer's own is what counts. The flag is tested last, so it is used up only by a
// request that really warns, and then once for this object.
std::string SignIns::source_of(const http::Request& request) {
  const IpAddress address = client_address(request, trusted_);
  if (request.headers.contains("x-forwarded-for") &&
      address.source() == IpAddress::parse(request.peer).value_or(IpAddress()).source() &&
      !has_warned_.exchange(true))
    log_people.warn(
        "people sign in through a proxy that is not trusted, so they share one limit of wrong "
        "passwords; name its network in [auth].trusted_proxy_cidrs",
        {{"proxy", request.peer}});
  return address.source();
}

std::optional<bool> SignIns::check(const SignInLimits::Try& attempt,
                                   const std::function<bool(AskedBy)>& is_right) {
  // Counted before the slow test starts, so tries sent at the same moment see each other.
  if (!limits_.admits(attempt)) return std::nullopt;
  try {
    // A browser known to the user waits with the known, so a crowd of strangers can't hold it up.
    const bool right = is_right(attempt.browser.empty() ? AskedBy::strangers : AskedBy::the_known);
    if (right) limits_.take_back(attempt);
    return right;
  } catch (...) {
    // HashesBusy comes by here too: whoever was sent away untested has not guessed wrong.
    limits_.take_back(attempt);
    throw;
  }
}

http::Response SignIns::log_in(const http::Request& request) {
  const std::string source = source_of(request);
  const auto known = browser::cookie(request.headers, browser::known_cookie);
  // Refuses before the body is read. A known cookie merely puts this off: unless it turns out to
  // belong to the named account, `check` applies the limit of the address all the same.
  if (!known && limits_.is_limited(source)) return refuse(429, "too many login attempts");
  Credentials credentials;
  if (auto refusal = read_strangers_body(request, credentials)) return *std::move(refusal);

  const std::string_view username = text::trim(credentials.username);
  std::optional<accounts::Account> account;
  // The digest keeps the key at 64 characters, however long the name that was sent.
  SignInLimits::Try attempt{source, digest::sha256_hex(username)};
  // `attempt.browser` is filled only if the cookie's user is the one who signs in. Somebody else's
  // browser is a stranger to this account.
  auth_.store().read([&](db::Connection& db) {
    account = accounts::find(db, username);
    if (known && account && web_sessions::user_of(db, *known) == account->user.id)
      attempt.browser = digest::sha256_hex(*known);
  });
  // Disabled accounts and those without a password are treated like names that nobody has: same
  // work, same answer.
  const bool can_sign_in = account && !account->user.disabled_at && account->password_hash;
  const auto is_right = check(attempt, [&](AskedBy by) {
    if (can_sign_in) return verify_secret(credentials.password, *account->password_hash, by);
    verify_nobodys_secret(credentials.password, by);
    return false;
  });
  // Nothing means too many tries, false means a wrong password; the two must not be mixed up.
  if (!is_right) return refuse(429, "too many login attempts");
  if (!*is_right) return refuse(401, "invalid credentials");

  const auto tokens = web_sessions::Tokens::generate();
  // Gets the account as it was read before hashing. It may have changed since then, in which case
  // there is no expiry and no session is given.
  const auto expires_at = auth_.store().write("issue_web_session", [&](db::Connection& db) {
    return accounts::sign_in(db, *account, tokens, now_micros());
  });
  if (!expires_at) {
    log_people.warn(
        "session issuance rejected after password verification",
        {{"error", "credentials no longer valid"}, {"user_id", account->user.id.text()}});
    return refuse(401, "invalid credentials");
  }
  http::Response response = answer(summary_of(account->user));
  browser::give_session(response, tokens, *expires_at, cookies_);
  return response;
}

http::Response SignIns::recover(const http::Request& request) {
  // Apart from the sign-ins: who guesses passwords must not keep the owner from this.
  const SignInLimits::Try attempt{source_of(request) + " recovers", "root"};
  // The suffix makes "<address> recovers" a key of its own, with its own ten tries. "root" meets
  // no name from log_in either, because those are hex digests.
  if (limits_.is_limited(attempt.address)) return refuse(429, "too many login attempts");
  Recovery recovery;
  if (auto refusal = read_strangers_body(request, recovery)) return *std::move(refusal);

  const std::string username = root_name(settings_);
  const auto is_right = check(attempt, [&](AskedBy by) {
    const bool has_token =
        settings_.recovery_token &&
        digest::equal_in_constant_time(*settings_.recovery_token, recovery.recovery_token);
    // Looked at even if the token is wrong, and an unfit password gets the same 401 as a wrong
    // token. It also counts as a wrong try.
    const bool is_usable = recovery.new_password == recovery.new_password_confirmation &&
                           auth_.store().read([&](db::Connection& db) {
                             return !password_fault(recovery.new_password, username, settings_, db);
                           });
    // A failure costs one hash here, as a success does below with hash_secret, so the time does
    // not tell whether the token was right.
    if (!has_token || !is_usable) verify_nobodys_secret(recovery.recovery_token, by);
    return has_token && is_usable;
  });
  if (!is_right) return refuse(429, "too many login attempts");
  if (!*is_right) return refuse(401, "invalid credentials");

  const accounts::Root root{.username = username,
                            .name = settings_.root_name,
                            .email = settings_.root_email,
                            .password_hash = hash_secret(recovery.new_password)};
  auth_.store().write("recover_root",
                      [&](db::Connection& db) { accounts::recover_root(db, root, now_micros()); });
  log_people.info("root recovered via break-glass", {{"username", username}});
  http::Response response = done();
  browser::take_old_cookie(response, settings_.secure_cookie);
  return response;
}

http::Response SignIns::tell_who(const http::Request& request) {
  // No session is possible where the server requires no sign-in. Such callers may do everything
  // but manage users.
  const Session* session = request.find<Session>();
  http::Response response = answer(
      session
          ? summary_of(session->user)
          : SignedIn{.capabilities = {.normal_read = true, .normal_write = true, .admin = true}});
  browser::take_old_cookie(response, settings_.secure_cookie);
  return response;
}

http::Response SignIns::change_password(const http::Request& request) {
  PasswordChange change;
  if (auto refusal = http::read_body(request, PasswordChange::table(), &change))
    return *std::move(refusal);
  if (change.new_password != change.new_password_confirmation)
    return refuse(400, "password confirmation does not match");
  // Needs a session in the request, and so the route has to stay behind Gate::signed_in.
  const Session& session = *request.find<Session>();
  std::optional<std::string_view> fault;
  std::optional<accounts::Account> account;
  // The account is read together with the fault and kept: its hash is checked below, and the write
  // compares against this state.
  auth_.store().read([&](db::Connection& db) {
    fault = password_fault(change.new_password, session.user.username, settings_, db);
    account = accounts::find(db, session.user.username);
  });
  if (fault) return refuse(400, *fault);
  // Whoever gave them the present one may still know it.
  if (change.new_password == change.current_password)
    return refuse(400, "the new password is the present one: choose another");
  if (!account || !account->password_hash) return refuse(401, "auth required");

  // Whoever has found an open browser must not find out the password with it.
  const SignInLimits::Try attempt{"", "", session.id.text()};
  // With a browser key the limits ignore address and name, hence the empty ones. Each session thus
  // gets ten wrong tries within a minute and uses up nobody else's.
  const auto is_right = check(attempt, [&](AskedBy by) {
    return verify_secret(change.current_password, *account->password_hash, by);
  });
  if (!is_right) return refuse(429, "too many login attempts");
  if (!*is_right) return refuse(401, "invalid credentials");

  const std::string hash = hash_secret(change.new_password);
  const auto tokens = web_sessions::Tokens::generate();
  // False if the credentials changed after the account was read. Then nothing is given out, and
  // the browser is told to try again.
  const bool has_changed = auth_.store().write("change_password", [&](db::Connection& db) {
    return accounts::change_password(db, *account, hash, session, tokens, now_micros());
  });
  if (!has_changed) {
    log_people.warn("password change lost its concurrency check",
                    {{"user_id", session.user.id.text()}});
    return refuse(409, "credentials changed; retry");
  }
  http::Response response = done();
  // New tokens, but the expiry of the old session: changing the password does not prolong it.
  browser::give_session(response, tokens, session.expires_at, cookies_);
  return response;
}

http::Response SignIns::log_out(const http::Request& request) {
  // Without the cookie there is nothing to revoke, yet the answer is the same 204.
  if (const auto token = browser::cookie(request.headers, browser::session_cookie))
    auth_.store().write("revoke_web_session", [&](db::Connection& db) {
      web_sessions::revoke(db, *token, now_micros());
    });
  http::Response response = done();
  browser::take_session(response, cookies_);
  return response;
}

// A bad session is no error here: the proxy gets an ordinary answer whose `authenticated` is
// false.
http::Response SignIns::introspect(const http::Request& request) {
  SessionQuestion question;
  if (auto refusal = http::read_body(request, SessionQuestion::table(), &question))
    return *std::move(refusal);
  const auto session = auth_.store().read(
      [&](db::Connection& db) { return web_sessions::find(db, question.session, now_micros()); });
  // The proxy may write the method in any case: "post" becomes "POST" and needs the CSRF token,
  // while "get" passes without one.
  const std::string method = text::ascii_upper(question.method);
  const bool changes =
      method == "POST" || method == "PUT" || method == "PATCH" || method == "DELETE";
  if (!session || session->user.disabled_at ||
      (changes && !(question.csrf && session->has_csrf_token(*question.csrf))))
    return answer(SessionVerdict());
  // Keys are for root alone, and not while root still has to change the password.
  const users::User& user = session->user;
  return answer(SessionVerdict{
      .authenticated = true,
      .username = user.username,
      .can_manage_api_keys = user.role == users::Role::root && !user.must_change_password});
}

}  // namespace

void add_sign_in_routes(GuardedRoutes& routes, AuthState& auth, std::string_view base_path) {
  // Every handler holds a share of this, so it lives as long as the routes. One for each route
  // would give each its own limits.
  const auto sign_ins = std::make_shared<SignIns>(auth, base_path);
  // Wraps a method into a handler that lets no std::exception out.
  const auto answered_by = [&](http::Response (SignIns::*handle)(const http::Request&)) {
    return [sign_ins, handle](const http::Request& request) {
      try {
        return (*sign_ins.*handle)(request);
      } catch (const HashesBusy& busy) {
        return refuse(429, busy.what());
      } catch (const std::exception& error) {
        return browser::unavailable(error);
      }
    };
  };
  // One router for each gate, so where a route is added here decides who may reach it.
  http::Router for_everybody, for_proxy, for_signed_in;
  for_everybody.post("/auth/login", answered_by(&SignIns::log_in));
  for_everybody.post("/auth/recovery", answered_by(&SignIns::recover));
  for_proxy.post("/internal/auth/session-introspect", answered_by(&SignIns::introspect));
  for_signed_in.post("/auth/password", answered_by(&SignIns::change_password));
  for_signed_in.post("/auth/logout", answered_by(&SignIns::log_out));
  // A server that asks for nothing tells everybody that they may come in.
  (auth.is_required() ? for_signed_in : for_everybody)
      .get("/auth/me", answered_by(&SignIns::tell_who));
  // Only the routes open to strangers get this limit, and it is set before the router is moved
  // away.
  for_everybody.limit_body(longest_body);
  routes.add(Gate::everybody, std::move(for_everybody));
  routes.add(Gate::proxy, std::move(for_proxy));
  routes.add(Gate::signed_in, std::move(for_signed_in));
}

}  // namespace orvane
