import concurrent.futures
import json
import signal
import unittest

import harness
from model_service import ModelService, recorded

KEY = "sk-" + 20 * "x"


class LanguageModelsTest(harness.TestCase):
    """Whoever has a model sees what it does; whoever has none misses nothing."""

    def start_service(self, *answers, **options):
        service = ModelService(*answers, **options)
        self.addCleanup(service.close)
        return service

    def ask(self, service, provider, model, *options, **variables):
        return self.run_program("llm-test", "--provider", provider, "--model", model, "--base-url", service.url,
                                "--api-key", KEY, "--prompt", "ping", *options, **variables)

    def test_sends_only_what_the_model_takes(self):
        models = {
            "anthropic": ["claude-3-5-sonnet-20241022", "claude-haiku-4-5", "claude-opus-4-5-20251101", "claude-sonnet-4-6",
                          "claude-opus-4-7", "claude-sonnet-5", "claude-opus-5-5", "claude-sonnet-5-5", "claude-haiku-5-5",
                          "claude-fable-5", "claude-mythos-preview", "a-gateways-name"],
            "openai": ["gpt-4o", "gpt-5-mini", "gpt-5.1", "gpt-5.3-codex", "gpt-5.4-mini", "gpt-5.5", "gpt-6.3-astra",
                       "gpt-7", "o4-mini", "gpt-5-chat-latest"],
            "gemini": ["gemini-2.5-flash", "gemini-3.5-pro"],
            "opencode": ["claude-sonnet-4-6", "gpt-5.4", "grok-4.7"],
        }
        service = self.start_service({"answer": "yes"})

        def run(case):
            provider, model, effort = case
            done = self.ask(service, provider, model, "--structured", ORVANE_LLM_REASONING_EFFORT=effort)
            self.assertEqual(done.stdout.split("\n", 1)[1], '{\n  "answer": "yes"\n}\n', (case, done.stderr))

        with concurrent.futures.ThreadPoolExecutor(4) as pool:
            list(pool.map(run, [(provider, model, effort) for provider, names in models.items() for model in names
                                for effort in ("", "none", "minimal", "xhigh", "persistent")]))
        self.assertEqual(service.refused, [])

    def test_reads_what_services_really_answer(self):
        found = '"title": "Cache"'
        for provider, answer, options, expected in [
                ("anthropic", "text", [], "The cache is cold."),
                ("anthropic", "unknown", [], "The cache is cold."),
                ("anthropic", "tool", ["--structured"], found),
                ("anthropic", "structured", ["--structured"], found),
                ("anthropic", "cut", ["--structured"], "truncated"),
                ("anthropic", "cut-by-context", ["--structured"], "truncated"),
                ("anthropic", "refusal", ["--structured"], "the model refused to answer"),
                ("anthropic", "schema-failed", ["--structured"], "did not keep to the schema"),
                ("anthropic", "error-credit", [], "Your credit balance is too low"),
                ("anthropic", "error-529", [], "provider error 529"),
                ("openai", "text", [], "The cache is cold."),
                ("openai", "unknown", [], "The cache is cold."),
                ("openai", "structured", ["--structured"], found),
                ("openai", "cut", ["--structured"], "truncated"),
                ("openai", "refusal", ["--structured"], "the model refused to answer"),
                ("openai", "filtered", ["--structured"], "the model refused to answer"),
                ("openai", "error-quota", [], "You exceeded your current quota"),
                ("gemini", "text", [], "The cache is cold."),
                ("gemini", "unknown", [], "The cache is cold."),
                ("gemini", "thought", ["--structured"], found),
                ("gemini", "structured", ["--structured"], found),
                ("gemini", "cut", ["--structured"], "truncated"),
                ("gemini", "continuation", ["--structured"], "truncated"),
                ("gemini", "refusal", ["--structured"], "the model refused to answer"),
                ("gemini", "blocked", ["--structured"], "the model refused to answer"),
                ("gemini", "error-quota", [], "You exceeded your current quota"),
                ("responses", "text-stream", [], "The cache is cold."),
                ("responses", "unknown", [], "The cache is cold."),
                ("responses", "commentary-stream", ["--structured"], found),
                ("responses", "two-parts-stream", ["--structured"], found),
                ("responses", "reasoning-text", ["--structured"], found),
                ("responses", "structured", ["--structured"], found),
                ("responses", "cut-stream", ["--structured"], "truncated"),
                ("responses", "refusal", ["--structured"], "the model refused to answer"),
                ("responses", "failed-stream", [], "The model had an error."),
                ("responses", "error-stream", [], "Rate limit reached."),
                ("responses", "error-429", [], "The usage limit has been reached"),
        ]:
            with self.subTest(provider=provider, answer=answer):
                service = self.start_service(recorded(f"{provider}-{answer}"))
                done = self.ask(service, "opencode" if provider == "responses" else provider,
                                "claude-opus-5-5" if provider == "anthropic" else "gpt-5.4", *options)
                self.assertIn(expected, done.stdout + done.stderr)

    def start_server_with(self, service, **variables):
        return self.start_server(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m",
                                 ORVANE_LLM_BASE_URL=service.url, **variables)

    def test_status_tells_what_happened(self):
        page = (200, {"content-type": "text/html"}, b"<html>Please sign in</html>")
        refusal = (401, {}, json.dumps({"error": f"no such key: {KEY}"}).encode())
        service = self.start_service("pong", refusal, page, "cut", "silence", "pong", is_compatible=True)
        server = self.start_server_with(service, ORVANE_LLM_TIMEOUT_SECS="1", LLM_API_KEY=KEY)
        for ok, expected in [(True, None), (False, "no such key"), (False, "text/html, not JSON"),
                             (False, "connection lost"), (False, "timed out"), (True, None)]:
            status, _, answer = server.request("POST", "/admin/llm-test")
            self.assertEqual((status, answer["ok"]), (200, True) if ok else (502, False))
            _, _, report = server.request("GET", "/admin/status")
            health = report["providers"]["llm"]
            self.assertEqual(health["status"], "ok" if ok else "error")
            self.assertEqual(health["retry_hint"] is None, ok)
            self.assertIn(expected or "", health["last_error_message"] or "")
            self.assertNotIn(KEY, json.dumps([answer, report]))
        self.assertEqual([run["outcome"] for run in report["providers"]["recent_runs"]],
                         ["succeeded"] + 4 * ["failed"] + ["succeeded"])
        server.stop()
        self.assertNotIn(KEY, "".join(server.log))

    def test_a_server_ends_while_its_models_think(self):
        service = self.start_service("silence", is_compatible=True)
        server = self.start_server_with(service, ORVANE_LLM_MAX_CONCURRENT="1")
        with concurrent.futures.ThreadPoolExecutor(2) as pool:
            calls = [pool.submit(server.request, "POST", "/admin/llm-test") for _ in range(2)]
            service.waiting.acquire()
            self.assertEqual(server.stop(signal.SIGTERM), 0)
            self.assertNotIn("exiting anyway", "".join(server.log))
            for call in calls:
                self.assertIsNotNone(call.exception() or call.result())

    def test_wrong_settings_are_refused_at_start(self):
        done = self.run_program("serve", "--transport", "http", "--bind", "127.0.0.1:0", ORVANE_LLM_PROVIDER="gpt",
                                ORVANE_DATA_DIR=self.directory)
        self.assertEqual(done.returncode, 1)
        self.assertIn("ORVANE_LLM_PROVIDER=gpt is not one of anthropic|openai|", done.stderr)

    def test_a_server_without_a_model_says_so(self):
        server = self.start_server()
        self.assertEqual(server.request("POST", "/admin/llm-test")[0], 503)
        self.assertEqual(server.request("GET", "/admin/status")[2]["providers"]["llm"]["status"], "disabled")


if __name__ == "__main__":
    unittest.main()
