/*
 * Turns a toggle list, two folder lists and the environment into one command line for the sandbox,
 * then runs this same program again behind it in the foreground. The sandbox's help text is read
 * once, and the set of flags found there decides what may be passed to it at all. The toggles then
 * come from the user's words or, without any, from what the home and the checkout hold. Folders
 * and toggles are checked while the command is put together, so a refusal throws before the
 * agent's command is run.
 */
#include "cli/run/jail.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/child_process.h"
#include "base/files.h"
#include "base/foreground_program.h"
#include "base/text.h"
#include "cli/agents/presence.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr std::string_view sandbox = "boxkeep";
// Named to the sandbox with --env and set to "1" for it, so that the run inside finds it through
// is_jailed.
constexpr std::string_view mark = "ORVANE_JAILED";

// The name doubles as the flag: "ssh" becomes "--ssh" or "--no-ssh".
struct Toggle {
  std::string_view name;
  std::string_view version;      // of the sandbox, from which on it has that
  std::string_view credentials{};  // below the home; given where they are
  bool is_offered = false;         // to "all"
};
// The order here is the order of the flags in the command. A row with neither credentials nor
// true, such as "audio", has to be named by the user; "ssh" and "worktree" have tests of their own
// in is_offered.
constexpr Toggle toggles[] = {
    {"github", "2.5.0", ".config/gh"},
    {"aws", "2.5.0", ".aws"},
    {"kube", "2.5.0", ".kube"},
    {"gcloud", "2.5.0", ".config/gcloud"},
    {"docker-config", "2.5.0", ".docker/config.json"},
    {"ssh", "2.4.1"},
    {"worktree", "2.4.1"},
    {"docker", "2.4.1", "", true},
    {"gpu", "2.4.1", "", true},
    {"display", "2.4.1", "", true},
    {"pictures", "2.4.1", "", true},
    {"tailscale", "2.4.1", "", true},
    {"audio", "2.4.1"},
    {"x11", "2.4.1"},
    {"host-shm", "2.4.1"},
    {"terminal-passthrough", "2.4.1"},
    {"update-check", "2.4.1"},
    {"mise", "2.4.1"},
    {"toolchains", "2.5.0"},
};

// With these the sandbox is set up here.
constexpr std::string_view own_settings =
    "seccomp rlimits network browser lockdown landlock audit-log audit-show inherit-env agent-state save-config"
    " private-home systemd-user audit-verify macos-host-ipc";

// Passed on whichever agent runs, where they are set.
constexpr std::string_view own_variables =
    "ORVANE_SERVER_URL ORVANE_BASE_PATH ORVANE_HOOK_URL ORVANE_DATA_DIR ORVANE_AUTH_TOKEN";
// Of other agents than these, any may be needed.
struct Keys {
  std::string_view harness;
  std::string_view variables;
};
constexpr std::string_view all_keys =
    "ANTHROPIC_API_KEY ANTHROPIC_OAUTH_TOKEN CLAUDE_CODE_OAUTH_TOKEN OPENAI_API_KEY OPENROUTER_API_KEY GEMINI_API_KEY"
    " GOOGLE_API_KEY COPILOT_GITHUB_TOKEN";
// An empty list is not the same as no row: "kimi" gets no key at all, while an agent that is not
// listed gets all_keys.
constexpr Keys keys[] = {
    {"claude", "CLAUDE_CONFIG_DIR ANTHROPIC_API_KEY ANTHROPIC_OAUTH_TOKEN CLAUDE_CODE_OAUTH_TOKEN"},
    {"codex", "OPENAI_API_KEY"},
    {"kimi", ""},
    {"grok", ""},
    {"antigravity", "GEMINI_API_KEY GOOGLE_API_KEY"},
    {"gemini", "GEMINI_API_KEY GOOGLE_API_KEY"},
    {"copilot", "COPILOT_GITHUB_TOKEN"},
};

// Takes what git prints, line end included, as it is trimmed first. With a scheme, the scheme
// alone decides.
bool is_ssh_address(std::string_view address) {
  address = text::trim(address);
  if (const std::size_t scheme = address.find("://"); scheme != address.npos) {
    const std::string name = text::ascii_lower(address.substr(0, scheme));
    return name == "ssh" || name == "git+ssh" || name == "ssh+git";
  }
  // The short form, host before path: in "git@host:team/app" the colon is at 8 with no slash
  // before it, so it counts. "C:/work" has its colon at 1 and "./a:b" has a slash before it, so
  // both are paths.
  const std::size_t colon = address.find(':');
  return colon != address.npos && colon > 1 && address.substr(0, colon).find('/') == address.npos;
}

