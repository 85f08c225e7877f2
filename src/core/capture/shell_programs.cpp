/*
 * Tells from the words of one command what its programs may do with files, and which directory it
 * enters. A table links program names to traits, some of them only under certain arguments.
 * program_traits() looks up every word, not just the first, through an index built on first use,
 * and adds up the traits of the rows that apply. directory_entered() works on its own, without the
 * table, and judges only the beginning of the words it is given, so a caller has to try each
 * position.
 */
#include "core/capture/shell_programs.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "core/capture/place.h"
#include "core/capture/shell_variables.h"

namespace orvane::capture {
namespace {

struct Program {
  std::string_view names;
  // A pointer to a member, so that one loop can set whichever flag a row names.
  bool ProgramTraits::*trait;
  // It does so only with one of these letters among its options, or one of these words.
  std::string_view letters{};
  std::string_view words{};
  std::string_view code{};  // or with one of these anywhere in an argument
};

constexpr auto trees = &ProgramTraits::reads_trees;
constexpr auto below = &ProgramTraits::reads_below;
constexpr auto folders = &ProgramTraits::takes_folders;
constexpr auto others = &ProgramTraits::opens_others;
constexpr auto hidden = &ProgramTraits::hides_work;
constexpr auto texts = &ProgramTraits::runs_texts;
constexpr auto nothing = &ProgramTraits::shows_nothing;

// Names have to be written as program_name() returns them: lower case, without ".exe" and without
// digits or dots at the end. A program may stand in several rows, whose traits add up. Subcommands
// such as "log" have rows of their own, since each word is looked up: in `git log -p` the git row
// does not apply, but the row of "log" finds its "p". The words and code of a row are compared
// with case.
constexpr Program programs[] = {
    {"ack ag fd fdfind find findstr rg rgrep select-string sls tree ug ugrep", trees},
    {"bzgrep egrep fgrep grep xzgrep zgrep", trees, "rR",
     "--recursive --dereference-recursive recurse"},
    {"colordiff diff", trees, "r", "--recursive"},
    {"dir get-childitem gci ls", trees, "R", "--recursive -recurse"},
    {"git hg jj svn", trees, "",
     "annotate archive blame cat cat-file diff diff-files diff-index diff-tree difftool export "
     "fast-export format-patch grep merge-tree range-diff show whatchanged"},
    {"log reflog", trees, "LUcpu",
     "--binary --cc --color-words --diff --patch --patch-with-raw --patch-with-stat --remerge-diff "
     "--unified --word-diff"},
    // No letters here: `commit -m"Update"` has many.
    {"add", trees, "", "-e --edit"},
    {"add checkout commit reset restore stash", trees, "", "-p --patch"},
    {"commit status", trees, "", "-av -v -vv --verbose"},
    {"gh glab", trees, "", "diff"},

    {"cp scp zip", below, "aRr", "--archive --recurse-paths --recursive"},
    {"ditto rsync", below},
    {"bsdtar tar", below, "cru", "--append --create --update c caf cf cJf cjf cvf cvJf cvjf cvzf czf czvf"},
    {"cmp colordiff diff mv", folders},

    {"checkout-index chroot ln parallel xargs", others},  // `ln` gives files another name
    {"bsdtar tar", others, "T", "--files-from"},
    {"date file", others, "f", "--file --files-from"},
    {"du find rsync sort wc", others, "", "--files-from --files0-from -files0-from"},
    {"awk gawk mawk nawk", others, "", "", "getline system("},
    {"nocaseglob", others},  // `shopt -s` lets "SE*" mean "secret"

    {"docker kubectl nerdctl podman", hidden, "", "exec run"},  // there they have another path
    {"ipython pypy python", hidden, "c"},
    {"bun node nodejs ts-node tsx", hidden, "ep", "--eval --print"},
    {"deno", hidden, "", "eval repl"},
    {"elixir groovy lua luajit osascript rscript ruby", hidden, "e", "--eval"},
    {"julia perl", hidden, "Ee", "--eval --print"},
    {"powershell pwsh", hidden, "", "-EncodedCommand -encodedCommand -encodedcommand -enc -ec -e"},
    {"php", hidden, "BERr", "--run"},

    {"ash bash cmd csh dash fish ksh mksh powershell pwsh sh tcsh yash zsh", texts},
    {"env", texts, "S", "--split-string"},
    {"iex invoke-expression", texts},
    {"eval flock hyperfine script ssh su tmux trap watch", texts},

    {": [ [[ basename case cd chmod chown date declare dirname echo exit export expr false for "
     "gh git kill killall let local mkdir mktemp pkill printf pushd readonly return rm rmdir "
     "seq set shift sleep test touch true typeset unset wait which",
     nothing},
};

using ProgramsByName = std::unordered_multimap<std::string_view, const Program*>;

const ProgramsByName& programs_by_name() {
  // A multimap, because names recur: "tar" leads to one row for folders and another for "-T". The
  // pointers stay valid because the table has static storage.
  static const ProgramsByName result = [] {
    ProgramsByName by_name;
    for (const Program& program : programs)
      for (const std::string_view name : text::split(program.names, ' '))
        by_name.emplace(name, &program);
    return by_name;
  }();
  return result;
}

// "python" for "/usr/bin/python3.11" and "Python.exe".
std::string program_name(std::string_view word) {
  constexpr std::size_t longest_name = 64;
  // An empty name is in no row, so a long word counts as no program.
  if (word.size() > longest_name) return {};
  std::string name = text::ascii_lower(word.substr(word.find_last_of("/\\") + 1));  // npos + 1 is 0
  // This has to come before the digits are cut: "python3.11.exe" becomes "python3.11" and then
  // "python". The other way round, the final "e" would protect the digits.
  if (name.ends_with(".exe")) name.resize(name.size() - 4);
  // A word of digits and dots alone, such as "3.11", ends up empty, as npos + 1 is 0 here too.
  name.resize(name.find_last_not_of("0123456789.") + 1);
  return name;
}

bool is_short_option(std::string_view word) {
  // A lone "-" is no option here; it usually means the standard input.
  return word.size() > 1 && word[0] == '-' && word[1] != '-';
}

bool has_trait(const Program& program, std::span<const std::string> arguments) {
  // A row without conditions applies whatever the arguments are.
  if (program.letters.empty() && program.words.empty() && program.code.empty()) return true;
  const auto words = text::split(program.words, ' ');
  const auto code = text::split(program.code, ' ');
  return std::ranges::any_of(arguments, [&](std::string_view argument) {
    // Letters may be bundled, so "-nr" has the "r" of grep. With no letters in the row,
    // find_first_of() finds nothing.
    if (is_short_option(argument) && argument.find_first_of(program.letters) != argument.npos)
      return true;
    // The code is looked for before the argument is cut at "=", or `x=system("ls")` would lose the
    // part that counts. The check for empty code matters because an empty part would be found in
    // every argument.
    if (!program.code.empty() && std::ranges::any_of(code, [&](std::string_view part) {
          return argument.find(part) != argument.npos;
        }))
      return true;
    argument = argument.substr(0, argument.find('='));
    // Long options may be shortened: "--rec" stands for "--recursive". At least two letters are
    // needed, so neither "--" nor "--r" matches by its beginning.
    const bool may_be_cut = argument.starts_with("--") && argument.size() > 3;
    return !argument.empty() && std::ranges::any_of(words, [&](std::string_view word) {
      return word == argument || (may_be_cut && word.starts_with(argument));
    });
  });
}

// "NAME=value"
bool is_assignment(std::string_view word) {
  // At least one character of a name must come first, so "=x" is no assignment, while "A=x" and
  // "A+=x" are.
  const std::string_view rest(std::ranges::find_if_not(word, is_name_character), word.end());
  return rest.size() < word.size() && (rest.starts_with('=') || rest.starts_with("+="));
}

std::size_t first_program(std::span<const std::string> command) {
  static const auto openers = text::split(
      "! builtin command do elif else env exec if nohup sudo then time until while {", ' ');
  // `sudo A=1 cat x` gives 2. If nothing but openers and assignments is there, the result is the
  // size of the command, which still makes a valid, empty subspan.
  std::size_t i = 0;
  while (i < command.size() &&
         (std::ranges::count(openers, command[i]) > 0 || is_assignment(command[i])))
    ++i;
  return i;
}

// Whether no file is named that could be run in place of the input.
bool runs_its_input(std::span<const std::string> arguments) {
  // `bash` alone counts, since all_of() is true for no arguments, and so does `bash -s x`. `bash
  // run.sh` does not.
  return std::ranges::count(arguments, "-") > 0 || std::ranges::count(arguments, "-s") > 0 ||
         std::ranges::all_of(arguments,
                             [](const std::string& word) { return word.starts_with('-'); });
}

// Whether the next word is a directory that the command enters: "cd", "--cwd", "-C", "-xzC".
bool enters_next(std::string_view word) {
  constexpr std::string_view words[] = {"cd",          "chdir",         "pushd",       "sl",
                                        "--chdir",     "--cwd",         "--directory", "--prefix",
                                        "--work-tree", "Push-Location", "Set-Location"};
  // In a bundle such as "-xzC" the last letter is the one that takes the next word.
  return (word.starts_with('-') && !word.starts_with("--") && word.ends_with('C')) ||
         std::ranges::count(words, word) > 0;
}

}  // namespace

ProgramTraits program_traits(std::span<const std::string> command) {
  ProgramTraits traits;
  traits.first_program = first_program(command);
  std::vector<const Program*> seen;
  for (std::size_t i = 0; i < command.size(); ++i) {
    const auto [begin, end] = programs_by_name().equal_range(program_name(command[i]));
    for (auto entry = begin; entry != end; ++entry) {
      const Program& program = *entry->second;
      // As a mere argument, a name like "test" says nothing about the program: `cat test` still
      // shows a file.
      if (program.trait == nothing && i != traits.first_program) continue;
      // A second call has fewer arguments, so it tells nothing new.
      if (std::ranges::count(seen, &program) > 0) continue;
      const auto arguments = command.subspan(i + 1);
      if (has_trait(program, arguments)) traits.*program.trait = true;
      const bool runs_code = program.trait == texts || program.trait == hidden;
      const bool is_argument = !seen.empty();  // as in `... | grep node`
      if (runs_code && !is_argument && runs_its_input(arguments)) traits.runs_input = true;
      // Noted even if the condition of the row failed: in `grep node`, grep has no "-r", yet its
      // entry is what marks "node" as an argument.
      seen.push_back(&program);
    }
  }
  return traits;
}

std::string directory_entered(std::span<const std::string> words) {
  // There must be at least one word.
  const std::string_view word = words.front();
  const std::size_t sign = word.find('=');
  if (enters_next(word)) {
    // Options are passed over, so `cd -P /x` gives "/x". A lone "-" is kept, because it means the
    // previous directory, which only the running shell knows.
    const auto target = std::find_if(
        words.begin() + 1, words.end(),
        [](const std::string& next) { return !next.starts_with('-') || next == "-"; });
    // `cd` without a target goes to the home directory.
    if (target == words.end()) return "~";
    return *target == "-" ? std::string(1, unknown_text) : *target;
  }
  // For "-C/x". A bare "-C" has been dealt with above; here it would give an empty text, which
  // means that no directory is entered.
  if (word.starts_with("-C")) return std::string(word.substr(2));
  // "--cwd=/x" gives "/x".
  if (sign != word.npos && enters_next(word.substr(0, sign)))
    return std::string(word.substr(sign + 1));
  return {};
}

}  // namespace orvane::capture
