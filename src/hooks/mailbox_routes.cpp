/*
 * Serves the message routes by turning HTTP requests into calls on the store and the mailbox. One
 * handler template reads the input record, runs a method of a shared object, writes its answer
 * record as JSON, and turns what was thrown on the way into a status. So the methods only check
 * their input, resolve project names for the access they need, and return or throw. The record
 * tables at the end tie the JSON names to the fields for both directions.
 */
#include "hooks/mailbox_routes.h"

#include <fmt/format.h>

#include <algorithm>
#include <memory>

#include "base/error.h"
#include "base/http_input.h"
#include "base/log.h"
#include "base/text.h"
#include "store/projects/scope_status.h"
#include "wiki/webhook.h"

namespace orvane::hooks {
namespace {

constexpr log::Target log_messages{"orvane_mcp::messages"};

http::Response refuse(int status, std::string_view text) { return http::Response::json({{"error", text}}, status); }

// Thrown rather than returned, so that a check in a helper can end the request as well. handler()
// catches it and makes the answer.
struct Refusal {
  int status;
  std::string text;
};

// Throws on a text that is no UUID instead of passing on nothing: for cancel() nothing means every
// unread message, so a mistyped id must not turn into that.
std::optional<Uuid> read_id(const std::optional<std::string>& text) {
  if (!text) return std::nullopt;
  if (const auto id = Uuid::parse(text::trim(*text))) return id;
  throw Refusal{400, "message_id must be a full UUID"};
}

// Holds references to the store and the auth state, so both must outlive the router that these
// routes are put into.
class Routes {
 public:
  Routes(Store& store, AuthState& auth, AdmissionChain& admission, const Sanitizer& sanitizer)
      : store_(store), auth_(auth), mailbox_(store, admission, sanitizer) {}

  // The project is resolved before the box is looked at, so a caller without access hears of that
  // first, even when the box is wrong too.
  MessageList list(const ListMessagesQuery& query, const http::Request& request) {
    const ResolvedScope project = find(query.workspace, query.project, Access::read, request);
    if (query.box != "inbox" && query.box != "outbox")
      throw Refusal{400, fmt::format("box must be \"inbox\" or \"outbox\", got {}", text::quoted(query.box))};
    const auto box = query.box == "inbox" ? messages::Box::inbox : messages::Box::outbox;
    // Clamped while still unsigned, so the cast cannot overflow: 0 becomes 1, 5000 becomes 200,
    // and the record's 50 stands when the query gives no limit.
    const auto limit = static_cast<std::int64_t>(std::clamp<std::uint64_t>(query.limit, 1, 200));
    const Viewer viewer = auth_.viewer_of(caller_of(request));
    return {store_.read([&](db::Connection& db) { return messages::list(db, project.ids, box, viewer, limit); })};
  }

  // The sender needs read access to its own project but write access to the receiving one, since
  // that is where the message arrives.
  SentMessage send(const SendMessageRequest& body, const http::Request& request) {
    const ResolvedScope from = find(body.from_workspace, body.from_project, Access::read, request);
    const ResolvedScope to = find(body.to_workspace, body.to_project, Access::write, request);
    // Evidence of white space alone counts as missing. Messages of another nature pass without
    // any.
    if (body.nature == messages::Nature::measured && text::is_blank(body.evidence.value_or("")))
      throw Refusal{400, "evidence_required: measured messages require non-empty evidence"};
    return {mailbox_
                .send({.owner = owner(request),
                       .subject = body.subject,
                       .body = body.body,
                       .nature = body.nature,
                       .evidence = body.evidence},
                      from, to, caller_of(request))
                .id.text()};
  }

  // Asks for write access, unlike list(). The receiving agent is the one that the body names, else
  // the kind that the caller's identity carries, else `other`.
  PoppedMessage pop(const PopMessageRequest& body, const http::Request& request) {
    const ResolvedScope project = find(body.workspace, body.project, Access::write, request);
    const auto id = read_id(body.message_id);
    const auto& own_kind = caller_of(request).actor.agent;
    AgentKind agent = own_kind ? parse_agent_kind(*own_kind) : AgentKind::other;
    // A blank name counts as none, so the caller's own kind stays in force.
    if (const std::string_view named = text::trim(body.agent ? *body.agent : std::string_view()); !named.empty()) {
      agent = parse_agent_kind(std::string(named));
      // An unknown name parses to `other` as well, so only the spelled-out word may give that
      // kind: "other" passes, a misspelled agent gets 400.
      if (agent == AgentKind::other && named != "other") throw Refusal{400, "unknown receiving agent"};
    }
    auto message = mailbox_.pop({.viewer = auth_.viewer_of(caller_of(request)), .agent = agent, .user = owner(request)}, project, id, caller_of(request), request.gone);
    // An empty inbox is no error. The answer is a success without a message, and then without the
    // security notice too.
    if (!message) return {};
    return {std::move(message), std::string(messages::security_notice)};
  }

  // The project named here is the one that sent the messages, not the one that received them.
  CancelledMessages cancel(const CancelMessagesRequest& body, const http::Request& request) {
    const ResolvedScope sender = find(body.workspace, body.project, Access::write, request);
    return {mailbox_.cancel(sender, read_id(body.message_id), caller_of(request))};
  }

 private:
  // Resolves the two names for this caller and this access within one read of the store. The
  // methods run it before they act, so a refused scope leaves the mailbox untouched.
  ResolvedScope find(const std::string& workspace, const std::string& project, Access access,
                     const http::Request& request) {
    const Viewer viewer = auth_.viewer_of(caller_of(request));
    return store_.read(
        [&](db::Connection& db) { return scope::by_names(db, workspace, project, viewer, access); });
  }
  // An identity only where the auth state tells operators apart, else nothing. send() and pop()
  // both take it from here, so the two agree on when messages have an owner.
  std::optional<std::string> owner(const http::Request& request) {
    return auth_.distinguishes_operators() ? caller_of(request).actor.identity_key() : std::nullopt;
  }

