/*
 * Works out from the payload of one tool call which places in the file system it may touch, show
 * or only mention. The tool's family chooses how a Finder reads the input, and the Finder writes
 * what it finds into the ToolReach. Surroundings holds the directories from which a relative path
 * may start; it grows as folders and `cd` commands are met, so these have to be entered before
 * paths are turned into places. In doubt more places are reported rather than fewer, and where
 * limits cut something off, hides_work often says so.
 */
#include "core/capture/tool_reach.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>

#include "base/text.h"
#include "core/agents/tool_call.h"
#include "core/capture/braces.h"
#include "core/capture/named_paths.h"
#include "core/capture/place.h"
#include "core/capture/shell_command.h"

namespace orvane::capture {
namespace {

using Texts = std::vector<std::string>;
using Names = std::initializer_list<std::string_view>;

bool is_one_of(std::string_view name, Names names) {
  return std::ranges::count(names, name) > 0;
}

// "filepath" for "file_path", "filePath" and "FilePath": each agent has its own way.
std::string plain_name(std::string_view member) {
  std::string name = text::ascii_lower(member);
  std::erase(name, '_');
  return name;
}

// Calls `take` with each text in the value, and with the plain name of the member that holds it.
template <class Take>
void for_each_text(const json::Value& value, std::string_view name, const Take& take) {
  // Items of an array keep the name of the member that holds it, so {"paths": ["a", "b"]} gives
  // "paths" twice. Members of a nested object go by their own names. Numbers, booleans and null
  // are passed over.
  if (const json::Object* members = value.if_object())
    for (const auto& member : *members) for_each_text(member.value(), plain_name(member.key()), take);
  else if (const json::Array* items = value.if_array())
    for (const json::Value& item : *items) for_each_text(item, name, take);
  else if (value.is_string())
    take(name, std::string_view(value.get_string()));
}

// Looks at any depth. `names` must be in the form that plain_name makes, without capitals or
// underscores, as "file_path" would never match.
Texts texts_named(const json::Value& value, Names names) {
  Texts texts;
  for_each_text(value, "", [&](std::string_view name, std::string_view text) {
    if (is_one_of(name, names)) texts.emplace_back(text);
  });
  return texts;
}

// find_in_texts leaves out these same members, so that a command isn't read a second time as an
// ordinary argument.
const Names shell_members = {"cmd", "command", "commandline", "commands"};

// A part of the name is enough: "workdir" and "repopath" both count.
bool may_name_folder(std::string_view name) {
  const Names parts = {"cwd", "dir", "folder", "path", "repo", "root"};
  return std::ranges::any_of(parts,
                             [&](std::string_view part) { return name.find(part) != name.npos; });
}

// "*** Update File: src/main.cpp"
void add_files_in_patch(std::string_view text, Texts& files) {
  if (text.find("*** ") == text.npos) return;
  for (std::string_view line : text::split(text, '\n')) {
    // Headers may be indented. A file that is moved gives two entries, one for its old name and
    // one for the new.
    line = text::trim(line);
    for (const std::string_view header :
         {"*** Add File:", "*** Update File:", "*** Delete File:", "*** Move to:"})
      if (line.starts_with(header)) files.emplace_back(text::trim(line.substr(header.size())));
  }
}

// Turns paths, as they are written, into places.
class Surroundings {
 public:
  // An unusable directory becomes a pattern, so the list has a first element from the start, which
  // the methods below rely on. An empty home_ means that the home directory isn't known.
  Surroundings(std::string_view directory, std::string_view home)
      : directories_{place_of(directory).value_or("/**")}, home_(place_of(home).value_or("")) {}

  bool are_on_windows() const { return is_on_windows(directories_.front()); }
  bool are_in(const std::string& place) const {
    // True for the working directory itself and those above it. The slashes keep "/r/ab" from
    // being taken as lying in "/r/a".
    return (directories_.front() + '/').starts_with(place + '/');
  }

  // From here on a path may begin there too.
  void enter(std::string_view path) {
    constexpr std::size_t most_directories = 16;
    // Only the directories known at the start are combined with the path, or `cd sub` would go on
    // to sub/sub without end. Steps upwards are the exception, and they end when nothing new is
    // found.
    for (std::size_t i = 0, end = directories_.size(); i < end; ++i) {
      for (std::string& place : places_from_one(directories_[i], path)) {
        if (std::ranges::count(directories_, place) > 0) continue;
        // Has to be found out before the next line moves `place` away.
        const bool goes_up = directories_[i].starts_with(place);
        directories_.push_back(std::move(place));
        if (goes_up) ++end;  // in a loop the command may go up further
      }
    }
    // With more than sixteen candidates the list is given up for a single pattern that stands for
    // everything.
    if (directories_.size() > most_directories) directories_ = {"/**"};
  }

