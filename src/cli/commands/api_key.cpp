/*
 * Creates, lists, rotates and revokes API credentials through the server's admin routes. Each
 * command gets its record filled from the options declared at the end, sends its request inside
 * ask_server and prints only after that has returned. Creating and rotating both yield a new token
 * and share one way of showing it. Rotating and revoking ask for confirmation before the server is
 * called, unless told not to.
 */
#include "cli/commands/api_key.h"

#include <map>

#include "admin/api_credentials.h"
#include "admin/users.h"
#include "base/error.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/commands/console.h"
#include "cli/server/client.h"

namespace orvane::cli {
namespace {

using api_credentials::Credential;
using api_credentials::Issued;

struct AddArgs {
  std::string username;
  std::string label;
  bool json = false;
};
struct ListArgs {
  bool json = false;
};
struct RotateArgs {
  std::string id;
  bool yes = false;
  bool json = false;
};
struct RevokeArgs {
  std::string id;
  bool yes = false;
};

// The id is typed by hand, so blanks around it go and the rest is encoded for use in a path: " k1
// " with "rotate" gives /admin/api-credentials/k1/rotate.
std::string route(const std::string& id, std::string_view operation) {
  return fmt::format("/admin/api-credentials/{}/{}", percent_encode(text::trim(id)), operation);
}

void print(const Issued& issued, bool as_json, std::string_view done,
           const Invocation& invocation) {
  // With JSON the notes are left out, so that a script gets one document with the token in it.
  // Both ways hand the token to print_secret and not to note.
  if (as_json) {
    print_secret(json::write_pretty(
        {{"credential", with_all_members(issued.credential)}, {"token", issued.token}}));
    return;
  }
  invocation.note(done, {{"id", issued.credential.id.text()}, {"label", issued.credential.label}});
  invocation.note("cli-api-key-store-now");
  print_secret(issued.token);
}

int add(const AddArgs& args, Invocation& invocation) {
  // Trimmed before use, so the server and the message about an unknown user get the same name.
  const admin::CredentialRequest request{std::string(text::trim(args.username)),
                                         std::string(text::trim(args.label))};
  const auto issued = ask_server(invocation, "cli-api-key-creating", [&](ServerClient& server) {
    try {
      return server.post_json<Issued>("/admin/api-credentials", request);
    } catch (const std::exception& error) {
      // Only this answer is taken to mean that the user doesn't exist; other errors go on
      // unchanged. The first error stays nested inside the new one, so its cause isn't lost.
      if (!is_json_not_found(error)) throw;
      std::throw_with_nested(Context(invocation.localizer.text(
          "cli-api-key-no-user",
          {{"user", request.username},
           {"orvane", own_command(invocation.globals, invocation.env)}})));
    }
  });
  print(issued, args.json, "cli-api-key-created", invocation);
  return 0;
}

std::string_view state_of(const Credential& credential) {
  // Being revoked comes first, so a credential that has also expired is shown as revoked. One
  // without an end never expires, and one that ends at 1000 is active at 999 and expired at 1000.
  if (credential.revoked_at) return "revoked";
  return credential.expires_at && *credential.expires_at <= now_micros() ? "expired" : "active";
}

int list(const ListArgs& args, Invocation& invocation) {
  std::vector<Credential> credentials;
  std::map<std::string, std::string> names;  // by user id
  ask_server(invocation, "cli-api-key-listing", [&](ServerClient& server) {
    credentials = server.get_json<admin::Credentials>("/admin/api-credentials").credentials;
    // User names are only needed for the table, so JSON saves the second request.
    if (args.json) return;
    for (const users::User& user : server.get_json<admin::Users>("/admin/users").users)
      names[user.id.text()] = user.username;
  });
  // Stands before the test for an empty list, so that scripts get an empty array and not a
  // sentence.
  if (args.json) {
    json::Array all;
    for (const Credential& credential : credentials) all.push_back(with_all_members(credential));
    invocation.print_json(all);
    return 0;
  }
  if (credentials.empty()) {
    invocation.say("cli-api-key-none");
    return 0;
  }
  const Localizer& localizer = invocation.localizer;
  std::vector<std::vector<std::string>> rows;
  // A credential whose user isn't in the list gets an empty name, because the map adds what it
  // doesn't find.
  for (const Credential& credential : credentials)
    rows.push_back({credential.id.text(), names[credential.user.text()], credential.label,
                    localizer.status(state_of(credential)), credential.preview.value_or("-")});
  write_stdout(
      in_columns(localizer, {"id", "username", "label", "status", "preview"}, std::move(rows)));
  return 0;
}

int rotate(const RotateArgs& args, Invocation& invocation) {
  // The result of confirm isn't looked at, so it is up to confirm itself to stop the command. This
  // holds with --json too: only --yes skips the question.
  if (!args.yes)
    confirm(invocation.localizer.text("cli-api-key-confirm-rotate", {{"id", args.id}}));
  const auto issued = ask_server(invocation, "cli-api-key-rotating", [&](ServerClient& server) {
    // The path says everything, so the body is an empty object.
    return server.post_json<Issued>(route(args.id, "rotate"), json::Value(json::Object()));
  });
  print(issued, args.json, "cli-api-key-rotated", invocation);
  return 0;
}

int revoke(const RevokeArgs& args, Invocation& invocation) {
  if (!args.yes)
    confirm(invocation.localizer.text("cli-api-key-confirm-revoke", {{"id", args.id}}));
  // The answer must be JSON but is then dropped. If the request throws, the message below isn't
  // reached.
  ask_server(invocation, "cli-api-key-revoking", [&](ServerClient& server) {
    return server.post_json<json::Value>(route(args.id, "revoke"), json::Value(json::Object()));
  });
  invocation.say("cli-api-key-revoked", {{"id", args.id}});
  return 0;
}

}  // namespace

// The pointers to members tie each option to its field, so a renamed field has to be changed here
// while the option keeps its name. A yes flag belongs only to the two commands that ask for
// confirmation.
Command api_key_command() {
  return Command::group(
      "api-key", {
                     Command::of<AddArgs>("add", add,
                                          {
                                              option<&AddArgs::username>("username").required(),
                                              option<&AddArgs::label>("label").required(),
                                              flag<&AddArgs::json>("json"),
                                          }),
                     Command::of<ListArgs>("list", list, {flag<&ListArgs::json>("json")}),
                     Command::of<RotateArgs>("rotate", rotate,
                                             {
                                                 positional<&RotateArgs::id>("id").required(),
                                                 flag<&RotateArgs::yes>("yes"),
                                                 flag<&RotateArgs::json>("json"),
                                             }),
                     Command::of<RevokeArgs>("revoke", revoke,
                                             {
                                                 positional<&RevokeArgs::id>("id").required(),
                                                 flag<&RevokeArgs::yes>("yes"),
                                             }),
                 });
}

}  // namespace orvane::cli
