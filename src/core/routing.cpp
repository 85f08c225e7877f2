#include "core/routing.h"

#include <fmt/format.h>

#include "base/embedded.h"
#include "base/text.h"

namespace orvane::routing {
namespace {

Skill skill(std::string_view name) {
  constexpr std::string_view before = "\ndescription: \"";
  const std::string_view content = embedded::text(fmt::format("core/routing/skills/{}.md", name));
  const std::size_t begin = content.find(before) + before.size();
  return {name, content.substr(begin, content.find("\"\n", begin) - begin), content};
}

}  // namespace

std::string_view block_content(bool compact) {
  return text::trim(
      embedded::text(compact ? "core/routing/block_compact.md" : "core/routing/block.md"));
}

std::string Skill::path() const {
  return fmt::format("{}/SKILL.md", name);
}

const std::vector<Skill>& skills() {
  static const std::vector<Skill> skills = {skill("orvane-retrieval"),
                                            skill("orvane-handoff"),
                                            skill("orvane-messaging"),
                                            skill("orvane-durable-pages"),
                                            skill("orvane-learning-maintenance"),
                                            skill("orvane-routing-install")};
  return skills;
}

}  // namespace orvane::routing
