// Which paths a text may name, by its looks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::capture {

// What a tool calls a file. Some agents put "@" before it, or lines behind it: "src/main.cpp:10".
void add_paths_in_file_name(std::string name, std::vector<std::string>& paths);

// A word where a path can stand. Besides itself it may name "a/b" as "--file=a/b", "-Ia/b" or
// "HEAD:a/b".
void add_paths_in_word(std::string word, std::vector<std::string>& paths);

// Prose or code. Only what has a slash or a dot in it counts.
void add_paths_in_text(std::string_view text, std::vector<std::string>& paths);

}  // namespace orvane::capture
