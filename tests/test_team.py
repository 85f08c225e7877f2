"""A team works for some weeks on a server of its own. Its repositories get remotes and other names, are cloned by several
addresses, move, split and join; its projects are closed. Somebody from outside calls folders and repositories the same all
the time. Everybody's words lie where they belong, and the stranger finds none of the closed ones."""

import json
import os
import re
import shutil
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
        done = self.run_program(*words, "--confirm", "--force", ORVANE_SERVER_URL=self.server.url, ORVANE_AUTH_TOKEN="root-token")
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
        return ", ".join(place for place, in found)


if __name__ == "__main__":
    unittest.main()
