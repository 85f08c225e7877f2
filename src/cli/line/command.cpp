#include "cli/line/command.h"

#include "base/text.h"

namespace orvane::cli {

std::string Argument::flag() const { return "--" + text::replace_all(std::string(id), "_", "-"); }

std::string Argument::value_text() const {
  return "<" + (value_name.empty() ? text::ascii_upper(id) : std::string(value_name)) + ">";
}

std::string Argument::usage() const {
  switch (kind) {
    case Kind::flag: return flag();
    case Kind::option: return flag() + (is_value_optional ? "[=" + value_text() + "]" : " " + value_text());
    case Kind::positional: return value_text();
  }
  return {};
}

}  // namespace orvane::cli
