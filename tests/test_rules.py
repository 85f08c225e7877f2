"""What agents are told to do with the memory, who may use it, and hooks for machines without orvane."""

import json
import os
import pathlib
import shlex
import shutil
import socket
import sqlite3
import subprocess

import harness
from harness import unittest

SKILLS = 6


class ShopTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.home = pathlib.Path(self.directory)
        self.shop = self.home / "shop"
        (self.shop / ".git").mkdir(parents=True)

    def orvane(self, *words, status=0, **variables):
        done = self.run_program(*words, ORVANE_HOST_CWD=str(self.shop), **variables)
        self.assertEqual(done.returncode, status, done.stdout + done.stderr)
        return done.stdout + done.stderr


class RulesTest(ShopTest):
    def test_a_project_tells_its_agents_of_the_memory(self):
        (self.shop / "CLAUDE.md").write_text("# Rules\n")
        (self.shop / "AGENTS.md").write_text("# Rules")
        self.assertEqual(self.orvane("install-instructions").count("✓ created"), 2 * SKILLS)
        for name in "CLAUDE.md", "AGENTS.md":
            text = (self.shop / name).read_text()
            self.assertTrue(text.startswith("# Rules\n\n<!-- orvane:start -->\n## Long-term memory (orvane)\n"), text)
            for skill in (self.shop / ".claude/skills").iterdir():
                self.assertIn(f"- `{skill.name}`:", text)
        self.assertEqual(self.orvane("install-instructions").count("✓ no-op"), 2 + 2 * SKILLS)

        # Claude Code reads one with the other.
        (self.shop / "CLAUDE.md").write_text("@AGENTS.md\n")
        self.assertEqual(self.orvane("install-instructions").count("✓ no-op"), 1 + 2 * SKILLS)
        self.assertEqual((self.shop / "CLAUDE.md").read_text(), "@AGENTS.md\n")

    def test_files_of_others_stay(self):
        skill = self.shop / ".claude/skills/orvane-handoff/SKILL.md"
        skill.parent.mkdir(parents=True)
        skill.write_text("mine")
        self.assertIn("unmanaged skill `orvane-handoff`", self.orvane("install-instructions", status=1))
        self.assertFalse((self.shop / "CLAUDE.md").exists())
        # A repository may bring a link to anywhere.
        (self.home / ".profile").write_text("umask 022\n")
        (self.shop / "CLAUDE.md").symlink_to("../.profile")
        self.assertIn("nothing was written", self.orvane("install-instructions", "--no-skills", status=1))
        self.assertEqual((self.home / ".profile").read_text(), "umask 022\n")

    def test_a_server_that_asks_for_a_token_from_now_on(self):
        data = self.home / ".local/share/orvane"
        data.mkdir(parents=True)
        # The token would go to somebody else's server.
        self.assertIn("no server of its own", self.orvane("auth", "enable", status=1, ORVANE_SERVER_URL="https://memory.example.org"))
        (data / "config.toml").write_text('# mine\nlog_level = "info"\n')
        self.orvane("install-mcp", "--client", "cursor", "--tool-profile", "core", "--apply")
        self.orvane("install-mcp", "--client", "codex", "--server-url", "https://memory.example.org", "--apply")
        others = (self.home / ".codex/config.toml").read_text()
        said = self.orvane("auth", "enable")
        self.assertIn("mcp Cursor: re-registered", said)
        self.assertIn("mcp Codex CLI: targets https://memory.example.org/mcp, another server", said)
        self.assertEqual((self.home / ".codex/config.toml").read_text(), others)

        token = (data / "auth-tokens/default").read_text()
        entry = json.loads((self.home / ".cursor/mcp.json").read_text())["mcpServers"]["orvane"]
        self.assertEqual(entry["args"][-2:], ["--profile", "core"])
        self.assertNotIn(token, said + json.dumps(entry))
        self.assertEqual((data / "config.toml").read_text(),
                         '# mine\nlog_level = "info"\n\n[auth]\nbearer_token_file = "auth-tokens/default"\n')
        self.assertIn("bearer token kept", self.orvane("auth", "enable"))
        server = self.start_server(data=".local/share/orvane")
        self.assertEqual(server.request("GET", "/admin/status")[0], 401)
        self.assertEqual(server.request("GET", "/admin/status", headers={"authorization": f"Bearer {token}"})[0], 200)
        self.assertIn("requires the token already", self.orvane("auth", "enable"))
        (data / "auth-tokens/default").unlink()
        self.assertIn("Start the server anew", self.orvane("auth", "enable"), "it knows the former one only")