  // A relative path gives places for every directory entered so far, since it isn't known which
  // one was current. Duplicates are left in.
  Texts places(std::string_view path) const {
    Texts result;
    for (const std::string& directory : directories_)
      std::ranges::move(places_from_one(directory, path), std::back_inserter(result));
    return result;
  }

 private:
  Texts places_from_one(std::string_view directory, std::string_view path) const {
    // Follows the shell: "~/a" begins at home, and "~+/a" in the current directory. "~1.2" without
    // a slash is taken as a file's name. Another user's "~name/a", or "~/a" when home isn't known,
    // begins with unknown_text.
    if (!path.starts_with('~')) return places_from(directory, path);
    const std::size_t slash = std::min(path.find_first_of("/\\"), path.size());
    const std::string_view whose = path.substr(1, slash - 1);
    const std::string rest(path.substr(slash));
    if (whose.empty() && !home_.empty()) return places_from(home_, "." + rest);
    if (whose == "+") return places_from(directory, "." + rest);
    if (!whose.empty() && rest.empty()) return places_from(directory, path);  // "~1.2"
    return places_from(directory, unknown_text + rest);
  }

  // The first is where the agent works, until enter gives the list up.
  Texts directories_;
  const std::string home_;
};

// Reads the input of one call.
class Finder {
 public:
  // `tool` is in lower case.
  Finder(std::string_view tool, Surroundings surroundings, ToolReach& reach)
      : tool_(tool), around_(std::move(surroundings)), reach_(reach) {}

  void find_files(const json::Value& input) {
    constexpr std::size_t most_files = 32;
    reach_.files = texts_named(
        input, {"absolutepath", "filepath", "files", "include", "notebookpath", "path", "paths", "targetfile"});
    reach_.files_are_globs = tool_ == "read_many_files";
    bool is_clear = !reach_.files.empty() && reach_.files.size() <= most_files;
    if (reach_.files.empty())
      for_each_text(input, "", [&](std::string_view, std::string_view text) {
        add_files_in_patch(text, reach_.files);
      });
    // These tools name files relative to their own folder. It must be entered before the loop
    // below asks for places; the working directory stays a candidate beside it.
    if (is_one_of(tool_, {"add_memory", "edit_memory", "read_memory"}))
      around_.enter(".agents/memory");
    Texts paths;
    for (const std::string& file : reach_.files) {
      is_clear &= !around_.places(file).empty();
      // For read_many_files, patterns with more than `*` and `?` leave the call unclear, though
      // their paths are still collected.
      is_clear &= !reach_.files_are_globs || file.find_first_of("[]{}()!") == file.npos;
      add_paths_in_file_name(file, paths);
    }
    if (reach_.files_are_globs) add_folders(paths);
    add_places(paths, reach_.places);
    if (!is_clear) reach_.extraction = Extraction::missing_or_malformed;
  }

  // Folders are entered first, then file patterns are taken from each directory. For path "src"
  // and glob "*.{h,cpp}" the paths are ".", "*.h" and "*.cpp", from the working directory as well
  // as from src.
  void find_searched_folders(const json::Value& input) {
    reach_.reads_trees = true;
    for (const std::string& folder :
         texts_named(input, {"absolutepath", "directory", "directorypath", "dirpath", "filepath", "folder",
                             "path", "paths", "searchdirectory", "searchpath"}))
      around_.enter(folder);
    Texts names = texts_named(
        input, {"fileglob", "filepattern", "glob", "globpattern", "include", "includes", "patterns"});
    // For these tools "pattern" describes file names, whereas for others, such as grep, it is the
    // text to look for.
    if (is_one_of(tool_, {"find", "find_by_name", "glob"}))
      std::ranges::move(texts_named(input, {"pattern"}), std::back_inserter(names));
    Texts paths = {"."};
    for (const std::string& name : names)
      std::ranges::move(expand_braces(name), std::back_inserter(paths));
    add_places(paths, reach_.places);
  }

