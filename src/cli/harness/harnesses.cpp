#include "cli/harness/harnesses.h"

#include <algorithm>

#include "base/digest.h"
#include "base/files.h"
#include "base/text.h"
#include "cli/agents/opencode_version.h"
#include "cli/agents/presence.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view usual_closed = "--help -h --version -v -V --no-session --no-session-persistence";

bool is_in(std::string_view list, std::string_view word) {
  return !word.empty() && std::ranges::count(text::split(list, ' '), word) > 0;
}

// "--resume" and "--resume=ID". What stands behind "--" is a prompt.
bool has_option(const Arguments& arguments, std::string_view options) {
  const auto end = std::ranges::find(arguments, "--");
  return std::any_of(arguments.begin(), end, [&](const std::string& argument) {
    return argument.starts_with('-') && is_in(options, std::string_view(argument).substr(0, argument.find('=')));
  });
}

std::string_view word(const Arguments& arguments, std::size_t position) {
  return position < arguments.size() ? std::string_view(arguments[position]) : "";
}

// The first that is neither an option nor the value of one.
std::size_t first_word(const Harness& harness, const Arguments& arguments, std::size_t from = 0) {
  while (word(arguments, from).starts_with('-') && word(arguments, from).size() > 1 && word(arguments, from) != "--") {
    if (harness.values.empty()) return arguments.size();
    from += is_in(harness.values, word(arguments, from)) ? 2 : 1;
  }
  return std::min(from, arguments.size());
}

// Behind the command by which its user talks with the agent, or 0.
std::size_t behind_command(const Harness& harness, const Arguments& arguments) {
  const std::size_t at = first_word(harness, arguments);
  return is_in(harness.commands, word(arguments, at)) ? at + 1 : 0;
}

}  // namespace

