// Log lines with a target, a message and named values:
//
//   constexpr log::Target log_writer{"orvane_store::writer"};
//   log_writer.warn("reply dropped", {{"op", name}});
//
// The message is a fixed text that people search for; what varies goes into the values. Secrets go into
// neither.
#pragma once

#include <fmt/format.h>

#include <initializer_list>
#include <string>
#include <string_view>

namespace orvane::log {

enum class Level { off, error, warn, info, debug, trace };

struct Value {
  std::string_view name;
  std::string text;

  template <class T>
  Value(std::string_view value_name, const T& value)
      : name(value_name), text(fmt::to_string(value)) {}
};
using Values = std::initializer_list<Value>;

class Target {
 public:
  explicit constexpr Target(std::string_view name) : name_(name) {}

  void error(std::string_view message, Values values = {}) const { write(Level::error, message, values); }
  void warn(std::string_view message, Values values = {}) const { write(Level::warn, message, values); }
  void info(std::string_view message, Values values = {}) const { write(Level::info, message, values); }
  void debug(std::string_view message, Values values = {}) const { write(Level::debug, message, values); }
  void trace(std::string_view message, Values values = {}) const { write(Level::trace, message, values); }

  bool enabled(Level level) const;

 private:
  void write(Level level, std::string_view message, Values values) const;

  std::string_view name_;
};

}  // namespace orvane::log
