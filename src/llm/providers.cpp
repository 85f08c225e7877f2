/*
 * Turns the user's settings and the process environment into models. A table gives each provider
 * kind its default model, key variables and constructor; build_models goes through it first for
 * the global provider, then for each task under `llm`. Profiles does the work for both: it fills
 * in a ProviderConfig, adds headers and keys, builds the model and wraps it in a Chain when there
 * are fallbacks. It gathers two things on the way: the route text, to be taken after each workload
 * so that the next starts empty, and the missing key variables, which are told only at the end.
 */
#include "llm/providers.h"

#include <algorithm>
#include <fmt/format.h>
#include <utility>
#include <vector>

#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/given.h"
#include "base/log.h"
#include "base/text.h"
#include "base/url.h"
#include "llm/anthropic.h"
#include "llm/chain.h"
#include "llm/codex.h"
#include "llm/copilot.h"
#include "llm/cursor.h"
#include "llm/gemini.h"
#include "llm/openai_account.h"
#include "llm/openai_compat.h"
#include "llm/opencode.h"
#include "llm/request_headers.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_config{"orvane_cli::config"};

// The format text is checked at compile time and user text comes in only as a value, so braces in
// a setting are printed and not read as placeholders.
template <class... Values>
[[noreturn]] void refuse(fmt::format_string<Values...> text, Values&&... values) {
  throw LlmError(LlmError::Kind::not_configured,
                 fmt::format(text, std::forward<Values>(values)...));
}

// --- The providers -------------------------------------------------------------------------------

struct Provider {
  ProviderKind kind;
  std::string_view default_model;
  // Of a key; the first names it in messages. Empty for those with a sign-in of their own.
  std::vector<std::string_view> key_variables{};
  // build_model calls it without a check, so each row of the table has to set it.
  std::shared_ptr<Model> (*build)(ProviderConfig) = nullptr;
  // LLM_BASE_URL is there for local models. Whoever has set it for them means no maker's own
  // service.
  bool takes_ambient_url = false;
};

// All instances have the same signature and so fit Provider::build. Kinds can share a class:
// Anthropic serves both anthropic and anthropic_oauth, which differ by the `kind` in the config.
template <class M>
std::shared_ptr<Model> make(ProviderConfig config) {
  return std::make_shared<M>(std::move(config));
}

const Provider& provider_of(ProviderKind kind) {
  using enum ProviderKind;
  // Static, so the references handed out stay valid. The order of the key variables counts, as
  // variable() takes the first that has a value. An empty default model makes provider_config
  // insist on one from the user.
  static const std::vector<Provider> all = {
      {anthropic, "claude-haiku-4-5", {"ANTHROPIC_API_KEY"}, make<Anthropic>},
      {anthropic_oauth,
       "claude-sonnet-4-6",
       {"ANTHROPIC_OAUTH_TOKEN", "CLAUDE_CODE_OAUTH_TOKEN"},
       make<Anthropic>},
      {openai, "gpt-5.4-mini", {"OPENAI_API_KEY"}, make<OpenAi>},
      {gemini, "gemini-3.5-flash", {"GEMINI_API_KEY", "GOOGLE_API_KEY"}, make<Gemini>},
      {vertex, "gemini-3.5-flash", {}, make<Gemini>},
      {openai_compat, "", {"LLM_API_KEY"}, make<OpenAiCompat>, true},
      {openai_oauth, "gpt-5.5", {}, make<OpenAiAccount>},
      {codex, "gpt-5.6-luna", {}, make<Codex>},
      {copilot, "gpt-5.5", {}, make<Copilot>},
      {opencode, "mimo-v2.6-flash", {"OPENCODE_API_KEY"}, make<OpenCode>, true},
      {cursor, "cursor-grok-4.6-high", {}, make<Cursor>},
  };
  // The result of the search is used unchecked: a new ProviderKind needs its row before anything
  // asks for it.
  return *std::ranges::find(all, kind, &Provider::kind);
}