// clang-format off
std::span<const Harness> harnesses() {
  using enum AgentKind;
  static constexpr Harness rows[] = {
      {.name = "claude", .program = "claude", .agent = claude_code, .install = "npm install -g @anthropic-ai/claude-code",
       .resume = "--resume {}",
       .choosing_options = "--resume -r --continue -c --session-id --from-pr --fork-session --cloud --environment"
                           " --teleport --worktree -w",
       .closed_options = "--bg --background",  // it works for itself, in a program that knows nothing of our run
       .closed_words = "agents attach auth auto-mode doctor gateway import install kill logs mcp plugin plugins project purge"
                       " respawn rm setup-token stop ultrareview update upgrade accept-program",
       .single = "--print -p",
       .trusting_option = "--dangerously-skip-permissions", .trusting_options = "--dangerously-skip-permissions"},
      {.name = "codex", .program = "codex", .agent = codex, .install = "npm install -g @openai/codex",
       .commands = "exec e",
       .values = "-c --config --enable --disable --env --remote --remote-auth-token-env -i --image -m --model"
                 " --local-provider -p --profile -s --sandbox -C --cd --add-dir --thread-source -a --ask-for-approval"
                 " --cyber-access-program --output-schema --color -o --output-last-message",
       .resume = "resume {}", .directory_options = "--cd -C",
       .choosing_options = "--cloud --remote --worktree", .choosing_words = "resume fork",
       .closed_options = "--ephemeral",
       .closed_words = "agents review login logout mcp plugin mcp-server app-server remote-control completion update doctor"
                       " sandbox debug apply a archive delete unarchive cloud cloud-tasks exec-server features queue"
                       " migrate-rollouts migrate-nfs-db help",
       .single = "exec e",
       .trusting_option = "--dangerously-bypass-approvals-and-sandbox",
       .trusting_options = "--dangerously-bypass-approvals-and-sandbox --yolo",
       .own_process_option = "--no-daemon", .background_sign = "../app-server-daemon"},
      {.name = "opencode", .program = "opencode", .agent = open_code, .install = "npm install -g opencode-ai",
       .commands = "run mini",
       .values = "--log-level --port --hostname --mdns-domain --cors -m --model -s --session --prompt --agent --server",
       .resume = "--session {}", .stays_in_folder = true,
       .choosing_options = "--session -s --continue -c --fork --attach --server --dir",
       .closed_options = "--completions --wizard",
       .closed_words = "completion acp mcp attach debug providers agent upgrade update uninstall serve web models stats export"
                       " import github pr session plugin plug db api console auth service reload pair",
       .single = "run",
       .trusting_option = "--auto", .trusting_options = "--auto",
       .own_process_option = "--standalone", .background_sign = "../../state/opencode/service.json",
       .shares_commands = true},
      // It asks for nothing anyway. `--approve` runs code that lies in the checkout.
      {.name = "pi", .program = "pi", .agent = pi, .install = "npm install -g @earendil-works/pi-coding-agent",
       .resume = "--session {}", .stays_in_folder = true,
       .choosing_options = "--session --session-id --continue -c --resume -r --fork",
       .closed_options = "--export --list-models",
       .closed_words = "install remove uninstall update list config auth mcp", .single = "--print -p",
       .places = "--session-dir PI_CODING_AGENT_SESSION_DIR --agent-dir PI_CODING_AGENT_DIR"},
      {.name = "crush", .program = "crush", .agent = crush, .install = "npm install -g @charmland/crush",
       .commands = "run",
       .values = "-c --cwd -D --data-dir -s --session",
       .resume = "--session {}",
       .choosing_options = "--session -s --continue -C",
       .closed_words = "completion dirs help login logout logs models projects server session stats update-providers",
       .single = "run",
       .trusting_option = "--yolo", .trusting_options = "--yolo -y"},
      {.name = "omp", .program = "omp", .agent = omp, .install = "bun install -g @oh-my-pi/pi-coding-agent",
       .resume = "--resume={}", .stays_in_folder = true,
       .choosing_options = "--resume -r --session --continue -c --fork --from-claude --from-codex --cwd",
       .closed_options = "--export --alias",
       .closed_words = "acp agents auth-broker auth-gateway bench browser-relay cleanse collab commit completions compress"
                       " config dry-balance gallery gc git grep grievances if-bench images img install join models plugin ps"
                       " q read render say search setup share shell ssh stats tiny-models token ttsr update usage worktree wt",
       .single = "--print -p",
       .trusting_option = "--auto-approve", .trusting_options = "--auto-approve --yolo --approval-mode",
       .places = "--session-dir PI_CODING_AGENT_SESSION_DIR --profile OMP_PROFILE"},
      // `--yolo` still asks before what is risky, and a single prompt takes neither.
      {.name = "kimi", .program = "kimi", .agent = kimi_code, .install = "npm install -g @moonshot-ai/kimi-code",
       .resume = "--session {}", .stays_in_folder = true,
       .choosing_options = "--session -S --resume -r --continue -c -C --agent --agent-file",
       .closed_words = "export fork provider session acp web server rc remote login doctor vis install-desktop migrate"
                       " upgrade update",
       .single = "--prompt -p",
       .trusting_option = "--auto", .trusting_options = "--auto --yolo -y --yes --auto-approve --prompt -p"},
      {.name = "command-code", .program = "cmdc", .agent = command_code, .install = "npm install -g command-code",
       .resume = "--session {}",
       .choosing_options = "--session --resume --sessions -r --continue -c --fork-session --worktree -w",
       .closed_options = "--list-models --ide-setup",
       .closed_words = "info status help whoami update feedback issue taste learn-taste mcp skills mods login logout",
       .single = "--print -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo --dangerously-skip-permissions"},
      {.name = "kiro", .program = "kiro-cli", .agent = kiro_cli, .commands = "chat", .needs_command = true,
       .values = "--repo --agent --resume-id --agent-engine --model --effort --mode",
       .resume = "--resume-id {}",
       .choosing_options = "--resume -r --resume-id --resume-picker --list",
       .closed_options = "--help-all --list-sessions -l --list-models --delete-session -d",
       .closed_words = "debug settings setup update diagnostic init theme issue login logout whoami profile user doctor"
                       " launch quit restart integrations translate dashboard mcp inline agent acp help",
       .single = "--no-interactive",
       .trusting_option = "--trust-all-tools", .trusting_options = "--trust-all-tools -a --trust-tools"},
      {.name = "grok", .program = "grok", .agent = grok, .install = "npm install -g @xai-official/grok",
       .resume = "--resume {}", .stays_in_folder = true,
       .choosing_options = "--resume -r --continue -c --session-id -s --fork-session --worktree -w --cwd",
       .closed_words = "agent clone completions cursor-worker dashboard disk-usage doctor du export help inspect leader login"
                       " logout mcp memory models plugin sessions setup trace update usage version v worktree wrap",
       .single = "--single -p --prompt-file --prompt-json",
       .trusting_option = "--always-approve",
       .trusting_options = "--always-approve --yolo --dangerously-skip-permissions"},
      {.name = "antigravity", .program = "agy", .agent = antigravity_cli, .resume = "--conversation {}",
       .choosing_options = "--conversation --resume -r --continue -c",
       .closed_words = "agent agents changelog help install models plugin plugins update",
       .single = "--print -p --prompt",
       .trusting_option = "--dangerously-skip-permissions", .trusting_options = "--dangerously-skip-permissions"},
      // Takes a session up where there is one, also one in which nothing was asked.
      {.name = "copilot", .program = "copilot", .agent = copilot_cli, .install = "npm install -g @github/copilot",
       .resume = "--session-id {}",
       .choosing_options = "--resume -r --continue --session-id --connect",
       .closed_options = "--acp",
       .closed_words = "app completion config help init instruction login lsp mcp memories plugin sandbox sessions skill"
                       " update version workflow",
       .single = "--prompt -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo --allow-all"},
      {.name = "gemini", .program = "gemini", .agent = gemini_cli, .install = "npm install -g @google/gemini-cli",
       .resume = "--resume {}", .stays_in_folder = true,
       .choosing_options = "--resume -r --session-id --session-file --worktree -w",
       .closed_options = "--list-sessions --delete-session --list-extensions -l --list-models --acp --experimental-acp",
       .closed_words = "mcp extensions extension skills skill hooks hook gemma models", .single = "--prompt -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo -y --approval-mode"},
  };
  return rows;
}
// clang-format on

