// What programs do with files beyond those that a command names.
#pragma once

#include <span>
#include <string>

namespace orvane::capture {

struct ProgramTraits {
  bool reads_trees = false;  // shows what lies below a folder, or a repository's changes: `rg`, `git diff`
  bool reads_below = false;    // reads folders with all that is in them: `cp -r`, `tar -c`
  bool takes_folders = false;  // as well as files: `mv`, `diff`
  bool opens_others = false;   // files that no argument names: `tar -T list`, `xargs`
  bool hides_work = false;     // what it reads does not show in the command: `python -c`
  bool runs_texts = false;     // its arguments may be commands again: `bash -c`, `ssh`
  bool runs_input = false;     // so may its input: `... | sh`, `... | python`
  bool shows_nothing = false;  // of any file: `echo`, `mkdir`
  std::size_t first_program = 0;  // before it stand `if`, `sudo` and values for variables
};

// Of a simple command, given as its words. Each word counts as a program, so that `sudo -u ana rg`,
// `timeout 5 rg` and `if rg` need no rules of their own.
ProgramTraits program_traits(std::span<const std::string> command);

// The directory that a command enters by the first of these words: "cd DIR", "-CDIR", "--cwd=DIR". Empty
// for most words.
std::string directory_entered(std::span<const std::string> words);

}  // namespace orvane::capture
