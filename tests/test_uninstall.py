"""`orvane uninstall` leaves a home as it was before orvane came."""

import json
import os
import pathlib
import re

from harness import TestCase, unittest

# What people have: comments, layouts of their own, empty members, hooks and servers of other programs.
THEIRS = {
    ".claude/settings.json": '{\n\t"model": "opus",\n\t"hooks": {}\n}\n',
    ".claude.json": '{"numStartups": 12, "mcpServers": {}}',
    ".codex/config.toml": 'model = "o4"  # fast\n\n[mcp_servers.files]\ncommand = "files"\n',
    ".codex/hooks.json": json.dumps({"hooks": {"Stop": [{"hooks": [{"type": "command", "command": "say done"}]}]}}),
    ".cursor/mcp.json": '{\n    "mcpServers": {\n        "files": {"command": "files"}\n    }\n}',
    ".gemini/settings.json": "{}",
    ".gemini/antigravity-cli/settings.json": '{"statusLine": {"type": "command", "command": "my-line"}}\n',
    ".config/zed/settings.json": '// mine\n{\n  "theme": "One",  // dark\n}\n',
    ".config/opencode/opencode.json": '{\n  "$schema": "https://opencode.ai/config.json"\n}\n',
    ".kimi-code/config.toml": '# mine\ndefault_model = "k2"\n\n[[hooks]]\nevent = "Stop"\ncommand = "say done"\n',
    ".kiro/agents/mine.json": '{"name": "mine"}\n',
    ".cline/hooks/notes.txt": "mine\n",
    "work/CLAUDE.md": "# Rules\n\nLeave what stands between `<!-- orvane:start -->` and `<!-- orvane:end -->` alone.\n",
}


class UninstallTest(TestCase):
    def setUp(self):
        super().setUp()
        self.home = pathlib.Path(self.directory, "home")
        self.write(THEIRS)
        self.data = pathlib.Path(self.directory, "data")
        self.program("opencode", "echo 1.2.3")

    def write(self, files):
        for name, text in files.items():
            path = self.home / name
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_text(text)

    def program(self, name, script):
        """One of the agents' own."""
        path = pathlib.Path(self.directory, "bin", name)
        path.parent.mkdir(exist_ok=True)
        path.write_text(f"#!/bin/sh\n{script}\n")
        path.chmod(0o755)

    def orvane(self, *words):
        (self.home / "work").mkdir(exist_ok=True)
        finished = self.run_program("--data-dir", self.data, *words, HOME=str(self.home),
                                    PATH=f"{self.directory}/bin:{os.environ['PATH']}", ORVANE_HOST_CWD=str(self.home / "work"))
        self.assertEqual(finished.returncode, 0, finished.stdout + finished.stderr)
        return finished.stdout

    def files(self):
        """All but the copies that each change leaves."""
        return {str(path.relative_to(self.home)): path.read_text() if path.is_file() else None
                for path in self.home.rglob("*") if ".bak-" not in path.name}

    def install_everything(self):
        printed_only = {("install-mcp", name) for name in ("pi", "dsh", "hermes")}
        for command, option in ("install-hooks", "--agent"), ("install-mcp", "--client"):
            names = re.search(r"\[(claude-code,.*?)\]", self.orvane(command, "--help"), re.S)[1]
            for name in re.findall(r"[\w-]+", names):
                if (command, name) not in printed_only:
                    self.orvane(command, option, name, "--apply")

    def test_a_home_is_as_it_was(self):
        before = self.files()
        self.install_everything()
        installed = self.files()
        self.assertGreater(len(installed), len(before) + 30)
        plan = self.orvane("uninstall")
        self.assertEqual(self.files(), installed)
        self.orvane("uninstall", "--apply")
        self.assertEqual(self.files(), before)


if __name__ == "__main__":
    unittest.main()