std::string harness_names() {
  std::string names;
  for (const Harness& harness : harnesses()) names.append(names.empty() ? "" : ", ").append(harness.name);
  return names;
}

const Harness* find_harness(std::string_view name) {
  const std::string wanted = text::ascii_lower(name);
  for (const Harness& harness : harnesses())
    if (wanted == harness.name || wanted == record::name(harness.agent)) return &harness;
  if (wanted == "opencode2") return find_harness("opencode");
  return wanted.starts_with("claude") ? &harnesses().front() : nullptr;
}

std::vector<const Harness*> installed_harnesses(const ProcessEnv& env) {
  std::vector<const Harness*> found;
  for (const Harness& harness : harnesses())
    if (agents::find_program(harness.program, env)) found.push_back(&harness);
  return found;
}

const Harness& harness_of(AgentKind agent) { return *std::ranges::find(harnesses(), agent, &Harness::agent); }

std::string program_of(const Harness& harness, const std::string& program) {
  return program.empty() ? std::string(harness.program) : program;
}

const agents::Agent& settings_of(const Harness& harness, const std::string& program, const Invocation& invocation) {
  const agents::Agent& agent = agents::agent_of(harness.agent);
  if (harness.agent != AgentKind::open_code) return agent;
  const auto path = agents::find_program(program_of(harness, program), invocation.env);
  return path ? agents::for_version_of(*path, invocation.config.data_dir) : agent;
}

void require_program(const Harness& harness, const std::string& program, const Invocation& invocation) {
  const std::string name = program_of(harness, program);
  if (agents::find_program(name, invocation.env)) return;
  std::string message = invocation.localizer.text("cli-run-missing-program",
                                                  {{"harness", std::string(harness.name)}, {"program", name}});
  if (!harness.install.empty() && program.empty())
    message += " " + invocation.localizer.text("cli-run-how-to-install", {{"command", std::string(harness.install)}});
  throw std::runtime_error(message);
}


