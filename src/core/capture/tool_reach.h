// What of the file system a tool call may show. Found once for each event; any number of checkouts
// may then judge it by their own rules.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/agent_kind.h"
#include "core/capture/tool_family.h"

namespace orvane::capture {

// How well the call could be read.
enum class Extraction {
  not_applicable,
  extracted,
  missing_or_malformed,  // a file tool that does not say which file
  unsupported_schema,    // no tool call, or none that we know how to read
};
const record::Names& names_of(Extraction);

struct ToolReach {
  ToolFamily family = ToolFamily::unknown;
  Extraction extraction = Extraction::unsupported_schema;
  std::string call_id;

  // Of a file tool, as the call writes them. Also those that a patch names.
  std::vector<std::string> files;
  bool files_are_globs = false;
  // The file of a call that works on exactly one.
  std::optional<std::string_view> single_file() const;

  // Where the call goes. See place.h; the disk may know of links from here to elsewhere.
  std::vector<std::string> places;
  // What it only speaks of: in here-documents, descriptions, code.
  std::vector<std::string> mentions;
  // What its result names: a search of the whole checkout needs to be given no place. The disk isn't asked about
  // these, as there may be thousands.
  std::vector<std::string> shown;
  bool reads_trees = false;  // searches, lists, or shows changes
  bool hides_work = false;   // reads more than can be seen from here

  bool runs_agent = false;  // and tells what that one has found
  // Words of the result that may name the other agent's session.
  std::vector<std::string> sessions;
};

// `directory` is where the agent works. `home` may be empty.
ToolReach reach_of_tool_call(AgentKind agent, const json::Value& payload,
                             std::string_view directory, std::string_view home);

// What the input of a call hands to a shell.
std::vector<std::string> shell_commands_in(const json::Value& input);

}  // namespace orvane::capture