  Store& store_;
  AuthState& auth_;
  Mailbox mailbox_;
};

// Input and Answer are deduced from the method, so a route needs no more than its record types and
// their tables. The lambda copies the shared pointer, which keeps the one Routes object alive as
// long as a handler exists.
template <class Input, class Answer>
http::Handler handler(const std::shared_ptr<Routes>& routes, Answer (Routes::*run)(const Input&, const http::Request&)) {
  return [routes, run](const http::Request& request) {
    Input input;
    try {
      // A GET has its input in the query, the other routes in the body. read_body() fills `input`
      // or hands back a finished refusal, which goes out as it is.
      if (request.method == "GET") {
        input = record::from_query<Input>(request.query);
      } else if (auto refusal = http::read_body(request, Input::table(), &input)) {
        return *std::move(refusal);
      }
      return http::Response::json(record::to_json((routes.get()->*run)(input, request)));
    } catch (const Refusal& refusal) {
      return refuse(refusal.status, refusal.text);
    } catch (const record::Error& error) {
      return http::refuse_query(error);
    } catch (const ScopeError& error) {
      return refuse(status_of(error.kind()), error.what());
    } catch (const AdmissionError& error) {
      // The verb is the last part of the path, so it comes out the same with a prefix:
      // "/admin/messages/pop" gives "pop".
      const std::string verb = request.path.substr(request.path.rfind('/') + 1);
      return refuse(403, fmt::format("message {} refused by admission: {}", verb, error.what()));
    } catch (const StoreError& error) {
      // A wrong state is a conflict for the caller to settle and is not logged. Other store errors
      // are logged with their path and answered with 500.
      if (error.kind() == StoreError::Kind::invalid_state) return refuse(409, error.what());
      log_messages.warn("message request failed", {{"path", request.path}, {"error", describe(error)}});
      return refuse(500, error.what());
    }
  };
}

}  // namespace

// With the prefix "/admin" the paths become "/admin/messages", "/admin/messages/send" and so on;
// without one they start at "/messages".
http::Router mailbox_routes(Store& store, AuthState& auth, AdmissionChain& admission, const Sanitizer& sanitizer,
                            std::string_view prefix) {
  const auto routes = std::make_shared<Routes>(store, auth, admission, sanitizer);
  const std::string base = std::string(prefix) + "/messages";
  http::Router router;
  router.get(base, handler(routes, &Routes::list));
  router.post(base + "/send", handler(routes, &Routes::send));
  router.post(base + "/pop", handler(routes, &Routes::pop));
  router.post(base + "/cancel", handler(routes, &Routes::cancel));
  return router;
}

// --- Records ---------------------------------------------------------------------------------------------------------

using record::defaulted, record::optional, record::required;

// Built once, at the first call, which C++ makes safe among threads. The other tables here work
// the same way.
const record::Table& SendMessageRequest::table() {
  using R = SendMessageRequest;
  static const auto table = record::Table::of<R>("SendBody", {
      required<&R::from_workspace>("from_workspace"),
      required<&R::from_project>("from_project"),
      required<&R::to_workspace>("to_workspace"),
      required<&R::to_project>("to_project"),
      required<&R::body>("body"),
      defaulted<&R::nature>("nature"),
      optional<&R::subject>("subject").left_out(),
      optional<&R::evidence>("evidence").left_out(),
  });
  return table;
}

const record::Table& SentMessage::table() {
  static const auto table =
      record::Table::of<SentMessage>("SendMessageResponse", {required<&SentMessage::message_id>("message_id")});
  return table;
}

// A query without `limit` or `box` keeps the values that the struct starts with, 50 and "inbox".
const record::Table& ListMessagesQuery::table() {
  using Q = ListMessagesQuery;
  static const auto table = record::Table::of<Q>("ListQuery", {
      required<&Q::workspace>("workspace"),
      required<&Q::project>("project"),
      defaulted<&Q::limit>("limit"),
      defaulted<&Q::box>("box"),
  });
  return table;
}

const record::Table& MessageList::table() {
  static const auto table =
      record::Table::of<MessageList>("ListMessagesResponse", {required<&MessageList::messages>("messages")});
  return table;
}

const record::Table& PopMessageRequest::table() {
  using R = PopMessageRequest;
  // The id may also come as "id", as it may in the cancel request.
  static const auto table = record::Table::of<R>("PopBody", {
      required<&R::workspace>("workspace"),
      required<&R::project>("project"),
      optional<&R::agent>("agent").left_out(),
      optional<&R::message_id>("message_id").alias("id").left_out(),
  });
  return table;
}

const record::Table& PoppedMessage::table() {
  using P = PoppedMessage;
  static const auto table = record::Table::of<P>("PopMessageResponse", {
      optional<&P::message>("message"),
      optional<&P::security_notice>("security_notice").left_out(),
  });
  return table;
}

const record::Table& CancelMessagesRequest::table() {
  using R = CancelMessagesRequest;
  static const auto table = record::Table::of<R>("CancelBody", {
      required<&R::workspace>("workspace"),
      required<&R::project>("project"),
      optional<&R::message_id>("message_id").alias("id").left_out(),
  });
  return table;
}

const record::Table& CancelledMessages::table() {
  static const auto table = record::Table::of<CancelledMessages>(
      "CancelMessagesResponse", {required<&CancelledMessages::cancelled>("cancelled")});
  return table;
}

}  // namespace orvane::hooks
