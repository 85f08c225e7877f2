import json
import os
import pathlib
import signal
import subprocess
import threading
import unittest

import harness
from model_service import ModelService

KEY = "sk-ant-api03-" + "Ab3dEf6hIj" * 9


def page(path, text="It splits text."):
    return {"path": path, "title": path, "body_markdown": text, "tags": []}


class BootstrapTest(harness.TestCase):
    """A model writes the first pages of a repository that has existed for a while."""

    def make_repository(self, name="api", files=(), format="sha1"):
        """With one commit."""
        root = pathlib.Path(self.directory, name)
        self.git(self.directory, "init", "--quiet", f"--object-format={format}", name)
        for path, text in {"README.md": "# The API\n", **dict(files)}.items():
            (root / path).parent.mkdir(parents=True, exist_ok=True)
            (root / path).write_text(text)
        self.git(root, "add", "--all")
        self.git(root, "commit", "--quiet", "--message", "fix(cache): let entries expire\n\nThey filled the disk.")
        return root

    def git(self, directory, *words):
        subprocess.run(["git", "-c", "user.name=Ana", "-c", "user.email=ana@example.org", *words], cwd=directory, check=True,
                       env=harness.environment(self.directory))

    def start(self, *answers):
        """Returns the model and a server that asks it."""
        model = ModelService(*answers, is_compatible=True)
        self.addCleanup(model.close)
        return model, self.serve(model)

    def serve(self, model):
        return self.start_server(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m", ORVANE_LLM_BASE_URL=model.url)

    def bootstrap(self, root, server, *options):
        return self.run_program("bootstrap", "--repo-path", root, "--project", root.name, "--workspace", "default", *options,
                                ORVANE_SERVER_URL=server.url if server else "http://127.0.0.1:1")

    def outcome(self, done):
        self.assertEqual(done.returncode, 0, done.stderr)
        return json.loads(done.stdout.partition("--- machine-readable ---")[2])

    def wiki_file(self, path):
        [found] = pathlib.Path(self.directory, "data", "wiki").rglob(path)
        return found

    def test_only_what_may_leave_the_checkout_goes_to_the_model(self):
        outside = pathlib.Path(self.directory, "outside.md")
        outside.write_text("private to its owner")
        root = self.make_repository(files={
            "docs/deploy.md": f"The key is {KEY}.",
            "docs/private/plan.md": "Nobody must know.",
            "docs/team/.orvane.toml": '[capture]\nignore_paths = ["*.md"]\n',
            "docs/team/names.md": "Nobody must know them either.",
            ".orvane.toml": '[capture]\nignore_paths = ["docs/private"]\n',
            ".gitignore": "*.own.md\nbuild/\n",
            "CLAUDE.md": "<!-- orvane:start -->\nNobody but us says this.\n<!-- orvane:end -->\n",
            "docs/plan.own.md": "Nobody else must know.",
            "docs/build/all.md": "Nobody wrote this.",
            "docs/node_modules/left/README.md": "Nobody here wrote this.",
            "src/lexer.rs": "\n//! Splits text.\n//!\n//! Into words.\nfn main() {}\n//! not this\n"})
        (root / "docs/link.md").symlink_to(outside)
        (root / "AGENTS.md").symlink_to(outside)
        model, server = self.start({"pages": [page("concepts/lexer")], "rationale": "All of it."})
        planned = self.outcome(self.bootstrap(root, None, "--dry-run"))
        done = self.outcome(self.bootstrap(root, server))
        self.assertEqual(done["sources_by_kind"],
                         {"git_commits": 1, "readme": 1, "doc_files": 1, "module_headers": 1, "project_rules": 0})
        same = ["sources_by_kind", "estimated_input_tokens", "llm_chunks", "sources_dropped"]
        self.assertEqual([planned[name] for name in same], [done[name] for name in same])
        self.assertEqual(model.refused, [])
        [request] = model.seen
        said = request["messages"][-1]["content"]
        for text in ["# The API", "let entries expire", "They filled the disk.", "Splits text.\n\nInto words.\n", "The key is [RED"]:
            self.assertIn(text, said)
        for text in [KEY, "Nobody", "private to its owner", "not this"]:
            self.assertNotIn(text, said)

    def test_a_history_of_another_repository_stays_where_it_is(self):
        secret = self.make_repository("secret")
        root = self.make_repository("guest")
        self.git(secret, "worktree", "add", "--quiet", "../tree")
        self.git(root, "commit", "--quiet", "--allow-empty", "--message", "fix: say more")
        self.git(self.directory, "clone", "--quiet", "--depth=1", f"file://{root}", "shallow")
        for checkout in ["tree", "shallow"]:
            planned = self.outcome(self.bootstrap(root.parent / checkout, None, "--dry-run"))
            self.assertEqual(planned["sources_by_kind"]["git_commits"], 1, checkout)

        os.rename(root / ".git", root / "own")
        for entry, make in {"a file": lambda path: path.write_text("gitdir: ../secret/.git"),
                            "a link": lambda path: path.symlink_to("../secret/.git")}.items():
            with self.subTest(entry):
                make(root / ".git")
                done = self.bootstrap(root, None, "--dry-run")
                self.assertIn("its .git leads to another repository. With --exclude-git it is left out", done.stderr)
                (root / ".git").unlink()

    def test_a_repository_gives_no_orders_and_takes_nothing_away(self):
        root = self.make_repository(format="sha256")  # which our library can't read
        model, server = self.start({"pages": [
            page("_rules/deploy.md"), page("_slots/current-focus"), page("sessions/a.md"), page("../x.md"), page("Bootstrap.md"),
            page("concepts/lexer"), page("concepts/lexer.md", "later"), page("notes/plan.md"), page("notes/Mine.md"),
            page("linked/here.md")]})
        for path in ["notes/plan.md", "notes/mine.md"]:
            body = {"workspace": "default", "project": "api", "path": path, "body": "My own words."}
            self.assertEqual(server.request("POST", "/admin/write-page", body)[0], 200)
        (self.wiki_file("plan.md").parent.parent / "linked").symlink_to(self.directory)
        done = self.bootstrap(root, server)
        self.assertEqual(self.outcome(done)["pages_written"], ["concepts/lexer.md", "bootstrap.md"])
        self.assertIn("notes/plan.md: there is such a page already, and it stays", done.stderr)
        self.assertIn("_rules/deploy.md: a repository has no say in such pages", done.stderr)
        self.assertIn("It splits text.", self.wiki_file("lexer.md").read_text())

        self.assertIn("already bootstrapped", self.bootstrap(root, server).stderr)
        self.assertEqual(len(model.seen), 1)
        model.answers = [{"pages": [page("concepts/lexer.md", "Written anew.")]}]
        self.outcome(self.bootstrap(root, server, "--force"))
        self.assertIn("Written anew.", self.wiki_file("lexer.md").read_text())
        for path in ["lexer.md", "bootstrap.md"]:
            self.wiki_file(path).write_text("# Lexer\n\nAs I see it.\n")
        self.outcome(self.bootstrap(root, server, "--force"))
        for path in ["lexer.md", "bootstrap.md"]:
            self.assertIn("As I see it.", self.wiki_file(path).read_text())

    def test_an_interrupted_run_goes_on_behind_the_last_answer(self):
        root = self.make_repository(files={f"docs/{i}.md": f"Chapter {i}. " * 250 for i in range(4)})
        options = ["--chunk-input-tokens", 2000]
        model, server = self.start({"pages": [page("decisions/0001-a.md")]}, {"rationale": "nothing new"}, "silence",
                                   {"pages": [page("concepts/end.md")]})
        done = []
        command = threading.Thread(target=lambda: done.append(self.bootstrap(root, server, *options)))
        command.start()
        model.waiting.acquire()
        server.stop(signal.SIGKILL)
        command.join()
        self.assertIn("the same command with --resume goes on behind it", done[0].stderr)

        server = self.serve(model)
        outcome = self.outcome(self.bootstrap(root, server, *options, "--resume"))
        self.assertEqual(outcome["pages_written"], ["concepts/end.md", "decisions/0001-a.md", "bootstrap.md"])
        asked = [request["messages"][-1]["content"].partition(" of ")[0] for request in model.seen]
        self.assertEqual(asked, ["CHUNK 1", "CHUNK 2", "CHUNK 3"] + [f"CHUNK {i}" for i in range(3, outcome["llm_chunks"] + 1)])
        self.assertIn("- `decisions/0001-a.md`\n\nFor new `decisions/` pages, continue numbering at 0002",
                      model.seen[-1]["messages"][-1]["content"])


if __name__ == "__main__":
    unittest.main()
