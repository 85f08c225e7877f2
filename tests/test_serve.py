import http.client
import os
import resource
import signal
import socket
import sqlite3
import stat
import threading
import unittest

import harness


class ServeTest(harness.TestCase):
    def test_answers_until_it_is_told_to_stop(self):
        for end in (signal.SIGINT, signal.SIGTERM):
            server = self.start_server()
            self.assertEqual(server.request("GET", "/healthz")[::2], (200, {"status": "ok"}))
            self.assertEqual(server.request("POST", "/healthz")[0], 405)
            # A connection that is kept open must not hold up the end.
            idle = http.client.HTTPConnection("127.0.0.1", server.port)
            idle.request("GET", "/healthz")
            idle.getresponse().read()
            self.assertEqual(server.stop(end), 0)
            idle.close()
            self.assertIn("shutdown signal received; draining", "".join(server.log))
            self.assertNotIn("grace period", "".join(server.log))

    def test_keeps_its_database_to_itself(self):
        server = self.start_server()
        database = os.path.join(server.data_dir, "db", "memory.sqlite")
        for path in (server.data_dir, os.path.dirname(database), database):
            self.assertEqual(stat.S_IMODE(os.stat(path).st_mode) & 0o077, 0, path)
        server.stop()
        with sqlite3.connect(database) as db:
            self.assertEqual(db.execute("PRAGMA integrity_check").fetchall(), [("ok",)])
            self.assertGreaterEqual(db.execute("SELECT COUNT(*) FROM refinery_schema_history").fetchone()[0], 119)

    def test_makes_the_project_that_calls_fall_back_to(self):
        self.start_server().stop()
        server = self.start_server("--workspace", "team", "--project", "inbox",
                                   ORVANE_AUTH__NEW_PROJECTS_RESTRICTED="true")
        server.stop()
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            projects = db.execute("SELECT w.name, p.name, p.access_mode FROM projects p"
                                  " JOIN workspaces w ON w.id = p.workspace_id ORDER BY p.created_at").fetchall()
        self.assertEqual(projects, [("default", "scratch", "open"), ("team", "inbox", "restricted")])

    def test_tells_of_empty_projects_that_hold_the_name_of_another(self):
        server = self.start_server("--project", "acme-api")
        server.stop()
        with sqlite3.connect(os.path.join(server.data_dir, "db", "memory.sqlite")) as db:
            db.execute("INSERT INTO projects (id, workspace_id, name, created_at, identity, identity_source,"
                       " canonical_name, legacy_name) SELECT randomblob(16), id, 'api', 0, 'host/acme/api',"
                       " 'git_remote', 'acme-api', 'api' FROM workspaces")
        server = self.start_server("--project", "acme-api")
        self.assertIn("empty project 'acme-api' holds the canonical name of 'api'; it is skipped", "".join(server.log))

    def test_a_second_server_is_told_who_holds_the_directory(self):
        server = self.start_server()
        second = self.run_program("--data-dir", server.data_dir, "serve", "--transport", "http", "--bind", "127.0.0.1:0")
        self.assertEqual(second.returncode, 1)
        self.assertIn(f"appears to be using {server.data_dir} (pid={server.process.pid})", second.stderr)
        self.assertEqual(server.request("GET", "/healthz")[0], 200)

    def test_a_killed_start_is_followed_by_a_good_one(self):
        for _ in range(5):
            process = harness.subprocess.Popen(
                [harness.PROGRAM, "--data-dir", os.path.join(self.directory, "data"), "serve", "--transport", "http",
                 "--bind", "127.0.0.1:0"], stderr=harness.subprocess.PIPE, env=harness.environment(self.directory))
            process.stderr.readline()
            process.kill()
            process.communicate()
        self.assertEqual(self.start_server().request("GET", "/healthz")[0], 200)

    def test_no_bytes_end_it(self):
        server = self.start_server()
        length = "POST /hook HTTP/1.1\r\nHost: localhost\r\nContent-Length: 3\r\n"
        for text in ("hello\r\n\r\n", "\x16\x03\x01\x02\x00\x01\x00\x01\xfc\x03\x03", f"GET / HTTP/1.1\r\nA: {'b' * 70_000}\r\n\r\n",
                     length + "Content-Length: 5\r\n\r\nabc", length + "Transfer-Encoding: x\r\n\r\nabc"):
            with socket.create_connection(("127.0.0.1", server.port), timeout=30) as connection:
                connection.sendall(text.encode("latin-1"))
                connection.shutdown(socket.SHUT_WR)
                self.assertRegex(connection.recv(100), b"^HTTP/1.1 (400|431) ", text[:80])
            self.assertEqual(server.request("GET", "/healthz")[0], 200, text[:80])

    def test_strangers_are_refused_before_they_have_sent_much(self):
        server = self.start_server(ORVANE_AUTH_TOKEN="secret")
        for path, status in (("/mcp", 401), ("/admin/write-page", 401), ("/nowhere", 401), ("/auth/login", 413)):
            with socket.create_connection(("127.0.0.1", server.port), timeout=30) as connection:
                connection.sendall(f"POST {path} HTTP/1.1\r\nHost: localhost\r\nContent-Length: 1900000\r\n\r\n".encode())
                self.assertIn(f"HTTP/1.1 {status} ", connection.recv(100).decode(), path)
        # Whoever may come in is heard to the end.
        text = {"jsonrpc": "2.0", "id": 1, "method": "ping", "params": {"_meta": {"x": "x" * 9_000_000}}}
        headers = {"authorization": "Bearer secret", "accept": "application/json, text/event-stream"}
        self.assertEqual(server.request("POST", "/mcp", text, headers)[0], 200)

    def test_idle_connections_keep_nobody_out(self):
        server = self.start_server()
        resource.prlimit(server.process.pid, resource.RLIMIT_NOFILE, (64, 64))
        idle = [socket.create_connection(("127.0.0.1", server.port)) for _ in range(100)]
        self.assertEqual(server.request("GET", "/healthz")[0], 200)
        for connection in idle:
            connection.close()

    @unittest.skipUnless(os.geteuid() == 0, "only root can be somebody else")
    def test_what_is_ours_never_reaches_somebody_elses_server(self):
        os.seteuid(987)  # like an account of a service
        stranger = socket.create_server(("127.0.0.1", 0))
        os.seteuid(0)
        with stranger:
            port = stranger.getsockname()[1]
            for words in (["search", "salary"], ["call", "memory_status"], ["serve", "--transport", "http", "--bind", f"127.0.0.1:{port}"],
                          ["hook", "--agent", "claude-code", "--event", "session-start"]):
                done = self.run_program("--data-dir", self.directory, *words, stdin='{"session_id": "s", "cwd": "/"}',
                                        ORVANE_SERVER_URL=f"http://localhost:{port}")
                self.assertIn(f"port {port} of this machine belongs to another user (987)", done.stderr, words)
            stranger.setblocking(False)
            self.assertRaises(BlockingIOError, stranger.accept)

    def test_serves_below_its_base_path_and_for_its_own_hosts(self):
        server = self.start_server("--base-path", "/memory/")
        self.assertEqual(server.request("GET", "/memory/healthz")[0], 200)
        self.assertEqual(server.request("GET", "/healthz")[0], 404)
        self.assertEqual(server.request("GET", "/memory/healthz", headers={"host": "evil.example"})[0], 403)

    def test_serves_many_at_once(self):
        server = self.start_server()
        statuses = []

        def ask():
            connection = http.client.HTTPConnection("127.0.0.1", server.port)
            for _ in range(50):
                connection.request("GET", "/healthz")
                response = connection.getresponse()
                response.read()
                statuses.append(response.status)
            connection.close()

        threads = [threading.Thread(target=ask) for _ in range(20)]
        for thread in threads:
            thread.start()
        for thread in threads:
            thread.join()
        self.assertEqual(statuses, [200] * 1000)


if __name__ == "__main__":
    unittest.main()
