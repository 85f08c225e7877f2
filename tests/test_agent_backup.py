"""`backup-agents` and `restore-agents`: what people taught their agents, from one machine to another."""

import gzip
import hashlib
import io
import json
import os
import pathlib
import tarfile

from harness import TestCase, unittest

SECRET = "hunter2-correct-horse"
FILES = {
    ".claude/settings.json": json.dumps({"env": {"API_TOKEN": SECRET}, "model": "opus"}, indent=4),
    ".claude.json": '{"mcpServers": {"a": {"command": "a", "args": ["--auth-token", "%s"], "env": {"K": "${API_TOKEN}"}}}}' % SECRET,
    ".codex/config.toml": f'# caf\u00e9\n[mcp_servers.a]\ncommand = "a"\nbearer_token = "{SECRET}"  # keep\n',
    ".config/zed/settings.json": '// password: %s\n{\n  "theme": "One",\n}\n' % SECRET,
    ".claude/skills/deploy/SKILL.md": "# Deploy\n",
    ".claude/skills/deploy/run.sh": "#!/bin/sh\n",
    ".claude/skills/deploy/node_modules/x.js": "",
    "work/AGENTS.md": "# Rules\n",
}


def pack(path, files, **manifest):
    """An archive as somebody else might make it: {target: content}, or a list of (name in the archive, entry, content)."""
    with tarfile.open(path, "w:gz") as archive:
        def add(name, content, **header):
            info = tarfile.TarInfo(name)
            info.size = len(content)
            for key, value in header.items():
                setattr(info, key, value)
            archive.addfile(info, io.BytesIO(content))
        entries = []
        for name, entry, content in files:
            if content is not None:
                add(name, content)
            if entry is not None:
                entries.append({"agent": "claude-code", "asset_kind": "skill", "scope": "global", "archive_path": name,
                                "target_relative": ".claude/skills/" + name,
                                "sha256": hashlib.sha256(content or b"").hexdigest(), **entry})
        add("manifest.json", json.dumps({"version": 1, "created_at": "", "host": {"os": "linux", "arch": "x86_64"},
                                         "sanitized": False, "entries": entries, **manifest}).encode())


