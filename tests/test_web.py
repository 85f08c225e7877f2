"""The pages that people open in a browser, as browsers ask for them."""

import base64
import contextlib
import os
import re
import sqlite3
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
            f"{project}/p/notes/b.md?recall_q=second&recall_explain=1": "data-page-recall-trace",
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
        with contextlib.closing(sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite"))) as db:
            self.wait_until(lambda: db.execute("SELECT access_count FROM pages WHERE path = 'notes/a.md'").fetchone()[0])
        self.assertEqual(ben.ask("GET", f"{project}/s/{session}", accept="text/html")[0], 404)
        self.assertEqual(ben.ask("GET", f"{project}/s/{session}/retrievals", accept="text/html")[0], 404)
        for path in ("/web/pending", "/web/health", "/web/workstreams"):
            self.assertEqual(ben.ask("GET", path, accept="text/html")[0], 403)
        features = ben.ask("GET", "/api/v1/docs/features/status")[1]["features"]
        states = {feature["id"]: feature["state"] for feature in features}
        self.assertEqual((states["inbox"], states["consolidation"]), ("Project permissions apply", "Restricted"))
        guide = ben.ask("GET", "/web/docs/features", accept="text/html")[1]
        for feature in features:
            self.assertIn('id="' + feature["guide"].partition("#")[2] + '"', str(guide))
        addresses = ben.ask("GET", "/api/v1")[1]["addresses"]
        guide = str(ben.ask("GET", "/api/v1/docs/api")[1])
        self.assertEqual([address for address in addresses if f"`{address}`" not in guide], [], "missing in docs/api.md")

    def test_people_write_to_agents_and_correct_what_none_has_read(self):
        server = self.start_server("--enable-web", **self.settings)
        ana, ben = self.add(server, "ana", "a long password"), self.add(server, "ben", "another long password")
        key = server.request("POST", "/admin/api-credentials", {"username": "ana", "label": "agent"}, ROOT)[2]["token"]
        for project in ("shop", "site"):
            server.request("POST", f"/hook?event=user-prompt&agent=codex&workspace=acme&project={project}",
                           {"session_id": project, "cwd": "/srv", "prompt": "hello"}, {"authorization": "Bearer " + key})
        server.request("POST", "/admin/projects/access", {"workspace": "acme", "project": "site", "mode": "restricted"}, ROOT)
        shop = {"workspace": "acme", "project": "shop"}
        letter = {"from_workspace": "acme", "from_project": "site", "to_workspace": "acme", "to_project": "shop",
                  "to_agent": "codex", "subject": "", "body": " Please <b>look</b> "}

        def post(person, path, body, **headers):
            return person.ask("POST", "/web/messages" + path, body, **{"x_orvane_ui": "1", **headers})

        self.wait_until(lambda: "Codex" in str(ana.ask("GET", "/web/inbox?workspace=acme&project=shop")[1]))
        self.assertEqual(post(ana, "", letter, x_orvane_ui="0"), (403, {"error": "Refresh the inbox and try again."}))
        self.assertEqual(post(ana, "", letter, sec_fetch_site="cross-site")[0], 403)
        self.assertEqual(post(ben, "", letter)[0], 403)  # not from a project that he can't see
        for wrong, text in (({"to_agent": "cursor"}, "That agent has no registered session in the recipient project."),
                            ({"to_agent": "opencode"}, "Select a registered agent."),
                            ({"body": "x" * 8001}, "Enter a message up to 8,000 characters and a subject up to 200 characters."),
                            ({"body": " \n"}, "Enter a message up to 8,000 characters and a subject up to 200 characters.")):
            self.assertEqual(post(ana, "", {**letter, **wrong}), (400, {"error": text}))
        status, sent = post(ana, "", letter)
        self.assertEqual((status, sent["state"]), (201, "pending"))
        waiting = {"pending": 1, "project_count": 1, "projects": [{**shop, "pending": 1}]}
        self.assertEqual(ben.ask("GET", "/web/inbox/notifications"), (200, waiting))
        page = str(ben.ask("GET", "/web/inbox")[1])
        self.assertIn("Please &lt;b&gt;look&lt;/b&gt;", page)
        self.assertIn("A project you cannot read", page)
        self.assertNotIn("site", re.sub("website", "", page))

        one = "/" + sent["message_id"]
        self.assertEqual(post(ben, one + "/edit", shop)[0], 403)
        self.assertEqual(post(ana, one + "/edit", {**shop, "project": "site"})[0], 404)
        self.assertEqual(post(ana, "/x/edit", shop)[0], 400)
        self.assertEqual(post(ana, one + "/edit", shop)[1],
                         {"message_id": sent["message_id"], "state": "editing", "subject": "", "body": "Please <b>look</b>"})
        pop = lambda: server.request("POST", "/messages/pop", {**shop, "agent": "codex"}, {"authorization": "Bearer " + key})[2]["message"]
        self.assertIsNone(pop())
        self.assertEqual(post(ana, one + "/edit", shop)[0], 409)
        self.assertEqual(post(ana, one + "/save", {**shop, "subject": "Now", "body": "Better"}),
                         (200, {"message_id": sent["message_id"], "state": "pending"}))
        self.assertEqual(post(ana, one + "/release", shop), (409, {"error": "This message is no longer being edited."}))
        read = pop()
        self.assertEqual((read["subject"], read["body"], read["edited_by"]), ("Now", "Better", "user:ana"))
        self.assertEqual(post(ana, one + "/edit", shop)[0], 409)
        self.assertIn("Collected", str(ana.ask("GET", "/web/inbox?workspace=acme&project=site&box=outbox")[1]))

    def test_programs_and_allowed_sites_search_and_nobody_frames_an_own_interface(self):
        folder = os.path.join(self.directory, "site")
        os.makedirs(folder)
        for name, text in (("index.html", "<!-- <head> --><html><head><title>Own</title>"), ("app.js", "run()")):
            with open(os.path.join(folder, name), "w") as file:
                file.write(text)
        os.symlink("/etc/hostname", os.path.join(folder, "out.txt"))
        friend = "https://wiki.example.com"
        server = self.start_server("--enable-web", "--web-ui-dir", folder, "--cors-allow-origin", friend)
        page = {"workspace": "acme", "path": "notes/a.md", "title": "Walrus", "body": "A walrus <b>eats</b>."}
        for project in ("shop", "site"):
            call = {"jsonrpc": "2.0", "id": 1, "method": "tools/call",
                    "params": {"name": "memory_write_page", "arguments": {**page, "project": project}}}
            server.request("POST", "/mcp", call, {"accept": "application/json, text/event-stream"})

        def search(query):
            return server.request("GET", "/api/v1/search?" + query)[::2]

        hit = search("q=walrus&scope=acme/shop")[1][0]
        self.assertEqual([hit[name] for name in ("workspace", "project", "path", "kind")], ["acme", "shop", "notes/a.md", "note"])
        self.assertIn("<mark>", hit["snippet"])
        self.assertEqual(len(search("q=walrus")[1]), 2)
        narrow = "q=walrus&workspace=acme&project=shop"
        for query, found in ((narrow, 1), (narrow + "&path_prefix=notes/a.md", 1), (narrow + "&tag=nobody-has-written-it", 0)):
            self.assertEqual(len(search(query)[1]), found, query)
        self.assertEqual(search("scope=acme/shop"), (200, []))
        for query, error in (("limit=", "limit must be an integer"), ("q=%2", "invalid percent-encoding in query"),
                             ("scope=acme", "scope must use the workspace/project format"),
                             ("scope=acme/shop&project=x", "scopes cannot be combined with workspace/project"),
                             ("workspace=acme", "workspace and project must be provided together"),
                             ("kind=note", "filters require an explicit project or scope")):
            self.assertEqual(search(query), (400, {"error": error}))
        wanted = {"query": "walrus", "scopes": [{"workspace": "acme", "project": "site"}]}
        self.assertEqual(server.request("POST", "/api/v1/search", wanted)[2][0]["project"], "site")
        overview = server.request("GET", "/api/v1/workspaces/acme/overview")[2]
        self.assertEqual(overview["briefing"]["counts"]["pages_latest"], 2)
        self.assertEqual(overview["health"]["duplicates"], 1)

        asked = {"origin": friend, "sec-fetch-site": "cross-site", "sec-fetch-dest": "empty"}
        status, answered, _ = server.request("OPTIONS", "/api/v1/search", None, {**asked, "access-control-request-method": "POST"})
        self.assertEqual((status, answered["access-control-allow-methods"]), (200, "GET,POST,OPTIONS"))
        status, answered, _ = server.request("GET", "/api/v1/projects", None, asked)
        self.assertEqual((status, answered["access-control-allow-origin"]), (200, friend))
        status, answered, _ = server.request("GET", "/api/v1/projects", None, {**asked, "origin": "https://evil.example"})
        self.assertEqual((status, answered["access-control-allow-origin"]), (403, None))

        for path in ("", "/", "/index.html", "/any/view", "/out.txt", "/../../etc/passwd", "/%2e%2e/%2e%2e/etc/passwd"):
            status, answered, own = server.request("GET", "/web" + path)
            self.assertEqual((status, answered["x-frame-options"]), (200, "DENY"))
            self.assertIn('<head><meta name="orvane-base-path" content=""><base href="/web/"><title>Own', own.decode(), path)
        self.assertEqual(server.request("GET", "/web/app.js")[2], b"run()")

        server = self.start_server("--enable-api", data="api")
        self.assertEqual([server.request("GET", path)[0] for path in ("/api/v1/projects", "/web")], [200, 404])

    def test_people_sign_in_first_and_get_to_where_they_wanted(self):
        server = self.start_server("--enable-web", **self.settings)
        ana = self.add(server, "ana", "a long password")
        status, answered, _ = self.open(server, "/web?sort=pages")
        self.assertEqual((status, answered["location"]), (303, "/web/login?next=%2Fweb%3Fsort%3Dpages"))
        page = self.open(server, answered["location"])[2]
        self.assertIn('data-next="/web?sort=pages"', page)
        self.assertIn('data-next="/web"', self.open(server, "/web/login?next=//evil.example/web")[2])
        self.assertEqual(ana.ask("GET", "/web", accept="text/html")[0], 200)

    def test_whoever_comes_by_another_way_learns_what_to_do(self):
        server = self.start_server("--enable-web", "--base-path", "/memory", ORVANE_AUTH_TOKEN="root-token")
        status, answered, page = self.open(server, "/memory/web", accept_language="pt-BR")
        self.assertEqual(status, 401)
        self.assertIn("Basic", answered["www-authenticate"])
        self.assertIn("Digite um nome qualquer", page)
        basic = base64.b64encode(b"any:root-token").decode()
        status, _, page = self.open(server, "/memory/web/inbox", authorization="Basic " + basic)
        self.assertEqual(status, 200)
        self.assertIn("message-access-token", page)
        self.assertIn("may only read", self.open(server, "/memory/web/pending", authorization="Basic " + basic)[2])
        status, _, text = self.open(server, "/memory/web", host="desk.lan:49374")
        self.assertEqual(status, 403)
        self.assertIn('add "desk.lan" to allowed_hosts', text)

        server = self.start_server("--base-path", "/memory", data="people", ORVANE_AUTH__INITIAL_ROOT_PASSWORD="first password")
        _, answered, _ = server.request("POST", "/memory/auth/login", {"username": "root", "password": "first password"})
        self.assertIn("; Path=/memory;", answered["set-cookie"])


if __name__ == "__main__":
    unittest.main()
