"""Connects every agent by `install-hooks` and `install-mcp`, then does what the agent would do with the result."""

import json
import os
import re
import shlex
import sqlite3
import subprocess
import time
import tomllib
import unittest

import harness

USERS_TOML = '# mine\ntheme = "dark"\n'
COMMENTED_JSON = '{\n  // mine\n  "theme": "dark"\n}\n'
TAKE_COMMENTS = {"cursor", "gemini-cli", "open-code", "opencode2", "qwen-code", "vscode-copilot", "zed"}


def users_settings(agent, path):
    if path.endswith(".toml"):
        return USERS_TOML
    return COMMENTED_JSON if agent in TAKE_COMMENTS else COMMENTED_JSON.replace("  // mine\n", "")


# Where the settings lie that hold hooks. Folders hold scripts.
HOOKS = {
    "claude-code": ".claude/settings.json", "codex": ".codex/hooks.json", "cursor": ".cursor/hooks.json",
    "gemini-cli": ".gemini/settings.json", "antigravity-cli": ".gemini/config/hooks.json", "grok": ".grok/hooks/orvane.json",
    "zero": ".config/zero/hooks.json", "devin": ".config/devin/config.json", "kimi-code": ".kimi-code/config.toml",
    "kiro-cli": ".kiro/agents/mine.json", "kiro-cli-v3": ".kiro/hooks/orvane.json", "command-code": ".commandcode/settings.json",
    "pool": None, "zcode": ".zcode/cli/config.json", "hermes": None, "copilot-cli": ".copilot/hooks/orvane.json",
    "droid": ".factory/hooks.json", "muse": ".config/muse/settings.json", "codebuddy": ".codebuddy/settings.json",
    "workbuddy": ".workbuddy/settings.json", "ibm-bob": ".bob/settings/settings.json",
    "dsh": ".local/share/orvane/hooks/dsh/hooks.json", "cline": ".cline/hooks/PreToolUse", "qwen-code": ".qwen/settings.json",
    "qoder": ".qoder/settings.json",
}
SERVERS = {
    "claude-code": ".claude.json", "codex": ".codex/config.toml", "open-code": ".config/opencode/opencode.json",
    "opencode2": ".config/opencode/opencode.json", "cursor": ".cursor/mcp.json",
    "claude-desktop": ".config/Claude/claude_desktop_config.json", "gemini-cli": ".gemini/settings.json",
    "openclaw": ".openclaw/openclaw.json", "omp": ".omp/agent/mcp.json", "antigravity-cli": ".gemini/config/mcp_config.json",
    "zero": ".config/zero/config.json", "zcode": ".zcode/cli/config.json", "devin": ".config/devin/mcp_config.json",
    "grok": ".grok/config.toml", "kimi-code": ".kimi-code/mcp.json", "kiro-cli": ".kiro/settings/mcp.json",
    "command-code": ".commandcode/mcp.json", "ibm-bob": ".bob/settings/mcp.json", "qwen-code": ".qwen/settings.json",
    "qoder": ".qoder/settings.json", "workbuddy": ".workbuddy/mcp.json", "copilot-cli": ".copilot/mcp-config.json",
    "droid": ".factory/mcp.json", "swival": ".swival/mcp.json", "vscode-copilot": ".vscode/mcp.json",
    "zed": ".config/zed/settings.json", "muse": ".config/muse/settings.json",
    "cline": ".cline/data/settings/cline_mcp_settings.json", "freebuff": ".agents/mcp.json", "prime-agent": ".prime/agent/settings.json",
}


def payloads():
    """A call of a tool, as the agents report it that could be watched."""
    with open(os.path.join(os.path.dirname(__file__), "payloads", "tool_calls.jsonl"), encoding="utf-8") as file:
        return {line["agent"]: line["input"] for line in map(json.loads, file)}


def parsed(path):
    with open(path, encoding="utf-8") as file:
        text = file.read()
    return tomllib.loads(text) if path.endswith(".toml") else json.loads(re.sub(r"(?m)^\s*//.*$", "", text))


def objects(value):
    """All objects in the settings."""
    if isinstance(value, dict):
        yield value
    for part in value.values() if isinstance(value, dict) else value if isinstance(value, list) else ():
        yield from objects(part)


KEYS = ".local/share/orvane/server-keys/"


