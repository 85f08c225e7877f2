#include "knowledge/profile/preferences.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/prompt_words.h"
#include "core/topic_words.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view all_projects[] = {"in all my projects", "in all of my projects",
                                             "across all my projects", "em todos os meus projetos"};

constexpr std::string_view one_project[] = {"this project",  "this repo",         "this repository",
                                            "this codebase", "this app",          "this task",
                                            "here",          "neste projeto",     "nesse projeto",
                                            "deste projeto", "neste repositório", "nesta tarefa",
                                            "aqui"};

// Of two things, one is better.
constexpr std::string_view comparisons[] = {"prefer",  "instead of", "rather than", "prefiro",
                                            "prefira", "em vez de",  "ao invés de", "ao inves de"};

constexpr std::string_view rules[] = {
    "always",           "never",      "don't use",   "dont use",
    "do not use",       "no longer",  "from now on", "by default",
    "i usually",        "sempre",     "nunca",       "não use",
    "nao use",          "não uso",    "nao uso",     "a partir de agora",
    "daqui pra frente", "por padrão", "por padrao",  "eu costumo"};

constexpr std::string_view verbs[] = {
    "use", "using", "run", "write", "put", "keep", "add", "avoid", "commit", "push", "name",
    "format", "test", "call", "choose", "pick", "stick", "store", "deploy", "install", "make",
    "create", "document", "ask", "open", "merge", "rebase", "squash", "sign", "tag", "lint",
    "review", "structure", "organize", "split", "follow", "start", "prefer", "go", "ship",
    "release",
    // as orders, and as what somebody does
    "usar", "uso", "usamos", "rode", "rodar", "rodo", "escreva", "escrever", "escrevo", "coloque",
    "coloco", "mantenha", "mantenho", "adicione", "evite", "evito", "faça", "faca", "fazer", "faço",
    "faco", "commite", "comitar", "crie", "criar", "crio", "teste", "testar", "testo", "documente",
    "siga", "sigo", "prefira", "prefiro"};

// An agent has these itself. Switching one off is about the task at hand.
constexpr std::string_view tools[] = {
    "tool",       "tools",          "browser",      "browsing",
    "web search", "search the web", "the internet", "subagent",
    "subagents",  "shell commands", "run commands", "execute commands",
    "mcp",        "ferramenta",     "ferramentas",  "navegador",
    "subagente",  "subagentes"};

constexpr std::string_view switched_off[] = {
    "without",      "disable",       "disabled",      "disabling",  "deactivate",  "deactivated",
    "deactivating", "off",           "sem",           "desative",   "desativar",   "desativado",
    "desativada",   "desativados",   "desativadas",   "desabilite", "desabilitar", "desabilitado",
    "desabilitada", "desabilitados", "desabilitadas", "desligue",   "desligar",    "desligado",
    "desligada",    "desligados",    "desligadas"};

constexpr std::string_view wanted_answers[] = {"conversation between a user and",
                                               "reply with exactly",
                                               "respond with exactly",
                                               "answer with exactly",
                                               "output exactly",
                                               "responda exatamente",
                                               "responder exatamente"};

struct Marker {
  std::string_view phrase;
  bool is_refusal;
};
// What follows is the thing. The longer ones come first.
constexpr Marker markers[] = {
    {"never use", true},   {"don't use", true},     {"dont use", true},  {"do not use", true},
    {"stop using", true},  {"no longer use", true}, {"no longer", true}, {"instead of", true},
    {"rather than", true}, {"avoid", true},         {"nunca use", true}, {"não use", true},
    {"nao use", true},     {"pare de usar", true},  {"em vez de", true}, {"ao invés de", true},
    {"ao inves de", true}, {"evite", true},         {"use", false},      {"using", false},
    {"prefer", false},     {"uso", false},          {"usar", false},     {"prefiro", false},
    {"prefira", false}};
// "Mocks are fine again": what precedes is the thing.
constexpr std::string_view permissions[] = {"are fine", "is fine", "are ok",      "is ok",
                                            "are okay", "is okay", "are allowed", "is allowed"};

bool names_rule(const SpokenText& spoken) {
  return spoken.has_any(rules) || spoken.has_any(comparisons) || spoken.has_any(all_projects);
}
bool names_deed(const SpokenText& spoken) {
  return spoken.has_any(comparisons) || spoken.has_any(verbs);
}

bool is_about_task(const SpokenText& spoken) {
  return spoken.has_any(tools) && !spoken.has_any(all_projects) &&
         (is_negative(spoken.words()) || spoken.has_any(switched_off));
}

