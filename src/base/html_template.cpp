/*
 * Parses template text into a tree of nodes and later walks that tree to write the page. Parser
 * reads the text once from front to back, calling itself for the branches of conditions and loops;
 * Filling appends to one string and looks names up in a stack kept over the page's values. Text
 * nodes hold views and not copies, so the source text has to outlive them. Inclusions are resolved
 * during filling, through the cache in Template::at, so a fault in an included file shows up then
 * and not when the including file is parsed.
 */
#include "base/html_template.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <stdexcept>

#include "base/embedded.h"
#include "base/text.h"

namespace orvane::html {

// A value in a tag: a name ("page.path") or a text in quotes.
struct Operand {
  std::string text;
  bool is_literal = false;
};

// `html` escapes, `raw` writes the text as it is, and `script` writes JSON for use in a script,
// quotes included.
enum class Form { html, raw, script };

// One struct serves all kinds: conditions and loops use `body` and `otherwise`, messages and
// inclusions use `arguments`, and what a kind does not use stays empty.
struct TemplateNode {
  enum class Kind { text, value, message, condition, loop, inclusion };

  Kind kind;
  std::string_view text{};  // as it stands, a message's id, a file, or the name of a loop's item
  Operand operand{};
  Form form = Form::html;
  bool is_negated = false;
  std::optional<std::string> wanted{};  // by a condition
  std::vector<std::pair<std::string, Operand>> arguments{};
  std::vector<TemplateNode> body{};
  std::vector<TemplateNode> otherwise{};
};

namespace {

using Node = TemplateNode;

// --- Reading a file ------------------------------------------------------------------------------

class Parser {
 public:
  Parser(std::string_view path, std::string_view text) : path_(path), rest_(text) {}

  std::vector<Node> parse() {
    std::vector<Node> nodes = nodes_until_end();
    // An "end" or "else" that is left over at the top level has no opening tag. The end of the
    // file leaves `last_` empty.
    if (!last_.empty()) fail("there is nothing to end here", last_);
    return nodes;
  }

 private:
  static constexpr std::string_view opening = "{{", closing = "}}";

  [[noreturn]] void fail(std::string_view why, std::string_view tag) const {
    throw std::logic_error(fmt::format("{}: {}: {{{{ {} }}}}", path_, why, tag));
  }

  // Up to "end" or "else", which is then `last_`, or up to the end of the file.
  std::vector<Node> nodes_until_end() {
    std::vector<Node> nodes;
    while (!rest_.empty()) {
      const std::size_t begin = rest_.find(opening);
      // Without another tag `begin` is npos, and substr then takes all that is left as text.
      add_text(nodes, rest_.substr(0, begin));
      if (begin == rest_.npos) break;
      const std::size_t end = rest_.find(closing, begin);
      if (end == rest_.npos) fail("the tag does not end", rest_.substr(begin, 40));
      const std::string_view tag = text::trim(rest_.substr(begin + 2, end - begin - 2));
      // Has to be settled before the prefix goes, since is_alone looks at the text on both sides
      // of the tag.
      const bool leaves_no_line = is_structure(tag) && is_alone(begin, end + 2);
      rest_.remove_prefix(end + 2);
      is_line_start_ = leaves_no_line;
      if (leaves_no_line) {
        // With `begin` above 0, add_text has just pushed the text before the tag, so back() is
        // that node. Its indentation goes: "\n  " becomes "\n", and blanks alone become an empty
        // text, as npos + 1 is 0.
        if (begin > 0)
          nodes.back().text = nodes.back().text.substr(0, nodes.back().text.find_last_not_of(' ') + 1);
        rest_.remove_prefix(std::min(rest_.size(), rest_.find('\n') + 1));
      }
      if (tag == "end" || tag == "else") {
        last_ = tag;
        return nodes;
      }
      nodes.push_back(node_of(tag));
    }
    last_ = {};
    return nodes;
  }

