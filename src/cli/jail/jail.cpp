/*
 * Starts an agent inside a boxkeep sandbox with no more keys, variables and folders than it needs.
 * Constructing a Jail does the checks that can refuse outright and settles which key goes along;
 * run() or ask_and_run() then settles the toggles and folders, and both end in enter(), which
 * builds the command line and environment and runs it in the foreground. Inside, settle_in() picks
 * up what prepare_data_directory() wrote, and tell_next_run() prints the command that variables()
 * passed in. Events recorded inside are fetched by take_over_events().
 */
#include "cli/jail/jail.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <stdexcept>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/foreground_program.h"
#include "base/paint.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "cli/hook/cursor_file.h"
#include "cli/hook/drain.h"
#include "cli/hook/spool.h"
#include "cli/jail/checklist.h"
#include "cli/jail/saved_choices.h"
#include "cli/jail/surroundings.h"
#include "cli/settings/capture_mode.h"
#include "cli/settings/sandbox.h"
#include "core/account.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Words = std::vector<std::string>;

// Carries the suggested command into the sandbox: variables() sets it and tell_next_run() reads it
// there.
constexpr std::string_view next_run_variable = "ORVANE_JAIL_NEXT_RUN";
// Written by prepare_data_directory() and read by settle_in(), so both sides have to agree on the
// name.
constexpr const char* surroundings_file = "surroundings.json";

// --- The environment -----------------------------------------------------------------------------

constexpr std::string_view own_variables =
    "ORVANE_SERVER_URL ORVANE_BASE_PATH ORVANE_HOOK_URL ORVANE_DATA_DIR";
// Of an agent that is not among these, any may be needed.
constexpr std::string_view all_keys =
    "ANTHROPIC_API_KEY ANTHROPIC_OAUTH_TOKEN CLAUDE_CODE_OAUTH_TOKEN COPILOT_GITHUB_TOKEN GEMINI_API_KEY GOOGLE_API_KEY"
    " OPENAI_API_KEY OPENROUTER_API_KEY";
struct Keys {
  AgentKind agent;
  std::string_view variables;
};
constexpr Keys keys[] = {
    {AgentKind::claude_code, "CLAUDE_CONFIG_DIR ANTHROPIC_API_KEY ANTHROPIC_OAUTH_TOKEN CLAUDE_CODE_OAUTH_TOKEN"},
    {AgentKind::codex, "OPENAI_API_KEY"},
    {AgentKind::kimi_code, ""},
    {AgentKind::grok, ""},
    {AgentKind::antigravity_cli, "GEMINI_API_KEY GOOGLE_API_KEY"},
    {AgentKind::gemini_cli, "GEMINI_API_KEY GOOGLE_API_KEY"},
    {AgentKind::copilot_cli, "COPILOT_GITHUB_TOKEN"},
};

// An agent with a row gets just that row, even if it is empty, as for grok. One without a row gets
// all the keys, and with no agent named CLAUDE_CONFIG_DIR is added to them.
std::string keys_of(std::optional<AgentKind> agent) {
  if (!agent) return "CLAUDE_CONFIG_DIR " + std::string(all_keys);
  const auto row = std::ranges::find(keys, *agent, &Keys::agent);
  return std::string(row == std::end(keys) ? all_keys : row->variables);
}

// --- Checks --------------------------------------------------------------------------------------

fs::path required_boxkeep(const Invocation& invocation) {
  if (auto program = find_boxkeep(invocation.env)) return *std::move(program);
  throw std::runtime_error(invocation.localizer.text("cli-jail-missing"));
}

// Returns the folders with their paths resolved against the inmate's directory, so "../api" no
// longer depends on where a later step runs. The first refused folder throws, so a list is
// accepted whole or not at all.
std::vector<ExtraFolder> checked(const Inmate& inmate, const FolderRules& rules, const Invocation& invocation) {
  std::vector<ExtraFolder> folders;
  for (const ExtraFolder& folder : inmate.folders) {
    const fs::path path = rules.resolve(folder.path, inmate.directory);
    if (const auto reason = rules.refusal(path))
      throw std::runtime_error(
          invocation.localizer.text("cli-jail-refused-folder", {{"folder", display_path(folder.path)}, {"reason", *reason}}));
    folders.push_back({path, folder.is_writable});
  }
  return folders;
}

