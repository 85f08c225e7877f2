import json
import os
import sys
import unittest

import harness
from model_service import ModelService


class RecallTest(harness.TestCase):
    """What a language model adds to a search, and what is left without it."""

    def start_with(self, *answers, **variables):
        service = ModelService(*answers, is_compatible=True)
        self.addCleanup(service.close)
        server = self.start_server(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m", ORVANE_LLM_BASE_URL=service.url,
                                   **variables)
        for path, body in [("a.md", "The cache of the shop expires after an hour."), ("b.md", "The cache is rather large.")]:
            server.request("POST", "/admin/write-page", {"workspace": "default", "project": "p", "path": path, "body": body})
        return service, server

    def query(self, server, **arguments):
        return self.call(server, "memory_query", query="cache", **arguments)

    def call(self, server, tool, **arguments):
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call",
                   "params": {"name": tool, "arguments": {"workspace": "default", "project": "p", **arguments}}}
        _, _, answer = server.request("POST", "/mcp", message, {"accept": "application/json, text/event-stream"})
        if isinstance(answer, bytes):
            answer = json.loads(answer.decode().split("data: ", 1)[1])
        return json.loads(answer["result"]["content"][0]["text"])

    def test_an_answer_names_its_pages(self):
        service, server = self.start_with({"answer": "After an hour.", "citations": ["a.md"]},
                                          {"answer": "After an hour.", "citations": ["secret.md"]},
                                          {"answer": " ", "citations": []}, "cut")
        answer = self.query(server, answer=True)
        self.assertEqual(answer["answer"], {"text": "After an hour.", "citations": ["a.md"]})
        self.assertIn("snippet: The cache of the shop expires", service.seen[0]["messages"][-1]["content"])
        self.assertEqual(service.refused, [])
        answer = self.query(server, answer=True)
        self.assertNotIn("answer", answer)
        self.assertIn("did not identify", answer["answer_unavailable"])
        self.assertIn("is empty", self.query(server, answer=True)["answer_unavailable"])
        self.assertRegex(self.query(server, answer=True)["answer_unavailable"], "answer synthesis failed: class=")

    def test_a_digest_tells_how_long_nobody_was_here(self):
        service, server = self.start_with("Nothing happened yet.", "cut")
        digest = self.call(server, "memory_explore", focus="caches")
        self.assertEqual((digest["prose"], digest["gap"]["bucket"]), ("Nothing happened yet.", "none"))
        question = service.seen[0]["messages"][-1]["content"]
        self.assertIn("Bucket: `none` — no prior activity recorded for this project.", question)
        self.assertIn("specifically interested in: caches", question)
        self.assertEqual(service.refused, [])
        without = self.call(server, "memory_explore")
        self.assertIsNone(without["prose"])
        self.assertRegex(without["reason"], "^LLM call failed: class=")
        self.assertEqual(without["briefing"]["counts"]["pages_latest"], 2)

    def test_a_reranker_chooses(self):
        def judge(first, second):
            return {"scores": [{"candidate": 1, "relevance": first}, {"candidate": 2, "relevance": second}]}
        service, server = self.start_with(judge(0.2, 0.9), judge(0.2, 0.9), judge(0.2, 7), "silence", ORVANE_RERANKER="llm",
                                          ORVANE_RERANK_TIMEOUT_SECS="1")
        shown = lambda **arguments: [hit["path"] for hit in self.query(server, **arguments)["hits"]]
        explained = self.query(server, explain=True)
        better = [hit["path"] for hit in explained["hits"]]
        self.assertGreater(explained["timings"]["rerank_ms"], 0)
        self.assertEqual(service.refused, [])
        self.assertEqual(shown(min_relevance=0.5), better[:1])
        usual = self.query(server, min_relevance=0.5)
        self.assertEqual([hit["path"] for hit in usual["hits"]], better[::-1])
        self.assertIn("could not be applied", usual["relevance_filter_unavailable"])
        self.assertEqual(shown(), better[::-1], "the model is silent")
        self.assertEqual(shown(limit=1), better[:0:-1])

    def test_a_reranker_without_its_model_filters_nothing_and_says_so(self):
        _, server = self.start_with("silence", ORVANE_RERANKER="local")
        answer = self.query(server, min_relevance=0.9)
        self.assertEqual(len(answer["hits"]), 2)
        self.assertIn("could not be applied", answer["relevance_filter_unavailable"])
        self.assertIn("The reranker fails", self.run_program("status", ORVANE_SERVER_URL=server.url).stdout)

    @unittest.skipUnless("ORVANE_TEST_MODELS" in os.environ, "ORVANE_TEST_MODELS names no directory with real models")
    def test_with_the_default_model_nothing_is_lost_that_words_find(self):
        sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "bench"))
        import recall
        memory = recall.Memory(has_documentation=False)
        data = os.path.join(self.directory, "data")
        os.mkdir(data)
        os.symlink(os.environ["ORVANE_TEST_MODELS"], os.path.join(data, "models"))
        found = {}
        for provider in ("none", "local"):
            server = self.start_server(ORVANE_EMBEDDING_PROVIDER=provider)
            if not found:
                recall.fill(server, memory)
            recall.wait_for_vectors(server, provider)
            found[provider] = {name: recall.judge(server, questions)[0] for name, questions in memory.sets.items()}
            server.stop()
        for name, among_five in found["none"].items():
            self.assertGreaterEqual(found["local"][name], among_five, name)
        self.assertGreater(found["local"]["no common word"], 10)


if __name__ == "__main__":
    unittest.main()
