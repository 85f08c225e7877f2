/*
 * Returns the routing block and the skill files that a client needs to set up memory routing,
 * along with guidance on where to put them. It writes no files itself: the caller gets the text
 * and does the installing. The block and the skills come from routing, the placement hints from an
 * embedded JSON document.
 */
#include "base/embedded.h"
#include "core/routing.h"
#include "mcp/tools.h"

namespace orvane::mcp {
namespace {

struct InstallSelfRoutingArgs {
  std::optional<bool> compact;

  static const record::Table& table() {
    static const auto table = record::Table::of<InstallSelfRoutingArgs>(
        "InstallSelfRoutingArgs",
        {
            record::optional<&InstallSelfRoutingArgs::compact>("compact").says(
                "Return the compact routing block instead of full operational guidance.\n"
                "Use when managed Agent Skills are installed or when refreshing a file that\n"
                "already uses the compact snippet."),
        });
    return table;
  }
};

json::Value install_self_routing(const InstallSelfRoutingArgs& args, ToolContext&) {
  // Where agents look for the files, and how to replace them.
  const json::Value guide =
      json::parse(embedded::text("mcp/tools/memory_install_self_routing.json"));
  json::Array skills;
  // Skills are returned with their content whether or not compact is set; that flag affects just
  // the block.
  for (const routing::Skill& skill : routing::skills()) {
    skills.push_back({{"name", skill.name},
                      {"description", skill.description},
                      {"relative_path", skill.path()},
                      {"content", skill.content}});
  }
  const bool compact = args.compact.value_or(false);
  // The guide must hold the four keys read with at below. The markers are also returned as
  // separate fields, so a client need not cut them out of the block.
  return {{"markered_block", marked_block(routing::block_content(compact), routing::block_markers)},
          {"compact", compact},
          {"marker_start", routing::block_start},
          {"marker_end", routing::block_end},
          {"agent_filenames", guide.at("agent_filenames")},
          {"managed_skills", std::move(skills)},
          {"target_hints", guide.at("target_hints")},
          {"overwrite_guidance", guide.at("overwrite_guidance")},
          {"note", guide.at("note")}};
}

}  // namespace

Tool memory_install_self_routing() {
  return Tool::of<InstallSelfRoutingArgs>("memory_install_self_routing", "Install memory routing",
                                          reads, install_self_routing);
}

}  // namespace orvane::mcp
