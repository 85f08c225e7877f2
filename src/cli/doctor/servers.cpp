/*
 * Asks the servers that the settings name whether they answer and whether they take our
 * credentials, then turns the outcome into findings with a shell command to type. `Servers` keeps
 * one shared future for each pair of URL and credential, so the same question is asked once, and
 * its requests share one deadline. `check_server` starts the requests, waits for the answer of the
 * configured server and goes through the cases in a fixed order; a server that doesn't answer is
 * handed to `check_silence`. The commands are only put together as text here. Most cases return
 * after their finding, so an earlier case hides the later ones.
 */
#include "cli/doctor/servers.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "admin/status.h"
#include "base/child_process.h"
#include "base/disk.h"
#include "base/error.h"
#include "base/files.h"
#include "base/foreground_program.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/line/command_line.h"
#include "cli/server/credentials.h"
#include "cli/server/serve_lock.h"
#include "cli/server/user_service.h"
#include "cli/settings/config.h"
#include "store/store.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Also where `other_port_command` falls back to, when the bound port can't be read or has no next
// one.
constexpr int usual_port = 49374;
constexpr auto login_patience = 300ms;  // for a new token, where the last one has ended

// Runs on a thread of its own, started by `Servers::ask`. Failed requests become fields of the
// state: `reason` stays empty where nobody could be reached. What is thrown before the first `try`
// goes into the future instead, and comes out of `Servers::state`.
ServerState look_at(const std::string& url, const Credential& credential, const Localizer& localizer,
                    Deadline end) {
  ServerState state;
  ServerTarget target = build_server_target(url, "", true);
  target.credential = credential;
  ServerClient server(std::move(target), localizer);
  server.end_at(end);
  try {
    server.check_health_document();
    state.answers = true;
  } catch (const std::exception& error) {
    if (!server_unreachable(error)) state.reason = describe(error);
    // Something other than an orvane server on this machine ends the matter here. Elsewhere it may
    // be a gateway that refuses the health request too, so the identity is asked for as well; if
    // that is refused for want of a token, the state is replaced below and the reason dropped.
    if (state.reason.empty() || is_this_machine(url)) return state;
  }
  try {
    state.identity = server.get_json<Identity>("/identity");
  } catch (const std::exception& error) {
    // Another failure than a refusal leaves both `identity` empty and this false.
    state.refuses_token = is_unauthorized(error);
  }
  // The gateway of a team asks who is there before the server says anything.
  if (state.refuses_token && !state.answers) state = {.answers = true, .refuses_token = true};
  return state;
}

// Puts the server of this machine, and whoever looks for it, on the port.
std::string move_command(int port, const Invocation& invocation) {
  const std::string file = text::shell_quoted(invocation.config.file.native());
  std::string command;
  // The `unset` stands before the rest, so that a `setup` typed on the same line no longer sees
  // these variables.
  for (const std::string_view name : {"ORVANE_BIND", "ORVANE_SERVER_URL"})
    if (invocation.env.text(name)) command += fmt::format("unset {}; ", name);
  return command +
         fmt::format(R"(sed -i '/^server_url *=/d; s/^bind *=.*/bind = "127.0.0.1:{}"/' {})", port,
                     file);
}

// The next one: it may be taken too, and then the doctor names one more.
std::string other_port_command(const Invocation& invocation) {
  const auto address = split_port(invocation.config.bind);
  const int port = address && address->second < 65535 ? address->second + 1 : usual_port;
  // With `&&`, setup runs only once the settings have been changed; otherwise it would meet the
  // old port again.
  return fmt::format("{} && {} setup", move_command(port, invocation),
                     own_command(invocation.globals, invocation.env));
}

// The service ends at each start while one of its variables says what `orvane serve` can't read. That stands in the
// journal, where nobody looks.
std::string refused_variable(const std::string& variables, const Localizer& localizer) {
  for (const std::string_view line : text::split(variables, '\n')) {
    const std::size_t equals = line.find('=');
    // Lines without `=` and comments set nothing.
    if (equals == line.npos || text::trim(line).starts_with('#')) continue;
    std::string_view value = text::trim(line.substr(equals + 1));
    // Takes off one pair of equal quotes, so `"a b"` becomes `a b`. The size check keeps a lone
    // quote from counting as both its own start and end.
    if (value.size() > 1 && (value[0] == '"' || value[0] == '\'') && value.back() == value[0])
      value = value.substr(1, value.size() - 2);
    try {
      // Each variable is tried alone, as the whole environment of a `serve` command line, so an
      // error can only come from this one. The first that is refused ends the search.
      parse_command_line(std::vector<std::string>{"serve"},
                         {{std::string(text::trim(line.substr(0, equals))), std::string(value)}});
    } catch (const UsageError& error) {
      const std::string text = error.text(localizer);
      // Only the first line of the message fits into a finding. Without a line break `find` gives
      // npos, and `substr` keeps the whole text.
      return text.substr(0, text.find('\n'));
    }
  }
  return {};
}

