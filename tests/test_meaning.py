"""Pages are found by what they mean: a stand-in for an embedding service knows a few subjects."""

import http.server
import json
import threading
import unittest

import harness

SUBJECTS = [("log in", "oauth"), ("backup", "nightly dump"), ("bread", "flour")]


class EmbeddingService:
    def __init__(self):
        self.is_away = False
        service = self

        class Handler(http.server.BaseHTTPRequestHandler):
            def log_message(self, *_):
                pass

            def do_POST(self):
                text = json.loads(self.rfile.read(int(self.headers["content-length"])))["input"].lower()
                vector = [1.0 if any(word in text for word in words) else 0.08 for words in SUBJECTS]
                body = json.dumps({"data": [{"embedding": vector}]}).encode()
                self.send_response(500 if service.is_away or "endless" in text else 200)
                self.send_header("content-length", str(len(body)))
                self.end_headers()
                self.wfile.write(body)

        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
        self.url = f"http://127.0.0.1:{self.server.server_port}/v1"
        threading.Thread(target=self.server.serve_forever, args=[0.01], daemon=True).start()

    def close(self):
        self.server.shutdown()
        self.server.server_close()


class MeaningTest(harness.TestCase):
    def write(self, path, body):
        status, _, answer = self.server.request("POST", "/admin/write-page", {
            "workspace": "default", "project": "scratch", "path": path, "title": path, "body": body})
        self.assertEqual(status, 200, answer)

    def call(self, tool, question):
        call = {"jsonrpc": "2.0", "id": 1, "method": "tools/call",
                "params": {"name": tool, "arguments": {"query": question}}}
        return json.loads(self.server.request("POST", "/mcp", call)[2]["result"]["content"][0]["text"])

    def first(self, question):
        hits = self.call("memory_query", question)["hits"]
        return hits[0]["path"] if hits else None

    def test_questions_without_a_common_word_find_their_page(self):
        service = EmbeddingService()
        self.addCleanup(service.close)
        self.server = self.start_server(
            ORVANE_EMBEDDING_PROVIDER="openai-compat", ORVANE_EMBEDDING_BASE_URL=service.url,
            ORVANE_EMBEDDING_MODEL="subjects", ORVANE_EMBEDDING_DIM="3")
        self.write("notes/access.md", "OAuth tokens live for one hour.")
        self.write("notes/copies.md", "A nightly dump goes to the second disk.")
        self.wait_until(lambda: self.first("how do we log in") == "notes/access.md")
        # Written later, and found soon.
        self.write("notes/kitchen.md", "Flour is on the left.")
        self.wait_until(lambda: self.first("who has bread") == "notes/kitchen.md")

        search = "/admin/search?workspace=default&project=scratch&limit=10&q=who+has+bread"
        self.assertEqual(self.server.request("GET", search)[2][0]["path"], "notes/kitchen.md")
        read = "/admin/read-page?workspace=default&project=scratch&q=who+has+bread"
        self.assertEqual(self.server.request("GET", read)[2]["path"], "notes/kitchen.md")
        self.assertEqual(self.call("memory_read_page", "who has bread")["path"], "notes/kitchen.md")

        # What holds everywhere comes with the questions that it is about, not with each one.
        preference = {"workspace": "default", "project": "_global", "path": "profile/mill.md", "body": "Flour from the mill."}
        self.assertEqual(self.server.request("POST", "/admin/write-page", preference)[0], 200)
        self.wait_until(lambda: "global_scope_hits" in self.call("memory_query", "who has bread"))
        self.assertNotIn("global_scope_hits", self.call("memory_query", "how do we log in"))

        def embed(*words):
            return self.run_program("embed", "--workspace", "default", "--project", "scratch", *words,
                                    ORVANE_SERVER_URL=self.server.url)
        self.assertIn("would embed 0 page(s), 3 already", embed("--dry-run").stdout)
        self.assertEqual(json.loads(embed("--force").stdout)["embedded"], 3)
        elsewhere = {"workspace": "work", "project": "shop", "path": "a.md", "body": "Bread is sold out."}
        self.assertEqual(self.server.request("POST", "/admin/write-page", elsewhere)[0], 200)
        everywhere = self.run_program("embed", "--global", "--force", ORVANE_SERVER_URL=self.server.url)
        self.assertEqual(json.loads(everywhere.stdout)["embedded"], 5)

        service.is_away = True
        self.assertIn("3 page(s) failed", embed("--force").stderr)
        self.assertIsNone(self.first("how do we log in"))
        self.assertEqual(self.first("nightly"), "notes/copies.md")

    def test_a_page_that_the_service_fails_with_stops_no_other(self):
        service = EmbeddingService()
        self.addCleanup(service.close)
        self.server = self.start_server(
            ORVANE_EMBEDDING_PROVIDER="openai-compat", ORVANE_EMBEDDING_BASE_URL=service.url,
            ORVANE_EMBEDDING_MODEL="subjects", ORVANE_EMBEDDING_DIM="3")
        self.write("notes/long.md", "An endless list.")
        self.write("notes/access.md", "OAuth tokens live for one hour.")
        self.wait_until(lambda: self.first("how do we log in") == "notes/access.md")
        report = self.server.request("GET", "/admin/status")[2]
        self.assertEqual((report["derived"]["embed_failures_unresolved"], report["providers"]["embedding"]["status"]), (1, "ok"))

    def test_without_network_words_serve(self):
        # A proxy that nobody listens at: no request leaves the machine.
        self.server = self.start_server(ORVANE_EMBEDDING_PROVIDER="local", HTTPS_PROXY="http://127.0.0.1:1")
        self.write("notes/copies.md", "A nightly dump goes to the second disk.")
        self.wait_until(lambda: any("could not fetch the model" in line and "next start tries again" in line
                                  for line in self.server.log))
        self.assertEqual(self.first("nightly"), "notes/copies.md")
        told = self.run_program("status", ORVANE_SERVER_URL=self.server.url).stdout
        self.assertIn("all-MiniLM-L6-v2: its files could not be fetched", told)


if __name__ == "__main__":
    unittest.main()
