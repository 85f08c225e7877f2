"""`orvane run`: whichever agent comes next, it knows where the last one has stopped."""

import contextlib
import http.server
import json
import os
import pathlib
import pty
import shutil
import signal
import socket
import sqlite3
import subprocess
import sys
import threading
import time
import unittest
import uuid

import harness

# An agent as orvane sees one: hooks that it runs, a transcript that it writes, a screen, a status. A prompt beginning with "!" is a
# command for it; "/clear" goes on in a new session.
AGENT = '''#!{python}
import json, os, subprocess, sys, uuid
arguments = sys.argv[1:]
if "--version" in arguments:
    sys.exit(print("1.2.3") or 0)
session = arguments[arguments.index("--resume") + 1] if "--resume" in arguments else str(uuid.uuid4())
prompts = arguments[arguments.index("-p") + 1:] if "-p" in arguments else []
directory = os.getcwdb().decode(errors="replace")

def hook(event, **payload):
    payload = json.dumps({{"session_id": session, "cwd": directory, **payload}})
    return subprocess.run([{program!r}, "hook", "--event", event, "--agent", "claude-code"], input=payload, capture_output=True,
                          text=True, check=True).stdout

def record(kind, text):
    path = os.path.expanduser(f"~/.claude/projects/-shop/{{session}}.jsonl")
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "a") as file:
        file.write(json.dumps({{"type": kind, "uuid": str(uuid.uuid4()), "timestamp": {time}, "cwd": directory,
                                "sessionId": session, "message": {{"role": kind, "content": text}}}}) + "\\n")

print("told:", hook("session-start", source="resume" if "--resume" in arguments else "startup"))
for prompt in prompts:
    if prompt == "/clear":
        hook("session-end", reason="clear")
        session = str(uuid.uuid4())
        hook("session-start", source="clear")
        continue
    if prompt.startswith("!"):
        subprocess.run(prompt[1:], shell=True)
        continue
    record("user", prompt)
    record("assistant", "Answer to " + prompt)
hook("session-end", reason="exit")
sys.exit(3 if prompts else 0)
'''
TIME = '__import__("datetime").datetime.now(__import__("datetime").timezone.utc).isoformat().replace("+00:00", "Z")'

# Shows the last conversation of the agent before, once it is written.
HISTORY = 'until [ -e "$ORVANE_PREVIOUS_SESSION_HISTORY" ]; do sleep 0.05; done; cat "$ORVANE_PREVIOUS_SESSION_HISTORY"'


