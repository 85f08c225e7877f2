// What people are told about an agent when they connect it: where a printed text goes, and how the
// agent treats what it gets. These texts stand beside the table, in hook_notes.txt and
// mcp_notes.txt, in sections that begin with the agent's name:
//
//   [zero]          before what is printed
//   [zero notes]    behind that, and after something was written
//   [zero changed]  only when something was written
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane::cli::agents {

using NoteValues = std::vector<std::pair<std::string_view, std::string>>;  // {"path", "/home/ana"}

// The lines of a section, each with its line feed. Empty when there is none. In the place of
// "{path}" comes its value.
std::string note(std::string_view file, std::string_view section, const NoteValues& values = {});

// In single quotes, as YAML takes every text.
std::string yaml_quoted(std::string_view text);

}  // namespace orvane::cli::agents
