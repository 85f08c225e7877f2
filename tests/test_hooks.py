"""Reports events as agents do. The files in payloads/ are what a session of each agent gave to its hooks, shortened."""

import http.client
import json
import os
import pathlib
import signal
import sqlite3
import subprocess
import threading
import unittest
import urllib.parse

import harness


def payloads(agent):
    with open(os.path.join(os.path.dirname(__file__), "payloads", f"{agent}.jsonl"), encoding="utf-8") as file:
        return [json.loads(line) for line in file]


def hook_url(agent, payload, **more):
    return "/hook?" + urllib.parse.urlencode({"event": payload["hook_event_name"], "agent": agent, **more})


class HookTest(harness.TestCase):
    def read(self, server, statement):
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            return db.execute(statement).fetchall()

    def test_a_session_of_claude_code(self):
        server = self.start_server(ORVANE_INGEST__RECORD_TOOL_NAMES="true")
        for payload in payloads("claude-code"):
            status, _, text = server.request("POST", hook_url("claude-code", payload), payload)
            self.assertEqual((status, text), (202, b"queued"), payload)
        self.assertEqual(self.read(server, "SELECT kind, title, body, trust_class FROM observations ORDER BY rowid"), [
            ("session-start", "session-start", "", "model_generated"),
            ("user-prompt", "Where is the cache?", "Where is the cache?", "operator_authored"),
            ("pre-tool-use", "tool file: Read",
             'tool_family: file\ntool_call_id: toolu_1\n---\n{"file_path":"/srv/api/notes.md"}', "model_generated"),
            ("post-tool-use", "tool file: Read",
             "tool_family: file\ntool_call_id: toolu_1\noutcome: unknown\n---\nThe cache lives in db/cache.\n", "tool_result"),
            ("pre-tool-use", "tool non-file: Bash",
             'tool_family: non-file\ntool_call_id: toolu_2\n---\n{"command":"ls /missing","description":"List"}',
             "model_generated"),
            ("post-tool-use", "tool non-file: Bash",
             "tool_family: non-file\ntool_call_id: toolu_2\noutcome: error\n---\n"
             "Exit code 2\nls: cannot access '/missing': No such file or directory", "tool_result"),
            ("pre-tool-use", "tool file: Edit",
             'tool_family: file\ntool_call_id: toolu_3\n---\n{"file_path":"/srv/api/notes.md","old_string":"cache lives",'
             '"new_string":"cache is","replace_all":false}', "model_generated"),
            ("post-tool-use", "tool file: Edit",
             "tool_family: file\ntool_call_id: toolu_3\noutcome: unknown\n---\n"
             "@@ -1,1 +1,1 @@\n-The cache lives in db/cache.\n+The cache is in db/cache.", "tool_result"),
            ("stop", "stop", "", "model_generated"),
            ("session-end", "session-end", "reason: other", "model_generated"),
        ])
        self.assertEqual(self.read(server, "SELECT p.name, p.repo_path, s.agent_kind, s.ended_at IS NOT NULL,"
                                           " s.ended_observation_count FROM sessions s JOIN projects p ON p.id = s.project_id"),
                         [("api", "/srv/api", "claude-code", 1, 10)])

    def test_a_session_of_codex_that_is_sent_again_and_again(self):
        server = self.start_server()
        batch = [{"url": hook_url("codex", payload, ingest_key=f"k{i}"), "body": payload}
                 for i, payload in enumerate(payloads("codex"))]
        outcomes = []
        for _ in range(2):
            status, _, answer = server.request("POST", "/hook/batch", batch)
            self.assertEqual((status, answer["accepted"]), (200, len(batch)))
            self.assertNotIn("accepted_indices", answer)
            outcomes.append({result["outcome"] for result in answer["results"]})
        self.assertEqual(outcomes, [{"stored"}, {"replayed"}])
        self.assertEqual(self.read(server, "SELECT COUNT(*), COUNT(DISTINCT session_id) FROM observations"), [(len(batch), 1)])

    def test_what_was_acknowledged_survives_a_kill(self):
        server = self.start_server()
        acknowledged, answers = set(), threading.Semaphore(0)

        def report(session):
            try:
                for i in range(10000):
                    body = {"session_id": session, "cwd": "/srv/api", "hook_event_name": "UserPromptSubmit", "prompt": f"{session} {i}"}
                    if server.request("POST", hook_url("codex", body), body)[0] == 202:
                        acknowledged.add(body["prompt"])
                        answers.release()
            except (OSError, http.client.HTTPException):
                pass

        threads = [threading.Thread(target=report, args=[f"s{i}"]) for i in range(8)]
        for thread in threads:
            thread.start()
        for _ in range(200):
            self.assertTrue(answers.acquire(timeout=30))
        server.stop(signal.SIGKILL)
        for thread in threads:
            thread.join()
        stored = [title for title, in self.read(server, "SELECT title FROM observations")]
        self.assertEqual(acknowledged - set(stored), set())
        self.assertEqual(len(stored), len(set(stored)))

    def test_a_session_that_ends_leaves_its_page(self):
        server = self.start_server()
        for payload in payloads("claude-code"):
            server.request("POST", hook_url("claude-code", payload), payload)
        self.assertEqual(server.stop(), 0)
        [(page,)] = self.read(server, "SELECT lower(hex(s.workspace_id)) || '/' || lower(hex(s.project_id)) || '/' || p.path"
                                      " FROM sessions s JOIN pages p ON p.id = s.summary_page_id")
        wiki = pathlib.Path(server.data_dir, "wiki")
        [file] = wiki.glob("*/*/sessions/*.md")
        self.assertEqual(str(file.relative_to(wiki)).replace("-", ""), page.replace("-", ""))
        self.assertIn("\n# Where is the cache?\n", file.read_text())
        history = subprocess.run(["git", "-C", wiki, "log", "--format=%s", "--", file], capture_output=True, text=True, check=True)
        self.assertEqual(len(history.stdout.splitlines()), 1)  # the server's first commit may have taken it along
        [ledger] = wiki.glob("*/*/log-*.md")
        entries = ledger.read_text().splitlines()
        self.assertEqual(len(entries), len(payloads("claude-code")))
        self.assertRegex(entries[1], r"^## \[[0-9T:.-]+Z\] user-prompt \| Where is the cache\?$")

    def test_sessions_that_end_while_the_server_is_killed(self):
        server, count = self.start_server(), 40

        def report(event, session, **more):
            body = {"session_id": f"s{session}", "cwd": f"/srv/api/{session or ''}", "hook_event_name": event, **more}
            return server.request("POST", hook_url("codex", body, ingest_key=f"{event}-{session}"), body)[0]

        for session in range(count):
            self.assertEqual(report("UserPromptSubmit", session, prompt=f"Question {session}"), 202)
        answers = threading.Semaphore(0)

        def end(session):
            try:
                report("SessionEnd", session)
                answers.release()
            except (OSError, http.client.HTTPException):
                pass

        threads = [threading.Thread(target=end, args=[session]) for session in range(count)]
        for thread in threads:
            thread.start()
        for _ in range(count // 4):
            self.assertTrue(answers.acquire(timeout=30))
        server.stop(signal.SIGKILL)
        for thread in threads:
            thread.join()

        server = self.start_server()
        for session in range(count):
            self.assertEqual(report("SessionEnd", session), 202)
        self.assertEqual(self.read(server, "SELECT COUNT(ended_at), COUNT(summary_page_id) FROM sessions"), [(count, count)])
        self.assertEqual(self.read(server, "SELECT COUNT(*), COUNT(DISTINCT path) FROM pages"), [(count, count)])
        self.assertEqual(self.read(server, "SELECT state, COUNT(*) FROM handoffs GROUP BY state"), [("open", count)])
        self.assertEqual(self.read(server, "SELECT COUNT(*) FROM observations"), [(2 * count,)])

    def test_nothing_secret_or_unwanted_is_stored(self):
        server = self.start_server(ORVANE_INGEST__DROP_EVENTS="notification", ORVANE_CAPTURE_ASSISTANT="true")

        def post(event, payload, **more):
            body = {"session_id": "s", "cwd": "/srv/api", "hook_event_name": event, **payload}
            return server.request("POST", hook_url("claude-code", body, **more), body)[2].decode()

        secret = "ghp_" + "a1B2" * 9
        self.assertEqual(post("UserPromptSubmit", {"prompt": f"use {secret} please"}), "queued")
        self.assertEqual(post("Stop", {"last_assistant_message": "raw answer"}), "queued")
        excerpt = {"_orvane_assistant": {"version": 1, "excerpt": "an excerpt"}}
        self.assertEqual(post("Stop", excerpt), "queued")
        self.assertEqual(post("Stop", excerpt, capture_assistant=1), "queued")
        self.assertEqual(post("Notification", {"message": "hi"}), "ingest drop list")
        self.assertEqual(post("PreToolUse", {"agent_id": "a1", "tool_name": "Read"}, drop_subagent=1),
                         "subagent capture dropped")
        self.assertEqual(post("PostToolUse", {"_orvane_capture": {
            "version": 1, "disposition": "drop", "policy_state": "active", "tool_family": "file", "path_count": 1,
            "extraction_state": "extracted"}}), "capture policy dropped")
        self.assertEqual(post("Stop", {}, aliases="[]"), "invalid marker aliases")
        self.assertEqual(self.read(server, "SELECT body FROM observations ORDER BY rowid"),
                         [("use [REDACTED:github_token] please",), ("",), ("",), ("an excerpt",)])
        counts = server.request("GET", "/admin/status")[2]["ingest"]
        self.assertEqual([counts[name] for name in ("accepted", "stored", "dropped_by_policy", "dropped_invalid")], [4, 4, 3, 1])

    def test_requests_that_are_no_events_are_told_so(self):
        server = self.start_server()
        event = {"session_id": "s", "prompt": "hello"}
        self.assertEqual(server.request("POST", "/hook?agent=codex", event)[::2],
                         (400, b"Failed to deserialize query string: missing field `event`"))
        self.assertEqual(server.request("POST", "/hook?event=Stop", "{}")[0], 415)
        json_type = {"content-type": "application/json"}
        self.assertEqual(server.request("POST", "/hook?event=Stop", "{", json_type)[0], 400)
        half = server.request("POST", "/hook?event=UserPromptSubmit&agent=codex",
                              '{"session_id": "s", "prompt": "cut \\ud83d"}', json_type)
        self.assertEqual(half[0], 202)
        self.assertEqual(server.request("POST", "/hook?event=Stop&agent=cursor", event)[::2],
                         (409, {"error": "agent_mismatch", "bound_agent": "codex"}))
        self.assertEqual(server.request("POST", "/hook?event=Stop&agent=codex", {})[::2],
                         (202, b"hook payload missing session_id and event is not session-start"))
        self.assertEqual(server.request("POST", "/hook/batch", {})[0], 422)
        self.assertEqual(server.request("POST", "/hook/batch", [{"url": "/hook"}] * 257)[::2],
                         (413, {"accepted": 0, "results": []}))
        self.assertEqual(server.request("POST", "/hook/batch", [])[2],
                         {"accepted": 0, "results": [], "accepted_indices": []})


if __name__ == "__main__":
    unittest.main()
