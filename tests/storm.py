"""Agents report events and people write pages while the server, drains and hooks are killed over and over."""

import collections
import http.client
import json
import os
import random
import re
import signal
import sqlite3
import subprocess
import threading
import time

import harness

PROJECTS = ["api", "web", "docs"]


def kill(process):
    process.send_signal(random.choice([signal.SIGKILL] * 4 + [signal.SIGTERM]))


def event(mark, session, step):
    """Sessions of ten steps. Each event has its mark in a place that is stored."""
    if step == 9:
        name, more = "SessionEnd", {"reason": mark}
    elif step == 5:
        name, more = "Stop", {"hook_event_name": "Interrupt", "reason": mark}
    elif step % 3 == 0:
        name, more = "UserPromptSubmit", {"prompt": mark + " and more" * random.choice([0, 10, 3000])}
    else:
        output = {"stdout": "a line\n" * random.choice([0] * 5 + [100] * 5 + [100_000]), "stderr": ""}
        name, more = "PostToolUse", {"tool_name": "Bash", "tool_use_id": mark, "tool_input": {"command": "ls"}, "tool_response": output}
    cwd = "/srv/" + PROJECTS[int(session[-1]) % len(PROJECTS)]
    return name, {"session_id": session, "cwd": cwd, "hook_event_name": name, **more}


class Storm:
    """Everything runs on the data directory `data_dir`."""

    def __init__(self, data_dir):
        self.data_dir, self.port = data_dir, harness.free_port()
        self.environment = harness.environment(data_dir, ORVANE_SERVER_URL=f"http://127.0.0.1:{self.port}")
        self.kept = []  # marks of events that orvane has promised to keep
        self.pages = {}  # the newest text of each that was answered for
        self.kills = collections.Counter()
        self.slowest_start = 0
        self.over = threading.Event()

    def run(self, kills, agents=6):
        workers = [threading.Thread(target=self.work, args=[f"agent-{i}", self.report]) for i in range(agents)]
        workers += [threading.Thread(target=self.work, args=[f"plugin-{i}", self.send]) for i in range(2)]
        workers += [threading.Thread(target=self.drain), threading.Thread(target=self.write_pages)]
        for worker in workers:
            worker.start()
        try:
            while self.kills.total() < kills:
                server = self.start_server()
                time.sleep(random.uniform(0, 0.5))
                kill(server.process)
                self.kills["server"] += 1
                server.stop()
        finally:
            self.over.set()
            for worker in workers:
                worker.join()
        server = self.start_server()
        for _ in range(20):  # drains that hooks have started may still be at it
            with self.start("recover") as recovery:
                recovery.communicate()
            if recovery.returncode == 0:
                break
        server.stop()

    def findings(self):
        """All that is wrong afterwards."""
        wrong = []
        with sqlite3.connect(os.path.join(self.data_dir, "db", "memory.sqlite")) as db:
            wrong += [f"database: {text}" for text, in db.execute("PRAGMA integrity_check") if text != "ok"]
            stored = collections.Counter(re.search(r"(agent|plugin)-\d+\.\d+|$", title + body)[0]
                                         for title, body in db.execute("SELECT title, body FROM observations"))
            texts = dict(db.execute("SELECT path, body FROM pages WHERE is_latest = 1"))
        wrong += [f"lost: {mark}" for mark in self.kept if mark not in stored]
        wrong += [f"{times} times: {mark}" for mark, times in stored.items() if mark and times > 1]
        wrong += [f"page {path}: {texts.get(path)} instead of {number}" for path, number in self.pages.items()
                  if int(texts.get(path, -1)) < number]
        history = subprocess.run(["git", "-C", os.path.join(self.data_dir, "wiki"), "fsck", "--no-dangling"], capture_output=True, text=True)
        return wrong + (["history: " + history.stdout + history.stderr] if history.returncode else [])

    def start_server(self):
        begin = time.monotonic()
        server = harness.Server(self.data_dir, port=self.port)
        self.slowest_start = max(self.slowest_start, time.monotonic() - begin)
        return server

    def start(self, *words, **options):
        return subprocess.Popen([harness.PROGRAM, "--data-dir", self.data_dir, *words], env=self.environment,
                                stdout=subprocess.DEVNULL, stderr=subprocess.PIPE, text=True, **options)

    def work(self, name, tell):
        for number in range(1_000_000):
            if self.over.is_set():
                return
            mark = f"{name}.{number}"
            if tell(mark, *event(mark, f"{name}-{number // 10}", number % 10)):
                self.kept.append(mark)

    def report(self, _, name, payload):
        """As agents do whose hooks run the program."""
        with self.start("hook", "--agent", "claude-code", "--event", name, stdin=subprocess.PIPE) as hook:
            try:
                if random.random() < 0.05:
                    threading.Timer(random.uniform(0, 0.05), self.kill_hook, [hook]).start()
                hook.stdin.write(json.dumps(payload))
                hook.stdin.close()
            except BrokenPipeError:
                pass
            warnings = hook.stderr.read()
        return hook.returncode == 0 and not warnings

    def kill_hook(self, hook):
        if hook.poll() is None:
            kill(hook)
            self.kills["hook"] += 1

    def send(self, mark, name, payload):
        """As agents' plugins do: again and again, until somebody has it."""
        url = f"/hook?event={name}&agent=claude-code&ingest_key={mark.replace('.', '-')}"
        while not self.over.is_set():
            if self.request(url, payload) == 202:
                return True
        return False

    def write_pages(self):
        for number in range(1_000_000):
            if self.over.is_set():
                return
            path = f"notes/{number % 20}.md"
            page = {"workspace": "default", "project": "notes", "path": path, "body": str(number)}
            if self.request("/admin/write-page", page) == 200:
                self.pages[path] = number

    def request(self, url, body):
        connection = http.client.HTTPConnection("127.0.0.1", self.port, timeout=30)
        try:
            connection.request("POST", url, json.dumps(body), {"content-type": "application/json"})
            return connection.getresponse().status
        except (OSError, http.client.HTTPException):
            time.sleep(0.01)
            return None
        finally:
            connection.close()

    def drain(self):
        while not self.over.is_set():
            with self.start("hook-drain") as drain:
                time.sleep(random.uniform(0, 0.5))
                if drain.poll() is None:
                    kill(drain)
                    self.kills["drain"] += 1
                drain.communicate()
