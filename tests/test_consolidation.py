import json
import os
import pathlib
import signal
import sqlite3
import subprocess
import unittest
import uuid

import harness
from model_service import ModelService

PAGE = {"title": "The cache expires", "tags": ["cache"], "summary": "Entries of the cache now expire after an hour.",
        "body_markdown": "# The cache expires\n\nEntries expire after an hour, see [[elsewhere:notes/plan|the plan]].",
        "relations": {"fixes": ["../../etc/passwd.md", "gotchas/none.md"]}}


class ConsolidationTest(harness.TestCase):
    """Sessions become pages that a model writes, and nothing is lost while it can't."""

    def start_service(self, *answers):
        service = ModelService(*answers, is_compatible=True)
        self.addCleanup(service.close)
        return service

    def start_server_with(self, service, **variables):
        return self.start_server(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m", ORVANE_LLM_BASE_URL=service.url,
                                 ORVANE_CONSOLIDATE_ON_SESSION_END="true",
                                 **variables)

    def run_session(self, server, prompt="Why does the cache never expire?", directories=()):
        """It asks once, and once more in each of the other directories."""
        session = str(uuid.uuid4())
        asked = [("user-prompt", {"cwd": directory, "prompt": prompt}) for directory in (self.directory, *directories)]
        for event, more in [("session-start", {}), *asked, ("session-end", {"reason": "exit"})]:
            status, _, answer = server.request("POST", f"/hook?event={event}&agent=claude-code",
                                               {"session_id": session, "cwd": self.directory, **more})
            self.assertLess(status, 300, answer)
        return session

    def wait_for(self, server, condition):
        """Returns the state of the queue for which it holds."""
        def find():
            queue = server.request("GET", "/admin/status")[2]["consolidation"]
            return queue if condition(queue) else None

        return self.wait_until(find)

    def page_file(self, session):
        [path] = pathlib.Path(self.directory, "data", "wiki").rglob(f"sessions/{session}.md")
        return path

    def test_a_session_becomes_a_page(self):
        service = self.start_service(PAGE)
        server = self.start_server_with(service)
        session = self.run_session(server)
        self.wait_for(server, lambda queue: queue["completed"] == 1)
        self.assertEqual(service.refused, [])
        self.assertIn("body:\nWhy does the cache never expire?", service.seen[0]["messages"][-1]["content"])

        page = self.page_file(session).read_text()
        self.assertIn("# The cache expires\n\nEntries expire after an hour, see the plan.", page)
        self.assertIn("summary: Entries of the cache now expire after an hour.", page)
        self.assertNotIn("relations", page)
        # The history follows in its own time.
        self.wait_for(server, lambda _: f"consolidate(session {session[:8]}): The cache expires\n" in subprocess.run(
            ["git", "log", "--format=%s"], cwd=os.path.join(server.data_dir, "wiki"), capture_output=True, text=True).stdout)

    def test_the_page_belongs_to_the_project_where_most_was_done(self):
        server = self.start_server_with(self.start_service(PAGE))
        session = self.run_session(server, directories=["/srv/api"] * 4)
        self.wait_for(server, lambda queue: queue["completed"] == 1)
        page = server.request("GET", f"/admin/read-page?workspace=default&project=api&path=sessions/{session}.md")[2]
        self.assertIn("Entries expire after an hour", json.dumps(page))

    def test_what_people_write_while_the_model_thinks_stays(self):
        service = self.start_service("silence", PAGE)
        server = self.start_server_with(service)
        session = self.run_session(server)
        service.waiting.acquire()
        path = self.page_file(session)
        path.write_text(path.read_text() + "\n## My notes\n\nMind the gap.\n")
        server.stop(signal.SIGKILL)  # whoever goes on does so at once

        server = self.start_server_with(service)
        self.wait_for(server, lambda queue: queue["completed"] == 1)
        self.assertIn("Mind the gap.", path.read_text())

    def test_a_model_that_refuses_everything_makes_the_queue_wait(self):
        service = self.start_service((401, {}, b'{"error": {"message": "this key has expired"}}'))
        server = self.start_server_with(service)
        session = self.run_session(server)
        queue = self.wait_for(server, lambda queue: "paused_until" in queue)
        self.assertIn("this key has expired", queue["pause_reason"])
        self.run_session(server)
        queue = self.wait_for(server, lambda queue: queue["pending"] == 2)
        self.assertEqual((len(service.seen), queue["failed"]), (1, 0))
        self.assertIn("1. Why does the cache never expire?", self.page_file(session).read_text())

        service.answers = [PAGE]  # somebody asks, and finds that the key is good again
        call = {"name": "memory_consolidate", "arguments": {"session_id": session}}
        server.request("POST", "/mcp", {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": call},
                       {"accept": "application/json, text/event-stream"})
        self.assertNotIn("paused_until", server.request("GET", "/admin/status")[2]["consolidation"])
        self.run_session(server)
        self.wait_for(server, lambda queue: queue["completed"] == 3)

    def test_the_queue_goes_on_when_somebody_finds_the_model_well(self):
        service = self.start_service((404, {}, b'{"error": {"message": "model not found, try pulling it"}}'), PAGE)
        server = self.start_server_with(service)
        self.run_session(server)
        self.wait_for(server, lambda queue: "paused_until" in queue)
        self.assertEqual(server.request("POST", "/admin/llm-test")[0], 200)
        self.wait_for(server, lambda queue: queue["completed"] == 1)

    def test_the_queue_goes_on_when_the_model_has_answered_others(self):
        service = self.start_service((401, {}, b'{"error": {"message": "this key has expired"}}'))
        server = self.start_server_with(service)
        session = self.run_session(server)
        self.wait_for(server, lambda queue: "paused_until" in queue)
        service.answers = [{"summary": "Looked.", "proposals": [], "rejected_candidates": []}, PAGE]
        self.run_program("auto-improve", "--session-id", session, "--min-observations", 1,
                         "--min-session-duration-secs", 0, ORVANE_SERVER_URL=server.url)
        self.run_session(server)
        self.wait_for(server, lambda queue: queue["completed"] == 2)

    def test_a_greeting_costs_nothing(self):
        service = self.start_service(PAGE)
        server = self.start_server_with(service)
        session = self.run_session(server, "hi")
        self.wait_for(server, lambda queue: queue["completed"] == 1)
        self.assertEqual(service.seen, [])
        self.assertIn("# hi", self.page_file(session).read_text())
        self.run_session(server)
        self.wait_for(server, lambda queue: queue["completed"] == 2)
        self.assertEqual(len(service.seen), 1)

    def test_an_agent_that_answers_for_a_model_is_no_session(self):
        """It has hooks like any other, and its page would be the next question."""
        port = harness.free_port()
        agent = pathlib.Path(self.directory, "agent")
        agent.write_text(f"""#!/bin/sh
for event in session-start user-prompt-submit session-end; do
  echo '{{"session_id": "s'$$'", "workspace_roots": ["'$PWD'"], "prompt": "Read request.md"}}' |
    {harness.PROGRAM} hook --event $event --agent cursor --server-url http://127.0.0.1:{port} >/dev/null
done
cat <<'END'
{json.dumps(PAGE)}
END
""")
        agent.chmod(0o755)
        server = self.start_server(port=port, ORVANE_LLM_PROVIDER="cursor", ORVANE_CURSOR_AGENT=str(agent),
                                   ORVANE_CONSOLIDATE_ON_SESSION_END="true")
        self.run_session(server)
        queue = self.wait_for(server, lambda queue: queue["completed"] == 1)
        self.assertEqual(queue["pending"] + queue["running"], 0)

    def test_old_sessions_get_their_missing_pages(self):
        server = self.start_server()
        sessions = [self.run_session(server) for _ in range(2)]
        server.stop()
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            db.execute("UPDATE sessions SET summary_page_id = NULL, ended_at = ended_at - 2 * 86400 * 1000000")
            db.execute("DELETE FROM pages WHERE path GLOB 'sessions/*'")
        for session in sessions:
            self.page_file(session).unlink()
        server = self.start_server()

        def backfill(*options):
            done = self.run_program("backfill-session-summaries", "--ended-before-days", 1, "--limit", 1, *options,
                                    ORVANE_SERVER_URL=server.url)
            self.assertEqual(done.returncode, 0, done.stderr)
            return json.loads(done.stdout)

        first = backfill()
        self.assertEqual((first["substantive"], first["sample_session_ids"]), (1, sessions[:1]))
        self.assertEqual(backfill("--after", first["next_cursor"])["sample_session_ids"], sessions[1:])
        self.assertEqual([backfill("--confirm")["substantive"] for _ in range(3)], [1, 1, 0])
        for session in sessions:
            self.assertIn("1. Why does the cache never expire?", self.page_file(session).read_text())

    def test_the_queue_goes_on_waiting_after_a_restart_until_the_key_is_mended(self):
        service = self.start_service((401, {}, b'{"error": {"message": "this key has expired"}}'), PAGE)
        server = self.start_server_with(service, LLM_API_KEY="old")
        self.run_session(server)
        until = self.wait_for(server, lambda queue: "paused_until" in queue)["paused_until"]
        server.stop()

        server = self.start_server_with(service, LLM_API_KEY="old")
        self.run_session(server)
        queue = self.wait_for(server, lambda queue: queue["pending"] == 2)
        self.assertEqual((queue["paused_until"], len(service.seen)), (until, 1))
        server.stop()

        server = self.start_server_with(service, LLM_API_KEY="new")
        queue = self.wait_for(server, lambda queue: queue["completed"] == 2)
        self.assertNotIn("paused_until", queue)


if __name__ == "__main__":
    unittest.main()
