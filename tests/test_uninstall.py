"""`orvane uninstall` leaves a home as it was before orvane came."""

import json
import os
import pathlib
import re
import subprocess

from harness import PROGRAM, TestCase, environment, unittest

# What people have: comments, layouts of their own, empty members, hooks and servers of other programs.
THEIRS = {
    ".claude/settings.json": '{\n\t"model": "opus",\n\t"hooks": {}\n}\n',
    ".claude.json": '{"numStartups": 12, "mcpServers": {}}',
    ".codex/config.toml": 'model = "o4"  # fast\n\n[mcp_servers.files]\ncommand = "files"\n',
    ".codex/hooks.json": json.dumps({"hooks": {"Stop": [{"hooks": [{"type": "command", "command": "say done"}]}]}}),
    ".cursor/mcp.json": '{\n    "mcpServers": {\n        "files": {"command": "files"}\n    }\n}',
    ".gemini/settings.json": "{}",
    ".gemini/antigravity-cli/settings.json": '{"statusLine": {"type": "command", "command": "my-line"}}\n',
    ".config/zed/settings.json": '// mine\n{\n  "theme": "One",  // dark\n}\n',
    ".config/opencode/opencode.json": '{\n  "$schema": "https://opencode.ai/config.json"\n}\n',
    ".kimi-code/config.toml": '# mine\ndefault_model = "k2"\n\n[[hooks]]\nevent = "Stop"\ncommand = "say done"\n',
    ".kiro/agents/mine.json": '{"name": "mine"}\n',
    ".cline/hooks/notes.txt": "mine\n",
    "work/CLAUDE.md": "# Rules\n\nLeave what stands between `<!-- orvane:start -->` and `<!-- orvane:end -->` alone.\n",
}


