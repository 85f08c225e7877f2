// Which lines of a Markdown text are fenced code.
#pragma once

#include <cstddef>
#include <string_view>

namespace orvane {

class CodeFence {
 public:
  // Takes the lines one after the other. True for code and for the lines of the fences themselves.
  bool is_code(std::string_view line);

 private:
  char character_ = 0;  // of the fence that is open
  std::size_t length_ = 0;
};

}  // namespace orvane
