import http.server
import json
import os
import socket
import subprocess
import threading
import unittest

import harness

INITIALIZE = {"protocolVersion": "2025-06-18", "capabilities": {}, "clientInfo": {"name": "test", "version": "1"}}
STATUS = {"name": "memory_status"}


class Bridge:
    """An agent's end of `orvane mcp-bridge`."""

    def __init__(self, test, *options, **variables):
        self.process = subprocess.Popen(
            [harness.PROGRAM, "mcp-bridge", *options], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
            stderr=subprocess.PIPE, text=True, cwd=test.directory, env=harness.environment(test.directory, **variables))
        test.addCleanup(self.close)
        self.last_id = 0

    def send(self, method, params):
        self.last_id += 1
        message = {"jsonrpc": "2.0", "id": self.last_id, "method": method, "params": params}
        self.process.stdin.write(json.dumps(message) + "\n")
        self.process.stdin.flush()
        return self.last_id

    def receive(self):
        return json.loads(self.process.stdout.readline())

    def ask(self, method, params):
        number = self.send(method, params)
        answer = self.receive()
        assert answer["id"] == number, answer
        return answer.get("result") or answer["error"]

    def close(self):
        """Returns the exit status, and what was printed beside the protocol."""
        if not self.process.stdin.closed:
            self.rest, self.errors = self.process.communicate(timeout=30)
        return self.process.returncode, self.rest + self.errors


