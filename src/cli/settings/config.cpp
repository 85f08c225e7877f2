/*
 * Builds the configuration in layers, each over the one before: defaults, the TOML file, the
 * ORVANE_ variables, then variables with rules of their own. The data directory is needed first to
 * find the file, yet the file may name another one, so it is settled only after reading. Relative
 * paths, the server's address and the token follow from that, in this order, and the checks see
 * the finished result. The two functions at the end decide which addresses count as this machine
 * and which address a listener is reached at.
 */
#include "cli/settings/config.h"

#include <algorithm>
#include <fmt/format.h>
#include <span>

#include "base/error.h"
#include "base/files.h"
#include "base/inline_value.h"
#include "base/port_owner.h"
#include "base/terminal.h"
#include "base/text.h"
#include "base/toml.h"
#include "base/url.h"
#include "base/user_directories.h"
#include "cli/settings/config_checks.h"
#include "cli/settings/server_profiles.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// --- Layers --------------------------------------------------------------------------------------

void lay_over(Config& config, const json::Object& settings, record::Source source,
              std::string (*name_of)(std::string_view key)) {
  // `name_of` turns the place of the error into the name that the person wrote, a key of the file
  // or a variable, so that they know where to look.
  try {
    record::lay_over(config, settings, source);
  } catch (const record::Error& error) {
    throw ConfigError("{} ({})", error.what(), name_of(error.where()));
  }
}

std::string key_name(std::string_view key) {
  return fmt::format("key `{}`", key);
}

// "llm.rerank.headers[1]" is a part of ORVANE_LLM__RERANK__HEADERS.
std::string variable_name(std::string_view key) {
  // Whatever follows "[" is cut off, since a single element has no variable to itself.
  const std::string name = text::ascii_upper(key.substr(0, key.find('[')));
  return "variable ORVANE_" + text::replace_all(name, ".", "__");
}

// These are read by rules of their own, see `apply_own_variables`.
constexpr std::string_view own_variables[] = {
    "language", "data_dir", "server_url", "embedding_query_prefix", "embedding_document_prefix"};

// Quotes keep a text what it is: "[a]" would be a list without them.
std::string variable_text(std::string_view value) {
  const std::string text = text::to_valid_utf8(text::trim(value));
  // `"[a]"` in quotes gives the text `[a]`. Where the quoted text can't be parsed, it stays as it
  // is, quotes included.
  const auto quoted = text.starts_with('"') ? parse_inline_value(text) : std::nullopt;
  return quoted ? std::string(quoted->get_string()) : text;
}

// ORVANE_AUTH__SECURE_COOKIE=true as {auth: {secure_cookie: "true"}}.
json::Object settings_of(const ProcessEnv& env) {
  constexpr std::string_view prefix = "orvane_";
  json::Object settings;
  for (const auto& [name, value] : env.variables()) {
    if (!text::equal_ignoring_ascii_case(std::string_view(name).substr(0, prefix.size()), prefix))
      continue;
    const std::string path =
        text::replace_all(text::ascii_lower(name.substr(prefix.size())), "__", ".");
    const std::vector<std::string_view> keys = text::split(path, '.');
    // Four underscores in a row, as in ORVANE_LLM____MODEL, give "llm..model", and an empty part
    // names no key: such variables are skipped.
    if (std::ranges::count(own_variables, path) || std::ranges::count(keys, "")) continue;
    json::Object* table = &settings;
    // Walks down to the table of the last key and makes the missing ones. Where ORVANE_A holds a
    // text and ORVANE_A__B is set too, the later of them replaces what the earlier one left.
    for (const std::string_view key : std::span(keys).first(keys.size() - 1)) {
      json::Value& inner = (*table)[key];
      table = inner.is_object() ? &inner.get_object() : &inner.emplace_object();
    }
    (*table)[keys.back()] = variable_text(value);
  }
  return settings;
}

// Collects names instead of throwing. An unknown table is listed once, without its members; in a
// known one, a wrong key appears with its place, such as "llm.modle". Lists are not entered.
void find_unknown(const json::Object& settings, const record::Table& table,
                  const std::string& place, std::vector<std::string>& unknown) {
  for (const auto& member : settings) {
    const std::string name = place + std::string(member.key());
    const auto field = std::ranges::find_if(
        table.fields(), [&](const record::Field& known) { return known.is_named(member.key()); });
    if (field == table.fields().end())
      unknown.push_back(name);
    else if (const auto* inner = dynamic_cast<const record::Table*>(&field->type());
             inner && member.value().is_object())
      find_unknown(member.value().get_object(), *inner, name + ".", unknown);
  }
}

// Returns whether there is a file.
bool read_layers(Config& config, const ProcessEnv& env) {
  const std::optional<std::string> text = files::read_if_exists(config.file);
  // A missing file has the same digest as an empty one.
  config.file_digest = Config::digest_of(text.value_or(""));
  if (text) {
    const json::Object settings = toml::parse(*text);
    lay_over(config, settings, record::Source::json, key_name);
    find_unknown(settings, Config::table(), "", config.unknown);
    config.data_dir_explicit = settings.contains("data_dir");
    config.server_url_explicit = settings.contains("server_url");
    // What the file says is kept here, because ORVANE_SERVER_URL may replace `server_url` later.
    if (config.server_url_explicit) config.stored_server_url = config.server_url;
  }
  // Laid over after the file, so that variables win.
  lay_over(config, settings_of(env), record::Source::environment, variable_name);
  return text.has_value();
}

