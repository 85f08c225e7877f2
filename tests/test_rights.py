"""Who may do what: every route and every tool of the program, asked by every kind of caller."""

import json
import os
import re
import sqlite3
import unittest
import urllib.parse
import uuid

import harness

SECRETS = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__TOKEN_PEPPER": "pepper",
           "ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN": "proxy-token", "ORVANE_LOG": "info,orvane_mcp::auth=debug"}

# What each caller gets at each gate. The server names its routes and their gates itself.
STRANGERS = ("nobody", "wrong", "disabled", "expired", "revoked")
PEOPLE = ("member", "proxied")
GATES = {
    "everybody": {"passes": (*STRANGERS, *PEOPLE, "root")},
    "proxy": {401: (*STRANGERS, "member", "root"), "passes": ("proxied",)},
    "signed_in": {401: (*STRANGERS, *PEOPLE, "root")},
    "people": {401: (*STRANGERS, *PEOPLE, "root")},
    "programs": {401: STRANGERS, "passes": (*PEOPLE, "root")},
    "operators": {401: STRANGERS, 403: PEOPLE, "passes": ("root",)},
    "root": {401: STRANGERS, 403: PEOPLE, "passes": ("root",)},
}
OPEN_SERVER = {"everybody": "passes", "proxy": 401, "signed_in": 401, "people": 401, "programs": "passes", "operators": "passes", "root": 401}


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

    def routes(self, server):
        found = re.findall(r"route method=(\w+) path=(\S+) gate=(\w+)", "".join(server.log))
        self.assertGreater(len(found), 20)
        return found

    def verdict(self, server, method, path, headers):
        path = re.sub(r"\{\w+\}", "0", path).removesuffix("/*")
        status, _, _ = server.request(method, path, headers={**headers, "content-type": "text/plain"})
        return status if status in (401, 403) else "passes"

    def test_each_route_stands_behind_its_gate(self):
        server = self.start_server(**SECRETS)
        callers = {"nobody": {}, "wrong": {"authorization": "Bearer x"}, "root": self.root,
                   "proxied": {"authorization": "Bearer proxy-token", "x-memory-actor-user": "bob"},
                   "member": self.add_person(server, "ann"),
                   "disabled": self.add_person(server, "ben", disabled_at="users"),
                   "expired": self.add_person(server, "cara", expires_at="api_credentials"),
                   "revoked": self.add_person(server, "dan", revoked_at="api_credentials")}
        for method, path, gate in self.routes(server):
            for verdict, names in GATES[gate].items():
                for name in names:
                    self.assertEqual(self.verdict(server, method, path, callers[name]), verdict, (method, path, name))
        self.assertNotIn("orv_", "".join(server.log))

        server = self.start_server(data="open", ORVANE_LOG=SECRETS["ORVANE_LOG"])
        for method, path, gate in self.routes(server):
            self.assertEqual(self.verdict(server, method, path, {}), OPEN_SERVER[gate], (method, path))


if __name__ == "__main__":
    unittest.main()
