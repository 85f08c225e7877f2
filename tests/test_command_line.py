import os
import pathlib
import pty
import unittest

import harness


class CommandLineTest(harness.TestCase):
    def test_help_and_version(self):
        self.assertEqual(self.run_program("--version").stdout, "orvane 3.7.3\n")
        everything = self.run_program("--help")
        self.assertEqual(everything.returncode, 0)
        self.assertRegex(everything.stdout, "healthcheck +Ask whether a server is alive")
        nothing = self.run_program()
        self.assertEqual((nothing.returncode, nothing.stdout), (2, ""))
        self.assertIn("Usage: orvane [OPTIONS] <COMMAND>", nothing.stderr)
        portuguese = self.run_program("help", "serve", ORVANE_LANGUAGE="pt_BR.UTF-8").stdout
        self.assertIn("Uso: orvane serve [OPTIONS]", portuguese)
        self.assertIn("PERIGOSO", portuguese)

    def test_usage_errors(self):
        cases = [
            (["stat"], "Unknown command: stat"),
            (["serve", "--nope"], "Unknown argument: --nope"),
            (["--language", "fr", "serve"],
             "Invalid argument value: --language <LANGUAGE>; fr; supported languages: en, pt-BR"),
            (["serve", "--transport", "carrier-pigeon"],
             "Invalid argument value: --transport <TRANSPORT>; carrier-pigeon; "
             "unknown variant `carrier-pigeon`, expected `stdio` or `http`"),
            (["serve", "--force", "--force"], "Arguments cannot be combined: --force; it was given twice"),
            (["serve", "--bind"], "Incorrect number of values: --bind <BIND>"),
            (["--data-dir", "x"], "A command is required"),
            (["--data-dir", "", "init"], "Invalid argument value: --data-dir <DATA_DIR>; the path is empty"),
            (["serve", "--config", " "], "Invalid argument value: --config <CONFIG>;  ; the path is empty"),
            (["write-page", "--path", "a.md", "--body", "--pined"], "Incorrect number of values: --body <BODY>"),
            (["restore-page"], "A required argument is missing: --path <PATH>; --from <FROM> | --page-id <PAGE_ID>"),
            (["handoffs", "--limit", "501"], "Invalid argument value: --limit <LIMIT>; 501; 501 is not in 1..=500"),
            (["--language", "pt-BR", "healthcheck", "--timeout-ms", "0"],
             "Valor de argumento inválido: --timeout-ms <TIMEOUT_MS>; 0; 0 não está entre 1 e 18446744073709551615"),
            (["--language", "pt-BR", "stat"], "Comando desconhecido: stat"),
        ]
        for words, message in cases:
            with self.subTest(words):
                result = self.run_program(*words)
                self.assertEqual((result.returncode, result.stdout), (2, ""))
                self.assertEqual(result.stderr.splitlines()[0], message)
        misspelt = self.run_program("server", "lst").stderr
        self.assertIn("\nDid you mean `list`?\n\nRun 'orvane server --help' for more information.\n", misspelt)
        self.assertIn("Did you mean `auth login`?", self.run_program("login").stderr)
        self.assertIn("Did you mean `run claude`?", self.run_program("claude").stderr)
        variable = self.run_program("serve", ORVANE_ENABLE_SESSION_MANAGEMENT="1").stderr
        self.assertIn("ORVANE_ENABLE_SESSION_MANAGEMENT; 1; provided string was not `true` or `false`", variable)

    def test_a_misused_hook_vetoes_nothing(self):
        for words in (["hook", "--nope"], ["--data-dir", "", "hook"], ["--nope", "x", "hook", "--event", "stop"]):
            with self.subTest(words):
                self.assertEqual(self.run_program(*words).returncode, 1)
        self.assertEqual(self.run_program("search", "hook", "--nope").returncode, 2)

    def test_what_cannot_be_printed_fails_with_a_sentence(self):
        for option in ("--help", "--version"):
            with open("/dev/full", "w", encoding="ascii") as full:
                result = harness.subprocess.run([harness.PROGRAM, option], stdout=full, stderr=harness.subprocess.PIPE, text=True)
            self.assertEqual(result.returncode, 1)
            self.assertIn("Error: writing to standard output: No space left on device", result.stderr)

    def test_completions(self):
        script = self.run_program("completions", "bash").stdout
        cases = [
            ("orvane se", "setup search serve setup-agent server"),
            ("orvane --data-dir serve server ", "add list remove"),
            ("orvane serve --transport ", "stdio http"),
            ("orvane serve --bind ", ""),
            ("orvane server add --auth", "--auth-token --auth-token-stdin"),
        ]
        for line, expected in cases:
            with self.subTest(line):
                words = " ".join(f"'{word}'" for word in line.split(" "))
                result = harness.subprocess.run(
                    ["bash", "-c", f'{script}\nCOMP_WORDS=({words}) COMP_CWORD={line.count(" ")}\n'
                                   '_orvane; echo "${COMPREPLY[*]}"'], capture_output=True, text=True)
                self.assertEqual((result.stdout, result.stderr), (expected + "\n", ""))

    def test_healthcheck(self):
        server = self.start_server()
        self.assertEqual(self.run_program("healthcheck", "--url", server.url).returncode, 0)
        server.stop()
        down = self.run_program("healthcheck", "--url", server.url)
        self.assertEqual(down.returncode, 1)
        self.assertIn("Error: ", down.stderr)

    def test_a_checkout_is_told_where_its_memory_belongs(self):
        checkout = pathlib.Path(self.directory, "shop")
        (checkout / ".git").mkdir(parents=True)
        (checkout / ".git" / "HEAD").write_text("ref: refs/heads/main\n")

        def init():
            process, terminal = pty.fork()
            if process == 0:
                os.chdir(checkout)
                os.execve(harness.PROGRAM, [harness.PROGRAM, "project", "init"], harness.environment(self.directory))
            os.write(terminal, b"a b\nacme\n\n")
            return os.waitstatus_to_exitcode(os.waitpid(process, 0)[1])

        self.assertEqual(init(), 0)
        self.assertEqual((checkout / ".orvane.toml").read_text(), 'workspace = "acme"\nproject = "shop"\n')
        self.assertEqual(init(), 1)
        self.assertIn("needs an interactive terminal", self.run_program("project", "init").stderr)

    def test_new_tokens(self):
        first, second = (self.run_program("generate-auth-token").stdout for _ in range(2))
        self.assertRegex(first, r"\A[0-9a-f]{64}\n\Z")
        self.assertNotEqual(first, second)
        self.assertEqual([len(self.run_program("generate-auth-token", "--bytes", size).stdout) for size in (0, 4)], [1, 9])


if __name__ == "__main__":
    unittest.main()
