"""The pages in a real browser, as people see and use them."""

import os
import unittest
import urllib.parse

import browser
import harness

# A name may hold what means something elsewhere.
ODD = '<i>"x\' & שלום'
PLACE = {"workspace": "acme", "project": ODD}


@unittest.skipUnless(browser.PROGRAM, "there is no chromium")
class BrowserTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.server = self.start_server("--enable-web")
        folder = os.path.join(self.server.data_dir, "chromium")
        os.makedirs(folder)
        self.browser = browser.Chromium(folder)
        self.addCleanup(self.browser.close)
        self.origin = f"http://127.0.0.1:{self.server.port}"
        self.tell("user-prompt", prompt=ODD * 30)
        self.tell("stop", last_assistant_message="Done " * 200)
        self.tool("memory_write_page", path="notes/a.md", title=ODD, body=f"# {ODD}\n\n[[notes/b]] " + "long" * 60)
        self.tool("memory_write_page", path="notes/b.md", title="B", body="[[notes/a]]\n\n```\n" + "code " * 60 + "\n```")

    def tell(self, event, **payload):
        query = urllib.parse.urlencode({"event": event, "agent": "codex", **PLACE})
        self.server.request("POST", f"/hook?{query}", {"session_id": "one", "cwd": "/srv", **payload})

    def tool(self, name, **arguments):
        call = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": name, "arguments": {**PLACE, **arguments}}}
        answer = self.server.request("POST", "/mcp", call, {"accept": "application/json, text/event-stream"})[2]
        self.assertFalse(answer["result"]["isError"], answer)

    def open(self, path, **look):
        self.browser.look(**look)
        self.browser.open(self.origin + "/web" + path)

    def test_every_page_fits_a_phone_and_is_used_by_keyboard(self):
        project = "/w/acme/" + urllib.parse.quote(ODD)
        listed = f"/api/v1/workspaces/acme/projects/{urllib.parse.quote(ODD)}/sessions?include_open=true"
        session = self.wait_until(lambda: self.server.request("GET", listed)[2]["sessions"])[0]["session_id"]
        pages = ["", "/inbox", "/search?q=long", "/graph", "/pending", "/health", "/workstreams", "/docs", "/docs/rights",
                 project, project + "/agents/codex", f"{project}/s/{session}", f"{project}/s/{session}/retrievals",
                 project + "/p/notes/a.md", project + "/p/notes/", project + "/h/notes/a.md", project + "/graph"]
        for path in pages:
            with self.subTest(path=path):
                self.open(path, width=390, language="pt-BR", is_dark=True)
                self.assertLessEqual(self.browser.run("document.scrollingElement.scrollWidth"), 390)
                self.assertEqual(self.browser.run("document.querySelectorAll('main i').length"), 0)
                # By keyboard alone: first past the navigation, and each stop can be seen.
                self.browser.tab()
                self.assertEqual(self.browser.run("document.activeElement.id"), "skip-link")
                self.browser.enter()
                self.browser.tab()
                if self.browser.run("document.querySelector('main a, main button') !== null"):
                    self.assertTrue(self.browser.run("document.activeElement.closest('main') !== null"))
                    self.assertNotEqual(self.browser.run("getComputedStyle(document.activeElement).outlineStyle"), "none")
        self.assertEqual(self.browser.faults, [])
        self.assertEqual([url for url in self.browser.requests if not url.startswith((self.origin, "data:"))], [])

    def test_people_write_a_message_and_correct_it(self):
        self.open("/inbox")
        run, wait = self.browser.run, self.browser.wait
        run("document.getElementById('message-to').focus()")
        self.browser.type("C")
        run("document.getElementById('message-to').selectedIndex = 1")
        self.browser.tab()
        self.browser.type(ODD)
        self.browser.tab()
        self.browser.type("Please 😀")
        self.assertEqual(run("document.getElementById('message-count').textContent"), "8 / 8,000")
        self.browser.tab()
        self.browser.enter()
        wait("document.querySelector('.send-success a')")
        wait("document.getElementById('inbox-pending-count').textContent === '1'")
        self.open("/inbox")
        run("document.querySelector('.mail-row summary').click(), document.querySelector('[data-message-action=begin]').click()")
        wait("document.querySelector('.mail-editor')")
        self.assertEqual(run("document.querySelector('.mail-editor input').value"), ODD)
        self.browser.type("Better.")
        run("document.querySelector('.mail-editor [type=submit]').click()")
        wait("document.querySelector('.message-body')?.textContent.includes('Better.')")
        self.assertEqual(run("document.querySelector('.mail-row').dataset.state"), "pending")
        self.assertEqual(self.browser.faults, [])


if __name__ == "__main__":
    unittest.main()