class InstallTest(harness.TestCase):
    def write(self, path, text):
        path = os.path.join(self.directory, path)
        os.makedirs(os.path.dirname(path), exist_ok=True)
        with open(path, "w", encoding="utf-8") as file:
            file.write(text)

    def read(self, path):
        with open(os.path.join(self.directory, path), encoding="utf-8") as file:
            return file.read()

    def orvane(self, *words, **variables):
        variables.setdefault("PATH", f"{self.directory}/bin:{os.environ['PATH']}")
        done = self.run_program(*words, **variables)
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)
        return done.stdout

    def assert_only_added(self, before, after):
        """What was there is still there, byte for byte."""
        start = os.path.commonprefix([before, after])
        rest = before[len(start):]
        self.assertTrue(after[len(start):].endswith(rest), after)

    def hook_commands(self, agent, printed):
        """What the agent runs before it calls a tool, as it starts it."""
        path = HOOKS[agent]
        if agent == "cline":
            return [[os.path.join(self.directory, path)]]
        if path is None:
            found = [line.strip("- ").removeprefix("command: ")[1:-1].replace("''", "'")
                     for line in map(str.strip, printed.splitlines()) if "command: '" in line]
            return [shlex.split(line) if agent == "hermes" else ["sh", "-c", line] for line in found if "pre-tool-use" in line]
        handlers = [each for each in objects(parsed(os.path.join(self.directory, path))) if isinstance(each.get("command"), str)]
        return [[each["command"], *each["args"]] if "args" in each else ["sh", "-c", each["command"]]
                for each in handlers if "pre-tool-use" in str(each)]


class InstallHooksTest(InstallTest):
    def test_the_hooks_of_every_agent_report_and_leave_all_else_alone(self):
        server = self.start_server(data=".local/share/orvane")
        recorded = payloads()
        for agent, path in HOOKS.items():
            with self.subTest(agent):
                users = users_settings(agent, path or "")
                if path and path.endswith(("json", "toml")):
                    self.write(path, users)
                words = ["install-hooks", "--agent", agent, "--server-url", server.url, "--apply"]
                printed = self.orvane(*words)
                if path and path.endswith(("json", "toml")):
                    self.assert_only_added(users, self.read(path))
                    self.assertIn(f"✓ no-op {self.directory}/{path}", self.orvane(*words))

                commands = self.hook_commands(agent, printed)
                self.assertEqual(len(commands), 1, commands)
                call = recorded.get(agent) or {**recorded["claude-code"], "session_id": f"of-{agent}"}
                environment = harness.environment(self.directory)
                if agent == "muse":
                    del environment["HOME"]
                done = subprocess.run(commands[0], input=json.dumps(call), capture_output=True, text=True, timeout=60,
                                      cwd=self.directory, env=environment)
                self.assertEqual((done.returncode, done.stderr), (0, ""))

                # An orvane that is gone vetoes nothing.
                gone = [word.replace(harness.PROGRAM, "/nowhere/orvane") for word in commands[0]]
                if agent != "cline":
                    self.assertEqual(subprocess.run(gone, capture_output=True, check=False).returncode, 0, gone)

        kinds = {"kiro-cli" if agent == "kiro-cli-v3" else agent for agent in HOOKS}
        end = time.monotonic() + 60
        while (known := self.agents_with_sessions(server)) != kinds and time.monotonic() < end:
            self.run_program("recover")
            time.sleep(0.1)
        self.assertEqual(known, kinds)

    def agents_with_sessions(self, server):
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            return {kind for kind, in db.execute("SELECT DISTINCT agent_kind FROM sessions")}

    def test_a_bare_apply_keeps_what_was_chosen(self):
        install = ["install-hooks", "--agent", "claude-code", "--apply"]
        self.orvane(*install, "--project-strategy", "repo-root", "--capture-assistant", "--no-capture-prompts",
                    "--server-url", "https://memory.example.org", "--capture-mode", "allowlist")
        chosen = self.read(".claude/settings.json")
        self.assertNotIn("UserPromptSubmit", chosen)
        self.assertIn("--project-strategy repo-root --capture-assistant", chosen)
        self.assertIn("capture mode: allowlist", self.orvane(*install))
        self.assertEqual(self.read(".claude/settings.json"), chosen)

        plugin = ["install-hooks", "--agent", "omp", "--profile", "work", "--apply"]
        self.orvane(*plugin, "--project-strategy", "repo-root", "--server-url", "https://memory.example.org")
        code = self.read(".omp/profiles/work/agent/extensions/orvane-omp.ts")
        self.orvane(*plugin)
        self.assertEqual(self.read(".omp/profiles/work/agent/extensions/orvane-omp.ts"), code)

        self.orvane(*install, "--project-strategy", "basename", "--capture-prompts")
        self.assertNotIn("repo-root", self.read(".claude/settings.json"))
        self.assertIn("UserPromptSubmit", self.read(".claude/settings.json"))

    def test_refuses_before_anything_is_written(self):
        self.write(".kiro/agents/a.json", "{}")
        self.write(".kiro/agents/b.json", "[")
        self.write(".cline/hooks/SessionShutdown", "#!/bin/sh\nmine\n")
        self.write(".factory/settings.json", '{"hooks": {"Stop": [{"hooks": []}]}}')
        self.write(".kiro/hooks/orvane.json", '{"version": "v2"}')
        self.write(".claude/settings.json", COMMENTED_JSON)
        before = self.files()
        for words, reason in {
            ("claude-code",): "isn't valid JSON",
            ("kiro-cli",): "b.json",
            ("kiro-cli-v3",): "unsupported hook schema version",
            ("cline",): "refusing to replace user-owned Cline CLI hook",
            ("droid",): "would switch them off",
            ("codex", "--scope", "project"): "only supported for",
            ("cursor", "--capture-assistant"): "--capture-assistant requires",
            ("codex", "--no-capture-prompts"): "require --agent claude-code",
            ("codex", "--as-user", "ana"): "--as-user 'ana' requires --auth-token",
            ("codex", "--server-url", "localhost:49374"): "`localhost:49374` is not",
        }.items():
            with self.subTest(words):
                done = self.run_program("install-hooks", "--apply", "--agent", *words)
                self.assertNotEqual(done.returncode, 0)
                self.assertIn(reason, done.stderr)
        self.assertEqual(self.files(), before)

    def files(self):
        return {os.path.join(folder, name) for folder, _, names in os.walk(self.directory) for name in names
                if ".log." not in name}

    def test_antigravitys_status_line_draws_the_users_too(self):
        settings = ".gemini/antigravity-cli/settings.json"
        self.write(settings, '{"statusLine": {"type": "command", "command": "echo mine; cat"}}')
        for _ in range(2):  # ours is not put into ours
            self.orvane("install-hooks", "--agent", "agy", "--apply")
            command = parsed(os.path.join(self.directory, settings))["statusLine"]["command"]
            done = subprocess.run(["sh", "-c", command], input="{}", capture_output=True, text=True, check=True,
                                  env=harness.environment(self.directory))
            self.assertEqual(done.stdout, "mine\n{}")

    def test_a_token_stays_out_of_the_settings(self):
        self.orvane("install-hooks", "--agent", "codex", "--apply", "--auth-token", "a-secret-of-mine")
        self.assertNotIn("a-secret", self.read(".codex/hooks.json"))
        self.assertEqual(self.read(KEYS + "http%3A%2F%2F127.0.0.1%3A49374"), "a-secret-of-mine")
        self.assertNotIn("a-secret", self.orvane("install-hooks", "--agent", "hermes", "--auth-token", "a-secret-of-mine"))


