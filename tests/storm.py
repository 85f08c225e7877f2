"""Agents report events while the server, drains and hooks are killed over and over."""

import collections
import json
import os
import random
import signal
import sqlite3
import subprocess
import threading
import time

import harness


class Storm:
    """Everything runs on the data directory `data_dir`; `port` must be free."""

    def __init__(self, data_dir, port, agents=6):
        self.data_dir, self.port, self.agents = data_dir, port, agents
        self.environment = harness.environment(data_dir, ORVANE_SERVER_URL=f"http://127.0.0.1:{port}")
        self.kept, self.unsure = [], []  # prompts whose hook has ended well, and all others
        self.kills = collections.Counter()
        self.over = threading.Event()

    def run(self, kills):
        """Returns how often each prompt is in the database."""
        agents = [threading.Thread(target=self.work, args=[f"agent {i}"]) for i in range(self.agents)]
        drains = [threading.Thread(target=self.drain) for _ in range(2)]
        for thread in agents + drains:
            thread.start()
        try:
            while self.kills.total() < kills:
                server = harness.Server(self.data_dir, port=self.port)
                time.sleep(random.uniform(0, 0.3))
                self.kill(server.process, "server")
                server.stop()
        finally:
            self.over.set()
            for thread in agents + drains:
                thread.join()
        server = harness.Server(self.data_dir, port=self.port)
        recovery = self.start("recover")
        recovery.wait(300)
        server.stop()
        with sqlite3.connect(os.path.join(self.data_dir, "db", "memory.sqlite")) as db:
            return collections.Counter(title for title, in db.execute("SELECT title FROM observations"))

    def start(self, *words, **options):
        return subprocess.Popen([harness.PROGRAM, "--data-dir", self.data_dir, *words], env=self.environment,
                                stdout=subprocess.DEVNULL, stderr=subprocess.PIPE, text=True, **options)

    def kill(self, process, name):
        process.send_signal(signal.SIGKILL)
        self.kills[name] += 1

    def work(self, name):
        for number in range(1_000_000):
            if self.over.is_set():
                return
            prompt = f"{name}: {number}"
            payload = {"session_id": name, "cwd": "/srv/api", "hook_event_name": "UserPromptSubmit", "prompt": prompt}
            hook = self.start("hook", "--agent", "claude-code", "--event", "user-prompt", stdin=subprocess.PIPE)
            hook.stdin.write(json.dumps(payload))
            hook.stdin.close()
            if random.random() < 0.05:
                time.sleep(random.uniform(0, 0.02))
                self.kill(hook, "hook")
            warnings = hook.stderr.read()
            (self.kept if hook.wait() == 0 and not warnings else self.unsure).append(prompt)

    def drain(self):
        while not self.over.is_set():
            drain = self.start("hook-drain")
            time.sleep(random.uniform(0, 0.2))
            if drain.poll() is None:
                self.kill(drain, "drain")
            drain.communicate()
