import glob
import json
import os
import sqlite3
import threading
import unittest
import uuid

import harness

ROOT = {"authorization": "Bearer root-token"}


class Browser:
    """Keeps cookies as a browser does, and sends its pages' token along."""

    def __init__(self, server, address="203.0.113.1"):
        self.server, self.address, self.cookies = server, address, {}

    def ask(self, method, path, body=None, csrf=True, **headers):
        headers = {name.replace("_", "-"): value for name, value in headers.items()}
        headers["x-forwarded-for"] = self.address
        if self.cookies:
            headers["cookie"] = "; ".join(f"{name}={value}" for name, value in self.cookies.items())
        if csrf and "orvane_csrf" in self.cookies:
            headers["x-csrf-token"] = self.cookies["orvane_csrf"]
        status, answered, content = self.server.request(method, path, body, headers)
        for line in answered.get_all("set-cookie") or []:
            (name, value), *attributes = [part.partition("=")[::2] for part in line.split("; ")]
            if ("Max-Age", "0") in attributes:
                self.cookies.pop(name, None)
            else:
                self.cookies[name] = value
        return status, content

    def sign_in(self, username, password):
        return self.ask("POST", "/auth/login", {"username": username, "password": password})

    def change_password(self, old, new):
        return self.ask("POST", "/auth/password",
                        {"current_password": old, "new_password": new, "new_password_confirmation": new})


class WithPeople(harness.TestCase):
    """A server on which people have accounts."""

    settings = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__TOKEN_PEPPER": "pepper",
                "ORVANE_AUTH__TRUSTED_PROXY_CIDRS": "127.0.0.1"}

    def add(self, server, username, password, **more):
        """Somebody who has chosen their password."""
        status, _, answer = server.request("POST", "/admin/human-users", {"username": username, **more}, ROOT)
        self.assertEqual(status, 200, answer)
        browser = Browser(server)
        self.assertEqual(browser.sign_in(username, answer["temporary_password"])[0], 200)
        self.assertEqual(browser.change_password(answer["temporary_password"], password), (204, b""))
        return browser


