/*
 * Answers the JSON requests by which page scripts write, hold, correct and release messages for
 * agents. A handler gets the Visit and a record read from the body, resolves the projects with the
 * visitor's write access, and then changes the store; what it refuses is thrown as api::Refusal
 * with a localized text. edit holds a message, and save or release puts it back to pending. Lookup
 * and change are separate store calls, so the result of the change, not the lookup, decides
 * whether the message was still in the right state.
 */
#include "web/messages.h"

#include <algorithm>

#include "auth/browser_sessions.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "wiki/mailbox.h"
#include "web/api/api.h"
#include "web/api/routes.h"

namespace orvane::web {
namespace {

constexpr log::Target log_inbox{"orvane_web::routes::inbox"};

struct NewMessage {
  std::string from_workspace;
  std::string from_project;
  std::string to_workspace;
  std::string to_project;
  std::string to_agent;
  std::string subject;
  std::string body;

  // The table ties each JSON name to its member, so a new member needs an entry here to be filled.
  // It is built once, at the first call.
  static const record::Table& table() {
    using record::required;
    using M = NewMessage;
    static const auto table = record::Table::of<M>(
        "ComposeMessage", {required<&M::from_workspace>("from_workspace"), required<&M::from_project>("from_project"),
                           required<&M::to_workspace>("to_workspace"), required<&M::to_project>("to_project"),
                           required<&M::to_agent>("to_agent"), required<&M::subject>("subject"),
                           required<&M::body>("body")});
    return table;
  }
};

struct EditMessage {
  std::string workspace;  // whose inbox it is in
  std::string project;
  // Optional because edit and release take the same record without using them; save treats a
  // missing one as blank.
  std::optional<std::string> subject;
  std::optional<std::string> body;

