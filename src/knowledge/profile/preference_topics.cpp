// What statements are about, by the names of tools and languages in them.
#include <algorithm>
#include <initializer_list>
#include <set>

#include "base/text.h"
#include "core/topic_words.h"
#include "knowledge/profile/preferences.h"

namespace orvane::knowledge {
namespace {

// One shape serves both tables below. Its name is the result that callers get, and its words are
// what a statement is searched for.
struct Topic {
  std::string_view name;
  std::initializer_list<std::string_view> words;
};

// The first one that fits counts: a test that runs before each commit is about testing.
const Topic categories[] = {
    {"testing",
     {"test", "tests", "testing", "pytest", "jest", "vitest", "rspec", "coverage", "tdd", "spec",
      "specs", "fixture", "fixtures", "teste", "testes"}},
    {"workflow",
     {"commit", "commits", "push", "pr", "prs", "branch", "branches", "review", "release", "deploy",
      "ci", "changelog", "merge", "rebase", "squash", "tag", "tags", "main", "trunk"}},
    {"tools",
     {"npm",  "pnpm", "yarn", "bun",  "uv",   "poetry", "pip", "cargo",  "docker", "git", "gh",
      "mise", "brew", "nix",  "make", "just", "editor", "vim", "neovim", "vscode", "tmux"}},
    {"architecture",
     {"architecture", "layer",    "layers",       "module",        "modules",      "service",
      "services",     "monolith", "microservice", "microservices", "api",          "database",
      "schema",       "pattern",  "patterns",     "dependency",    "dependencies", "crate",
      "package",      "packages", "postgres",     "sqlite",        "redis",        "queue"}},
    {"style",
     {"naming", "name", "names", "format", "formatting", "indent", "comment", "comments", "docs",
      "readme", "prose", "style", "lint", "linter", "typo", "wording"}},
};

// Unlike the categories, a match here does not end the search, so a statement may have several
// languages. A word may stand in both tables: "cargo" makes a statement one about tools and also
// one about Rust.
const Topic languages[] = {
    {"rust", {"rust", "cargo", "clippy", "rustfmt", "tokio", "axum", "serde", "crate", "crates"}},
    {"javascript",
     {"javascript", "js", "node", "nodejs", "npm", "pnpm", "yarn", "bun", "jest", "vitest",
      "eslint", "prettier", "react", "nextjs", "vue", "svelte"}},
    {"typescript", {"typescript", "ts", "tsc", "tsx"}},
    {"python",
     {"python", "pip", "uv", "poetry", "pytest", "ruff", "mypy", "django", "fastapi", "flask",
      "black"}},
    {"go", {"golang", "gofmt"}},
    {"ruby", {"ruby", "rails", "bundler", "rspec", "rubocop", "gem", "gems"}},
    {"elixir", {"elixir", "phoenix", "ecto"}},
    {"java", {"java", "maven", "gradle", "spring"}},
    {"kotlin", {"kotlin"}},
    {"php", {"php", "composer", "laravel"}},
    {"swift", {"swift", "swiftui", "xcode"}},
    {"csharp", {"csharp", "dotnet", "nuget"}},
    {"dart", {"dart", "flutter"}},
};

}  // namespace

std::string topic_of(std::string_view statement) {
  const std::string lower = text::lower(statement);
  std::size_t end = lower.size();
  // The earliest reason wins. One that is missing gives npos, which never lowers `end`, so a
  // statement without a reason stays whole.
  for (const std::string_view reason : {" because ", " porque ", " pois "})
    end = std::min(end, lower.find(reason));
  std::string topic = topic_key(std::string_view(lower).substr(0, end));
  // Where nothing before the reason makes a topic, the whole statement has to supply it;
  // clusters_of passes over evidence whose topic has no words.
  return topic.empty() ? topic_key(lower) : topic;
}

std::string_view category_of(std::string_view statement) {
  const SpokenText spoken(statement);
  for (const Topic& category : categories)
    if (spoken.has_any(category.words)) return category.name;
  // Only the name of a language leads to "stack", not the words listed for it: "Write Rust" does,
  // while "Use django" ends up in "habits".
  return std::ranges::any_of(topic_words(statement), is_profile_language) ? "stack" : "habits";
}

// Compares with the names alone and exactly, so a tag must come trimmed and in lower case. "cargo"
// is no language here.
bool is_profile_language(std::string_view tag) {
  return std::ranges::find(languages, tag, &Topic::name) != std::end(languages);
}

// In the order of the table, each at most once. Empty when the statement names none.
std::vector<std::string> languages_of(std::string_view statement) {
  const SpokenText spoken(statement);
  std::vector<std::string> found;
  for (const Topic& language : languages)
    if (spoken.has_any(language.words)) found.emplace_back(language.name);
  return found;
}

// Tags are trimmed and lowered before the lookup, and unknown or empty ones drop out. The set
// removes repeats and leaves the names in alphabetical order, not in that of the table.
std::vector<std::string> known_languages(const std::vector<std::string>& tags) {
  std::set<std::string> known;
  for (const std::string& tag : tags)
    if (std::string name = text::ascii_lower(text::trim(tag)); is_profile_language(name))
      known.insert(std::move(name));
  return {known.begin(), known.end()};
}

}  // namespace orvane::knowledge