// `shown` is the address without a password: people send what they read here to others.
void check_silence(Servers& servers, const ServerTarget& target, const std::string& shown,
                   Findings& findings, const Invocation& invocation) {
  const Config& config = invocation.config;
  const std::string here = own_address(config);
  // The server of this machine does answer, but the settings lead elsewhere: then the address is
  // to be mended, not the server. `check_server` has already asked for `here`, so this only waits
  // for that answer.
  if (target.unserved.empty() && !here.empty() && here != target.url() && servers.state(here).answers) {
    const std::string file = display_path(config.file);
    return findings.problem(
        "server-elsewhere",
        {{"url", shown},
         {"here", here},
         {"command", invocation.env.text("ORVANE_SERVER_URL")
                         ? "unset ORVANE_SERVER_URL"
                         : "sed -i '/^server_url *=/d' " + text::shell_quoted(file)}});
  }
  // What follows looks at the data directory and the processes of this machine, which say nothing
  // about a remote server.
  if (!is_this_machine(config.server_url))
    return findings.problem("remote-server-silent", {{"url", shown}});
  // Told before damage and before the start commands, since a new start doesn't make the disk
  // writable.
  if (is_on_read_only_disk(config.data_dir))
    return findings.problem("disk-read-only", {{"path", display_path(config.data_dir)}});
  if (const auto damage = find_damage(config.data_dir))
    return tell_damage(*damage, config.data_dir / "db", findings, invocation);
  const std::filesystem::path variables = service_variables_path(invocation.env);
  // A file that can't be read counts as empty, and so refuses nothing.
  const std::string refused = refused_variable(files::read_trimmed(variables).value_or(""), invocation.localizer);
  if (!refused.empty())
    return findings.problem("service-variable", {{"path", display_path(variables)},
                                                 {"reason", refused},
                                                 {"command", start_command(invocation)}});
  // This has to come before the last case, whose command would end a server that is just coming
  // up.
  if (is_starting(config.data_dir)) return findings.problem("server-starting", {{"url", shown}});
  // A process that holds the data directory and yet doesn't answer is told apart from no process
  // at all. The command is the same for both, as `start_command` stops a running one first.
  findings.problem(serving_process(config.data_dir) ? "server-outdated" : "server-silent",
                   {{"url", shown}, {"command", start_command(invocation)}});
}

}  // namespace

// Picks the mildest way that fits: restart the unit, let `setup` make one where there is a service
// manager, or else start the server by hand with the words of the running process.
std::string start_command(const Invocation& invocation) {
  const UserService service(invocation.env, 500ms);
  const std::string orvane = own_command(invocation.globals, invocation.env);
  if (service.has_manager() && service.unit() != UserService::Unit::missing)
    return "systemctl --user restart orvane";
  // One that somebody has started by hand has to go first, and comes back as they wanted it.
  const auto process = serving_process(invocation.config.data_dir);
  // The pause gives the old process time to let go of the port and the data directory. After `;`
  // the start follows even if `kill` finds nobody.
  const std::string stop = process ? fmt::format("kill {}; sleep 2; ", *process) : "";
  if (service.has_manager()) return stop + orvane + " setup";
  const std::vector<std::string> words = process ? program_words(*process) : std::vector<std::string>();
  // Without a process the list is empty. A process whose words lack `serve` can't be started again
  // from them either, so both get the plain command.
  if (std::ranges::count(words, "serve") == 0) return stop + orvane + " serve --transport http";
  // The prefix matches `--data-dir /x` as well as `--data-dir=/x`. Where the words name the
  // directory themselves, the bare program is enough in front of them.
  const bool names_data = std::ranges::any_of(words, [](const std::string& word) { return word.starts_with("--data-dir"); });
  std::string command =
      stop + (names_data ? text::shell_quoted(program_path().native()) : own_command({}, invocation.env));
  // Each word is quoted anew, so that one with spaces stays a single argument in the shell.
  for (const std::string& word : words) command += " " + text::shell_quoted(word);
  return command;
}

