/*
 * Answers a single question: reads one line from standard input, passes it to
 * `strangers_files::answer` and writes the answer to standard output line by line.
 */
#include "cli/commands/read_files.h"

#include <iostream>
#include <string>

#include "base/terminal.h"
#include "cli/checkout/strangers_files.h"
#include "cli/line/invocation.h"

namespace orvane::cli {
namespace {

struct ReadFilesArgs {};

int run(const ReadFilesArgs&, Invocation&) {
  std::string question;
  // On empty input the question stays empty and is still passed on.
  std::getline(std::cin, question);
  strangers_files::answer(question, [](std::string_view line) { write_stdout(std::string(line) + "\n"); });
  return 0;
}

}  // namespace

Command read_files_command() {
  return Command::of<ReadFilesArgs>(strangers_files::command, run).hidden().needs(Preparation::none);
}

}  // namespace orvane::cli
