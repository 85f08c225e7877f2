// Log lines with a target, a message and named values:
//
//   constexpr log::Target log_writer{"orvane_store::writer"};
//   log_writer.warn("reply dropped", {{"op", name}});
//
// The message is a fixed text that people search for; what varies goes into the values. Secrets go into
// neither.
//
// A logging library was the other choice. The usual one begins a new file at the machine's own midnight
// and, when lines come too fast, drops the oldest: those that tell how the trouble began.
#pragma once

#include <fmt/format.h>

#include <filesystem>
#include <initializer_list>
#include <string>
#include <string_view>

#include "base/process_env.h"

namespace orvane::log {

enum class Level { off, error, warn, info, debug, trace };

// A name with anything that can be formatted. It only refers to the value, so that a line that
// nobody wants costs nothing: use it within the call.
class Value {
 public:
  template <class T>
  Value(std::string_view name, const T& value)
      : name_(name),
        value_(&value),
        format_([](const void* any) { return fmt::to_string(*static_cast<const T*>(any)); }) {}

  std::string_view name() const { return name_; }
  std::string text() const { return format_(value_); }

 private:
  std::string_view name_;
  const void* value_;
  std::string (*format_)(const void*);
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

struct Options {
  std::filesystem::path directory;
  // "info,orvane_store=debug": a level for all, and others for the targets that begin with a name.
  // A usable ORVANE_LOG takes its place.
  std::string level;
  // A server shows every line on standard error too, and tells when its files are somewhere else because
  // `directory` takes none. A short command shows only warnings and errors: its output is for people.
  bool of_server = false;
};

// Before this, lines go nowhere; from here on to standard error, and to a file for each day (UTC). A
// thread of its own writes the file; neither is there before the first line.
void start(const Options& options, const ProcessEnv& env);

// Returns when everything queued is written; lines that come later are dropped. A program that ends by
// `exit` or by returning from `main` does this by itself.
void stop();

}  // namespace orvane::log