class HookScriptsTest(ShopTest):
    """The agent's machine has nothing but a shell and curl."""

    def setUp(self):
        super().setUp()
        self.server = self.start_server(ORVANE_AUTH_TOKEN="secret")
        self.scripts = self.home / "ana's hooks"

    def commands(self, settings):
        hooks = json.loads(settings)["hooks"]
        return {event: entries[0]["hooks"][0]["command"] for event, entries in hooks.items()}

    def report(self, command, directory, **payload):
        payload = {"session_id": "one", "cwd": str(directory), "prompt": "What do apples cost?", **payload}
        done = subprocess.run(["sh", "-c", command], input=json.dumps(payload), capture_output=True, text=True, timeout=60,
                              cwd="/", env={"PATH": "/usr/bin:/bin"})
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        return done.stdout

    def projects(self):
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            return {name for name, in db.execute("SELECT p.name FROM sessions s JOIN projects p ON p.id = s.project_id")}

    def test_scripts_report_where_there_is_no_orvane(self):
        printed = self.run_program("setup-agent", "--agent", "codex", "--to", self.scripts, "--server-url", self.server.url,
                                   "--auth-token", "secret").stdout
        self.assertNotIn("secret", printed)
        command = self.commands(printed[printed.index("\n{"):])["UserPromptSubmit"]
        self.assertEqual(self.report(command, self.shop), "{}\n")

        inner = self.home / "orchard/src"
        inner.mkdir(parents=True)
        (inner.parent / ".orvane.toml").write_text('project = "maçãs & more"\n')
        self.report(command, inner, session_id="two")
        # What these scripts can't judge is not theirs to send.
        private = self.home / "private"
        private.mkdir()
        (private / ".orvane.toml").symlink_to("/dev/zero")
        self.report(command, private, session_id="three")
        (private / ".orvane.toml").unlink()
        for table in ("[capture]\n", ""):
            (private / ".orvane.toml").write_text(table + 'ignore_paths = ["secrets/"]\n')
            self.report(command, private, session_id="three")
        # The repository is known by its address, as everywhere.
        mill = self.home / "mill-2"
        subprocess.run(["git", "init", "-q", mill], check=True)
        subprocess.run(["git", "-C", mill, "remote", "add", "origin", "https://ana:pw@git.example/acme/mill.git"], check=True)
        self.report(command, mill, session_id="four")
        self.assertEqual(self.projects(), {"shop", "maçãs & more", "acme-mill"})

    @unittest.skipIf(os.geteuid(), "only root can open a port for somebody else")
    def test_scripts_tell_nothing_to_another_account(self):
        self.orvane("setup-agent", "--to", self.scripts)
        os.seteuid(65534)
        with socket.create_server(("127.0.0.1", 0)) as listener:
            os.seteuid(0)
            for host in "127.0.0.1", "localhost":
                script = shlex.quote(f"{self.scripts}/claude-code/user-prompt-submit.sh")
                address = f"http://{host}:{listener.getsockname()[1]}"
                self.report(f"ORVANE_AUTH_TOKEN=secret ORVANE_HOOK_URL={address} sh {script}", self.shop)
            listener.setblocking(False)
            self.assertRaises(BlockingIOError, listener.accept)

    def test_settings_name_the_scripts(self):
        install = ["install-hooks", "--agent", "claude-code", "--hooks-dir", self.scripts, "--server-url", self.server.url,
                   "--auth-token", "secret", "--apply"]
        self.assertIn("orvane setup-agent", self.orvane(*install, status=1))
        self.assertFalse((self.home / ".claude").exists())
        self.orvane("setup-agent", "--to", self.scripts)
        self.orvane(*install)
        settings = self.home / ".claude/settings.json"
        self.report(self.commands(settings.read_text())["UserPromptSubmit"], self.shop)
        self.assertEqual(self.projects(), {"shop"})
        # Back to the program: the same server, and prompts too.
        shutil.rmtree(self.scripts)
        self.orvane("install-hooks", "--agent", "claude-code", "--apply")
        command = self.commands(settings.read_text())["UserPromptSubmit"]
        self.assertIn(f"hook --event user-prompt-submit --agent claude-code --server-url {self.server.url} ", command)
        self.orvane("uninstall", "--apply", "--yes")
        self.assertFalse(settings.exists())


if __name__ == "__main__":
    unittest.main()