// With both GEMINI_API_KEY and GOOGLE_API_KEY set, gemini gets the value of GEMINI_API_KEY.
// Without any of them there is no key, which is no error here.
std::optional<std::string> variable(const ProcessEnv& env,
                                    const std::vector<std::string_view>& names) {
  for (const std::string_view name : names)
    if (auto value = env.text(name)) return value;
  return std::nullopt;
}

// People put the key itself where its variable's name belongs. Messages end in logs.
std::string shown_variable(const std::string& name) {
  // One lower-case letter or hyphen is enough to hide the text: `NONE` is shown, `house-key` is
  // not.
  const bool is_name = std::ranges::all_of(
      name, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_'; });
  return is_name ? name : "(not shown: it wants the name of a variable, not a key)";
}

// The address in its usual form, and the key as it is now.
std::string route_of(const ProviderConfig& config) {
  const auto url = Url::parse(config.base_url.value_or(""));
  const std::string key_file = config.key_file.value_or("").string();
  // A key file goes before a key in the config and is read anew each time, so new contents give
  // another route though no setting has changed.
  const auto key = config.key_file ? files::read_trimmed(*config.key_file) : config.key;
  return digest::sha256_hex_of({record::name(config.kind), config.model, url ? url->text() : "",
                                config.key_variable, key_file, key.value_or("")});
}

// --- Profiles ------------------------------------------------------------------------------------

// A provider with settings of its own: of a task, or a fallback.
class Profiles {
 public:
  Profiles(const Config& config, const ProcessEnv& env) : config_(config), env_(env) {}

  // A task takes neither model nor address from the global provider, only the settings that
  // provider_config gives to all. Its label, such as `llm.lint`, begins the messages about it, and
  // its fallbacks are told as `llm.lint.fallbacks[0]`.
  std::shared_ptr<Model> task(const std::string& name, const TaskLlmSettings& task) {
    const std::string label = "llm." + name;
    const auto kind = record::find<ProviderKind>(text::trim(task.provider));
    if (!kind)
      refuse("{}.provider={} is not a supported provider", label, text::trim(task.provider));
    ProviderConfig config = provider_of_profile(label, *kind, task.model, task.base_url);
    apply(config, label, task.api_key_env, task.headers);
    return chain(build(std::move(config)), label + ".fallbacks", task.fallbacks);
  }

  std::shared_ptr<Model> build(ProviderConfig config) {
    // Comes before the move, which leaves nothing to digest. Digests are appended in the order of
    // building, so a chain has another route when its fallbacks change places.
    route_ += route_of(config);
    return build_model(std::move(config));
  }
  // Of all that was built since the last time.
  digest::Sha256 take_route() { return digest::sha256(std::exchange(route_, {})); }

  std::shared_ptr<Model> chain(std::shared_ptr<Model> first, std::string_view list,
                               const std::vector<FallbackProfile>& fallbacks) {
    // A model without fallbacks stays as it is, with no Chain around it.
    if (fallbacks.empty()) return first;
    std::vector<std::shared_ptr<Model>> models{std::move(first)};
    for (std::size_t i = 0; i < fallbacks.size(); ++i) {
      // Counted from zero, as in `llm_fallbacks[0]`.
      const std::string label = fmt::format("{}[{}]", list, i);
      models.push_back(in_context([&] { return "validating LLM fallback profile " + label; },
                                  [&] { return fallback(label, fallbacks[i]); }));
    }
    return std::make_shared<Chain>(std::move(models),
                                   std::chrono::seconds(config_.llm_quota_cooldown_secs));
  }

  // After everything else was checked: a wrong setting is told before a missing variable.
  void check_variables() const {
    // Tells only the first, in the order of building: the global fallbacks come before the tasks.
    if (!missing_.empty()) refuse("{}", missing_.front());
  }

 private:
  ProviderConfig provider_of_profile(const std::string& label, ProviderKind kind,
                                     const std::optional<std::string>& model,
                                     const std::optional<std::string>& base_url) const {
    // The other kinds can do without an address: for them an empty one is simply passed on.
    if (kind == ProviderKind::openai_compat && !given(base_url))
      refuse("{} needs a base_url of its own: llm_base_url is only for llm_provider", label);
    return provider_config(config_, env_, kind, model, given(base_url));
  }

  // Stricter than a task: the model must be named, and four kinds need an api_key_env even if
  // their usual variable is set. An anthropic fallback without one is refused whatever
  // ANTHROPIC_API_KEY holds.
  std::shared_ptr<Model> fallback(const std::string& label, const FallbackProfile& profile) {
    const std::string_view provider = text::trim(profile.provider);
    if (provider.empty()) refuse("{}.provider must not be empty", label);
    const auto kind = record::find<ProviderKind>(provider);
    if (!kind) refuse("{}.provider={} is not one of {}", label, provider, provider_names);
    if (text::is_blank(profile.model)) refuse("{}.model must not be empty", label);
    const bool needs_key = *kind == ProviderKind::anthropic || *kind == ProviderKind::openai ||
                           *kind == ProviderKind::gemini || *kind == ProviderKind::opencode;
    if (needs_key && !profile.api_key_env)
      refuse("{} provider={} requires api_key_env (no native credential source for this provider)",
             label, provider);
    ProviderConfig config = provider_of_profile(label, *kind, profile.model, profile.base_url);
    // Has to stand before apply(), which puts in the profile's own key; after it, this would wipe
    // that key out.
    if (*kind == ProviderKind::openai_compat) {  // the global key is for the global address
      config.key.reset();
      config.key_file.reset();
    }
    apply(config, label, profile.api_key_env, profile.headers);
    return build(std::move(config));
  }

  void apply(ProviderConfig& config, const std::string& label,
             const std::optional<std::string>& api_key_env,
             const std::vector<std::string>& headers) {
    // These replace headers of the same name from the global list, which provider_config has
    // already put in.
    add_headers(config.headers, label + ".headers", headers);
    if (!api_key_env) return;
    using enum ProviderKind;
    // These four have no key variable in the table. Neither has copilot, but it is let through.
    for (const ProviderKind kind : {openai_oauth, codex, cursor, vertex})
      if (config.kind == kind)
        refuse("{}: api_key_env is not supported by provider {}", label, record::name(kind));
    // The named variable takes the place of every other source, even when it is unset: the key is
    // then empty and does not fall back to the usual variable. The key file goes too, since
    // route_of would read it first. A missing value is only noted, so that building goes on and
    // can still find wrong settings.
    config.key = env_.text(*api_key_env);
    config.key_variable = *api_key_env;
    config.has_own_key = true;
    config.key_file.reset();
    if (!config.key)
      missing_.push_back(
          fmt::format("{}.api_key_env={} is set but the environment variable is missing or empty",
                      label, shown_variable(*api_key_env)));
  }

  // Both are borrowed and must outlive this object, which build_models keeps only for its own run.
  const Config& config_;
  const ProcessEnv& env_;
  // Finished messages, in the order in which the profiles were met.
  std::vector<std::string> missing_;
  std::string route_;
};

}  // namespace