// The choice for a directory can be something other than a server; that counts as none here.
std::optional<ChosenServer> server_chosen_by(const fs::path& directory, const Invocation& invocation) {
  const auto choice = server_for_directory(invocation.config.data_dir, directory, invocation.env);
  const auto* server = choice ? std::get_if<ChosenServer>(&*choice) : nullptr;
  return server ? std::optional(*server) : std::nullopt;
}

// Answers true just for an authorization failure. A server that is down or takes longer than three
// seconds is not a refusal, so being offline does not keep the agent out.
bool is_refused(const ServerTarget& server, const Localizer& localizer) {
  try {
    ServerClient(server, localizer, 3s).request("GET", "/workstream/recent", {{"limit", "1"}});
  } catch (const std::exception& error) {
    return is_unauthorized(error);
  }
  return false;
}

void append(Words& words, const Words& more) { words.insert(words.end(), more.begin(), more.end()); }

Words mounts_of(std::span<const ExtraFolder> folders) {
  Words words;
  for (const ExtraFolder& folder : folders) append(words, {folder.is_writable ? "--rw-map" : "--map", folder.path});
  return words;
}

}  // namespace

// The initializers already do work that can throw: checked() needs rules_ to be ready, and
// key_for() needs invocation_ and may ask the server. A Jail that exists has therefore passed
// these checks.
Jail::Jail(const Inmate& inmate, const Invocation& invocation)
    : inmate_(inmate),
      invocation_(invocation),
      rules_(inmate.directory, invocation),
      folders_(checked(inmate, rules_, invocation)),
      boxkeep_(required_boxkeep(invocation), inmate.agent),
      chosen_server_(server_chosen_by(inmate.directory, invocation)),
      origin_(invocation.config.data_dir, inmate.directory),
      key_(key_for(inmate.server)) {
  const auto refuse = [&](std::string_view id) { throw std::runtime_error(invocation.localizer.text(id)); };
  // The directory itself is in there whatever its user says.
  if (const auto exposed = rules_.exposed_by(inmate.directory))
    throw std::runtime_error(invocation.localizer.text(
        "cli-jail-open-directory", {{"directory", rules_.shown(inmate.directory)}, {"folder", *exposed}}));
  // Without mounts our data directory cannot come along either. So beyond this point extra
  // folders, a chosen server profile and the allowlist capture mode are refused, rather than
  // silently lost inside.
  if (boxkeep_.can_mount_folders()) return;
  if (!folders_.empty()) refuse("cli-jail-no-folders");
  // What they say lies in our data directory.
  if (chosen_server_)
    throw std::runtime_error(invocation.localizer.text("cli-jail-server-profile", {{"name", chosen_server_->name}}));
  if (stored_capture_mode(invocation.config.data_dir) == CaptureMode::allowlist) refuse("cli-jail-no-capture-mode");
}

// --- What comes along ----------------------------------------------------------------------------

std::string Jail::key_for(ServerTarget server) const {
  // Works on its own copy of the server, so the credential can be swapped for the probe without
  // touching the caller's. No credential gives an empty key, and an API key goes in as it is. Any
  // other token is replaced by a confined one derived from it.
  const Credential known = server.credential;
  if (!known || known.token.starts_with(account::api_key_prefix)) return known.token;
  // With the server's own token the agent could reach through it whatever the server can. A sign-in ends soon, and what
  // renews it stays outside.
  server.credential = {Credential::Kind::named, account::confined_token(known.token)};
  // A sign-in skips the probe and ends at the exception below. For the other kinds the confined
  // token is tried first, and the original goes in only if the server refused the confined one and
  // the credential is a named one.
  if (known.kind != Credential::Kind::sign_in && !is_refused(server, invocation_.localizer)) return server.credential.token;
  // It is not the server's then, and its user has named it.
  if (known.kind == Credential::Kind::named) return known.token;
  throw std::runtime_error(invocation_.localizer.text("cli-jail-no-key"));
}

