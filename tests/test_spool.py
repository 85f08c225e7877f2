"""Events that wait on the disk, and what becomes of them when servers are away, slow, or refuse."""

import http.server
import glob
import json
import os
import shutil
import signal
import sqlite3
import subprocess
import threading
import time
import unittest
import urllib.parse

import harness
from storm import Storm


class FakeServer(http.server.ThreadingHTTPServer):
    """Answers each request as `answer(request)` says: a status and a JSON value or a text. Without a status it hangs."""

    daemon_threads = True

    def __init__(self, answer):
        super().__init__(("127.0.0.1", 0), FakeServer.Handler)
        self.answer, self.requests = answer, []
        self.url = f"http://127.0.0.1:{self.server_port}"
        threading.Thread(target=self.serve_forever, args=[0.01], daemon=True).start()

    class Handler(http.server.BaseHTTPRequestHandler):
        protocol_version = "HTTP/1.1"

        def do_POST(self):
            self.content = json.loads(self.rfile.read(int(self.headers["Content-Length"])))
            self.server.requests.append(self.content)
            status, text = self.server.answer(self)
            if not status:
                time.sleep(30)
            text = (text if isinstance(text, str) else json.dumps(text)).encode()
            self.send_response(status)
            self.send_header("Content-Length", str(len(text)))
            self.end_headers()
            self.wfile.write(text)

        def log_message(self, *_):
            pass


def taken(request):
    return 200, {"accepted": len(request.content), "results": [{"index": i, "outcome": "stored"} for i in range(len(request.content))]}


class SpoolTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.data = os.path.join(self.directory, "data")
        self.spool = os.path.join(self.data, "hook-spool")
        os.makedirs(self.spool)
        self.written = 0

    def serve(self, answer):
        server = FakeServer(answer)
        self.addCleanup(server.server_close)
        self.addCleanup(server.shutdown)
        return server

    def write(self, server_url, text=None, event="user-prompt", **members):
        """As plugins of agents do."""
        created, self.written = int(time.time() * 1000), self.written + 1
        prompt = text or f"prompt {self.written}"
        body = {"session_id": "s", "cwd": "/srv/api", "hook_event_name": "UserPromptSubmit", "prompt": prompt}
        query = urllib.parse.urlencode({"event": event, "agent": "claude-code", "ingest_key": f"key-{self.written}"})
        entry = {"url": f"{server_url}/hook?{query}", "body": json.dumps(body), "created_ms": created, "auth_mode": "none",
                 "attempts": 0, **members}
        name = os.path.join(self.spool, f"{created:013}-1-{self.written:016x}.json")
        with open(name, "w", encoding="utf-8") as file:
            json.dump(entry, file)
        return name

    def waiting(self):
        return harness.waiting_events(self.data)

    def drain(self, **variables):
        result = self.run_program("--data-dir", self.data, "hook-drain", **variables)
        self.assertEqual((result.returncode, result.stdout), (0, ""))
        return result.stderr

    def prompts(self):
        with sqlite3.connect(os.path.join(self.data, "db", "memory.sqlite")) as db:
            return [title for title, in db.execute("SELECT title FROM observations WHERE kind = 'user-prompt' ORDER BY rowid")]

    def test_what_waits_arrives_once_and_in_order(self):
        for options in ([], ["--base-path", "/memory"]):
            server = self.start_server(*options)
            for _ in range(300):
                self.write(server.url + "".join(options[1:]))
            self.assertEqual(self.drain(), "")
            self.assertEqual(self.waiting(), [])
            self.assertEqual(self.prompts(), [f"prompt {i + 1}" for i in range(self.written)])
            server.stop()

    def test_drains_take_turns_and_do_not_pile_up(self):
        goes_on = threading.Event()
        server = self.serve(lambda request: goes_on.wait(30) and taken(request))
        for _ in range(10):
            self.write(server.url)
        drains = [subprocess.Popen([harness.PROGRAM, "--data-dir", self.data, "hook-drain"], stderr=subprocess.PIPE, text=True,
                                   env=harness.environment(self.directory)) for _ in range(5)]
        self.wait_until(lambda: len([drain for drain in drains if drain.poll() is None]) <= 1)
        self.write(server.url)
        self.assertIn("another drainer holds the spool lock", self.drain())
        goes_on.set()
        logs = [drain.communicate()[1] for drain in drains]
        self.assertEqual(len([log for log in logs if "another drainer holds the spool lock" in log]), 4, logs)
        self.assertEqual([len(batch) for batch in server.requests], [10, 1])
        self.assertEqual(self.waiting(), [])

    def test_no_event_pays_for_a_server_that_fails(self):
        failures = {
            "does not let us in": (lambda _: (401, ""), 1),
            "does not know its own name": (lambda _: (403, ""), 1),
            "is away behind its proxy": (lambda _: (502, {"error": "Bad Gateway"}), 1),
            "is another program": (lambda _: (404, "not here"), 12),
            "says yes to everything": (lambda _: (200, "<html>"), 1),
            "has a full disk": (lambda request: (200, {"accepted": 0, "results": [], "failed_index": 0})
                                if request.path == "/hook/batch" else (500, ""), 11),
            "hangs": (lambda _: (0, ""), 1),
        }
        for name, (answer, requests) in failures.items():
            with self.subTest(name):
                server = self.serve(answer)
                events = 1 if name == "hangs" else 20  # each has a time of its own
                for _ in range(events):
                    self.write(server.url)
                log = self.drain(ORVANE_SERVER_URL=server.url, ORVANE_HOOK_SPOOL_MAX_ATTEMPTS="1")
                self.assertIn(f" 0 event(s) acknowledged by the server, {events} still queued, 0 DROPPED", log)
                self.assertEqual([entry["attempts"] for entry in self.waiting()], [0] * events)
                self.assertEqual(len(server.requests), requests)
                shutil.rmtree(self.spool)
                os.mkdir(self.spool)

    def test_an_event_that_no_server_takes_does_not_hold_up_the_others(self):
        def is_bad(event):
            return event["prompt"] == "bad"

        def fails(request):
            """As ours does: it stops where it can't go on."""
            if isinstance(request.content, dict):
                return (500, "") if is_bad(request.content) else (202, "queued")
            bad = [i for i, item in enumerate(request.content) if is_bad(item["body"])]
            results = [{"index": i, "outcome": "stored"} for i in range(bad[0] if bad else len(request.content))]
            return 200, {"accepted": len(results), "results": results, **({"failed_index": bad[0]} if bad else {})}

        def refuses_long_ones(request):
            if isinstance(request.content, dict):
                return (413, "") if is_bad(request.content) else (202, "queued")
            return (413, "") if any(is_bad(item["body"]) for item in request.content) else taken(request)

        created = int(time.time() - 3600) * 1000
        for answer in (fails, refuses_long_ones):
            with self.subTest(answer.__name__):
                server = self.serve(answer)
                for left in ([1], [2], []):
                    for text in ("bad", "good", "good") if left == [1] else ("good",):
                        self.write(server.url, text, created_ms=created)
                    log = self.drain(ORVANE_SERVER_URL=server.url, ORVANE_HOOK_SPOOL_MAX_ATTEMPTS="3")
                    self.assertEqual([entry["attempts"] for entry in self.waiting()], left)
                self.assertIn("0 still queued, 1 DROPPED", log)
                self.write(server.url, "bad")  # its server may only have some trouble now
                for _ in range(4):
                    self.write(server.url, "good")
                    self.assertIn("1 still queued, 0 DROPPED", self.drain(ORVANE_HOOK_SPOOL_MAX_ATTEMPTS="3"))
                shutil.rmtree(self.spool)
                os.mkdir(self.spool)
                for text in ["bad"] * 20 + ["good"]:
                    self.write(server.url, text)
                self.assertIn("1 event(s) acknowledged by the server, 20 still queued, 0 DROPPED", self.drain())
                shutil.rmtree(self.spool)
                os.mkdir(self.spool)

    def test_no_session_ends_before_all_of_it_has_arrived(self):
        is_full = True

        def answer(request):
            texts = [item["body"]["prompt"] for item in request.content]
            stored = texts.index("first") if is_full and "first" in texts else len(texts)
            results = [{"index": i, "outcome": "stored"} for i in range(stored)]
            return 200, {"accepted": stored, "results": results, **({"failed_index": stored} if stored < len(texts) else {})}

        server = self.serve(answer)
        for text, event in [("first", "user-prompt"), ("second", "user-prompt"), ("end", "session-end")]:
            self.write(server.url, text, event)
        self.assertIn("1 event(s) acknowledged by the server, 2 still queued, 0 DROPPED", self.drain())
        is_full = False
        self.drain()
        self.assertEqual([item["body"]["prompt"] for item in server.requests[-1]], ["first", "end"])

    def test_events_follow_their_server(self):
        server = self.start_server(ORVANE_AUTH_TOKEN="new-token")
        self.write(server.url, token="old-token", auth_mode="static")
        self.write(server.url)
        self.write("http://127.0.0.1:1")
        self.write("memory.example.org")  # a slip that has been mended since
        self.assertEqual(self.drain(ORVANE_SERVER_URL=server.url + "/mcp", ORVANE_AUTH_TOKEN="new-token"), "")
        self.assertEqual(sorted(self.prompts()), ["prompt 1", "prompt 2", "prompt 3", "prompt 4"])

    def test_files_that_hold_no_event_any_more(self):
        server = self.serve(taken)
        for text in ("", "{", '{"url": "http://127.0.0.1:1/hook"}'):
            self.written += 1
            with open(os.path.join(self.spool, f"{self.written:013}-1-1.json"), "w", encoding="utf-8") as file:
                file.write(text)
        self.write(server.url, body="{")
        # Its writer has died long ago, that of the other may still be at work.
        old, new = (self.write(server.url) for _ in range(2))
        for name in (old, new):
            os.rename(name, name + ".tmp")
        os.utime(old + ".tmp", (0, 0))
        self.assertIn("1 event(s) acknowledged by the server, 0 still queued, 4 DROPPED", self.drain())
        self.assertEqual([name for name in os.listdir(self.spool) if "." in name], [os.path.basename(new) + ".tmp"])

    def test_nobody_waits_for_the_drain_that_a_hook_starts(self):
        hooks_are_over = threading.Event()
        server = self.serve(lambda request: hooks_are_over.wait(30) and taken(request))
        event = {"session_id": "s", "cwd": "/srv/api", "hook_event_name": "SessionEnd"}
        reader, writer = os.pipe()
        hook = subprocess.run([harness.PROGRAM, "--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "session-end"],
                              input=json.dumps(event), capture_output=True, text=True, pass_fds=[writer],
                              env=harness.environment(self.directory, ORVANE_SERVER_URL=server.url))
        os.close(writer)
        self.assertEqual(os.read(reader, 1), b"")
        os.close(reader)
        self.assertEqual((hook.returncode, hook.stderr), (0, ""))
        hooks_are_over.set()
        self.wait_until(lambda: not self.waiting())
        self.assertEqual([{**item["body"], **event} == item["body"] for item in server.requests[0]], [True])

    def test_no_dead_processes_gather_where_nobody_buries_them(self):
        server = self.serve(taken)
        dead = subprocess.Popen(["true"])  # as an agent in a container leaves it, whose process 1 it is
        os.waitid(os.P_PID, dead.pid, os.WEXITED | os.WNOWAIT)
        last = os.path.join(self.spool, ".last-drain")
        with open(last, "w", encoding="ascii") as file:
            file.write(str(dead.pid))
        event = json.dumps({"session_id": "s", "cwd": "/srv/api", "hook_event_name": "Stop"})
        self.run_program("--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "stop", stdin=event,
                         ORVANE_SERVER_URL=server.url)
        with open(last, encoding="ascii") as file:
            self.assertEqual(file.read(), str(dead.pid))  # no other was started,
        self.assertEqual(self.waiting(), [])  # and the event is delivered all the same
        dead.wait()

    def test_a_limit_for_files_is_no_veto(self):
        hook = subprocess.run(["sh", "-c", 'ulimit -f 0; exec "$@"', "sh", harness.PROGRAM, "--data-dir", self.data, "hook",
                               "--agent", "claude-code", "--event", "stop"], input="{}", capture_output=True, text=True,
                              env=harness.environment(self.directory))
        self.assertEqual(hook.returncode, 0)

    def test_what_was_kept_survives_kills(self):
        storm = Storm(self.data)
        storm.run(kills=20)
        self.assertEqual(storm.findings(), [])

    def test_recover_tells_what_it_did(self):
        server = self.serve(taken)
        server.RequestHandlerClass.do_GET = lambda request: (request.send_response(200), request.send_header("Content-Length", "0"),
                                                             request.end_headers())
        self.write(server.url)

        def recover(url):
            result = self.run_program("--data-dir", self.data, "recover", "--json", ORVANE_SERVER_URL=url)
            return result.returncode, json.loads(result.stdout)

        nowhere = "http://127.0.0.1:1"
        report = {"server": nowhere, "reachable": False, "spool": {"sent": 1, "remaining": 0, "dropped": 0},
                  "spool_lock_busy": False, "spool_incomplete": False, "journal_pending": 0, "journal_degraded": 0,
                  "journal_finish_failed": 0, "journal_remaining": 0, "sessions": []}
        self.assertEqual(recover(nowhere), (0, report), "the event's own server runs")
        self.write("https://127.0.0.1:1", profile="work")
        report["spool"] = {"sent": 0, "remaining": 1, "dropped": 0}
        self.assertEqual(recover(nowhere), (0, report))
        self.write(server.url)
        report = {**report, "server": server.url, "reachable": True, "spool": {"sent": 1, "remaining": 1, "dropped": 0}}
        self.assertEqual(recover(server.url), (1, {**report, "spool_incomplete": True}))

    def test_a_silent_server_and_a_stopped_drain_hold_up_nobody_else(self):
        def start(url):
            """Returns how long it took."""
            event, begin = {"session_id": "t", "cwd": "/srv/api", "hook_event_name": "SessionStart"}, time.monotonic()
            self.run_program("--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "session-start", "--server-url", url,
                             stdin=json.dumps(event))
            return time.monotonic() - begin

        silent, healthy = self.serve(lambda _: (0, "")), self.serve(taken)
        usual = start(healthy.url)
        for _ in range(20):
            self.write(silent.url)
        stopped = subprocess.Popen([harness.PROGRAM, "--data-dir", self.data, "hook-drain"], stderr=subprocess.DEVNULL,
                                   env=harness.environment(self.directory))
        self.addCleanup(stopped.wait)
        self.addCleanup(stopped.kill)
        self.wait_until(lambda: silent.requests)
        stopped.send_signal(signal.SIGSTOP)

        self.assertLess(start(healthy.url), usual + 2)
        self.assertEqual(len(healthy.requests), 2)
        # Long after its answer was due, the stopped one has lost its turn.
        silent.answer = taken
        for lock in glob.glob(os.path.join(glob.escape(self.spool), "*", ".drain.lock")):
            os.utime(lock, (0, 0))
        start(silent.url)
        self.assertEqual(self.waiting(), [])

    def test_a_full_spool_empties_as_soon_as_its_server_is_back(self):
        server = self.serve(lambda _: (503, ""))
        self.write(server.url)
        self.drain()
        event, = glob.glob(os.path.join(self.spool, "*", "*.json"))
        for i in range(9_999):
            os.link(event, f"{event}-{i}.json")
        for is_back in (False, True):
            if is_back:
                server.answer = taken
            payload = {"session_id": "s", "cwd": "/srv/api", "hook_event_name": "Stop"}
            hook = self.run_program("--data-dir", self.data, "hook", "--agent", "claude-code", "--event", "stop", "--server-url", server.url,
                                    stdin=json.dumps(payload))
            self.assertEqual(hook.stdout, "{}\n")
            self.assertEqual("skipped: 10000 events wait for this server already" in hook.stderr, not is_back, hook.stderr)
        self.wait_until(lambda: os.listdir(os.path.dirname(event)) == [".drain.lock"])

if __name__ == "__main__":
    unittest.main()
