#include "cli/agents/hook_document.h"

#include <algorithm>
#include <utility>

#include "base/jsonc.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/toml_document.h"
#include "cli/agents/agent_settings.h"
#include "cli/agents/own_entry.h"
#include "cli/settings/config.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;
using Path = std::vector<std::string>;  // the same for both kinds of documents

Path operator/(Path path, std::string_view name) {
  path.emplace_back(name);
  return path;
}

Path path_of(std::string_view names) {
  Path path;
  if (!names.empty())
    for (const std::string_view name : text::split(names, '.')) path.emplace_back(name);
  return path;
}

// --- Our entries ---------------------------------------------------------------------------------

json::Value handler_of(const Agent& agent, std::string_view event, const HookWiring& wiring,
                       const ProcessEnv& env) {
  const HookEvent kind = record::find<HookEvent>(event).value_or(HookEvent::other);
  const std::string command = hook_command(agent, event, wiring, env);
  const auto fill = [&](const auto& self, const json::Value& form) -> json::Value {
    if (const json::Array* items = form.if_array()) {
      json::Array filled;
      for (const json::Value& item : *items) filled.push_back(self(self, item));
      return filled;
    }
    if (const json::Object* members = form.if_object()) {
      json::Object filled;
      for (const auto& member : *members)
        if (json::Value value = self(self, member.value()); !value.is_null())
          filled[member.key()] = std::move(value);
      return filled;
    }
    if (!form.is_string()) return form;
    const std::string text(form.get_string());
    if (text == "{command}") return json::Value(command);
    if (text == "{timeout}")
      return agent.hooks->timeout ? json::Value(agent.hooks->timeout(kind)) : nullptr;
    if (text == "{context_size}")
      return kind == HookEvent::session_start ? json::Value(65'536) : nullptr;
    return json::Value(
        text::replace_all(text::replace_all(text, "{event}", event), "{word}", event_word(event)));
  };
  return fill(fill, json::parse(agent.hooks->handler));
}

json::Value entry_of(const Agent& agent, std::string_view event, json::Value handler) {
  HookForm form = agent.hooks->form;
  if (form == HookForm::tool_groups) {
    const auto kind = record::find<HookEvent>(event);
    form = kind == HookEvent::pre_tool_use || kind == HookEvent::post_tool_use
               ? HookForm::matcher_groups
               : HookForm::handlers;
  }
  switch (form) {
    case HookForm::matcher_groups:
      return {{"matcher", ""}, {"hooks", json::Array{std::move(handler)}}};
    case HookForm::groups:
      return {{"hooks", json::Array{std::move(handler)}}};
    case HookForm::matched_handlers:
      handler.get_object()["matcher"] = "";
      return handler;
    default:
      return handler;
  }
}

// --- Theirs --------------------------------------------------------------------------------------

// Without our handlers. Null when there was nothing else in it.
json::Value without_own(const json::Value& entry) {
  if (is_own_hook(entry)) return nullptr;
  const json::Value* handlers = json::find(entry, "hooks");
  if (!handlers || !handlers->is_array()) return entry;
  json::Array others;
  for (const json::Value& handler : handlers->get_array())
    if (!is_own_hook(handler)) others.push_back(handler);
  if (others.size() == handlers->get_array().size()) return entry;
  if (others.empty()) return nullptr;
  json::Value rest = entry;
  rest.get_object()["hooks"] = std::move(others);
  return rest;
}

struct Parted {
  json::Array others;     // the user's entries
  json::Array own;
  std::size_t place = 0;  // among the others, of the first of ours
};
Parted parted(const json::Value& entries) {
  Parted parts;
  if (!entries.is_array()) return parts;
  for (const json::Value& entry : entries.get_array()) {
    json::Value rest = without_own(entry);
    const bool has_ours = rest != entry;
    if (!rest.is_null()) parts.others.push_back(std::move(rest));
    if (parts.own.empty()) parts.place = parts.others.size();
    if (has_ours) parts.own.push_back(entry);
  }
  return parts;
}

// --- Documents -----------------------------------------------------------------------------------

Path path_to_events(const Agent& agent, const fs::path& file) {
  // Devin reads an older file too, which holds nothing but hooks.
  if (file.filename() == "hooks.v1.json") return {};
  Path path = path_of(agent.hooks->at);
  if (agent.hooks->form == HookForm::list) path.pop_back();  // that is the list's own name
  return path;
}

const json::Object* root_of(const jsonc::Document& document) {
  return document.value().if_object();
}
const json::Object* root_of(const toml::Document& document) {
  return &document.values();
}

template <class Document>
json::Object members_at(const Document& document, const Path& path) {
  const json::Value* value = path.empty() ? nullptr : document.find(path);
  const json::Object* members = path.empty() ? root_of(document)
                                : value      ? value->if_object()
                                             : nullptr;
  return members ? *members : json::Object();
}

template <class Document>
void add_missing(Document& document, const Path& path, const json::Object& members,
                 const fs::path& file) {
  for (const auto& member : members) {
    const Path place = path / member.key();
    const json::Value* present = document.find(place);
    if (const json::Object* inner = member.value().if_object()) {
      add_missing(document, place, *inner, file);
    } else if (!present) {
      document.set(place, member.value());
    } else if (member.value().is_string() && *present != member.value()) {
      throw ConfigError("unsupported hook schema {} {} in {}; expected {}",
                        std::string_view(member.key()), json::write(*present), display_path(file),
                        json::write(member.value()));
    }
  }
}

// People may call their own hooks what they like, but two of one name are one to the agent.
void refuse_same_names(const json::Array& others, const json::Array& ours, const fs::path& file) {
  for (const json::Value& other : others) {
    const std::string_view name = json::text_of(other, "name");
    if (name.empty() || std::ranges::none_of(ours, [&](const json::Value& entry) {
          return json::text_of(entry, "name") == name;
        }))
      continue;
    throw ConfigError(
        "hook `{}` in {} uses orvane's reserved name but is not an orvane hook; rename it before "
        "installing",
        name, display_path(file));
  }
}

// Takes ours out of all events but the `others`. Returns where there were some.
template <class Document>
std::vector<std::string> remove_own(Document& document, const Path& events,
                                    const json::Object& others = {}) {
  std::vector<std::string> changed;
  const json::Object before = members_at(document, events);
  for (const auto& [event, entries] : before) {
    const Parted parts = parted(entries);
    if (parts.own.empty() || others.contains(event)) continue;
    changed.emplace_back(event);
    if (parts.others.empty())
      document.remove(events / event);
    else
      document.set(events / event, parts.others);
  }
  return changed;
}

template <class Document>
std::string with_hooks_in(const std::string& settings, const Agent& agent, const fs::path& file,
                          const json::Object& entries) {
  Document document(settings);
  if (!agent.hooks->beside.empty())
    add_missing(document, {}, json::parse(agent.hooks->beside).as_object(), file);
  const Path events = path_to_events(agent, file);
  for (const auto& [event, ours] : entries) {
    const json::Value* present = document.find(events / event);
    if (agent.hooks->form == HookForm::list && present && !present->is_array())
      throw ConfigError("`{}` is present in {} but not an array", std::string_view(event),
                        display_path(file));
    auto [list, old, place] = parted(present ? *present : json::Value());
    refuse_same_names(list, ours.get_array(), file);
    if (present && old == ours.get_array()) continue;  // wherever they stand among the user's
    // Codex knows by its place which hook its user trusts: those behind ours stay where they are.
    list.insert(list.begin() + std::ptrdiff_t(place), ours.get_array().begin(),
                ours.get_array().end());
    if (list.empty())
      document.remove(events / event);
    else
      document.set(events / event, list);
  }
  if (agent.hooks->refuses_unknown_events) remove_own(document, events, entries);
  return document.text();
}

template <class Document>
WithoutEntries without_hooks_in(const std::string& settings, const Agent& agent,
                                const fs::path& file) {
  Document document(settings);
  const Path events = path_to_events(agent, file);
  WithoutEntries result{.text = settings, .removed = remove_own(document, events)};
  if (result.removed.empty()) return result;
  remove_empty(document, events);
  result.text = document.text();
  return result;
}

bool is_toml(const Agent& agent) {
  return agent.hooks->file.file.ends_with(".toml");
}

// Null where the text is none of these.
json::Value value_of(const Agent& agent, const std::string& settings) {
  try {
    if (is_toml(agent)) return toml::parse(settings);
    return jsonc::Document(settings).value();
  } catch (const std::exception&) {  // whoever writes the file will say what is wrong with it
    return nullptr;
  }
}

// Cursor strips comments from its file before it reads it, and takes the "//" of a URL for one.
std::string with_escaped_slashes(std::string text, const json::Object& entries) {
  for (const auto& [event, list] : entries) {
    for (const json::Value& entry : list.get_array()) {
      const std::string command = json::write(*json::find(entry, "command"));
      text = text::replace_all(std::move(text), command, text::replace_all(command, "/", "\\/"));
    }
  }
  return text;
}

}  // namespace