class Upstream(http.server.BaseHTTPRequestHandler):
    """A server whose tool `wait` only answers once `go` was called."""

    protocol_version = "HTTP/1.1"
    gone = threading.Event()
    headers_seen = []

    def do_POST(self):
        message = json.loads(self.rfile.read(int(self.headers["content-length"])))
        self.headers_seen.append(self.headers)
        tool = message.get("params", {}).get("name")
        if tool == "wait":
            self.gone.wait(30)
        if tool == "go":
            self.gone.set()
        body = json.dumps({"jsonrpc": "2.0", "id": message.get("id"), "result": {"tool": tool}}).encode()
        self.send_response(200)
        self.send_header("content-type", "application/json")
        self.send_header("content-length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        body = f"{self.path.split('?')[0]}: 2 messages for {self.headers['x-memory-actor-session-id']}".encode()
        self.send_response(200)
        self.send_header("content-type", "text/plain")
        self.send_header("x-orvane-context", "1")
        self.send_header("content-length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, *_):
        pass


class BridgeTest(harness.TestCase):
    def start_upstream(self):
        upstream = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Upstream)
        threading.Thread(target=upstream.serve_forever, daemon=True).start()
        self.addCleanup(upstream.server_close)
        self.addCleanup(upstream.shutdown)
        return f"http://127.0.0.1:{upstream.server_port}"

    def check(self, bridge):
        self.assertEqual(bridge.ask("initialize", INITIALIZE)["serverInfo"]["name"], "orvane")
        self.assertIn("memory_status", [tool["name"] for tool in bridge.ask("tools/list", {})["tools"]])
        self.assertIn("counts", bridge.ask("tools/call", STATUS)["content"][0]["text"])

    def test_serves_an_agent_until_it_leaves(self):
        server = self.start_server()
        bridge = Bridge(self, "--no-session-id", "--server-url", server.url)
        self.check(bridge)
        self.assertEqual(bridge.close(), (0, ""))

        core = Bridge(self, "--no-session-id", "--server-url", server.url, "--tool-profile", "core")
        self.assertNotIn("memory_status", [tool["name"] for tool in core.ask("tools/list", {})["tools"]])
        self.assertEqual(core.ask("tools/call", STATUS)["message"],
                         "tool 'memory_status' is not enabled in MCP tool profile 'core'")

    @unittest.skipUnless(os.geteuid() == 0, "only root can be somebody else")
    def test_a_stranger_who_takes_the_port_later_hears_nothing(self):
        server = self.start_server(port=harness.free_port())
        bridge = Bridge(self, "--no-session-id", "--server-url", server.url)
        self.check(bridge)
        server.stop()
        os.seteuid(12345)
        stranger = socket.create_server(("127.0.0.1", server.port))
        os.seteuid(0)
        with stranger:
            self.assertIn("belongs to another user (12345)", bridge.ask("tools/call", STATUS)["message"])
            stranger.setblocking(False)
            self.assertRaises(BlockingIOError, stranger.accept)

    def test_asks_at_once_and_says_where_the_agent_works(self):
        url = self.start_upstream()
        with open(os.path.join(self.directory, ".orvane.toml"), "w") as marker:
            marker.write('project = "my api"\n')
        bridge = Bridge(self, CLAUDE_CODE_SESSION_ID="s1", ORVANE_SERVER_URL=url)
        slow, fast = (bridge.send("tools/call", {"name": tool}) for tool in ("wait", "go"))
        self.assertEqual({bridge.receive()["id"] for _ in range(2)}, {slow, fast})
        for headers in Upstream.headers_seen:
            told = [headers[f"x-memory-actor-{name}"] for name in ("session-id", "fallback-workspace", "fallback-project")]
            self.assertEqual(told, ["s1", "default", "my%20api"])

    def test_follows_its_agent_into_a_new_session(self):
        bridge = Bridge(self, CLAUDE_CODE_SESSION_ID="s1", ORVANE_SERVER_URL=self.start_upstream())
        bridge.ask("tools/call", STATUS)
        os.makedirs(os.path.join(self.directory, ".claude/sessions"))
        with open(os.path.join(self.directory, f".claude/sessions/{os.getpid()}.json"), "w") as session:
            session.write('{"sessionId": "s2"}')
        bridge.ask("tools/call", STATUS)
        self.assertEqual([headers["x-memory-actor-session-id"] for headers in Upstream.headers_seen][-2:], ["s1", "s2"])

    def test_tells_a_running_session_of_its_mail(self):
        bridge = Bridge(self, "--channel", "inbox", CLAUDE_CODE_SESSION_ID="s1", ORVANE_SERVER_URL=self.start_upstream())
        self.assertEqual(bridge.ask("initialize", INITIALIZE)["capabilities"], {"experimental": {"claude/channel": {}}})
        self.assertEqual(bridge.receive(), {  # after five seconds
            "jsonrpc": "2.0", "method": "notifications/claude/channel",
            "params": {"content": "/handoff: 2 messages for s1", "meta": {}}})
        self.assertEqual(bridge.close(), (0, ""))
        plain = self.run_program("mcp-bridge", "--channel", "inbox", "--no-session-id")
        self.assertIn("--channel inbox needs a session-aware Claude Code bridge", plain.stderr)

    def test_sends_the_token(self):
        server = self.start_server(ORVANE_AUTH_TOKEN="secret")
        without = self.run_program("mcp-bridge", "--no-session-id", "--server-url", server.url)
        self.assertEqual((without.returncode, without.stdout), (1, ""))
        self.assertIn(f"connecting the MCP bridge to {server.url}/mcp: the server answered 401 Unauthorized: "
                      "the server wants to know who asks", without.stderr)
        with_token = Bridge(self, "--server-url", server.url, ORVANE_AUTH_TOKEN="secret", CLAUDE_CODE_SESSION_ID="s1")
        self.check(with_token)

    def test_is_known_by_the_latest_sign_in(self):
        data_dir = os.path.join(self.directory, ".local/share/orvane")
        os.makedirs(data_dir)

        def sign_in(token):
            with open(os.path.join(data_dir, "auth.json"), "w") as file:
                json.dump({"oidc": {"type": "oauth", "access": token, "refresh": "r", "expires": 2**50, "issuer": "i",
                                    "client_id": "c", "token_endpoint": "http://127.0.0.1:1"}}, file)

        sign_in("first")
        bridge = Bridge(self, "--no-session-id", ORVANE_SERVER_URL=self.start_upstream())
        bridge.ask("tools/call", STATUS)
        sign_in("second")
        bridge.ask("tools/call", STATUS)
        self.assertEqual([headers["authorization"] for headers in Upstream.headers_seen][-2:],
                         ["Bearer first", "Bearer second"])

    def test_survives_restarts(self):
        server = self.start_server(port=harness.free_port())
        bridge = Bridge(self, "--no-session-id", "--server-url", server.url)
        self.check(bridge)
        # A stateful server wants a session, and forgets it when it ends.
        for options in (("--http-stateful",), ("--http-stateful",), ()):
            server.stop()
            down = bridge.ask("tools/call", STATUS)
            self.assertEqual(down["code"], -32603)
            self.assertIn("upstream MCP request failed: connecting to", down["message"])
            server = self.start_server(*options, port=server.port)
            self.assertIn("counts", bridge.ask("tools/call", STATUS)["content"][0]["text"])
        self.assertEqual(bridge.close(), (0, ""))

    def test_tells_that_there_is_no_server(self):
        server = self.start_server(port=harness.free_port())
        server.stop()
        for words in (("mcp-bridge", "--no-session-id"), ("call", "memory_status")):
            result = self.run_program(*words, ORVANE_SERVER_URL=server.url)
            self.assertEqual((result.returncode, result.stdout), (1, ""))
            self.assertIn(f"could not reach the orvane server at {server.url}/mcp: ", result.stderr)


class CallTest(harness.TestCase):
    def test_calls_one_tool(self):
        server = self.start_server()

        def call(*words):
            result = self.run_program("call", *words, ORVANE_SERVER_URL=server.url)
            return result.returncode, result.stdout, result.stderr

        status, output, errors = call("memory_status")
        self.assertEqual((status, errors), (0, ""))
        self.assertIn("counts", json.loads(output))
        self.assertIn("memory_status", [tool["name"] for tool in json.loads(call()[1])])
        self.assertEqual(call("memory_status", '{"project":5}'),
                         (1, "", "failed to deserialize parameters: invalid type: integer `5`, expected a string (at `project`)\n"))
        self.assertEqual(call("nothing"), (1, "", "Error: tool not found\n"))

        # In a checkout, the call is about its project.
        with open(os.path.join(self.directory, ".orvane.toml"), "w") as marker:
            marker.write('project = "api"\n')
        self.assertIn("project 'api' not found in workspace 'default'", call("memory_status")[2])
        self.assertEqual(call("memory_status", '{"project":"scratch"}')[0], 0)

    def test_goes_to_no_other_server_than_the_checkout_wants(self):
        with open(os.path.join(self.directory, ".orvane.toml"), "w") as marker:
            marker.write('server = "work"\n')
        self.assertIn("selects server profile `work`, which was refused (rejected-unknown-profile); nothing was sent",
                      self.run_program("call").stderr)


if __name__ == "__main__":
    unittest.main()
