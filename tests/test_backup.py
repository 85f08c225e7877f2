"""Nothing of the memory can be lost: backups, bringing them back, beginning anew."""

import io
import os
import stat
import tarfile
import unittest

from harness import TestCase


class BackupTest(TestCase):
    def write(self, path, body, project="shop"):
        self.checked("write-page", "--project", project, "--path", path, "--body", body)

    def checked(self, *words, **variables):
        """Runs a command on the data directory and returns what it printed."""
        result = self.run_program("--data-dir", self.data("data"), *words, **variables)
        self.assertEqual(result.returncode, 0, result.stderr)
        return result.stdout

    def data(self, name):
        return os.path.join(self.directory, name)

    def test_a_backup_holds_all_that_a_running_server_keeps(self):
        server = self.start_server()
        self.write("notes/plan.md", "sell more apples")
        os.symlink("/etc/passwd", self.data("data/wiki/passwd.md"))
        with open(self.data("data/config.toml"), "w", encoding="utf-8") as file:
            file.write("# mine\n")
        archive = self.data("backups/a.tar.gz")
        result = self.run_program("--data-dir", self.data("data"), "backup", "--to", archive)
        self.assertEqual(result.returncode, 0, result.stderr)
        self.assertIn("passwd.md", result.stderr)
        self.assertRegex(result.stdout, r"^✓ wrote backup to .*a\.tar\.gz \([\d.]+ KiB\)\n$")
        self.assertEqual(stat.S_IMODE(os.stat(archive).st_mode), 0o600)
        with tarfile.open(archive) as tar:
            names = tar.getnames()
            page = next(name for name in names if name.endswith("notes/plan.md"))
            self.assertIn("sell more apples", tar.extractfile(page).read().decode())
        self.assertEqual(names[0], "wiki")
        self.assertEqual(names[-2:], ["db/memory.sqlite", "config.toml"])
        self.assertIn("wiki/.git/HEAD", names)
        self.assertNotIn("wiki/passwd.md", names)
        self.assertNotIn("backup.unfinished", os.listdir(self.data("data")))

        # A file that others may read stays one. What is protected is not replaced, and no folder is.
        os.chmod(archive, 0o640)
        self.checked("backup", "--to", archive)
        self.assertEqual(stat.S_IMODE(os.stat(archive).st_mode), 0o640)
        folder = self.run_program("--data-dir", self.data("data"), "backup", "--to", self.data("backups"))
        self.assertIn("output path is a directory", folder.stderr)

        # What cannot be fetched leaves an earlier backup alone.
        server.stop()
        failed = self.run_program("--data-dir", self.data("data"), "backup", "-o", archive)
        self.assertEqual(failed.returncode, 1)
        self.assertIn("requesting backup from server", failed.stderr)
        with tarfile.open(archive) as tar:
            self.assertEqual(tar.getnames(), names)
        self.assertEqual(os.listdir(self.data("backups")), ["a.tar.gz"])


    def test_another_machine_gets_the_same_memory(self):
        server = self.start_server()
        self.write("notes/plan.md", "first")
        self.write("notes/plan.md", "second")
        self.assertEqual(server.request("POST", "/hook?event=user-prompt-submit&agent=claude-code", {
            "session_id": "s-1", "prompt": "how many apples?", "cwd": self.directory})[0], 202)
        sessions = lambda server: server.request("GET", "/admin/status")[2]["counts"]["sessions"]
        self.wait_until(lambda: sessions(server) == 1)
        archive = self.data("a.tar.gz")
        backup = self.run_program("--data-dir", self.data("data"), "backup", "-o", archive)
        self.assertIn("holds 1 page(s)", backup.stderr)
        here = self.run_program("--data-dir", self.data("data"), "restore", archive, "--force")
        self.assertIn("a server is using", here.stderr)
        self.assertIn(f"kill {server.process.pid}", here.stderr)
        server.stop()

        # One that was looked at before has a history of its own.
        self.start_server(data="other").stop()
        refused = self.run_program("--data-dir", self.data("other"), "restore", archive)
        self.assertIn("is non-empty (pass --force to overwrite)", refused.stderr)
        restored = self.run_program("--data-dir", self.data("other"), "restore", archive, "--force")
        self.assertEqual(restored.returncode, 0, restored.stderr)
        self.assertIn("1 page(s) and 1 session(s)", restored.stdout)
        self.assertNotIn("left out", restored.stderr)  # git's settings are our own
        self.assertFalse([name for folder in ("wiki", "db") for name in os.listdir(self.data("other/" + folder))
                          if name.startswith(".orvane-tmp")])
        other = self.start_server(data="other")
        page = other.request("GET", "/admin/read-page?workspace=default&project=shop&path=notes/plan.md")[2]
        self.assertIn("second", page["body"])
        self.assertEqual(sessions(other), 1)
        commits = other.request("GET", "/admin/checkpoints?limit=50")[2]
        self.assertGreaterEqual(len(str(commits)), 100)
        status, _, written = other.request("POST", "/admin/write-page", {
            "workspace": "default", "project": "shop", "path": "notes/new.md", "body": "third"})
        self.assertEqual(status, 200, written)
        self.assertTrue(written["checkpoint"], written)

    def test_settings_come_back_only_when_asked(self):
        config = self.data("data/config.toml")

        def write(text):
            with open(config, "w", encoding="utf-8") as file:
                file.write(text)

        def read(path):
            with open(path, encoding="utf-8") as file:
                return file.read()

        server = self.start_server()
        write("# then\n")
        archive = self.data("a.tar.gz")
        self.checked("backup", "-o", archive)
        server.stop()
        self.assertNotIn("config.toml", self.checked("restore", archive, "--force"))
        write("# now\n")
        self.assertIn("kept the live config.toml", self.checked("restore", archive, "--force"))
        self.assertEqual((read(config), read(config + ".from-backup")), ("# now\n", "# then\n"))
        self.checked("restore", archive, "--force", "--with-config")
        self.assertEqual(read(config), "# then\n")

    def test_no_damaged_or_hostile_archive_changes_anything(self):
        server = self.start_server()
        self.write("notes/plan.md", "keep me")
        archive = self.data("a.tar.gz")
        self.checked("backup", "-o", archive)
        server.stop()
        with open(archive, "rb") as file:
            whole = file.read()
        flipped = bytearray(whole)
        flipped[-6] ^= 1  # in the checksum
        spoilt = [whole[:len(whole) * part // 12] for part in range(12)] + [whole[:-1], bytes(flipped)]
        for name, kind in (("../out.md", tarfile.REGTYPE), ("wiki/link.md", tarfile.SYMTYPE), ("notes.txt", tarfile.REGTYPE),
                           ("db/other.sqlite", tarfile.REGTYPE)):
            packed = io.BytesIO()
            with tarfile.open(fileobj=packed, mode="w:gz") as tar:
                member = tarfile.TarInfo(name)
                member.type = kind
                member.linkname = "/etc/passwd"
                tar.addfile(member)
            spoilt.append(packed.getvalue())
        before = self.tree()
        for number, content in enumerate(spoilt):
            with open(self.data("spoilt.tar.gz"), "wb") as file:
                file.write(content)
            result = self.run_program("--data-dir", self.data("data"), "restore", self.data("spoilt.tar.gz"), "--force")
            self.assertEqual(result.returncode, 1, f"{number}: {result.stdout}")
            self.assertEqual(self.tree(), before, number)

    def tree(self):
        """All files of the memory, with their times."""
        return {os.path.join(folder, name): os.stat(os.path.join(folder, name)).st_mtime_ns
                for top in ("wiki", "db") for folder, _, names in os.walk(self.data("data/" + top)) for name in names}

    def test_a_lost_database_is_made_anew_and_reset_begins_anew(self):
        self.checked("auth", "enable")
        server = self.start_server()
        self.write("notes/plan.md", "sell apples")
        self.write("notes/plan.md", "sell quokkas", project="client")
        archive = self.data("a.tar.gz")
        self.checked("backup", "-o", archive)
        self.checked("purge-project", "--project", "client", "--confirm")
        server.stop()
        self.assertIn("non-empty SQLite store (workspaces=1", self.run_program(
            "--data-dir", self.data("data"), "reindex").stderr)
        os.rename(self.data("data/db"), self.data("db-lost"))
        self.assertIn("reindexed 1 pages across", self.checked("reindex"))
        # What was purged before that stays gone.
        self.assertIn("1 purged project(s)", self.checked("restore", archive, "--force"))
        self.start_server()
        self.assertIn("sell apples", self.checked("read-page", "--project", "shop", "notes/plan.md"))
        self.servers[-1].stop()

        self.assertIn("would remove", self.checked("reset"))
        self.assertTrue(os.listdir(self.data("data/wiki")))
        self.assertEqual(self.checked("reset", "--confirm"), "")
        self.assertEqual(os.listdir(self.data("data/wiki")) + os.listdir(self.data("data/db")), [])
        server = self.start_server()
        self.write("notes/plan.md", "sell pears")
        self.assertIn("notes/plan.md", self.checked("search", "pears", "--project", "shop"))


    def test_whatever_people_write_an_export_is_one_that_others_can_read(self):
        self.start_server()
        self.write("notes/plan.md", "see [[notes/idea]], with ghp_abcdefghijklmnopqrstuvwxyz0123456789")
        self.write("notes/index.md", "a page")
        [folder] = [folder for folder, _, names in os.walk(self.data("data/wiki")) if "plan.md" in names]
        with open(os.path.join(folder, "idea.md"), "w", encoding="utf-8") as file:
            file.write("---\ntitle: [not closed\nstale_after: soon\n---\nan idea\n")
        result = self.run_program("--data-dir", self.data("data"), "export-okf", "--project", "shop", "--to", "okf.tar.gz")
        self.assertEqual(result.returncode, 0, result.stderr)
        self.assertIn("`stale_after` on notes/idea.md is not a valid OKF", result.stderr)
        with tarfile.open(self.data("okf.tar.gz")) as tar:
            texts = {name: tar.extractfile(name).read().decode() for name in tar.getnames()}
        self.assertEqual(list(texts)[0], "index.md")
        self.assertEqual(set(texts), {"index.md", "notes/plan.md", "notes/idea.md", "notes/index-page.md"})
        self.assertTrue(texts["index.md"].startswith('---\nokf_version: "0.3"\n---\n'), texts["index.md"])
        self.assertIn("see [notes/idea](idea.md), with [REDACTED:github_token]", texts["notes/plan.md"])
        self.assertIn("type: Note", texts["notes/idea.md"])
        self.assertNotIn("soon", texts["notes/idea.md"])


if __name__ == "__main__":
    unittest.main()