// What our own says of recording counts in there, too. An agent that was in there before may have left links.
void Jail::prepare_data_directory() const {
  files::create_private_directories(data_directory());
  const files::Directory directory(data_directory());
  // Removing the name first and then creating it anew means that a link left there is dropped
  // instead of being written through.
  const auto put = [](const files::Directory& place, const std::string& name, std::string_view text) {
    place.remove(name);
    place.write_new(name, text, fs::perms::owner_read | fs::perms::owner_write);
  };
  put(directory, "capture-mode", record::name(stored_capture_mode(invocation_.config.data_dir)));
  // Under the name that a file has: "auth-tokens/work".
  const auto put_key = [&](const fs::path& file, std::string_view key) {
    const fs::path folder = file.parent_path();
    directory.create_directory(folder);
    if (const auto keys = directory.open(folder); keys && !key.empty()) put(*keys, file.filename(), key);
  };
  put_key(key_path("", inmate_.server.url()), key_);
  // Starts from an empty document, so the agent learns of the chosen server at most and of no
  // other profile. It is written even when empty, to replace what an earlier run put there.
  toml::Document servers("");
  if (chosen_server_) {
    const auto& [name, url, token] = *chosen_server_;
    servers.set({"servers", name}, json::Object{{"url", url}});
    const ServerTarget target = build_server_target(url, token, true);
    // The same address reuses key_, which saves a second probe. Another address needs a key of its
    // own, and key_for() may throw for it.
    put_key(server_token_path("", name), target.url() == inmate_.server.url() ? key_ : key_for(target));
  }
  put(directory, server_profiles_path("").string(), servers.text());
  put(directory, surroundings_file, json::write(surroundings_of(inmate_.directory, invocation_.env)));
}

// Gives NAME=value pairs for the environment of boxkeep. The address is left out if the server has
// something in `unserved`, and an empty key or next run adds no variable.
Words Jail::variables(const std::string& next_run) const {
  Words variables = {fmt::format("{}={}", sandbox_mark, inmate_.launcher)};
  if (inmate_.server.unserved.empty()) variables.push_back("ORVANE_SERVER_URL=" + inmate_.server.url());
  if (!key_.empty()) variables.push_back("ORVANE_AUTH_TOKEN=" + key_);
  if (!next_run.empty()) variables.push_back(fmt::format("{}={}", next_run_variable, next_run));
  return variables;
}

// Lists names without values, since boxkeep gets them as --env options while the values travel in
// its environment; keys thus stay out of those options. Our own variables and the agent's keys are
// named only if they are set; the names from `variables` and the inmate are added regardless. A
// name found twice is passed once.
Words Jail::names_to_pass(const Words& variables) const {
  Words names;
  const auto add = [&](std::string_view name) {
    if (std::ranges::count(names, name) == 0) names.emplace_back(name);
  };
  for (const std::string& list : {std::string(own_variables), keys_of(inmate_.agent)})
    for (const std::string_view name : text::split(list, ' '))
      if (!name.empty() && invocation_.env.var(name)) add(name);
  // Cuts at the first equals sign: "ORVANE_DATA_DIR=/a/b" gives "ORVANE_DATA_DIR".
  for (const std::string& variable : variables) add(std::string_view(variable).substr(0, variable.find('=')));
  for (const std::string& name : inmate_.variables) add(name);
  return names;
}

// Runs inside the sandbox and does nothing elsewhere. It restores the surroundings first, then
// links the files of the mounted data directory into the usual one, for programs that look there.
void settle_in(const ProcessEnv& env) {
  const auto ours = env.path("ORVANE_DATA_DIR");
  if (!is_in_sandbox(env) || !ours) return;
  restore_surroundings(json::parse_or_null(files::read_if_exists(*ours / surroundings_file).value_or("")));
  // Two levels up: /d/x/y leads to /d. If a database or a configuration is already there, it is a
  // data directory in use and gets no links.
  const fs::path usual = ours->parent_path().parent_path();
  std::error_code impossible;
  if (fs::exists(usual / "db", impossible) || fs::exists(usual / "config.toml", impossible)) return;
  // Failures are ignored one by one, so a name that exists already stays as it is and the others
  // are still linked.
  for (const char* name : {"capture-mode", "servers.toml", "server-keys", "auth-tokens"})
    fs::create_symlink(*ours / name, usual / name, impossible);
}

