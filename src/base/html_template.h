// Pages are files with places for values:
//
//   <h1>{{ title }}</h1>                                   a value, escaped
//   <p>{{ t web-count-page count=pages }}</p>              a message, with its arguments, escaped
//   {{ for page in recent }}<li>{{ page.path }}</li>{{ else }}<p>Nothing yet</p>{{ end }}
//   {{ if page.is_pinned }}...{{ else }}...{{ end }}       also: if not x, if sort is "open"
//   {{ include web/templates/icon.html name="folder" }}    another file, which sees these values too
//   {{ html body }}                                        what is HTML already
//   {{ script title }}  {{ script t web-log-out }}         a literal inside a script
//
// Values are those of a JSON object, most often a record's. What is absent is empty, and false. A tag that is
// alone on its line leaves no line behind.
//
// There are no expressions: what needs one is worked out before, where the compiler looks at it.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/json.h"

namespace orvane::html {

// What stands for the five characters that mean something in HTML.
std::string escaped(std::string_view text);

// An argument of a message: a number may choose between singular and plural.
using Arguments = std::vector<std::pair<std::string_view, json::Value>>;
using Messages = std::function<std::string(std::string_view id, const Arguments& arguments)>;

struct TemplateNode;

class Template {
 public:
  // `text` must last as long as the template. A fault in it is a programming error and throws
  // std::logic_error; `name` says where.
  Template(std::string_view name, std::string_view text);
  // The built-in file at `path` ("web/templates/home.html"), read once.
  static const Template& at(std::string_view path);

  std::string fill(const json::Object& values, const Messages& messages) const;

  // The messages that it shows, without those of the files that it includes, and the names of their arguments.
  struct Shown {
    std::string id;
    std::vector<std::string> arguments;
  };
  std::vector<Shown> messages() const;

  const std::vector<TemplateNode>& nodes() const { return *nodes_; }

 private:
  std::shared_ptr<const std::vector<TemplateNode>> nodes_;
};

}  // namespace orvane::html
