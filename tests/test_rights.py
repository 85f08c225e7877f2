"""Who may do what: every route and every tool of the program, asked by every kind of caller."""

import http.client
import json
import os
import re
import sqlite3
import subprocess
import unittest
import urllib.parse
import uuid

import harness
from test_people import Browser

SECRETS = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__TOKEN_PEPPER": "pepper",
           "ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN": "proxy-token", "ORVANE_LOG": "info,orvane_mcp::auth=debug"}

EVERYTHING = ("--enable-session-management", "--enable-self-service-keys", "--enable-web")

# What each caller gets at each gate. The server names its routes and their gates itself.
STRANGERS = ("nobody", "wrong", "disabled", "expired", "revoked")
PEOPLE = ("member", "proxied")
GATES = {
    "everybody": {"passes": (*STRANGERS, *PEOPLE, "root")},
    "proxy": {401: (*STRANGERS, "member", "root"), "passes": ("proxied",)},
    "signed_in": {401: (*STRANGERS, *PEOPLE, "root")},  # browsers alone: see test_people.py
    "people": {401: (*STRANGERS, *PEOPLE, "root")},
    "pages": {401: STRANGERS, "passes": (*PEOPLE, "root")},
    "programs": {401: STRANGERS, "passes": (*PEOPLE, "root")},
    "operators": {401: STRANGERS, 403: PEOPLE, "passes": ("root",)},
    "root": {401: STRANGERS, 403: PEOPLE, "passes": ("root",)},
}
FOR_OPERATORS = {"/web/health", "/web/pending", "/web/workstreams"}  # pages that turn others away themselves
OPEN_SERVER = {"everybody": "passes", "proxy": 401, "signed_in": 401, "people": 401, "pages": "passes", "programs": "passes", "operators": "passes", "root": 401}

# What needs no credential, each with a reason of its own: to sign in, and to look nice meanwhile.
FOR_EVERYBODY = {"/healthz", "/auth/login", "/auth/recovery", "/web/", "/web/login", "/web/change-password",
                 "/web/static/{file}", "/favicon.ico"}

# Tools that read a project are for whoever may, all others for who may write it. But:
OTHER_TOOLS = {"memory_resolve_write_target": "write", "memory_restore_page": "root", "memory_forget_sweep": "root",
               "memory_consolidate": "nothing",  # without a model it does nothing
               "memory_install_self_routing": "nothing"}
ID, SESSION, CLOSED_SESSION = (str(uuid.uuid4()) for _ in range(3))
# Together they suit every tool.
ARGUMENTS = {"path": "notes/walrus.md", "query": "walrus", "body": "mine", "summary": "mine", "signal": "wrong",
             "handoff_id": ID, "expected_page_id": ID, "session_id": SESSION, "edits": [],
             "pages": [{"path": "b.md", "body": "mine"}]}
PROJECTS = ({"workspace": "default", "project": "payroll"}, {"workspace": "default", "project": "open"},
            {"workspace": "default", "project": "absent"}, {"global": True}, {})


def about(project):
    """Arguments that suit every tool. Messages go from a project to one."""
    both = {f"{end}_{name}": value for end in ("from", "to") for name, value in project.items() if name != "global"}
    return {**ARGUMENTS, **project, **both}


def filled(path, values):
    """The address of a route, whose path may have parameters: /users/{username}, /pages/{*path}, /mcp/*."""
    return re.sub(r"\{\*?(\w+)\}", lambda name: values.get(name[1], "0"), path).removesuffix("/*")