// --- Texts ---------------------------------------------------------------------------------------

std::string Jail::next_run(std::span<const Choice> choices, std::span<const ExtraFolder> folders) const {
  // Rebuilds the command that repeats this run without questions: our options, the toggles, the
  // folders, then the agent's own words. Without choices it says plain --jail, as there is no list
  // to give.
  Words words = {"orvane", "run"};
  append(words, inmate_.options);
  words.push_back(choices.empty() ? "--jail" : "--jail=" + list_of(choices));
  for (const ExtraFolder& folder : folders)
    append(words, {folder.is_writable ? "--jail-rw-map" : "--jail-map", folder.path});
  append(words, inmate_.agent_words);
  // Each word is quoted by itself before joining, so a path with spaces stays one argument. The
  // reminder is added after that, unquoted, so that a shell reads it as a comment.
  for (std::string& word : words) word = text::shell_quoted(word);
  std::string command = fmt::format("{}", fmt::join(words, " "));
  if (inmate_.has_secret_options) command += "   # " + invocation_.localizer.text("cli-jail-add-env");
  return command;
}

std::string Jail::summary(std::span<const Choice> choices, std::span<const ExtraFolder> folders) const {
  const Localizer& localizer = invocation_.localizer;
  Words parts, credentials, capabilities, forced_off;
  bool are_others_off = false;
  // Sorts each choice into one of four groups. What is on goes under credentials or capabilities;
  // what was turned off explicitly is listed as "--no-ssh" would be; what is off merely by
  // implication shares a single phrase.
  for (const Choice& choice : choices) {
    const std::string name(choice.toggle->name);
    if (choice.is_on) (choice.toggle->is_credential() ? credentials : capabilities).push_back(name);
    else if (choice.is_implied) are_others_off = true;
    else forced_off.push_back("--no-" + name);
  }
  // A group without names adds no part, so with all of them empty the bare text at the end is
  // used.
  const auto add = [&](std::string_view id, const Words& names, std::string_view separator = ", ") {
    if (!names.empty()) parts.push_back(localizer.text(id, {{"names", fmt::format("{}", fmt::join(names, separator))}}));
  };
  add("cli-jail-credentials", credentials);
  add("cli-jail-capabilities", capabilities);
  add("cli-jail-forced-off", forced_off, " ");
  if (are_others_off) parts.push_back(localizer.text("cli-jail-others-off"));
  Words names;
  for (const ExtraFolder& folder : folders) names.push_back(folder.text());
  add("cli-jail-folders", names);
  if (boxkeep_.profile().empty() && has_settings(inmate_.directory))
    parts.push_back(localizer.text("cli-jail-project-file"));
  return parts.empty() ? localizer.text("cli-jail-enters-bare")
                       : localizer.text("cli-jail-enters", {{"access", fmt::format("{}", fmt::join(parts, "; "))}});
}

void tell_next_run(const Invocation& invocation) {
  const auto command = invocation.env.text(next_run_variable);
  // Needs a terminal, so the hint does not end up in redirected output. The command comes from the
  // environment, and is made fit for a terminal before it is printed.
  if (!command || !is_in_sandbox(invocation.env) || !is_terminal(stderr)) return;
  const Paint painted(use_colour(true, invocation.env));
  std::fputs(fmt::format("\n{}\n  {}\n", painted(Paint::quiet, invocation.localizer.text("cli-jail-next-time")),
                         painted(Paint::bold, terminal_safe_line(*command)))
                 .c_str(),
             stderr);
}

// --- Going in ------------------------------------------------------------------------------------