// --- Variables with rules of their own -----------------------------------------------------------

void apply_webhooks(Config& config, const ProcessEnv& env) {
  const auto text = env.text("ORVANE_ADMISSION_WEBHOOKS_JSON");
  if (!text) return;
  in_context(
      "parsing ORVANE_ADMISSION_WEBHOOKS_JSON (must be a JSON array of "
      "{name,url,timeout_ms?,failure_policy?,events,blocking?,projects?,headers?})",
      [&] {
        const json::Value webhooks = json::parse(*text, json::RepeatedKeys::refused);
        // Wrapped as the key it would be in the file, so the same rules apply to it. The source is
        // `json` since these values have types already, unlike the texts of other variables.
        lay_over(config, {{"admission_webhooks", webhooks}}, record::Source::json, key_name);
      });
}

// Adds to the roots that are there and skips empty parts and repetitions: "/a:/a/::/b" adds "/a"
// and "/b".
void add_transcript_roots(std::vector<fs::path>& roots, std::string_view path_list) {
  // A "/" at the end makes no other directory.
  const auto same = [](const fs::path& a, const fs::path& b) { return a / "" == b / ""; };
  for (const fs::path root : text::split(path_list, ':'))
    if (!root.empty() &&
        std::ranges::none_of(roots, [&](const fs::path& known) { return same(known, root); }))
      roots.push_back(root);
}

// Blanks at their ends matter to the models.
void apply_prefix(std::optional<std::string>& prefix, std::optional<std::string> variable) {
  // A variable that isn't valid UTF-8 is passed over, and the earlier prefix stays.
  if (variable && text::is_valid_utf8(*variable)) prefix = std::move(variable);
}

void apply_own_variables(Config& config, const ProcessEnv& env) {
  // Systems set languages that we do not speak: no reason to fail.
  if (const auto language = env.text("ORVANE_LANGUAGE"))
    config.language = parse_language(*language).value_or(config.language);
  apply_prefix(config.embedding_query_prefix, env.var("ORVANE_EMBEDDING_QUERY_PREFIX"));
  apply_prefix(config.embedding_document_prefix, env.var("ORVANE_EMBEDDING_DOCUMENT_PREFIX"));
  apply_webhooks(config, env);
  if (const auto words = env.text("ORVANE_SEARCH_FTS_STOPWORDS"))
    config.search.fts.stopwords = record::from_json<std::vector<std::string>>(
        record::comma_text(json::Value(*words), record::Source::texts));
  if (const auto attempts = env.var("ORVANE_HOOK_SPOOL_MAX_ATTEMPTS"))
    record::lay_over(config.hook_spool, {{"max_attempts", text::trim(*attempts)}},
                     record::Source::environment);
  // Unlike most settings here, these join the roots from the file and don't replace them.
  if (const auto roots = env.var("ORVANE_ANTIGRAVITY_TRANSCRIPT_ROOTS"))
    add_transcript_roots(config.capture.antigravity_transcript_roots, *roots);
  // The variable can switch this on, but not off where the file has it on.
  if (env.flag("ORVANE_RUN_REQUIRE_SERVER")) config.run.require_server = true;
  if (const auto prompt = env.var("ORVANE_RUN_EXIT_PROMPT")) {
    // Just these two words are taken: "1" or "TRUE" is an error, not a guess.
    const std::string_view word = text::trim(*prompt);
    if (word != "true" && word != "false")
      throw ConfigError("ORVANE_RUN_EXIT_PROMPT must be true or false");
    config.run.exit_prompt = word == "true";
  }
}

// --- What follows from the settings --------------------------------------------------------------

void resolve(std::optional<fs::path>& file, const fs::path& directory) {
  // An empty path means no file. It must go first, as joining it would name the directory itself.
  // An absolute path passes the join unchanged.
  if (file && file->empty()) file.reset();
  if (file) file = directory / *file;
}

bool may_be_of_a_server(const fs::path& data_dir, const std::string& name) {
  try {
    return load_server_profiles(data_dir).contains(name);
  } catch (const std::exception&) {
    // When the profiles can't be read, the token counts as another server's, so `find_root_token`
    // leaves it alone.
    return true;
  }
}

