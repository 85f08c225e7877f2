#!/usr/bin/env python3
"""What was purged stays gone, and what was kept comes back whole, whatever happens in between.

    bench/gone_and_kept.py [--steps 500] [--projects 300] [--seed 1]

Projects move, merge, are renamed and purged, sessions are moved and purged, backups are made and brought back, and the
server is killed, while agents write all the time. After every so many steps each word that was answered for must stand in
the rows and files of the one project that has it by now, and no purged one in any file, index or object of git."""

import argparse
import os
import random
import re
import shutil
import signal
import sqlite3
import subprocess
import sys
import tempfile
import threading
import time
import uuid

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402

WORD = re.compile(rb"q[0-9a-f]{20}q")


def word():
    return "q" + uuid.uuid4().hex[:20] + "q"


class Storm:
    def __init__(self, directory, projects):
        self.directory, self.data = directory, os.path.join(directory, "data")
        self.port = harness.free_port()
        self.pages = {}     # the project that has it, by the word
        self.sessions = {}  # its project and words, by the session's id
        self.purged = set()
        self.joined = {}    # projects that others have taken in, by those
        self.gone = set()   # projects
        self.backups = []   # with what there was then
        self.changing = threading.Lock()  # agents write beside everything but the account of it
        self.count = 0
        self.over = False
        self.start()
        for number in range(projects):
            self.write({"workspace": f"ws{number % 4}", "project": f"p{number}"})

    def start(self):
        self.server = harness.Server(self.data, port=self.port, ORVANE_BACKFILL_ON_START="false")

    def ask(self, path, body=None):
        try:
            status, _, answer = self.server.request("POST" if body is not None else "GET", path, body)
            return status, answer
        except Exception:  # it was killed
            return 0, None

    def run(self, *words):
        return subprocess.run([harness.PROGRAM, "--data-dir", self.data, *words], capture_output=True, text=True,
                              env=harness.environment(self.directory, ORVANE_SERVER_URL=f"http://127.0.0.1:{self.port}"))

    def projects(self):
        status, answer = self.ask("/admin/projects")
        return [{"id": p["project_id"], "workspace": p["workspace_name"], "project": p["project_name"]}
                for p in answer["projects"] if re.match(r"p\d", p["project_name"])] if status == 200 else []

    # --- What agents do

    def write(self, place):
        said = word()
        status, _ = self.ask("/admin/write-page", {"workspace": place["workspace"], "project": place["project"],
                                                   "path": f"notes/{random.randrange(10**9)}.md", "body": f"said {said}"})
        return said if status == 200 else None

    def work(self):
        """Into projects that nobody purges: a word that arrives in that moment may belong to either side."""
        while not self.over:
            places = [p for p in self.projects() if int(re.sub(r"\D", "", p["project"])) % 3 == 0]
            if places and self.changing.acquire(timeout=1):
                try:
                    place = random.choice(places)
                    if said := self.write(place):
                        self.pages[said] = None
                finally:
                    self.changing.release()
            time.sleep(0.02)

    # --- Steps. Each returns whether it did anything.

    def report(self, places):
        place, session, said = random.choice(places), str(uuid.uuid4()), word()
        for event in ("session-start", "user-prompt", "session-end"):
            status, _ = self.ask(f"/hook?agent=claude-code&event={event}&workspace={place['workspace']}"
                                 f"&project={place['project']}&project_src=marker",
                                 {"session_id": session, "cwd": "/srv/checkout", "prompt": f"Please say {said} to everybody"})
            if status != 202:
                return False
        self.sessions[session] = said
        return True

    def add(self, places):
        if said := self.write(place := random.choice(places)):
            self.pages[said] = place["id"]
        return bool(said)

    def move(self, places):
        place, to = random.choice(places), f"ws{random.randrange(5)}"
        return place["workspace"] != to and self.ask("/admin/move-project", {
            "from_workspace": place["workspace"], "to_workspace": to, "project": place["project"], "confirm": True,
            "force": True})[0] == 200

    def merge(self, places):
        one, into = random.sample(places, 2)
        if one["workspace"] != into["workspace"] or is_client(one) != is_client(into):
            return False
        if self.ask("/admin/merge-project", {"workspace": one["workspace"], "from": one["project"],
                                             "into": into["project"], "confirm": True, "force": True})[0] != 200:
            return False
        for said, owner in self.pages.items():
            if owner == one["id"]:
                self.pages[said] = into["id"]
        self.joined[into["id"]] = self.joined.get(into["id"], set()) | self.joined.pop(one["id"], set()) | {one["id"]}
        return True

    def rename(self, places):
        place = random.choice(places)
        number = random.randrange(10**5, 10**6) * 3 + is_client(place)
        return self.ask("/admin/rename-project", {"workspace": place["workspace"], "from": place["project"],
                                                  "to": f"p{number}"})[0] == 200

    def purge(self, places):
        place = random.choice([p for p in places if is_client(p)] or [None])
        if not place:
            return False
        inside = self.sessions_in(place["id"])
        if self.ask("/admin/purge-project", {"workspace": place["workspace"], "project": place["project"], "confirm": True,
                                             "force": True})[0] != 200:
            return False
        gone = {said for said, owner in self.pages.items() if owner == place["id"]}
        self.purged |= gone | {self.sessions.pop(session) for session in inside}
        for said in gone:
            del self.pages[said]
        self.gone |= self.joined.pop(place["id"], set()) | {place["id"]}
        # A backup may have what was not there any more.
        for _, pages, sessions, places, _ in self.backups:
            self.purged |= {said for said, owner in pages.items() if owner in self.gone}
            self.purged |= {said for session, said in sessions.items() if places.get(session) in self.gone}
        return True

    def purge_session(self, places):
        session = random.choice(list(self.sessions) or [None])
        place = next((p for p in places if session and session in self.sessions_in(p["id"])), None)
        if not place or self.ask("/admin/purge-session", {"session_id": self.ids[session], "workspace": place["workspace"],
                                                          "project": place["project"], "confirm": True})[0] != 200:
            return False
        self.purged.add(self.sessions.pop(session))
        return True

    def back_up(self, _):
        archive = os.path.join(self.directory, f"{len(self.backups)}.tar.gz")
        places = {session: place["id"] for place in self.projects() for session in self.sessions_in(place["id"])}
        found = self.find_pages()
        pages = {said: owner or found.get(said, [None])[0] for said, owner in self.pages.items()}
        before = pages, dict(self.sessions), places, dict(self.joined)
        mover = threading.Thread(target=lambda: [self.move(self.projects()) for _ in range(5)])
        mover.start()
        made = self.run("backup", "-o", archive)
        mover.join()
        if made.returncode == 0:
            self.backups.append((archive, *before))
        return made.returncode == 0

    def bring_back(self, _):
        if not self.backups:
            return False
        archive, pages, sessions, _, self.joined = random.choice(self.backups)
        self.joined = dict(self.joined)
        self.server.stop()
        restored = self.run("restore", archive, "--force")
        self.start()
        if restored.returncode:
            print("FAULT: restore", restored.stderr)
            return False
        self.pages = {said: None for said in pages if said not in self.purged}
        self.sessions = {session: said for session, said in sessions.items() if said not in self.purged}
        # Where projects were then is known again by the first look.
        found = self.find_pages()
        for said in self.pages:
            self.pages[said] = found.get(said, [None])[0]
        return True

    def kill(self, places):
        purge = threading.Thread(target=self.move, args=[places])
        purge.start()
        time.sleep(random.uniform(0, 0.2))
        self.server.process.send_signal(signal.SIGKILL)
        self.server.process.wait()
        purge.join()
        self.start()
        return True

    # --- Looking

    def database(self):
        return sqlite3.connect(f"file:{self.data}/db/memory.sqlite?mode=ro", uri=True)

    def sessions_in(self, project):
        with self.database() as db:
            found = db.execute("SELECT s.id, o.body FROM sessions s JOIN observations o ON o.session_id = s.id"
                               " WHERE s.project_id = ? AND o.kind = 'user-prompt'", (uuid.UUID(project).bytes,)).fetchall()
        by_word = {said: session for session, said in self.sessions.items()}
        self.ids = getattr(self, "ids", {})
        inside = set()
        for session, body in found:
            for said in WORD.findall(body.encode()):
                if (name := by_word.get(said.decode())) is not None:
                    self.ids[name] = str(uuid.UUID(bytes=session))
                    inside.add(name)
        return inside

    def find_pages(self):
        found = {}
        with self.database() as db:
            for project, body in db.execute("SELECT project_id, body FROM pages WHERE is_latest = 1 AND path LIKE 'notes/%'"):
                for said in WORD.findall(body.encode()):
                    found.setdefault(said.decode(), []).append(str(uuid.UUID(bytes=project)))
        return found

    def faults(self):
        found = self.find_pages()
        for said, project in self.pages.items():
            places = found.get(said, [])
            if len(places) != 1 or project and places[0] != project:
                yield f"{said} of {project} is in {places}"
        in_files = {}
        for folder, _, names in os.walk(self.data):
            for name in names:
                try:
                    with open(os.path.join(folder, name), "rb") as file:
                        for said in set(WORD.findall(file.read())):
                            in_files.setdefault(said.decode(), []).append(os.path.join(folder, name))
                except FileNotFoundError:
                    pass
        for said in self.pages:
            if not any("/notes/" in file for file in in_files.get(said, [])):
                yield f"{said} is in no file of the wiki"
        objects = subprocess.run(["git", "-C", os.path.join(self.data, "wiki"), "cat-file", "--batch-all-objects", "--batch"],
                                 capture_output=True).stdout
        in_history = {said.decode() for said in WORD.findall(objects)}
        for said in self.purged:
            if said in in_files:
                yield f"purged, and in {in_files[said]}"
            if said in in_history:
                yield "purged, and in the history"


