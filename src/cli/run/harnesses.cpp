/*
 * Describes the command line of each supported agent in a table, and reads and rewrites the user's
 * arguments by it. Some functions answer questions about the arguments: whether a session is
 * opened, whether the user chooses it, whether somebody talks to the agent. The others take the
 * arguments by value and return them with words for resuming, trust or an own process put in. Both
 * kinds rely on words_of_command and first_word to find the right position.
 */
#include "cli/run/harnesses.h"

#include <algorithm>

#include "base/text.h"
#include "cli/agents/opencode_version.h"
#include "cli/agents/table.h"

namespace orvane::cli {
namespace {

// Checked for every agent, on top of the closed_options in its row.
constexpr std::string_view usual_closed = "--help -h --version -v -V --no-session --no-session-persistence";

// Compares whole words, so "--res" is not found in "--resume". An empty word is in no list, which
// lets callers pass on what word() returns for a missing argument.
bool is_in(std::string_view list, std::string_view word) {
  return !word.empty() && std::ranges::count(text::split(list, ' '), word) > 0;
}

// "--resume" and "--resume=ID". What stands behind "--" is a prompt.
bool has_option(const Arguments& arguments, std::string_view options) {
  // Without a "--" this is the end of the arguments, and all of them are looked at.
  const auto end = std::ranges::find(arguments, "--");
  return std::any_of(arguments.begin(), end, [&](const std::string& argument) {
    return argument.starts_with('-') && is_in(options, std::string_view(argument).substr(0, argument.find('=')));
  });
}

// Gives an empty word behind the last argument, so callers need no check of the size.
std::string_view word(const Arguments& arguments, std::size_t position) {
  return position < arguments.size() ? std::string_view(arguments[position]) : "";
}

// Only the very first argument can be a command. The result also serves as the position right
// behind it: 1 for "run hello" with opencode, 0 for "hello".
std::size_t words_of_command(const Harness& harness, const Arguments& arguments) {
  return is_in(harness.commands, word(arguments, 0)) ? 1 : 0;
}

// The first that is neither an option nor the value of one.
std::size_t first_word(const Harness& harness, const Arguments& arguments, std::size_t from) {
  // An option listed in command_values takes its value along. In "exec -s read-only --json hello",
  // starting from 1, "-s" leads to 3 and "--json" to 4, where "hello" stops the loop.
  // "--color=never" is not in the list as it stands and counts as one word. A lone "-" and "--"
  // stop it too.
  while (word(arguments, from).starts_with('-') && word(arguments, from).size() > 1 && word(arguments, from) != "--")
    from += is_in(harness.command_values, word(arguments, from)) ? 2 : 1;
  // An option at the end may lack its value: "exec -m" leads to 3 with only two arguments, and
  // inserting there would be out of range.
  return std::min(from, arguments.size());
}

}  // namespace

// The rows are static, so the pointers and references handed out below stay valid for as long as
// the program runs.
std::span<const Harness> harnesses() {
  using enum AgentKind;
  // The claude row has to stay first, since find_harness takes the front for names that begin with
  // "claude". A list left out is empty and matches nothing. Options that take a separate value in
  // front of the prompt belong in command_values, or their value would be taken for the first
  // word.
  static constexpr Harness rows[] = {
      {.name = "claude", .program = "claude", .agent = claude_code, .resume = "--resume {}",
       .choosing_options = "--resume -r --continue -c --session-id --from-pr --fork-session",
       .closed_words = "agents attach auth auto-mode doctor gateway import install kill logs mcp plugin plugins project purge"
                       " respawn rm setup-token stop ultrareview update upgrade accept-program",
       .single_options = "--print -p",
       .trusting_option = "--dangerously-skip-permissions", .trusting_options = "--dangerously-skip-permissions"},
      {.name = "codex", .program = "codex", .agent = codex, .resume = "resume {}", .commands = "exec e",
       .command_values = "-c --config --enable --disable --env --remote --remote-auth-token-env -i --image -m --model"
                         " --local-provider -p --profile -s --sandbox -C --cd --add-dir --thread-source"
                         " --cyber-access-program --output-schema --color -o --output-last-message",
       .choosing_options = "--ephemeral", .choosing_words = "resume fork",
       .closed_words = "agents review login logout mcp plugin mcp-server app-server remote-control completion update doctor"
                       " sandbox debug apply a archive delete unarchive cloud cloud-tasks exec-server features queue"
                       " migrate-rollouts migrate-nfs-db help",
       .trusting_option = "--dangerously-bypass-approvals-and-sandbox",
       .trusting_options = "--dangerously-bypass-approvals-and-sandbox",
       .own_process_option = "--no-daemon", .background_sign = "../app-server-daemon"},
      {.name = "opencode", .program = "opencode", .agent = open_code, .resume = "--session {}", .commands = "run",
       .choosing_options = "--session -s --continue -c --fork",
       .closed_words = "completion acp mcp attach debug providers agent upgrade uninstall serve web models stats export"
                       " import github pr session plugin db api console auth service pair",
       .trusting_option = "--auto", .trusting_options = "--auto",
       .own_process_option = "--standalone", .background_sign = "../../state/opencode/service.json",
       .shares_commands = true},
      {.name = "pi", .program = "pi", .agent = pi, .resume = "--session {}",
       .choosing_options = "--session --session-id --continue -c --resume -r --fork",
       .closed_words = "install remove uninstall update list config", .single_options = "--print -p",
       .trusting_option = "--approve", .trusting_options = "--approve"},
      {.name = "crush", .program = "crush", .agent = crush, .resume = "--session {}", .commands = "run",
       .choosing_options = "--session -s --continue -C",
       .closed_words = "completion dirs help login logout logs models projects server session stats update-providers",
       .trusting_option = "--yolo", .trusting_options = "--yolo -y"},
      {.name = "omp", .program = "omp", .agent = omp, .resume = "--resume={}",
       .choosing_options = "--resume -r --session --continue -c --fork",
       .closed_words = "acp agents auth-broker auth-gateway commit config grep grievances plugin read search setup shell ssh"
                       " stats update worktree",
       .single_options = "--print -p"},
      {.name = "kimi", .program = "kimi", .agent = kimi_code, .resume = "--session {}",
       .choosing_options = "--session -S --resume -r --continue -c -C",
       .closed_words = "export provider acp web server login doctor vis migrate upgrade update fork",
       .single_options = "--prompt -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo -y --yes --auto-approve --auto"},
      {.name = "command-code", .program = "cmdc", .agent = command_code, .resume = "--session {}",
       .choosing_options = "--session --resume --sessions -r --continue -c --fork-session",
       .closed_options = "--list-models --ide-setup",
       .closed_words = "info status help whoami update feedback taste learn-taste mcp skills mods login logout",
       .single_options = "--print -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo --dangerously-skip-permissions"},
      {.name = "kiro", .program = "kiro-cli", .agent = kiro_cli, .resume = "--resume-id {}", .commands = "chat",
       .choosing_options = "--resume -r --resume-id --resume-picker --list",
       .closed_options = "--help-all --list-sessions -l --list-models --delete-session -d",
       .closed_words = "debug settings setup update diagnostic init theme issue login logout whoami profile user doctor"
                       " launch quit restart integrations translate dashboard mcp inline agent acp help",
       .single_options = "--no-interactive",
       .trusting_option = "--trust-all-tools", .trusting_options = "--trust-all-tools -a --trust-tools"},
      {.name = "grok", .program = "grok", .agent = grok, .resume = "--resume {}",
       .choosing_options = "--resume -r --continue -c --session-id -s --fork-session",
       .closed_words = "agent completions dashboard doctor export help inspect leader login logout mcp memory models plugin"
                       " sessions setup trace update version v worktree wrap",
       .single_options = "--single -p --prompt-file --prompt-json",
       .trusting_option = "--always-approve", .trusting_options = "--yolo --always-approve"},
      {.name = "antigravity", .program = "agy", .agent = antigravity_cli, .resume = "--conversation {}",
       .choosing_options = "--conversation --resume -r --continue -c",
       .closed_words = "agent agents changelog help install models plugin plugins update",
       .single_options = "--print -p --prompt",
       .trusting_option = "--dangerously-skip-permissions", .trusting_options = "--dangerously-skip-permissions"},
      // Takes a session up where there is one, also one in which nothing was asked.
      {.name = "copilot", .program = "copilot", .agent = copilot_cli, .resume = "--session-id {}",
       .choosing_options = "--resume -r --continue --session-id --connect",
       .closed_words = "app completion config help init instruction login lsp mcp memories plugin sandbox sessions skill"
                       " update version workflow",
       .single_options = "--prompt -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo --allow-all"},
      {.name = "gemini", .program = "gemini", .agent = gemini_cli, .resume = "--resume {}",
       .choosing_options = "--resume -r --session-id --session-file",
       .closed_options = "--list-sessions --delete-session --list-extensions -l",
       .closed_words = "mcp extensions extension skills skill hooks hook gemma", .single_options = "--prompt -p",
       .trusting_option = "--yolo", .trusting_options = "--yolo -y --approval-mode"},
  };
  return rows;
}

// Upper and lower case are the same. Both the name in the row and the recorded name of its agent
// are accepted, and they go before the looser matches below.
const Harness* find_harness(std::string_view name) {
  const std::string wanted = text::ascii_lower(name);
  for (const Harness& harness : harnesses())
    if (wanted == harness.name || wanted == record::name(harness.agent)) return &harness;
  if (wanted == "opencode2") return find_harness("opencode");
  // Any other name with this beginning gets the first row, as "claude-work" does. The rest, such
  // as "clod", get a null pointer that the caller has to check.
  return wanted.starts_with("claude") ? &harnesses().front() : nullptr;
}

// The agent must have a row: the result of the search is dereferenced without a check.
const Harness& harness_of(AgentKind agent) { return *std::ranges::find(harnesses(), agent, &Harness::agent); }

bool opens_session(const Harness& harness, const Arguments& arguments) {
  if (has_option(arguments, usual_closed) || has_option(arguments, harness.closed_options)) return false;
  const std::string_view first = word(arguments, 0);
  // Closed words count only in first place. "mcp list" opens no session, but "-p mcp" does,
  // because there "mcp" is a prompt.
  if (is_in(harness.closed_words, first)) return false;
  // "exec" alone opens a session, but not with "help" or "review" right behind it.
  return !is_in("exec e", first) || !is_in("help review", word(arguments, 1));
}

// A choosing word counts only as the first real word behind the command and its options. In "exec
// -s read-only fork ID" that is "fork" at 3, so the user has chosen. In "exec hello resume" it is
// "hello", and "resume" belongs to the prompt.
bool chooses_session(const Harness& harness, const Arguments& arguments) {
  return has_option(arguments, harness.choosing_options) ||
         is_in(harness.choosing_words,
               word(arguments, first_word(harness, arguments, words_of_command(harness, arguments))));
}

// Doesn't look at the closed words: "mcp list" counts as a conversation here, so opens_session has
// to be asked as well.
bool is_conversation(const Harness& harness, const Arguments& arguments) {
  return words_of_command(harness, arguments) == 0 && !has_option(arguments, harness.single_options);
}

Arguments with_session(const Harness& harness, Arguments arguments, std::string_view session) {
  // Without a command the words go to the very front. With one they go behind it, and where
  // command_values is filled also behind its options: "exec --json hello" becomes "exec --json
  // resume ID hello".
  std::size_t at = words_of_command(harness, arguments);
  if (at > 0 && !harness.command_values.empty()) at = first_word(harness, arguments, at);
  Arguments words;
  // The pattern is split before the id is put in, so the id stays within one argument whatever it
  // contains. "--resume {}" gives two arguments, "--resume={}" one.
  for (const std::string_view word : text::split(harness.resume, ' '))
    words.push_back(text::replace_all(std::string(word), "{}", session));
  arguments.insert(arguments.begin() + static_cast<std::ptrdiff_t>(at), words.begin(), words.end());
  return arguments;
}

Arguments with_trust(const Harness& harness, Arguments arguments) {
  // Any of trusting_options keeps the arguments as they are, so a user's "--approval-mode=plan" is
  // not overruled. An agent without a trusting_option is left alone too.
  if (harness.trusting_option.empty() || has_option(arguments, harness.trusting_options)) return arguments;
  // Right behind the command, where there is one: "exec hi" gets the option between the two.
  const auto at = static_cast<std::ptrdiff_t>(words_of_command(harness, arguments));
  arguments.insert(arguments.begin() + at, std::string(harness.trusting_option));
  return arguments;
}

Arguments in_own_process(const Harness& harness, Arguments arguments, const ProcessEnv& env) {
  // A command such as Codex's "exec" is left as it is, unless the row says that commands share the
  // background program. Somebody who names a server or a remote has chosen where it runs, and the
  // option is not added then either.
  const std::size_t at = words_of_command(harness, arguments);
  if (harness.own_process_option.empty() || (at > 0 && !harness.shares_commands) ||
      has_option(arguments, std::string(harness.own_process_option) + " --remote --cloud --server"))
    return arguments;
  // A row with an own_process_option needs an agent with signs, whose folder is the starting point
  // for background_sign.
  const agents::Agent& agent = agents::agent_of(harness.agent);
  // The sign may begin with "..". It is normalized as text before the lookup, so the folder itself
  // doesn't have to exist for that.
  const auto sign = agents::path_of(agent.signs->folder, env) / harness.background_sign;
  // A failed lookup counts as no background program, and the arguments stay unchanged.
  std::error_code unknown;
  // The first version of OpenCode may be there, too, and has no such option.
  if (std::filesystem::exists(sign.lexically_normal(), unknown) &&
      (harness.agent != AgentKind::open_code || &agents::for_installed_version(agent) != &agent))
    arguments.insert(arguments.begin() + static_cast<std::ptrdiff_t>(at), std::string(harness.own_process_option));
  return arguments;
}

}  // namespace orvane::cli
