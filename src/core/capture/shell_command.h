// Takes a shell command apart far enough to tell which files it may show.
//
// A full model of a shell was the other choice: variables, working directories and the rules of
// each program, followed step by step. It would keep a few more harmless commands, but wherever the
// model is wrong a secret gets out. So this reader errs to one side. Every word may name a file and
// every word may be a program; a directory that a command enters may hold for all of its words; and
// what only the running shell knows (`$FILE`, `$(...)`) may be any text. Only the variables of loops are
// followed, see shell_variables.h: agents write many loops.
#pragma once

#include <string>
#include <vector>

namespace orvane::capture {

struct ShellCommand {
  std::vector<std::string> words;        // without quotes; may hold unknown_text and wildcards
  std::vector<std::string> texts;        // here-documents and arguments of several words
  std::vector<std::string> directories;  // entered one after the other, as they are written
  bool reads_trees = false;              // see ProgramTraits
  bool hides_work = false;
};

enum class ShellSyntax {
  unix,
  windows,  // backslashes belong to paths
};

// Several texts may be commands of their own or the words of one: agents report both.
void read_shell_commands(const std::vector<std::string>& texts, ShellSyntax syntax,
                         ShellCommand& result);

}  // namespace orvane::capture
