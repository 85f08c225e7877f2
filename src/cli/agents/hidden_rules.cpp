#include "cli/agents/hidden_rules.h"

#include <algorithm>
#include <cctype>
#include <set>
#include <string_view>
#include <system_error>
#include <vector>

#include "base/files.h"
#include "base/text.h"
#include "core/code_fence.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

bool is_file(const fs::path& path) {
  std::error_code unreadable;
  return fs::is_regular_file(path, unreadable);
}

// --- Imports -------------------------------------------------------------------------------------

// Behind the code that begins there; behind its first backticks alone where no others close it.
std::size_t end_of_code(std::string_view text, std::size_t begin) {
  const auto end_of_run = [&](std::size_t at) {
    return std::min(text.find_first_not_of('`', at), text.size());
  };
  const std::size_t opened = end_of_run(begin);
  for (std::size_t at = text.find('`', opened); at != text.npos;
       at = text.find('`', end_of_run(at)))
    if (end_of_run(at) - at == opened - begin) return end_of_run(at);
  return opened;
}

// What follows the "@" of each import, up to the next blank. "\ " is a blank in a name.
void collect_imports(std::string_view text, std::vector<std::string>& imports) {
  constexpr std::string_view no_import_behind = "\"'@\\_~-./";
  char before = ' ';
  for (std::size_t i = 0; i < text.size();) {
    if (text[i] == '`') {
      i = end_of_code(text, i);
      before = '`';
      continue;
    }
    const bool is_import = text[i] == '@' && no_import_behind.find(before) == text.npos &&
                           !std::isalnum(static_cast<unsigned char>(before));  // ana@example.org
    before = text[i++];
    if (!is_import) continue;
    std::string path;
    for (; i < text.size() && std::string_view(" \t\n\f\r").find(text[i]) == text.npos; ++i) {
      const bool is_escape =
          text[i] == '\\' && i + 1 < text.size() && (text[i + 1] == ' ' || text[i + 1] == '\\');
      path += text[is_escape ? ++i : i];
    }
    if (!path.empty() && path[0] != '"' && path[0] != '\'') imports.push_back(std::move(path));
  }
}

std::vector<std::string> imports_of(std::string_view text) {
  std::vector<std::string> imports;
  std::string prose;
  CodeFence fence;
  for (const std::string_view line : text::split(text, '\n')) {
    if (!fence.is_code(line)) {
      prose.append(line).append("\n");
      continue;
    }
    collect_imports(prose, imports);
    prose.clear();
  }
  collect_imports(prose, imports);
  return imports;
}

// Follows imports from one file on, as far as Claude Code does.
class ImportSearch {
 public:
  ImportSearch(std::span<const fs::path> wanted, const std::optional<fs::path>& home)
      : wanted_(wanted), home_(home) {}

  bool leads_there(const fs::path& file, int depth = 4) {
    if (depth == 0 || !seen_.insert(files::normalize(file)).second) return false;
    return std::ranges::any_of(imports_of(read(file)), [&](const std::string& import) {
      const fs::path path = resolved(import, file);
      return std::ranges::any_of(
                 wanted_,
                 [&](const fs::path& wanted) { return files::is_same_file(path, wanted); }) ||
             (is_file(path) && leads_there(path, depth - 1));
    });
  }

 private:
  static constexpr std::uintmax_t most_of_a_file = 256 * 1024;

  // Empty where there is nothing to read, or too much.
  std::string read(const fs::path& file) {
    std::error_code unreadable;
    const std::uintmax_t size = fs::file_size(file, unreadable);
    if (unreadable || size > std::min(most_of_a_file, budget_)) return "";
    budget_ -= size;
    try {
      return files::read(file);
    } catch (const std::system_error&) {
      return "";
    }
  }

  fs::path resolved(const std::string& import, const fs::path& file) const {
    if (home_ && (import == "~" || import.starts_with("~/")))
      return *home_ / fs::path(import.substr(std::min<std::size_t>(import.size(), 2)));
    return file.parent_path() / import;  // an absolute one takes the place of all
  }

  std::span<const fs::path> wanted_;
  std::optional<fs::path> home_;
  std::set<fs::path> seen_;
  std::uintmax_t budget_ = 1024 * 1024;
};

// Nearest first.
std::vector<fs::path> rules_for_claude(fs::path directory, const std::optional<fs::path>& home) {
  std::vector<fs::path> found;
  for (;; directory = directory.parent_path()) {
    for (const char* name : {"CLAUDE.md", "CLAUDE.local.md", ".claude/CLAUDE.md"}) {
      // The one in the home holds the user's own rules, which count beside AGENTS.md.
      const bool is_users = home && name[0] == '.' && files::is_same_file(directory, *home);
      if (!is_users && is_file(directory / name)) found.push_back(directory / name);
    }
    if (!directory.has_relative_path()) return found;
  }
}

}  // namespace

std::optional<HiddenRules> hidden_rules(std::span<const fs::path> files, const fs::path& directory,
                                        const ProcessEnv& env) {
  std::vector<fs::path> hidden;
  for (const fs::path& file : files) {
    if (file.filename() == "CLAUDE.md") return std::nullopt;
    if (file.filename() == "AGENTS.md") hidden.push_back(files::normalize(directory / file));
  }
  if (hidden.empty()) return std::nullopt;
  const auto home = env.home();
  const std::vector<fs::path> read_instead = rules_for_claude(files::normalize(directory), home);
  if (read_instead.empty() || std::ranges::any_of(read_instead, [&](const fs::path& file) {
        return ImportSearch(hidden, home).leads_there(file);
      }))
    return std::nullopt;
  const fs::path& nearest = read_instead.front();
  return HiddenRules{
      nearest, "@" + hidden.front().lexically_relative(nearest.parent_path()).generic_string()};
}

bool imports(const fs::path& file, const fs::path& other, const ProcessEnv& env) {
  return ImportSearch(std::span(&other, 1), env.home()).leads_there(file);
}

}  // namespace orvane::cli::agents
