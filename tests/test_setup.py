"""From nothing to a working memory by `orvane setup`, and what `orvane doctor` says once something breaks."""

import http.client
import json
import os
import pathlib
import re
import shutil
import subprocess
import time
import urllib.parse

import harness
from harness import TestCase, unittest

# Does what systemd would: runs the unit's own command line.
SYSTEMCTL = r"""#!/bin/sh
echo "$@" >> "$HOME/systemctl.log"
unit=$HOME/.config/systemd/user/orvane.service
alive() { [ -f "$HOME/pid" ] && kill -0 "$(cat "$HOME/pid")" 2> /dev/null; }
end() { alive && kill "$(cat "$HOME/pid")"; while alive; do sleep 0.02; done; }
case "$*" in
  *show-environment) echo "HOME=$HOME" ;;
  *is-active*) alive ;;
  *disable*) end ;;
  *restart*)
    end
    eval "set -- $(sed -n 's/^ExecStart=//p' "$unit" | sed 's/%%/%/g')"
    rm -f "$HOME/pid"
    setsid sh -c 'echo $$ > "$HOME/pid"; exec "$@"' sh "$@" > /dev/null 2>&1 < /dev/null &
    while [ ! -s "$HOME/pid" ]; do sleep 0.02; done ;;  # what is in our group ends with us
esac
"""


