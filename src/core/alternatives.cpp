/*
 * Turns the words of a topic into a key in which interchangeable tools or settings look alike.
 * choice_of looks the words up in the table `kinds` and puts the placeholder of their kind in
 * their place, so that topics which differ only in such a word end in the same text.
 */
#include "core/alternatives.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <initializer_list>

namespace orvane {
namespace {

struct Kind {
  std::string_view name;
  std::initializer_list<std::string_view> words;
};

const Kind kinds[] = {
    {"<js packages>", {"npm", "pnpm", "yarn", "bun"}},
    {"<python packages>", {"pip", "uv", "poetry", "pipenv", "conda"}},
    {"<js tests>", {"jest", "vitest", "mocha"}},
    {"<containers>", {"docker", "podman"}},
    {"<editor>", {"vim", "neovim", "emacs", "nano", "vscode"}},
    {"<indentation>", {"tabs", "spaces", "indentation", "indent", "espaços", "espacos", "leerzeichen", "espacios", "espaces"}},
    {"<quotes>", {"single", "double"}},
    {"<theme>", {"light", "dark"}},
    {"<language>",
     {"english", "german", "portuguese", "spanish", "french", "italian", "inglês", "alemão",
      "português", "espanhol", "francês", "ingles", "alemao", "portugues", "frances", "englisch", "deutsch", "portugiesisch"}},
};

}  // namespace

std::optional<std::string> choice_of(const WordSet& topic) {
  WordSet choice;
  bool has_kind = false;
  for (const std::string& word : topic) {
    // {"vim", "keys"} becomes {"<editor>", "keys"}, and so does {"emacs", "keys"}. A word has to
    // be spelled exactly as in the table: "Vim" would stay as it is.
    const auto* const kind = std::ranges::find_if(
        kinds, [&](const Kind& each) { return std::ranges::count(each.words, word) > 0; });
    const bool is_known = kind != std::end(kinds);
    has_kind |= is_known;
    choice.insert(is_known ? std::string(kind->name) : word);
  }
  // Without this, a topic of ordinary words would get a key too and pass for a choice between
  // alternatives.
  if (!has_kind) return std::nullopt;
  return fmt::format("{}", fmt::join(choice, " "));
}

}  // namespace orvane