class InstallMcpTest(InstallTest):
    def setUp(self):
        super().setUp()
        self.write("bin/opencode", "#!/bin/sh\necho 1.4.2\n")
        os.chmod(os.path.join(self.directory, "bin/opencode"), 0o755)
        os.symlink(harness.PROGRAM, os.path.join(self.directory, "bin", "orvane"))

    def tools_of(self, entry):
        """Starts the server of an entry, or asks it by HTTP, as clients do."""
        messages = [{"jsonrpc": "2.0", "id": 1, "method": "initialize", "params": {
                        "protocolVersion": "2025-06-18", "capabilities": {}, "clientInfo": {"name": "test", "version": "1"}}},
                    {"jsonrpc": "2.0", "method": "notifications/initialized"},
                    {"jsonrpc": "2.0", "id": 2, "method": "tools/list", "params": {}}]
        command = entry.get("command")
        if command == "npx":  # mcp-remote would have to be fetched
            entry = {"url": entry["args"][2]}
            command = None
        if command:
            words = command if isinstance(command, list) else [command, *entry["args"]]
            environment = harness.environment(self.directory, CLAUDE_CODE_SESSION_ID="1", MUSE_SESSION_ID="1", **entry.get("env", {}))
            environment["PATH"] = f"{self.directory}/bin:{environment['PATH']}"
            done = subprocess.run(words, input="".join(json.dumps(each) + "\n" for each in messages), capture_output=True,
                                  text=True, timeout=60, cwd=self.directory, env=environment)
            answers = [json.loads(line) for line in done.stdout.splitlines()]
            self.assertEqual(len(answers), 2, done.stderr)
            return next(answer for answer in answers if answer["id"] == 2)["result"]["tools"]  # they come in any order
        url = entry.get("url") or entry.get("httpUrl") or entry["serverUrl"]
        port, path = re.fullmatch(r"http://127\.0\.0\.1:(\d+)(/.*)", url).groups()
        self.assertEqual(int(port), self.server.port)
        headers = {**entry.get("headers", {}), **entry.get("http_headers", {}), "accept": "application/json, text/event-stream"}
        _, _, answer = self.server.request("POST", path, messages[2], headers)
        text = answer if isinstance(answer, dict) else json.loads(re.search(rb"(?m)^data: (\{.*)$", answer)[1])
        return text["result"]["tools"]

    def check_clients(self, names, **variables):
        for client in names:
            with self.subTest(client):
                path = SERVERS[client]
                users = users_settings(client, path)
                self.write(path, users)
                self.orvane("install-mcp", "--client", client, "--apply", **variables)
                self.assert_only_added(users, self.read(path))
                entry = next(each["orvane"] for each in objects(parsed(os.path.join(self.directory, path))) if "orvane" in each)
                self.assertIn("memory_query", [tool["name"] for tool in self.tools_of(entry)])

    def test_the_entry_of_every_client_lists_the_tools(self):
        self.server = self.start_server(data=".local/share/orvane")
        self.check_clients(SERVERS, ORVANE_SERVER_URL=self.server.url)

    def test_a_token_of_this_machine_stays_in_its_file(self):
        self.orvane("init")
        token = self.read(".local/share/orvane/auth-tokens/default")
        self.server = self.start_server(data=".local/share/orvane")
        named = {"zcode", "prime-agent"}  # they know no bridge
        self.write(".local/share/orvane/config.toml", f'server_url = "{self.server.url}"\n' + self.read(".local/share/orvane/config.toml"))
        self.check_clients(SERVERS.keys() - named)
        for client in SERVERS.keys() - named:
            self.assertNotIn(token, self.read(SERVERS[client]))
        done = self.run_program("install-mcp", "--client", "zcode", "--apply")
        self.assertIn("orvane does not copy it into another program's config", done.stderr)

    def test_the_key_of_hooks_serves_tools_too(self):
        self.server = self.start_server(data="elsewhere", ORVANE_AUTH_TOKEN="a-secret-of-mine")
        self.orvane("install-hooks", "--agent", "codex", "--apply", "--auth-token", "a-secret-of-mine",
                    ORVANE_SERVER_URL=self.server.url)
        self.check_clients(["claude-code", "codex"], ORVANE_SERVER_URL=self.server.url)
        self.orvane("install-mcp", "--client", "claude-code", "--apply", "--auth-token", "a-secret-of-mine", "--server-url", self.server.url)
        self.assertNotIn("a-secret", self.read(".claude.json"))  # whoever takes the port would get it

    def test_no_token_goes_where_a_repository_publishes_it(self):
        words = ["install-mcp", "--client", "vscode-copilot", "--apply", "--auth-token", "a-secret-of-mine"]
        done = self.run_program(*words, ORVANE_HOST_CWD="/work")  # in a container, whose files the client can't read
        self.assertIn("refusing to write a token into", done.stderr)
        self.orvane(*words, "--server-url", "https://memory.example.org")
        self.assertNotIn("a-secret", self.read(".vscode/mcp.json"))
        self.assertEqual(self.read(KEYS + "https%3A%2F%2Fmemory.example.org"), "a-secret-of-mine")

    def test_an_entry_asks_for_the_tools_that_its_models_take(self):
        printed = self.orvane("install-mcp", "--client", "kimi", "--server-url", "https://m.example/mcp/?a=1", "--tool-profile", "core")
        self.assertIn('"https://m.example/mcp?a=1&flavor=moonshot&profile=core"', printed)

    def test_refuses_what_the_client_would(self):
        for words, reason in {
            ("codex", "--session-aware"): "--session-aware is supported only for --client claude-code",
            ("dsh", "--name", "a b"): 'DSH serverName must be 1-32 characters of [A-Za-z0-9_-]; got "a b"',
            ("kiro", "--server-url", "http://192.0.2.10"): "requires HTTPS for remote MCP servers",
            ("hermes", "--apply"): "a YAML file orvane does not edit",
        }.items():
            done = self.run_program("install-mcp", "--client", *words)
            self.assertIn(reason, done.stderr)
        self.write("bin/opencode", "#!/bin/sh\necho 3.0.0\n")
        done = self.run_program("install-mcp", "--client", "opencode", PATH=f"{self.directory}/bin:{os.environ['PATH']}")
        self.assertIn("OpenCode major 3 is not supported", done.stderr)


if __name__ == "__main__":
    unittest.main()