class RunTest(harness.LauncherCase):
    def setUp(self):
        super().setUp()
        self.shop = pathlib.Path(self.directory) / "shop"
        self.shop.mkdir()
        agent = pathlib.Path(self.directory) / "bin" / "claude"
        agent.parent.mkdir()
        agent.write_text(AGENT.format(python=sys.executable, program=harness.PROGRAM, time=TIME))
        agent.chmod(0o755)
        self.server = self.start_server()

    def claude(self, *prompts, options=(), status=3):
        """Returns what the agent was told."""
        return self.orvane("run", *options, "claude", "-p", *prompts, status=status).stdout

    def workstreams(self):
        return json.loads(self.orvane("workstreams", "--json").stdout)

    def said(self, workstream):
        events = json.loads(self.orvane("workstream-search", "--json", "--workstream-id", workstream).stdout)
        return [event["content"] for event in reversed(events) if event["kind"] == "message"]

    def test_the_next_conversation_knows_the_last_one(self):
        self.assertNotIn("managed workstream", self.claude("Where is the cache?"))
        told = self.claude("And now?", f'!{HISTORY} | grep -c "Where is the cache?"', options=["--fresh"])
        self.assertTrue(told.startswith("2\n"), told)
        self.assertIn("### claude-code · user · event 1\\nWhere is the cache?", told)
        self.assertIn("Answer to Where is the cache?", told)
        self.assertNotIn("pending handoff", told)  # which would tell the same
        [workstream] = self.workstreams()
        self.assertEqual((workstream["name"], workstream["linked_harnesses"]), ("default", ["claude-code"]))
        self.assertEqual(self.said(workstream["workstream_id"]),
                         ["Where is the cache?", "Answer to Where is the cache?", "And now?", "Answer to And now?"])
        found = self.orvane("workstream-search", "title:cache", "--workstream-id", workstream["workstream_id"]).stdout
        self.assertRegex(found, r"^<!-- orvane:untrusted-history:start -->\n## Event 1 \| claude-code \| user\nWhere is the cache\?\n")
        # Resumed, it hears nothing of what it said itself, and nothing is kept twice.
        told = self.claude("Third.")
        self.assertNotIn("And now?", told)
        self.assertNotIn("handoff", told)
        self.assertEqual(len(self.said(workstream["workstream_id"])), 6)

    def test_an_agent_may_make_the_repository(self):
        self.claude("First.", "!git init --quiet")
        self.assertIn("First.", self.claude("Second.", options=["--fresh"]))
        self.assertEqual(len(self.workstreams()), 1)

    def test_nothing_starts_that_the_checkout_names(self):
        git = ["git", "-c", "user.name=a", "-c", "user.email=a@b"]
        started = self.shop.parent / "started"
        run = f"touch {started}; cat"
        (self.shop / ".gitattributes").write_text("* filter=a=b\n")
        (self.shop / "cache").write_text("first")
        # A folder that git takes for a repository: it wants to fetch what is missing there, by its own command.
        parts = {"HEAD": "ref: refs/heads/main\n", "refs/heads/main": "1" * 40 + "\n", "objects/keep": "", "config":
                 '[core]\nrepositoryformatversion = 1\nworktree = ..\n[extensions]\npartialClone = origin\n'
                 f'[remote "origin"]\npromisor = true\nurl = none::x\n[alias]\nremote-none = "!{run}"\n'}
        for name, text in parts.items():
            (self.shop / "lib" / name).parent.mkdir(parents=True, exist_ok=True)
            (self.shop / "lib" / name).write_text(text)
        for words in (["init"], ["add", "."], ["commit", "-m", "x"], ["config", "filter.a=b.clean", run],
                      ["config", "filter.a=b.required", "true"], ["config", "core.fsmonitor", run]):
            subprocess.run(git + words, cwd=self.shop, check=True, capture_output=True)
        started.unlink(missing_ok=True)
        self.claude("First.", "!echo second > cache")
        events = self.orvane("workstream-search", "--workstream-id", self.workstreams()[0]["workstream_id"]).stdout
        self.assertIn("Changed paths:\n- cache\n", events)
        checkout, self.shop = self.shop, self.shop / "lib"
        self.claude("Second.")
        # The same in the checkout itself, as an agent in the sandbox can have left it.
        self.shop = checkout
        shutil.rmtree(checkout / ".git/objects")
        shutil.copytree(checkout / "lib", checkout / ".git", dirs_exist_ok=True)
        self.claude("Third.")
        self.orvane("bootstrap", "--dry-run", status=1)
        self.assertFalse(started.exists())

    def test_no_conversation_is_an_option_for_the_next_agent(self):
        self.claude("First.")
        stored = pathlib.Path(self.directory) / ".claude/projects/-shop"
        [session] = stored.iterdir()
        shutil.copy(session, stored / "--dangerously-skip-permissions.jsonl")
        with session.open("a") as file:
            file.write('{"type":"continued-in","continuedInSessionId":"--dangerously-skip-permissions"}\n')
        show = pathlib.Path(self.directory) / "bin/claude"
        show.write_text('#!/bin/sh\necho "$@"\n')
        self.assertEqual(self.orvane("run", "claude", "-p", "Next.").stdout, f"--resume {session.stem} -p Next.\n")
        self.shop = pathlib.Path(self.directory) / "unpacked"  # where nobody has worked yet
        self.shop.mkdir()
        option = stored / "--dangerously-skip-permissions.jsonl"
        option.write_text(option.read_text().replace("/shop", "/unpacked"))
        self.assertEqual(self.orvane("run").stdout, "\n")

    def test_a_folder_has_no_part_in_the_repository_that_it_names(self):
        subprocess.run(["git", "init", "--quiet"], cwd=self.shop, check=True)
        subprocess.run(["claude", "-p", "Private."], cwd=self.shop, env=self.environment(), stdout=subprocess.DEVNULL, check=False)
        unpacked = self.shop.parent / "unpacked"
        unpacked.mkdir()
        self.shop = unpacked
        (self.shop.parent / "bin/claude").write_text('#!/bin/sh\necho "$@"\n')
        pointing = {"a file": lambda: (unpacked / ".git").write_text("gitdir: ../shop/.git"),
                    "a link": lambda: (unpacked / ".git").symlink_to("../shop/.git"),
                    "shared metadata": lambda: (unpacked / ".git").mkdir() or (unpacked / ".git/commondir").write_text("../../shop/.git")}
        for kind, point in pointing.items():
            with self.subTest(kind):
                point()
                self.assertIn("no session of an agent was found", self.orvane("run", status=1).stderr)
                if kind != "shared metadata":
                    (unpacked / ".git").unlink()

    def test_a_conversation_is_followed_and_no_other(self):
        self.claude("First.", "/clear", "Second.", '!claude -p "Of a helper."')
        [workstream] = self.workstreams()
        self.assertEqual(self.said(workstream["workstream_id"]), ["First.", "Answer to First.", "Second.", "Answer to Second."])

    def test_an_agent_without_hooks_reads_what_others_did_in_files(self):
        self.claude("Where is the cache?", "My key is ghp_" + "a1B2c3" * 6)
        own = pathlib.Path(self.directory) / ".config/crush"
        own.mkdir(parents=True)
        (own / "crush.json").write_text('{"models": {}, "options": {"debug": true}}')
        crush = pathlib.Path(self.directory) / "bin" / "crush"
        crush.write_text('#!/bin/sh\ncd "$CRUSH_GLOBAL_CONFIG" && cat crush.json && cat $(sed -n \'s/.*"\\(.*workstream.md\\)".*/\\1/p\' crush.json)\n'
                         'stat -c %a . crush.json; ' + HISTORY + "\n")
        crush.chmod(0o755)
        told = self.orvane("run", "crush").stdout
        configuration, end = json.JSONDecoder().raw_decode(told)
        self.assertEqual(configuration["options"]["debug"], True)
        self.assertEqual(configuration["options"]["global_context_paths"][:2], [str(own / "CRUSH.md"), str(own.parent / "AGENTS.md")])
        packet, history = told[end:].split("\n700\n600\n")
        self.assertIn("### claude-code · user · event 1\nWhere is the cache?", packet)
        self.assertIn("My key is [REDACTED", history)
        self.assertIn("## message · user\n    Where is the cache?\n\n## message · assistant\n    Answer to", history)
        self.assertEqual(list((pathlib.Path(self.server.data_dir) / "runs").iterdir()), [])

    def test_kiro_goes_on_with_the_engine_that_has_the_session(self):
        kiro = pathlib.Path(self.directory) / "bin" / "kiro-cli"
        kiro.write_text(f'''#!/bin/sh
echo "kiro $* in ${{KIRO_HOME:-home}}"
mkdir -p ~/.kiro/sessions/cli ~/.kiro/sessions/k1; echo '{{"workspacePaths": ["{self.shop}"]}}' > ~/.kiro/sessions/k1/session.json
echo '{{"hook_event_name": "agentSpawn", "session_id": "k1", "cwd": "{self.shop}"}}' | {harness.PROGRAM} hook --event session-start --agent kiro-cli > /dev/null
''')
        kiro.chmod(0o755)
        elsewhere = {"KIRO_HOME": self.directory + "/other"}
        for words, options, started in ((["kiro"], {}, "kiro  in home"), (["kiro"], {}, "kiro chat --v3 --resume-id k1 in home"),
                                        (["kiro", "--agent-engine", "v2"], {}, "kiro --agent-engine v2 in home"),
                                        (["kiro"], elsewhere, "kiro chat --v3 --resume-id k1 in home")):
            self.assertIn(started + "\n", self.orvane("run", *words, **options).stdout)
        (pathlib.Path(self.directory) / ".kiro/sessions/cli/k1.json").write_text("{}")
        self.assertIn("both incompatible engine stores", self.orvane("run", "kiro", status=1).stderr)

    def test_a_conversation_is_gone_on_with_where_it_lies(self):
        self.claude("One.")
        elsewhere = self.orvane("run", "claude", "-p", "Two.", status=1, CLAUDE_CONFIG_DIR=self.directory).stderr
        self.assertRegex(elsewhere, r"launched under \S+/.claude/projects but .* with the same CLAUDE_CONFIG_DIR")
        self.assertIn("cannot be combined", self.orvane("run", "--fresh", "claude", "--resume", "x", status=1).stderr)
        [transcript] = (pathlib.Path(self.directory) / ".claude/projects/-shop").iterdir()
        transcript.unlink()
        self.assertIn(f"linked claude session {transcript.stem} is missing", self.orvane("run", "claude", "-p", "Two.", status=3).stderr)

    def test_nothing_is_lost_without_the_server(self):
        self.claude("One.", f"!kill -9 {self.server.process.pid}", "Two.")
        self.server.process.wait(10)
        self.claude("Three.", options=["--fresh"])
        self.orvane("run", "--require-server", "claude", "-p", "No.", status=1)
        self.server = self.start_server(port=self.server.port)
        self.assertIn("2 conversation(s) of `orvane run` are not in the memory yet", self.orvane("status").stdout)
        recovered = json.loads(self.orvane("recover", "--json").stdout)
        self.assertEqual((recovered["journal_pending"], recovered["journal_remaining"]), (2, 0))
        self.assertEqual([(run["kind"], run["harness"], run["project"], run["outcome"], run["imported_events"])
                          for run in recovered["sessions"]],
                         [("finish-failed", "claude", "shop", "imported", 4), ("degraded-run", "claude", "shop", "imported", 2)])
        [workstream] = self.workstreams()
        self.assertEqual([text for text in self.said(workstream["workstream_id"]) if not text.startswith("Answer")],
                         ["One.", "Two.", "Three."])

    def test_a_launcher_that_was_killed_has_its_work_saved_by_the_next(self):
        self.claude("One.", "!kill -9 $(ps -o ppid= -p $PPID)", status=-signal.SIGKILL)
        refusal = self.orvane("run", "claude", "-p", "Two.", status=3)
        self.assertEqual(refusal.stderr, "")
        [workstream] = self.workstreams()
        self.assertIn("One.", self.said(workstream["workstream_id"]))

    def test_a_signal_for_the_launcher_is_for_the_agent(self):
        self.claude("One.", "!kill -INT $(ps -o ppid= -p $PPID); sleep 9", status=128 + signal.SIGINT)
        self.assertIn("One.", self.said(self.workstreams()[0]["workstream_id"]))

    def test_launcher_and_agent_sleep_and_wake_together(self):
        launcher = "$(ps -o ppid= -p $PPID)"
        self.claude("One.", f"!kill -STOP {launcher} $PPID; sleep 0.2; kill -CONT {launcher}")
        self.assertIn("One.", self.said(self.workstreams()[0]["workstream_id"]))

    def test_an_agent_ends_with_its_terminal(self):
        """Also in one that was opened for `orvane run`: nobody but the launcher hears of the end there."""
        process, terminal = pty.fork()
        if process == 0:
            os.chdir(self.shop)
            os.execve(harness.PROGRAM, [harness.PROGRAM, "run", "claude", "-p", "One.", "!echo ready; sleep 9"], self.environment())
        shown = b""
        while b"ready" not in shown:
            shown += os.read(terminal, 65536)
        os.close(terminal)
        self.assertEqual(os.waitstatus_to_exitcode(os.waitpid(process, 0)[1]), 128 + signal.SIGHUP)
        self.assertIn("One.", self.said(self.workstreams()[0]["workstream_id"]))

    def test_one_agent_at_a_time(self):
        program = harness.PROGRAM
        told = self.claude(f"!{program} run claude -p Other. 2>&1; {program} run --new second claude -p Other. >/dev/null")
        self.assertIn("workstream is already active: owned by", told)
        self.assertEqual({each["name"] for each in self.workstreams()}, {"default", "second"})
        self.orvane("rename-workstream", "--from", "second", "--to", "cache")
        self.assertIn("already taken", self.orvane("rename-workstream", "--from", "cache", "--to", "default", status=1).stderr)
        self.claude("Go on.", options=["--workstream", "cache"])
        named = ["run", "--workstream", "docs", "--or-new", "claude", "-p", "Go on."]
        self.assertIn("created workstream docs", self.orvane(*named, status=3).stderr)
        self.assertIn("selected existing workstream docs", self.orvane(*named, status=3).stderr)
        self.assertEqual(self.workstreams()[0]["name"], "docs")

    def test_a_workstream_is_free_when_its_launcher_is_gone(self):
        def hold(launcher):
            with contextlib.closing(sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite"))) as db, db:
                [[here]] = db.execute("SELECT lease_owner FROM managed_runs LIMIT 1").fetchall()
                launcher = launcher.replace("HERE", here.rpartition(":")[0])
                db.execute("UPDATE managed_runs SET state = 'active', lease_owner = ?, lease_expires_at = ?"
                           " WHERE rowid = (SELECT MAX(rowid) FROM managed_runs)", (launcher, int((time.time() + 7) * 1e6)))
        self.claude("First.")
        hold("HERE:99999999")  # where everybody sees that
        self.claude("Second.")
        hold("elsewhere:7")
        self.talk(self.shop, ["run", "claude"], (b"waiting briefly", b""), (b"held by elsewhere:7 until", b""),
                  (b"Select [q]:", b"q\n"))

    def test_a_launcher_that_gave_up_holds_no_workstream(self):
        def start_after_another(tree):
            start = json.dumps({"place": "cwd=/srv/shop", "repo_fingerprint": "r", "worktree_fingerprint": tree, "cwd": "/srv/shop",
                                "agent": "codex", "lease_owner": "laptop:1"})
            self.server.process.send_signal(signal.SIGSTOP)
            with socket.create_connection(("127.0.0.1", self.server.port)) as launcher:
                launcher.sendall(f"POST /workstream/runs HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Type: application/json\r\n"
                                 f"Content-Length: {len(start)}\r\n\r\n{start}".encode())
            self.server.process.send_signal(signal.SIGCONT)
            return self.start_run(worktree_fingerprint=tree)[0]
        self.assertIn(200, map(start_after_another, "abc"))  # the server may be done before it hears of the end

    def test_an_interrupt_frees_the_workstream(self):
        subprocess.run(["claude", "-p", "Before."], cwd=self.shop, env=self.environment(), check=False, capture_output=True)
        self.talk(self.shop, ["run", "claude"], (b"Select [1]:", b"\x03"), (b"interrupted before the agent started", b""),
                  status=-signal.SIGINT)
        self.assertEqual(self.orvane("run", "claude", "-p", "Now.", status=3).stderr, "")

    def test_work_moves_with_its_checkout(self):
        for words in ["init", "--quiet"], ["remote", "add", "origin", "https://github.com/acme/shop"]:
            subprocess.run(["git", *words], cwd=self.shop, check=True)
        self.claude("First.")
        self.shop = self.shop.rename(self.shop.with_name("store"))
        self.assertIn("no longer resolves", self.orvane("continue", status=1).stderr)
        self.assertIn("First.", self.claude("Second.", options=["--fresh"]))
        self.shop = self.shop.rename(self.shop.with_name("shop"))
        self.assertIn("Second.", self.claude("Third.", options=["--fresh"]))
        self.assertEqual(len(self.workstreams()), 1)

    @contextlib.contextmanager
    def stranger(self, answers, port=0):
        """Gives the answer for "health", and the "other" one to everything else: the status and the body."""
        class Stranger(http.server.BaseHTTPRequestHandler):
            def do_GET(self):
                self.rfile.read(int(self.headers.get("content-length") or 0))
                status, body = answers["health" if self.path == "/healthz" else "other"]
                self.send_response(status)
                self.send_header("content-type", "application/json")
                self.send_header("content-length", str(len(body)))
                self.end_headers()
                self.wfile.write(body)

            do_POST = do_GET

            def log_message(self, *_):
                pass

        with http.server.ThreadingHTTPServer(("127.0.0.1", port), Stranger) as stranger:
            threading.Thread(target=stranger.serve_forever, daemon=True).start()
            try:
                yield f"http://127.0.0.1:{stranger.server_port}"
            finally:
                stranger.shutdown()

    def test_a_trouble_of_the_server_is_no_refusal(self):
        self.claude("One.", f"!kill -9 {self.server.process.pid}")
        self.server.process.wait(10)
        full = (500, b'{"error":"database or disk is full"}')
        with self.stranger({"health": (200, b'{"status":"ok"}'), "other": full}, self.server.port):
            self.assertIn("disk is full. Claude Code starts all the same", self.orvane("run", "claude", "-p", "Two.", status=3).stderr)
            self.orvane("run", "--require-server", "claude", "-p", "No.", status=1)
        self.server = self.start_server(port=self.server.port)
        self.claude("Three.")
        said = self.said(self.workstreams()[0]["workstream_id"])
        self.assertEqual([text for text in said if not text.startswith("Answer")], ["One.", "Two.", "Three."])

    def test_what_answers_in_the_servers_place_is_told(self):
        """None of it may take the work, but a proxy whose server is away doesn't keep anybody from it."""
        answers = {}
        with self.stranger(answers) as url:
            healthy = (200, b'{"status":"ok"}')
            for health, other, told in (((404, b"{}"), (404, b'{"error":"no route"}'), "Another service may be using this address"),
                                        (healthy, (404, b"<html>"), "the proxy forwards this route"),
                                        (healthy, (200, b"<html>"), "could not read the managed-workstream response")):
                answers.update(health=health, other=other)
                self.assertIn(told, self.orvane("run", "claude", "-p", "No.", status=1, ORVANE_SERVER_URL=url).stderr)
            answers.update(health=(502, b"<html>"), other=(502, b"<html>"))
            self.assertIn("starts all the same", self.orvane("run", "claude", "-p", "Go on.", status=3, ORVANE_SERVER_URL=url).stderr)

    def test_a_project_is_chosen_once(self):
        for owner in "acme", "else":
            checkout = pathlib.Path(self.directory) / owner / "api"
            subprocess.run(["git", "init", "-q", checkout], check=True)
            subprocess.run(["git", "-C", checkout, "remote", "add", "origin", f"https://host/{owner}/api.git"], check=True)
            subprocess.run(["claude", "-p", "Hello."], cwd=checkout, env=self.environment(), check=False, capture_output=True)
        self.wait_for_events(self.server)

        def projects():
            found = self.server.request("GET", "/admin/projects")[2]["projects"]
            return {each["project_name"]: each for each in found}

        chosen = projects()["acme-api"]["project_id"]
        by_name = ["run", "--project", "api", "claude", "-p", "Hello."]
        self.assertIn(f"Authorized choices: acme-api ({chosen}), else-api (", self.orvane(*by_name, status=1).stderr)
        self.talk(self.shop, by_name, (b"Enter to cancel:", b"\n"), (b"project selection cancelled", b""), status=1)
        self.talk(self.shop, by_name, (b"Enter to cancel:", b"2\n"), status=3)
        self.assertEqual(self.workstreams(), [], "a name that is typed is for this time")

        self.claude("Where is the cache?", options=["--project-id", chosen])
        self.assertIn("Where is the cache?", self.claude("And now?", options=["--fresh"]))
        self.assertEqual(len(self.workstreams()), 1)
        self.wait_for_events(self.server)
        self.assertEqual(projects()["acme-api"]["session_count"], 3)
        self.assertIn("continuing default/acme-api in", self.talk("/", ["continue"]))
        self.assertIn("in default/acme-api at", self.talk(self.shop, ["resume"], (b"harness <", b"\r")))
        self.orvane("merge-project", "--from", "acme-api", "--into", "else-api", "--confirm")
        self.assertIn("And now?", self.claude("Still there?", options=["--fresh"]))
        self.orvane("purge-project", "--project", "else-api", "--confirm")
        self.claude("The checkout's own project begins now.")
        self.assertEqual(len(self.workstreams()), 1)

    def test_another_repository_in_its_place_is_another_checkout(self):
        self.server.request("POST", "/admin/write-page", {"workspace": "default", "project": "payroll", "path": "a.md", "body": "A"})
        projects = self.server.request("GET", "/admin/projects")[2]["projects"]
        [payroll] = [each for each in projects if each["project_name"] == "payroll"]
        subprocess.run(["git", "init", "--quiet"], cwd=self.shop, check=True)
        config = self.shop / ".git/config"
        config.write_text('[remote "origin"]\nurl = https://github.com/acme/shop\n')
        self.claude("Ours.", options=["--project-id", payroll["project_id"]])
        config.write_text(config.read_text().replace("origin", "upstream") + '[remote "origin"]\nurl = https://github.com/me/shop\n')
        self.claude("Ours still, and forked.")
        self.assertIn("default/payroll:", self.orvane("workstreams").stdout)
        config.write_text(config.read_text().replace("acme", "stranger").replace("me/", "stranger/"))
        self.assertIn("another repository lies here", self.orvane("run", "claude", "-p", "A stranger's.", status=3).stderr)
        self.assertIn("default/stranger-shop:", self.orvane("workstreams").stdout)

    def test_what_opens_no_session_opens_no_run(self):
        self.assertEqual(self.orvane("run", "claude", "--version").stdout, "1.2.3\n")
        self.assertEqual(self.workstreams(), [])
        self.assertIn("expected one of: claude, codex", self.orvane("run", "clod", status=1).stderr)

    def test_nobody_else_sees_a_key_that_is_typed(self):
        shown = self.claude("!tr '\\0' ' ' < /proc/$(ps -o ppid= $PPID | tr -d ' ')/cmdline; echo $KEY", options=["--env", "KEY=hunter2"])
        self.assertRegex(shown, r"run --env \*{11} claude -p .*hunter2")

    def test_the_agent_gets_what_is_meant_for_it(self):
        gemini = pathlib.Path(self.directory) / "bin" / "gemini"
        gemini.write_text('#!/bin/sh\necho "$*" "$WHERE$GROK_HOME"\n')
        gemini.chmod(0o755)
        (self.shop / "variables").write_text("\ufeff# of this shop\r\nWHERE=file\r\n")
        for words, expected in ((["gemini", "--fresh", "-p", "hi", "--no-exit-prompt", "--yolo"], "--yolo -p hi"),
                                (["gemini", "--", "--fresh", "-p", "hi"], "--fresh -p hi"),
                                (["--env-file", "variables", "--env", "GROK_HOME= ", "gemini", "-p"], "-p file"),
                                (["--env-file", "variables", "--env", "WHERE=a=b", "gemini", "-p"], "-p a=b")):
            self.assertEqual(self.orvane("run", *words).stdout.strip(), expected)
        (self.shop / "variables").write_text("A=1\n\nB\n")
        for words, reason in ((["--", "-p", "hi"], "require an explicit harness"), (["--env", "A B=1", "gemini"], "KEY must not contain whitespace"),
                              (["--env-file", "variables", "gemini"], "variables:3: invalid value 'B' for --env; expected KEY=VALUE"),
                              (["--profile", "work", "gemini"], "  [run.profiles.work.env]"),
                              (["--executable", "./gone", "gemini"], "executable `./gone` was not found"),
                              (["gemini", "--jail", "--no-jail"], "cannot be used together")):
            self.assertIn(reason, self.orvane("run", *words, status=1).stderr)
        self.assertIn("no `claude-work` executable found", self.orvane("run", "claude-work", "--version").stderr)

    def test_an_agent_is_connected_once(self):
        settings = pathlib.Path(self.directory) / ".claude/settings.json"
        connects = {"ORVANE_RUN_AUTOWIRE": "true", "ORVANE_AUTH_TOKEN": "of-its-user"}
        run = self.orvane("run", "claude", "-p", "Hello.", status=3, **connects)
        self.assertTrue(run.stdout.startswith("told:"))
        self.assertIn("first managed launch of claude here", run.stderr)
        self.assertIn("hook --event session-start", settings.read_text())
        self.assertNotIn("of-its-user", settings.read_text())
        settings.unlink()
        self.assertEqual(self.orvane("run", "claude", "-p", "Hello.", status=3, **connects).stderr, "")
        self.assertFalse(settings.exists())
        # What was taken out everywhere is connected anew by whoever begins anew.
        self.orvane("uninstall", "--apply", "--yes")
        self.assertIn("first managed launch", self.orvane("run", "claude", "-p", "Hello.", status=3, **connects).stderr)

    def test_a_checkout_that_is_not_recorded_has_no_runs(self):
        self.orvane("install-hooks", "--agent", "codex", "--capture-mode", "allowlist", "--apply")
        self.assertEqual(self.claude("Hello."), "told: {}\n\n")
        self.assertEqual(self.workstreams(), [])
        (self.shop / ".orvane.toml").write_text('project = "shop"\n')
        self.claude("Hello.")
        self.assertEqual(len(self.workstreams()), 1)

    def test_the_last_agent_is_the_usual_one(self):
        self.assertIn("no session of an agent was found", self.orvane("run", status=1).stderr)
        self.claude("Hello.")
        self.assertIn("told:", self.orvane("run").stdout)
        (pathlib.Path(self.directory) / "bin" / "claude").rename(pathlib.Path(self.directory) / "claude")
        if not shutil.which("claude"):
            self.assertIn("not available in the host PATH: claude", self.orvane("run", status=1).stderr)

    def talk(self, directory, words, *dialogue, status=0, **variables):
        """Answers each question of a command on a terminal. Returns all that it has shown."""
        process, terminal = pty.fork()
        if process == 0:
            os.chdir(directory)
            os.execve(harness.PROGRAM, [harness.PROGRAM, *words], self.environment(**variables))
        shown = b""
        for question, answer in dialogue:
            seen = b""
            while question not in seen:
                seen += os.read(terminal, 65536)
            shown += seen
            os.write(terminal, answer)
        with contextlib.suppress(OSError):  # so a terminal ends
            while more := os.read(terminal, 65536):
                shown += more
        self.assertEqual(os.waitstatus_to_exitcode(os.waitpid(process, 0)[1]), status)
        return shown.decode()

    def test_an_agent_that_asks_for_nothing_is_agreed_to(self):
        yolo = ["run", "--yolo", "claude"]
        self.talk(self.shop, yolo, (b"Proceed?", b"nope\n"), (b"not confirmed", b""), status=1)
        self.claude("Hello.")
        self.talk(self.shop, ["continue", "--yolo"], (b"Proceed?", b"n\n"), (b"not confirmed", b""), status=1)
        self.talk(self.shop, yolo, (b"Proceed?", b"\n"), (b"Select [q]:", b"q\n"))

    def test_on_a_terminal_the_work_goes_on(self):
        wrapper = pathlib.Path(self.directory) / "bin" / "claude-work"
        wrapper.write_text('#!/bin/sh\necho "at work"\nexec claude "$@"\n')
        wrapper.chmod(0o755)
        shown = self.talk(self.shop, ["run", "claude-work"], (b"Select [q]:", b"9\n"), (b"Choose a listed number", b"r\n"),
                          (b"Select [q]:", b"q\n"))
        self.assertEqual(shown.count("at work"), 2)

    def test_earlier_conversations_can_be_taken_in(self):
        subprocess.run(["claude", "-p", "Before orvane run."], cwd=self.shop, env=self.environment(), check=False, capture_output=True)
        [transcript] = (pathlib.Path(self.directory) / ".claude/projects/-shop").iterdir()
        self.talk(self.shop, ["run", "claude"], (b"1) " + transcript.stem.encode(), b"7\n"), (b"Enter 0 through 1.", b"\n"),
                  (b"exited successfully", b"\n"))
        self.assertEqual(self.said(self.workstreams()[0]["workstream_id"])[0], "Before orvane run.")
        # There it belongs, and to no other project.
        shown = self.talk(self.shop, ["run", "--project", "other", "claude"], (b"exited successfully", b"\n"))
        self.assertIn("'other' is a new project", shown)
        self.assertNotIn("Previous sessions", shown)
        self.assertEqual(self.orvane("show", "--json").stderr, "")  # that was for once, and needs no word

    def test_work_is_found_from_anywhere(self):
        self.assertIn("no managed checkout is linked", self.orvane("continue", status=1).stderr)
        self.claude("First.")
        self.claude("Second.", options=["--new", "cache"])
        gone = pathlib.Path(self.directory) / "gone"
        gone.mkdir()
        subprocess.run([harness.PROGRAM, "run", "claude"], cwd=gone, env=self.environment(), check=True, capture_output=True)
        gone.rmdir()
        told = self.talk("/", ["continue"])
        self.assertIn(f"skipping default/gone: checkout {gone} no longer resolves", told)
        self.assertIn("continuing default/shop in", told)
        self.assertNotIn("skipping", self.talk("/", ["continue"]))  # its user has heard of it
        self.assertEqual(self.workstreams()[0]["name"], "cache")

        # Chosen by its name, with another agent than the last one.
        down, right, escape = b"\x1b[B", b"\x1b[C", b"\x1b"
        told = self.talk("/", ["resume", "--all", "--search", "x"], (b"No matching workstreams", escape), (b"[2/2] | search: ", b"DEF"),
                         (b"[1/2] | search: DEF", right), (b"harness <claude>", b"\r"))
        self.assertIn("resuming workstream 'default' with harness 'claude' in default/shop at", told)
        self.assertIn("told:", told)
        self.assertEqual(self.workstreams()[0]["name"], "default")
        for leave in escape, b"\x03":
            self.assertNotIn("told:", self.talk(self.shop, ["resume"], (b"esc clear", down + leave)))
        self.assertNotIn("told:", self.talk(self.shop, ["resume"], (b"2) cache", b"3\n"), (b"Choose a listed number", b"\n"), TERM="dumb"))
        self.assertIn("no workstreams match 'x'", self.talk(self.shop, ["resume", "--search", "x", "--limit", "1"], status=1))
        self.assertIn("needs a terminal", self.orvane("resume", status=1).stderr)

    def test_work_goes_on_without_the_server(self):
        self.claude("First.")
        self.server.process.kill()
        self.server.process.wait(10)
        told = self.talk("/", ["continue"])
        self.assertIn("continuing default/shop in", told)
        self.assertIn("nothing answers at", told)
        [project] = json.loads(self.orvane("show", "--json", "--no-scan").stdout)["projects"]
        self.assertEqual((project["path"], project["tracked"]), (str(self.shop), False))
        self.assertIn("could not reach", self.talk("/", ["resume", "--all"], status=1))

    def test_a_directory_may_have_any_name(self):
        self.shop = pathlib.Path(os.fsdecode(os.fsencode(self.directory) + b"/caf\xe9"))
        self.shop.mkdir()
        self.claude("First.")
        self.assertIn("continuing default/caf", self.talk("/", ["continue"]))
        self.server.stop()
        self.assertIn("continuing default/caf", self.talk("/", ["continue"]))
        self.claude("Second.")
        self.server = self.start_server(port=self.server.port)
        self.assertIn("Second.", self.claude("Third.", options=["--fresh"]))

    def test_a_project_can_be_picked_or_begun(self):
        (self.shop / ".git").mkdir()
        self.claude("Hello.")
        [project] = json.loads(self.orvane("show", "--json").stdout)["projects"]
        self.assertEqual((project["path"], project["source"], project["tracked"]), (str(self.shop), "registry", True))
        self.assertIn("told:", self.talk("/", ["show", "--no-scan"], (b"default/shop", b"j\r"), (b"Agent | default/shop", b"\r")))
        self.talk(self.directory, ["show"], (b"> + New project", b"\r"), (b"enter create", b"\r"), (b"type a name", b"Api\r"),
                  (b"use lowercase letters", b"\x15shop\r"), (b"shop already exists here", b"\x15api\r"), (b"Agent | api", b"\r"),
                  (b"told:", b""))
        api = pathlib.Path(self.directory) / "api"
        self.assertIn('project = "api"', (api / ".orvane.toml").read_text())
        self.assertIn("orvane:start", (api / "CLAUDE.md").read_text())
        self.assertEqual([each for each in os.listdir(self.directory) if each.startswith(".orvane-project")], [])

    def start_run(self, place="cwd=/srv/shop", agent="claude-code", **more):
        """As the launcher does. Returns the status and the answer."""
        start = {"place": place, "repo_fingerprint": "r", "worktree_fingerprint": "t", "cwd": "/srv/shop", "agent": agent,
                 "lease_owner": "laptop:1", **more}
        status, _, answer = self.server.request("POST", "/workstream/runs", start)
        return status, answer

    def test_a_person_chooses_among_projects_of_one_name(self):
        for host in "acme", "beta":
            self.server.request("POST", f"/hook?event=user-prompt&agent=codex&session_id={host}&cwd=/srv/{host}"
                                f"&identity=github.com/{host}/api&identity_src=git_remote&identity_style=host_path", {"prompt": "Hello."})
        status, answer = self.start_run("cwd=/srv/shop&project=api")
        self.assertEqual((status, answer["code"]), (400, "ambiguous_project"))
        _, _, found = self.server.request("POST", "/workstream/project-candidates", {"workspace": "default", "project": "api"})
        self.assertEqual([each["project"] for each in found["candidates"]], ["acme", "beta"])
        status, answer = self.start_run(project_id=found["candidates"][1]["project_id"])
        self.assertEqual((status, answer["resolved_project"]), (200, found["candidates"][1]))
        self.assertEqual(self.start_run(project_id=str(uuid.uuid4()))[0], 404)
        self.assertNotIn("resolved_project", self.start_run()[1])  # else the server would be necessary from then on

    def run_route(self, run, route, body=None, method="POST"):
        status, _, answer = self.server.request(method, f"/workstream/runs/{run['run_id']}{route}", body)
        return status, answer

    def finish_run(self, run, session, text, **more):
        event = {"event_id": text, "agent": run["resolved_agent"], "native_session_id": session, "kind": "message", "content": text}
        return self.run_route(run, "/finish", {"native_session_id": session, "events": [event], "checkpoint": {}, **more})

    def test_work_belongs_to_the_chosen_project(self):
        (self.shop / ".orvane.toml").write_text('project = "shop"\n')
        write = f"!{harness.PROGRAM} write-page --path notes/cache.md --body 'It is in Redis.'"
        self.claude("Hello.", "/clear", write, "!cd / && claude -p 'Of a helper.'", options=["--project", "other"])
        self.claude("Hello.")
        self.wait_for_events(self.server)
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            sessions = db.execute("SELECT p.name, COUNT(*) FROM sessions s JOIN projects p ON p.id = s.project_id GROUP BY 1 ORDER BY 1")
            self.assertEqual(sessions.fetchall(), [("other", 2), ("scratch", 1), ("shop", 1)])
            pages = db.execute("SELECT p.name FROM pages JOIN projects p ON p.id = project_id WHERE path = 'notes/cache.md'")
            self.assertEqual(pages.fetchall(), [("other",)])

    def by_hand(self, *prompts):
        return subprocess.run(["claude", "-p", *prompts], cwd=self.shop, env=self.environment(), check=False, capture_output=True,
                              text=True).stdout

    def test_agents_started_by_hand_lose_nothing_without_the_server(self):
        (self.shop / ".orvane.toml").write_text("[workstream]\nattach_direct_launches = true\n")
        runs = pathlib.Path(self.server.data_dir) / "runs"
        runs.touch()  # as on a full disk, nothing can be written there
        self.by_hand("One.", f"!kill -9 {self.server.process.pid}", "Two.")
        self.server.process.wait(10)
        self.wait_until((runs.parent / "logs" / "workstream-save.log").exists)
        runs.unlink()
        self.wait_until(lambda: list(runs.glob("*/run.json")))
        self.server = self.start_server(port=self.server.port)
        self.by_hand("Three.")
        [workstream] = self.workstreams()
        self.wait_until(lambda: "Two." in self.said(workstream["workstream_id"]))
        self.assertEqual(self.said(workstream["workstream_id"]).count("One."), 1)

    def test_agents_started_by_hand_can_take_part(self):
        self.claude("First.")
        self.assertNotIn("managed workstream", self.by_hand("Aside."))
        (self.shop / ".orvane.toml").write_text("[workstream]\nattach_direct_launches = true\n")
        self.assertIn("First.", self.by_hand("By hand.", "!claude -p 'Of a helper.'"))
        [workstream] = self.workstreams()
        self.wait_until(lambda: "By hand." in self.said(workstream["workstream_id"]))
        self.assertIn("By hand.", self.claude("And now?", options=["--fresh"]))
        self.assertNotIn("Of a helper.", self.said(workstream["workstream_id"]))

        def hook(event):
            payload = json.dumps({"session_id": "silent", "cwd": str(self.shop), "prompt": "Hm."})
            return subprocess.run([harness.PROGRAM, "hook", "--event", event, "--agent", "claude-code"], input=payload,
                                  cwd=self.shop, env=self.environment(), check=True, capture_output=True, text=True).stdout
        hook("session-start")
        with contextlib.closing(sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite"))) as db, db:
            db.execute("UPDATE managed_runs SET lease_expires_at = 1 WHERE state = 'active'")
        self.claude("Instead.")
        self.assertIn("`default` moved to another session", hook("user-prompt-submit"))
        self.assertNotIn("moved to another session", hook("user-prompt-submit"))

    def test_launchers_can_tell_agents_that_hear_nothing_of_their_hooks(self):
        _, first = self.start_run()
        self.finish_run(first, "a", "Where is the cache?")
        self.assertEqual(self.run_route(first, "/context")[0], 404)
        _, run = self.start_run(agent="crush")
        for _ in range(2):  # nothing is used up until it is accepted
            told = self.run_route(run, "/context")[1]["context"]
            self.assertIn("switches from claude-code", told)
            self.assertIn("Where is the cache?", told)
        self.assertEqual(self.run_route(run, "/context/accept")[0], 204)
        self.assertEqual(self.run_route(run, "/context"), (200, {}))
        self.finish_run(run, "b", "Here.")
        self.assertIn("Where is the cache?", self.run_route(self.start_run(agent="crush")[1], "/context")[1]["context"])  # told anew

    def test_people_in_containers_keep_their_work_apart(self):
        """Their checkouts have the same path."""
        self.server = self.start_server(data="team", ORVANE_AUTH_TOKEN="root-token", ORVANE_AUTH__TOKEN_PEPPER="pepper")
        keys = {}
        for person in "anna", "ben":
            with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
                db.execute("INSERT INTO users (id, username, created_at) VALUES (?, ?, 1)", (uuid.uuid4().bytes, person))
            _, _, issued = self.server.request("POST", "/admin/api-credentials", {"username": person, "label": "test"},
                                               {"authorization": "Bearer root-token"})
            keys[person] = {"ORVANE_AUTH_TOKEN": issued["token"]}

        def run(person, *words):
            return self.orvane("run", "--fresh", "claude", "-p", *words, status=3, **keys[person]).stdout

        run("anna", "Of Anna.")
        self.assertNotIn("Of Anna.", run("ben", "Of Ben."))
        told = run("anna", "More.")
        self.assertIn("Of Anna.", told)
        self.assertNotIn("Of Ben.", told)
        [workstream] = json.loads(self.orvane("workstreams", "--json", **keys["anna"]).stdout)
        self.assertEqual(self.orvane("show", "--json", **keys["anna"]).stderr, "")
        search = ("workstream-search", "--json", "--workstream-id", workstream["workstream_id"])
        self.assertIn("Of Anna.", self.orvane(*search, **keys["anna"]).stdout)
        self.assertEqual(json.loads(self.orvane(*search, **keys["ben"]).stdout), [])

    def test_forgotten_sessions_stay_forgotten(self):
        self.claude("A secret.")
        [workstream] = self.workstreams()
        [transcript] = (pathlib.Path(self.directory) / ".claude/projects/-shop").iterdir()
        self.wait_for_events(self.server)
        self.orvane("purge-session", "--session-id", transcript.stem, "--workspace", "default", "--project", "shop", "--confirm")
        self.assertEqual(self.said(workstream["workstream_id"]), [])
        self.claude("More.")
        self.assertNotIn("A secret.", self.said(workstream["workstream_id"]))


if __name__ == "__main__":
    unittest.main()
