/*
 * Takes the typed words to an exit status: it parses them, prints help or the version, or prepares
 * and runs the command they name. Preparation goes as far as the command declares it needs, from
 * nothing over the configuration to the log. Errors of the command are reported in the language
 * chosen by then, errors of the words in the one guessed before parsing. Faults of logic pass
 * through to the outermost handler and get a status of their own.
 */
#include "cli/line/run.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "base/error.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/url.h"
#include "cli/line/command_line.h"
#include "cli/line/error_report.h"
#include "cli/line/help.h"
#include "cli/line/invocation.h"
#include "cli/settings/config.h"
#include "cli/settings/proxy_env.h"
#include "cli/settings/sandbox.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_cli{"orvane_cli"};

constexpr int failed = 1;
constexpr int misused = 2;  // but not of a hook: there agents take it for a veto against what they do
constexpr int broken = 101;  // the fault is ours

void print_error(std::string_view text) { std::fwrite(text.data(), 1, text.size(), stderr); }

int print_help(const HelpRequest& request, const Localizer& localizer) {
  const std::string text = help_text(request, localizer, terminal_width());
  // Help that was asked for is a result and goes to standard output with status 0. Help in place
  // of a missing command is an error, so it must not end up in a pipe.
  if (!request.for_want_of_a_command) {
    write_stdout(text);
    return 0;
  }
  print_error(text);
  return misused;
}

// The order matters: the language may come from the configuration, and the log needs its directory
// and level from there. A command that needs nothing keeps the defaults, and a broken
// configuration cannot stop it.
void prepare(const Command& command, Invocation& invocation) {
  if (command.needed == Preparation::none) return;
  invocation.config = load_config(invocation.globals.config, invocation.globals.data_dir, invocation.env);
  // `--language` wins over the configuration.
  invocation.localizer = Localizer(invocation.globals.language.value_or(invocation.config.language));
  if (command.needed == Preparation::configuration) return;

  const Config& config = invocation.config;
  log::start({.directory = config.data_dir / "logs", .level = config.log_level,
              .of_server = command.name == "serve"}, invocation.env);
  log_cli.info("orvane starting", {{"version", ORVANE_VERSION},
                                   {"server_url", redact_url(config.server_url)},
                                   {"data_dir", display_path(config.data_dir)},
                                   {"bind", config.bind}});
  // The bridge passes every proxy, and agents show their users what it warns of.
  if (command.name != "mcp-bridge") warn_about_proxy_env(invocation.env);
}

int run_command(const CommandLine& line, const ProcessEnv& env) {
  // The words of the line may hold a `--language` that is for an agent.
  const Language usual = initial_language({}, env);
  // A copy, since the data directory may be dropped below. The invocation refers to it, so it has
  // to stay here for the whole run.
  GlobalOptions globals = line.globals;
  // What agents have in their settings names one that is not in there.
  if (is_in_sandbox(env) && env.path("ORVANE_DATA_DIR")) globals.data_dir.reset();
  // This localizer serves until prepare replaces it, and so also for a configuration that cannot
  // be loaded.
  Invocation invocation{env, globals, Localizer(line.globals.language.value_or(usual)), {}};
  try {
    prepare(*line.command, invocation);
    return line.command->run(line.arguments.get(), invocation);
  } catch (const std::logic_error&) {
    // Has to come before the handler of std::exception, from which a logic_error derives; run
    // makes status 101 of it.
    throw;
  } catch (const std::exception& error) {
    print_error(error_report(error, invocation.localizer) + "\n");
    return failed;
  }
}

}  // namespace

int run(std::span<const std::string> words, const ProcessEnv& env) {
  // Made from the raw words, because a usage error needs a language before there is any parsed
  // line.
  const Localizer localizer(initial_language(words, env));
  try {
    const Parsed parsed = parse_command_line(words, env);
    if (const auto* request = std::get_if<HelpRequest>(&parsed)) return print_help(*request, localizer);
    if (std::holds_alternative<VersionRequest>(parsed)) {
      write_stdout("orvane " ORVANE_VERSION "\n");
      return 0;
    }
    return run_command(std::get<CommandLine>(parsed), env);
  } catch (const UsageError& error) {
    print_error(terminal_safe_text(error.text(localizer)));
    // An error within `hook` gives 1 instead of 2. Where the error came before any command was
    // recognized, the word "hook" anywhere in the line is enough for that; within another command
    // it changes nothing.
    const bool is_elsewhere = !error.path.empty() && error.path.front()->name != "hook";
    return is_elsewhere || std::ranges::count(words, "hook") == 0 ? misused : failed;
  } catch (const std::logic_error& error) {
    print_error(terminal_safe_text("orvane met a fault of its own: " + describe(error)) + "\n");
    return broken;
  } catch (const std::exception& error) {
    print_error(error_report(error, localizer) + "\n");
    return failed;
  }
}

}  // namespace orvane::cli