json::Object hook_entries(const Agent& agent, const HookWiring& wiring, const ProcessEnv& env) {
  const bool is_list = agent.hooks->form == HookForm::list;
  json::Object entries;
  json::Array all;
  for (const std::string_view event : text::split(agent.hooks->events, ' ')) {
    const bool is_wanted = wiring.takes_prompts.value_or(true) ||
                           record::find<HookEvent>(event) != HookEvent::user_prompt;
    json::Array& list = is_list ? all : entries[event].emplace_array();
    if (is_wanted) list.push_back(entry_of(agent, event, handler_of(agent, event, wiring, env)));
  }
  if (is_list) entries[path_of(agent.hooks->at).back()] = std::move(all);
  return entries;
}

std::string with_hooks(const std::string& settings, const Agent& agent, const fs::path& file,
                       const json::Object& entries) {
  settings_of(agent, agent.hooks->file.file, settings);  // refuses what the agent would not read
  if (is_toml(agent)) return with_hooks_in<toml::Document>(settings, agent, file, entries);
  std::string text = with_hooks_in<jsonc::Document>(settings, agent, file, entries);
  return agent.kind == AgentKind::cursor ? with_escaped_slashes(std::move(text), entries) : text;
}

WithoutEntries without_hooks(const std::string& settings, const Agent& agent,
                             const fs::path& file) {
  return is_toml(agent) ? without_hooks_in<toml::Document>(settings, agent, file)
                        : without_hooks_in<jsonc::Document>(settings, agent, file);
}