int Jail::run(std::string_view toggles) {
  // Takes one of two ways. With a boxkeep profile and no list, the choices stay empty and boxkeep
  // asks; otherwise the list is read against the offers, after check_settings() if the list is
  // blank and the checkout has settings. No next run is passed to enter(), so no hint appears
  // later.
  const auto offers = offered_toggles(boxkeep_, inmate_.directory, origin_, invocation_.env);
  if (text::is_blank(toggles) && std::ranges::count(offers, origin_has_changed, &Offer::reason) > 0)
    invocation_.note("cli-jail-no-ssh");
  // Without a list boxkeep asks for all of it itself, where it knows the agent.
  const bool asks_itself = !boxkeep_.profile().empty() && text::is_blank(toggles);
  if (!asks_itself && text::is_blank(toggles) && has_settings(inmate_.directory)) check_settings();
  const auto choices =
      asks_itself ? std::vector<Choice>() : read_toggles(toggles, offers, boxkeep_, invocation_.localizer);
  return enter(choices, folders_, "");
}

// They decide what the agent reaches, and may be a stranger's wish, or that of an agent who was in there before.
void Jail::check_settings() const {
  constexpr std::size_t longest = 64 * 1024;
  const fs::path file = inmate_.directory / ".boxkeep";
  // The note lies in our data directory under a name derived from the path of the settings file,
  // so each checkout is remembered separately.
  const fs::path note = cursor_path(invocation_.config.data_dir / "jail-origins", files::absolutize(file).native());
  const json::Value present(digest::sha256_hex(files::read_strangers_text(file, longest).value_or("")));
  if (read_cursor_file(note) == present) return;
  // Noted before the exception: the first run with new settings stops and shows the file, and the
  // same command run again goes through. Any change to the text alters the digest and stops it
  // once more.
  write_cursor_file(note, present);
  throw std::runtime_error(invocation_.localizer.text("cli-jail-new-settings", {{"file", display_path(file)}}));
}

// Asks about toggles and folders in one checklist, remembers the answers for the checkout and
// enters with them. The suggested next run is built from the same answers.
int Jail::ask_and_run() {
  const bool asks_itself = !boxkeep_.profile().empty();
  // What its user says of all checkouts holds. What a checkout says of itself may be a stranger's wish, or an agent's.
  const auto home = invocation_.env.home();
  const bool has_own_settings = home && has_settings(*home);
  std::vector<Offer> offers;
  // The offers stay empty if boxkeep asks for itself or the home has settings. The checklist is
  // then skipped, unless there is a profile and folders can be mounted, when it asks about folders
  // alone.
  if (!asks_itself && !has_own_settings)
    offers = offered_toggles(boxkeep_, inmate_.directory, origin_, invocation_.env);
  if (offers.empty() && !(asks_itself && boxkeep_.can_mount_folders())) return enter({}, folders_, "");

  const fs::path& data_dir = invocation_.config.data_dir;
  const auto last = load_choices(data_dir, inmate_.checkout);
  Checklist checklist(offers, last, folders_, boxkeep_.can_mount_folders(), rules_);
  checklist.ask(inmate_.directory, invocation_);

  const std::vector<Choice> choices = checklist.choices();
  SavedChoices saved = last.value_or(SavedChoices());
  // The toggles are replaced only if they were asked for. When boxkeep asks itself, `choices` says
  // nothing about them, and the saved ones are kept for a run that needs them.
  if (!asks_itself) saved.enabled.clear(), saved.disabled.clear();
  for (const Choice& choice : choices) (choice.is_on ? saved.enabled : saved.disabled).emplace_back(choice.toggle->name);
  saved.folders = checklist.folders();
  // Failing to remember the answers costs a note, not the run.
  try {
    save_choices(data_dir, inmate_.checkout, std::move(saved));
  } catch (const std::exception& error) {
    invocation_.note("cli-jail-not-remembered", {{"error", describe(error)}});
  }
  return enter(choices, checklist.folders(), next_run(choices, checklist.folders()));
}

// Moves events from the inmate's data directory to our own and starts a drain only if at least one
// was moved.
void Jail::take_over_events() const {
  const fs::path& data_dir = invocation_.config.data_dir;
  const std::string profile = chosen_server_ ? chosen_server_->name : "";
  try {
    if (spool::take_over(data_directory(), inmate_.server.url(), key_, profile, data_dir) > 0)
      start_drain(data_dir);
  } catch (const std::exception&) {  // they stay where the next agent in there sends them
  }
}

