/*
 * Finds file names in running text and turns them into stack tags. The text is cut at blanks,
 * quotes and brackets, each piece loses its folders and closing dots or colons, and the rest is
 * looked up as a whole name, then by its ending. The tags are views of literals in the two tables,
 * so the set doesn't need the text to stay alive.
 */
#include "core/stack_tags.h"

#include <algorithm>

namespace orvane {
namespace {

struct Clue {
  std::string_view name;  // of a file, or its ending
  std::string_view tag;
  std::string_view other_tag{};
};

constexpr Clue files[] = {
    {"Cargo.toml", "rust"},
    {"Cargo.lock", "rust"},
    {"package.json", "javascript"},
    {"tsconfig.json", "typescript"},
    {"pnpm-lock.yaml", "javascript", "pnpm"},
    {"yarn.lock", "javascript", "yarn"},
    {"bun.lockb", "javascript", "bun"},
    {"bun.lock", "javascript", "bun"},
    {"package-lock.json", "javascript", "npm"},
    {"deno.json", "deno", "typescript"},
    {"pyproject.toml", "python"},
    {"requirements.txt", "python"},
    {"setup.py", "python"},
    {"uv.lock", "python", "uv"},
    {"poetry.lock", "python", "poetry"},
    {"go.mod", "go"},
    {"Gemfile", "ruby"},
    {"Gemfile.lock", "ruby"},
    {"pom.xml", "java"},
    {"build.gradle", "java"},
    {"build.gradle.kts", "kotlin"},
    {"mix.exs", "elixir"},
    {"composer.json", "php"},
    {"Package.swift", "swift"},
    {"pubspec.yaml", "dart"},
    {"Dockerfile", "docker"},
    {"flake.nix", "nix"},
};

// No ending here is the tail of another, so their order doesn't matter: "app.tsx" doesn't end with
// ".ts".
constexpr Clue endings[] = {
    {".csproj", "csharp"}, {".rs", "rust"},        {".py", "python"},      {".ts", "typescript"},
    {".tsx", "typescript"}, {".js", "javascript"}, {".jsx", "javascript"}, {".go", "go"},
    {".rb", "ruby"},       {".java", "java"},      {".kt", "kotlin"},      {".ex", "elixir"},
    {".exs", "elixir"},    {".php", "php"},        {".swift", "swift"},    {".cs", "csharp"},
    {".dart", "dart"},
};

void add_tags_of_file(StackTags& tags, std::string_view name) {
  // The shortest endings have three characters: "a.rs" may pass, but not ".rs" alone.
  if (name.size() < 4) return;
  const Clue* clue = std::ranges::find(files, name, &Clue::name);
  if (clue == std::end(files))
    clue = std::ranges::find_if(endings, [&](const Clue& each) { return name.ends_with(each.name); });
  if (clue == std::end(endings)) return;
  tags.insert(clue->tag);
  if (!clue->other_tag.empty()) tags.insert(clue->other_tag);
}

}  // namespace

void add_stack_tags(StackTags& tags, std::string_view text) {
  constexpr std::string_view between_names = " \t\n\v\f\r\"'(),;<>[]`";
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of(between_names), text.size());
    std::string_view name = text.substr(0, end);
    // The last name has no separator behind it, and no more than the whole text may be removed.
    text.remove_prefix(std::min(end + 1, text.size()));
    // "see web/package.json." loses its closing dot; a piece of dots alone becomes empty and is
    // turned down for its length.
    name = name.substr(0, name.find_last_not_of(":.") + 1);
    add_tags_of_file(tags, name.substr(name.find_last_of("/\\") + 1));  // npos + 1 is 0
  }
}

}  // namespace orvane
