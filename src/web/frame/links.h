// Addresses of pages. They are relative: each page says what they begin at. Names may hold anything.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/json.h"

namespace orvane::web {

std::string project_link(std::string_view workspace, std::string_view project);
std::string session_link(std::string_view workspace, std::string_view project, std::string_view session);
std::string page_link(std::string_view workspace, std::string_view project, std::string_view path);
std::string history_link(std::string_view workspace, std::string_view project, std::string_view path);

// The same address with these members; those without a value are left out. Others that it has, and its anchor, stay.
using QueryMembers = std::vector<std::pair<std::string_view, std::string>>;
std::string with_query(std::string_view address, const QueryMembers& members);

// For web/templates/paging.html: which part of a long list a page shows, and the links to the others.
json::Object paging(const std::string& address, std::uint64_t total, std::uint64_t offset, std::uint64_t shown,
                    std::uint64_t limit);

// "999", "1.5k", "1.2M"
std::string compact_count(std::uint64_t count);
// "45s", "2h 5m", "3d"; "open" without an end.
std::string duration_label(std::string_view start, const std::optional<std::string>& end);
// The last 8 characters of an id: the first ones are the time, which its neighbours share.
std::string short_id(std::string_view id);

}  // namespace orvane::web
