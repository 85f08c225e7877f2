#include "base/log.h"

#include <cstdio>

#include "base/time.h"

namespace orvane::log {

bool Target::enabled(Level level) const { return level <= Level::info; }

void Target::write(Level level, std::string_view message, Values values) const {
  constexpr std::string_view names[] = {"OFF", "ERROR", "WARN", "INFO", "DEBUG", "TRACE"};
  if (!enabled(level)) return;
  std::string line = fmt::format("{} {:>5} {}: {}", rfc3339(now_micros()),
                                 names[static_cast<int>(level)], name_, message);
  for (const Value& value : values) line += fmt::format(" {}={}", value.name, value.text);
  line += '\n';
  std::fwrite(line.data(), 1, line.size(), stderr);
}

}  // namespace orvane::log
