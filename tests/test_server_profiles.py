import json
import os
import unittest

import harness


class ServerProfilesTest(harness.TestCase):
    def server(self, *words, **options):
        return self.run_program("--data-dir", self.directory, "server", *words, **options)

    def add(self, name, url, *options, **more):
        result = self.server("add", name, "--url", url, *options, **more)
        self.assertEqual((result.returncode, result.stderr), (0, ""))
        return result.stdout

    def profiles(self):
        return {each.pop("name"): each for each in json.loads(self.server("list", "--json").stdout)}

    def path(self, *names):
        return os.path.join(self.directory, *names)

    def write(self, text, *names):
        os.makedirs(os.path.dirname(self.path(*names)), exist_ok=True)
        with open(self.path(*names), "w") as file:
            file.write(text)

    def test_add_list_remove(self):
        self.assertEqual(self.server("list").stdout, "No server profiles registered.\n")
        self.add("work", " https://ana:pw@a.example/ ", "--root", "~/src", "--root", "/work", "--auth-token-stdin",
                 stdin=" secret \nmore\n")
        with open(self.path("auth-tokens", "work")) as file:
            self.assertEqual(file.read(), "secret")
        self.assertEqual(os.stat(self.path("auth-tokens", "work")).st_mode & 0o777, 0o600)
        self.assertEqual(self.server("list").stdout,
                         "work\n  url:   https://[REDACTED]@a.example\n  roots: ~/src, /work\n  token: stored\n")

        self.assertIn("Add roots to: home", self.add("home", "http://b.example"))
        self.assertEqual(self.profiles()["home"], {"url": "http://b.example", "roots": [], "token": "missing"})
        self.assertEqual(self.server("remove", "work").stdout, "Removed server profile `work`.\n")
        self.assertEqual(self.server("remove", "work").stdout, "No server profile named `work`.\n")
        self.assertEqual(os.listdir(self.path("auth-tokens")), [])

    def test_what_people_wrote_stays(self):
        text = ("# ours\n[servers.b]  # first\nurl = 'http://b'\n# two places\nroots = ['/b']\n\n"
                "[servers.a]\nurl = 'http://a'\n")
        self.write(text, "servers.toml")
        self.assertIn("Kept the roots", self.add("b", "http://c"))
        self.add("new", "http://n")
        self.server("remove", "new")
        with open(self.path("servers.toml")) as file:
            self.assertEqual(file.read().rstrip("\n") + "\n", text.replace("'http://b'", '"http://c"'))

    def test_a_token_reaches_only_the_server_it_was_stored_for(self):
        self.add("work", "http://a", "--auth-token", "one")
        self.assertNotIn("No token", self.add("work", "http://a/"))
        self.assertIn("token stored for the previous URL was removed", self.add("work", "http://b"))
        self.assertEqual(self.profiles()["work"]["token"], "missing")
        # Somebody took the profile out of the file by hand.
        self.write("left over", "auth-tokens", "gone")
        self.assertIn("left over from an earlier profile", self.add("gone", "http://c"))
        self.assertEqual(self.profiles()["gone"]["token"], "missing")

    def test_refusals_change_nothing(self):
        self.write("[auth]\nbearer_token_file = 'auth-tokens/../auth-tokens/own'\n", "config.toml")
        self.write("own", "auth-tokens", "own")
        cases = [
            (["add", "Work", "--url", "http://a"], "`Work` is not a valid profile name"),
            (["add", "own", "--url", "http://a"], "`own` names this server's own root bearer token file ([auth]"),
            (["remove", "own"], "`own` names this server's own root bearer token file"),
            (["add", "a", "--url", "ftp://a"], "`ftp://a` is not an http:// or https:// URL"),
            (["add", "a", "--url", "http://a", "--root", "src"], "root `src` must be absolute"),
            (["add", "a", "--url", "http://a", "--auth-token-stdin"], "stdin had no token"),
        ]
        for words, message in cases:
            with self.subTest(words):
                result = self.server(*words)
                self.assertEqual((result.returncode, result.stdout), (1, ""))
                self.assertIn(message, result.stderr)
        self.assertFalse(os.path.exists(self.path("servers.toml")))
        self.assertTrue(os.path.exists(self.path("auth-tokens", "own")))

    def test_commands_tell_which_server_they_ask(self):
        own, chosen = self.start_server(data="own"), self.start_server(data="chosen")
        self.add("work", chosen.url, "--root", self.directory, "--auth-token", "x")
        self.write(f'server_url = "{own.url}"\n', "config.toml")

        def ask(*words):
            return self.run_program("--data-dir", self.directory, *words, ORVANE_HOST_CWD=self.path("checkout"))

        self.assertEqual(ask("list-projects").stderr, "")
        self.write('server = "work"\nworkspace = "team"\n', "checkout", ".orvane.toml")
        self.assertIn(f"asking the configured server {own.url}", ask("list-projects").stderr)
        self.assertIn(f"asking {chosen.url}, which this checkout selects", ask("purge-project").stderr)

        # "scratch" is one project here, and another where no marker speaks of a workspace.
        restrict = ("project", "access", "--project", "scratch", "--mode", "restricted")
        unclear = ask(*restrict)
        self.assertEqual(unclear.returncode, 1)
        self.assertIn("Say which one you mean: `--workspace team` or `--workspace default`", unclear.stderr)
        self.assertIn("type `orvane auth enable`", ask(*restrict, "--workspace", "default").stderr)


if __name__ == "__main__":
    unittest.main()