  static void add_text(std::vector<Node>& nodes, std::string_view text) {
    if (!text.empty()) nodes.push_back({.kind = Node::Kind::text, .text = text});
  }

  static bool is_structure(std::string_view tag) {
    return tag == "end" || tag == "else" || tag.starts_with("if ") || tag.starts_with("for ") ||
           tag.starts_with("include ");
  }
  // Whether only blanks stand beside the tag on its line.
  bool is_alone(std::size_t begin, std::size_t end) const {
    const std::size_t before = begin == 0 ? rest_.npos : rest_.find_last_not_of(' ', begin - 1);
    const std::size_t after = rest_.find_first_not_of(' ', end);
    // If only blanks precede the tag in `rest_`, the text before them is already consumed, so
    // `is_line_start_` tells whether they begin a line: at the start of the file, or after a tag
    // that took its line break along.
    const bool begins_line = before == rest_.npos ? is_line_start_ : rest_[before] == '\n';
    return begins_line && after != rest_.npos && rest_[after] == '\n';
  }

  // An optional `html` or `script` sets the form and is dropped before the kind is chosen: `script
  // t web-x` goes on as the message `web-x` with Form::script.
  Node node_of(std::string_view tag) {
    std::vector<std::string> words = words_of(tag);
    const std::string head = words.front();
    if (head == "if") return condition(tag, {words.begin() + 1, words.end()});
    if (head == "for") return loop(tag, words);
    Node node{.kind = Node::Kind::value};
    if (head == "html" || head == "script") {
      node.form = head == "html" ? Form::raw : Form::script;
      words.erase(words.begin());
    }
    if (words.empty()) fail("the tag names nothing", tag);
    if (words.front() == "t" || words.front() == "include") {
      node.kind = words.front() == "t" ? Node::Kind::message : Node::Kind::inclusion;
      if (words.size() < 2) fail("the tag names nothing", tag);
      // The views of a template point into its file, which lasts as long as the program.
      node.text = tag.substr(tag.find(words[1]), words[1].size());
      for (std::size_t i = 2; i < words.size(); ++i) {
        // The first equals sign splits: `of="a b"` gives the name `of` and the literal `a b`.
        // Later ones stay in the value.
        const std::size_t equals = words[i].find('=');
        if (equals == std::string::npos) fail("an argument is written name=value", tag);
        node.arguments.emplace_back(words[i].substr(0, equals), operand(words[i].substr(equals + 1)));
      }
      return node;
    }
    if (words.size() > 1) fail("this is no tag", tag);
    node.operand = operand(words.front());
    return node;
  }

  // "if x", "if not x", "if x is y"
  Node condition(std::string_view tag, std::vector<std::string> words) {
    Node node{.kind = Node::Kind::condition};
    if (!words.empty() && words.front() == "not") {
      node.is_negated = true;
      words.erase(words.begin());
    }
    // The right side of `is` is taken as text and not looked up, so `is open` and `is "open"` mean
    // the same.
    if (words.size() == 3 && words[1] == "is")
      node.wanted = operand(words[2]).text;
    else if (words.size() != 1)
      fail("a condition is `if x`, `if not x` or `if x is \"y\"`", tag);
    node.operand = operand(words.front());
    read_branches(tag, node);
    return node;
  }

  Node loop(std::string_view tag, const std::vector<std::string>& words) {
    if (words.size() != 4 || words[2] != "in") fail("a loop is `for x in list`", tag);
    Node node{.kind = Node::Kind::loop,
              .text = tag.substr(tag.find(words[1], 3), words[1].size()),
              .operand = operand(words[3])};
    read_branches(tag, node);
    return node;
  }

  // nodes_until_end stops at either word, so after an "else" it is called once more. A second
  // "else", or the end of the file, leaves something other than "end" in `last_` and fails.
  void read_branches(std::string_view tag, Node& node) {
    node.body = nodes_until_end();
    if (last_ == "else") node.otherwise = nodes_until_end();
    if (last_ != "end") fail("this has no end", tag);
    last_ = {};
  }