class RightsTest(harness.TestCase):
    def database(self, server):
        return sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite"))

    def add_person(self, server, name, **changes):
        """Returns the headers of requests with a key of their own."""
        with self.database(server) as db:
            db.execute("INSERT INTO users (id, username, created_at) VALUES (?, ?, 1)", (uuid.uuid4().bytes, name))
        status, _, issued = server.request("POST", "/admin/api-credentials", {"username": name, "label": "test"},
                                           self.root)
        self.assertEqual(status, 200, issued)
        with self.database(server) as db:
            for column, table in changes.items():
                db.execute(f"UPDATE {table} SET {column} = 1 WHERE {'user_id' if table != 'users' else 'id'} ="
                           " (SELECT id FROM users WHERE username = ?)", (name,))
        return {"authorization": f"Bearer {issued['token']}"}

    def setUp(self):
        super().setUp()
        self.root = {"authorization": "Bearer root-token"}
        self.arguments = {}  # of each tool that was listed

    def routes(self, server):
        found = re.findall(r"route method=(\w+) path=(\S+) gate=(\w+)", "".join(server.log))
        self.assertGreater(len(found), 20)
        return found

    def verdict(self, server, method, path, headers):
        status, _, _ = server.request(method, filled(path, {}), headers={**headers, "content-type": "text/plain", "x-orvane-ui": "1"})
        return status if status in (401, 403) else "passes"

    def test_each_route_stands_behind_its_gate(self):
        server = self.start_server(*EVERYTHING, **SECRETS)
        callers = {"nobody": {}, "wrong": {"authorization": "Bearer x"}, "root": self.root,
                   "proxied": {"authorization": "Bearer proxy-token", "x-memory-actor-user": "bob",
                               "x-orvane-client": "test"},
                   "member": self.add_person(server, "ann"),
                   "disabled": self.add_person(server, "ben", disabled_at="users"),
                   "expired": self.add_person(server, "cara", expires_at="api_credentials"),
                   "revoked": self.add_person(server, "dan", revoked_at="api_credentials")}
        self.assertEqual({path for _, path, gate in self.routes(server) if gate == "everybody"}, FOR_EVERYBODY)
        for method, path, gate in self.routes(server):
            for verdict, names in GATES["operators" if path in FOR_OPERATORS else gate].items():
                for name in names:
                    self.assertEqual(self.verdict(server, method, path, callers[name]), verdict, (method, path, name))
        self.assertNotIn("orv_", "".join(server.log))

        server = self.start_server(*EVERYTHING, data="open", ORVANE_LOG=SECRETS["ORVANE_LOG"])
        for method, path, gate in self.routes(server):
            self.assertEqual(self.verdict(server, method, path, {}), OPEN_SERVER[gate], (method, path))

    def call(self, server, tool, arguments, headers):
        """Returns the text of the answer, or of the error. The tool gets those of the arguments that it knows."""
        known = self.arguments.get(tool, arguments)
        arguments = {name: value for name, value in arguments.items() if name in known}
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": tool, "arguments": arguments}}
        answer = server.request("POST", "/mcp", message, headers)[2]
        return answer.decode() if isinstance(answer, bytes) else json.dumps(answer)

    def tools(self, server):
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/list"}
        tools = server.request("POST", "/mcp", message, self.root)[2]["result"]["tools"]
        self.arguments = {tool["name"]: tool["inputSchema"]["properties"] for tool in tools}
        return tools

    def report(self, server, event, headers, **payload):
        payload = {"hook_event_name": event, **payload}
        answer = server.request("POST", f"/hook?event={event}&agent=claude-code", payload, headers)
        self.assertEqual(answer[0], 202, answer)
        return answer[2]

    def post(self, server, route, /, **body):
        status, _, answer = server.request("POST", route, body, self.root)
        self.assertEqual(status, 200, answer)
        return answer

    def plant(self, server, writer):
        """Two words stand in all that the writer and their agent leave: one is looked for, the other found."""
        text = "The walrus waits for quintessence"
        self.post(server, "/admin/write-page", workspace="default", project="payroll", path="notes/walrus.md",
                  title=text, body=f"# {text}\n\n{text}.", tags=["quintessence"])
        self.post(server, "/admin/projects/access", workspace="default", project="payroll", mode="restricted")
        for name, level in (("writer", "write"), ("reader", "read")):
            self.post(server, f"/admin/users/{name}/grant", workspace="default", project="payroll", level=level)
        for session, directory in ((CLOSED_SESSION, "/srv/payroll"), (SESSION, "/srv/open")):
            for event in ("SessionStart", "UserPromptSubmit", "Stop"):
                self.report(server, event, writer, session_id=session, cwd=directory, prompt=text,
                            last_assistant_message=text)
        for project, page in (("payroll", {"path": "notes/more.md"}),
                              ("open", {"path": f"sessions/{SESSION}.md", "session_id": SESSION})):
            arguments = {"workspace": "default", "project": project}
            self.call(server, "memory_handoff_begin", {**arguments, "summary": text}, writer)
            written = self.call(server, "memory_write_page",
                                {**arguments, **page, "title": text, "body": text, "pinned": True}, writer)
            self.assertNotIn('"error"', written)

    def test_everybody_gets_their_own_and_nobody_elses(self):
        """What is new here is tried like all else: the server names its tools and routes."""
        server = self.start_server(*EVERYTHING, **SECRETS)
        people = {name: self.add_person(server, name) for name in ("writer", "reader", "outsider")}
        people["visitor"] = {"authorization": "Bearer proxy-token", "x-memory-actor-user": "zed",
                             "x-orvane-client": "test"}
        people["former"] = self.add_person(server, "former", revoked_at="api_credentials")
        people["nobody"] = {}
        self.plant(server, people["writer"])

        for tool in self.tools(server):
            name = tool["name"]
            needs = OTHER_TOOLS.get(name, "read" if tool["annotations"]["readOnlyHint"] else "write")
            for person, headers in people.items():
                answers = [self.call(server, name, about(project), headers) for project in PROJECTS]
                if person in ("former", "nobody"):
                    self.assertEqual(set(answers), {"auth required\n"}, (name, person))
                    continue
                may = person in {"read": ("reader", "writer"), "write": ("writer",), "nothing": people}.get(needs, ())
                is_refused = "not authorized for payroll" in answers[0] or "root-only" in answers[0]
                self.assertEqual(is_refused, not may, (name, person, answers[0]))
                if person not in ("reader", "writer"):
                    self.assertNotIn("quintessence", "".join(answers), (name, person))
                    self.assertNotIn("payroll", "".join(answers[1:]), (name, person))
        self.assertIn("quintessence", self.call(server, "memory_query", {**ARGUMENTS, **PROJECTS[0]}, people["reader"]))

        browser = Browser(server)
        password = self.post(server, "/admin/human-users", username="surfer")["temporary_password"]
        browser.sign_in("surfer", password)
        browser.change_password(password, "the password of surfer")
        strangers = {name: lambda *request, headers=people[name]: server.request(*request, headers)[::2]
                     for name in ("outsider", "visitor", "former", "nobody")}
        strangers["surfer"] = browser.ask
        strangers["outsider"]("GET", "/identity", None)
        asking = {**strangers, "writer": lambda *request: server.request(*request, people["writer"])[::2]}
        told = set()
        for method, path, _ in self.routes(server):
            if path == "/auth/logout":
                continue
            for project, page, session in (("payroll", "notes/walrus.md", CLOSED_SESSION),
                                           ("open", f"sessions/{SESSION}.md", SESSION),
                                           ("absent", "notes/walrus.md", CLOSED_SESSION)):
                given = {**ARGUMENTS, "workspace": "default", "project": project, "path": page, "session_id": session}
                texts = {name: value for name, value in given.items() if isinstance(value, str)}
                query = urllib.parse.urlencode({**texts, "cwd": f"/srv/{project}", "agent": "claude-code",
                                                "event": "UserPromptSubmit", "briefing": "on", "recovery": "on"})
                address = filled(path, {**texts, "session": session, "id": session, "agent": "claude-code"})
                for person, ask in asking.items():
                    answer = ask(method, f"{address}?{query}", given if method == "POST" else None)
                    if "unknown field" in str(answer):  # it says which ones it knows
                        known = re.findall(r"`(\w+)`", str(answer))[1:]
                        answer = ask(method, f"{address}?{query}", {name: given[name] for name in known if name in given})
                    if "quintessence" in str(answer):
                        told.add((person, project))
                        self.assertEqual(person, "writer", (method, address))
        # An overview of the workspace is the same whatever project the query names.
        self.assertEqual(told - {("writer", "absent")}, {("writer", "payroll"), ("writer", "open")})
        self.report(server, "UserPromptSubmit", people["outsider"], session_id="s-mine", cwd="/srv/payroll", prompt="mine")
        with self.database(server) as db:
            self.assertEqual(db.execute("SELECT COUNT(*) FROM observations o JOIN projects p ON p.id = o.project_id"
                                        " WHERE o.body = 'mine' AND p.name = 'payroll'").fetchone(), (0,))

    def test_what_others_keep_to_themselves_changes_nothing_that_anybody_is_told(self):
        """Neither counts nor ranks nor guesses tell of it."""
        server = self.start_server(*EVERYTHING, **SECRETS)
        ann, ben = (self.add_person(server, name) for name in ("ann", "ben"))
        closed, public = PROJECTS[:2]

        def work(session, project):
            for event in ("SessionStart", "UserPromptSubmit", "Stop", "SessionEnd"):
                self.report(server, event, ann, session_id=session, cwd=f"/srv/{project}", prompt="A zebra and a walrus",
                            last_assistant_message="Zebra")

        def write(number, project, headers):
            page = {**project, "path": f"notes/{number}.md", "body": f"The walrus of zebra {number}. See [[1]]."}
            self.assertNotIn('"error"', self.call(server, "memory_write_page", page, headers))

        def told():
            """All answers that ben gets, but for times and ids."""
            found = {}
            for tool in self.tools(server):
                if tool["annotations"]["readOnlyHint"]:
                    for place in (public, {"global": True}, {}):
                        asked = {"query": "zebra walrus", "explain": True, "path": "notes/1.md", **place}
                        found[tool["name"], str(place)] = self.call(server, tool["name"], asked, ben)
            for method, path, gate in self.routes(server):
                if method == "GET" and gate == "programs":
                    query = {**public, "cwd": "/srv/open", "agent": "codex", "session_id": "b", "briefing": "on"}
                    found[path] = str(server.request(method, f"{path}?{urllib.parse.urlencode(query)}", None, ben)[::2])
            changing = r'\d{4}-\d\d-\d\dT[\d:.]+Z|\w+_ms\W+[\d.e-]+|"rank\W+[\d.e+-]+|[0-9a-f]{8}-[0-9a-f-]{27}|\d{10,}'
            return {name: re.sub(changing, "~", answer.replace("\\", "")) for name, answer in found.items()}

        write(0, closed, ann)
        self.post(server, "/admin/projects/access", **closed, mode="restricted")
        for number in range(3):
            write(number, public, ben)
        work("a-1", "open")
        told()
        before = told()
        for number in range(1, 9):
            write(number, closed, ann)
        for session, project in (("a-2", "open"), ("a-3", "payroll")):
            work(session, project)
        self.call(server, "memory_handoff_begin", {**public, "summary": "Zebra"}, ann)
        self.assertEqual(told(), before)

    def test_a_session_goes_on_under_a_key_of_its_own(self):
        server = self.start_server(**SECRETS)
        self.report(server, "SessionStart", self.root, session_id="s-1", cwd="/srv/api")
        maria = self.add_person(server, "maria")
        for event in ("UserPromptSubmit", "Stop"):
            self.report(server, event, maria, session_id="s-1", cwd="/srv/api", prompt="Mend the roof",
                        last_assistant_message="Done")
        self.assertIn("Mend the roof", str(server.request("GET", "/recap?session_id=s-1&mode=anchor", headers=maria)[2]))
        agent = {**maria, "x-memory-actor-session-id": "s-1"}
        for session in ("current", "s-1"):
            read = self.call(server, "memory_read_session_observations",
                             {"workspace": "default", "project": "api", "session_id": session}, agent)
            self.assertIn("Mend the roof", read)

    def test_root_takes_its_own_slots_along_to_another_name(self):
        settings = {**SECRETS, "ORVANE_SLOTS__PER_USER": "true"}
        place = {"workspace": "default", "project": "api"}
        server = self.start_server(**settings, ORVANE_AUTH__ROOT_USERNAME="anna")
        for path in ("_slots/u-anna/mood.md", "notes/a.md"):
            self.assertNotIn('"error"', self.call(server, "memory_write_page", {**place, "path": path, "body": "Happy"},
                                                  self.root))
        server.stop()
        server = self.start_server(**settings, ORVANE_AUTH__ROOT_USERNAME="chief")
        mood = {**place, "path": "_slots/u-chief/mood.md"}
        self.wait_until(lambda: "Happy" in self.call(server, "memory_read_page", mood, self.root))
        anna = self.add_person(server, "anna")
        for path in (mood["path"], "_slots/u-anna/mood.md"):
            self.assertNotIn("Happy", self.call(server, "memory_read_page", {**place, "path": path}, anna))

    def command(self, server, *words, stdin=""):
        return self.run_program(*words, stdin=stdin, ORVANE_SERVER_URL=server.url, ORVANE_AUTH_TOKEN="root-token")

    def test_a_key_works_until_it_is_revoked(self):
        server = self.start_server("--http-stateful", **SECRETS)
        self.add_person(server, "ann")
        added = self.command(server, "api-key", "add", "--username", " ann ", "--label", "laptop")
        self.assertRegex(added.stdout, r"\Aorv_[\w-]{43}\n\Z")
        ann = {"authorization": f"Bearer {added.stdout.strip()}"}
        key = next(key for key in json.loads(self.command(server, "api-key", "list", "--json").stdout)
                   if key["label"] == "laptop")
        self.assertEqual(list(key)[3:], ["preview", "created_at", "last_used_at", "expires_at", "revoked_at"])

        initialize = {"jsonrpc": "2.0", "id": 0, "method": "initialize", "params": {"protocolVersion": "2025-06-18"}}
        session = {**ann, "mcp-session-id": server.request("POST", "/mcp", initialize, ann)[1]["mcp-session-id"]}
        listening = http.client.HTTPConnection("127.0.0.1", server.port, timeout=30)
        listening.request("GET", "/mcp", headers={"accept": "text/event-stream", **session})
        stream = listening.getresponse()
        for answer, error in (("", "aborted (no input)"), ("n\n", "aborted"), ("Sim\n", "")):
            revoked = self.command(server, "api-key", "revoke", key["id"], stdin=answer)
            self.assertIn(error, revoked.stderr)
        self.assertEqual(stream.read(), b"")
        self.assertEqual(server.request("POST", "/mcp", initialize, session)[0], 401)

        rotated = self.command(server, "api-key", "rotate", key["id"], "--yes", "--json")
        ann = {"authorization": f"Bearer {json.loads(rotated.stdout)['token']}"}
        self.assertEqual(server.request("GET", "/identity", headers=ann)[2]["operator"], "user:ann")
        self.assertIn("no such credential", self.command(server, "api-key", "revoke", ID, "--yes").stderr)
        with open("/dev/full", "w") as full:
            lost = subprocess.run([harness.PROGRAM, "api-key", "rotate", key["id"], "--yes"], stdout=full, text=True,
                                  stderr=subprocess.PIPE, env=harness.environment(
                                      self.directory, ORVANE_SERVER_URL=server.url, ORVANE_AUTH_TOKEN="root-token"))
        self.assertEqual(lost.returncode, 1)

    def test_people_make_keys_for_their_own_agents(self):
        server = self.start_server("--enable-self-service-keys", **SECRETS)
        browsers = []
        for name in ("ann", "ben"):
            added = self.post(server, "/admin/human-users", username=name)
            browsers.append(Browser(server))
            browsers[-1].sign_in(name, added["temporary_password"])
            self.assertEqual(browsers[-1].ask("GET", "/management/v1/credentials")[0], 403)
            browsers[-1].change_password(added["temporary_password"], f"the password of {name}")
        ann, ben = browsers
        keys = "/management/v1/credentials"
        self.assertEqual(ann.ask("POST", keys, {"label": "x"}, csrf=False)[0], 403)
        self.assertEqual(ann.ask("POST", keys, {"label": " "})[0], 400)
        made = [ann.ask("POST", keys, {"label": " é" + "é" * 127 + " "}) for _ in range(21)]
        self.assertEqual([status for status, _ in made], [200] * 20 + [409])
        key = made[0][1]
        identity = server.request("GET", "/identity", headers={"authorization": f"Bearer {key['token']}"})[2]
        self.assertEqual(identity["operator"], "user:ann")
        self.assertEqual(len(ann.ask("GET", keys)[1]["credentials"]), 20)
        self.assertEqual(ben.ask("GET", keys)[1], {"credentials": []})
        revoke = f"{keys}/{key['id']}/revoke"
        self.assertEqual([browser.ask("POST", revoke)[0] for browser in (ben, ann, ann)], [404, 200, 404])
        self.assertEqual(ann.ask("POST", keys, {"label": "x"})[0], 200)

    def test_commands_give_and_take_rights(self):
        server = self.start_server(**SECRETS)
        self.add_person(server, "ann")
        ann = ("--user", "ann", "--project", "scratch")
        for words, text in (
                (("user", "grants"), "(no grants)\nOpen projects admit every user"),
                (("user", "grant", *ann, "--level", "read"), "ann now holds read on default/scratch.\n"),
                (("user", "grant", *ann, "--level", "write"), "ann: read -> write on default/scratch.\n"),
                (("user", "grant", *ann, "--level", "write"), "ann already holds write on default/scratch; nothing changed.\n"),
                (("user", "grant", "--user", "ann", "--all-projects", "--level", "read"),
                 "ann now holds read on every project of default.\n"),
                (("project", "grants", "--project", "scratch"),
                 "PROJECT          USERNAME  LEVEL\ndefault/*        ann       read\ndefault/scratch  ann       write\n"),
                (("user", "revoke", *ann), "ann no longer holds anything on default/scratch.\nann still holds read on every project of default."),
                (("user", "revoke", *ann), "ann held nothing on default/scratch; nothing changed.\n"),
                (("project", "access", "--project", "scratch", "--mode", "restricted"),
                 "default/scratch is now restricted (was open).\n"),
        ):
            result = self.command(server, *words)
            self.assertEqual((result.stderr, result.stdout[:len(text)]), ("", text))
        for words, error in (
                (("user", "grant", *ann, "--level", "admin"), "unknown level"),
                (("user", "grant", "--user", "bob", "--project", "x", "--level", "read"), "no such user: bob"),
                (("user", "grant", "--user", "ann", "--project", "x", "--level", "read"), "project 'x' not found"),
                (("user", "grant", "--user", "ann", "--project", " ", "--level", "read"), "--project was passed empty"),
                (("project", "access", "--project", "_profile", "--mode", "open"), "its access mode is fixed"),
        ):
            result = self.command(server, *words)
            self.assertEqual((result.returncode, result.stdout), (1, ""))
            self.assertIn(error, result.stderr)


if __name__ == "__main__":
    unittest.main()
