"""Sessions that agents had before orvane came: it reads them from the agents' own files."""

import json
import os
import pathlib
import sqlite3
import subprocess
import time
import unittest
import uuid

import harness

CLAUDE = "5f0b0c7e-0000-4000-8000-000000000001"


def claude_session(directory, session, prompt="Where is the cache?", start="2026-12-01T10:00:"):
    """A session of Claude Code with one tool, as its file has it."""
    def record(second, kind, content, **more):
        name = str(uuid.uuid5(uuid.NAMESPACE_URL, f"{prompt}{second}{kind}"))
        return {"type": kind, "uuid": name, "timestamp": f"{start}{second:02}.000Z", "cwd": str(directory),
                "sessionId": session, "message": {"role": kind, "content": content}, **more}

    return [
        {"type": "mode", "sessionId": session},
        record(1, "user", prompt),
        record(2, "user", "<command-name>/status</command-name>"),
        record(3, "assistant", [{"type": "text", "text": "I look."},
                                {"type": "tool_use", "id": "toolu_1", "name": "Bash", "input": {"command": "ls db"}}]),
        record(4, "user", [{"type": "tool_result", "tool_use_id": "toolu_1", "content": "cache"}],
               toolUseResult={"stdout": "cache", "stderr": "", "isImage": False}),
        record(5, "assistant", [{"type": "text", "text": "In db/cache."}]),
    ]


class TranscriptTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.home = pathlib.Path(self.directory)
        self.shop = self.home / "shop"
        (self.shop / ".git").mkdir(parents=True)
        (self.shop / ".git" / "HEAD").write_text("ref: refs/heads/main\n")

    def write(self, path, records, days_ago=1):
        path = self.home / path
        path.parent.mkdir(parents=True, exist_ok=True)
        path.write_text("".join(json.dumps(record) + "\n" for record in records))
        changed = time.time() - days_ago * 86400
        os.utime(path, (changed, changed))
        return path

    def write_claude(self, session=CLAUDE, **more):
        return self.write(f".claude/projects/-shop/{session}.jsonl", claude_session(self.shop, session, **more))

    def run_in_shop(self, server, *words, stdin="", **variables):
        return subprocess.run([harness.PROGRAM, "--data-dir", server.data_dir, *words], input=stdin, capture_output=True,
                              text=True, timeout=60, cwd=self.shop, env=harness.environment(self.directory, **variables))

    def backfill(self, server, *words, status=0):
        run = self.run_in_shop(server, "backfill", "--json", *words)
        self.assertEqual(run.returncode, status, run.stderr)
        return json.loads(run.stdout)

    def read(self, server, statement):
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            return db.execute(statement).fetchall()

    def events(self, server):
        return self.read(server, "SELECT kind, title, body FROM observations ORDER BY session_id, created_at, rowid")

    def test_a_session_is_imported_as_its_hooks_would_have_told_it_and_once(self):
        server = self.start_server()
        self.write_claude()
        self.assertEqual(self.backfill(server, "--dry-run")["selected"], 1)
        self.assertEqual(self.events(server), [])
        report = self.backfill(server)
        self.assertEqual((report["imported_sessions"], report["imported_events"], report["known_events"]), (1, 4, 0))
        told = [
            ("session-start", "session-start", ""),
            ("user-prompt", "Where is the cache?", "Where is the cache?"),
            ("pre-tool-use", "tool non-file", 'tool_family: non-file\ntool_call_id: toolu_1\n---\n{"command":"ls db"}'),
            ("post-tool-use", "tool non-file",
             "tool_family: non-file\ntool_call_id: toolu_1\noutcome: unknown\n---\ncache"),
            ("stop", "stop", ""),
            ("session-end", "session-end", ""),
        ]
        self.assertEqual(self.events(server), told)
        self.assertTrue(self.backfill(server)["skipped_non_empty"])
        self.assertEqual(self.backfill(server, "--force")["known_events"], 4)
        self.assertEqual(self.events(server), told)
        self.assertEqual(len(list(pathlib.Path(server.data_dir, "wiki").glob("**/sessions/*.md"))), 1)

    def test_a_forked_session_brings_only_what_is_new(self):
        server = self.start_server()
        self.write_claude()
        fork = "5f0b0c7e-0000-4000-8000-000000000002"
        copied = claude_session(self.shop, fork)
        self.write(f".claude/projects/-shop/{fork}.jsonl",
                   copied + claude_session(self.shop, fork, "And the logs?", "2026-12-02T10:00:"), days_ago=0.5)
        # The first one goes on.
        self.write(f".claude/projects/-shop/{CLAUDE}.jsonl", claude_session(self.shop, CLAUDE) +
                   claude_session(self.shop, CLAUDE, "Clear it.", "2026-12-03T10:00:"), days_ago=0.2)
        self.backfill(server)
        told = self.read(server, "SELECT session_id, title FROM observations WHERE kind = 'user-prompt' ORDER BY created_at")
        self.assertEqual([(str(uuid.UUID(bytes=session)), title) for session, title in told],
                         [(CLAUDE, "Where is the cache?"), (fork, "And the logs?"), (CLAUDE, "Clear it.")])

    def test_agents_say_in_their_own_way_where_they_worked(self):
        server = self.start_server()
        folder = ".kimi-code/sessions/wd_shop/session_1"
        self.write(f"{folder}/state.json", [{"cwd": str(self.shop)}])
        self.write(f"{folder}/agents/main/wire.jsonl", [
            {"type": "context.append_message", "time": 1796119201000, "message": {"role": "user", "content": "Go on"}}])
        self.assertEqual(self.backfill(server)["imported_events"], 1)
        self.assertEqual(self.read(server, "SELECT name, cwd FROM projects p JOIN sessions s ON s.project_id = p.id"),
                         [("shop", str(self.shop))])

    def test_what_is_written_later_is_added(self):
        server = self.start_server()
        records = claude_session(self.shop, CLAUDE)
        path = self.write(f".claude/projects/-shop/{CLAUDE}.jsonl", records[:5], days_ago=0)
        with path.open("a") as file:
            file.write(json.dumps(records[5])[:80])  # its agent is still at it
        self.assertEqual(self.backfill(server)["imported_events"], 3)
        self.assertEqual(self.read(server, "SELECT ended_at FROM sessions"), [(None,)])
        self.write_claude()
        self.assertEqual(self.backfill(server, "--force")["known_events"], 3)
        self.assertEqual([kind for kind, *_ in self.events(server)][-2:], ["stop", "session-end"])

    def test_the_checkouts_rules_hold(self):
        server = self.start_server()
        self.write_claude()
        (self.shop / ".orvane.toml").write_text('project = "store"\n[capture]\nignore_paths = ["db/**"]\n')
        self.backfill(server)
        self.assertEqual(self.read(server, "SELECT name FROM projects WHERE id IN (SELECT project_id FROM sessions)"),
                         [("store",)])
        self.assertNotIn("ls db", str(self.events(server)))

    def test_finalize_session_adds_what_hooks_have_missed(self):
        server = self.start_server()
        self.write_claude()
        payload = {"session_id": CLAUDE, "cwd": str(self.shop), "hook_event_name": "SessionStart", "source": "startup"}
        self.run_in_shop(server, "hook", "--event", "session-start", "--agent", "claude-code", stdin=json.dumps(payload),
                         ORVANE_BACKFILL_ON_START="false")
        for expected in ([CLAUDE], []):
            run = self.run_in_shop(server, "finalize-session", "--agent", "claude-code", "--json")
            self.assertEqual((run.returncode, json.loads(run.stdout)["finalized"]), (0, expected), run.stderr)
        self.assertEqual({kind for kind, *_ in self.events(server)},
                         {"session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop", "session-end"})
        self.assertEqual(self.read(server, "SELECT ended_at IS NULL FROM sessions"), [(0,)])

    def test_an_import_that_was_broken_off_is_finished(self):
        server = self.start_server()
        self.write_claude()
        self.backfill(server)
        state = pathlib.Path(server.data_dir, "backfill-state")
        [done] = state.iterdir()
        done.unlink()
        claim = pathlib.Path(f"{done}.inflight")
        claim.write_text("0" * 32)
        os.utime(claim, (0, 0))
        self.write_claude("5f0b0c7e-0000-4000-8000-000000000006", prompt="And the logs?")
        payload = {"session_id": "new", "cwd": str(self.shop), "hook_event_name": "SessionStart", "source": "startup"}
        self.run_in_shop(server, "hook", "--event", "session-start", "--agent", "claude-code", stdin=json.dumps(payload))
        self.wait_until(lambda: self.read(server, "SELECT 1 FROM observations WHERE title = 'And the logs?'"))
        self.wait_until(done.exists)

    def test_the_first_session_brings_what_was_before_it(self):
        server = self.start_server()
        self.write_claude()
        live = "5f0b0c7e-0000-4000-8000-000000000003"
        self.write_claude(live, prompt="Not yet")

        def begin(session):
            payload = {"session_id": session, "cwd": str(self.shop), "hook_event_name": "SessionStart", "source": "startup"}
            return self.run_in_shop(server, "hook", "--event", "session-start", "--agent", "claude-code",
                                    stdin=json.dumps(payload))

        (self.shop / "src").mkdir()
        begin(live)
        self.wait_until(lambda: self.read(server, "SELECT 1 FROM sessions WHERE ended_at IS NOT NULL"))
        self.assertEqual(self.read(server, "SELECT title FROM observations WHERE kind = 'user-prompt'"),
                         [("Where is the cache?",)])
        self.wait_until(lambda: not list(pathlib.Path(server.data_dir, "backfill-state").glob("*.inflight")))
        self.write_claude("5f0b0c7e-0000-4000-8000-000000000004", prompt="Too late")
        begin("5f0b0c7e-0000-4000-8000-000000000005")
        self.assertEqual(len(list(pathlib.Path(server.data_dir, "logs").glob("backfill.log"))), 1)
        self.assertEqual(self.read(server, "SELECT COUNT(*) FROM observations WHERE kind = 'user-prompt'"), [(1,)])

    def test_what_one_said_alone_goes_to_no_project_of_others(self):
        root = {"authorization": "Bearer root"}
        server = self.start_server(ORVANE_AUTH_TOKEN="root", ORVANE_AUTH__TOKEN_PEPPER="pepper")
        started = {"session_id": str(uuid.uuid4()), "cwd": str(self.shop)}
        server.request("POST", "/hook?event=session-start&agent=codex", started, root)
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            db.execute("INSERT INTO users (id, username, created_at) VALUES (?, 'ann', 1)", (uuid.uuid4().bytes,))
        key = server.request("POST", "/admin/api-credentials", {"username": "ann", "label": "test"}, root)[2]["token"]

        self.write_claude()
        ann = {"ORVANE_SERVER_URL": server.url, "ORVANE_AUTH_TOKEN": key}
        run = self.run_in_shop(server, "backfill", "--json", **ann)
        self.assertIn('"skipped_non_empty": true', run.stdout, run.stderr)
        (self.home / "own").mkdir()
        self.shop = self.home / "own"
        self.write_claude()
        run = self.run_in_shop(server, "backfill", "--json", **ann)
        self.assertIn('"imported_sessions": 1', run.stdout, run.stderr)

    def test_what_is_broken_keeps_nothing_else_out(self):
        server = self.start_server()
        self.write_claude()
        self.write(".kimi-code/sessions/wd_shop/session_1/state.json", [{"cwd": str(self.shop)}])  # opened, and left
        file = self.home / ".local/share/opencode/opencode.db"
        file.parent.mkdir(parents=True)
        with sqlite3.connect(file) as db:
            db.executescript("CREATE TABLE session (id, parent_id, directory, title, time_created, time_updated);"
                             "CREATE TABLE message (id, session_id, time_created, data);"
                             "CREATE TABLE part (id, message_id, session_id, time_created, data)")
            db.execute("INSERT INTO session VALUES ('ses_1', NULL, ?, '', 1796119201000, 1796119201000)", (str(self.shop),))
            for i, text in enumerate(['{"type":"text","text":"Sand the shelf"}', '{"type":"te', '{"type":"text","text":"Oil it"}']):
                time_created = 1796119201000 if i < 2 else 20261796119201000
                db.execute("INSERT INTO message VALUES (?, 'ses_1', ?, '{\"role\":\"user\"}')", (f"msg_{i}", time_created))
                db.execute("INSERT INTO part VALUES (?, ?, 'ses_1', ?, ?)", (f"prt_{i}", f"msg_{i}", time_created, text))
        report = self.backfill(server)
        self.assertEqual((report["imported_sessions"], report["failed_sessions"], report["oversized_records"]), (3, 0, 1))
        prompts = [title for kind, title, _ in self.events(server) if kind == "user-prompt"]
        self.assertEqual(sorted(prompts), ["Oil it", "Sand the shelf", "Where is the cache?"])
        self.assertEqual(len(list(pathlib.Path(server.data_dir, "backfill-state").iterdir())), 1)

    def test_what_people_take_back_was_not_said(self):
        server = self.start_server()
        first, second = claude_session(self.shop, CLAUDE), claude_session(self.shop, CLAUDE, "No, the door.", "2026-12-01T11:00:")
        for records in first, second:  # both answer the same state of the conversation
            for record, before in zip(records[1:], [{"uuid": None}, *records[1:]]):
                record["parentUuid"] = before["uuid"]
        self.write(f".claude/projects/-shop/{CLAUDE}.jsonl", first + second)

        def said(prompt):
            return {"type": "response_item", "payload": {"type": "message", "role": "user", "content": [{"type": "input_text", "text": prompt}]}}
        codex, part = str(uuid.uuid4()), str(uuid.uuid4())
        begin = [{"type": "session_meta", "payload": {"session_id": codex, "cwd": str(self.shop)}}, said("Sand the shelf")]
        kept = sum(len(json.dumps(record)) + 1 for record in begin)
        self.write(f".codex/sessions/2026/11/30/rollout-2026-11-30T10-00-00-{codex}.jsonl", begin + [said("Paint it black")])
        base = {"thread_id": codex, "end_ordinal_exclusive": 2, "end_byte_offset": kept}
        self.write(f".codex/sessions/2026/12/01/rollout-2026-12-01T10-00-00-{codex}_{part}.jsonl",
                   [{"type": "session_meta", "payload": {"session_id": codex, "cwd": str(self.shop), "history_base": base}},
                    said("Varnish it")], days_ago=0.5)
        self.assertEqual(self.backfill(server)["imported_sessions"], 2)
        prompts = {title for kind, title, _ in self.events(server) if kind == "user-prompt"}
        self.assertEqual(prompts, {"No, the door.", "Sand the shelf", "Varnish it"})


if __name__ == "__main__":
    unittest.main()
