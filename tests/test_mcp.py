import json
import http.client
import signal
import subprocess
import unittest

import harness

INITIALIZE = {"jsonrpc": "2.0", "id": 0, "method": "initialize", "params": {
    "protocolVersion": "2025-06-18", "capabilities": {}, "clientInfo": {"name": "test", "version": "1"}}}
STATUS = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": "memory_status"}}


def counts(answer):
    return json.loads(answer["result"]["content"][0]["text"])["counts"]


class HttpTest(harness.TestCase):
    def test_each_request_stands_alone(self):
        server = self.start_server()
        status, headers, answer = server.request("POST", "/mcp", INITIALIZE)
        self.assertEqual((status, answer["result"]["protocolVersion"]), (200, "2025-06-18"))
        self.assertNotIn("mcp-session-id", headers)
        self.assertEqual(counts(server.request("POST", "/mcp/", STATUS)[2])["pages_all"], 0)
        self.assertEqual(server.request("GET", "/mcp")[0], 405)
        for body, content_type, expected in ((b"{", "application/json", 400), (b"{}", "text/plain", 415)):
            self.assertEqual(server.request("POST", "/mcp", body, {"content-type": content_type})[0], expected)
        for foreign in ({"host": "evil.example"}, {"origin": "http://evil.example"}):
            self.assertEqual(server.request("POST", "/mcp", STATUS, foreign)[0], 403)

    def test_sessions(self):
        server = self.start_server("--http-stateful")
        self.assertEqual(server.request("POST", "/mcp", STATUS)[0], 400)
        session = {"mcp-session-id": server.request("POST", "/mcp", INITIALIZE)[1]["mcp-session-id"]}
        status, headers, event = server.request("POST", "/mcp", STATUS, session)
        self.assertEqual((status, headers["content-type"]), (200, "text/event-stream"))
        self.assertEqual(counts(json.loads(event.removeprefix(b"data: ")))["pages_all"], 0)

        listening = http.client.HTTPConnection("127.0.0.1", server.port, timeout=30)
        listening.request("GET", "/mcp", headers={"accept": "text/event-stream", **session})
        stream = listening.getresponse()
        self.assertEqual(stream.status, 200)
        self.assertEqual(server.request("DELETE", "/mcp", headers=session)[0], 204)
        self.assertEqual(server.request("POST", "/mcp", STATUS, session)[0], 404)
        self.assertEqual(server.stop(), 0)
        self.assertEqual(stream.read(), b"")
        self.assertNotIn("grace period", "".join(server.log))


class StdioTest(harness.TestCase):
    def start(self):
        process = subprocess.Popen([harness.PROGRAM, "--data-dir", self.directory, "serve"], text=True,
                                   stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.PIPE,
                                   env=harness.environment(self.directory))
        self.addCleanup(process.kill)
        return process

    def test_serves_until_the_client_leaves(self):
        process = self.start()
        output, log = process.communicate("".join(json.dumps(m) + "\n" for m in (INITIALIZE, STATUS)) + "nonsense", 30)
        answers = {answer["id"]: answer for answer in map(json.loads, output.splitlines())}
        self.assertEqual(answers[0]["result"]["serverInfo"]["name"], "orvane")
        self.assertEqual(counts(answers[1])["pages_all"], 0)
        self.assertEqual(answers[None]["error"]["code"], -32700)
        self.assertEqual(process.returncode, 0)
        self.assertNotIn("shutdown", log)

    def test_ends_on_a_signal(self):
        for message, expected in (("", "before a client connected"), (json.dumps(INITIALIZE) + "\n", "stopping the stdio")):
            process = self.start()
            while "ready on stdio" not in process.stderr.readline():
                pass
            if message:
                process.stdin.write(message)
                process.stdin.flush()
                process.stdout.readline()
            process.send_signal(signal.SIGINT)
            self.assertIn(expected, process.communicate(timeout=30)[1])
            self.assertEqual(process.returncode, 0)


if __name__ == "__main__":
    unittest.main()
