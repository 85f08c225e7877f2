#include "cli/jail/toggles.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <stdexcept>

#include "base/files.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli::jail {
namespace {

namespace fs = std::filesystem;
using Kind = Toggle::Kind;

constexpr Toggle toggles[] = {
    {Kind::credentials, "github", "2.5.0", ".config/gh"},
    {Kind::credentials, "aws", "2.5.0", ".aws"},
    {Kind::credentials, "kube", "2.5.0", ".kube"},
    {Kind::credentials, "gcloud", "2.5.0", ".config/gcloud"},
    {Kind::credentials, "docker-config", "2.5.0", ".docker/config.json"},
    {Kind::ssh, "ssh", "2.4.1"},
    {Kind::worktree, "worktree", "2.4.1"},
    {Kind::resource, "docker", "2.4.1"},
    {Kind::resource, "gpu", "2.4.1"},
    {Kind::resource, "display", "2.4.1"},
    {Kind::resource, "pictures", "2.4.1"},
    {Kind::resource, "tailscale", "2.4.1"},
    {Kind::only_named, "audio", "2.4.1"},
    {Kind::only_named, "x11", "2.4.1"},
    {Kind::only_named, "host-shm", "2.4.1"},
    {Kind::only_named, "terminal-passthrough", "2.4.1"},
    {Kind::only_named, "update-check", "2.4.1"},
    {Kind::only_named, "mise", "2.4.1"},
    {Kind::only_named, "toolchains", "2.5.0"},
};

// With these the sandbox is set up by us.
constexpr std::string_view own_settings =
    "seccomp rlimits network browser lockdown landlock audit-log audit-show inherit-env agent-state save-config"
    " private-home systemd-user audit-verify macos-host-ipc";

bool is_linked_tree(const fs::path& directory) {
  const auto repository = find_repository(directory);
  return repository && !files::is_within(repository->metadata, repository->root);
}

void put(std::vector<Choice>& choices, const Toggle* toggle, bool is_on) {
  std::erase_if(choices, [&](const Choice& each) { return each.toggle == toggle; });
  choices.push_back({toggle, is_on});
}

const Toggle& find_toggle(std::string_view name, const std::string& typed, const Boxkeep& boxkeep,
                          const Localizer& localizer) {
  const auto refuse = [&](std::string_view id, const fluent::Arguments& arguments) {
    throw std::runtime_error(localizer.text(id, arguments));
  };
  if (std::ranges::count(text::split(own_settings, ' '), name) > 0) refuse("cli-jail-own-setting", {{"item", typed}});
  const auto toggle = std::ranges::find(toggles, name, &Toggle::name);
  if (toggle == std::end(toggles)) {
    std::vector<std::string_view> names;
    for (const Toggle& each : toggles) names.push_back(each.name);
    refuse("cli-jail-unknown-toggle", {{"item", typed}, {"names", fmt::format("{}", fmt::join(names, ", "))}});
  }
  if (!boxkeep.knows(name))
    refuse("cli-jail-old", {{"name", std::string(name)}, {"version", std::string(toggle->version)}});
  return *toggle;
}

}  // namespace

std::string Toggle::label(const Localizer& localizer) const { return localizer.text(fmt::format("cli-jail-{}", name)); }
std::string Toggle::note(const Localizer& localizer) const {
  return localizer.text(fmt::format("cli-jail-{}-note", name));
}

bool has_settings(const fs::path& directory) {
  std::error_code unknown;
  return fs::is_regular_file(directory / ".boxkeep", unknown);
}

std::vector<Offer> offered_toggles(const Boxkeep& boxkeep, const fs::path& directory, const KnownOrigin& origin,
                                   const ProcessEnv& env) {
  const auto home = env.home();
  const auto exists = [&](std::string_view path) {
    std::error_code unknown;
    return home && fs::exists(*home / path, unknown);
  };
  const bool is_configured = has_settings(directory);
  std::vector<Offer> offers;
  for (const Toggle& toggle : toggles) {
    if (!boxkeep.knows(toggle.name)) continue;
    if (toggle.kind == Kind::credentials && exists(toggle.path)) {
      offers.push_back({&toggle, !is_configured, "cli-jail-found"});
    } else if (toggle.kind == Kind::ssh && (exists(".ssh") || env.text("SSH_AUTH_SOCK"))) {
      const bool is_new = origin.has_turned_to_ssh();
      offers.push_back({&toggle, origin.is_ssh() && !is_new && !is_configured,
                        is_new            ? origin_has_changed
                        : origin.is_ssh() ? "cli-jail-pushes-over-ssh"
                                          : ""});
    } else if (toggle.kind == Kind::worktree && is_linked_tree(directory)) {
      offers.push_back({&toggle, !is_configured, "cli-jail-needed-to-commit"});
    } else if (toggle.kind == Kind::resource) {
      offers.push_back({&toggle, false, ""});
    }
  }
  return offers;
}

std::vector<Choice> read_toggles(std::string_view list, std::span<const Offer> offers, const Boxkeep& boxkeep,
                                 const Localizer& localizer) {
  std::vector<Choice> choices;
  bool is_empty = true;
  for (std::string_view item : text::split(list, ',')) {
    item = text::trim(item);
    if (item.empty()) continue;
    is_empty = false;
    const std::string word = text::ascii_lower(item);
    if (word == "none") {
      choices.clear();
    } else if (word == "all") {
      for (const Offer& offer : offers) put(choices, offer.toggle, true);
    } else {
      const bool is_on = !word.starts_with("no-");
      const std::string_view name = std::string_view(word).substr(is_on ? 0 : 3);
      put(choices, &find_toggle(name, std::string(item), boxkeep, localizer), is_on);
    }
  }
  for (const Offer& offer : offers) {
    if (is_empty && offer.is_usual) choices.push_back({offer.toggle, true});
    if (!is_empty && !std::ranges::count(choices, offer.toggle, &Choice::toggle))
      choices.push_back({offer.toggle, false, true});
  }
  return choices;
}

std::string list_of(std::span<const Choice> choices) {
  std::string list;
  for (const Choice& choice : choices)
    if (choice.is_on) list.append(list.empty() ? "" : ",").append(choice.toggle->name);
  return list.empty() ? "none" : list;
}

}  // namespace orvane::cli::jail