// Copied from code, logs or the output of a tool: emphasised, or with a line of a file,
// "src/main.rs:42".
bool is_copied(std::string_view sentence) {
  static const re2::RE2 line_of_file(
      R"((?:^|\s)[^\s.][^\s]*\.[A-Za-z0-9]{1,6}:[0-9]+(?:-\S*)?[^\pL\pN\s]*(?:\s|$))");
  return sentence.find("**") != sentence.npos || sentence.find("__") != sentence.npos ||
         re2::RE2::PartialMatch(sentence, line_of_file);
}

// A page that begins with nothing but links is a list of others.
bool begins_with_links(std::string_view text) {
  const auto sentences = sentences_of(text);
  if (sentences.empty()) return false;
  std::string_view rest = sentences.front();
  std::string words;
  bool has_link = false;
  while (true) {
    const std::size_t begin = rest.find("[[");
    const std::size_t end = begin == rest.npos ? rest.npos : rest.find("]]", begin);
    if (end == rest.npos) break;
    words += rest.substr(0, begin);
    words += ' ';
    rest.remove_prefix(end + 2);
    has_link = true;
  }
  words += rest;
  return has_link && SpokenText(words).word_count() < 3;
}

// "2024-05-17" or "17/05/2024", outside of parentheses.
bool has_date(std::string_view text) {
  static const re2::RE2 date(
      R"((?:^|[^0-9/-])(?:\d{4}[-/]\d\d?[-/]\d\d?|\d\d?[-/]\d\d?[-/]\d{4})(?:[^0-9/-]|$))");
  std::string outside;
  int depth = 0;
  for (const char c : text) {
    if (c == '(') ++depth;
    if (depth == 0) outside += c;
    if (c == ')' && depth > 0) --depth;
  }
  return re2::RE2::PartialMatch(outside, date);
}

}  // namespace

std::string cut_to_line(std::string_view text, std::size_t longest) {
  return std::string(text::trim(text::first_bytes(text::collapse_white_space(text), longest)));
}

bool may_be_preference(std::string_view sentence) {
  const SpokenText spoken(without_quotations(sentence));
  return !leaves_open(sentence) && names_rule(spoken) && !is_copied(sentence) &&
         !is_about_task(spoken);
}

std::optional<Preference> find_preference(std::string_view sentence) {
  constexpr std::size_t longest = 400;  // bytes
  constexpr std::size_t fewest_words = 3;
  if (sentence.find('?') != sentence.npos || sentence.size() > longest ||
      !may_be_preference(sentence))
    return std::nullopt;
  const SpokenText spoken(sentence);
  if (spoken.word_count() < fewest_words || !names_deed(spoken)) return std::nullopt;
  return Preference{.statement = std::string(text::first_bytes(sentence, longest_statement)),
                    .quote = std::string(sentence),
                    .is_general = spoken.has_any(all_projects)};
}

bool is_rule_of_page(std::string_view path, std::string_view statement) {
  const SpokenText spoken(statement);
  if (begins_with_links(statement) || (has_date(statement) && !names_rule(spoken))) return false;
  if (path.starts_with("_rules/") || path.starts_with("procedures/")) return true;
  return names_rule(spoken) && names_deed(spoken);
}

bool is_about_all_projects(std::string_view text) {
  return SpokenText(text).has_any(all_projects);
}

bool is_about_one_project(std::string_view text) {
  const SpokenText spoken(text);
  return spoken.has_any(one_project) && !spoken.has_any(all_projects);
}

Stance stance_of(std::string_view statement) {
  Stance stance;
  const SpokenText spoken(statement);
  std::string rest = std::string(spoken.words()) + " ";
  for (const std::string_view permission : permissions) {
    const std::size_t at = rest.find(fmt::format(" {} ", permission));
    if (at == rest.npos) continue;
    const std::size_t begin = rest.rfind(' ', at - 1) + 1;  // npos + 1 is 0
    stance.chosen.merge(topic_words(std::string_view(rest).substr(begin, at - begin)));
  }
  const auto begins_with = [&](const Marker& marker) {
    return rest.starts_with(marker.phrase) && rest[marker.phrase.size()] == ' ';
  };
  constexpr int farthest = 2;  // "use the pnpm"
  while (!rest.empty()) {
    const auto marker = std::ranges::find_if(markers, begins_with);
    rest.erase(0, (marker == std::end(markers) ? rest.find(' ') : marker->phrase.size()) + 1);
    if (marker == std::end(markers)) continue;
    std::string_view behind = rest;
    for (int i = 0; i < farthest && !behind.empty(); ++i) {
      const std::string_view word = behind.substr(0, behind.find(' '));
      behind.remove_prefix(word.size() + 1);
      auto thing = topic_words(word);
      if (thing.empty()) continue;
      (marker->is_refusal ? stance.refused : stance.chosen).merge(thing);
      break;
    }
  }
  return stance;
}

bool is_prompt_of_program(std::string_view text) {
  return SpokenText(text).has_any(wanted_answers);
}

}  // namespace orvane::knowledge