void check_settings(Findings& findings, const Invocation& invocation) {
  const Config& config = invocation.config;
  std::vector<std::string> misplaced, unknown;
  for (const std::string& name : config.unknown) {
    const std::string last = name.substr(name.rfind('.') + 1);  // npos + 1 is 0
    // `auth.bind` has the last part `bind`: if that is a field of `Config`, the setting is known
    // but stands in the wrong section. A name without a dot equals its last part and can only be
    // unknown.
    const bool is_misplaced =
        last != name && std::ranges::any_of(Config::table().fields(), [&](const record::Field& field) {
          return field.is_named(last);
        });
    (is_misplaced ? misplaced : unknown).push_back(is_misplaced ? last : name);
  }
  // Makes one finding out of all names of a kind, as in `a`, `b`, and none where there are no
  // names.
  const auto tell = [&](Finding::Weight weight, std::string_view name,
                        const std::vector<std::string>& settings) {
    if (settings.empty()) return;
    findings.add(weight, name,
                 {{"path", display_path(config.file)},
                  {"settings", fmt::format("`{}`", fmt::join(settings, "`, `"))},
                  {"command", start_command(invocation)}});
  };
  tell(Finding::Weight::problem, "settings-misplaced", misplaced);
  tell(Finding::Weight::hint, "settings-unknown", unknown);
}

std::optional<fs::path> other_data(const Invocation& invocation) {
  const Config& config = invocation.config;
  // Where a server holds our own directory there is no other to look for.
  if (!is_this_machine(config.server_url) || is_served(config.data_dir)) return std::nullopt;
  try {
    const ServerTarget target = configured_server(invocation, login_patience);
    if (!target.unserved.empty()) return std::nullopt;
    ServerClient server(target, invocation.localizer, 1s);
    const fs::path other = server.get_json<admin::StatusAnswer>("/admin/status").data_dir;
    // That of a container may have any name, and is none of this machine.
    return serving_process(other) ? std::optional(other) : std::nullopt;
  } catch (const std::exception&) {
    // Silence, a refused token or an answer that can't be read all mean that nobody can tell,
    // which is no finding.
    return std::nullopt;
  }
}

std::string advice_on_other_data(const fs::path& other, const Invocation& invocation) {
  // Another home's memory may be somebody else's: it stays where it is, and its server runs on.
  const auto home = invocation.env.home();
  if (!home || !files::is_within(other, *home)) return "export ORVANE_DATA_DIR=" + text::shell_quoted(other.native());
  const fs::path& own = invocation.config.data_dir;
  const UserService service(invocation.env, 500ms);
  // The service is stopped through its manager only if it is the one that serves the other
  // directory. Otherwise the process itself has to go.
  const std::string stop = service.has_manager() && service.serves_other_data(own)
                               ? "systemctl --user stop orvane"
                               : fmt::format("kill {}; sleep 2", serving_process(other).value_or("?"));
  const std::string orvane = own_command(invocation.globals, invocation.env);
  // Whoever has remembered something in both has to choose.
  if (fs::exists(own / "db" / "memory.sqlite"))
    return fmt::format("{}; {}", stop, start_command(invocation));
  const std::string from = text::shell_quoted(other.native()), to = text::shell_quoted(own.native());
  // An existing directory must first make way: `mv other own` would put the other one inside it
  // rather than in its place. For `/h/own` this gives `mv /h/own /h/own-unused && `.
  const std::string aside = fs::exists(own) ? fmt::format("mv {0} {0}-unused && ", to) : "";
  // Each step after the stop needs the one before it, hence `&&`: setup must not create a new
  // directory where the old memory failed to arrive.
  return fmt::format("{}; {}mkdir -p {} && mv {} {} && {} setup", stop, aside,
                     text::shell_quoted(own.parent_path().native()), from, to, orvane);
}

std::string stop_command(const Invocation& invocation) {
  const UserService service(invocation.env, 500ms);
  // A unit is stopped through systemd, which could start a killed process again.
  if (service.has_manager() && service.unit() != UserService::Unit::missing) return "systemctl --user stop orvane";
  const auto process = serving_process(invocation.config.data_dir);
  return process ? "kill " + *process : "";
}

// Moves the folder aside rather than deleting it. The start hangs on `&&`, as a server that starts
// while the folder is still in place would meet the same damage.
void tell_damage(const std::string& damage, const std::filesystem::path& database, Findings& findings,
                 const Invocation& invocation) {
  const std::string folder = text::shell_quoted(display_path(database));
  findings.problem("database-damaged",
                   {{"reason", damage},
                    {"command", fmt::format("mv {0} {0}-damaged && {1}", folder,
                                            start_command(invocation))}});
}

