/*
 * Looks for the words of a prompt in the command files of a checkout and of an agent.
 * may_be_command walks from the directory up to the root of its repository, then to the agent's
 * own settings, and hands the folders to one Search. That reads file after file, compares
 * sentences and filled-in lines, and keeps the first find, after which further files aren't read.
 * Size, number and depth of what is read are bounded, since the files may come from strangers.
 */
#include "cli/agents/command_texts.h"

#include <algorithm>
#include <re2/re2.h>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/json.h"
#include "base/text.h"
#include "base/toml.h"
#include "cli/agents/table.h"
#include "cli/checkout/checkout.h"
#include "core/prompt_words.h"
#include "core/topic_words.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t longest_file = 1024 * 1024;
constexpr std::size_t fewest_words = 3;  // "go on" may stand anywhere
constexpr int most_files = 2000;
constexpr int most_folders = 6;  // within each other

// Takes the string values at any depth, but no keys, numbers or booleans. Each ends its own line,
// because is_filled_in goes by lines.
void add_texts(const json::Value& value, std::string& texts) {
  if (const json::Object* members = value.if_object())
    for (const auto& member : *members) add_texts(member.value(), texts);
  else if (const json::Array* items = value.if_array())
    for (const json::Value& item : *items) add_texts(item, texts);
  else if (const json::String* text = value.if_string())
    texts.append(*text).append("\n");
}

// As an agent reads the file: an order may be written with "\u0061".
std::string told_by(const fs::path& file, std::string content) {
  std::string texts;
  try {
    if (file.extension() == ".toml") add_texts(toml::parse(content), texts);
    if (file.extension() == ".json") add_texts(json::parse(content), texts);
  } catch (const std::exception&) {  // then as it stands there
  }
  return texts.empty() ? content : texts;
}

class Search {
 public:
  // Shorter sentences are dropped. Of "Go on. Fix the failing tests." only the second is kept, and
  // of "Go on." nothing, so that no file is read at all.
  explicit Search(std::string_view prompt) : prompt_(prompt) {
    for (const std::string& sentence : sentences_of(prompt))
      if (const SpokenText spoken(sentence); spoken.word_count() >= fewest_words) said_.emplace_back(spoken.words());
  }

  bool has_found() const { return has_found_; }

  void read(const fs::path& file) {
    if (has_found_ || said_.empty()) return;
    const auto content = files::read_strangers_text(file, longest_file);
    if (!content) return;
    const std::string told = told_by(file, *content);
    // Only files that could be read are counted. The 2001st counts as a find without a look at its
    // text: with so many, the answer is yes rather than a guess. The whole sentences come before
    // the costlier look at the lines.
    has_found_ = ++files_ > most_files || SpokenText(told).has_any(said_) || is_filled_in(told);
  }

  // Below the settings of an agent: ".gemini/commands/fix.toml".
  void read_commands(const fs::path& settings) {
    for (const char* name : {"command", "commands", "prompts", "skills", "skill", "agents", "agent", "workflows"})
      read_all(settings / name, most_folders);
    for (const char* name : {"opencode.json", "opencode.jsonc"}) read(settings / name);
  }

  // Agents read each other's commands, too.
  void read_checkout(const fs::path& folder) {
    std::error_code failure;
    // A folder that can't be listed sets `failure` and ends the loop without an exception.
    for (fs::directory_iterator entry(folder, failure), last; !failure && entry != last; entry.increment(failure))
      if (const std::string name = entry->path().filename(); name.starts_with('.') && name != ".git")
        read_commands(entry->path());
    for (const char* name : {"opencode.json", "opencode.jsonc"}) read(folder / name);
  }

 private:
  // "Always run {{args}} first": all that stands around the words which somebody may have typed behind the command.
  bool is_filled_in(std::string_view told) const {
    static const re2::RE2 place(R"(\{\{\s*args\s*\}\}|\$ARGUMENTS|\$[0-9@])");
    // A line without a placeholder is left to the comparison of whole sentences. In the others a
    // line break takes its place, which can't occur in the line itself after the split.
    for (const std::string_view each : text::split(told, '\n')) {
      std::string line(each);
      if (!re2::RE2::GlobalReplace(&line, place, "\n")) continue;
      // "Always run {{args}} first" gives "Always run" and "first", 2 + 1 = 3 words. The prompt
      // "Always run the tests first" has both pieces, so it matches. A line "$ARGUMENTS" has no
      // words of its own and would fit any prompt; the minimum of three keeps it out.
      std::size_t words = 0;
      const auto pieces = text::split(line, '\n');
      const bool has_all = std::ranges::all_of(pieces, [&](std::string_view piece) {
        const SpokenText spoken(piece);
        words += spoken.word_count();
        return spoken.word_count() == 0 || prompt_.has(spoken.words());
      });
      if (has_all && words >= fewest_words) return true;
    }
    return false;
  }

  // `folders` is how many levels may still follow. is_directory follows links, so the bound also
  // ends a link that leads back to a folder above.
  void read_all(const fs::path& folder, int folders) {
    std::error_code failure;
    for (fs::directory_iterator entry(folder, failure), last; !failure && entry != last; entry.increment(failure)) {
      if (has_found_) return;
      // Apart from `failure`, so that one entry that has vanished doesn't end the listing.
      std::error_code gone;
      if (!entry->is_directory(gone))
        read(entry->path());
      else if (folders > 0)
        read_all(entry->path(), folders - 1);
    }
  }

  const SpokenText prompt_;
  std::vector<std::string> said_;  // its sentences
  int files_ = 0;
  bool has_found_ = false;
};

}  // namespace

bool may_be_command(AgentKind agent, std::string_view prompt, const fs::path& directory, const ProcessEnv& env) {
  Search search(prompt);
  if (!directory.empty()) {
    const auto repository = find_repository(directory);
    const fs::path root = repository ? repository->root : directory;
    // Outside a repository the root is the directory itself, and only that is read. The break is
    // needed where the root is "/": its parent is "/" again, and the loop would not end.
    for (fs::path folder = directory; files::is_within(folder, root); folder = folder.parent_path()) {
      search.read_checkout(folder);
      if (folder == root) break;
    }
  }
  // The agent's commands are sought beside its settings file: for ".gemini/settings.json" in the
  // home, below ".gemini" there.
  if (const auto& servers = agent_of(agent).mcp; servers && !servers->file.file.empty())
    search.read_commands(path_of(servers->file, env).parent_path());
  return search.has_found();
}

}  // namespace orvane::cli::agents
