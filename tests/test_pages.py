import http.server
import json
import os
import threading
import time
import unittest

import harness


class PagesTest(harness.TestCase):
    """A person reads and writes the wiki from the directory of a project."""

    def setUp(self):
        super().setUp()
        self.server = self.start_server()
        with open(os.path.join(self.directory, ".orvane.toml"), "w") as marker:
            marker.write('workspace = "acme"\nproject = "api"\n')

    def run_command(self, *words, status=0, **options):
        done = self.run_program(*words, ORVANE_SERVER_URL=self.server.url, **options)
        self.assertEqual(done.returncode, status, done.stderr)
        return done.stdout if status == 0 else done.stderr

    def test_a_page_lives_through_the_commands(self):
        wrote = self.run_command("write-page", "--path", "notes/plan.md", "--body", "-", "-t", "a", "--tag", "b",
                                 stdin="# The plan\n\nfirst")
        self.assertRegex(wrote, r"^✓ wrote notes/plan\.md \(page_id=[0-9a-f]{8}\) under acme/api\n$")
        self.run_command("write-page", "--p", "notes/plan.md", "--b", "second", "--title", "A title")
        self.assertEqual(self.run_command("read-page", "--path", "notes/plan.md"),
                         "# A title\npath: notes/plan.md\n\nsecond\n")

        checkpoints = json.loads(self.run_command("checkpoints", "--json"))
        self.assertEqual([c["summary"] for c in checkpoints[:2]], ["write-page acme/api: notes/plan.md"] * 2)
        self.assertIn(f"{checkpoints[0]['short_oid']}  {time.strftime('%Y-%m-%dT%H:%M:%SZ', time.gmtime(checkpoints[0]['time']))}  write-page",
                      self.run_command("checkpoints", "-n", "1"))

        self.assertIn("would delete notes/plan.md under acme/api",
                      self.run_command("delete-page", "--path", " notes/plan.md", "--dry-run"))
        self.assertEqual(self.run_command("delete-page", "--path", "notes/plan.md"),
                         "✓ deleted notes/plan.md under acme/api\n")
        self.assertEqual(self.run_command("delete-page", "--path", "notes/plan.md"),
                         "no-op notes/plan.md under acme/api\n")
        self.assertIn("404 Not Found", self.run_command("read-page", "--path", "notes/plan.md", status=1))

        restored = json.loads(self.run_command("restore-page", "--path", "notes/plan.md", "--json",
                                               "--from", checkpoints[1]["short_oid"]))
        self.assertEqual(restored["restored_from"], checkpoints[1]["short_oid"])
        page = json.loads(self.run_command("read-page", "--path", "notes/plan.md", "--json"))
        self.assertEqual((page["workspace"], page["project"], page["body"], page["frontmatter"]["tags"]),
                         ("acme", "api", "# The plan\n\nfirst", ["a", "b"]))
        self.assertEqual(self.run_command("commit", "-m", "mine"), "nothing to commit\n")
        self.run_command("write-page", "--path", "index.md", "--body", "notes/plan.md: notes, plan, notes, plan")
        self.assertIn("path: notes/plan.md\n", self.run_command("read-page", "notes/plan.md"))

    def test_pages_are_found_and_listed(self):
        self.assertEqual(self.run_command("recent", "--global"), "no recent pages\n")
        self.run_command("write-page", "--path", "notes/cache.md", "--body", "# Cache\n\nIt isn't <shared>")
        self.run_command("write-page", "--path", "notes/there.md", "--project", "web", "--body", "shared there")
        self.assertRegex(self.run_command("search", "is it shared (or not)?"),
                         r'^1 result\(s\) for "is it shared \(or not\)\?":\n'
                         r"  notes/cache\.md  rank=-0\.\d{4}\n    Cache\n    It isn't <shared>\n$")
        self.assertEqual(self.run_command("search", 'say "hi"'), 'no results for "say \\"hi\\""\n')
        self.assertIn("\n  acme/web  notes/there.md  rank=-", self.run_command("search", "shared", "--global"))
        self.assertRegex(self.run_command("recent"),
                         r"^1 page\(s\):\n  notes/cache\.md  \S+Z  \(just now\)\n    Cache\n    It isn't <shared>\n$")

        found = json.loads(self.run_command("search", "shared", "--json"))
        self.assertEqual([list(page) for page in found], [["path", "title", "snippet", "rank"]])
        self.assertEqual(found[0]["snippet"], "It isn&#39;t &lt;<mark>shared</mark>&gt;")
        latest = json.loads(self.run_command("recent", "--global", "--limit", "1", "--json"))
        self.assertEqual([(page["workspace"], page["project"], page["path"]) for page in latest],
                         [("acme", "web", "notes/there.md")])

    def test_mistakes_are_explained_before_anything_is_sent(self):
        for words, status, text in [
            (["read-page", "--path", " "], 1, "--path was passed empty"),
            (["read-page", "--path", "a.md", "--project", ""], 1, "--project was passed empty; provide a non-empty"),
            (["delete-page", "--path", "../a.md"], 1, "dot segment in ../a.md"),
            (["search"], 2, "<QUERY>"),
            (["recent", "--global", "--project", "web"], 2, "--global; --project <PROJECT>"),
            (["restore-page", "--path", "a.md"], 2, "--from <FROM>"),
            (["restore-page", "--path", "a.md", "--from", "x", "--page-id", "y"], 2, "--page-id <PAGE_ID>"),
            (["write-page", "--path", "a.md", "--body", "x", "--tier", "hot"], 1, "unknown tier 'hot'"),
            (["write-page", "--path", "a.md", "--body", "-"], 1, "nothing came from stdin"),
        ]:
            self.assertIn(text, self.run_command(*words, status=status), words)

    def test_what_the_server_warns_of_is_shown(self):
        class Answer(http.server.BaseHTTPRequestHandler):
            def do_POST(self):
                self.rfile.read(int(self.headers["content-length"]))
                self.send_response(200)
                self.end_headers()
                self.wfile.write(b'{"page_id": "0123456789", "path": "a.md", "manifest_warning": "look at _meta.md"}')

            def log_message(self, *_):
                pass

        server = http.server.HTTPServer(("127.0.0.1", 0), Answer)
        threading.Thread(target=server.handle_request).start()
        done = self.run_program("write-page", "--path", "a.md", "--body", "x", "--workspace", "w", "--project", "p",
                                ORVANE_SERVER_URL=f"http://127.0.0.1:{server.server_port}")
        server.server_close()
        self.assertEqual((done.stdout, done.stderr), ("✓ wrote a.md (page_id=23456789) under w/p\n",
                                                      "orvane: warning: look at _meta.md\n"))

    def test_the_routes_answer_programs(self):
        status, _, answer = self.server.request("GET", "/admin/status")
        self.assertEqual((status, answer["counts"]["pages_latest"]), (200, 0))
        status, _, answer = self.server.request("GET", "/admin/projects")
        self.assertEqual([p["project_name"] for p in answer["projects"]], ["scratch"])
        place = {"workspace": "default", "project": "scratch", "path": "a.md"}
        page = place | {"body": "x"}
        for method, path, body, expected in [
            ("GET", "/admin/read-page?project=x", None, (400, b"Failed to deserialize query string: missing field `workspace`")),
            ("GET", "/admin/checkpoints?limit=x", None, (400, b"Failed to deserialize query string: invalid digit found in string")),
            ("GET", "/admin/read-page?workspace=no&project=x&path=a.md", None, (404, {"error": "workspace 'no' not found"})),
            ("GET", f"/admin/pending-writes?workspace=default&project=scratch&status={'odd' * 20}", None,
             (400, {"error": f"malformed record: unknown auto-improve proposal status: {'odd' * 20}"})),
            ("GET", f"/admin/profile/list?user={'odd' * 20}", None, (404, {"error": f"no user named {'odd' * 20}"})),
            ("POST", "/admin/commit", "{}", (415, b"Expected request with `Content-Type: application/json`")),
            ("POST", "/admin/commit", {}, (422, b"Failed to deserialize the JSON body into the target type: missing field `message`")),
            ("POST", "/admin/write-page", page | {"path": "con.md"}, (422, None)),
            ("POST", "/admin/write-page", page | {"applies_to": ["rust"]}, (422, None)),
            ("POST", "/admin/write-page", page | {"project": "a/b/c"},
             (400, {"error": "invalid project name: project name must not contain '/' (it appears in URL paths)"})),
            ("POST", "/admin/restore-page", place | {"rev": " "}, (400, {"error": "exactly one of rev or page_id is required"})),
            ("POST", "/admin/restore-page", place | {"rev": "--output=x"}, (404, None)),
            # "dryRun" in place of "dry_run" previews nothing.
            ("POST", "/admin/forget-sweep", {"workspace": "default", "project": "scratch", "dryRun": True},
             (422, b"Failed to deserialize the JSON body into the target type: unknown field `dryRun`,"
                   b" expected one of `workspace`, `project`, `dry_run`")),
            ("DELETE", "/admin/status", None, (405, b"")),
        ]:
            status, _, answer = self.server.request(method, path, body)
            self.assertEqual(status, expected[0], path)
            if expected[1] is not None:
                self.assertEqual(answer, expected[1], path)


if __name__ == "__main__":
    unittest.main()
