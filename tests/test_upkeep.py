"""The wiki looks after itself: what nobody reads is forgotten, and the database stays small."""

import contextlib
import json
import os
import pathlib
import sqlite3
import unittest

import harness

DAY = 24 * 3600 * 1_000_000


class UpkeepTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.data = pathlib.Path(self.directory, "data")
        self.data.mkdir(mode=0o700)

    def write(self, server, path, body, tier="episodic"):
        status, _, answer = server.request("POST", "/admin/write-page", {
            "workspace": "default", "project": "api", "path": path, "body": body, "tier": tier})
        self.assertEqual(status, 200, answer)

    def ask(self, statement):
        with contextlib.closing(sqlite3.connect(self.data / "db/memory.sqlite", timeout=30)) as database, database:
            return database.execute(statement).fetchall()

    def run_command(self, server, *words, status=0):
        done = self.run_program(*words, ORVANE_SERVER_URL=server.url)
        self.assertEqual(done.returncode, status, done.stderr)
        return done.stdout if status == 0 else done.stderr

    def sweep(self, server, *words):
        return json.loads(self.run_command(server, "forget-sweep", "--workspace", "default", "--project", "api", *words))

    def test_a_person_looks_before_the_sweep_forgets(self):
        server = self.start_server()
        self.write(server, "old.md", "An old story")
        self.write(server, "new.md", "A new one")
        self.ask(f"UPDATE pages SET updated_at = updated_at - {200 * DAY} WHERE path = 'old.md'")
        preview = self.sweep(server, "--dry-run")
        self.assertEqual([(p["path"], p["deleted"]) for p in preview["evicted"]], [("old.md", False)])
        self.assertEqual([(p["path"], p["deleted"]) for p in self.sweep(server)["evicted"]], [("old.md", True)])
        self.assertEqual(self.sweep(server)["evicted"], [])

        checkpoints = json.loads(self.run_command(server, "checkpoints", "--json"))
        self.assertEqual(checkpoints[0]["summary"], "forget-sweep")
        self.run_command(server, "restore-page", "--workspace", "default", "--project", "api", "--path", "old.md",
                         "--from", checkpoints[1]["short_oid"])
        self.assertEqual(self.sweep(server)["evicted"], [])
        self.assertIn("An old story", self.run_command(server, "read-page", "--workspace", "default", "--project", "api",
                                                       "--path", "old.md"))

    def test_the_server_forgets_by_itself_once_a_day(self):
        server = self.start_server()
        self.write(server, "old.md", "An old story")
        server.stop()
        self.ask(f"UPDATE pages SET updated_at = updated_at - {200 * DAY}")
        self.ask("INSERT INTO maintenance_scheduler_state (job, last_success_at) VALUES ('forget_sweep', 1), ('rule_lint', 1)")
        self.start_server(ORVANE_MAINTENANCE__ENABLED="true")
        self.wait_until(lambda: not self.ask("SELECT job FROM maintenance_scheduler_state WHERE last_success_at = 1"))
        self.assertEqual(self.ask("SELECT path FROM pages WHERE is_latest = 1 AND path = 'old.md'"), [])
        reports = [report.read_text() for report in self.data.glob("wiki/*/*/_lint/report.md")]
        self.assertNotIn("old.md", "".join(reports), "nobody can do anything about a page that is gone")

    def test_the_disk_gets_its_space_back(self):
        server = self.start_server()
        self.assertEqual(server.request("GET", "/admin/compact")[2]["state"], "idle")
        for i in range(30):
            self.write(server, f"{i}.md", os.urandom(20_000).hex())
        for i in range(30):
            server.request("POST", "/admin/delete-page", {"workspace": "default", "project": "api", "path": f"{i}.md"})
        self.assertIn("orvane compact --confirm", self.run_command(server, "compact", status=1))
        self.assertRegex(self.run_command(server, "compact", "--confirm"), r"^Compacted: .* → .* \(.* MiB reclaimed\)\.\n$")
        job = server.request("GET", "/admin/compact")[2]
        self.assertEqual((job["job_id"], job["state"], job["error"]), ("compact-1", "succeeded", None))
        self.assertEqual(job["previous_duration_ms"], job["elapsed_ms"])
        self.assertEqual(server.request("POST", "/admin/compact", {"confirm": True, "background": True})[0], 202)
        self.assertIn("No superseded ledger versions", self.run_command(server, "reclaim-ledger-versions"))

    def test_imported_sessions_get_the_times_of_their_transcripts(self):
        server = self.start_server()
        session = "11111111-2222-4333-8444-555555555555"
        body = json.dumps({"session_id": session, "cwd": self.directory, "hook_event_name": "SessionStart"})
        self.run_program("hook", "--agent", "claude-code", "--event", "session-start", stdin=body,
                         ORVANE_SERVER_URL=server.url)
        transcript = pathlib.Path(self.directory, ".claude/projects/x", f"{session}.jsonl")
        transcript.parent.mkdir(parents=True)
        transcript.write_text("".join(json.dumps({
            "type": "user", "uuid": str(day), "cwd": self.directory, "timestamp": f"2026-01-0{day}T10:00:00Z",
            "message": {"content": "Go on"}}) + "\n" for day in (1, 2, 3)))
        preview = self.run_command(server, "repair-backfill-timestamps")
        self.assertIn("1 session(s) would be repaired, 0 skipped", preview)
        self.assertIn("-> 2026-01-01T10:00:00Z .. open", preview)
        self.assertIn("1 session(s) repaired", self.run_command(server, "repair-backfill-timestamps", "--confirm"))
        self.assertIn("skipped (unchanged): 1", self.run_command(server, "repair-backfill-timestamps", "--confirm"))


if __name__ == "__main__":
    unittest.main()