  // Commands, and whatever other tools are given: any text of theirs may name a file.
  void find_in_texts(const json::Value& input) {
    // Where a command runs is entered before the command is read, so that its relative words may
    // begin there.
    const Texts commands = shell_commands_in(input);
    if (!commands.empty())
      for (const std::string& directory :
           texts_named(input, {"cwd", "directory", "dirpath", "workdir", "workingdirectory"}))
        around_.enter(directory);
    find_in_commands(commands);

    Texts paths;
    Texts folders;
    Texts mentioned;
    for_each_text(input, "", [&](std::string_view name, std::string_view text) {
      if (is_one_of(name, shell_members)) return;
      // A text with a space or line break is taken for prose or code and gives only mentions. A
      // single word is a path, and also a folder if its member's name suggests one: {"repo_path":
      // "lib"} may reach all of lib.
      if (text.find_first_of(" \n") != text.npos) return add_paths_in_text(text, mentioned);
      add_paths_in_word(std::string(text), paths);
      if (may_name_folder(name)) folders.emplace_back(text);
    });
    add_folders(folders);
    add_places(paths, reach_.places);
    add_places(mentioned, reach_.mentions);
  }

  // Tools that nobody knows may search all there is. Their results name files as seen from the top of the checkout,
  // wherever below it the agent works.
  void find_in_result(const json::Value& result, std::string_view directory) {
    constexpr std::size_t longest = 1 << 20, most_paths = 4096, most_levels = 6;
    Texts paths;
    for_each_text(result, "", [&](std::string_view, std::string_view text) {
      // The limit is checked before each text, so the last one read may go beyond it.
      if (paths.size() < most_paths) add_paths_in_text(text.substr(0, longest), paths);
    });
    std::ranges::sort(paths);
    paths.erase(std::unique(paths.begin(), paths.end()), paths.end());
    std::string from = place_of(directory).value_or("");
    // Each path is tried from the directory and up to five above it. When the agent works in
    // /r/src/app and the result names "src/a.h", the third round, from /r, gives /r/src/a.h. The
    // loop ends early when no parent is left.
    for (std::size_t level = 0; level < most_levels && from.size() > 1; ++level) {
      for (const std::string& path : paths) std::ranges::move(places_from(from, path), std::back_inserter(reach_.shown));
      from.resize(from.rfind('/'));
    }
  }

  // Sorts and shortens the caller's list too, so whoever needs it whole must use it before. If
  // paths are dropped, hides_work tells that `places` is not complete.
  void add_places(Texts& paths, Texts& places) {
    constexpr std::size_t most_paths = 4096;
    std::ranges::sort(paths);
    paths.erase(std::unique(paths.begin(), paths.end()), paths.end());
    if (paths.size() > most_paths) {
      paths.resize(most_paths);
      reach_.hides_work = true;
    }
    for (const std::string& path : paths)
      std::ranges::move(around_.places(path), std::back_inserter(places));
  }

 private:
  // A tool that is given a folder may show all that is in it. Most files have a dot in their name.
  void add_folders(const Texts& paths) {
    // The search for a dot skips the first character of the last name, so "/r/.github" counts as a
    // folder and "/r/a.h" does not. A folder with a dot, such as "/r/app.js", still counts when
    // the agent works in it or below.
    for (const std::string& path : paths)
      for (std::string& place : around_.places(path))
        if (place.find('.', place.rfind('/') + 2) == place.npos || around_.are_in(place))
          reach_.places.push_back(place.ends_with('/') ? place + "**" : place + "/**");
  }

  void find_in_commands(const Texts& commands) {
    constexpr std::size_t longest = 1 << 20;
    std::size_t size = 0;
    for (const std::string& command : commands) size += command.size();
    // The sizes are added up, and beyond the limit none of the commands is read, not even the
    // short ones.
    if (size > longest) {
      reach_.hides_work = true;
      return;
    }
    ShellCommand found;
    // Unix syntax is read in any case and Windows syntax in addition, as either shell may be in
    // use there. Both add to the same `found`.
    read_shell_commands(commands, ShellSyntax::unix, found);
    if (around_.are_on_windows() || is_one_of(tool_, {"powershell", "pwsh"}))
      read_shell_commands(commands, ShellSyntax::windows, found);
    reach_.reads_trees |= found.reads_trees;
    reach_.hides_work |= found.hides_work;
    // All directories come before all words, whatever their order in the script: in `cat x; cd a`,
    // x is looked for in a as well.
    for (const std::string& directory : found.directories) around_.enter(directory);
    Texts paths;
    for (const std::string& command : commands) add_files_in_patch(command, paths);
    for (std::string& word : found.words) add_paths_in_word(std::move(word), paths);
    add_places(paths, reach_.places);
    Texts mentioned;
    for (const std::string& text : found.texts) add_paths_in_text(text, mentioned);
    add_places(mentioned, reach_.mentions);
  }