class AgentBackupTest(TestCase):
    def setUp(self):
        super().setUp()
        self.archive = pathlib.Path(self.directory, "backups/agents.tar.gz")

    def write(self, home, files):
        for name, text in files.items():
            path = pathlib.Path(self.directory, home, name)
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text, encoding="latin-1")

    def orvane(self, home, *words, status=0, **variables):
        work = pathlib.Path(self.directory, home, "work")
        work.mkdir(parents=True, exist_ok=True)
        done = self.run_program(*words, HOME=str(work.parent), ORVANE_HOST_CWD=str(work), **variables)
        self.assertEqual(done.returncode, status, done.stdout + done.stderr)
        return done.stdout + done.stderr

    def test_another_machine_gets_everything_but_secrets(self):
        self.write("old", FILES)
        home = pathlib.Path(self.directory, "old")
        (home / ".claude/skills/deploy/run.sh").chmod(0o755)
        (home / ".claude/skills/link").symlink_to("/etc")
        self.assertIn("[ClaudeCode] MCP config   global   -> ", self.orvane("old", "backup-agents", "--to", self.archive, "--dry-run"))
        self.assertFalse(self.archive.parent.exists())
        said = self.orvane("old", "backup-agents", "--to", self.archive)
        self.assertIn("Backed up 7 agent assets", said)
        self.assertIn("skills/link: it is a link", said)
        self.assertEqual(self.archive.stat().st_mode & 0o777, 0o600)
        self.assertNotIn(SECRET.encode(), gzip.decompress(self.archive.read_bytes()))

        # Nobody loses the secrets that the archive lacks.
        self.assertIn("All 7 selected assets are already identical",
                      self.orvane("old", "restore-agents", "--from", self.archive, "--apply", "--force"))

        preview = self.orvane("new", "restore-agents", "--from", self.archive)
        self.assertEqual(preview.count("[CREATE]"), 7)
        self.orvane("new", "restore-agents", "--from", self.archive, "--apply")
        new = pathlib.Path(self.directory, "new")
        self.assertEqual((new / ".claude/skills/deploy/run.sh").stat().st_mode & 0o777, 0o755)
        self.assertEqual(json.loads((new / ".claude.json").read_text())["mcpServers"]["a"]["env"], {"K": "${API_TOKEN}"})
        self.assertEqual((new / "work/AGENTS.md").read_text(), "# Rules\n")
        self.assertIn("already identical", self.orvane("new", "restore-agents", "--from", self.archive, "--apply"))

    def test_files_of_the_user_are_replaced_only_by_force_and_kept(self):
        self.write("old", FILES)
        self.orvane("old", "backup-agents", "--to", self.archive, "--include-secrets", "--agents", "claude")
        self.write("new", {".claude/settings.json": "mine"})
        settings = pathlib.Path(self.directory, "new/.claude/settings.json")
        self.assertIn("3 created, 0 updated, 0 identical, 1 skipped",
                      self.orvane("new", "restore-agents", "--from", self.archive, "--apply"))
        self.assertEqual(settings.read_text(), "mine")
        self.assertIn("1 updated", self.orvane("new", "restore-agents", "--from", self.archive, "--apply", "--force"))
        self.assertIn(SECRET, settings.read_text())
        copy, = settings.parent.glob("*.bak-*")
        self.assertEqual(copy.read_text(), "mine")

    def test_when_one_file_fails_all_get_their_old_content_back(self):
        pack(self.archive_in("a.tar.gz"), [("a", {}, b"new"), ("b", {}, b"new"), ("c" * 250, {}, b"new")])
        self.write("new", {".claude/skills/a": "old"})
        said = self.orvane("new", "restore-agents", "--from", f"{self.directory}/a.tar.gz", "--apply", "--force", status=1)
        self.assertIn("earlier writes were rolled back", said)
        skills = pathlib.Path(self.directory, "new/.claude/skills")
        self.assertEqual({path.name for path in skills.iterdir() if ".bak-" not in path.name}, {"a"})
        self.assertEqual((skills / "a").read_text(), "old")

    def archive_in(self, name):
        return os.path.join(self.directory, name)

    def test_archives_of_strangers_write_nothing(self):
        one = [("a", {}, b"x")]
        cases = {
            "unauthorized path: .bashrc": [("a", {"target_relative": ".bashrc"}, b"x")],
            "unauthorized path: .claude/skills/../../.bashrc": [("a", {"target_relative": ".claude/skills/../../.bashrc"}, b"x")],
            "unauthorized path: .claude/skills": [("a", {"scope": "project", "target_relative": ".claude/skillsx/a"}, b"x")],
            "unsafe path: ../a": [("../a", {}, b"x")],
            "integrity mismatch": [("a", {"sha256": "0" * 64}, b"x")],
            "missing its required SHA-256": [("a", {"sha256": None}, b"x")],
            "unsafe permission bits 4755": [("a", {"mode": 0o4755}, b"x")],
            "references missing asset": [("a", {}, None)],
            "unmanifested asset": [*one, ("b", None, b"x")],
            "duplicate asset path": [*one, ("a", {}, None)],
            "more than one asset": [*one, ("b", {"target_relative": ".claude/skills/a"}, b"x")],
        }
        for message, files in cases.items():
            with self.subTest(message):
                pack(self.archive_in("x.tar.gz"), [("good", {}, b"x"), *files])
                said = self.orvane("new", "restore-agents", "--from", self.archive_in("x.tar.gz"), "--apply", status=1)
                self.assertIn(message, said)
                self.assertFalse(os.path.exists(os.path.join(self.directory, "new/.claude")))
        pack(self.archive_in("x.tar.gz"), one, version=2)
        self.assertIn("version 2 is not supported",
                      self.orvane("new", "restore-agents", "--from", self.archive_in("x.tar.gz"), status=1))


if __name__ == "__main__":
    unittest.main()
