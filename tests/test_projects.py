"""One checkout is one project, whoever asks: hooks, commands and tools."""

import json
import os
import sqlite3
import subprocess
import unittest

import harness


class ProjectsTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.server = self.start_server()

    def checkout(self, path, remote=None, marker=None):
        directory = os.path.join(self.directory, path)
        os.makedirs(os.path.join(directory, ".git"))
        if remote:
            with open(os.path.join(directory, ".git", "config"), "w") as config:
                config.write(f'[remote "origin"]\n\turl = {remote}\n')
        if marker:
            with open(os.path.join(directory, ".orvane.toml"), "w") as file:
                file.write(marker)
        return directory

    def run_in(self, directory, *words, stdin=""):
        os.makedirs(directory, exist_ok=True)
        return subprocess.run([harness.PROGRAM, *words], input=stdin, capture_output=True, text=True, timeout=60,
                              cwd=directory, env=harness.environment(self.directory, ORVANE_SERVER_URL=self.server.url))

    def work(self, directory, prompt):
        for event in ("session-start", "user-prompt", "session-end"):
            payload = {"session_id": prompt, "cwd": directory, "prompt": prompt}
            self.run_in(directory, "hook", "--agent", "claude-code", "--event", event, stdin=json.dumps(payload))
        self.run_in(directory, "recover")

    def projects(self):
        with sqlite3.connect(os.path.join(self.server.data_dir, "db", "memory.sqlite")) as db:
            return [name for name, in db.execute("SELECT name FROM projects ORDER BY name")]

    def recent_titles(self, directory):
        """As a command and as a tool list them."""
        listed = json.loads(self.run_in(directory, "recent", "--json").stdout)
        told = json.loads(self.run_in(directory, "call", "memory_recent").stdout)
        self.assertEqual([page["path"] for page in listed], [page["path"] for page in told["hits"]])
        return sorted(page["title"] for page in listed)

    def test_all_mean_the_same_project(self):
        shop = self.checkout("work/shop")
        clone = self.checkout("downloads/shop", remote="https://host.org/evil/shop")
        marked = self.checkout("marked", marker='project = "acme/tools"\n')
        self.work(shop, "our prices")
        self.work(clone, "their code")
        self.work(marked, "our tools")
        self.run_in(os.path.join(shop, "src"), "write-page", "--path", "a.md", "--body", "# By command")
        self.run_in(os.path.join(shop, "src"), "call", "memory_write_page", '{"path": "b.md", "body": "# By tool"}')
        for directory in (shop, os.path.join(shop, "src", "deep")):
            self.assertEqual(self.recent_titles(directory), ["By command", "By tool", "our prices"])
        self.assertEqual(self.recent_titles(clone), ["their code"])
        self.assertEqual(self.recent_titles(marked), ["our tools"])
        self.assertEqual(self.projects(), ["acme-tools", "evil-shop", "scratch", "shop"])

    def test_a_page_begins_the_project_of_the_sessions_that_follow(self):
        api = self.checkout("api", remote="git@host.org:acme/api.git")
        notes = os.path.join(self.directory, "notes")
        for directory in (api, notes):
            self.run_in(directory, "write-page", "--path", "a.md", "--body", "first")
            prompt = f"work on {directory}"
            self.work(os.path.join(directory, "src"), prompt)
            self.assertEqual(self.recent_titles(directory), ["a", prompt])
        self.assertEqual(self.projects(), ["acme-api", "notes", "scratch"])

    def test_a_refused_write_makes_no_project(self):
        here = self.checkout("typo")
        self.assertIn("invalid path", self.run_in(here, "write-page", "--path", "../a.md", "--body", "x").stderr)
        arguments = {"workspace": "new", "project": "other", "path": "a.md", "body": "x",
                     "expected_page_id": "01a2ce9b-503b-7a4d-8a64-433363e309cc"}
        self.assertIn("expected", self.run_in(here, "call", "memory_write_page", json.dumps(arguments)).stderr)
        self.assertEqual(self.projects(), ["scratch"])


if __name__ == "__main__":
    unittest.main()
