#include "cli/commands/user_accounts.h"

#include <fmt/format.h>

#include "admin/users.h"
#include "base/text.h"
#include "cli/commands/console.h"

namespace orvane::cli {
namespace {

using users::User;

struct AddArgs {
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
  std::optional<users::Role> role;
  bool json = false;
};
struct ListArgs {
  bool json = false;
};
struct ResetArgs {
  std::string username;
  bool yes = false;
  bool json = false;
};
struct DisableArgs {
  std::string username;
  bool yes = false;
};
struct EnableArgs {
  std::string username;
};
struct PatchArgs {
  std::string username;
  std::optional<std::string> name;
  std::optional<std::string> email;
  std::optional<users::Role> role;
  bool json = false;
};

const json::Value nothing = json::Object();

std::string route(const std::string& username, std::string_view operation = "") {
  return fmt::format("/admin/users/{}{}", percent_encode(username), operation);
}

std::string_view state_of(const User& user) {
  if (user.disabled_at) return "disabled";
  return user.has_password && user.must_change_password ? "must-change" : "active";
}

void print(const admin::UserWithPassword& answer, bool as_json, std::string_view done,
           const Invocation& invocation) {
  if (as_json) return print_secret(json::write_pretty(record::to_json(answer)));
  const User& user = answer.user;
  invocation.note(done, {{"user", user.username}});
  if (user.name) invocation.note("cli-user-name", {{"name", *user.name}});
  if (user.email) invocation.note("cli-user-email", {{"email", *user.email}});
  invocation.note("cli-user-role", {{"role", record::name(user.role)}});
  for (const std::string& key : answer.valid_keys) invocation.note("cli-user-valid-key", {{"key", key}});
  invocation.note("cli-user-store-now");
  print_secret(answer.temporary_password);
}

int add(const AddArgs& args, Invocation& invocation) {
  const admin::NewUserRequest request{args.username, args.name, args.email, args.role};
  const auto answer = ask_server(invocation, "cli-user-creating", [&](ServerClient& server) {
    return server.post_json<admin::UserWithPassword>("/admin/human-users", request);
  });
  print(answer, args.json, "cli-user-created", invocation);
  return 0;
}

int list(const ListArgs& args, Invocation& invocation) {
  const auto all = ask_server(invocation, "cli-user-listing", [](ServerClient& server) {
    return server.get_json<admin::Users>("/admin/users").users;
  });
  if (args.json) {
    invocation.print_json(record::to_json(all));
    return 0;
  }
  if (all.empty()) {
    invocation.say("cli-user-none");
    return 0;
  }
  const Localizer& localizer = invocation.localizer;
  std::vector<std::vector<std::string>> rows;
  for (const User& user : all)
    rows.push_back({user.username, user.name.value_or("-"), std::string(record::name(user.role)),
                    localizer.status(state_of(user))});
  write_stdout(in_columns(localizer, {"username", "name", "role", "status"}, std::move(rows)));
  return 0;
}

int reset_password(const ResetArgs& args, Invocation& invocation) {
  if (!args.yes)
    confirm(invocation.localizer.text("cli-user-confirm-password", {{"user", args.username}}));
  const auto answer = ask_server(invocation, "cli-user-resetting-password", [&](ServerClient& server) {
    return server.post_json<admin::UserWithPassword>(route(args.username, "/reset-password"),
                                                     nothing);
  });
  print(answer, args.json, "cli-user-reset-password", invocation);
  return 0;
}

int disable(const DisableArgs& args, Invocation& invocation) {
  if (!args.yes)
    confirm(invocation.localizer.text("cli-user-confirm-disable", {{"user", args.username}}));
  ask_server(invocation, "cli-user-disabling", [&](ServerClient& server) {
    return server.post_json<admin::UserAnswer>(route(args.username, "/disable"), nothing);
  });
  invocation.say("cli-user-disabled", {{"user", args.username}});
  return 0;
}

int enable(const EnableArgs& args, Invocation& invocation) {
  ask_server(invocation, "cli-user-enabling", [&](ServerClient& server) {
    return server.post_json<admin::UserAnswer>(route(args.username, "/enable"), nothing);
  });
  invocation.say("cli-user-enabled", {{"user", args.username}});
  return 0;
}

// A blank text clears the value.
record::Change<std::string> change_to(const std::optional<std::string>& value) {
  if (!value) return {};
  return {true, text::is_blank(*value) ? std::nullopt : value};
}

int patch(const PatchArgs& args, Invocation& invocation) {
  const admin::UserChangeRequest request{change_to(args.name), change_to(args.email), args.role};
  const User user = ask_server(invocation, "cli-user-patching", [&](ServerClient& server) {
    return server.patch_json<admin::UserAnswer>(route(args.username), request).user;
  });
  if (args.json) {
    invocation.print_json(record::to_json(user));
  } else {
    invocation.say("cli-user-updated", {{"user", user.username},
                                        {"status", invocation.localizer.status(state_of(user))}});
  }
  return 0;
}

}  // namespace

std::vector<Command> user_account_commands() {
  return {
      Command::of<AddArgs>("add-human", add,
                           {
                               option<&AddArgs::username>("username").required(),
                               option<&AddArgs::name>("name"),
                               option<&AddArgs::email>("email"),
                               option<&AddArgs::role>("role"),
                               flag<&AddArgs::json>("json"),
                           }),
      Command::of<ListArgs>("list", list, {flag<&ListArgs::json>("json")}),
      Command::of<ResetArgs>("reset-password", reset_password,
                             {
                                 positional<&ResetArgs::username>("username").required(),
                                 flag<&ResetArgs::yes>("yes"),
                                 flag<&ResetArgs::json>("json"),
                             }),
      Command::of<DisableArgs>("disable", disable,
                               {
                                   positional<&DisableArgs::username>("username").required(),
                                   flag<&DisableArgs::yes>("yes"),
                               }),
      Command::of<EnableArgs>("enable", enable,
                              {positional<&EnableArgs::username>("username").required()}),
      Command::of<PatchArgs>("patch", patch,
                             {
                                 positional<&PatchArgs::username>("username").required(),
                                 option<&PatchArgs::name>("name"),
                                 option<&PatchArgs::email>("email"),
                                 option<&PatchArgs::role>("role"),
                                 flag<&PatchArgs::json>("json"),
                             }),
  };
}

}  // namespace orvane::cli
