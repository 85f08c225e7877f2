"""Whose key goes where: somebody works alone, joins a team and leaves it again, on one machine."""

import http.client
import http.server
import json
import pathlib
import subprocess
import threading
import unittest

import harness


class Door(http.server.BaseHTTPRequestHandler):
    """Stands before a server and writes down by which credentials it was asked, and what it refused."""

    protocol_version = "HTTP/1.1"

    def do_GET(self):
        door = self.server
        token = self.headers.get("authorization")
        if token:
            door.tokens.add(token.removeprefix("Bearer "))
        inner = http.client.HTTPConnection("127.0.0.1", door.port, timeout=30)
        body = self.rfile.read(int(self.headers.get("content-length", 0)))
        inner.request(self.command, self.path, body, {**self.headers, "host": f"127.0.0.1:{door.port}"})
        answer = inner.getresponse()
        content = answer.read()
        if answer.status == 401 and token:
            door.refused.append(f"{self.command} {self.path}")
        self.send_response(answer.status)
        for name in ("content-type", "x-orvane-context", "mcp-session-id"):
            if value := answer.headers.get(name):
                self.send_header(name, value)
        self.send_header("content-length", str(len(content)))
        self.end_headers()
        self.wfile.write(content)
        inner.close()

    do_POST = do_DELETE = do_GET

    def log_message(self, *_):
        pass


class CredentialsTest(harness.TestCase):
    def open_door(self, name, token):
        server = self.start_server(data=f"server-{name}", ORVANE_AUTH_TOKEN=token)
        door = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Door)
        door.port, door.tokens, door.refused = server.port, set(), []
        door.url = f"http://127.0.0.1:{door.server_port}"
        threading.Thread(target=door.serve_forever, daemon=True).start()
        self.addCleanup(door.server_close)
        self.addCleanup(door.shutdown)
        return door

    def orvane(self, *words, **variables):
        done = self.run_program(*words, **variables)
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)

    def session_of(self, agent, settings, **variables):
        """What the agent runs when a session begins."""
        hooks = json.loads((self.home / settings).read_text())["hooks"]["SessionStart"]
        event = json.dumps({"session_id": agent, "cwd": self.directory, "hook_event_name": "SessionStart", "source": "startup"})
        done = subprocess.run(["sh", "-c", hooks[0]["hooks"][0]["command"]], input=event, capture_output=True, text=True,
                              check=True, env=harness.environment(self.directory, **variables))
        self.assertEqual(done.stderr, "")
        self.assertEqual(harness.waiting_events(self.data), [])

    def tools_of(self, **variables):
        entry = json.loads((self.home / ".claude.json").read_text())["mcpServers"]["orvane"]
        messages = [{"id": 1, "method": "initialize", "params": {"protocolVersion": "2025-06-18", "capabilities": {}}},
                    {"id": 2, "method": "tools/list", "params": {}}]
        done = subprocess.run([entry["command"], *entry["args"]], capture_output=True, text=True, check=True,
                              input="".join(json.dumps({"jsonrpc": "2.0", **each}) + "\n" for each in messages),
                              env=harness.environment(self.directory, CLAUDE_CODE_SESSION_ID="1", **variables))
        self.assertIn("memory_query", done.stdout)

    def test_who_joins_a_team_and_leaves_it_has_working_tools_and_gives_no_key_away(self):
        self.home = pathlib.Path(self.directory)
        self.data = self.home / ".local/share/orvane"
        self.orvane("init")
        own = self.open_door("own", (self.data / "auth-tokens/default").read_text())
        team = self.open_door("team", "key-of-the-team")
        config = self.data / "config.toml"
        config.write_text(config.read_text().replace("127.0.0.1:49374", f"127.0.0.1:{own.server_port}"))

        def work(**variables):
            self.session_of("claude", ".claude/settings.json", **variables)
            self.session_of("codex", ".codex/hooks.json", **variables)
            self.tools_of(**variables)
            for words in ["status"], ["doctor"], ["call", "memory_status"], ["recent"]:
                self.orvane(*words, **variables)

        def connect(*options, **variables):
            self.orvane("install-hooks", "--agent", "claude-code", "--apply", *options, **variables)
            self.orvane("install-mcp", "--client", "claude-code", "--apply", *options[:2], **variables)

        self.orvane("install-hooks", "--agent", "codex", "--apply")
        connect()
        work()
        self.assertEqual(team.tokens, set())
        connect("--server-url", team.url, "--auth-token", "key-of-the-team")
        work(ORVANE_SERVER_URL=team.url)
        work()  # as from a desktop icon, which knows no variables
        connect("--server-url", own.url)
        self.assertEqual(team.tokens, {"key-of-the-team"})
        team.tokens.clear()
        work()
        self.assertEqual(team.tokens, set())
        self.assertEqual(own.tokens, {(self.data / "auth-tokens/default").read_text()})
        self.assertEqual((own.refused, team.refused), ([], []))


if __name__ == "__main__":
    unittest.main()
