#include "knowledge/profile/preferences.h"

#include <algorithm>
#include <re2/re2.h>

#include "base/text.h"
#include "core/code_fence.h"
#include "core/topic_words.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view all_projects[] = {
    "in all my projects",   "every project",  "across all my projects",
    "across projects",      "everywhere",     "em todos os meus projetos",
    "em todos os projetos", "em todo projeto"};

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
    "use", "run", "write", "put", "keep", "add", "avoid", "commit", "push", "name", "format",
    "test", "call", "choose", "pick", "stick", "store", "deploy", "install", "make", "create",
    "document", "ask", "open", "merge", "rebase", "squash", "sign", "tag", "lint", "review",
    "structure", "organize", "split", "follow", "start", "prefer", "go", "ship", "release",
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

void add_sentence(std::vector<std::string>& sentences, std::string_view piece) {
  piece.remove_prefix(std::min(piece.find_first_not_of(" *-"), piece.size()));
  if (std::string sentence = text::collapse_white_space(piece); !sentence.empty())
    sentences.push_back(std::move(sentence));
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

std::vector<std::string> sentences_of(std::string_view text) {
  std::vector<std::string> sentences;
  CodeFence fence;
  for (std::string_view line : text::split(text, '\n')) {
    if (fence.is_code(line) || line.starts_with("    ") || line.starts_with('\t') ||
        text::trim(line).starts_with('>'))
      continue;
    std::size_t begin = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
      std::string_view behind = line.substr(i + 1);
      const bool is_end = line[i] == '.' || line[i] == '!' || line[i] == ';';
      if (!is_end || (!behind.empty() && !text::is_white_space(text::next_code_point(behind))))
        continue;
      add_sentence(sentences, line.substr(begin, i + 1 - begin));
      begin = i + 1;
    }
    add_sentence(sentences, line.substr(begin));
  }
  return sentences;
}

bool may_be_preference(std::string_view sentence) {
  const SpokenText spoken(sentence);
  return !sentence.ends_with('?') && names_rule(spoken) && !is_copied(sentence) &&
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

bool is_prompt_of_program(std::string_view text) {
  return SpokenText(text).has_any(wanted_answers);
}

}  // namespace orvane::knowledge
