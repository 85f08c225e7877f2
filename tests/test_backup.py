"""Nothing of the memory can be lost: backups, bringing them back, beginning anew."""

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

        # What cannot be fetched leaves an earlier backup alone.
        server.stop()
        failed = self.run_program("--data-dir", self.data("data"), "backup", "-o", archive)
        self.assertEqual(failed.returncode, 1)
        self.assertIn("requesting backup from server", failed.stderr)
        with tarfile.open(archive) as tar:
            self.assertEqual(tar.getnames(), names)
        self.assertEqual(os.listdir(self.data("backups")), ["a.tar.gz"])


if __name__ == "__main__":
    unittest.main()
