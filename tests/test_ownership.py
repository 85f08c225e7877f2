"""What is somebody's stays theirs, whatever happens to accounts, projects, files or the database: every kind of thing that
belongs to a person, and everything that changes who somebody or something is."""

import glob
import json
import os
import re
import shutil
import sqlite3
import tempfile
import unittest
import urllib.parse
import uuid

import harness

SETTINGS = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__TOKEN_PEPPER": "pepper",
            "ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN": "proxy-token", "ORVANE_SLOTS__PER_USER": "true",
            "ORVANE_LOG": "info,orvane_mcp::auth=debug"}
ROOT = {"authorization": "Bearer root-token"}
ALONE, SESSION = (str(uuid.uuid4()) for _ in range(2))

# Each has a word that nobody else says, beside the one that all are found by.
OF_ANA = {"prompt", "sessionpage", "slot", "handoff", "closed"}
OF_ROOT = {"rootprompt", "roothandoff", "rootpage"}


def proxied(name):
    return {"authorization": "Bearer proxy-token", "x-memory-actor-user": name, "x-orvane-client": "test"}


def secret(thing):
    return f"The walrus of quag{thing}quag"


class OwnershipTest(harness.TestCase):
    template = keys = None  # made once, and copied for each change

    @classmethod
    def tearDownClass(cls):
        if cls.template:
            shutil.rmtree(cls.template, ignore_errors=True)

    # --- A server that was one person's, and then a team's

    def serve(self, **settings):
        self.server = self.start_server("--enable-web", "--enable-api", data=self.data, **{**SETTINGS, **settings})
        return self.server

    def call(self, tool, arguments, headers):
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": tool, "arguments": arguments}}
        answer = self.server.request("POST", "/mcp", message, headers)[2]
        return answer.decode() if isinstance(answer, bytes) else json.dumps(answer)

    def write(self, headers, project, path, thing, **more):
        answer = self.call("memory_write_page", {"workspace": "default", "project": project, "path": path,
                                                 "body": secret(thing), **more}, headers)
        self.assertNotIn('"error"', answer)

    def report(self, headers, session, project, thing):
        for event in ("SessionStart", "UserPromptSubmit", "Stop"):
            answer = self.server.request("POST", f"/hook?event={event}&agent=claude-code",
                                         {"hook_event_name": event, "session_id": session, "cwd": f"/srv/{project}",
                                          "prompt": secret(thing), "last_assistant_message": "Done"}, headers)
            self.assertEqual(answer[0], 202, answer)

    def hand_over(self, headers, thing):
        answer = self.call("memory_handoff_begin", {"workspace": "default", "project": "shop", "summary": secret(thing)}, headers)
        self.assertNotIn('"error"', answer)

    def orvane(self, *words, status=0):
        done = self.run_program(*words, ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN="root-token",
                                ORVANE_AUTH__TOKEN_PEPPER="pepper", ORVANE_DATA_DIR=self.server.data_dir)
        self.assertEqual(done.returncode, status, done.stdout + done.stderr)
        return done.stdout + done.stderr

    def add(self, name):
        self.orvane("user", "add-human", "--username", name)
        return {"authorization": f"Bearer {self.post('/admin/api-credentials', username=name, label='test')['token']}"}

    def post(self, route, **body):
        status, _, answer = self.server.request("POST", route, body, ROOT)
        self.assertEqual(status, 200, answer)
        return answer

    def make_template(self):
        alone = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__TOKEN_PEPPER": "pepper"}
        self.server = self.start_server(data="template", **alone)
        self.report(ROOT, ALONE, "shop", "rootprompt")
        self.hand_over(ROOT, "roothandoff")
        self.write(ROOT, "shop", f"sessions/{ALONE}.md", "rootpage", session_id=ALONE)
        self.server.stop()
        self.server = self.start_server("--enable-web", data="template", **SETTINGS)
        keys = {name: self.add(name) for name in ("ana", "ben")}
        ana = keys["ana"]
        self.report(ana, SESSION, "shop", "prompt")
        self.write(ana, "shop", f"sessions/{SESSION}.md", "sessionpage", session_id=SESSION)
        self.write(ana, "shop", "_slots/mine.md", "slot")
        self.write(ana, "shop", "notes/all.md", "shared")
        self.hand_over(ana, "handoff")
        self.write(ana, "pay", "notes/salaries.md", "closed")
        self.orvane("project", "access", "--project", "pay", "--mode", "restricted")
        self.server.stop()
        type(self).template, type(self).keys = tempfile.mkdtemp(prefix="orvane-e2e-"), keys
        shutil.copytree(self.server.data_dir, self.template, symlinks=True, dirs_exist_ok=True)

    def begin(self):
        if not self.template:
            self.make_template()
        self.data = f"data-{len(self.servers)}"
        shutil.copytree(self.template, os.path.join(self.directory, self.data), symlinks=True)
        self.people = {**self.keys, "zed": proxied("zed")}
        self.serve()

    # --- Who is told what

    def paths(self):
        """Of all files below a project's folder, whichever."""
        files = glob.glob(self.server.data_dir + "/wiki/*/*/**/*.md", recursive=True)
        return sorted({"/".join(file.split("/wiki/")[1].split("/")[2:]) for file in files})

    def things(self, person):
        headers = self.people[person]
        answers = []
        for project in self.projects():
            place = {"workspace": "default", "project": project}
            answers += [self.call(tool, {**place, **more}, headers) for tool, more in (
                ("memory_query", {"query": "walrus", "limit": 50}), ("memory_recent", {"limit": 50}), ("memory_status", {}),
                ("memory_handoff_list", {}), ("memory_briefing", {}), ("memory_read_page", {"query": "walrus"}),
                *(("memory_read_page", {"path": path}) for path in self.paths()))]
            query = urllib.parse.urlencode({**place, "cwd": f"/srv/{project}", "agent": "codex", "session_id": "x", "q": "walrus",
                                            "query": "walrus", "briefing": "on"})
            sessions = [f"/web/w/default/{project}/s/{session}" for session in (ALONE, SESSION)]
            answers += [str(self.server.request("GET", f"{route}?{query}", None, headers)[2]) for route in (*self.routes, *sessions)]
        return set(re.findall(r"quag(\w+?)quag", " ".join(answers)))

    def projects(self):
        return [project["project_name"] for project in self.server.request("GET", "/admin/projects", None, ROOT)[2]["projects"]]

    @property
    def routes(self):
        found = re.findall(r"route method=GET path=(\S+) gate=(?:programs|pages)", "".join(self.server.log))
        return [path for path in found if "{" not in path and "watch" not in path and "events" not in path]

    def check(self, lost=(), gained=()):
        self.assertEqual(self.things("zed"), {"shared"})
        self.assertEqual(self.things("ben"), {"shared"} | set(gained))
        self.assertEqual(self.things("ana"), ({"shared"} | OF_ANA) - set(lost))
        self.people["root"] = ROOT
        self.assertLessEqual(OF_ROOT, self.things("root"))

    # --- What changes who somebody or something is

    def folder(self, project="shop"):
        for manifest in glob.glob(self.server.data_dir + "/wiki/*/*/_meta.md"):
            with open(manifest, encoding="utf-8") as file:
                if f"project: {project}\n" in file.read():
                    return os.path.dirname(manifest)
        raise AssertionError(project)

    def restart(self, between=lambda: None, **settings):
        self.server.stop()
        between()
        self.serve(**settings)

    def lose_database(self):
        os.rename(self.server.data_dir + "/db", self.server.data_dir + "/db-damaged")

    def settle(self, path):
        """Until the server has read a file that somebody has put there."""
        def is_known():
            with sqlite3.connect(self.server.data_dir + "/db/memory.sqlite") as db:
                return db.execute("SELECT 1 FROM pages WHERE path = ? AND is_latest", (path,)).fetchone()
        self.wait_until(is_known)

    def tidy_session_pages(self):
        """People sort them into folders, and synchronisers leave copies."""
        folder = self.folder() + "/sessions/"
        os.mkdir(folder + "2026")
        copies = [f"{SESSION} 2.md", f"Copy of {SESSION}.md", f"{SESSION}.sync-conflict-20270101-120000-ABCDEFG.md"]
        for name in copies:
            shutil.copy(f"{folder}{SESSION}.md", folder + name)
        shutil.copytree(folder, self.folder() + "/archive")
        shutil.copytree(self.folder() + "/_slots", self.folder() + "/_slots 2")
        os.rename(f"{folder}{ALONE}.md", f"{folder}2026/{ALONE}.md")
        for name in (*copies, f"2026/{ALONE}.md"):
            self.settle("sessions/" + name)
        self.settle(f"archive/{ALONE}.md")
        self.settle("_slots 2/u-ana/mine.md")

    def copy_ledger(self):
        [ledger] = glob.glob(self.folder() + "/log-*.md")
        for name in ("{} 2.md", "{}.sync-conflict-20270101-120000-ABCDEFG.md", "Copy of {}.md"):
            shutil.copy(ledger, os.path.join(self.folder(), name.format(os.path.basename(ledger)[:-3])))
        shutil.copy(ledger, self.folder() + "/notes/january.md")
        shutil.copy(self.folder() + "/notes/all.md", self.folder() + "/notes/last.md")
        for name in ("january", "last"):
            self.settle(f"notes/{name}.md")

    def purge_where_it_began(self):
        """Its page lies in another one, to which its marker has sent it."""
        session = str(uuid.uuid4())
        self.report(self.people["ana"], session, "first", "prompt")
        self.orvane("move-session", session, "--to", "shop", "--confirm", "--force")
        self.write(self.people["ana"], "shop", f"sessions/{session}.md", "sessionpage", session_id=session)
        with sqlite3.connect(self.server.data_dir + "/db/memory.sqlite") as db:
            db.execute("UPDATE sessions SET project_id = (SELECT id FROM projects WHERE name = 'first') WHERE id = ?",
                       (uuid.UUID(session).bytes,))
        self.orvane("purge-project", "--project", "first", "--confirm", "--force")

    def restore_backup(self):
        """Of before a project was closed, and joined another."""
        self.write(self.people["ana"], "plans", "notes/plan.md", "closed")
        self.orvane("backup", "-o", "b.tar.gz")
        self.orvane("project", "access", "--project", "plans", "--mode", "restricted")
        self.orvane("merge-project", "--from", "plans", "--into", "pay", "--confirm", "--force")
        self.restart(lambda: self.orvane("restore", "b.tar.gz", "--force"))

    def open_by_files(self):
        """A pull, or `git checkout` of last week's files."""
        manifest = self.folder("pay") + "/_meta.md"
        with open(manifest, encoding="utf-8") as file:
            text = file.read()
        self.assertIn("access: restricted", text)
        with open(manifest, "w", encoding="utf-8") as file:
            file.write(text.replace("access: restricted", "access: open"))
        self.restart()

    def move_to_notes(self):
        folder = self.folder()
        for source, name in ((f"sessions/{SESSION}.md", "monday"), (f"sessions/{ALONE}.md", "sunday")):
            os.rename(f"{folder}/{source}", f"{folder}/notes/{name}.md")
            self.settle(f"notes/{name}.md")

    def join_projects(self):
        self.write(self.people["ben"], "tools", "notes/tool.md", "shared")
        self.orvane("merge-project", "--from", "shop", "--into", "tools", "--confirm", "--force")

    def save_late(self):
        """An editor still has the slot of a project that moves."""
        [slot] = glob.glob(self.folder() + "/_slots/*/mine.md")
        with open(slot, encoding="utf-8") as file:
            text = file.read()
        self.orvane("move-project", "--from-workspace", "default", "--project", "shop", "--to-workspace", "work", "--confirm", "--force")
        os.makedirs(os.path.dirname(slot))
        with open(slot, "w", encoding="utf-8") as file:
            file.write(text + "\nMore.\n")
        self.wait_until(lambda: glob.glob(self.server.data_dir + "/wiki/*/*/recovered/_slots/*/mine.md"))

    def test_nothing_that_happens_tells_anybody_what_is_somebody_elses(self):
        def others_sign_in():
            for name in ("Ana", "ANA", "Ben"):
                self.call("memory_status", {}, proxied(name))

        changes = {
            "nothing": lambda: None,
            "pages of one person in folders, and copies": self.tidy_session_pages,
            "copies of the ledger": self.copy_ledger,
            "names in other letters": others_sign_in,
            "another account": lambda: self.add("cleo"),
            "a renamed project": lambda: self.orvane("rename-project", "--from", "shop", "--to", "store"),
            "a slot that is saved where its project was": self.save_late,
            "a purge of the project where the session began": self.purge_where_it_began,
            "a project that joins another": self.join_projects,
            "a backup that comes back": self.restore_backup,
            "files of a time when it was open": self.open_by_files,
            "a page that somebody moves to the notes": self.move_to_notes,
        }
        for name, change in changes.items():
            with self.subTest(name):
                self.begin()
                change()
                self.check()
                self.server.stop()

    def test_whoever_gains_or_loses_a_project_is_named(self):
        self.begin()
        ana, ben, zed = (self.people[name] for name in ("ana", "ben", "zed"))
        self.write(ben, "team", "notes/a.md", "shared")
        self.write(zed, "team", "notes/b.md", "shared")
        self.report(zed, str(uuid.uuid4()), "team", "shared")
        self.assertRegex(self.orvane("project", "access", "--project", "team", "--mode", "restricted"), r"(?s)user:zed")

        # Once ben was let into a project that was closed for a while.
        self.write(ana, "tools", "notes/a.md", "shared")
        self.orvane("user", "grant", "--user", "ben", "--project", "tools", "--level", "write")
        merge = ("merge-project", "--from", "tools", "--into", "pay")
        for confirm in ("--dry-run", "--confirm"):
            self.assertRegex(self.orvane(*merge, confirm, "--force"), r"may read it, too: ben\n")
        self.assertIn("closed", self.things("ben"))

        # Whom only the proxy knows keeps what they made, and may be let in.
        self.write(zed, "zeds", "notes/z.md", "shared")
        self.orvane("project", "access", "--project", "zeds", "--mode", "restricted")
        self.assertNotIn("closed", self.things("zed"))
        self.orvane("merge-project", "--from", "zeds", "--into", "pay", "--confirm", "--force")
        self.assertIn("closed", self.things("zed"))

        # Who made a closed project goes along with a session into a new one.
        self.report(ana, SESSION, "pay", "closed")
        session = str(uuid.uuid4())
        self.report(ana, session, "pay", "closed")
        self.orvane("move-session", session, "--to", "payday", "--create", "--force", "--confirm")
        self.assertNotIn("not authorized", self.call("memory_status", {"workspace": "default", "project": "payday"}, ana))

    def test_words_that_wait_are_filed_under_nobody_elses_name(self):
        self.begin()
        tokens = {name: headers["authorization"].split()[1] for name, headers in self.people.items() if name != "zed"}
        [key] = [key for key in self.server.request("GET", "/admin/api-credentials", None, ROOT)[2]["credentials"]
                 if key["preview"].endswith(tokens["ana"][-4:])]
        machine = self.directory + "/machine"

        def hook(name, **payload):
            self.run_program("--data-dir", machine, "hook", "--agent", "claude-code", "--event", "user-prompt",
                             stdin=json.dumps({"hook_event_name": "UserPromptSubmit", "cwd": "/srv/shop", **payload}),
                             ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN=tokens[name])
            self.run_program("--data-dir", machine, "hook-drain", ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN=tokens[name])

        def owners(word):
            with sqlite3.connect(self.server.data_dir + "/db/memory.sqlite") as db:
                return db.execute("SELECT s.actor_user FROM observations o JOIN sessions s ON s.id = o.session_id"
                                  " WHERE o.body LIKE ?", (f"%{word}%",)).fetchall()

        self.post(f"/admin/api-credentials/{key['id']}/revoke")
        hook("ana", session_id="a", prompt="Sell the pears")
        hook("ben", session_id="b", prompt="Buy some plums")
        self.assertEqual((owners("pears"), owners("plums")), ([], [("user:ben",)]))
        tokens["ana"] = self.post(f"/admin/api-credentials/{key['id']}/rotate")["token"]
        hook("ana", session_id="c", prompt="Wait for figs")
        self.assertEqual((owners("pears"), owners("figs")), ([("user:ana",)], [("user:ana",)]))

    def test_a_name_in_other_letters_is_the_same_person(self):
        self.begin()
        mia = proxied("Mia")
        self.write(mia, "mias", "notes/m.md", "mias")
        self.hand_over(mia, "miashandoff")
        self.write(mia, "shop", "_slots/mine.md", "miasslot")
        self.orvane("project", "access", "--project", "mias", "--mode", "restricted")
        hers = {"workspace": "default", "project": "mias", "path": "notes/m.md"}
        self.assertIn(secret("mias"), self.call("memory_read_page", hers, proxied("MIA")))
        self.people["mia"] = self.add("mia")
        self.assertEqual(self.things("mia"), {"shared", "mias", "miashandoff", "miasslot"})
        self.assertEqual(self.things("ben"), {"shared"})
        self.assertIn("is the name of this server's root", self.orvane("user", "add-human", "--username", "Root", status=1))
        self.restart(ORVANE_AUTH__ROOT_USERNAME="Ben")
        self.assertRegex("".join(self.server.log), "an ordinary account has the name of this server's root.*username=ben")


if __name__ == "__main__":
    unittest.main()