bool opens_session(const Harness& harness, const Arguments& arguments) {
  if (has_option(arguments, usual_closed) || has_option(arguments, harness.closed_options)) return false;
  const std::size_t first = first_word(harness, arguments);
  if (is_in(harness.closed_words, word(arguments, first))) return false;
  return !is_in("exec e", word(arguments, first)) || !is_in("help review", word(arguments, first + 1));
}

bool chooses_session(const Harness& harness, const Arguments& arguments) {
  return has_option(arguments, harness.choosing_options) ||
         is_in(harness.choosing_words,
               word(arguments, first_word(harness, arguments, behind_command(harness, arguments))));
}

bool is_conversation(const Harness& harness, const Arguments& arguments) {
  return !has_option(arguments, harness.single) &&
         !is_in(harness.single, word(arguments, first_word(harness, arguments)));
}

std::vector<std::string> places_in(const Harness& harness, const Arguments& arguments) {
  std::vector<std::string> variables;
  const auto words = text::split(harness.places, ' ');
  for (std::size_t pair = 0; pair + 1 < words.size(); pair += 2)
    for (std::size_t i = 0; i < arguments.size() && arguments[i] != "--"; ++i) {
      const std::string& given = arguments[i];
      const std::string name(words[pair]), variable(words[pair + 1]);
      if (given == name && i + 1 < arguments.size()) variables.push_back(variable + "=" + arguments[i + 1]);
      if (given.starts_with(name + "=")) variables.push_back(variable + given.substr(name.size()));
    }
  return variables;
}

bool can_resume(const Harness& harness, const transcripts::LocalSession& session, const fs::path& directory) {
  const std::string here = files::absolutize(directory);
  return !harness.stays_in_folder || files::absolutize(session.directory) == here ||
         session.directory == digest::sha256_hex(here);
}

Arguments with_options(const Harness& harness, Arguments arguments, std::string_view options, std::string_view session) {
  std::size_t at = behind_command(harness, arguments);
  if (at == 0 && harness.needs_command) {
    arguments.emplace(arguments.begin(), harness.commands);
    at = 1;
  }
  if (at > 0 && !options.starts_with('-')) at = first_word(harness, arguments, at);
  Arguments words;
  for (const std::string_view word : text::split(options, ' '))
    words.push_back(text::replace_all(std::string(word), "{}", session));  // one word, whatever a server calls it
  arguments.insert(arguments.begin() + static_cast<std::ptrdiff_t>(at), words.begin(), words.end());
  return arguments;
}

Arguments with_session(const Harness& harness, Arguments arguments, const PlainWord& session) {
  return with_options(harness, std::move(arguments), harness.resume, session.text());
}

Arguments in_directory(const Harness& harness, Arguments arguments, const fs::path& directory) {
  if (harness.directory_options.empty() || has_option(arguments, harness.directory_options)) return arguments;
  const auto at = arguments.begin() + static_cast<std::ptrdiff_t>(behind_command(harness, arguments));
  const std::string_view option = text::split(harness.directory_options, ' ').front();
  arguments.insert(at, {std::string(option), directory.native()});
  return arguments;
}

Arguments with_trust(const Harness& harness, Arguments arguments) {
  if (harness.trusting_option.empty() || has_option(arguments, harness.trusting_options)) return arguments;
  return with_options(harness, std::move(arguments), harness.trusting_option);
}

Arguments in_own_process(const Harness& harness, Arguments arguments, const agents::Agent& settings,
                         const ProcessEnv& env) {
  if (harness.own_process_option.empty() || (behind_command(harness, arguments) > 0 && !harness.shares_commands) ||
      has_option(arguments, std::string(harness.own_process_option) + " --remote --cloud --server"))
    return arguments;
  const agents::Agent& agent = agents::agent_of(harness.agent);
  const auto sign = agents::path_of(agent.signs->folder, env) / harness.background_sign;
  std::error_code unknown;
  // OpenCode's first version may be the one that is started, and has no such option.
  const bool may_be_there = harness.agent != AgentKind::open_code || &settings != &agent;
  if (!may_be_there || !fs::exists(sign.lexically_normal(), unknown)) return arguments;
  return with_options(harness, std::move(arguments), harness.own_process_option);
}

}  // namespace orvane::cli