class Sandbox {
 public:
  // Keeps a reference to the invocation, which has to outlive this object. An unset home becomes
  // an empty path, and exists then finds nothing.
  Sandbox(const fs::path& program, const fs::path& directory, const Invocation& invocation)
      : directory_(directory), invocation_(invocation), home_(invocation.env.home().value_or("")) {
    const Finished help = run_program({program, "--help"}, {.time = 10s});
    // Words are cut at slashes too, so "--ssh/--no-ssh" gives both flags. The text is declared in
    // the loop's head because the views point into it; the set keeps copies.
    for (std::string text = help.output + "\n" + help.errors; const std::string_view line : text::split(text, '\n'))
      for (const std::string_view word : text::split(line, ' '))
        for (const std::string_view flag : text::split(text::trim(word), '/'))
          if (flag.starts_with("--")) flags_.emplace(flag);
  }

  // The flag is given without its dashes, "map" for "--map".
  bool knows(std::string_view flag) const { return flags_.contains("--" + std::string(flag)); }

  // Each that the sandbox offers here, on or off: its own settings would decide about the others.
  Arguments toggles_for(const std::string& list) const {
    // These views point into the list, which the caller keeps until we return. Blank items, as in
    // "ssh,,aws", are passed over.
    std::vector<std::string_view> items;
    for (const std::string_view item : text::split(list, ','))
      if (!text::is_blank(item)) items.push_back(text::trim(item));
    std::set<std::string> on, off;
    if (items.empty()) on = usual();
    // From left to right, and the later word wins: "all,no-gpu" leaves the GPU out, "no-gpu,all"
    // brings it back where it is offered.
    for (const std::string_view item : items) choose(item, on, off);
    Arguments words;
    // With a list, an offered toggle that nobody named is switched off: "ssh" alone also gives
    // "--no-docker" where the sandbox knows docker. With an empty list only the usual ones are
    // passed, and there is no "--no-" word.
    for (const Toggle& toggle : toggles) {
      const std::string name(toggle.name);
      if (on.contains(name)) words.push_back("--" + name);
      else if (off.contains(name) || (!items.empty() && is_offered(toggle))) words.push_back("--no-" + name);
    }
    return words;
  }

 private:
  // What can't be looked at counts as absent, without a throw.
  bool exists(std::string_view path) const {
    std::error_code unknown;
    return !home_.empty() && fs::exists(home_ / path, unknown);
  }
  bool has_keys_for_ssh() const { return exists(".ssh") || invocation_.env.text("SSH_AUTH_SOCK"); }
  // A linked worktree has its git metadata outside its own root, so the root alone would not be
  // enough for git.
  bool is_linked_tree() const {
    const auto repository = find_repository(directory_);
    return repository && !files::is_within(repository->metadata, repository->root);
  }
  // Whether the sandbox knows the flag comes first, so that an older one is not handed a word that
  // it would not understand. After that, credentials count only where they lie in the home.
  bool is_offered(const Toggle& toggle) const {
    if (!knows(toggle.name)) return false;
    if (toggle.name == "ssh") return has_keys_for_ssh();
    if (toggle.name == "worktree") return is_linked_tree();
    return toggle.credentials.empty() ? toggle.is_offered : exists(toggle.credentials);
  }

  // Nothing where the project has settings of its own.
  std::set<std::string> usual() const {
    std::set<std::string> on;
    std::error_code unknown;
    if (fs::is_regular_file(directory_ / ".boxkeep", unknown)) return on;
    // Takes those that were found here, such as ".aws" in the home. Those which are offered
    // everywhere, such as "docker", are left for the user to name. For "ssh" keys are not enough:
    // the checkout's origin must be reached that way.
    for (const Toggle& toggle : toggles)
      if (is_offered(toggle) && !toggle.is_offered && (toggle.name != "ssh" || has_ssh_origin())) on.emplace(toggle.name);
    return on;
  }
  // No git, no origin or no answer within three seconds all mean no.
  bool has_ssh_origin() const {
    try {
      const Finished git = run_program({"git", "remote", "get-url", "origin"},
                                       {.directory = directory_, .drops_errors = true, .time = 3s});
      return git.status == 0 && is_ssh_address(git.output);
    } catch (const std::exception&) {
      return false;
    }
  }