bool are_hooks_off(const Agent& agent, const std::string& settings) {
  const auto says_no = [](const auto& self, const json::Value& wanted,
                          const json::Value& present) -> bool {
    if (wanted == json::Value(true)) return present == json::Value(false);
    const json::Object* members = wanted.if_object();
    return members && std::ranges::any_of(*members, [&](const auto& member) {
             const json::Value* value = json::find(present, member.key());
             return value && self(self, member.value(), *value);
           });
  };
  return !agent.hooks->beside.empty() && !is_toml(agent) &&
         says_no(says_no, json::parse(agent.hooks->beside), jsonc::Document(settings).value());
}

std::vector<std::string> installed_commands(const Agent& agent, const std::string& settings) {
  return is_own_file(settings) ? std::vector{settings}
                               : own_hook_commands(value_of(agent, settings));
}

std::vector<std::string> doubtful_hooks(const Agent& agent, const std::string& settings) {
  const json::Value all = value_of(agent, settings);
  const json::Value* hooks = &all;
  for (const std::string& name : path_of(agent.hooks->at))
    if (hooks) hooks = json::find(*hooks, name);
  return hooks ? foreign_commands(*hooks) : std::vector<std::string>();
}

std::vector<std::string> risky_events(const Agent& agent, const std::string& settings) {
  std::vector<std::string> events;
  if (!agent.hooks->refuses_unknown_events) return events;
  const std::vector<std::string_view> known = text::split(agent.hooks->events, ' ');
  for (const auto& member : members_at(jsonc::Document(settings), path_of(agent.hooks->at)))
    if (std::ranges::find(known, std::string_view(member.key())) == known.end())
      events.emplace_back(member.key());
  return events;
}

HookWiring chosen_earlier(const Agent& agent, HookWiring wiring, const std::string& settings) {
  const std::vector<std::string> commands = installed_commands(agent, settings);
  const auto any_has = [&](std::string_view words) {
    return std::ranges::any_of(
        commands, [&](const std::string& command) { return command.find(words) != command.npos; });
  };
  if (!wiring.project_strategy &&
      (any_has("--project-strategy repo-root") || any_has("--project-strategy=repo-root") ||
       any_has("const DEFAULT_PROJECT_STRATEGY = \"repo-root\"")))
    wiring.project_strategy = ProjectStrategy::repo_root;
  if (agent.hooks->tells_answers &&
      (any_has("--capture-assistant") || any_has("const CAPTURE_ASSISTANT = true")))
    wiring.keeps_answers = true;
  if (!wiring.takes_prompts && agent.hooks->can_skip_prompts && !commands.empty())
    wiring.takes_prompts = any_has("user-prompt");
  return wiring;
}

}  // namespace orvane::cli::agents
