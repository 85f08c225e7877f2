"""`orvane status`: whether memory works, what waits, and what to do."""

import json
import pathlib
import subprocess
import tempfile
import unittest

import harness


class StatusTest(unittest.TestCase):
    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.data = pathlib.Path(folder.name) / "data"
        self.data.mkdir(mode=0o700)

    def status(self, url, *options, **variables):
        done = subprocess.run([harness.PROGRAM, "--data-dir", self.data, "status", *options], capture_output=True, text=True,
                              timeout=30, env=harness.environment(self.data, ORVANE_SERVER_URL=url, **variables))
        self.assertEqual(done.stderr, "")
        return done.returncode, done.stdout

    def test_a_server_tells_how_it_is(self):
        server = harness.Server(self.data)
        self.addCleanup(server.stop)
        server.request("POST", "/admin/write-page", {"workspace": "default", "project": "p", "path": "a.md", "body": "x"})
        server.request("POST", "/admin/write-page", {"workspace": "default", "project": "p", "path": "a.md", "body": "y"})
        code, text = self.status(server.url)
        self.assertEqual(code, 0)
        self.assertRegex(text, rf"^✓ memory works: orvane \S+ answers at {server.url}\n")
        self.assertRegex(text, r"stored: +pages 1, sessions 0, events of agents 0")
        self.assertRegex(text, r"waiting: +nothing\n")
        self.assertNotIn("✗", text)

        stray = next((self.data / "wiki").rglob("a.md")).with_name("link.md")
        stray.symlink_to("/etc/hostname")
        server.request("POST", "/admin/commit", {"message": "look"})
        code, text = self.status(server.url, "--json")
        report = json.loads(text)
        self.assertEqual((code, report["counts"]["pages_latest"], report["server_unreachable"], report["spool"]["pending"]),
                         (0, 1, False, 0))
        self.assertEqual(report["bind"], "127.0.0.1:0", "as the command line said")
        self.assertEqual([(f["name"], f["weight"]) for f in report["findings"]], [("file-left-out", "hint")])
        self.assertIn(str(stray), report["findings"][0]["text"])

    def test_monitoring_reads_the_counts(self):
        server = harness.Server(self.data)
        self.addCleanup(server.stop)
        event = {"hook_event_name": "UserPromptSubmit", "session_id": "s", "cwd": str(self.data), "prompt": "hello"}
        server.request("POST", "/hook?event=user-prompt-submit&agent=claude-code", event)
        status, headers, text = server.request("GET", "/admin/metrics")
        self.assertEqual((status, headers["content-type"]), (200, "text/plain; version=0.0.4; charset=utf-8"))
        lines = text.decode().splitlines()
        self.assertIn('orvane_hook_admissions_total{result="accepted"} 1', lines)
        families = [line.split()[2] for line in lines if line.startswith("# TYPE")]
        self.assertEqual(len(families), len(set(families)))
        for line in lines:
            self.assertRegex(line, r'^(# (HELP|TYPE) orvane_\w+ .+|orvane_\w+(\{\w+="[\w-]+"\})? \d+)$')

    def test_without_a_server_the_files_tell(self):
        url = f"http://127.0.0.1:{harness.free_port()}"
        subprocess.run([harness.PROGRAM, "--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "session-start"],
                       input=json.dumps({"session_id": "s", "cwd": str(self.data)}), text=True, timeout=30, check=True,
                       capture_output=True, env=harness.environment(self.data, ORVANE_SERVER_URL=url))
        code, text = self.status(url)
        self.assertEqual(code, 1)
        self.assertRegex(text, r"waiting: +1 event on this machine")
        self.assertRegex(text, rf"data: +{self.data} holds no database yet")
        self.assertRegex(text, r"No server answers at .*\n +\S*orvane .*serve --transport http\n")
        code, text = self.status(url, "--json")
        report = json.loads(text)
        self.assertEqual((code, report["server_unreachable"], report["spool"]["pending"]), (1, True, 1))


if __name__ == "__main__":
    unittest.main()