// Asks boxkeep beforehand what would stop this very command. Only the codes named here end the
// run, with advice of our own; other blockers are passed over. The messages come from another
// program, so they are cleaned for the terminal.
void Jail::refuse_blocked(const Words& options, const Words& command, const Words& variables) const {
  for (const Boxkeep::Blocker& blocker : boxkeep_.blockers(options, command, variables)) {
    const std::string reason = terminal_safe_line(blocker.message);
    if (blocker.code == "backend_unavailable")
      throw std::runtime_error(invocation_.localizer.text("cli-jail-no-backend", {{"reason", reason}}));
    if (blocker.code == "missing_approved_env" || blocker.code == "directory_drift" || blocker.code == "changed_ssh_key")
      throw std::runtime_error(invocation_.localizer.text(
          "cli-jail-drift", {{"reason", reason},
                             {"command", fmt::format("{} configure {}", text::shell_quoted(boxkeep_.program().string()),
                                                     boxkeep_.profile())}}));
  }
}

// Both ways in end here. The order matters: all variables must be gathered before their names
// become --env options, and the data directory must be filled before it is mounted.
int Jail::enter(std::span<const Choice> choices, std::span<const ExtraFolder> folders, const std::string& next_run) const {
  const std::string& profile = boxkeep_.profile();
  // Only a run with a profile can narrow the network to one forwarded port, and only if the
  // server's address has a local one. In all other cases the agent gets the full network.
  const std::string port = profile.empty() ? "" : local_port(inmate_.server.url());
  const bool has_ssh = std::ranges::any_of(choices, [](const Choice& each) { return each.is_on && each.toggle->kind == Toggle::Kind::ssh; });
  // An origin that has turned to ssh is remembered only once ssh is switched on; until then the
  // earlier record stays, so the change is not accepted by merely running.
  if (has_ssh || !origin_.has_turned_to_ssh()) origin_.remember();
  Words variables = this->variables(next_run);
  Words options;
  if (!profile.empty()) append(options, {"--harness", profile});
  append(options, port.empty() ? Words{"--network"} : Words{"--forward-port", port});
  options.emplace_back("--agent-state");
  if (!profile.empty() || boxkeep_.knows("no-save-config")) options.emplace_back("--no-save-config");
  Words mounts = mounts_of(folders);
  if (boxkeep_.can_mount_folders()) {
    prepare_data_directory();
    // Added before names_to_pass() runs, or the variable would be set for boxkeep but not let
    // through to the agent.
    variables.push_back("ORVANE_DATA_DIR=" + data_directory().string());
    append(mounts, {"--rw-map", data_directory()});
  }
  for (const std::string& name : names_to_pass(variables)) append(options, {"--env", name});
  for (const Choice& choice : choices) options.push_back(fmt::format("--{}{}", choice.is_on ? "" : "no-", choice.toggle->name));
  append(options, mounts);

  // What runs inside is this program again, with the inmate's words as its arguments.
  Words command = {program_path()};
  append(command, inmate_.words);
  // Comes before the summary, so a run that cannot start does not first announce what the agent
  // may reach.
  if (!profile.empty()) refuse_blocked(options, command, variables);
  std::fputs((terminal_safe_line(summary(choices, folders)) + "\n").c_str(), stderr);
  if (!profile.empty()) {
    const Localizer& localizer = invocation_.localizer;
    const std::string network = port.empty() ? localizer.text("cli-jail-full-network")
                                             : localizer.text("cli-jail-forwarded-port", {{"port", port}});
    invocation_.note("cli-jail-reviews-rest", {{"version", boxkeep_.version()}, {"harness", profile}, {"network", network}});
  }
  Words words = {boxkeep_.program()};
  append(words, options);
  // Ends boxkeep's options, so that those of the command are not taken for its own.
  words.emplace_back("--");
  append(words, command);
  return run_in_foreground(words, variables);
}

}  // namespace orvane::cli::jail
