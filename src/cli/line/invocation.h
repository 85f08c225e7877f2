// What a command is given beside its own arguments.
#pragma once

#include <cstdio>

#include "base/process_env.h"
#include "base/terminal.h"
#include "cli/line/command_line.h"
#include "core/i18n.h"
#include "core/settings.h"

namespace orvane::cli {

struct Invocation {
  const ProcessEnv& env;
  const GlobalOptions& globals;
  Localizer localizer;
  Config config;  // of a command that needs none: the defaults

  // Prints a line in the user's language.
  void say(std::string_view id, const fluent::Arguments& arguments = {}) const {
    write_stdout(terminal_safe_line(localizer.text(id, arguments)) + "\n");
  }
  // The same on standard error, where it is in nobody's way.
  void note(std::string_view id, const fluent::Arguments& arguments = {}) const {
    std::fputs((terminal_safe_line(localizer.text(id, arguments)) + "\n").c_str(), stderr);
  }
  // What `--json` asks for.
  void print_json(const json::Value& value) const { write_stdout(json::write_pretty(value) + "\n"); }
};

}  // namespace orvane::cli