class PeopleTest(WithPeople):
    def test_who_was_shut_out_stays_out_when_the_database_is_lost(self):
        server = self.start_server(**self.settings)
        self.add(server, "ann", "the word of ann", role="root")
        self.add(server, "ben", "the word of ben")
        self.assertEqual(server.request("POST", "/admin/users/ben/disable", headers=ROOT)[0], 200)
        server.stop()
        os.rename(os.path.join(server.data_dir, "db"), os.path.join(server.data_dir, "db-damaged"))
        # One without a token of its own would let everybody in who finds no accounts.
        server = self.start_server(**{**self.settings, "ORVANE_AUTH_TOKEN": ""})
        self.assertEqual(Browser(server).ask("GET", "/api/v1/workspaces")[0], 401)
        self.assertEqual(Browser(server).sign_in("ben", "the word of ben")[0], 401)
        self.assertEqual(Browser(server).sign_in("ann", "the word of ann")[0], 200)

    def test_the_first_root_signs_in_and_chooses_a_password(self):
        first = "first password"
        server = self.start_server(ORVANE_AUTH__INITIAL_ROOT_PASSWORD=first)
        browser = Browser(server)
        self.assertEqual(browser.ask("GET", "/auth/me"), (401, {"error": "auth required"}))
        self.assertEqual(server.request("GET", "/identity")[0], 401)
        everything = dict.fromkeys(("normal_read", "normal_write", "admin", "user_management"), True)
        nothing = dict.fromkeys(everything, False)
        summary = {"username": "root", "name": None, "role": "root", "must_change_password": True, "via": "session",
                   "capabilities": nothing}
        self.assertEqual(browser.sign_in(" root ", first), (200, summary))
        self.assertEqual(browser.ask("GET", "/admin/users"), (403, {"error": "password change required"}))
        for new, answer in (("short", (400, {"error": "invalid password: does not meet policy"})),
                            (first, (400, {"error": "the new password is the present one: choose another"})),
                            ("a better password", (204, b""))):
            self.assertEqual(browser.change_password(first, new), answer)
        self.assertEqual(browser.ask("GET", "/auth/me"),
                         (200, summary | {"must_change_password": False, "capabilities": everything}))
        self.assertEqual([user["username"] for user in browser.ask("GET", "/admin/users")[1]["users"]], ["root"])
        self.assertEqual(browser.ask("POST", "/auth/logout"), (204, b""))
        self.assertEqual(browser.ask("GET", "/auth/me")[0], 401)
        self.assertNotIn(first, "".join(server.log))

        server.stop()
        again = self.start_server(ORVANE_AUTH__INITIAL_ROOT_PASSWORD="other password")
        self.assertIn("is ignored because bootstrap already completed", "".join(again.log))
        self.assertEqual(Browser(again).sign_in("root", "a better password")[0], 200)
        told = self.run_program("--data-dir", again.data_dir, "doctor")
        self.assertIn("auth enable", told.stdout, "commands on its machine need a token")

    def test_pages_of_others_can_do_nothing_with_a_session(self):
        server = self.start_server(**self.settings)
        boss = self.add(server, "boss", "the boss's password", role="root")
        ann = self.add(server, "ann", "ann's own password")
        refused = (403, {"error": "csrf required"})
        request = ("POST", "/admin/human-users", {"username": "eve", "role": "root"})
        self.assertEqual(boss.ask(*request, csrf=False), refused)
        self.assertEqual(boss.ask(*request, csrf=False, x_csrf_token=ann.cookies["orvane_csrf"]), refused)
        tossed = Browser(server)
        tossed.cookies = boss.cookies | {"orvane_csrf": ann.cookies["orvane_csrf"]}
        self.assertEqual(tossed.ask(*request), refused)
        self.assertEqual(boss.ask(*request)[0], 200)

        # Who signs in gets a session of their own, whatever the browser was given before.
        fixed = Browser(server)
        fixed.cookies = {"orvane_session": "ovs_known-to-somebody"}
        self.assertEqual(fixed.sign_in("ann", "ann's own password")[0], 200)
        self.assertNotEqual(fixed.cookies["orvane_session"], "ovs_known-to-somebody")

        self.assertEqual(ann.ask("GET", "/admin/users")[0], 403)
        cookie = {"cookie": f"orvane_session={boss.cookies['orvane_session']}"}
        self.assertEqual(server.request("GET", "/mcp", headers=cookie)[0], 401, "a browser is no agent")

    def test_whoever_guesses_passwords_keeps_nobody_out(self):
        server = self.start_server(**self.settings)
        at_home = self.add(server, "ann", "ann's own password")
        answers = []

        def guess(address):
            for number in range(12):
                answers.append(Browser(server, address).sign_in("ann", f"guess {number} of many")[0])

        crowd = [threading.Thread(target=guess, args=(f"198.51.100.{number}",)) for number in range(8)]
        crowd.append(threading.Thread(target=guess, args=(at_home.address,)))
        for guesser in crowd:
            guesser.start()
        self.assertEqual(at_home.ask("GET", "/auth/me")[0], 200)
        self.assertEqual(at_home.sign_in("ann", "ann's own password")[0], 200)
        for guesser in crowd:
            guesser.join()
        self.assertEqual(set(answers), {401, 429})
        self.assertLess(answers.count(401), 9 * 10)
        self.assertEqual(at_home.sign_in("ann", "ann's own password")[0], 200)
        self.assertEqual(Browser(server, "203.0.113.77").sign_in("ann", "ann's own password")[0], 200)

    def test_a_lost_root_comes_back_from_the_machine_itself(self):
        token = "the recovery token of this machine"
        server = self.start_server(ORVANE_AUTH__INITIAL_ROOT_PASSWORD="first password",
                                   ORVANE_AUTH__RECOVERY_TOKEN=token)
        lost = Browser(server)
        lost.sign_in("root", "first password")

        def recover(token, new="found password"):
            return lost.ask("POST", "/auth/recovery", {"recovery_token": token, "new_password": new,
                                                       "new_password_confirmation": new})

        for wrong in (("x" * 32,), (token, "short"), (token, token)):
            self.assertEqual(recover(*wrong), (401, {"error": "invalid credentials"}))
        self.assertEqual(recover(token), (204, b""))
        self.assertEqual(lost.ask("GET", "/auth/me")[0], 401)
        self.assertEqual(lost.sign_in("root", "first password")[0], 401)
        self.assertFalse(lost.sign_in("root", "found password")[1]["must_change_password"])

    def test_a_proxy_asks_whose_session_it_sees(self):
        server = self.start_server(**self.settings, ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN="proxy-token")
        boss = self.add(server, "boss", "the boss's password", role="root")

        def ask(question, token="proxy-token", **headers):
            return server.request("POST", "/internal/auth/session-introspect", question,
                                  {"authorization": f"Bearer {token}", **headers})[::2]

        session = {"session": boss.cookies["orvane_session"]}
        known = (200, {"authenticated": True, "username": "boss", "can_manage_api_keys": True})
        unknown = (200, {"authenticated": False, "can_manage_api_keys": False})
        self.assertEqual(ask(session | {"method": "GET"}), known)
        self.assertEqual(ask(session | {"method": "post"}), unknown)
        self.assertEqual(ask(session | {"method": "post", "csrf": boss.cookies["orvane_csrf"]}), known)
        self.assertEqual(ask({"session": "ovs_other", "method": "GET"}), unknown)
        self.assertEqual(ask(session | {"method": "GET"}, token="root-token")[0], 401)
        self.assertEqual(ask(session | {"method": "GET"}, **{"x-memory-actor-user": "boss"})[0], 400)

        def proxied(username):
            return {"authorization": "Bearer proxy-token", "x-memory-actor-user": username}

        # Whom it signs in although they are to stay out.
        self.add(server, "ben", "ben's own password")
        for change, status in (("disable", 401), ("enable", 200)):
            server.request("POST", f"/admin/users/ben/{change}", headers=ROOT)
            self.assertEqual(server.request("GET", "/identity", headers=proxied("ben"))[0], status)

        # Their rights are those of the account that they have, or get.
        def may_read():
            return server.request("GET", "/hook/project?cwd=/srv/lab", headers=proxied("cara"))[0] == 200

        lab = {"workspace": "default", "project": "lab"}
        prompt = {"session_id": "s", "cwd": "/srv/lab", "prompt": "Mend it"}
        server.request("POST", "/hook?event=UserPromptSubmit&agent=codex", prompt, proxied("cara"))
        server.request("POST", "/admin/projects/access", lab | {"mode": "restricted"}, ROOT)
        self.assertTrue(may_read())
        self.add(server, "cara", "cara's own password")
        self.assertTrue(may_read())
        self.assertTrue(server.request("POST", "/admin/users/cara/revoke", lab, ROOT)[2]["revoked"])
        self.assertFalse(may_read())
        server.request("POST", "/admin/users/cara/grant", lab | {"level": "read"}, ROOT)
        self.assertTrue(may_read())

    def command(self, server, *words, stdin=""):
        result = self.run_program("user", *words, stdin=stdin, ORVANE_SERVER_URL=server.url,
                                  ORVANE_AUTH_TOKEN="root-token")
        return result.stdout if result.returncode == 0 else result.stderr

    def test_commands_keep_accounts(self):
        server = self.start_server(**self.settings)
        self.assertEqual(self.command(server, "list"), "(no registered users)\n")
        self.add(server, "boss", "the boss's password", role="root")
        password = self.command(server, "add-human", "--username", " Zoë ", "--name", "Zoë", "--email", "Z@example.org")
        self.assertRegex(password, r"\A[\w-]{32}\n\Z")
        zoe = Browser(server)
        self.assertEqual(zoe.sign_in("Zoë", password.strip())[0], 200)
        self.assertEqual(self.command(server, "patch", "Zoë", "--email", "", "--role", "root"),
                         "✓ updated user 'Zoë' (must-change)\n")
        self.assertEqual(self.command(server, "list"), "USERNAME  NAME  ROLE  STATUS\n"
                                                       "boss      -     root  active\n"
                                                       "Zoë       Zoë   root  must-change\n")
        self.assertEqual([user["email"] for user in json.loads(self.command(server, "list", "--json"))], [None, None])
        for answer, text in (("", "aborted (no input)"), ("n\n", "aborted"), ("s\n", "✓ disabled user 'Zoë'")):
            self.assertIn(text, self.command(server, "disable", "Zoë", stdin=answer))
        self.assertEqual(zoe.ask("GET", "/auth/me")[0], 401)
        self.assertIn("cannot demote or disable the last recoverable root", self.command(server, "disable", "boss", "--yes"))
        self.assertIn("no such user: zoë", self.command(server, "enable", "zoë"))
        self.assertEqual(self.command(server, "enable", "Zoë"), "✓ enabled user 'Zoë'\n")
        again = json.loads(self.command(server, "reset-password", "Zoë", "--yes", "--json"))
        self.assertEqual(zoe.sign_in("Zoë", password.strip())[0], 401)
        self.assertEqual(zoe.sign_in("Zoë", again["temporary_password"])[0], 200)
        self.assertNotIn(password.strip(), "".join(server.log))
        self.command(server, "add-human", "--username", "root", "--role", "root")
        self.assertIn("root is the name of this server's root", self.command(server, "patch", "root", "--role", "user"))

    def test_people_see_and_forget_what_their_agents_captured(self):
        server = self.start_server("--enable-session-management", **self.settings)
        boss = self.add(server, "boss", "the boss's password", role="root")
        people = {name: self.add(server, name, f"the password of {name}") for name in ("ann", "ben")}
        sessions = {}
        for name in people:
            key = server.request("POST", "/admin/api-credentials", {"username": name, "label": "test"}, ROOT)[2]["token"]
            sessions[name] = str(uuid.uuid4())
            for event in ("SessionStart", "UserPromptSubmit", "SessionEnd"):
                payload = {"hook_event_name": event, "session_id": sessions[name], "cwd": "/srv/api", "prompt": "Mend it"}
                server.request("POST", f"/hook?event={event}&agent=claude-code", payload,
                               {"authorization": f"Bearer {key}"})
        project = {"workspace": "default", "project": "api"}
        query = "?workspace=default&project=api"
        for browser, expected in ((boss, ["ann", "ben"]), (people["ann"], ["ann"]), (people["ben"], ["ben"])):
            listed = browser.ask("GET", "/management/v1/sessions" + query)[1]
            self.assertCountEqual([entry["session_id"] for entry in listed["sessions"]],
                                  [sessions[name] for name in expected])
            self.assertEqual(browser.ask("GET", "/management/v1/projects")[1]["projects"][0]["project_name"], "api")

        ann, route = people["ann"], f"/management/v1/sessions/{sessions['ann']}"
        records = ann.ask("GET", f"{route}/observations{query}")[1]
        self.assertIn("Mend it", [record["body"] for record in records["records"]])
        self.assertEqual(people["ben"].ask("GET", f"{route}/observations{query}"), (404, {"error": "session not found"}))
        purge = ("POST", f"{route}/purge")
        self.assertEqual(people["ben"].ask(*purge, project | {"confirm": True})[0], 404)
        self.assertEqual(ann.ask(*purge, project)[0], 400)
        preview = ann.ask(*purge, project | {"dry_run": True})
        self.assertEqual((preview[0], preview[1]["observations_deleted"]), (200, records["total"]))
        self.assertEqual(ann.ask("GET", f"{route}/observations{query}")[1]["total"], records["total"])
        self.assertEqual(ann.ask(*purge, project | {"confirm": True})[1]["removed_paths"], preview[1]["removed_paths"])
        self.assertEqual(ann.ask("GET", f"{route}/observations{query}")[0], 404)
        ledgers = glob.glob(os.path.join(server.data_dir, "wiki", "*", "*", "log-*.md"))
        events = "".join(open(ledger, encoding="utf-8").read() for ledger in ledgers)
        self.assertEqual(events.count("user-prompt"), 1, "ben's")
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            self.assertEqual(db.execute("SELECT owner_user FROM handoffs").fetchall(), [("user:ben",)])


if __name__ == "__main__":
    unittest.main()