  // Blanks within quotes belong to the word.
  std::vector<std::string> words_of(std::string_view tag) const {
    // Starts with an empty word to append to. A new one is begun only when the last has text, so
    // runs of blanks make no empty words. Quotes stay in the word for operand() to see.
    std::vector<std::string> words(1);
    bool is_quoted = false;
    for (const char c : tag) {
      if (c == '"') is_quoted = !is_quoted;
      if ((c == ' ' || c == '\n') && !is_quoted) {
        if (!words.back().empty()) words.emplace_back();
      } else {
        words.back() += c;
      }
    }
    if (is_quoted) fail("a text has no end", tag);
    if (words.back().empty()) words.pop_back();
    if (words.empty()) fail("the tag is empty", tag);
    return words;
  }

  // A leading quote marks a literal: `"folder"` has 8 characters, of which the 6 between the
  // quotes are kept.
  static Operand operand(const std::string& word) {
    if (word.starts_with('"')) return {word.substr(1, word.size() - 2), true};
    return {word};
  }

  const std::string_view path_;
  std::string_view rest_;
  std::string_view last_;
  bool is_line_start_ = true;
};

// --- Filling it in -------------------------------------------------------------------------------

std::string text_of(const json::Value* value) {
  if (!value || value->is_null()) return {};
  if (const auto* text = value->if_string()) return std::string(*text);
  return json::write(*value);
}

// Null, false, zero and empty strings and lists are false; an object is true even when empty.
bool is_true(const json::Value* value) {
  if (!value || value->is_null()) return false;
  if (const auto* text = value->if_string()) return !text->empty();
  if (const auto* list = value->if_array()) return !list->empty();
  if (value->is_bool()) return value->get_bool();
  return !value->is_number() || value->to_number<double>() != 0;
}

// Serves one fill. Whatever a node pushes onto `named_` must be gone again when that node is done,
// or later nodes would find names that are out of scope.
class Filling {
 public:
  Filling(const json::Object& values, const Messages& messages)
      : values_(values), messages_(messages) {}

  void add(const std::vector<Node>& nodes) {
    for (const Node& node : nodes) add(node);
  }
  std::string result;

 private:
  void add(const Node& node) {
    switch (node.kind) {
      case Node::Kind::text: result += node.text; return;
      case Node::Kind::value: return add_value(node);
      case Node::Kind::message: return add_text(messages_(node.text, arguments(node)), node.form);
      case Node::Kind::condition: return add(holds(node) ? node.body : node.otherwise);
      case Node::Kind::loop: return add_loop(node);
      case Node::Kind::inclusion: return include(node);
    }
  }

  void add_value(const Node& node) {
    const json::Value* value = find(node.operand.text);
    // A script needs something where the value goes, so an absent one is written as a default
    // json::Value, where the other forms write nothing.
    if (node.form == Form::script)
      result += json::write_for_script(value ? *value : json::Value());
    else
      add_text(text_of(value), node.form);
  }
  void add_text(const std::string& text, Form form) {
    if (form == Form::script)
      result += json::write_for_script(json::Value(text));
    else
      result += form == Form::raw ? text : escaped(text);
  }

  bool holds(const Node& node) {
    const json::Value* value = find(node.operand.text);
    // The inequality turns the outcome round for `not`: with x false, true != false holds. An
    // absent value compares as an empty text.
    return node.is_negated != (node.wanted ? text_of(value) == *node.wanted : is_true(value));
  }

  void add_loop(const Node& node) {
    const json::Value* list = find(node.operand.text);
    const json::Array* items = list ? list->if_array() : nullptr;
    // A value that is no list takes the `else` branch too.
    if (!items || items->empty()) return add(node.otherwise);
    for (const json::Value& item : *items) {
      named_.emplace_back(node.text, &item);
      add(node.body);
      named_.pop_back();
    }
  }