  // A view and a reference: the lower-case name and the ToolReach must outlive the Finder.
  const std::string_view tool_;
  Surroundings around_;
  ToolReach& reach_;
};

bool names_file(const json::Value& input) {
  return !texts_named(input, {"absolutepath", "file", "filepath", "path", "pathinproject", "relativepath", "uri"}).empty();
}

// Ids are long, and stand near the beginning.
void add_sessions(const json::Value& payload, Texts& sessions) {
  // The most applies to the whole payload, the other limits to each word or text. Hyphens and
  // underscores don't divide words, so a UUID of 36 characters stays in one piece. Long words
  // without a digit are left out.
  constexpr std::size_t most = 32, shortest = 16, longest = 128, looked_at = 2000;
  for_each_text(payload, "", [&](std::string_view, std::string_view text) {
    text = text.substr(0, looked_at);
    while (!text.empty() && sessions.size() < most) {
      const std::size_t end = std::min(text.find_first_of(" \t\r\n\"'`=:,;<>()[]{}/\\"), text.size());
      const std::string_view word = text.substr(0, end);
      if (word.size() >= shortest && word.size() <= longest && word.find_first_of("0123456789") != word.npos)
        sessions.emplace_back(word);
      text.remove_prefix(std::min(end + 1, text.size()));
    }
  });
}

}  // namespace

const record::Names& names_of(Extraction) {
  using enum Extraction;
  static const record::Names names("ExtractionState",
                                   {{not_applicable, "not-applicable"},
                                    {extracted, "extracted"},
                                    {missing_or_malformed, "missing-or-malformed"},
                                    {unsupported_schema, "unsupported-schema"}});
  return names;
}

// The view points into `files`, so it holds only while this object lives and the list is
// unchanged. A pattern doesn't count, as it may match many files.
std::optional<std::string_view> ToolReach::single_file() const {
  if (family != ToolFamily::file || files_are_globs || files.size() != 1) return std::nullopt;
  return files.front();
}

ToolReach reach_of_tool_call(AgentKind agent, const json::Value& payload,
                             std::string_view directory, std::string_view home) {
  ToolReach reach;
  const auto call = read_tool_call(payload);
  // The defaults then stand: an unknown family and an unsupported schema.
  if (!call) return reach;
  const std::string tool = text::ascii_lower(call->name);
  reach.family = tool_family(agent, tool);
  reach.extraction = Extraction::extracted;
  if (is_tool_call_id(call->id)) reach.call_id = call->id;

  // Without input the readers see null and find no texts, so a file tool ends as
  // missing_or_malformed.
  static const json::Value no_input;
  const json::Value& input = call->input ? *call->input : no_input;
  Finder finder(tool, Surroundings(directory, home), reach);
  if (reach.family == ToolFamily::file)
    finder.find_files(input);
  else if (reach.family == ToolFamily::search_list)
    finder.find_searched_folders(input);
  else if (!is_one_of(tool, {"search_web", "web_search", "websearch"}))
    finder.find_in_texts(input);

  // They run code, or go on with a program that an earlier call started.
  if (is_one_of(tool, {"bash_input", "bashoutput", "execute_code", "process", "read_bash",
                       "read_powershell", "run_code", "taskoutput", "write_bash",
                       "write_powershell", "write_stdin"}))
    reach.hides_work = true;

  const json::Value* result = nullptr;
  // The first of these names that the payload has decides, even if others are there too.
  for (const char* name : {"tool_response", "tool_result", "tool_output", "output", "result", "postToolUse"})
    if (!result) result = json::find(payload, name);
  reach.runs_agent = runs_agent(tool);
  if (reach.runs_agent) add_sessions(payload, reach.sessions);
  // For known families the input is enough; only results of unknown tools are searched for paths.
  if (reach.family == ToolFamily::unknown && !reach.runs_agent) {
    if (result) finder.find_in_result(*result, directory);
    if (shows_open_file(tool) && reach.files.empty() && !names_file(input)) reach.hides_work = true;
  }

  // There Claude Code shows what a command has changed.
  const json::Value* response = json::find(payload, "tool_response");
  const json::Value* changes = response ? json::find(*response, "bashEditDiff") : nullptr;
  if (changes && !changes->is_null()) {
    // Comes after the input has been read, so these names too are tried from each directory that
    // the command entered.
    Texts files = texts_named(*changes, {"changedfiles", "filepath"});
    finder.add_places(files, reach.places);
    if (!changes->is_object()) reach.hides_work = true;
  }
  return reach;
}

// An array gives one text for each item: {"command": ["git", "diff"]} gives two.
Texts shell_commands_in(const json::Value& input) { return texts_named(input, shell_members); }

}  // namespace orvane::capture