def is_client(place):
    """Those may be purged."""
    return int(re.sub(r"\D", "", place["project"])) % 3 != 0


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--steps", type=int, default=500)
    parser.add_argument("--projects", type=int, default=300)
    parser.add_argument("--seed", type=int, default=1)
    arguments = parser.parse_args()
    random.seed(arguments.seed)
    directory = tempfile.mkdtemp(prefix="orvane-gone-")
    storm = Storm(directory, arguments.projects)
    agent = threading.Thread(target=storm.work)
    agent.start()
    steps = [storm.add] * 6 + [storm.report] * 6 + [storm.move, storm.merge, storm.rename, storm.purge] * 3
    steps += [storm.purge_session] * 2 + [storm.back_up, storm.bring_back, storm.kill]
    faults, done = [], {}
    for number in range(arguments.steps):
        step = random.choice(steps)
        with storm.changing:
            places = storm.projects()
            if len(places) > 1 and step(places):
                done[step.__name__] = done.get(step.__name__, 0) + 1
            is_last = number == arguments.steps - 1
            if step in (storm.bring_back, storm.kill, storm.purge, storm.purge_session) or is_last:
                time.sleep(0.3)
                for fault in storm.faults():
                    if fault not in faults:
                        faults.append(fault)
                        print(f"FAULT after step {number} ({step.__name__}): {fault}")
        if len(faults) > 20:
            break
    storm.over = True
    agent.join()
    storm.server.stop()
    print(done, f"{len(storm.pages)} texts kept, {len(storm.purged)} purged")
    if faults:
        sys.exit(f"{len(faults)} faults; see {directory}")
    shutil.rmtree(directory)


if __name__ == "__main__":
    main()