class UninstallTest(TestCase):
    def setUp(self):
        super().setUp()
        self.home = pathlib.Path(self.directory, "home")
        self.write(THEIRS)
        self.data = pathlib.Path(self.directory, "data")
        self.program("opencode", "echo 1.2.3")

    def write(self, files):
        for name, text in files.items():
            path = self.home / name
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text)

    def program(self, name, script):
        """One of the agents' own."""
        path = pathlib.Path(self.directory, "bin", name)
        path.parent.mkdir(exist_ok=True)
        path.write_text(f"#!/bin/sh\n{script}\n")
        path.chmod(0o755)

    def orvane(self, *words, status=0):
        (self.home / "work").mkdir(exist_ok=True)
        done = self.run_program("--data-dir", self.data, *words, HOME=str(self.home),
                                PATH=f"{self.directory}/bin:{os.environ['PATH']}", ORVANE_HOST_CWD=str(self.home / "work"))
        self.assertEqual(done.returncode, status, done.stdout + done.stderr)
        return done.stdout + done.stderr

    def files(self):
        """All but the copies that each change leaves."""
        return {str(path.relative_to(self.home)): path.read_text() if path.is_file() else None
                for path in self.home.rglob("*") if ".bak-" not in path.name}

    def install_everything(self):
        printed_only = {("install-mcp", name) for name in ("pi", "dsh", "hermes")}
        for command, option in ("install-hooks", "--agent"), ("install-mcp", "--client"):
            names = re.search(r"\[(claude-code,.*?)\]", self.orvane(command, "--help"), re.S)[1]
            for name in re.findall(r"[\w-]+", names):
                if (command, name) not in printed_only:
                    self.orvane(command, option, name, "--apply")
        self.orvane("install-instructions")
        for target in "work/AGENTS.md", ".claude/CLAUDE.md", ".codex/AGENTS.md":
            self.orvane("install-instructions", "--target", self.home / target, "--compact")
        names = re.search(r"^ +- claude-code:.*?^ +- both:", self.orvane("install-skills", "--help"), re.S | re.M)[0]
        for name in re.findall(r"^ +- ([\w-]+):", names, re.M):
            for scope in "project", "global":
                self.orvane("install-skills", "--agent", name, "--scope", scope)

    def test_a_home_is_as_it_was(self):
        before = self.files()
        self.install_everything()
        # Codex notes which hooks its user trusts, here his own and the first of ours.
        with open(self.home / ".codex/config.toml", "a") as config:
            for place in "pre_tool_use:0:0", "stop:1:0":
                config.write(f'\n[hooks.state."{self.home}/.codex/hooks.json:{place}"]\ntrusted_hash = "sha256:0"\n')
        installed = self.files()
        self.assertGreater(len(installed), len(before) + 30)
        self.assertIn("(dry-run", self.orvane("uninstall"))
        self.assertEqual(self.files(), installed)
        self.orvane("uninstall", "--apply")
        self.assertEqual(self.files(), before)

    def test_what_people_changed_since_stays(self):
        self.orvane("install-hooks", "--apply")
        settings = self.home / ".claude/settings.json"
        settings.write_text(settings.read_text().replace('"model": "opus"', '"model": "haiku"'))
        # Written by hand, as the guide once showed it.
        self.write({".codex/hooks.json": json.dumps({"hooks": {"Stop": [{"hooks": [
            {"type": "command", "command": "orvane hook --agent codex --event stop"}, {"command": "say done"}]}]}}),
                    ".cursor/mcp.json": '{"mcpServers": {"memory": {"command": "orvane", "args": ["mcp-bridge"]}}, "a": 1}',
                    "work/AGENTS.md": "# Rules\n\n<!-- orvane:start -->\nours\n<!-- orvane:end -->\n",
                    ".claude/skills/orvane-handoff/SKILL.md": "<!-- orvane-managed: routing-skill -->\n",
                    ".qwen/settings.json": "{ of somebody else, and broken"})
        self.orvane("uninstall", "--apply")
        files = self.files()
        self.assertEqual(json.loads(files[".claude/settings.json"]), {"model": "haiku"})
        self.assertEqual(json.loads(files[".codex/hooks.json"]), {"hooks": {"Stop": [{"hooks": [{"command": "say done"}]}]}})
        self.assertEqual(json.loads(files[".cursor/mcp.json"]), {"a": 1})
        self.assertEqual(files["work/AGENTS.md"], "# Rules\n")
        self.assertEqual(files["work/CLAUDE.md"], THEIRS["work/CLAUDE.md"])
        self.assertNotIn(".claude/skills", files)

    def test_only_one_concern_and_only_our_servers(self):
        self.orvane("install-hooks", "--apply", "--server-url", "https://memory.example.com", "--auth-token", "t0ken")
        self.orvane("install-mcp", "--client", "zcode", "--apply", "--server-url", "https://memory.example.com", "--auth-token", "t0ken")
        self.write({".cursor/mcp.json": '{"mcpServers": {"orvane": {"url": "https://other.example.com/mcp"}}}'})
        installed = self.files()
        self.assertIn("Nothing to remove", self.orvane("uninstall", "--mcp-url", "http://127.0.0.1:1/mcp", "--only", "mcp"))
        self.orvane("uninstall", "--apply", "--only", "mcp")
        self.assertEqual(set(installed) - set(self.files()), {".zcode", ".zcode/cli", ".zcode/cli/config.json"})
        self.assertEqual((self.data / "server-keys/https%3A%2F%2Fmemory.example.com").read_text(), "t0ken")

        # An earlier run may have removed the hooks, but not the token.
        (self.home / ".claude/settings.json").write_text("{}")
        (self.data / "jails/shop/server-keys").mkdir(parents=True)
        self.orvane("uninstall", "--apply")
        self.assertEqual([], list(self.data.rglob("server-keys")))
        self.assertNotIn("Wiring removed", self.orvane("uninstall", "--apply"))
        self.assertIn("other.example.com", self.files()[".cursor/mcp.json"])

    def test_agents_take_out_their_plugins_themselves(self):
        self.program("claude", f'echo "$@" >> {self.directory}/asked')
        self.write({".claude/plugins/installed_plugins.json": json.dumps({"plugins": {"orvane@orvane": [{"scope": "user"}]}})})
        self.assertIn("would run `claude plugin uninstall orvane@orvane`", self.orvane("uninstall"))
        self.orvane("uninstall", "--apply")
        self.assertEqual(pathlib.Path(self.directory, "asked").read_text(), 
                         "plugin uninstall orvane@orvane\nplugin marketplace remove orvane\n")

    def test_data_goes_only_when_nobody_uses_it(self):
        server = self.start_server()
        self.orvane("install-hooks", "--apply")
        installed = self.files()
        self.assertIn("refusing to purge data", self.orvane("uninstall", "--apply", "--purge-data", status=1))
        self.assertEqual(self.files(), installed)
        event = json.dumps({"session_id": "s", "cwd": self.directory, "prompt": "a secret"})
        for _ in range(2):  # one arrives, and one waits
            subprocess.run([PROGRAM, "--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "user-prompt-submit",
                            "--server-url", server.url], input=event, env=environment(self.home), text=True, check=True, capture_output=True)
            server.stop()
        self.assertTrue((self.data / "hook-spool").exists())
        for kept in ("db-damaged/memory.sqlite", "runs/1/said.json"):
            (self.data / kept).parent.mkdir(parents=True)
            (self.data / kept).write_text("a secret")
        self.orvane("uninstall", "--apply", "--purge-data")
        # Whatever else appears here one day holds something that was remembered, or belongs into this list.
        settings = {"auth-tokens", "backups", "capture-mode", "config.toml", "logs", "models", ".serve.lock", ".serve.lock.holder"}
        self.assertEqual(set(os.listdir(self.data)) - settings, set())

    def test_a_projects_own_files_go_alone_or_with_all_others(self):
        before = self.files()
        own, projects = self.home / ".claude/settings.json", self.home / "work/.claude/settings.local.json"
        self.orvane("install-mcp", "--client", "codex", "--config-file", self.home / "work/.codex/config.toml", "--apply")
        self.orvane("install-hooks", "--agent", "claude-code", "--apply")
        self.orvane("install-hooks", "--agent", "claude-code", "--scope", "project", "--server-url", "http://127.0.0.1:1", "--apply")
        self.orvane("uninstall", "--only", "hooks", "--config-file", projects, "--apply")
        self.assertFalse(projects.exists())
        self.assertIn("--event stop", own.read_text())
        self.orvane("uninstall", "--apply")
        self.assertEqual(self.files(), before)

    def test_a_broken_file_stops_all_before_anything_is_written(self):
        self.orvane("install-hooks", "--apply")
        self.write({".cursor/hooks.json": '{"hooks": orvane'})
        installed = self.files()
        self.assertIn(".cursor/hooks.json", self.orvane("uninstall", "--apply", status=1))
        self.assertEqual(self.files(), installed)


if __name__ == "__main__":
    unittest.main()
