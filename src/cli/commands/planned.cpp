/*
 * Decides whether a command with large effects may proceed, and works out which project it is
 * aimed at. named_project() keeps either a name or an id, and NamedProject::option() turns that
 * back into an option for the command that may_go_on() prints.
 */
#include "cli/commands/planned.h"

#include <fmt/format.h>

#include "base/text.h"
#include "base/uuid.h"
#include "cli/commands/console.h"
#include "core/project_names.h"

namespace orvane::cli {

bool may_go_on(const Consent& consent, const std::string& command, std::string_view refusal,
               const Invocation& invocation) {
  // A preview or JSON request ends here without a question. Consent::confirm is not read in this
  // function, so a caller that honours it has to do so before calling.
  if (consent.dry_run || consent.json) return false;
  const Localizer& localizer = invocation.localizer;
  // Both must be terminals, as the question needs somebody to read it and to answer. The result of
  // confirm() is not used, so a refusal can stop the command only by an exception.
  if (is_terminal(stdin) && is_terminal(stderr)) {
    confirm(localizer.text("cli-planned-question"));
    return true;
  }
  const fluent::Arguments arguments = {{"command", terminal_safe_line(command)}};
  if (!refusal.empty()) throw std::runtime_error(localizer.text(refusal, arguments));
  write_stdout(terminal_safe_text(localizer.text("cli-planned-preview", arguments)) + "\n");
  return false;
}

std::string option_text(std::string_view flag, std::string_view value) {
  return fmt::format(" {} {}", flag, text::shell_quoted(value));
}
std::string option_text(std::string_view flag, const std::optional<std::string>& value) {
  return value ? option_text(flag, std::string_view(*value)) : "";
}

std::string NamedProject::option(std::string_view by_name, std::string_view by_id) const {
  // Relies on one of the two being set: without an id the name is dereferenced unchecked.
  return id ? option_text(by_id, std::string_view(*id)) : option_text(by_name, std::string_view(*name));
}

NamedProject named_project(const Invocation& invocation, ServerClient& server,
                           const std::optional<std::string>& workspace, const std::optional<std::string>& name,
                           const std::optional<std::string>& id) {
  refuse_blank(id, "--project-id");
  // With both given there is nothing to resolve, so the scope is not looked up. The id also serves
  // as the shown name.
  if (id && workspace) return {*workspace, std::nullopt, id, *id};
  const CommandScope scope = command_scope(invocation, server, workspace, name);
  if (id) return {scope.workspace, std::nullopt, id, *id};
  // Without a given name, a key that parses as a Uuid identifies the project itself, so the id is
  // kept for the command and the name just for display.
  if (!name && Uuid::parse(scope.key)) return {scope.workspace, std::nullopt, scope.key, scope.project};
  return {scope.workspace, scope.project, std::nullopt, scope.project};
}

}  // namespace orvane::cli