// A new entry holds a future that isn't valid yet, which is how a first question is told from a
// repeated one. The map has no lock, so `ask` and `state` belong on one thread; `look_at` works on
// copies and never touches the map. Destroying the map waits for requests still running, as
// futures of `std::async` do.
void Servers::ask(const std::string& url, const Credential& credential) {
  auto& answer = asked_[{url, credential}];
  if (!answer.valid())
    answer = std::async(std::launch::async, look_at, url, credential, localizer_, end_).share();
}

// Asks now if nobody has before, which costs the wait that an early `ask` saves. The reference
// points into the shared state that the map keeps, so it is good as long as this object lives.
const ServerState& Servers::state(const std::string& url, const Credential& credential) {
  ask(url, credential);
  return asked_[{url, credential}].get();
}

std::string own_server_url(const Config& config) {
  return configured_address(config).url();
}

void check_server(Servers& servers, Diagnosis& diagnosis, Findings& findings,
                  const Invocation& invocation) {
  const Config& config = invocation.config;
  // These requests run in the background while the credentials are looked up below.
  servers.ask(own_server_url(config));
  const std::string here = own_address(config);
  if (!here.empty()) servers.ask(here);
  // With no address of our own and no `server_url` set by hand, nothing is left to ask.
  if (here.empty() && !config.server_url_explicit)
    return findings.problem(
        "bind-broken", {{"bind", config.bind}, {"command", move_command(usual_port, invocation)}});
  const ServerTarget target = configured_server(invocation, login_patience);
  const std::string url = target.url();
  // What the agents send may differ from what this command sends, so it is tried separately. If
  // both are equal, the two questions below share one entry.
  const Credential of_agents =
      credential_for(url, Sender::agent, config, invocation.env, login_patience);
  const bool is_there = target.unserved.empty();
  if (is_there) servers.ask(url, target.credential);
  if (is_there) servers.ask(url, of_agents);

  // A server known not to be there gets the empty state, which doesn't answer and so ends in
  // `check_silence` at the latest.
  const ServerState state = is_there ? servers.state(url, target.credential) : ServerState();
  diagnosis.server_answers = state.answers;
  diagnosis.identity = state.identity;
  const std::string shown = display_server_url(target);
  const bool is_here = is_this_machine(config.server_url);
  if (!state.reason.empty())
    return findings.problem(is_here ? "server-foreign" : "remote-server-foreign",
                            {{"url", shown},
                             {"reason", state.reason},
                             {"config", display_path(config.file)},
                             {"command", other_port_command(invocation)}});
  const auto& token_file = config.auth.bearer_token_file;
  // Stands before the check for silence, so a missing token is told whether or not the server
  // answers.
  if (is_here && token_file && text::is_blank(config.auth.bearer_token.value_or("")))
    return findings.problem("token-missing", {{"path", display_path(*token_file)}});
  if (!state.answers) return check_silence(servers, target, shown, findings, invocation);
  using Kind = Credential::Kind;
  const bool is_own = target.credential.kind == Kind::own;
  // The token is that of our data directory, yet no server holds that directory: whoever refuses
  // it here serves another one.
  if (state.refuses_token && is_own && !is_served(config.data_dir)) {
    diagnosis.server_answers = false;  // not ours
    return findings.problem("server-foreign",
                            {{"url", shown},
                             {"reason", "it is an orvane server for another data directory"},
                             {"command", other_port_command(invocation)}});
  }
  if (state.refuses_token && !target.credential && is_here && is_served(config.data_dir))
    return findings.problem("own-token-unknown", {{"url", shown}});
  if (state.refuses_token)
    return findings.problem(
        target.credential.kind == Kind::sign_in ? "login-refused" : is_own ? "token-changed" : "token-refused",
        {{"url", shown},
         {"advice", invocation.localizer.text(advice_on_refused(target.credential))},
         {"command", start_command(invocation)}});
  // The credential was not refused, but that doesn't show whose data the server holds.
  if (const auto other = other_data(invocation))
    return findings.problem("other-data", {{"url", shown},
                                           {"other", display_path(*other)},
                                           {"own", display_path(config.data_dir)},
                                           {"command", advice_on_other_data(*other, invocation)}});
  // Asked without a credential: an identity in return means that the server answers anybody. This
  // is a hint, and the check goes on.
  if (is_here && servers.state(url).identity) findings.hint("no-token", {{"url", shown}});
  if (servers.state(url, of_agents).refuses_token)
    findings.problem("hook-token-refused",
                     {{"url", shown},
                      {"file", text::shell_quoted(key_path(config.data_dir, url).native())}});
}

}  // namespace orvane::cli