// A blank token counts as none. Needs the final data directory and server address, and a token
// file that is already resolved.
void find_root_token(Config& config, bool has_file) {
  AuthSettings& auth = config.auth;
  const bool has_token = auth.bearer_token && !text::is_blank(*auth.bearer_token);
  if (auth.bearer_token_file) {
    if (has_token)
      throw ConfigError(
          "[auth].bearer_token and [auth].bearer_token_file are both set; keep only one");
    auth.bearer_token = files::read_trimmed(*auth.bearer_token_file);
    // False when the named file could not be read: then there is no token at all.
    auth.token_from_file = auth.bearer_token.has_value();
  } else if (!has_token && !has_file && is_this_machine(config.server_url)) {
    // Without a configuration, the token that `auth enable` left beside the data is the server's,
    // unless it belongs to a server of that name.
    const auto token = read_server_token(config.data_dir, "default");
    if (!token || may_be_of_a_server(config.data_dir, "default")) return;
    auth.bearer_token = token;
    auth.bearer_token_file = server_token_path(config.data_dir, "default");
    auth.token_from_file = auth.token_file_is_default = true;
  }
}

// ORVANE_AUTH_TOKEN takes the place of what the files say, and of all that could be wrong with it.
void apply_token(Config& config, bool has_file, const ProcessEnv& env) {
  const auto named = env.text("ORVANE_AUTH_TOKEN");
  // Copied before the search, which may fill in a token file and its flags. With a token from the
  // environment these must not stay, so the copy is put back.
  AuthSettings settings = config.auth;
  try {
    find_root_token(config, has_file);
  } catch (const ConfigError&) {
    // Two conflicting settings don't matter when the variable overrides both.
    if (!named) throw;
  }
  const std::string stored = config.auth.bearer_token.value_or("");
  if (named) {
    settings.bearer_token = named;
    config.auth = std::move(settings);
  }
  // Kept beside the token in use, so that the stored one is still known when the variable has
  // replaced it.
  if (!text::is_blank(stored)) config.auth.stored_token = text::trim(stored);
}

}  // namespace

Config load_config(const std::optional<fs::path>& file, const std::optional<fs::path>& data_dir,
                   const ProcessEnv& env) {
  // The caller's directory goes before the variable. The demand for a full path below concerns the
  // variable alone.
  const std::optional<fs::path> chosen_dir = data_dir ? data_dir : env.path("ORVANE_DATA_DIR");
  const std::optional<std::string> chosen_url = env.text("ORVANE_SERVER_URL");
  if (!data_dir && chosen_dir && !chosen_dir->is_absolute())
    throw ConfigError(
        "ORVANE_DATA_DIR must be a full path: `{}` is another directory in each folder",
        display_path(*chosen_dir));

  Config config;
  // Provisional: it leads to the file, which may name another directory.
  config.data_dir = chosen_dir ? *chosen_dir : default_data_dir(env);
  config.file = file.value_or(config.data_dir / "config.toml");
  const bool has_file =
      in_context(fmt::format("loading configuration (config file = {})", display_path(config.file)),
                 [&] { return read_layers(config, env); });
  apply_own_variables(config, env);

  // A chosen directory wins over the file's. A relative one in the file counts from the file's
  // folder: "data" in "/etc/o/config.toml" is "/etc/o/data".
  config.data_dir =
      files::absolutize(chosen_dir ? *chosen_dir : config.file.parent_path() / config.data_dir);
  config.data_dir_explicit |= chosen_dir.has_value();

  if (chosen_url) config.server_url = *chosen_url;
  config.server_url_explicit |= chosen_url.has_value();
  // When nobody has named a server, its address follows from where ours listens. A `bind` that
  // gives no address leaves the URL as it was.
  if (!config.server_url_explicit && config.bind != default_bind) {
    config.server_url = local_url_for_bind(config.bind).value_or(config.server_url);
    config.server_url_derived = config.server_url != default_server_url;
  }

  // These paths can be joined only now that the data directory is final.
  for (WebhookConfig& webhook : config.admission_webhooks)
    for (WebhookHeader& header : webhook.headers)
      header.value_file = config.data_dir / header.value_file;
  resolve(config.llm_api_key_file, config.data_dir);
  resolve(config.auth.bearer_token_file, config.data_dir);
  apply_token(config, has_file, env);

  check_config(config);
  trust_listener(config.server_account.value_or(""));
  return config;
}

// A URL that can't be parsed, or that carries a user or password, is not this machine. "127." must
// begin a real IP address, because a name like "127.example.org" may lead anywhere.
bool is_this_machine(std::string_view server_url) {
  const std::optional<Url> url = Url::parse(server_url);
  return url && (url->scheme == "http" || url->scheme == "https") && url->user.empty() &&
         url->password.empty() &&
         (url->host == "localhost" || url->host == "::1" ||
          (url->host.starts_with("127.") && is_ip_address(url->host)));
}

std::optional<std::string> local_url_for_bind(std::string_view bind) {
  const auto address = split_port(text::trim(bind));
  // Port 0 lets the system pick a port, so no address can be told in advance.
  if (!address || address->second == 0) return std::nullopt;
  auto [host, port] = *address;

  if (host == "[::]") host = "[::1]";
  if (host == "0.0.0.0") host = "127.0.0.1";
  const bool is_bracketed = host.starts_with('[') && host.ends_with(']');
  // An IPv6 address needs its brackets, or its colons could not be told from the one before the
  // port.
  if (host.empty() || (!is_bracketed && host.find_first_of("[:") != host.npos)) return std::nullopt;
  return fmt::format("http://{}:{}", host, port);
}

}  // namespace orvane::cli
