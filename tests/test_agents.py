"""Lets real coding agents work, connected by `orvane install-hooks` and `install-mcp` alone. Skipped where they are not installed
(`npm install @anthropic-ai/claude-code @openai/codex`)."""

import os
import shutil
import signal
import sqlite3
import subprocess
import unittest

import harness
from fake_model import FakeModel

HIDDEN = "hidden words"


class AgentTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        # Codex does not trust a home below /tmp. Agents leave processes behind, which write there still.
        self.home = os.path.join(os.path.expanduser("~"), ".cache", os.path.basename(self.directory))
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

    def connect(self, agent):
        for words in ("install-hooks", "--agent"), ("install-mcp", "--client"):
            subprocess.run([harness.PROGRAM, "--data-dir", self.server.data_dir, *words, agent, "--server-url", self.server.url,
                            "--apply"], check=True, capture_output=True, env=harness.environment(self.home))

    def claude(self, prompt, *steps, options=()):
        """Returns what the model was told."""
        self.connect("claude-code")
        model = FakeModel(*steps)
        self.addCleanup(model.close)
        self.run_agent("claude", "-p", prompt, "--dangerously-skip-permissions", *options, ANTHROPIC_BASE_URL=model.url,
                       ANTHROPIC_API_KEY="-", CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC="1", DISABLE_AUTOUPDATER="1", IS_SANDBOX="1")
        return "\n".join(model.seen)

    def codex(self, prompt, *steps):
        model = FakeModel(*steps)
        self.addCleanup(model.close)
        # Newer models are given one tool for code that calls all others.
        self.write(os.path.join(self.home, ".codex/config.toml"),
                   'model = "gpt-5"\nmodel_provider = "fake"\n[model_providers.fake]\nname = "fake"\n'
                   f'base_url = "{model.url}/v1"\nwire_api = "responses"\nenv_key = "PATH"\n')
        self.connect("codex")
        self.run_agent("codex", "exec", "--dangerously-bypass-approvals-and-sandbox", "--dangerously-bypass-hook-trust", prompt)
        return "\n".join(model.seen)

    def observations(self):
        """Of all sessions, once nothing waits any more."""
        self.wait_for_events(self.server)
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            return db.execute("SELECT s.agent_kind, o.kind, o.body FROM observations o JOIN sessions s ON s.id = o.session_id "
                              "ORDER BY o.rowid").fetchall()

    def tokens(self):
        """Of each agent: calls of its model, tokens of all answers, and results of tools that the model was given."""
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            return db.execute("SELECT agent_kind, COUNT(*), SUM(output_tokens), (SELECT COUNT(*) FROM token_call_tools t "
                              "WHERE t.session_id = s.id AND relation = 'input') FROM token_calls c JOIN sessions s "
                              "ON s.id = c.session_id GROUP BY s.id ORDER BY agent_kind").fetchall()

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

        told = self.codex("Go on.", {"tool": "exec_command", "input": {"cmd": "cat secrets/key"}},
                          {"tool": "exec_command", "input": {"cmd": "cat notes.md"}})
        self.assertIn(HIDDEN, told)
        self.assertIn("orvane: pending handoff from previous session", told)
        self.assertIn("Continue from last request: Where is the cache?", told)
        self.assertEqual([kind for agent, kind, _ in self.observations() if agent == "codex"],
                         ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop", "session-end"])
        self.assert_nothing_hidden_is_kept()
        self.assertEqual(self.tokens(), [("claude-code", 5, 25, 4), ("codex", 3, 15, 0)])

    def test_work_comes_back_to_the_session_that_began_it(self):
        self.claude("Write a parser.")
        self.codex("Hand over.", {"tool": "memory_handoff_begin", "server": "orvane", "input": {"summary": "The parser stands."}})
        told = self.claude("Go on.", options=["--continue"])
        self.assertIn("from `codex`", told)
        self.assertIn("The parser stands.", told)
        self.assertNotIn("no handoff covers it", told)

    def test_an_agent_works_while_the_server_is_down(self):
        self.server.stop(signal.SIGKILL)
        self.claude("Where is the cache?", {"tool": "Read", "input": {"file_path": f"{self.checkout}/notes.md"}})
        self.server = self.start_server(port=self.server.port)
        self.claude("And now?")
        self.assertEqual([kind for _, kind, _ in self.observations()],
                         ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop", "session-end",
                          "session-start", "user-prompt", "stop", "session-end"])

    def test_a_compacted_session_keeps_its_thread(self):
        goes_on = {"options": ["--continue"]}
        self.claude("Keep the cache below 2 GB.")
        self.claude("/compact", {"text": "We talked about a cache."}, **goes_on)
        told = self.claude("Go on.", **goes_on)
        self.assertEqual(told.count("orvane: post-compaction anchor for this session"), 1)
        self.assertRegex(told, r"UTC\] Keep the cache below 2 GB\.")
        self.assertIn("orvane: compaction recap", self.claude("reload context", **goes_on))


if __name__ == "__main__":
    unittest.main()
