"""A team works for some weeks on a server of its own. Its repositories get remotes and other names, are cloned by several
addresses, move, split and join; its projects are closed. Somebody from outside calls folders and repositories the same all
the time. Everybody's words lie where they belong, and the stranger finds none of the closed ones."""

import json
import os
import sqlite3
import subprocess
import unittest
import urllib.parse
import uuid

import harness

ROOT = {"authorization": "Bearer root-token"}


class TeamTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.begin()

    def begin(self, **settings):
        self.server = self.start_server(data=f"data-{len(self.servers)}", ORVANE_AUTH_TOKEN="root-token",
                                        ORVANE_AUTH__TOKEN_PEPPER="pepper", **settings)
        self.keys = {name: self.add_person(name) for name in ("anna", "cleo", "dan")}
        self.words = 0
        self.closed_words = set()

    def database(self):
        return sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite"))

    def add_person(self, name):
        with self.database() as db:
            db.execute("INSERT INTO users (id, username, created_at) VALUES (?, ?, 1)", (uuid.uuid4().bytes, name))
        return self.operate("/admin/api-credentials", username=name, label="agent")["token"]

    def operate(self, route, /, **body):
        status, _, answer = self.server.request("POST", route, body, ROOT)
        self.assertEqual(status, 200, (route, body, answer))
        return answer

    def change(self, *words):
        """What an operator does with a command."""
        done = self.run_program(*words, ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN="root-token")
        self.assertEqual(done.returncode, 0, done.stdout + done.stderr)

    def close(self, project, workspace="default"):
        """For anna, who began it, and for cleo. dan is out."""
        place = {"workspace": workspace, "project": project}
        self.operate("/admin/projects/access", **place, mode="restricted")
        self.operate("/admin/users/cleo/grant", **place, level="write")

    # --- Checkouts ---

    def folder(self, path, marker=None):
        directory = os.path.join(self.directory, path)
        os.makedirs(directory, exist_ok=True)
        if marker:
            with open(os.path.join(directory, ".orvane.toml"), "w", encoding="utf-8") as file:
                file.write(marker)
        return directory

    def git(self, directory, *words):
        subprocess.run(["git", "-C", directory, *words], check=True, capture_output=True,
                       env={"PATH": os.environ["PATH"], "HOME": self.directory})

    def repository(self, path, remote=None):
        directory = self.folder(path)
        self.git(directory, "init", "-q")
        if remote:
            self.git(directory, "remote", "add", "origin", remote)
        return directory

    # --- Who does what ---

    def person(self, name):
        home = self.folder(f"homes/{name}")
        return harness.environment(home, ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN=self.keys[name],
                                   ORVANE_DATA_DIR=os.path.join(home, "data"))

    def run_as(self, name, directory, *words, stdin=""):
        return subprocess.run([harness.PROGRAM, *words], input=stdin, capture_output=True, text=True, timeout=60,
                              cwd=directory, env=self.person(name))

    def new_words(self):
        self.words += 1
        return f"quintessence{self.words}"

    def works(self, name, directory):
        """A prompt, and a page by the person's agent. Returns the projects that got them."""
        words, session = self.new_words(), str(uuid.uuid4())
        payload = {"session_id": session, "hook_event_name": "UserPromptSubmit", "cwd": directory,
                   "prompt": f"Remember {words}"}
        done = self.run_as(name, directory, "hook", "--agent", "claude-code", "--event", "user-prompt",
                           stdin=json.dumps(payload))
        self.assertEqual(done.returncode, 0, done.stderr)
        self.run_as(name, directory, "hook-drain")
        page = {"path": f"notes/{words}.md", "body": f"The {words} of {name}."}
        self.run_as(name, directory, "call", "memory_write_page", json.dumps(page))
        return self.place_of(words)

    def says(self, name, project, workspace="default"):
        """A page for a project that the agent names itself."""
        words = self.new_words()
        self.call(name, "memory_write_page", workspace=workspace, project=project, path=f"notes/{words}.md", body=words)
        return self.place_of(words)

    def reports(self, name, cwd, **query):
        """An event as it stands on the wire: of another machine, or made up."""
        words = self.new_words()
        query = urllib.parse.urlencode({"event": "UserPromptSubmit", "agent": "codex", **query})
        payload = {"session_id": str(uuid.uuid4()), "cwd": cwd, "prompt": f"Remember {words}"}
        status, _, answer = self.server.request("POST", f"/hook?{query}", payload,
                                                {"authorization": f"Bearer {self.keys[name]}"})
        self.assertEqual(status, 202, answer)
        return self.place_of(words)

    def call(self, name, tool, **arguments):
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": tool, "arguments": arguments}}
        return json.dumps(self.server.request("POST", "/mcp", message, {"authorization": f"Bearer {self.keys[name]}"})[2])

    def place_of(self, words):
        """"wage", or "wage open" while everybody may read it."""
        with self.database() as db:
            found = db.execute(
                "SELECT DISTINCT iif(w.name = 'default', '', w.name || '/') || p.name || iif(p.access_mode = 'open', ' open', '')"
                " FROM projects p JOIN workspaces w ON w.id = p.workspace_id"
                " WHERE p.id IN (SELECT project_id FROM observations WHERE body LIKE ?1 OR title LIKE ?1"
                "  UNION SELECT project_id FROM pages WHERE body LIKE ?1) ORDER BY 1", (f"%{words}%",)).fetchall()
        places = [place for place, in found]
        if places and not any(place.endswith(" open") for place in places):
            self.closed_words.add(words)
        return ", ".join(places)

    def check_stranger(self):
        """dan finds nothing of what was closed, and hears no name of a closed project."""
        for words in self.closed_words:
            self.assertNotIn(f"The {words}", self.call("dan", "memory_query", query=words, **{"global": True}), words)

    # --- The weeks ---

    def test_a_repository_changes_its_address_its_folder_and_its_name(self):
        wage = self.repository("anna/wage")
        self.assertEqual(self.works("anna", wage), "wage open")
        self.close("wage")
        self.assertEqual(self.says("cleo", "wage"), "wage")
        self.git(wage, "remote", "add", "origin", "https://git.example/acme/wage.git")
        self.assertEqual(self.works("anna", wage), "acme-wage")
        self.git(wage, "remote", "set-url", "origin", "https://git.example/acme/wages.git")
        self.assertEqual(self.works("anna", wage), "acme-wages")
        for number, address in enumerate(("git@work:acme/wages.git", "ssh://git@ssh.git.example:443/acme/wages.git", "gh:acme/wages")):
            clone = self.repository(f"cleo/{number}/wages", address)
            self.assertNotIn("open", self.works("cleo", clone), address)

        toll = self.repository("anna/toll")
        self.works("anna", toll)
        self.close("toll")
        os.rename(toll, toll + "-new")
        self.assertEqual(self.works("anna", toll + "-new"), "toll")
        self.git(self.directory, "clone", "-q", toll + "-new", "cleo/road")
        self.assertEqual(self.works("cleo", os.path.join(self.directory, "cleo/road")), "road")

        # Two people share an open one. Its memory stays where it is, too.
        till = self.repository("anna/till")
        self.works("anna", till)
        self.says("cleo", "till")
        self.git(till, "remote", "add", "origin", "https://git.example/acme/till.git")
        self.works("anna", till)
        with self.database() as db:
            self.assertEqual(db.execute("SELECT name FROM projects WHERE name LIKE '%till'").fetchall(), [("acme-till",)])
        self.check_stranger()

    def test_a_stranger_calls_everything_the_same(self):
        for name in ("fee", "loan", "lend"):
            remote = None if name == "fee" else f"https://git.example/acme/{name}"
            own = self.repository(f"anna/{name}", remote)
            self.works("anna", own)
            self.close(name if name == "fee" else f"acme-{name}")
        self.reports("dan", "/x/fee", identity="git.example/acme/fee", identity_src="git_remote", identity_style="path")
        self.git(os.path.join(self.directory, "anna/fee"), "remote", "add", "origin", "https://git.example/acme/fee.git")
        self.assertEqual(self.works("anna", os.path.join(self.directory, "anna/fee")), "fee")

        marked = {name: self.folder(f"cleo/{name}", f'project = "{name}"') for name in ("loan", "lend")}
        for name, folder in marked.items():
            self.assertEqual(self.works("cleo", folder), f"acme-{name}")
        self.assertEqual(self.works("dan", self.folder("dan/loan")), "loan-2 open")
        self.assertEqual(self.works("dan", self.repository("dan/lend", "https://git.example/dan/lend")), "dan-lend open")
        self.assertEqual(self.says("cleo", "loan"), "acme-loan")
        for name, folder in marked.items():
            self.assertEqual(self.works("cleo", folder), f"acme-{name}")

        self.reports("anna", "/srv/rota")
        self.close("rota")
        self.assertEqual(self.reports("cleo", "/home/cleo/rota"), "rota")
        for trap in ("/home/cleo", "/home"):
            self.reports("dan", trap)
        self.assertEqual(self.reports("cleo", "/home/cleo/rota"), "rota")
        self.reports("dan", "/srv/rota/src", repository="/srv/rota/src")
        self.assertEqual(self.reports("cleo", "/srv/rota/src", repository="/srv/rota"), "rota")
        self.check_stranger()

    def test_projects_are_renamed_moved_and_joined(self):
        self.reports("anna", "/srv/staff")
        self.close("staff")
        for name, now, command in (
                ("pays", "pays-now", ("rename-project", "--from", "pays", "--to", "pays-now")),
                ("fees", "fin/fees", ("move-project", "--project", "fees", "--to-workspace", "fin", "--confirm", "--force")),
                ("duties", "staff", ("merge-project", "--from", "duties", "--into", "staff", "--confirm", "--force"))):
            self.reports("anna", f"/srv/{name}")
            self.close(name)
            self.reports("dan", f"/x/{name}", identity=f"git.example/dan/{name}", identity_src="git_remote", identity_style="path")
            self.change(*command)
            self.assertEqual(self.says("cleo", name), now)
            self.assertEqual(self.works("cleo", self.folder(f"cleo/{name}", f'project = "{name}"')), now)
        # Nor does dan learn what they are called now.
        for route in ("/messages?workspace=default&project=pays", "/api/v1/workspaces/default/projects/pays/pages"):
            answer = self.server.request("GET", route, headers={"authorization": f"Bearer {self.keys['dan']}"})
            self.assertNotIn("pays-now", str(answer[2]))
        self.check_stranger()


if __name__ == "__main__":
    unittest.main()
