/*
 * Builds the command that starts this program again with the same installation, once as text for a
 * shell and once as separate words.
 */
#include "cli/agents/own_command.h"

#include "base/child_process.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/agents/presence.h"

namespace orvane::cli {

// The option wins over ORVANE_DATA_DIR. That variable is spelled out as an option because the
// shell where the text is pasted may lack it, and paths become absolute because it may stand in
// another folder.
std::string own_command(const GlobalOptions& globals, const ProcessEnv& env) {
  std::string command =
      agents::find_program("orvane", env) ? "orvane" : text::shell_quoted(program_path().native());
  const auto add = [&](const char* option, const std::optional<std::filesystem::path>& path) {
    if (path) command += option + text::shell_quoted(files::absolutize(*path).native());
  };
  add(" --data-dir ", globals.data_dir ? globals.data_dir : env.path("ORVANE_DATA_DIR"));
  add(" --config ", globals.config);
  return command;
}

// No shell reads these words, so paths stay unquoted, each as a word of its own.
std::vector<std::string> own_words(const GlobalOptions& globals) {
  std::vector<std::string> words = {program_path()};
  if (globals.data_dir) words.insert(words.end(), {"--data-dir", *globals.data_dir});
  if (globals.config) words.insert(words.end(), {"--config", *globals.config});
  return words;
}

}  // namespace orvane::cli