// A setting wins over LLM_BASE_URL, which counts only for the kinds marked in the table. For the
// others it is dropped with a warning, in which the address is redacted.
std::optional<std::string> global_base_url(const Config& config, const ProcessEnv& env,
                                           ProviderKind kind) {
  if (auto chosen = given(config.llm_base_url)) return chosen;
  auto ambient = env.text("LLM_BASE_URL");
  if (!ambient || provider_of(kind).takes_ambient_url) return ambient;
  log_config.warn(
      "ignoring ambient LLM_BASE_URL: this provider talks to a fixed vendor endpoint. Set "
      "llm_base_url (or ORVANE_LLM_BASE_URL) to point it somewhere else on purpose.",
      {{"provider", record::name(kind)}, {"base_url", redact_url(*ambient)}});
  return std::nullopt;
}

ProviderConfig provider_config(const Config& config, const ProcessEnv& env, ProviderKind kind,
                               const std::optional<std::string>& model,
                               const std::optional<std::string>& base_url) {
  const Provider& provider = provider_of(kind);
  ProviderConfig result{
      .kind = kind,
      .model = given(model).value_or(std::string(provider.default_model)),
      .base_url = base_url,
      .key = variable(env, provider.key_variables),
      .timeout = std::chrono::seconds(std::min<std::uint64_t>(config.llm_timeout_secs, 86'400)),
      .reasoning_effort = config.llm_reasoning_effort,
      .request_metadata_headers = config.llm_request_metadata_headers,
      .compat_strict = config.llm_compat_strict,
      .compat_disable_thinking = config.llm_compat_disable_thinking,
      .compat_stream = config.llm_compat_stream,
      .env = env,
      .data_dir = config.data_dir};
  // Happens only for openai_compat, the one row with an empty default.
  if (result.model.empty())
    refuse(
        "ORVANE_LLM_MODEL must be set explicitly for openai-compat (no safe default for "
        "self-hosted / aggregator endpoints)");
  // Set even when no variable had a value, so that messages can name the one to fill.
  if (!provider.key_variables.empty()) result.key_variable = provider.key_variables.front();
  // Only this kind reads its key from a file.
  if (kind == ProviderKind::openai_compat) result.key_file = config.llm_api_key_file;
  // Set before the user's headers, which may replace it: add_headers does not refuse this name.
  result.headers.set("user-agent", "orvane/" ORVANE_VERSION);
  add_headers(result.headers, "ORVANE_LLM_HEADERS", config.llm_headers);
  return result;
}

std::shared_ptr<Model> build_model(ProviderConfig config) {
  return provider_of(config.kind).build(std::move(config));
}

Models build_models(const Config& config, const ProcessEnv& env) {
  // One object for the global provider and all tasks, so that missing variables from anywhere end
  // up in one list.
  Profiles profiles(config, env);
  Models models;
  if (const auto name = given(config.llm_provider)) {
    const auto kind = record::find<ProviderKind>(*name);
    if (!kind) refuse("ORVANE_LLM_PROVIDER={} is not one of {}", *name, provider_names);
    ProviderConfig primary =
        provider_config(config, env, *kind, config.llm_model, global_base_url(config, env, *kind));
    // No reason to refuse, only to warn. Kinds without a key variable are left out, and so is
    // openai_compat, whose key may come from a file.
    if (!primary.key && !primary.key_variable.empty() && *kind != ProviderKind::openai_compat) {
      log_config.warn("the language model has no API key: its calls will fail",
                      {{"provider", *name}, {"variable", primary.key_variable}});
      models.missing_key = primary.key_variable;
    }
    models.primary = profiles.build(std::move(primary));
    models.primary =
        profiles.chain(std::move(models.primary), "llm_fallbacks", config.llm_fallbacks);
    // Taken before the tasks are built, or the global digests would run into the first task's
    // route.
    models.routes[Workload::unspecified] = profiles.take_route();
  } else if (!config.llm_fallbacks.empty() || given(config.llm_model) ||
             given(config.llm_base_url)) {
    log_config.warn(
        "no language model is used for lack of llm_provider, though others of its "
        "settings are there");
  }
  for (const auto& [name, task] : config.llm) {
    // The name has to match exactly: `lint` is a task, `Lint` is refused.
    const auto workload = find_task(name);
    if (!workload) refuse("unknown LLM task llm.{}", name);
    models.tasks[*workload] = profiles.task(name, task);
    models.routes[*workload] = profiles.take_route();
  }
  // Must stay last: a variable missing for the first task must not hide a wrong setting in the
  // second.
  profiles.check_variables();
  return models;
}

}  // namespace orvane::llm
