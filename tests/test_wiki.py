import os
import shutil
import signal
import sqlite3
import subprocess
import time
import unittest
import uuid

import harness


class WikiTest(harness.TestCase):
    """A person edits the wiki's files with their own tools."""

    def start(self, *options):
        self.server = self.start_server(*options)
        self.wiki = os.path.join(self.server.data_dir, "wiki")
        (workspace, project), = self.query("SELECT workspace_id, id FROM projects")
        self.project = os.path.join(self.wiki, str(uuid.UUID(bytes=workspace)), str(uuid.UUID(bytes=project)))

    def query(self, statement, *values):
        db = sqlite3.connect(f"file:{self.server.data_dir}/db/memory.sqlite?mode=ro", uri=True)
        try:
            return db.execute(statement, values).fetchall()
        finally:
            db.close()

    def edit(self, path, text):
        path = os.path.join(self.project, path)
        os.makedirs(os.path.dirname(path), exist_ok=True)
        with open(path, "w") as file:
            file.write(text)

    def wait_for(self, wanted, find):
        deadline = time.monotonic() + 30
        while (found := find()) != wanted and time.monotonic() < deadline:
            time.sleep(0.02)
        self.assertEqual(found, wanted)

    def expect(self, pages):
        """Waits until these are the texts of all pages."""
        self.wait_for(pages, lambda: dict(self.query("SELECT path, body FROM pages WHERE is_latest = 1")))

    def committed(self, path):
        file = os.path.relpath(os.path.join(self.project, path), self.wiki)
        return subprocess.run(["git", "-C", self.wiki, "show", f"HEAD:{file}"], capture_output=True, text=True).stdout

    def test_the_database_follows(self):
        self.start()
        self.edit("notes/plan.md", "---\ntitle: The plan\n---\nfirst")
        self.expect({"notes/plan.md": "first"})
        self.edit("notes/plan.md", "second")
        self.expect({"notes/plan.md": "second"})
        os.rename(os.path.join(self.project, "notes"), os.path.join(self.project, "texts"))
        self.expect({"texts/plan.md": "second"})
        self.assertEqual(self.query("SELECT trust_class FROM pages WHERE is_latest = 1"), [("operator_authored",)])

    def test_what_happened_while_no_server_ran_is_found(self):
        self.start()
        self.edit("a.md", "one")
        self.expect({"a.md": "one"})
        self.server.stop()
        self.edit("a.md", "two")
        self.start()
        self.expect({"a.md": "two"})
        self.wait_for("two", lambda: self.committed("a.md"))

    def test_a_wiki_brought_along_keeps_its_places(self):
        self.start()
        self.edit("a.md", "text")
        self.expect({"a.md": "text"})
        before = self.query("SELECT id, workspace_id, name FROM projects")
        self.server.stop()
        shutil.rmtree(os.path.join(self.server.data_dir, "db"))
        self.start()
        self.expect({"a.md": "text"})
        self.assertEqual(self.query("SELECT id, workspace_id, name FROM projects"), before)

    def test_one_bad_file_holds_up_no_other(self):
        self.start()
        self.edit("broken.md", "no text\0")
        os.symlink("/etc/passwd", os.path.join(self.project, "link.md"))
        os.symlink("nowhere", os.path.join(self.project, ".#a.md"))
        self.server.stop(signal.SIGKILL)
        self.start()
        self.edit("a.md", "text")
        self.expect({"a.md": "text"})
        for path, error in (("broken.md", "the file is no text that we can read; save it as UTF-8"),
                            ("link.md", "symbolic links and reparse points are not allowed")):
            status, _, answer = self.server.request("GET", f"/admin/read-page?workspace=default&project=scratch&path={path}")
            self.assertEqual(status, 422, answer)
            self.assertIn(error, answer["error"])

    def test_without_a_watcher_files_wait_for_the_next_start(self):
        self.start("--no-watcher")
        self.edit("a.md", "text")
        self.server.stop()
        self.assertEqual(self.query("SELECT path FROM pages"), [])
        self.start()
        self.expect({"a.md": "text"})


if __name__ == "__main__":
    unittest.main()
