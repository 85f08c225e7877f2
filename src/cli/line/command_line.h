// Reads the words of a command line against the declared commands.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/process_env.h"
#include "cli/line/command.h"
#include "core/i18n.h"

namespace orvane::cli {

// The options that every command takes, before or after its name.
struct GlobalOptions {
  std::optional<Language> language;
  std::optional<std::filesystem::path> data_dir;
  std::optional<std::filesystem::path> config;
};
const std::vector<Argument>& global_arguments();

// The commands that the user named: `orvane server add` is {server, add}; empty for the program itself.
using CommandPath = std::vector<const Command*>;
// As people type them.
std::string command_name(const CommandPath& path);

struct CommandLine {
  GlobalOptions globals;
  const Command* command;
  std::shared_ptr<void> arguments;  // of the command's own type
};

// The words do not fit the commands. The program prints the text and ends with status 2, a hook with 1.
class UsageError : public std::runtime_error {
 public:
  // `id` is that of the message; the details name what was wrong, in the words of the user. `meant` is what they
  // have probably meant, if anything.
  explicit UsageError(std::string_view id, std::vector<std::string> details = {}, std::string meant = {});
  // Ends with where help is to be found: that of the command in whose line the fault is.
  std::string text(const Localizer& localizer) const;

  CommandPath path;

 private:
  std::string_view id_;
  std::vector<std::string> details_;
  std::string meant_;
};

// The user asked for help.
struct HelpRequest {
  CommandPath path;
  bool in_full;               // --help, not -h
  bool for_want_of_a_command = false;  // nobody asked, but no command was given
};
struct VersionRequest {};

using Parsed = std::variant<CommandLine, HelpRequest, VersionRequest>;

// `words` are without the program's name.
Parsed parse_command_line(std::span<const std::string> words, const ProcessEnv& env);
// The same for the words behind the names of the commands.
Parsed parse_arguments(const CommandPath& path, const std::vector<std::string>& words,
                       const ProcessEnv& env);

// The language of help and usage errors, which are written before the line is read: the last valid
// `--language`, else ORVANE_LANGUAGE, else English.
Language initial_language(std::span<const std::string> words, const ProcessEnv& env);

}  // namespace orvane::cli