  static const record::Table& table() {
    using record::optional, record::required;
    using M = EditMessage;
    static const auto table = record::Table::of<M>(
        "EditMessage", {required<&M::workspace>("workspace"), required<&M::project>("project"),
                        optional<&M::subject>("subject"), optional<&M::body>("body")});
    return table;
  }
};

// Takes the id of a text, not the text itself. Since it never returns, callers may dereference an
// optional right after the check that calls it.
[[noreturn]] void refuse(const Visit& visit, int status, std::string_view text) {
  throw api::Refusal(status, visit.text(text));
}

// Lengths are counted in code points, not bytes, so "é" written as one code point counts once
// though UTF-8 needs two bytes. They are counted before trimming: surrounding blanks use up the
// limit. A blank subject is accepted and becomes empty, a blank body is refused.
messages::Correction checked(const Visit& visit, std::string_view subject, std::string_view body) {
  if (text::is_blank(body) || text::count_code_points(body) > Mailbox::longest_body ||
      text::count_code_points(subject) > Mailbox::longest_subject)
    refuse(visit, 400, "web-inbox-error-length");
  return {std::string(text::trim(subject)), std::string(text::trim(body))};
}

Mailbox mailbox(const Site& site) { return {site.store, site.admission, site.wiki.sanitizer()}; }

// Webhooks may refuse what people write, too. `step` writes to the store.
template <class Step>
auto admitted(const Visit& visit, std::string_view refusal, const Step& step) {
  // Only AdmissionError becomes a 403 here; everything else that `step` throws passes through. The
  // details go to the log, while the visitor gets the general text named by `refusal`.
  try {
    return step();
  } catch (const AdmissionError& error) {
    log_inbox.warn("browser message refused", {{"error", describe(error)}});
    refuse(visit, 403, refusal);
  }
}

json::Value send(const Visit& visit, const NewMessage& message) {
  const auto agent = record::find<AgentKind>(message.to_agent);
  // Finding a kind is not enough: its name must equal what was sent, so any looser match is
  // refused as well.
  if (!agent || record::name(*agent) != message.to_agent) refuse(visit, 400, "web-inbox-error-agent");
  ResolvedScope from{}, to{};
  // The lambda returns only whether the agent has worked in the receiving project, so both scopes
  // are handed out through the captured variables. Write access is asked for on both sides, the
  // sender's too.
  const bool has_worked = visit.site.store.read([&](db::Connection& db) {
    from = scope::by_names(db, message.from_workspace, message.from_project, visit.viewer, Access::write);
    to = scope::by_names(db, message.to_workspace, message.to_project, visit.viewer, Access::write);
    return messages::has_worked(db, to.ids, *agent);
  });
  if (!has_worked) refuse(visit, 400, "web-inbox-error-no-session");
  const messages::Correction texts = checked(visit, message.subject, message.body);
  const Caller& caller = caller_of(visit.request);
  messages::Draft draft{.to_agent = agent, .subject = texts.subject, .body = texts.body};
  // Without distinct operators the draft keeps its default owner.
  if (visit.site.auth.distinguishes_operators()) draft.owner = caller.actor.identity_key();
  return admitted(visit, "web-inbox-error-not-queued", [&]() -> json::Value {
    // This inner handler deals with the store's own refusal: invalid_state means a full inbox and
    // becomes 409, other kinds are rethrown. An AdmissionError goes past it to `admitted`. The
    // draft is moved away, so the step can run only once.
    try {
      const Mailbox::Sent sent = mailbox(visit.site).send(std::move(draft), from, to, caller);
      return {{"message_id", sent.id.text()}, {"state", record::name(messages::State::pending)}};
    } catch (const StoreError& error) {
      if (error.kind() == StoreError::Kind::invalid_state) refuse(visit, 409, "web-inbox-error-full");
      throw;
    }
  });
}

// A message that somebody wants to change: what they may write to both projects for. To let it go on needs no more than
// the one in which it waits: the other may have been closed since.
struct Correctable {
  Uuid id;
  ResolvedScope from{};
  ResolvedScope to{};
};

// The message is looked up within the receiving project's ids, so an id that belongs to another
// project gets 404 just like an unknown one. With `is_changed` false the sender's project is not
// resolved and `from` stays empty: such callers must use `to` only.
Correctable find(const Visit& visit, const EditMessage& wanted, bool is_changed = true) {
  const auto id = Uuid::parse(visit.request.parameter("id"));
  if (!id) refuse(visit, 400, "web-inbox-error-id");
  return visit.site.store.read([&](db::Connection& db) {
    Correctable found{.id = *id};
    found.to = scope::by_names(db, wanted.workspace, wanted.project, visit.viewer, Access::write);
    const auto message = messages::find(db, found.to.ids, *id);
    if (!message) refuse(visit, 404, "web-inbox-error-elsewhere");
    if (!is_changed) return found;
    try {
      // The sender is resolved by project id within the workspace that stands before the slash:
      // "acme/shop" gives "acme". Only a ScopeError from this step becomes the refusal about the
      // sender; one about the receiving project, thrown further up, leaves the function unchanged.
      found.from = scope::by_id(db, message->from.substr(0, message->from.find('/')), *Uuid::parse(message->from_project_id),
                                visit.viewer, Access::write);
    } catch (const ScopeError&) {
      refuse(visit, 403, "web-inbox-error-sender");
    }
    return found;
  });
}

json::Value edit(const Visit& visit, const EditMessage& wanted) {
  const Correctable message = find(visit, wanted);
  // An empty result means that the message could not be held any more, for instance because an
  // agent fetched it after the lookup. The answer carries the texts as they were held, with an
  // absent subject as "".
  const auto held = visit.site.store.write("hold_message", [&](db::Connection& db) {
    return messages::hold(db, message.to.ids, message.id, now_micros());
  });
  if (!held) refuse(visit, 409, "web-inbox-error-collected");
  return {{"message_id", held->id},
          {"state", record::name(held->state)},
          {"subject", held->subject.value_or("")},
          {"body", held->body}};
}

// The common end of save and release: `is_back` is what the store reported, and false means that
// the message was not being held.
json::Value back_in_queue(const Visit& visit, const Correctable& message, bool is_back) {
  if (!is_back) refuse(visit, 409, "web-inbox-error-not-held");
  return {{"message_id", message.id.text()}, {"state", record::name(messages::State::pending)}};
}

// Access is checked before the words, so somebody without access learns nothing about lengths. A
// missing body counts as blank and gets 400.
json::Value save(const Visit& visit, const EditMessage& wanted) {
  const Correctable message = find(visit, wanted);
  messages::Correction correction = checked(visit, wanted.subject.value_or(""), wanted.body.value_or(""));
  return back_in_queue(visit, message, admitted(visit, "web-inbox-error-not-saved", [&] {
    return mailbox(visit.site).correct(message.id, std::move(correction), message.from, message.to,
                                       caller_of(visit.request));
  }));
}

json::Value release(const Visit& visit, const EditMessage& wanted) {
  // False leaves `from` empty, which is fine here since only `to` is used below.
  const Correctable message = find(visit, wanted, false);
  return back_in_queue(visit, message, visit.site.store.write("release_message", [&](db::Connection& db) {
    return messages::release(db, message.to.ids, message.id, {}, now_micros());
  }));
}

json::Value notifications(const Visit& visit) {
  constexpr std::size_t most_named = 5;
  const auto waiting = visit.site.store.read([&](db::Connection& db) { return messages::waiting(db, visit.viewer); });
  std::uint64_t pending = 0;
  json::Array projects;
  // Every inbox counts towards the total, but only the first five are named: seven inboxes with
  // two messages each give pending 14, project_count 7 and five entries.
  for (const messages::Inbox& inbox : waiting) {
    pending += inbox.pending;
    if (projects.size() < most_named)
      projects.push_back({{"workspace", inbox.workspace}, {"project", inbox.project}, {"pending", inbox.pending}});
  }
  return {{"pending", pending}, {"project_count", waiting.size()}, {"projects", std::move(projects)}};
}

// No other site can send this header: browsers ask us first whether it may.
http::Response from_our_pages(http::Request& request, const http::Handler& next) {
  // Without the header the request ends here, before any Visit exists, so the language comes from
  // the headers directly.
  if (request.headers.find("x-orvane-ui") == "1") return next(request);
  return browser::refuse(403, Localizer(language_of(request.headers)).text("web-inbox-error-stale"));
}

}  // namespace

void add_message_routes(GuardedRoutes& routes, std::shared_ptr<const Site> site, std::string_view slug) {
  // Reading has a router of its own because `wrap` below covers a whole router, and the
  // notifications are served without the header that writing demands.
  http::Router reading;
  reading.get(fmt::format("{}/inbox/notifications", slug),
              [site](const http::Request& request) { return answer_as_json(*site, request, notifications); });
  routes.add(Gate::pages, std::move(reading));

  const std::string messages = fmt::format("{}/messages", slug);
  http::Router writing;
  writing.post(messages, [send_one = taking(site, send)](http::Request& request) {
    // Only a success turns into 201; a refusal keeps its own status.
    http::Response response = send_one(request);
    if (response.status == 200) response.status = 201;
    return response;
  });
  writing.post(messages + "/{id}/edit", taking(site, edit));
  writing.post(messages + "/{id}/save", taking(site, save));
  writing.post(messages + "/{id}/release", taking(site, release));
  writing.wrap(from_our_pages);
  routes.add(Gate::pages, std::move(writing));
}

}  // namespace orvane::web
