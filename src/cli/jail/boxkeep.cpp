/*
 * Learns what the installed boxkeep can do by running it and reading its answers. The constructor
 * gathers the options from its help and then, for an agent in the table of profiles, asks for its
 * capabilities; blockers puts a planned command to it. The JSON answers go through ask, which
 * turns failures into nothing, so that callers go on knowing less instead of failing.
 */
#include "cli/jail/boxkeep.h"

#include <algorithm>
#include <chrono>

#include "base/child_process.h"
#include "base/text.h"
#include "base/url.h"
#include "cli/agents/presence.h"

namespace orvane::cli::jail {
namespace {

using namespace std::chrono_literals;

constexpr auto patience = 10s;
constexpr int known_schema = 1;

// An agent without an entry in the table gets no profile, whatever boxkeep can do.
struct Profile {
  AgentKind agent;
  std::string_view name;
};
constexpr Profile profiles[] = {
    {AgentKind::claude_code, "claude"}, {AgentKind::codex, "codex"},
    {AgentKind::open_code, "opencode"}, {AgentKind::pi, "pi"},
    {AgentKind::crush, "crush"},        {AgentKind::omp, "omp"},
    {AgentKind::kimi_code, "kimi"},     {AgentKind::kiro_cli, "kiro-cli"},
    {AgentKind::grok, "grok"},          {AgentKind::antigravity_cli, "antigravity"},
    {AgentKind::gemini_cli, "gemini"},
};

struct Features {
  bool harness_flag = false;
  bool status_json = false;

  static const record::Table& table() {
    static const auto table = record::Table::of<Features>("Features", {
        record::defaulted<&Features::harness_flag>("harness_flag"),
        record::defaulted<&Features::status_json>("status_json"),
    });
    return table;
  }
};

struct Capabilities {
  std::string version;
  std::uint32_t schema_version = 0;
  std::vector<std::string> flags;
  Features features;

  // All four must hold. Features that the answer leaves out read as false, so schema 1 with
  // --harness but without status_json gives no profile.
  bool have_profiles() const {
    return schema_version == known_schema && features.harness_flag && features.status_json &&
           std::ranges::count(flags, "--harness") > 0;
  }
  static const record::Table& table() {
    static const auto table = record::Table::of<Capabilities>("Capabilities", {
        record::required<&Capabilities::version>("version"),
        record::required<&Capabilities::schema_version>("schema_version"),
        record::defaulted<&Capabilities::flags>("flags"),
        record::required<&Capabilities::features>("features"),
    });
    return table;
  }
};

// Blockers that are left out read as an empty list, the same as nothing in the way.
struct Status {
  std::uint32_t schema_version = 0;
  std::vector<Boxkeep::Blocker> blockers;

  static const record::Table& table() {
    static const auto table = record::Table::of<Status>("Status", {
        record::required<&Status::schema_version>("schema_version"),
        record::defaulted<&Status::blockers>("blockers"),
    });
    return table;
  }
};

// Nothing where it has not answered as we know it.
template <class Answer>
std::optional<Answer> ask(const std::vector<std::string>& command, bool must_succeed,
                          const std::vector<std::string>& variables = {}) {
  try {
    // The error stream is dropped so that only standard output is parsed. A program that can't be
    // started and text that is not the expected JSON both throw, and end as nothing below.
    const Finished done = run_program(command, {.changes = variables, .drops_errors = true, .time = patience});
    // Capabilities count only from a run that succeeded. blockers passes false, so its answer is
    // read whatever the exit status.
    if (must_succeed && done.status != 0) return std::nullopt;
    return record::from_json<Answer>(json::parse(text::to_valid_utf8(done.output), json::RepeatedKeys::refused));
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

}  // namespace

const record::Table& Boxkeep::Blocker::table() {
  static const auto table = record::Table::of<Blocker>("Blocker", {
      record::required<&Blocker::code>("code"),
      record::defaulted<&Blocker::message>("message"),
  });
  return table;
}

std::optional<std::filesystem::path> find_boxkeep(const ProcessEnv& env) {
  // bwrap is only looked for; the path returned is that of boxkeep.
  return agents::find_program("bwrap", env) ? agents::find_program("boxkeep", env) : std::nullopt;
}

Boxkeep::Boxkeep(std::filesystem::path program, std::optional<AgentKind> agent) : program_(std::move(program)) {
  const Finished help = run_program({program_, "--help"}, {.time = patience});
  // Both streams are searched and the exit status is not looked at, so help on the error stream
  // counts too. The split at slashes below takes --map/--rw-map apart into two options.
  const std::string words = text::collapse_white_space(text::to_valid_utf8(help.output + "\n" + help.errors));
  for (const std::string_view word : text::split(words, ' '))
    for (const std::string_view option : text::split(word, '/'))
      if (option.starts_with("--")) options_.emplace(option);

  // The projection makes both sides optional, so having no agent matches no entry and ends here
  // like an unlisted one. Each early return leaves profile_ and version_ empty: they are set
  // together or not at all.
  const auto profile = std::ranges::find(profiles, agent, [](const Profile& each) { return std::optional(each.agent); });
  if (profile == std::end(profiles) || !knows("harness")) return;
  const auto found = ask<Capabilities>({program_, "capabilities", "--json"}, true);
  if (!found || !found->have_profiles()) return;
  profile_ = profile->name;
  version_ = found->version;
}

std::vector<Boxkeep::Blocker> Boxkeep::blockers(const std::vector<std::string>& options,
                                                const std::vector<std::string>& command,
                                                const std::vector<std::string>& variables) const {
  // Options must come before the subcommand: --net and the command claude -p give boxkeep --net
  // status --json -- claude -p. The bare dashes keep -p from being taken for one of boxkeep's own
  // options.
  std::vector<std::string> words = {program_};
  words.insert(words.end(), options.begin(), options.end());
  words.insert(words.end(), {"status", "--json", "--"});
  words.insert(words.end(), command.begin(), command.end());
  const auto status = ask<Status>(words, false, variables);
  // An answer that can't be read gives an empty list as well, so an empty list is no promise that
  // the command will start.
  if (!status || status->schema_version != known_schema) return {};
  return status->blockers;
}

// localhost with port 8080 gives 8080, and so does any address that begins with 127, as that whole
// range is loopback. The second check is for names: 127.shelf only begins like such an address and
// gives nothing. Port 0 counts as none.
std::string local_port(std::string_view server) {
  const auto url = Url::parse(text::trim(server));
  const bool is_local = url && (url->host == "localhost" || (url->host.starts_with("127.") && is_ip_address(url->host)));
  return is_local && url->port != 0 ? std::to_string(url->port) : "";
}

}  // namespace orvane::cli::jail
