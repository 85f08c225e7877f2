"""The pages that people open in a browser, as browsers ask for them."""

import re
import unittest

from test_people import ROOT, WithPeople

OPENED = {"sec-fetch-dest": "document", "sec-fetch-site": "none", "accept": "text/html"}


class WebTest(WithPeople):
    def open(self, server, path, **headers):
        sent = {name.replace("_", "-"): value for name, value in headers.items()}
        status, answered, content = server.request("GET", path, None, {**OPENED, **sent})
        return status, answered, content.decode() if isinstance(content, bytes) else content

    def test_whoever_works_alone_sees_all_projects_and_no_other_site_does(self):
        server = self.start_server("--enable-web")
        for project in ("shop", "<i>x"):
            server.request("POST", f"/hook?event=user-prompt&agent=codex&workspace=acme&project={project}",
                           {"session_id": project, "cwd": "/srv", "prompt": "hello"})
        status, answered, page = self.open(server, "/web")
        self.assertEqual(status, 200)
        self.assertEqual(answered["content-security-policy"], "frame-ancestors 'none'")
        self.assertIn('href="w/acme/shop"', page)
        self.assertNotIn("<i>x", page)
        self.assertIn("Memory dashboard", page)
        self.assertIn("Painel da memória", self.open(server, "/web", accept_language="en;q=0.5, pt-BR")[2])
        self.assertIn("Painel da memória", self.open(server, "/web", cookie="a=b; orvane_language=pt-BR")[2])
        self.assertEqual(self.open(server, "/web?sort=Pages")[0], 400)
        self.assertEqual(self.open(server, "/web/static/nothing.css")[0], 404)
        # A link may lead here from anywhere; pictures and scripts of other sites may not ask for pages.
        self.assertEqual(self.open(server, "/web", sec_fetch_site="cross-site")[0], 200)
        for destination in ("image", "empty", "iframe"):
            self.assertEqual(self.open(server, "/web", sec_fetch_site="cross-site", sec_fetch_dest=destination)[0], 403)

    def test_every_page_shows_what_is_there_and_nobody_elses(self):
        server = self.start_server("--enable-web", **self.settings)
        ana, ben = self.add(server, "ana", "a long password"), self.add(server, "ben", "another long password")
        event = "/hook?event=%s&agent=codex&workspace=acme&project=shop"
        key = server.request("POST", "/admin/api-credentials", {"username": "ana", "label": "agent"}, ROOT)[2]["token"]
        server.request("POST", event % "user-prompt", {"session_id": "1", "cwd": "/srv/shop", "prompt": "<i>secret plan</i>"},
                       {"authorization": "Bearer " + key})
        pages = {
            "notes/b.md": ("Second", "Text"),
            "notes/a.md": ("<i>First", "# <i>First\n\nSee [[notes/b]], [b](b.md#x) and ![x](https://evil.example/x)."),
        }
        for path, (title, body) in pages.items():
            page = {"workspace": "acme", "project": "shop", "path": path, "title": title, "body": body}
            call = {"jsonrpc": "2.0", "id": 1, "method": "tools/call",
                    "params": {"name": "memory_write_page", "arguments": page}}
            accept = {"accept": "application/json, text/event-stream"}
            answer = server.request("POST", "/mcp", call, {**ROOT, **accept})[2]
            self.assertFalse(answer["result"]["isError"], answer)
        project = "/web/w/acme/shop"
        session = self.wait_until(lambda: re.search(r"shop/s/([^\"?]+)", str(ana.ask("GET", project, accept="text/html"))))[1]
        shown = {
            "/web": "shop",
            project: "Codex",
            f"{project}/agents/codex": "Codex",
            f"{project}/s/{session}": "secret plan",
            f"{project}/s/{session}/retrievals": "No retrievals",
            f"{project}/p/notes/a.md": 'href="w/acme/shop/p/notes/b.md#x">b</a>',
            f"{project}/p/notes/": "2 pages",
            f"{project}/h/notes/a.md": "latest",
            f"{project}/graph": "Second",
            "/web/graph": "No cross-project",
            "/web/docs": "Language models",
            "/web/docs/rights": "Who may see what",
        }
        for path, text in shown.items():
            for language in ("en", "pt-BR"):
                ana.cookies["orvane_language"] = language
                status, page = ana.ask("GET", path, accept="text/html")
                page = page.decode() if isinstance(page, bytes) else page
                self.assertEqual(status, 200, path)
                self.assertNotIn("{{", page, path)
                self.assertNotIn("<i>", page, path)
                self.assertNotIn('="https://evil', page, path)
                if language == "en":
                    self.assertIn(text, page, path)
        self.assertEqual(ben.ask("GET", f"{project}/s/{session}", accept="text/html")[0], 404)
        self.assertEqual(ben.ask("GET", f"{project}/s/{session}/retrievals", accept="text/html")[0], 404)
        for path in ("/web/pending", "/web/health"):
            self.assertEqual(ben.ask("GET", path, accept="text/html")[0], 403)

    def test_people_sign_in_first_and_get_to_where_they_wanted(self):
        server = self.start_server("--enable-web", **self.settings)
        ana = self.add(server, "ana", "a long password")
        status, answered, _ = self.open(server, "/web?sort=pages")
        self.assertEqual((status, answered["location"]), (303, "/web/login?next=%2Fweb%3Fsort%3Dpages"))
        page = self.open(server, answered["location"])[2]
        self.assertIn('data-next="/web?sort=pages"', page)
        self.assertIn('data-next="/web"', self.open(server, "/web/login?next=//evil.example/web")[2])
        self.assertEqual(ana.ask("GET", "/web", accept="text/html")[0], 200)


if __name__ == "__main__":
    unittest.main()
