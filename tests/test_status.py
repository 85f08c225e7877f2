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
        return subprocess.run([harness.PROGRAM, "--data-dir", self.data, "status", *options], capture_output=True, text=True,
                              timeout=30, env=harness.environment(self.data, ORVANE_SERVER_URL=url, **variables))

    def test_a_server_tells_how_it_is(self):
        server = harness.Server(self.data)
        self.addCleanup(server.stop)
        for body in ["[[b]]", "[[b]] and more"]:
            server.request("POST", "/admin/write-page", {"workspace": "default", "project": "p", "path": "a.md", "body": body})
        done = self.status(server.url)
        self.assertEqual((done.returncode, done.stderr), (0, ""))
        self.assertRegex(done.stdout, r"^orvane \S+ \(server\)\norvane \S+ \(client\)\n")
        for line in ["  pages:        1 (all versions: 2)", "  fts:          pages 1/1; observations 0/0",
                     "  links:        1 latest-page links (unresolved: 1, stale: 0)", "    embedding: disabled",
                     "  auth:         none (loopback) — fix: `orvane auth enable`"]:
            self.assertIn(line + "\n", done.stdout)
        self.assertIn("✗ No agent reports to orvane.", done.stdout)
        subprocess.run([harness.PROGRAM, "--data-dir", self.data, "install-hooks", "--agent", "claude-code", "--server-url", server.url,
                        "--apply"], env=harness.environment(self.data), check=True, capture_output=True)
        self.assertTrue(self.status(server.url).stdout.endswith("✓ Memory works.\n"))

        stray = next((self.data / "wiki").rglob("a.md")).with_name("link.md")
        stray.symlink_to("/etc/hostname")
        server.request("POST", "/admin/commit", {"message": "look"})
        report = json.loads(self.status(server.url, "--json").stdout)
        self.assertEqual((report["counts"]["pages_latest"], report["derived"]["links_from_latest_pages"], report["spool"]["pending"]),
                         (1, 1, 0))
        self.assertEqual(report["auth_posture"], {"posture": "none_loopback", "fix": "orvane auth enable"})
        self.assertEqual(report["bind"], "127.0.0.1:0", "as the command line said")
        self.assertEqual([(f["name"], f["weight"]) for f in report["findings"]],
                         [("no-tools", "hint"), ("file-left-out", "hint")])
        self.assertIn(str(stray), report["findings"][1]["text"])
        doctor = subprocess.run([harness.PROGRAM, "--data-dir", self.data, "doctor"], capture_output=True, text=True, timeout=30,
                                env=harness.environment(self.data, ORVANE_SERVER_URL=server.url))
        self.assertIn(report["findings"][1]["text"], doctor.stdout)

        with open(self.data / "config.toml", "a", encoding="utf-8") as file:
            file.write("consolidate_on_session_end = true\n")
        self.assertRegex(self.status(server.url).stdout,
                         r"the settings from before .*\n    kill \d+; sleep 2; .* serve .*--bind 127.0.0.1:0")

    def test_who_did_what(self):
        server = harness.Server(self.data)
        self.addCleanup(server.stop)
        for number in range(3):
            server.request("POST", "/admin/write-page",
                           {"workspace": "default", "project": "p", "path": f"{number}.md", "body": "x"})
        read = lambda query="": server.request("GET", "/admin/audit-log" + query)
        _, _, log = read("?limit=2&op=create_page")
        self.assertEqual([event["page_path"] for event in log["events"]], ["2.md", "1.md"])
        _, _, older = read(f"?project=p&op=create_page&before_id={log['events'][-1]['id']}")
        self.assertEqual([event["page_path"] for event in older["events"]], ["0.md"])
        self.assertEqual(read("?workspace=default&project=none")[0], 404)
        self.assertEqual(read("?limit=x")[0], 400)
        self.assertEqual(server.request("GET", "/admin/activity/by-client?since_days=1")[2], {"by_client": []})

    def test_monitoring_reads_the_counts(self):
        server = harness.Server(self.data)
        self.addCleanup(server.stop)
        event = {"hook_event_name": "UserPromptSubmit", "session_id": "s", "cwd": str(self.data), "prompt": "hello"}
        server.request("POST", "/hook?event=user-prompt-submit&agent=claude-code", event)
        status, headers, text = server.request("GET", "/admin/metrics")
        self.assertEqual((status, headers["content-type"]), (200, "text/plain; version=0.0.4; charset=utf-8"))
        lines = text.decode().splitlines()
        self.assertIn('orvane_hook_request_duration_seconds_bucket{le="+Inf"} 1', lines)
        self.assertIn('orvane_hook_admissions_total{result="accepted"} 1', lines)
        families = [line.split()[2] for line in lines if line.startswith("# TYPE")]
        self.assertEqual(len(families), len(set(families)))
        for line in lines:
            self.assertRegex(line, r'^(# (HELP|TYPE) orvane_\w+ .+|orvane_\w+(\{\w+="[\w+.-]+"\})? [\d.e-]+)$')

    def test_without_a_server_the_files_tell(self):
        url = f"http://127.0.0.1:{harness.free_port()}"
        subprocess.run([harness.PROGRAM, "--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "session-start"],
                       input=json.dumps({"session_id": "s", "cwd": str(self.data)}), text=True, timeout=30, check=True,
                       capture_output=True, env=harness.environment(self.data, ORVANE_SERVER_URL=url))
        done = self.status(url)
        self.assertEqual((done.returncode, done.stdout), (1, ""))
        self.assertRegex(done.stderr, r"^local spool \(server unreachable\):\n +pending: +1\n")
        self.assertRegex(done.stderr, rf"data: +{self.data} holds no database yet")
        self.assertRegex(done.stderr, r"No server answers at .*\n +\S*orvane .*serve --transport http\n")
        self.assertIn("could not reach " + url, done.stderr)
        variables = pathlib.Path(self.data, ".config/orvane/env")
        variables.parent.mkdir(parents=True)
        variables.write_text('# for the service\nORVANE_ENABLE_SESSION_MANAGEMENT="1"\n')
        self.assertIn(f"for a variable in {variables}: Invalid argument value: ORVANE_ENABLE_SESSION_MANAGEMENT; 1",
                      self.status(url).stderr)
        variables.unlink()
        done = self.status(url, "--json")
        self.assertEqual((done.returncode, done.stdout), (1, ""))
        self.assertRegex(done.stderr, r'^local spool \(server unreachable\): {"pending":1,"oldest_age_ms":\d+,"retries_total":0,')

    def test_a_server_that_refuses(self):
        server = harness.Server(self.data, ORVANE_AUTH_TOKEN="secret-of-the-server")
        self.addCleanup(server.stop)
        done = self.status(server.url)
        self.assertEqual(done.returncode, 1)
        self.assertIn(f"server reachable at {server.url}, but this request was not authenticated", done.stderr)


if __name__ == "__main__":
    unittest.main()