  void include(const Node& node) {
    // `named_` gets pointers into `given`, which therefore has to live until the resize below. All
    // arguments are worked out before the first is pushed, so `name=name` takes the includer's
    // value.
    const Arguments given = arguments(node);
    const std::size_t known = named_.size();
    for (const auto& [name, value] : given) named_.emplace_back(name, &value);
    add(Template::at(node.text).nodes());
    named_.resize(known);
  }

  // An argument that finds no value becomes an empty string, so in an inclusion its name still
  // hides an outer one.
  Arguments arguments(const Node& node) {
    Arguments arguments;
    for (const auto& [name, operand] : node.arguments) {
      const json::Value* value = operand.is_literal ? nullptr : find(operand.text);
      arguments.emplace_back(name, operand.is_literal ? json::Value(operand.text)
                                   : value            ? *value
                                                      : json::Value(""));
    }
    return arguments;
  }

  // The innermost of a name: items of loops and arguments of an inclusion come before the page's values.
  const json::Value* find(std::string_view path) const {
    const std::size_t dot = path.find('.');
    const std::string_view first = path.substr(0, dot);
    const json::Value* value = values_.if_contains(first);
    // Searched from the back, so an inner name hides an outer one. If the rest of the path is
    // missing there, the page's value of the same name is not tried.
    for (auto named = named_.rbegin(); named != named_.rend(); ++named)
      if (named->first == first) {
        value = named->second;
        break;
      }
    // One step per dot. In `page.path` the dot is at 4, the key is what follows from 5, and `next`
    // being npos ends the loop.
    for (std::size_t at = dot; value && at != path.npos;) {
      const std::size_t next = path.find('.', at + 1);
      value = json::find(*value, path.substr(at + 1, next == path.npos ? next : next - at - 1));
      at = next;
    }
    return value;
  }

  const json::Object& values_;
  const Messages& messages_;
  // Innermost last. The pointers own nothing: they lead into the page's values or into arguments
  // that include() holds.
  std::vector<std::pair<std::string_view, const json::Value*>> named_;
};

// Walks both branches, whatever values would choose, in the order of the file. A message shown
// twice is listed twice.
void collect_messages(const std::vector<Node>& nodes, std::vector<Template::Shown>& shown) {
  for (const Node& node : nodes) {
    if (node.kind == Node::Kind::message) {
      Template::Shown& message = shown.emplace_back(std::string(node.text));
      for (const auto& [name, value] : node.arguments) message.arguments.push_back(name);
    }
    collect_messages(node.body, shown);
    collect_messages(node.otherwise, shown);
  }
}

}  // namespace

// One pass over the input, so the ampersands it writes are not escaped again: `<&` becomes
// `&lt;&amp;`.
std::string escaped(std::string_view text) {
  std::string html;
  html.reserve(text.size());
  for (const char c : text) {
    switch (c) {
      case '&': html += "&amp;"; break;
      case '"': html += "&quot;"; break;
      case '\'': html += "&#x27;"; break;
      case '<': html += "&lt;"; break;
      case '>': html += "&gt;"; break;
      default: html += c;
    }
  }
  return html;
}

Template::Template(std::string_view name, std::string_view text)
    : nodes_(std::make_shared<const std::vector<Node>>(Parser(name, text).parse())) {}

// Entries of a std::map stay in place and none is erased, so the reference remains good after the
// lock is released. The lock is held while parsing, which works because Parser does not call at()
// for an inclusion: that would lock the same mutex twice.
const Template& Template::at(std::string_view path) {
  static std::mutex lock;
  static std::map<std::string, Template, std::less<>> known;
  const std::lock_guard guard(lock);
  const auto found = known.find(path);
  if (found != known.end()) return found->second;
  return known.emplace(path, Template(path, embedded::text(path))).first->second;
}

std::string Template::fill(const json::Object& values, const Messages& messages) const {
  Filling filling(values, messages);
  filling.add(*nodes_);
  return std::move(filling.result);
}

std::vector<Template::Shown> Template::messages() const {
  std::vector<Shown> shown;
  collect_messages(*nodes_, shown);
  return shown;
}

}  // namespace orvane::html