class SetupTest(TestCase):
    def setUp(self):
        super().setUp()
        self.home = pathlib.Path(self.directory, "a home")
        self.data = self.home / ".local/share/orvane"
        for name in ("claude", "codex"):
            self.program(name, "exit 1")
        self.orvane("init")
        self.config = self.data / "config.toml"
        self.port = harness.free_port()
        self.config.write_text(self.config.read_text().replace(":49374", f":{self.port}"))

    def program(self, name, script):
        path = pathlib.Path(self.directory, "bin", name)
        path.parent.mkdir(exist_ok=True)
        path.write_text(script if script.startswith("#!") else f"#!/bin/sh\n{script}\n")
        path.chmod(0o755)

    def environment(self):
        self.home.mkdir(exist_ok=True)
        # Agents of the developer's own are none of this test's.
        return harness.environment(self.home, PATH=f"{self.directory}/bin:/usr/bin:/bin")

    def orvane(self, *words, status=0, command=None, **variables):
        done = subprocess.run(command or [harness.PROGRAM, *words], shell=command is not None, env={**self.environment(), **variables},
                              cwd=self.directory, stdin=subprocess.DEVNULL, capture_output=True, text=True, timeout=60)
        self.assertEqual(done.returncode, status, done.stdout + done.stderr)
        return done.stdout + done.stderr

    def serve(self):
        """The server of this installation, without systemd."""
        process = subprocess.Popen([harness.PROGRAM, "serve", "--transport", "http"], env=self.environment(),
                                   stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.PIPE, text=True)
        self.addCleanup(lambda: (process.kill(), process.wait(), process.stderr.close()))
        for line in process.stderr:
            if "local_addr=" in line:
                return process
        self.fail("the server did not start")

    def findings(self):
        report, _ = json.JSONDecoder().raw_decode(self.orvane("doctor", "--json"))  # notes may follow
        return {finding["name"]: finding for finding in report["findings"]}

    def test_one_command_makes_a_working_memory_and_another_takes_it_away(self):
        self.program("systemctl", SYSTEMCTL)
        self.addCleanup(subprocess.run, ["systemctl", "--user", "disable"], env=self.environment())
        plan = json.loads(self.orvane("setup", "--plan", "--json"))
        self.assertEqual([agent["agent"] for agent in plan["agents"]], ["claude-code", "codex"])
        self.assertIn("nothing was changed", self.orvane("setup", status=1))
        self.assertFalse((self.home / ".claude").exists())

        said = self.orvane("setup", "--yes")
        self.assertIn("its tools work", said)
        unit = pathlib.Path(plan["service"]["path"])
        before = {path: path.read_bytes() for path in self.home.rglob("*")
                  if path.is_file() and not path.is_relative_to(self.data) and path.suffix != ".log"}
        self.assertIn(unit, before)
        self.assertIn("running already", self.orvane("setup", "--yes"))
        self.assertEqual({path: path.read_bytes() for path in before}, before)
        self.assertEqual(list(self.findings()), ["codex-trust"])

        # A running server knows neither its new token nor its new address.
        for file, old, new in [(self.data / "auth-tokens/default", r".+", "another-token-of-its-user"),
                               (self.config, str(self.port), str(harness.free_port()))]:
            file.write_text(re.sub(old, new, file.read_text()))
            self.orvane("setup", "--yes")
            self.assertEqual(list(self.findings()), ["codex-trust"])

        self.orvane("uninstall", "--apply", "--yes", "--purge-data")
        self.assertFalse(unit.exists() or (self.data / "db").exists() or (self.home / ".claude").exists())

    def test_the_doctor_names_what_is_wrong_and_the_command_that_mends_it(self):
        server = self.serve()
        self.orvane("setup", "--yes")
        self.assertEqual(list(self.findings()), ["codex-trust"])
        hooks, tools = self.home / ".claude/settings.json", self.home / ".claude.json"
        switched_off = hooks.read_text().replace("{", '{"disableAllHooks": true,', 1)

        def replace(path, old, new):
            text = path.read_text()
            self.assertIn(old, text)
            path.write_text(text.replace(old, new))

        def double_hooks():
            settings = json.loads(hooks.read_text())
            settings["hooks"]["Stop"].append({"hooks": [{"type": "command", "command": "orvane hook --event stop"}]})
            hooks.write_text(json.dumps(settings))

        def leave_event():
            (self.data / "hook-spool").mkdir(exist_ok=True)
            (self.data / "hook-spool/1700000000000-a.json").write_text(json.dumps({
                "url": f"http://127.0.0.1:{self.port}/hook?agent=codex&event=stop", "body": json.dumps({"session_id": "s", "cwd": self.directory}),
                "created_ms": 1700000000000, "auth_mode": "none"}))

        def leave_key():
            (self.data / "server-keys").mkdir()
            (self.data / f"server-keys/http%3A%2F%2F127.0.0.1%3A{self.port}").write_text("old")

        port, program = str(self.port), json.dumps(harness.PROGRAM)[1:-1]
        self.program("orvane", f'exec "{harness.PROGRAM}" "$@"')
        # Another machine may be back soon: setup moves no agent away from it.
        replace(hooks, f"127.0.0.1:{port}", "memory.invalid:1")
        self.assertIn("hooks-away", self.findings())
        replace(hooks, "memory.invalid:1", f"127.0.0.1:{port}")
        # What an agent reports and what its tools find are one memory, and setup moves both to a server that is chosen.
        team = self.start_server(data="team")
        replace(tools, f":{port}", f":{team.port}")
        self.assertIn("tools-apart", self.findings())
        self.orvane("setup", "--yes", ORVANE_SERVER_URL=team.url)
        self.assertIn(team.url, hooks.read_text())
        self.assertIn("hooks-with-others", self.findings())
        self.orvane("setup", "--yes", ORVANE_SERVER_URL=f"http://127.0.0.1:{port}")
        self.assertEqual(list(self.findings()), ["codex-trust"])
        for name, breaks in {
            "hooks-elsewhere": lambda: replace(hooks, port, "1"),
            "tools-elsewhere": lambda: replace(tools, port, "1"),
            "hooks-without-program": lambda: replace(hooks, program + " --data-dir", "/gone/orvane --data-dir"),
            "tools-without-program": lambda: replace(tools, program, "/gone/orvane"),
            "hooks-twice": double_hooks,
            "hooks-off": lambda: hooks.write_text(switched_off),
            "not-connected": lambda: hooks.write_text("{}"),
            "no-tools": lambda: tools.write_text("{}"),
            "settings-broken-with-backup": lambda: hooks.write_text("{"),
            "hook-token-refused": leave_key,
            "events-waiting": leave_event,
            "data-shared": lambda: self.data.chmod(0o777),
            "server-elsewhere": lambda: self.config.write_text('server_url = "http://127.0.0.1:1"\n' + self.config.read_text()),
        }.items():
            with self.subTest(name):
                breaks()
                found = self.findings()
                self.assertIn(name, found)
                self.orvane(command=found[name]["advice"].replace("orvane setup", "orvane setup --yes"))
                self.assertNotIn(name, self.findings())

        for name, path, text in [
            ("settings-broken", ".gemini/settings.json", "{"),
            ("muse-two-maps", ".config/muse/settings.json", '{"schema_version": 1, "mcpServers": {}, "mcp_servers": {}}'),
            ("hermes-not-allowed", ".hermes/config.yaml",
             "hooks:\n  pre_llm_call:\n    - command: orvane hook --event user-prompt-submit --agent hermes\n"),
            ("agentmemory-server", ".cursor/mcp.json", '{"mcpServers": {"memory": {"command": "npx", "args": ["@agentmemory/mcp"]}}}'),
            ("agentmemory-rules", ".claude/CLAUDE.md", "# Mine\n\nCall memory_smart_search first.\n"),
            ("marker-broken", "../.orvane.toml", "[capture]\nignore_paths = 3\n"),
            ("marker-conflicting", "../.orvane.toml", "[memory]\nproject = 'x'\n"),
        ]:
            (self.home / path).parent.mkdir(parents=True, exist_ok=True)
            (self.home / path).write_text(text)
            self.assertIn(name, self.findings())

        server.terminate()
        server.wait()
        self.assertEqual(self.findings()["server-silent"]["advice"], "orvane serve --transport http")
        other = self.orvane("--data-dir", "my data", "--config", self.config, "doctor")
        self.assertIn(f"orvane --data-dir '{self.directory}/my data' --config '{self.config}' auth enable", other)
        (self.data / "auth-tokens/default").write_text("")
        self.orvane(command=self.findings()["token-missing"]["advice"])
        self.assertIn("server-silent", self.findings())
        self.config.write_text("bind = [")
        self.assertEqual(list(self.findings()), ["configuration-broken"])

    def test_settings_that_can_not_work_are_named(self):
        config = self.config.read_text()
        self.config.write_text(config + 'llm_provider = "anthropic"\n')  # as people paste it
        self.assertIn("`llm_provider`", self.findings()["settings-misplaced"]["text"])
        self.config.write_text('llm_provider = "anthropic"\n' + config)
        self.serve()
        self.assertIn("ANTHROPIC_API_KEY=", self.findings()["model-without-key"]["advice"])
        self.config.write_text(config + "[decay]\n")
        self.assertRegex(self.findings()["configuration-broken"]["text"], r"\[decay\] stands in line \d+ already")

    def test_agents_follow_the_server_and_no_new_memory_hides_one_that_is_there(self):
        self.orvane("setup", "--yes")  # no server runs yet
        tools = self.home / ".claude.json"
        self.orvane("install-mcp", "--client", "claude-code", "--tool-profile", "core", "--apply")
        port = str(harness.free_port())
        self.config.write_text(self.config.read_text().replace(str(self.port), port))
        self.orvane("setup", "--yes")
        for path in (tools, self.home / ".claude/settings.json"):
            self.assertNotIn(str(self.port), path.read_text())
        self.assertIn("core", tools.read_text())

        server = self.start_server()
        shutil.rmtree(self.data)
        done = subprocess.run([harness.PROGRAM, "setup", "--yes"], env=self.environment() | {"ORVANE_SERVER_URL": server.url},
                              cwd=self.directory, capture_output=True, text=True, timeout=60)
        self.assertIn(f"keeps its memory in {server.data_dir}", done.stderr)
        self.assertFalse(self.data.exists())

    def test_the_doctor_compares_what_agents_did_with_what_the_memory_knows(self):
        self.serve()
        self.orvane("setup", "--yes")
        sessions = self.home / ".claude/projects/-here"
        (sessions / "memory").mkdir(parents=True)
        (sessions / "memory/notes.md").write_text("Ask before you deploy.")
        long_prompt = json.dumps({"type": "queue-operation", "content": '"cwd":"/srv"' * 10_000})
        for name, directory in [("a", self.directory), ("b", self.directory), ("c", "/elsewhere")]:
            (sessions / f"{name}.jsonl").write_text(f"{long_prompt}\n{json.dumps({'cwd': directory})}\n")
        os.utime(sessions / "a.jsonl", (1, 1))

        def report(*options):
            report = json.loads(self.orvane("doctor", "--json", *options))
            return report["rows"], {finding["name"] for finding in report["findings"]}, report["native_memory"]

        row = {"agent": "claude-code", "local_total": 2, "local_recent": 1, "captured": 0, "uncaptured": True,
               "mixed_capture_sessions": None}
        memory = {"agent": "claude-code", "path": str(sessions / "memory"), "file_count": 1, "status": "not excluded"}
        self.assertEqual(report(), ([row], {"codex-trust", "nothing-captured"}, [memory]))
        self.assertEqual(report("--since-days", "0")[0], [row | {"local_recent": 2}])
        self.assertEqual(report("--project", "mistyped")[1], {"codex-trust", "project-unknown"})

        marker = pathlib.Path(self.directory, ".orvane.toml")
        marker.write_text(f"[capture]\nignore_paths = ['{sessions}/memory']\n")
        self.assertEqual(report()[2], [memory | {"status": "excluded"}])
        marker.unlink()
        event = json.dumps({"session_id": "b", "cwd": self.directory, "prompt": "Deploy"})
        self.orvane(command=f"echo '{event}' | {harness.PROGRAM} hook --agent claude-code --event user-prompt")
        self.assertEqual(report()[:2], ([row | {"captured": 1, "uncaptured": False, "mixed_capture_sessions": 0}], {"codex-trust"}))

        (self.home / ".claude/plugins").mkdir()
        (self.home / ".claude/plugins/installed_plugins.json").write_text(json.dumps(
            {"version": 2, "plugins": {"orvane@orvane": [{"scope": "user", "version": "0.0.1"}]}}))
        (self.home / ".claude/settings.json").write_text('{"enabledPlugins": {"orvane@orvane": true}}')
        self.assertEqual(report()[1], {"codex-trust", "plugin-version", "skills-beside-plugin", "tools-beside-plugin"})

    def test_only_its_owner_can_use_the_page(self):
        page = subprocess.Popen([harness.PROGRAM, "setup", "--web", "--no-open", "--no-service"], env=self.environment(),
                                stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, text=True)
        self.addCleanup(lambda: (page.kill(), page.wait(), page.stdout.close()))
        address = next(line.strip() for line in page.stdout if "/s/" in line)
        url = urllib.parse.urlsplit(address)
        origin = f"http://{url.netloc}"

        def ask(path, body=None, **headers):
            connection = http.client.HTTPConnection(url.netloc, timeout=30)
            headers = {name.replace("_", "-"): value for name, value in headers.items()}
            connection.request("GET" if body is None else "POST", path, body and json.dumps(body), headers)
            answer = connection.getresponse()
            content = answer.read().decode()
            connection.close()
            return answer.status, content

        token = json.loads(ask(url.path + "plan")[1])["csrf"]
        sent = {"content_type": "application/json", "origin": origin, "x_orvane_setup": token}
        choice = {"agents": ["codex"]}
        for status, path, body, headers in [
            (404, "/", None, {}),
            (404, url.path[:-2] + "x/", None, {}),
            (403, url.path, None, {"host": "evil.example"}),
            (403, url.path + "apply", choice, {**sent, "origin": "http://evil.example"}),
            (403, url.path + "apply", choice, {**sent, "x_orvane_setup": token[1:] + "0"}),
            (400, url.path + "apply", {"agents": ["nobody"]}, sent),
        ]:
            self.assertEqual(ask(path, body, **headers)[0], status, (path, headers))
        self.assertFalse((self.home / ".codex").exists())

        self.assertEqual(ask(url.path + "apply", choice, **sent)[0], 202)
        while not (progress := json.loads(ask(url.path + "progress?from=0")[1]))["done"]:
            time.sleep(0.05)
        self.assertTrue(progress["ok"], progress)
        self.assertIn("serve --transport http", progress["start"])  # nothing runs it here
        self.assertTrue((self.home / ".codex/hooks.json").exists())
        self.assertNotIn("{{", re.sub(r"<script.*", "", ask(url.path)[1], flags=re.S))
        self.assertEqual(ask(url.path + "finish", {}, **sent)[0], 204)
        self.assertEqual(page.wait(10), 0)


if __name__ == "__main__":
    unittest.main()
