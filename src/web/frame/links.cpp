/*
 * Builds relative addresses for projects, sessions, pages and histories, and formats figures for
 * display. Names are percent-encoded piece by piece, so a slash in a project's name can't be taken
 * for a separator, while the slashes of a page's path stay. with_query changes the query of a
 * finished address, and paging uses it to make links that keep the other members.
 */
#include "web/frame/links.h"

#include <fmt/format.h>

#include <cmath>

#include "base/text.h"
#include "base/time.h"
#include "base/url.h"

namespace orvane::web {
namespace {

std::string encoded_path(std::string_view path) {
  std::string encoded;
  // The loop also runs when begin equals the size, so the empty piece after a final slash is
  // handled and "a/" stays "a/".
  for (std::size_t begin = 0; begin <= path.size();) {
    const std::size_t end = std::min(path.find('/', begin), path.size());
    encoded += percent_encode(path.substr(begin, end - begin));
    if (end < path.size()) encoded += '/';
    begin = end + 1;
  }
  return encoded;
}

}  // namespace

std::string project_link(std::string_view workspace, std::string_view project) {
  return fmt::format("w/{}/{}", percent_encode(workspace), percent_encode(project));
}
std::string session_link(std::string_view workspace, std::string_view project, std::string_view session) {
  return fmt::format("{}/s/{}", project_link(workspace, project), percent_encode(session));
}
std::string page_link(std::string_view workspace, std::string_view project, std::string_view path) {
  return fmt::format("{}/p/{}", project_link(workspace, project), encoded_path(path));
}
std::string history_link(std::string_view workspace, std::string_view project, std::string_view path) {
  return fmt::format("{}/h/{}", project_link(workspace, project), encoded_path(path));
}

std::string with_query(std::string_view address, const QueryMembers& members) {
  // The anchor is cut off first, so that a '?' within it isn't taken for the start of a query.
  const std::size_t anchor = std::min(address.find('#'), address.size());
  const std::string_view whole = address.substr(0, anchor);
  const std::size_t query = std::min(whole.find('?'), whole.size());
  std::string changed(whole.substr(0, query));
  char separator = '?';
  const auto add = [&](std::string_view member) {
    // The first member gets '?', those after it '&', whether they are kept or new.
    changed += std::exchange(separator, '&');
    changed += member;
  };
  for (const std::string_view member : text::split(whole.substr(std::min(query + 1, whole.size())), '&')) {
    const std::string_view name = member.substr(0, member.find('='));
    // Members about to be set are dropped here, so none appears twice. One with an empty new value
    // is thereby removed.
    if (!member.empty() && !std::ranges::count(members, name, &QueryMembers::value_type::first)) add(member);
  }
  for (const auto& [name, value] : members)
    if (!value.empty()) add(fmt::format("{}={}", name, percent_encode(value)));
  return changed.append(address.substr(anchor));
}

json::Object paging(const std::string& address, std::uint64_t total, std::uint64_t offset, std::uint64_t shown,
                    std::uint64_t limit) {
  const auto link = [&](std::uint64_t first) {
    return with_query(address, {{"offset", fmt::to_string(first)}, {"limit", fmt::to_string(limit)}});
  };
  // The index of the last entry; the max keeps a total of 0 from wrapping around.
  const std::uint64_t last = offset + shown, last_page = std::max<std::uint64_t>(total, 1) - 1;
  const bool has_before = offset > 0, has_behind = last < total;
  return {{"total", total},
          {"limit", limit},
          {"first", shown ? offset + 1 : 0},
          {"last", last},
          {"first_link", has_before ? link(0) : ""},
          {"previous_link", has_before ? link(offset - std::min(offset, limit)) : ""},
          {"next_link", has_behind ? link(offset + limit) : ""},
          {"last_link", has_behind ? link(last_page - last_page % limit) : ""}};
}

std::string compact_count(std::uint64_t count) {
  if (count < 1000) return fmt::to_string(count);
  if (count < 1'000'000) return fmt::format("{:.1f}k", static_cast<double>(count) / 1e3);
  return fmt::format("{:.1f}M", static_cast<double>(count) / 1e6);
}

std::string duration_label(std::string_view start, const std::optional<std::string>& end) {
  if (!end) return "open";
  const auto from = parse_rfc3339(start), to = parse_rfc3339(*end);
  if (!from || !to) return "—";
  // The order of the two times doesn't matter, and parts of a second are cut off.
  const std::int64_t seconds = std::abs(*to - *from) / micros_per_second;
  const std::int64_t minutes = seconds / 60, hours = minutes / 60;
  if (seconds < 60) return fmt::format("{}s", seconds);
  if (hours == 0) return fmt::format("{}m", minutes);
  // Whole days only: 25 hours give "1d".
  if (hours >= 24) return fmt::format("{}d", hours / 24);
  return minutes % 60 == 0 ? fmt::format("{}h", hours) : fmt::format("{}h {}m", hours, minutes % 60);
}

std::string short_id(std::string_view id) {
  return std::string(id.size() > 8 ? id.substr(id.size() - 8) : id);
}

}  // namespace orvane::web