  // Keeps the two sets apart: a name that goes into one leaves the other.
  void choose(std::string_view item, std::set<std::string>& on, std::set<std::string>& off) const {
    const std::string word = text::ascii_lower(item);
    // Forgets the words before it, too. As the list itself isn't empty, toggles_for then switches
    // each offered toggle off.
    if (word == "none") return on.clear(), off.clear();
    if (word == "all") {
      // Skips quietly what isn't offered, where a toggle asked for by name would be refused if the
      // sandbox is too old.
      for (const Toggle& toggle : toggles)
        if (is_offered(toggle)) on.emplace(toggle.name), off.erase(std::string(toggle.name));
      return;
    }
    const bool is_off = word.starts_with("no-");
    const std::string name = is_off ? word.substr(3) : word;
    const auto refuse = [&](std::string_view id, const fluent::Arguments& arguments) {
      throw std::runtime_error(invocation_.localizer.text(id, arguments));
    };
    const std::string typed(item);
    // Looked up before the toggles, so that "network" or "no-network" is told apart from a
    // misspelt word.
    const auto settings = text::split(own_settings, ' ');
    if (std::ranges::count(settings, name) > 0) refuse("cli-jail-own-setting", {{"item", typed}});
    const auto toggle = std::ranges::find(toggles, name, &Toggle::name);
    if (toggle == std::end(toggles)) {
      std::string names;
      for (const Toggle& each : toggles) names.append(names.empty() ? "" : ", ").append(each.name);
      refuse("cli-jail-unknown-toggle", {{"item", typed}, {"names", names}});
    }
    // A named toggle needs only a sandbox that knows it: "aws" is accepted even where the home has
    // no ".aws".
    if (!knows(name)) refuse("cli-jail-old", {{"name", name}, {"version", std::string(toggle->version)}});
    (is_off ? off : on).insert(name);
    (is_off ? on : off).erase(name);
  }

  const fs::path directory_;
  const Invocation& invocation_;
  const fs::path home_;
  std::set<std::string> flags_;
};

// Else the sandbox would hold nothing back: the home, what holds it, what people hide there, and the memory itself.
fs::path checked_folder(const fs::path& folder, const Invocation& invocation) {
  // Made absolute first, as the comparisons below are between whole paths.
  const fs::path path = files::absolutize(folder);
  const fs::path home = files::absolutize(invocation.env.home().value_or("/"));
  std::vector<fs::path> closed = {home, files::absolutize(invocation.config.data_dir)};
  for (const std::string_view hidden : {".ssh", ".gnupg", ".aws", ".kube", ".docker", ".config", ".local", ".netrc"})
    closed.push_back(home / hidden);
  std::error_code unknown;
  const bool is_folder = fs::is_directory(path, unknown);
  // Looks both ways. With the home at /home/u, "/home" is refused because the home lies in it, and
  // "/home/u/.ssh/keys" because it lies in a hidden folder. "/home/u/notes" passes, since being
  // inside the home alone doesn't count.
  const bool is_closed = std::ranges::any_of(closed, [&](const fs::path& each) {
    return files::is_within(each, path) || (each != home && files::is_within(path, each));
  });
  if (!is_folder || is_closed)
    throw std::runtime_error(invocation.localizer.text(is_folder ? "cli-jail-closed-folder" : "cli-jail-no-folder",
                                                       {{"folder", display_path(folder)}}));
  return path;
}

// Passes names only; the values stay out of the command line. Variables that aren't set are left
// out.
Arguments variables_for(const Harness* harness, const ProcessEnv& env) {
  // Without a harness this looks for an empty name, which no row has, so all_keys applies.
  const auto row = std::ranges::find(keys, harness ? harness->name : "", &Keys::harness);
  Arguments words;
  for (const std::string_view list : {own_variables, row == std::end(keys) ? all_keys : row->variables})
    for (const std::string_view name : text::split(list, ' '))
      if (!name.empty() && env.var(name)) words.insert(words.end(), {"--env", std::string(name)});
  return words;
}

}  // namespace

bool is_jailed(const ProcessEnv& env) { return env.flag(mark); }
bool has_jail(const ProcessEnv& env) { return agents::find_program(sandbox, env).has_value(); }

// The command grows in order: the sandbox's own settings, variables, toggles, folders, and after
// "--" the program to run.
int run_in_jail(const Jail& jail, const Harness* harness, const fs::path& directory, const Invocation& invocation) {
  const auto program = agents::find_program(sandbox, invocation.env);
  if (!program) throw std::runtime_error(invocation.localizer.text("cli-jail-missing"));
  const Sandbox box(*program, directory, invocation);
  Arguments command = {*program, "--network", "--agent-state"};
  const auto add = [&](const Arguments& words) { command.insert(command.end(), words.begin(), words.end()); };
  // Passed only where the help text names it, as are the toggles.
  if (box.knows("no-save-config")) add({"--no-save-config"});
  add(variables_for(harness, invocation.env));
  add({"--env", std::string(mark)});
  add(box.toggles_for(jail.toggles));
  // Both flags are needed even for one kind of folder. Without them the run is refused, rather
  // than started with folders missing.
  if (!(jail.folders.empty() && jail.writable_folders.empty()) && !(box.knows("map") && box.knows("rw-map")))
    throw std::runtime_error(invocation.localizer.text("cli-jail-no-folders"));
  for (const fs::path& folder : jail.folders) add({"--map", checked_folder(folder, invocation)});
  for (const fs::path& folder : jail.writable_folders) add({"--rw-map", checked_folder(folder, invocation)});
  // What follows "--" is ours, not the sandbox's. The words still hold the options for the jail,
  // and the mark tells the inner run to pass over them.
  add({"--", program_path()});
  add(program_words());
  return run_in_foreground(command, {std::string(mark) + "=1"});
}

}  // namespace orvane::cli
