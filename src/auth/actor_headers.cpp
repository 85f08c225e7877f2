/*
 * Reads who works, and with what, from the actor headers of a request. Values pass through one
 * filter that drops blank or unreadable text, and two tables say which header fills which field.
 * Identity is taken strictly: a doubtful header throws. What a client says of its agent and
 * session is taken leniently, by a separate call that leaves the identity alone.
 */
#include "auth/actor_headers.h"

#include <algorithm>

#include "base/text.h"

namespace orvane {
namespace {

using Field = std::optional<std::string> ActorContext::*;
using Header = std::pair<std::string_view, Field>;

// Each header is paired with a pointer to the member it fills, so one loop can serve checking,
// taking and looking for them.
constexpr Header identity_headers[] = {
    {"x-memory-actor-user", &ActorContext::user},
    {"x-memory-actor-issuer", &ActorContext::issuer},
    {"x-memory-actor-sub", &ActorContext::sub},
};
constexpr Header client_headers[] = {
    {"x-memory-actor-agent", &ActorContext::agent},
    {"x-memory-actor-client", &ActorContext::client},
    {"x-memory-actor-session-id", &ActorContext::session_id},
};

// People's names have other letters than English, and proxies pass them on as they are.
std::optional<std::string_view> find_name(const http::Headers& headers, std::string_view header) {
  // A header that is missing and one that holds only blanks end alike, as nothing. Blanks around a
  // name go: " bob " is bob.
  const std::string_view value = text::trim(headers.find(header).value_or(""));
  const bool is_text = text::is_valid_utf8(value) && !text::has_control(value);
  return value.empty() || !is_text ? std::nullopt : std::optional(value);
}

void take(ActorContext& actor, const Header& header, const http::Headers& headers) {
  // Without a usable value the field keeps what it had. The name is copied, since the view points
  // into the headers.
  if (const auto name = find_name(headers, header.first)) actor.*header.second = std::string(*name);
}

void refuse_ambiguous(std::string_view name, const http::Headers& headers) {
  // Names are compared without regard to case, so x-memory-actor-user beside X-Memory-Actor-User
  // counts as two.
  const auto sent = std::ranges::count_if(headers, [&](const auto& header) {
    return text::equal_ignoring_ascii_case(header.first, name);
  });
  // Repeated headers may be joined into one with commas on their way, so "a, b" in a single header
  // is refused as well.
  if (sent > 1 || headers.find(name).value_or("").find(',') != std::string_view::npos)
    throw AssertionError(
        "ambiguous X-Memory-Actor-* header: the proxy must replace client-supplied actor headers, "
        "not append to them");
}

}  // namespace

void describe_client(ActorContext& actor, const http::Headers& headers) {
  for (const Header& header : client_headers) take(actor, header, headers);
}

bool has_actor_headers(const http::Headers& headers) {
  // Being sent is enough here, even with a blank value that find_name would drop.
  const auto is_sent = [&](const Header& header) { return headers.contains(header.first); };
  return std::ranges::any_of(identity_headers, is_sent) ||
         std::ranges::any_of(client_headers, is_sent);
}

std::vector<std::string> webhooks_to_skip(const http::Headers& headers) {
  std::vector<std::string> names;
  const auto list = headers.find_text("x-memory-skip-admission-chain");
  // Empty entries are passed over: " guard,, audit log ," gives "guard" and "audit log".
  for (const std::string_view entry : text::split(list.value_or(""), ','))
    if (const std::string_view name = text::trim(entry); !name.empty()) names.emplace_back(name);
  return names;
}

ActorContext asserted_identity(const http::Headers& headers) {
  ActorContext actor;
  for (const Header& header : identity_headers) {
    refuse_ambiguous(header.first, headers);
    take(actor, header, headers);
  }
  // These are checked but not taken: a proxy that appends to them shows the same fault as with the
  // identity. Their values come in through describe_client.
  for (const Header& header : client_headers) refuse_ambiguous(header.first, headers);
  // One without the other identifies nobody. A blank counts as missing, so issuer "i" with sub " "
  // ends here.
  if (actor.issuer.has_value() != actor.sub.has_value())
    throw AssertionError(
        "trusted proxy must assert X-Memory-Actor-Issuer and X-Memory-Actor-Sub together");
  // Also reached by a name that was sent but dropped by find_name, such as one that is not UTF-8.
  if (!actor.identity_key())
    throw AssertionError(
        "trusted proxy must assert X-Memory-Actor-User or both X-Memory-Actor-Issuer and "
        "X-Memory-Actor-Sub, as text in UTF-8");
  return actor;
}

}  // namespace orvane
