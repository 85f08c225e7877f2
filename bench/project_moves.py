#!/usr/bin/env python3
"""Projects move, merge, are renamed and purged while agents write and the server is killed.

    bench/project_moves.py [--pages 10000] [--kills 60]

Tells how long each took and how long searches waited meanwhile, and compares all that is left with a plain account of
what was written: nothing may be missing, and of what was purged no word may stand in any file."""

import argparse
import collections
import os
import random
import re
import shutil
import signal
import sqlite3
import statistics
import sys
import tempfile
import threading
import time
import uuid

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402

WORDS = "river stone lantern copper meadow harbour signal thread window ember".split()


def mark():
    return "m" + uuid.uuid4().hex[:20]


class Account:
    """What was written, by the project that has it now."""

    def __init__(self):
        self.lock = threading.Lock()
        self.marks = collections.defaultdict(set)  # by the project's id
        self.gone = set()

    def join(self, source, target):
        with self.lock:
            self.marks[target] |= self.marks.pop(source, set())

    def purge(self, project):
        with self.lock:
            self.gone |= self.marks.pop(project, set())


class Trial:
    def __init__(self, pages, projects=20):
        self.directory = tempfile.mkdtemp(prefix="orvane-moves-")
        self.account = Account()
        self.over = threading.Event()
        self.times = collections.defaultdict(list)
        self.searches = []
        self.operation = None
        self.reported = set()
        self.port = harness.free_port()
        self.start()
        for number in range(projects):
            kind = "client" if number % 5 == 4 else "team"
            status, _, _ = self.ask("/admin/write-page", {"workspace": f"ws{number % 3}", "project": f"{kind}-{number}",
                                                           "path": "first.md", "body": "first"})
            assert status == 200, status
        self.server.stop()
        self.fill(pages // projects)
        self.start()
        while True:
            found = sum(project["page_count"] for project in self.projects())
            if found >= pages // projects * projects:
                break
            time.sleep(1)
        self.names = {project["project_name"] for project in self.projects()}
        print(f"{found} pages in {projects} projects")

    def start(self):
        begun = time.monotonic()
        self.server = harness.Server(os.path.join(self.directory, "data"), port=self.port,
                                     ORVANE_EMBEDDING_PROVIDER="none")
        return time.monotonic() - begun

    def ask(self, path, body=None):
        try:
            return self.server.request("POST" if body is not None else "GET", path, body)
        except (OSError, Exception) as error:  # it was killed
            return 0, {}, str(error)

    def projects(self):
        while True:
            status, _, answer = self.ask("/admin/projects")
            if status == 200:
                return answer["projects"]
            time.sleep(0.05)

    def fill(self, count):
        """As a person brings a wiki along."""
        wiki = os.path.join(self.directory, "data", "wiki")
        for workspace in os.listdir(wiki):
            for project in os.listdir(os.path.join(wiki, workspace)) if len(workspace) == 36 else []:
                folder = os.path.join(wiki, workspace, project, "notes")
                if not os.path.exists(os.path.join(wiki, workspace, project, "first.md")):
                    continue
                os.makedirs(folder, exist_ok=True)
                for number in range(count):
                    word = mark()
                    with open(os.path.join(folder, f"{'common' if number < 20 else project[-6:]}-{number}.md"), "w") as file:
                        file.write(f"# Page {number}\n\n{word} " + " ".join(random.choices(WORDS, k=120)) + "\n")
                    self.account.marks[project].add(word)

    # --- beside the moves

    def write(self):
        while not self.over.is_set():
            project = random.choice([p for p in self.projects() if p["project_name"].startswith("team")])
            word = mark()
            status, _, _ = self.ask("/admin/write-page", {"workspace": project["workspace_name"],
                                                           "project": project["project_name"],
                                                           "path": f"late/{word}.md", "body": f"{word} was late"})
            if status == 200:  # wherever the project is by now
                with self.account.lock:
                    self.account.marks["late"].add(word)
            time.sleep(0.01)

    def report(self):
        """An agent whose checkout goes on saying what the project was called at first."""
        first = [p for p in self.projects() if p["project_name"].startswith("team")]
        while not self.over.is_set():
            place, session = random.choice(first), str(uuid.uuid4())
            for event in ("session-start", "user-prompt", "user-prompt", "stop", "session-end"):
                word = mark()
                status, _, _ = self.ask(f"/hook?agent=claude-code&event={event}&workspace={place['workspace_name']}"
                                        f"&project={place['project_name']}&project_src=marker",
                                        {"session_id": session, "cwd": "/srv/checkout", "prompt": f"remember {word}"})
                if status == 202 and event == "user-prompt":
                    self.reported.add(word)

    def search(self):
        while not self.over.is_set():
            project = random.choice(self.projects())
            begun = time.monotonic()
            status, _, _ = self.ask(f"/admin/search?q={random.choice(WORDS)}&workspace={project['workspace_name']}"
                                    f"&project={project['project_name']}")
            if status == 200:
                self.searches.append((self.operation, time.monotonic() - begun))
            time.sleep(0.005)

    # --- the moves

    def change(self):
        projects = self.projects()
        by_id = {p["project_id"]: p for p in projects}
        kind = random.choice(["move", "move", "merge", "rename", "purge"])
        own = [p for p in projects if p["project_name"].startswith("team")]
        clients = [p for p in projects if p["project_name"].startswith("client")]
        if kind == "merge" and len(own) > 6:
            one = random.choice(own)
            others = [p for p in own if p["workspace_name"] == one["workspace_name"] and p is not one]
            if not others:
                return
            into = random.choice(others)
            path, body = "/admin/merge-project", {"workspace": one["workspace_name"], "from": one["project_name"],
                                                  "into": into["project_name"], "confirm": True, "force": True}
        elif kind == "purge" and len(clients) > 1:
            one = random.choice(clients)
            path, body = "/admin/purge-project", {"workspace": one["workspace_name"], "project": one["project_name"],
                                                  "confirm": True}
        elif kind == "rename":
            one = random.choice(projects)
            if one["workspace_name"] == "default":
                return
            path, body = "/admin/rename-project", {
                "workspace": one["workspace_name"], "from": one["project_name"],
                "to": re.sub(r"\d+.*", "", one["project_name"]) + str(random.randrange(10**6))}
        else:
            kind = "move"
            one = random.choice(own + clients)
            to = f"ws{random.randrange(4)}"
            if to == one["workspace_name"]:
                return
            path, body = "/admin/move-project", {"from_workspace": one["workspace_name"], "to_workspace": to,
                                                 "project": one["project_name"], "confirm": True, "force": True}
        self.operation = kind
        begun = time.monotonic()
        status, _, answer = self.ask(path, body)
        took = time.monotonic() - begun
        self.operation = None
        if status == 200:
            self.times[kind].append((took, one["page_count"]))
        elif status:
            print("refused:", kind, status, str(answer)[:200])
        while not status and not self.up.is_set():
            time.sleep(0.02)
        if kind in ("merge", "purge"):  # the database says whether it happened
            left = {p["project_id"] for p in self.projects()}
            if one["project_id"] not in left:
                if kind == "purge":
                    self.account.purge(one["project_id"])
                else:
                    self.account.join(one["project_id"], into["project_id"])

    def keep_changing(self):
        while not self.over.is_set():
            self.change()

    def run(self, kills, calm):
        self.up = threading.Event()
        self.up.set()
        workers = [threading.Thread(target=work) for work in (self.write, self.report, self.report, self.search,
                                                         self.keep_changing)]
        for worker in workers:
            worker.start()
        time.sleep(calm)
        self.print_times()
        starts = []
        for _ in range(kills):
            time.sleep(random.uniform(0, 0.8))
            self.up.clear()
            self.server.process.send_signal(signal.SIGKILL)
            self.server.process.wait()
            starts.append(self.start())
            self.up.set()
        if starts:
            print(f"{kills} kills, slowest start {max(starts):.2f} s")
        self.over.set()
        for worker in workers:
            worker.join()
        time.sleep(2)

    def print_times(self):
        for kind, all_times in sorted(self.times.items()):
            slowest = max(all_times)
            print(f"{kind}: {len(all_times)} times, median {statistics.median(t for t, _ in all_times):.2f} s, slowest"
                  f" {slowest[0]:.2f} s for {slowest[1]} pages")
        quiet = [took for operation, took in self.searches if not operation]
        busy = [took for operation, took in self.searches if operation]
        for name, took in (("quiet", quiet), ("beside a change", busy)):
            if len(took) > 1:
                print(f"searches {name}: median {1000 * statistics.median(took):.1f} ms, 95 % within"
                      f" {1000 * statistics.quantiles(took, n=20)[-1]:.1f} ms ({len(took)})")

    def compare(self):
        self.server.stop()
        data = os.path.join(self.directory, "data")
        faults = []
        with sqlite3.connect(os.path.join(data, "db", "memory.sqlite")) as db:
            pages = db.execute("SELECT lower(hex(workspace_id)), lower(hex(project_id)), path, body FROM pages"
                               " WHERE is_latest = 1").fetchall()
            if left := db.execute("SELECT * FROM wiki_moves").fetchall():
                faults.append(f"unfinished moves: {left}")
        found = collections.defaultdict(set)
        hyphened = lambda digits: str(uuid.UUID(digits))  # noqa: E731
        for workspace, project, path, body in pages:
            marks = set(re.findall(r"\bm[0-9a-f]{20}\b", body))
            found[hyphened(project)] |= marks
            file = os.path.join(data, "wiki", hyphened(workspace), hyphened(project), path)
            text = open(file).read() if os.path.exists(file) else ""
            if not all(word in text for word in marks):
                faults.append(f"row and file differ: {file}")
        with sqlite3.connect(os.path.join(data, "db", "memory.sqlite")) as db:
            bodies = " ".join(body for body, in db.execute("SELECT title || body FROM observations"))
        if missing := self.reported - set(re.findall(r"\bm[0-9a-f]{20}\b", bodies)):
            faults.append(f"{len(missing)} of {len(self.reported)} reported events are missing")
        if len(self.names) < (count := len({p for p in found})):
            faults.append(f"{count} projects have pages, and there were {len(self.names)}: {self.names}")
        everywhere = set().union(*found.values())
        for project, marks in self.account.marks.items():
            where = everywhere if project == "late" else found[project]
            if missing := marks - where:
                faults.append(f"{len(missing)} of {len(marks)} texts of {project} are missing, such as {min(missing)}")
        pattern = re.compile(rb"\bm[0-9a-f]{20}\b")
        for folder, _, names in os.walk(data):
            for name in names:
                with open(os.path.join(folder, name), "rb") as file:
                    if words := {word.decode() for word in pattern.findall(file.read())} & self.account.gone:
                        faults.append(f"{len(words)} purged texts are in {os.path.join(folder, name)}")
        print(f"{len(everywhere)} texts found, {len(self.account.gone)} purged")
        for fault in faults[:20]:
            print("FAULT:", fault)
        return faults


if __name__ == "__main__":
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("--pages", type=int, default=10_000)
    parser.add_argument("--kills", type=int, default=60)
    parser.add_argument("--calm", type=float, default=30, help="seconds without kills, to measure")
    arguments = parser.parse_args()
    trial = Trial(arguments.pages)
    trial.run(arguments.kills, arguments.calm)
    faults = trial.compare()
    if faults:
        sys.exit(f"{len(faults)} faults; see {trial.directory}")
    shutil.rmtree(trial.directory)
