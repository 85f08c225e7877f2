import base64
import hashlib
import http.client
import os
import sqlite3
import unittest
import uuid

import harness

ROOT = "Bearer root-token"


class AuthenticationTest(harness.TestCase):
    secrets = {"ORVANE_AUTH_TOKEN": "root-token", "ORVANE_AUTH__ROOT_USERNAME": "boss",
               "ORVANE_AUTH__TOKEN_PEPPER": "pepper", "ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN": "proxy-token"}

    def ask(self, server, *headers, method="GET", path="/identity"):
        """Headers may repeat."""
        sent = http.client.HTTPMessage()
        for name, value in headers:
            sent[name] = value
        return server.request(method, path, headers=sent)

    def identify(self, server, *headers):
        status, _, identity = self.ask(server, *headers)
        return (status, identity["level"], identity["operator"]) if status == 200 else status

    def refusal(self, **variables):
        """Why a server does not start."""
        result = self.run_program("--data-dir", "data", "serve", "--transport", "http", "--bind", "127.0.0.1:0",
                                  **variables)
        self.assertEqual(result.returncode, 1)
        return result.stderr

    def add_user(self, server, name, token):
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            user = uuid.uuid4().bytes
            db.execute("INSERT INTO users (id, username, created_at) VALUES (?, ?, 1)", (user, name))
            db.execute("INSERT INTO api_credentials (id, user_id, label, token_hash, created_at) "
                       "VALUES (?, ?, 'test', ?, 1)",
                       (uuid.uuid4().bytes, user, hashlib.sha256(f"{token}:pepper".encode()).digest()))

    def test_nobody_gets_in_without_a_credential(self):
        server = self.start_server(**self.secrets)
        self.assertIn("auth=true", "".join(server.log))
        for method in ("GET", "HEAD", "POST", "PUT", "DELETE", "OPTIONS", "PATCH"):
            status, headers, _ = self.ask(server, method=method)
            self.assertEqual((status, headers["www-authenticate"]),
                             (401, 'Bearer realm="orvane", error="invalid_token"'), method)
        self.assertEqual(self.ask(server, ("authorization", ROOT), method="POST")[0], 405)
        for refused in (["Bearer wrong"], ["Bearer"], ["Basic root-token"], [ROOT, ROOT], [ROOT, "Bearer wrong"]):
            self.assertEqual(self.identify(server, *[("authorization", value) for value in refused]), 401, refused)
        self.assertEqual(self.identify(server, ("Authorization", "bearer   root-token ")), (200, "root", "user:boss"))
        self.assertEqual(self.ask(server, path="/healthz")[0], 200)

    def test_tells_callers_apart(self):
        server = self.start_server(**self.secrets)
        self.add_user(server, "ann", "ann-token")
        ann = ("authorization", "Bearer ann-token")
        proxy = ("authorization", "Bearer proxy-token")
        self.assertEqual(self.identify(server, ann, ("x-memory-actor-user", "boss")), (200, "user", "user:ann"))
        self.assertEqual(self.identify(server, proxy, ("x-memory-actor-user", "bob")), (200, "user", "user:bob"))
        self.assertEqual(self.identify(server, proxy), 400)
        server.stop()

        without_pepper = {name: value for name, value in self.secrets.items() if "PEPPER" not in name}
        self.assertIn("restore the original pepper", self.refusal(**without_pepper))
        other_pepper = self.secrets | {"ORVANE_AUTH__TOKEN_PEPPER": "other"}
        self.assertIn("does not match the pepper", self.refusal(**other_pepper))
        self.assertEqual(self.identify(self.start_server(**self.secrets), ann), (200, "user", "user:ann"))

    def test_a_browser_reads_with_the_servers_token_until_people_sign_in(self):
        server = self.start_server(**self.secrets)
        password = ("authorization", "Basic " + base64.b64encode(b"anybody:root-token").decode())
        status, headers, _ = self.ask(server, path="/admin/users")
        self.assertEqual((status, headers["www-authenticate"][:20]), (401, 'Basic realm="orvane"'))
        self.assertEqual(self.ask(server, password, path="/admin/users")[0], 200)
        self.assertEqual(self.ask(server, password, method="POST", path="/admin/commit")[0], 401)
        server.request("POST", "/admin/human-users", {"username": "ann"}, {"authorization": ROOT})
        self.assertEqual(self.ask(server, password, path="/admin/users")[0], 401)

    def test_asks_for_the_token_of_the_first_configuration(self):
        self.run_program("--data-dir", "data", "init")
        token_file = os.path.join(self.directory, "data", "auth-tokens", "default")
        with open(token_file) as file:
            token = file.read()
        server = self.start_server()
        self.assertEqual(self.identify(server), 401)
        self.assertEqual(self.identify(server, ("authorization", f"Bearer {token}")), (200, "root", None))
        server.stop()
        os.remove(token_file)
        self.assertIn("refusing to serve without the bearer token", self.refusal())

    def test_an_open_server_refuses_web_pages(self):
        server = self.start_server()
        self.assertEqual(self.ask(server)[2], {"version": "3.7.3", "level": "anonymous", "operator": None,
                                               "distinguishes_operators": False})
        self.assertEqual(self.identify(server, ("sec-fetch-site", "cross-site")), 403)

    def test_refuses_to_look_protected(self):
        for name, value in (("ORVANE_AUTH_TOKEN", "changeme"), ("ORVANE_AUTH__ROOT_SUBJECT", "s")):
            self.assertIn("Error: [auth].", self.refusal(**{name: value}), name)


if __name__ == "__main__":
    unittest.main()
