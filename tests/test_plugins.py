"""Plug-ins for agents that load code, in the place of the agent (plugin_host.mjs), and the plugins for marketplaces."""

import json
import os
import shutil
import sqlite3
import subprocess
import unittest

import harness

HOST = os.path.join(os.path.dirname(os.path.abspath(__file__)), "plugin_host.mjs")
FILES = {
    "open-code": ".config/opencode/plugins/orvane.ts",
    "opencode2": ".config/opencode/plugins/orvane-opencode2.ts",
    "pi": ".pi/agent/extensions/orvane-pi.ts",
    "omp": ".omp/agent/extensions/orvane-omp.ts",
    "openclaw": ".local/share/orvane/openclaw-plugin/index.ts",
}


@unittest.skipUnless(shutil.which("node"), "Node.js is not installed")
class PluginTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.server = self.start_server(data=".local/share/orvane")
        self.program = os.path.join(self.directory, "bin/orvane")
        os.mkdir(os.path.dirname(self.program))
        shutil.copy(harness.PROGRAM, self.program)
        with open(os.path.join(self.directory, "bin/opencode"), "w", encoding="utf-8") as file:
            file.write("#!/bin/sh\necho 1.19.5\n")
        os.chmod(file.name, 0o755)
        # A part of OpenClaw.
        sdk = os.path.join(self.directory, "node_modules/openclaw")
        os.makedirs(sdk)
        for name, text in {"package.json": '{"type": "module", "exports": {"./plugin-sdk/plugin-entry": "./entry.js"}}',
                           "entry.js": "export const definePluginEntry = (entry) => entry;"}.items():
            with open(os.path.join(sdk, name), "w", encoding="utf-8") as file:
                file.write(text)

    def install(self, agent):
        environment = harness.environment(self.directory, PATH=os.path.dirname(self.program) + ":/usr/bin:/bin")
        done = subprocess.run([self.program, "install-hooks", "--agent", agent, "--server-url", self.server.url, "--apply"],
                              capture_output=True, text=True, env=environment)
        self.assertEqual(done.returncode, 0, done.stderr)
        # Node.js looks for types in the other one.
        shutil.copy(os.path.join(self.directory, FILES[agent]), os.path.join(self.directory, f"{agent}.mjs"))
        return done.stdout

    def run_session(self, agent, session):
        """Returns what the host prints."""
        module = os.path.join(self.directory, f"{agent}.mjs")
        folder = os.path.join(self.directory, agent)
        os.makedirs(folder, exist_ok=True)
        done = subprocess.run(["node", HOST, agent, module, folder, session], capture_output=True, text=True, timeout=60,
                              env=harness.environment(self.directory))
        self.assertEqual(done.returncode, 0, done.stderr)
        return json.loads(done.stdout)

    def events(self, agent):
        """Of the agent's sessions but the subagent's, once nothing waits any more."""
        self.wait_for_events(self.server)
        with sqlite3.connect(os.path.join(self.server.data_dir, "db/memory.sqlite")) as db:
            return [kind for kind, in db.execute(
                "SELECT o.kind FROM observations o JOIN sessions s ON s.id = o.session_id WHERE s.cwd LIKE '%/' || ? AND s.id = "
                "(SELECT id FROM sessions WHERE cwd = s.cwd ORDER BY started_at LIMIT 1) ORDER BY o.rowid", (agent,))]

    def test_the_next_session_knows_what_the_last_one_did(self):
        for agent in FILES:
            with self.subTest(agent):
                self.install(agent)
                self.assertNotIn("cache", self.run_session(agent, f"{agent}-1")["main"])
                self.assertEqual(self.events(agent), ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop",
                                                      "session-end"])
                told = self.run_session(agent, f"{agent}-2")
                self.assertIn("Continue from last request: Where is the cache?", told["main"])
                self.assertEqual(told["sub"], "")
                if agent == "pi":
                    self.assertGreater(told["tools"], 10)

    def test_what_is_typed_while_pi_works_is_kept(self):
        self.install("pi")
        self.run_session("pi", "one-steered")
        self.assertEqual(self.events("pi")[4:], ["user-prompt", "stop", "session-end"])
        told = self.run_session("pi", "two")["main"]
        self.assertIn("Only the small one.", told)
        self.assertIn("was not finished", told)

    def test_a_session_goes_on_in_another_folder(self):
        self.install("opencode2")
        self.run_session("opencode2", "one-moved")
        self.wait_for_events(self.server)
        with sqlite3.connect(os.path.join(self.server.data_dir, "db/memory.sqlite")) as db:
            moved = db.execute("SELECT ended_at FROM sessions WHERE cwd LIKE '%/opencode2/next'").fetchall()
        self.assertEqual(moved, [(None,)])

    def test_the_agent_works_without_the_program(self):
        for agent in FILES:
            self.install(agent)
        os.remove(self.program)
        self.server.stop()
        for agent in FILES:
            self.assertEqual(self.run_session(agent, "one"), {"main": "", "sub": ""})

    def test_only_one_plugin_tells_of_opencode(self):
        mine = os.path.join(self.directory, FILES["opencode2"])
        self.install("open-code")
        self.assertIn("removed", self.install("opencode2"))
        self.assertFalse(os.path.exists(os.path.join(self.directory, FILES["open-code"])))
        with open(mine, "w", encoding="utf-8") as file:
            file.write("// my own\n")
        self.assertNotIn("removed", self.install("open-code"))
        self.assertTrue(os.path.exists(mine))


class MarketplaceTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.assertEqual(self.run_program("render-plugins", "--out", "out").stdout, "rendered 29 plugin file(s) under out\n")
        self.launcher = os.path.join(self.directory, "out/plugins/claude-code/scripts/orvane-hook")
        self.program = os.path.join(self.directory, ".local/bin/orvane")
        os.makedirs(os.path.dirname(self.program))
        with open(self.program, "w", encoding="utf-8") as file:
            file.write('#!/bin/sh\n[ "$FAIL" ] && exit 2\necho "$ORVANE_HOOK_ORIGIN: $*; $(cat)"\n')
        os.chmod(self.program, 0o755)

    def launch(self, *words, **variables):
        variables = {"PATH": "/usr/bin:/bin", "CLAUDE_PLUGIN_ROOT": "/plugin", **variables}
        done = subprocess.run(["sh", self.launcher, *words], input="event", capture_output=True, text=True, timeout=30,
                              cwd=self.directory, env={"HOME": self.directory, **variables})
        self.assertEqual(done.returncode, 0, done.stderr)
        return done.stdout.strip()

    def test_hands_events_to_the_installed_program(self):
        start = ("claude-code", "session-start")
        told = "{0}-plugin: hook --event session-start --agent {0}{1}; event".format
        for variables, expected in (
                ({}, told("claude-code", "")),
                ({"PLUGIN_ROOT": "/plugin"}, told("codex", "")),
                ({"DROID_PLUGIN_ROOT": "/plugin", "PLUGIN_ROOT": "/plugin"}, told("droid", "")),
                ({"MUSE_PLUGIN_ID": "a", "MUSE_SESSION_ID": "b"}, told("muse", "")),
                ({"MUSE_PLUGIN_ID": "a"}, told("claude-code", "")),
                ({"CLAUDE_PLUGIN_ROOT": ""}, "{}"),
                ({"CLAUDE_PLUGIN_OPTION_DATA_DIR": "/my data", "CLAUDE_PLUGIN_OPTION_SERVER_URL": "http://a"},
                 told("claude-code", " --data-dir /my data --server-url http://a")),
                ({"FAIL": "1"}, "{}")):
            self.assertEqual(self.launch(*start, **variables), expected, variables)
        self.assertEqual(self.launch("claude-code", "session-end"),
                         "claude-code-plugin: hook --event session-end --agent claude-code; event")
        self.assertEqual(self.launch("claude-code", "mcp-bridge"), ": mcp-bridge; event")

    def test_runs_no_program_of_the_checkout(self):
        shutil.copy(self.program, os.path.join(self.directory, "orvane"))
        os.remove(self.program)
        for option in ("orvane", "./orvane"):
            found = self.launch("claude-code", "session-start", PATH=".::/usr/bin:/bin", CLAUDE_PLUGIN_OPTION_ORVANE_BIN=option)
            self.assertIn("the orvane binary was not found", json.loads(found)["systemMessage"])
        self.assertEqual(self.launch("claude-code", "stop"), "{}")


if __name__ == "__main__":
    unittest.main()
