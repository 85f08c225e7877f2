// What agents ask of memory_query, and whether it makes sense.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mcp/reasoning.h"
#include "mcp/tool_context.h"
#include "store/projects/settings.h"
#include "store/search/page_search.h"

namespace orvane::mcp {

struct ProjectArg {
  std::string project;
  std::string workspace;

  static const record::Table& table();
};

struct QueryArgs {
  std::string query;
  std::optional<std::uint64_t> limit;
  std::optional<float> min_relevance;
  std::optional<std::string> kind;
  std::optional<std::string> tier;
  std::optional<std::string> path_prefix;
  std::optional<std::string> tag;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::vector<ProjectArg> scopes;
  std::optional<bool> global;
  std::optional<bool> include_expired;
  std::optional<bool> include_superseded;
  std::optional<bool> pin_first;
  std::optional<bool> explain;
  std::optional<std::string> as_of;
  std::optional<bool> answer;
  std::optional<ReasoningTier> reasoning;

  static const record::Table& table();
};

// Where a search looks.
enum class Reach { one_project, several_projects, everywhere };

struct QueryPlan {
  Reach reach;
  PageQuery query;
  bool has_filter;
};

// Throws what the agent should change. Calls that name no project and come from a session that
// works across projects go everywhere.
QueryPlan plan_query(const QueryArgs& args, const ToolContext& context);

// How many results there are, as the call says, or the project, or the configuration: 1 to 100.
std::int64_t result_limit(const std::optional<std::uint64_t>& asked, const Config& config,
                          const project_settings::RetrievalDefaults& project = {});

// How relevant a page must be, by the same order. Refused on a server that cannot tell.
std::optional<float> relevance_floor(const QueryArgs& args, const Config& config,
                                     const project_settings::RetrievalDefaults& project = {});

// Refuses what is too long or has control characters in it.
void check_filter(std::string_view name, const std::optional<std::string>& text, std::size_t most);

}  // namespace orvane::mcp
