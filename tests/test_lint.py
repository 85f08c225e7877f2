"""What is wrong with a project's wiki: found by rules, by a model, and by a look into the checkout."""

import json
import os
import subprocess
import unittest

import harness
from model_service import ModelService


class LintTest(harness.TestCase):
    def git(self, *words):
        return subprocess.run(["git", "-c", "user.name=a", "-c", "user.email=a@b", *words], cwd=self.shop, check=True,
                              capture_output=True, text=True).stdout.strip()

    def change(self, **files):
        for name, text in files.items():
            with open(os.path.join(self.shop, name), "w") as file:
                file.write(text)

    def run_in_shop(self, *words):
        return subprocess.run([harness.PROGRAM, *words], capture_output=True, text=True, timeout=60, cwd=self.shop,
                              env=harness.environment(self.directory, ORVANE_SERVER_URL=self.server.url))

    def call(self, tool, **arguments):
        answer = self.run_in_shop("call", tool, json.dumps(arguments))
        self.assertEqual(answer.returncode, 0, answer.stderr)
        return json.loads(answer.stdout)

    def setUp(self):
        super().setUp()
        self.service = ModelService(
            {"findings": [{"kind": "contradiction", "message": "They disagree.", "pages": ["notes/a.md", "decisions/b.md"]}]},
            (400, {}, b'{"error": {"message": "schema not supported"}}'), "cut", is_compatible=True)
        self.addCleanup(self.service.close)
        self.server = self.start_server(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m",
                                        ORVANE_LLM_BASE_URL=self.service.url)
        self.shop = os.path.join(self.directory, "shop")
        os.mkdir(self.shop)
        self.git("init", "-qb", "master")
        self.change(a="1", b="1", c="1")
        self.git("add", ".")
        self.git("commit", "-qm", "first")
        commit = self.git("rev-parse", "HEAD")
        files = [{"path": name, "commit": commit} for name in "abc"]
        self.call("memory_write_page", path="notes/a.md", body="# Prices", source_files=files[:2])
        self.call("memory_write_page", path="decisions/b.md", body="# Taxes", source_files=files[1:])

    def test_pages_follow_the_code(self):
        self.change(b="2")
        os.remove(os.path.join(self.shop, "c"))
        report = json.loads(self.run_in_shop("check-diff", "--json").stdout)
        self.assertEqual(report["changed_files"], ["b", "c"])
        self.assertEqual([(page["path"], page["matched_source_files"]) for page in report["matches"]],
                         [("decisions/b.md", ["b", "c"]), ("notes/a.md", ["b"])])
        self.assertIn("2 memory page(s) match 2 changed file(s):\n  decisions/b.md  [semantic]\n    Taxes\n    files: b, c\n",
                      self.run_in_shop("check-diff").stdout)
        findings = json.loads(self.run_in_shop("lint", "--no-llm").stdout)["findings"]
        self.assertEqual([(finding["kind"], finding["pages"][0], finding["message"].split("`")[1]) for finding in findings],
                         [("code_stale", "decisions/b.md", "b"), ("code_stale", "decisions/b.md", "c"),
                          ("code_stale", "notes/a.md", "b")])
        self.assertEqual(self.service.seen, [])

        self.git("commit", "-qam", "second")
        self.git("checkout", "-qb", "side", "HEAD~1")
        for base, changed in [(None, []), ("HEAD..master", ["b", "c"]), ("master...side", []), ("master", ["b", "c"])]:
            with self.subTest(base=base):
                words = ["--base", base] if base else []
                report = self.run_in_shop("check-diff", "--json", *words)
                self.assertEqual(json.loads(report.stdout)["changed_files"], changed, report.stderr)
        for words, complaint in [(["--base", "nowhere"], "invalid git revision `nowhere`"), (["--base", " "], "was passed empty"),
                                 (["--repo", self.directory], "is not inside a git repository")]:
            with self.subTest(complaint=complaint):
                self.assertIn(complaint, self.run_in_shop("check-diff", *words).stderr)

    def test_a_model_that_fails_takes_nothing_away(self):
        contradiction = self.call("memory_lint")["findings"]
        self.assertEqual([finding["message"] for finding in contradiction], ["They disagree."])
        for complaint in ("schema not supported", "The language model could not look for contradictions"):
            *rest, failure = json.loads(self.run_in_shop("lint").stdout)["findings"]
            self.assertEqual(rest, contradiction)
            self.assertIn(complaint, failure["message"])
        self.assertIn("They disagree.", self.call("memory_read_page", path="_lint/report.md")["body"])
        self.assertEqual(self.service.refused, [])

    def test_the_curators_report_can_wait_for_a_decision(self):
        self.call("memory_write_page", path="notes/twin.md", body="# Prices")
        report = json.loads(self.run_in_shop("curator", "--json").stdout)
        self.assertEqual([finding["pages"] for finding in report["findings"]], [["notes/a.md", "notes/twin.md"]])
        shown = self.run_in_shop("curator").stdout
        self.assertIn("\nFindings: 1\n  - duplicate_title [info]: 2 pages share the normalized title 'prices'\n", shown)
        staged = json.loads(self.run_in_shop("curator", "--stage", "--json").stdout)
        self.assertEqual((len(staged["proposal_ids"]), staged["report"]["findings"]), (1, report["findings"]))
        again = json.loads(self.run_in_shop("curator", "--stage", "--json").stdout)
        self.assertEqual((again["proposal_ids"], len(again["skipped"])), ([], 1))


if __name__ == "__main__":
    unittest.main()
