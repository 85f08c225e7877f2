import os
import re
import sqlite3
import stat
import subprocess
import tomllib
import unittest

import harness


class InitTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.data = os.path.join(self.directory, "data")
        self.config = os.path.join(self.data, "config.toml")

    def init(self, *options, **variables):
        result = self.run_program("--data-dir", self.data, "init", *options, **variables)
        self.assertEqual((result.returncode, result.stderr), (0, ""))
        return result.stdout

    def path(self, *names):
        return os.path.join(self.data, *names)

    def read(self, *names):
        with open(self.path(*names)) as file:
            return file.read()

    def write(self, text, *names):
        os.makedirs(os.path.dirname(self.path(*names)), exist_ok=True)
        with open(self.path(*names), "w") as file:
            file.write(text)

    def auth(self):
        return tomllib.loads(self.read("config.toml"))["auth"]

    def test_first_configuration(self):
        self.assertIn(f"Wrote default config: {self.config}", self.init())
        for directory, _, files in os.walk(self.data):
            for path in [directory, *(os.path.join(directory, name) for name in files)]:
                self.assertEqual(stat.S_IMODE(os.stat(path).st_mode) & 0o077, 0, path)
        self.assertLessEqual({"wiki", "raw", "db", "models"}, set(os.listdir(self.data)))
        self.assertRegex(self.auth()["token_pepper"], "^[0-9a-f]{64}$")
        self.assertEqual(self.auth()["bearer_token_file"], "auth-tokens/default")
        token = self.read("auth-tokens", "default")
        self.assertRegex(token, "^[0-9a-f]{64}$")

        first = self.read("config.toml")
        self.assertIn("pass --force to overwrite", self.init())
        self.assertEqual(self.read("config.toml"), first)

    def test_every_setting_that_is_shown_can_be_used(self):
        self.init()
        everything = re.sub("(?m)^#(?=[^ \n]|  )", "", self.read("config.toml"))
        self.assertEqual(tomllib.loads(everything)["run"]["profiles"]["work"]["env"].keys(), {"HTTPS_PROXY"})
        self.write(everything, "config.toml")
        loaded = self.run_program("--data-dir", self.data, "server", "list")
        self.assertEqual((loaded.returncode, loaded.stderr), (0, ""))

    def test_force_keeps_who_may_use_the_server(self):
        self.write('data_dir = "elsewhere"\nlog_level = "debug"\n'
                   '[auth]\ntoken_pepper = "p"\nbearer_token = "a secret"\nsecure_cookie = true\n', "config.toml")
        os.chmod(self.config, 0o644)
        self.init("--force", ORVANE_AUTH__TOKEN_PEPPER="of this shell")
        config = tomllib.loads(self.read("config.toml"))
        self.assertEqual(config["auth"], {"token_pepper": "p", "bearer_token": "a secret", "secure_cookie": True})
        self.assertEqual((config["data_dir"], config["log_level"]), ("elsewhere", "info"))
        self.assertEqual(stat.S_IMODE(os.stat(self.config).st_mode), 0o600)

    def test_a_full_disk_leaves_the_old_file(self):
        old = '[auth]\ntoken_pepper = "p"\n'
        self.write(old, "config.toml")
        full = subprocess.run(
            ["bash", "-c", 'trap "" XFSZ; ulimit -f 4; exec "$@"', "bash",
             harness.PROGRAM, "--data-dir", self.data, "init", "--force"],
            capture_output=True, text=True, env=harness.environment(self.directory))
        self.assertEqual(full.returncode, 1)
        self.assertIn(f"Error: writing {self.config}", full.stderr)
        self.assertEqual(self.read("config.toml"), old)
        self.assertNotIn(".tmp", "".join(os.listdir(self.data)))

    def test_an_old_database_without_its_configuration(self):
        warning = "API keys issued so far are no longer accepted"
        self.start_server().stop()
        self.assertNotIn(warning, self.init())  # there are none
        self.assertNotIn("bearer_token_file", self.auth())
        os.remove(self.config)
        with sqlite3.connect(self.path("db", "memory.sqlite")) as db:
            db.execute("INSERT INTO api_credentials (id, user_id, label, token_hash, created_at) VALUES (x'01', x'02', '', zeroblob(32), 0)")
        self.assertIn(warning, self.init())

    def test_the_token_of_another_server_stays_with_it(self):
        self.run_program("--data-dir", self.data, "server", "add", "default", "--url", "https://memory.example.com",
                         "--auth-token", "theirs")
        self.init()
        self.assertEqual(self.auth()["bearer_token_file"], "auth-tokens/own-default")
        self.assertNotEqual(self.read("auth-tokens", "own-default"), "theirs")


if __name__ == "__main__":
    unittest.main()
