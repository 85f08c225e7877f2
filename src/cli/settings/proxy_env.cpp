#include "cli/settings/proxy_env.h"

#include <fmt/format.h>

#include <algorithm>
#include <boost/url/parse.hpp>

#include "base/log.h"
#include "base/text.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_proxy_env{"orvane_cli::proxy_env"};

constexpr std::string_view ignored =
    "so the HTTP client ignores it and connects without that proxy";
constexpr std::string_view misled =
    "so the HTTP client connects to a proxy host that was never configured";

// As the HTTP client reads it: lower case first, and an empty value is none.
std::string value_of(std::string_view variable, const ProcessEnv& env) {
  const std::string value = env.var(text::ascii_lower(variable)).value_or("");
  return value.empty() ? env.var(variable).value_or("") : value;
}

bool is_supported(std::string_view scheme) {
  return text::equal_ignoring_ascii_case(scheme, "http") ||
         text::equal_ignoring_ascii_case(scheme, "https") || scheme == "socks5" ||
         scheme == "socks5h";
}

std::string_view encoded(char c) {
  return c == '#' ? "%23" : c == '/' ? "%2F" : "%3F";
}

std::optional<ProxyFinding> check(std::string_view variable, std::string_view value) {
  const auto finding = [&](std::string problem, std::string_view consequence = ignored) {
    return ProxyFinding{variable, std::move(problem), consequence};
  };
  constexpr auto no_uri =
      "is not a valid URI (percent-encode spaces and non-ASCII characters in the user name and "
      "password)";

  if (!text::is_valid_utf8(value)) return finding("is not valid UTF-8");
  if (!std::ranges::all_of(value, [](char c) { return c > ' ' && c <= '~'; }))
    return finding(no_uri);

  const std::size_t scheme_end = value.find("://");
  if (scheme_end != std::string_view::npos) {
    if (!is_supported(value.substr(0, scheme_end)))
      return finding("uses an unsupported proxy scheme");
    value.remove_prefix(scheme_end + 3);
  }
  const std::size_t end = value.find_first_of("#/?");
  if (end != std::string_view::npos && value.find('@', end) != std::string_view::npos) {
    return finding(
        fmt::format("has an unencoded `{}` before the `@`, which cuts the proxy host short "
                    "(percent-encode it as {})",
                    value[end], encoded(value[end])),
        misled);
  }
  const std::string_view authority = value.substr(0, end);
  const auto parsed = boost::urls::parse_authority({authority.data(), authority.size()});
  if (!parsed) return finding(no_uri);
  if (parsed->encoded_host().empty()) return finding("names no proxy host");
  return std::nullopt;
}

}  // namespace

std::vector<ProxyFinding> proxy_env_findings(const ProcessEnv& env) {
  std::vector<ProxyFinding> findings;
  for (const std::string_view variable : {"ALL_PROXY", "HTTP_PROXY", "HTTPS_PROXY"}) {
    const std::string value = value_of(variable, env);
    if (value.empty()) continue;
    if (auto finding = check(variable, value)) findings.push_back(std::move(*finding));
  }
  return findings;
}

void warn_about_proxy_env(const ProcessEnv& env) {
  for (const ProxyFinding& finding : proxy_env_findings(env)) {
    log_proxy_env.warn(
        fmt::format("{} {}, {}", finding.variable, finding.problem, finding.consequence),
        {{"variable", finding.variable}});
  }
}

}  // namespace orvane::cli
