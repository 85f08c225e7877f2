"""Lets real coding agents work, connected as docs/agents.md says. Skipped where they are not installed
(`npm install @anthropic-ai/claude-code @openai/codex`)."""

import os
import re
import shutil
import signal
import sqlite3
import subprocess
import time
import unittest

import harness
from fake_model import FakeModel

HIDDEN = "hidden words"


def settings(agent):
    """The first JSON of the agent's section."""
    with open(os.path.join(os.path.dirname(__file__), "..", "docs", "agents.md"), encoding="utf-8") as file:
        return re.search(rf"^## {agent}$.*?^```json\n(.*?)^```$", file.read(), re.DOTALL | re.MULTILINE)[1]


class AgentTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        # Codex does not trust a home below /tmp.
        self.home = os.path.join(os.path.expanduser("~"), ".cache", "orvane-test-agents", str(os.getpid()))
        self.addCleanup(shutil.rmtree, self.home, ignore_errors=True)
        self.checkout = os.path.join(self.directory, "api")
        self.write("bin/orvane", f'#!/bin/sh\nexec {harness.PROGRAM} "$@"\n')
        os.chmod(os.path.join(self.directory, "bin/orvane"), 0o755)
        self.write("api/.orvane.toml", '[capture]\nignore_paths = ["secrets/"]\n')
        self.write("api/secrets/key", HIDDEN + "\n")
        self.write("api/notes.md", "The cache lives in db/cache.\n")
        subprocess.run(["git", "init", "-q", self.checkout], check=True)
        self.server = self.start_server()

    def write(self, path, text):
        path = os.path.join(self.directory, path)
        os.makedirs(os.path.dirname(path), exist_ok=True)
        with open(path, "w", encoding="utf-8") as file:
            file.write(text)

    def run_agent(self, *words, **variables):
        if not shutil.which(words[0]):
            self.skipTest(f"{words[0]} is not installed")
        environment = harness.environment(self.home, ORVANE_DATA_DIR=self.server.data_dir, ORVANE_SERVER_URL=self.server.url,
                                          **variables)
        environment["PATH"] = os.path.join(self.directory, "bin") + ":" + environment["PATH"]
        done = subprocess.run(words, stdin=subprocess.DEVNULL, capture_output=True, text=True, timeout=120, cwd=self.checkout,
                              env=environment)
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)

    def claude(self, prompt, *steps):
        """Returns what the model was told."""
        self.write(os.path.join(self.home, ".claude/settings.json"), settings("Claude Code"))
        model = FakeModel(*steps)
        self.addCleanup(model.close)
        self.run_agent("claude", "-p", prompt, "--dangerously-skip-permissions", ANTHROPIC_BASE_URL=model.url, ANTHROPIC_API_KEY="-",
                       CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC="1", DISABLE_AUTOUPDATER="1", IS_SANDBOX="1")
        return "\n".join(model.seen)

    def codex(self, prompt, *steps):
        model = FakeModel(*steps)
        self.addCleanup(model.close)
        self.write(os.path.join(self.home, ".codex/hooks.json"), settings("Codex"))
        self.write(os.path.join(self.home, ".codex/config.toml"),
                   'model_provider = "fake"\n[features]\nhooks = true\n[model_providers.fake]\nname = "fake"\n'
                   f'base_url = "{model.url}/v1"\nwire_api = "responses"\nenv_key = "PATH"\n')
        self.run_agent("codex", "exec", "--dangerously-bypass-approvals-and-sandbox", "--dangerously-bypass-hook-trust", prompt)
        return "\n".join(model.seen)

    def observations(self):
        """Of all sessions, once nothing waits any more."""
        spool = os.path.join(self.server.data_dir, "hook-spool")
        end = time.monotonic() + 30
        while any(name.endswith(".json") for name in os.listdir(spool)):
            self.assertLess(time.monotonic(), end)
            time.sleep(0.05)
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            return db.execute("SELECT s.agent_kind, o.kind, o.body FROM observations o JOIN sessions s ON s.id = o.session_id "
                              "ORDER BY o.rowid").fetchall()

    def assert_nothing_hidden_is_kept(self):
        found = subprocess.run(["grep", "-rlF", HIDDEN, self.server.data_dir], capture_output=True, text=True, check=False)
        self.assertEqual(found.stdout, "")

    def test_codex_goes_on_where_claude_code_has_stopped(self):
        self.claude("Where is the cache?",
                    {"tool": "Read", "input": {"file_path": f"{self.checkout}/notes.md"}},
                    {"tool": "Read", "input": {"file_path": f"{self.checkout}/secrets/key"}},
                    {"tool": "Bash", "input": {"command": "cat s*/key; ls /nowhere"}},
                    {"tool": "Bash", "input": {"command": "ls /nowhere"}},
                    {"text": "In db/cache."})
        kept = self.observations()
        self.assertEqual([kind for _, kind, _ in kept],
                         ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "pre-tool-use", "post-tool-use", "stop",
                          "session-end"])
        self.assertIn("The cache lives in db/cache.", kept[3][2])
        self.assertIn("outcome: error", kept[5][2])

        told = self.codex("Go on.", {"tool": "exec_command", "input": {"cmd": "cat secrets/key"}})
        self.assertIn("orvane: pending handoff from previous session", told)
        self.assertIn("Continue from last request: Where is the cache?", told)
        self.assertEqual([kind for agent, kind, _ in self.observations() if agent == "codex"][:2], ["session-start", "user-prompt"])
        self.assert_nothing_hidden_is_kept()

    def test_an_agent_works_while_the_server_is_down(self):
        self.server.stop(signal.SIGKILL)
        self.claude("Where is the cache?", {"tool": "Read", "input": {"file_path": f"{self.checkout}/notes.md"}})
        self.server = self.start_server(port=self.server.port)
        self.claude("And now?")
        self.assertEqual([kind for _, kind, _ in self.observations()],
                         ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop", "session-end",
                          "session-start", "user-prompt", "stop", "session-end"])


if __name__ == "__main__":
    unittest.main()
