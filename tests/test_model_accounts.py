import concurrent.futures
import json
import os
import signal
import subprocess
import threading
import time
import unittest

import harness
from model_service import ModelService


class ModelAccountsTest(harness.TestCase):
    """Whoever has a subscription or an account signs in once, and stays signed in."""

    def setUp(self):
        super().setUp()
        self.data = os.path.join(self.directory, "data")
        os.makedirs(self.data)

    def start_service(self, *answers, **options):
        service = ModelService(*answers, **options)
        self.addCleanup(service.close)
        return service

    def write(self, name, content, mode=0o600):
        path = os.path.join(self.directory, name)
        os.makedirs(os.path.dirname(path), exist_ok=True)
        with open(path, "w", encoding="utf-8") as file:
            file.write(content if isinstance(content, str) else json.dumps(content))
        os.chmod(path, mode)
        return path

    def sign_ins(self):
        try:
            with open(os.path.join(self.data, "auth.json"), encoding="utf-8") as file:
                return json.load(file)
        except FileNotFoundError:
            return {}

    def ask(self, provider, *options, model="gpt-5.5", **variables):
        return self.run_program("--data-dir", self.data, "llm-test", "--provider", provider, "--model", model,
                                "--prompt", "ping", *options, **variables)

    def assert_answered(self, done, text="pong"):
        self.assertEqual(done.returncode, 0, done.stderr)
        self.assertIn(text, done.stdout)

    def openai_variables(self, service):
        return {"ORVANE_LLM_BASE_URL": service.url, "ORVANE_OPENAI_AUTH_URL": service.url,
                "ORVANE_OPENAI_CLIENT_ID": "client"}

    def test_a_chatgpt_account_is_renewed_until_its_user_signs_out(self):
        tokens = iter(range(1, 10))
        service = self.start_service("pong", pages={
            "/oauth/token": lambda _: {"access_token": f"access {next(tokens)}", "refresh_token": "next", "expires_in": 1}})
        variables = self.openai_variables(service)
        self.assertIn("run `orvane auth login openai-oauth`", self.ask("openai-oauth", **variables).stderr)

        old = {"type": "oauth", "access": "old", "refresh": "first", "expires": 0, "accountId": "me"}
        self.write("data/auth.json", {"openai": old, "other": {"kept": 1}})
        self.assertIn("set ORVANE_OPENAI_CLIENT_ID", self.ask("openai-oauth", ORVANE_LLM_BASE_URL=service.url).stderr)
        server = self.start_server(ORVANE_LLM_PROVIDER="openai-oauth", **variables)
        self.assertEqual(server.request("POST", "/admin/llm-test")[0], 200)
        self.assertEqual(service.asked, [{"grant_type": "refresh_token", "refresh_token": "first", "client_id": "client"}])
        self.assertEqual(service.headers[0]["authorization"], "Bearer access 1")
        self.assertEqual(service.headers[0]["chatgpt-account-id"], "me")
        self.assertEqual(self.sign_ins()["openai"]["refresh"], "next")
        self.assertEqual(self.sign_ins()["other"], {"kept": 1})

        done = self.run_program("--data-dir", self.data, "auth", "logout", "openai-oauth")
        self.assertIn("openai-oauth: logged out\n", done.stdout)
        status, _, answer = server.request("POST", "/admin/llm-test")
        self.assertEqual((status, "no openai-oauth token found" in answer["error"]), (502, True))
        self.assertEqual(self.sign_ins(), {"other": {"kept": 1}})
        self.assertEqual(service.refused, [])

    def test_people_sign_in_on_a_page_of_the_service(self):
        tokens = {"access_token": "new", "refresh_token": "next", "expires_in": 1}
        code = {"device_code": "d", "user_code": "WD-MJ", "verification_uri": "https://page", "interval": 0}
        service = self.start_service("pong", pages={
            "/api/accounts/deviceauth/usercode": {"device_auth_id": "d", "user_code": "WD-MJ", "interval": "5"},
            "/api/accounts/deviceauth/token": {"authorization_code": "c", "code_verifier": "v"},
            "/oauth/token": tokens, "/login/device/code": code, "/login/oauth/access_token": {"access_token": "gho"}})
        service.pages |= {"/token": tokens, "/code": {**code, "verification_uri_complete": "https://page?WD-MJ"},
                          "/.well-known/openid-configuration": {
                              "device_authorization_endpoint": service.url + "/code", "token_endpoint": service.url + "/token"}}
        variables = {"ORVANE_GITHUB_URL": service.url, "ORVANE_OPENAI_AUTH_URL": service.url}
        common = {"type": "oauth", "access": "new", "refresh": "next"}
        for provider, options, variable, url, entry in [
                ("openai-oauth", [], "ORVANE_OPENAI_CLIENT_ID", service.url + "/codex/device", {**common, "clientId": "me"}),
                ("copilot", [], "ORVANE_COPILOT_CLIENT_ID", "https://page", {"type": "oauth", "githubAccess": "gho"}),
                ("oidc-device", ["--issuer", service.url, "--client-id", "me"], None, "https://page?WD-MJ",
                 {**common, "issuer": service.url, "client_id": "me", "token_endpoint": service.url + "/token"})]:
            login = ["--data-dir", self.data, "auth", "login", provider, *options]
            if variable:
                self.assertIn(variable, self.run_program(*login, **variables).stderr)
                variables[variable] = "me"
            done = self.run_program(*login, **variables)
            enter = "" if "?" in url else "Enter code: WD-MJ\n"
            self.assertIn(f"Open this URL: {url}\n{enter}Waiting for authorization...\n{provider}: logged in\n", done.stdout, done.stderr)
            stored = self.sign_ins()[{"openai-oauth": "openai", "oidc-device": "oidc"}.get(provider, provider)]
            stored.pop("expires", None)
            self.assertEqual(stored, entry)

        self.assertIn("oidc-device: logged in", self.run_program(*login[:5], **variables).stdout, "again, at the same place")

        # Whoever renews the sign-in later need not know what it was made with.
        del variables["ORVANE_OPENAI_CLIENT_ID"]
        self.assert_answered(self.ask("openai-oauth", ORVANE_LLM_BASE_URL=service.url, **variables))
        self.assertEqual(service.asked[-1], {"grant_type": "refresh_token", "refresh_token": "next", "client_id": "me"})

    def test_a_login_takes_only_the_options_of_its_provider(self):
        for words, fault in [
                ("openai-oauth --client-id=", "--github-token / --client-id / --issuer do not apply"),
                ("copilot --issuer x", "--issuer applies only to `auth login oidc-device`"),
                ("oidc-device --github-token x", "--github-token applies only to `auth login copilot`"),
                ("oidc-device --client-id x", "--issuer is required"),
                ("oidc-device --issuer x", "--client-id is required")]:
            done = self.run_program("--data-dir", self.data, "auth", "login", *words.split())
            self.assertEqual((done.returncode, done.stderr.startswith("Error: " + fault)), (1, True), done.stderr)

    def test_whoever_a_server_no_longer_knows_is_told_to_sign_in_again(self):
        server = self.start_server(data="server", ORVANE_AUTH_TOKEN="root")
        self.write("data/auth.json", {"oidc": {
            "type": "oauth", "access": "ended", "refresh": "r", "expires": int(time.time() * 1000) + 3600_000,
            "issuer": "https://sso.example.org", "client_id": "me", "token_endpoint": "https://sso.example.org/token"}})
        prompt = {"session_id": "s", "cwd": self.directory, "hook_event_name": "UserPromptSubmit", "prompt": "hello"}
        for words in ["search hello", "call memory_recent", "doctor", "hook --event UserPromptSubmit --agent claude-code"]:
            done = self.run_program("--data-dir", self.data, *words.split(), stdin=json.dumps(prompt), ORVANE_SERVER_URL=server.url)
            self.assertIn(" auth login oidc-device", done.stdout + done.stderr, words)

    def test_a_github_token_at_hand_saves_the_sign_in(self):
        login = ["--data-dir", self.data, "auth", "login", "copilot", "--github-token"]
        for token, stored in [(" mine ", " mine "), (" ", "shell's")]:
            self.assertEqual(self.run_program(*login, token, GITHUB_TOKEN="other", GH_TOKEN="shell's").returncode, 0)
            self.assertEqual(self.sign_ins(), {"copilot": {"type": "oauth", "githubAccess": stored}})

    def test_programs_that_need_a_new_token_at_once_share_it(self):
        service = self.start_service("pong", pages={"/oauth/token": {"access_token": "new", "expires_in": 3600}})
        self.write("data/auth.json", {"openai": {"type": "oauth", "access": "old", "refresh": "r", "expires": 0}})
        with concurrent.futures.ThreadPoolExecutor(4) as pool:
            for done in pool.map(lambda _: self.ask("openai-oauth", **self.openai_variables(service)), range(4)):
                self.assert_answered(done)
        self.assertEqual(len(service.asked), 1)

    def test_a_refusal_shows_no_token(self):
        def refuse(fields):
            return 400, {"error": "invalid_grant", "error_description": f"{fields['refresh_token']} was used", "sent": fields}

        service = self.start_service(pages={"/oauth/token": refuse})
        self.write("data/auth.json", {"openai": {"type": "oauth", "access": "old", "refresh": "secret-one", "expires": 0}})
        done = self.ask("openai-oauth", **self.openai_variables(service))
        self.assertIn("invalid_grant: [...] was used. Run `orvane auth login openai-oauth` again.", done.stderr)

    def test_codex_renews_its_own_sign_in(self):
        service = self.start_service((401, {}, b"{}"), "pong")
        login = self.write("codex/auth.json", {"tokens": {"access_token": "old", "account_id": "me"}})
        codex = self.write("codex-program", f"""#!/bin/sh
read -r line; echo '{{"method":"hello"}}'; echo '{{"id":1,"result":{{}}}}'
read -r line; read -r line
case "$line" in *'"refreshToken":true'*) sed -i s/old/new/ {login};; esac
echo '{{"id":2,"error":"no network"}}'
""", 0o700)
        variables = {"ORVANE_LLM_BASE_URL": service.url, "CODEX_HOME": os.path.dirname(login),
                     "ORVANE_CODEX_EXECUTABLE": codex}
        self.assert_answered(self.ask("codex", **variables))
        self.assertEqual([headers["authorization"] for headers in service.headers], ["Bearer old", "Bearer new"])

        service.answers = [(401, {}, b"{}")]
        done = self.ask("codex", **variables)
        self.assertIn("Codex recovery returned a JSON-RPC error; run `codex login status`", done.stderr)

    def test_copilot_speaks_the_protocol_of_the_model(self):
        pages = {"/token": {"token": "tid=1", "expires_at": int(time.time()) + 1800},
                 "/models": {"data": [{"id": "gpt-5.5", "supported_endpoints": ["/responses"]}, {"id": "gpt-4.1"}]}}
        service = self.start_service({"answer": "yes"}, is_compatible=True, pages=pages)
        self.write("data/auth.json", {"copilot": {"type": "oauth", "githubAccess": "gho"}})
        variables = {"COPILOT_API_URL": service.url, "ORVANE_COPILOT_TOKEN_URL": service.url + "/token",
                     "GITHUB_TOKEN": "for something else"}
        for model in ("gpt-5.5", "gpt-4.1"):
            self.assert_answered(self.ask("copilot", "--structured", model=model, **variables), '"answer": "yes"')
        self.assertEqual(["input" in request for request in service.seen], [True, False])
        self.assertEqual(service.refused, [])
        self.assertEqual(len(service.asked), 3, "one token is enough for both")
        done = self.run_program("--data-dir", self.data, "auth", "status")
        self.assertIn("copilot: logged in\ncached copilot token expires in: 29m\n", done.stdout)

    def test_vertex_takes_both_kinds_of_google_credentials(self):
        service = self.start_service("pong", pages={"/token": {"access_token": "ya29", "expires_in": 3600}})
        key = subprocess.run(["openssl", "genpkey", "-algorithm", "RSA"], capture_output=True, text=True, check=True).stdout
        for credentials, grant in [
                ({"type": "authorized_user", "client_id": "c", "client_secret": "s", "refresh_token": "r",
                  "quota_project_id": "mine"}, "refresh_token"),
                ({"type": "service_account", "client_email": "a@b", "private_key": key, "project_id": "mine"},
                 "urn:ietf:params:oauth:grant-type:jwt-bearer")]:
            file = self.write("google.json", {**credentials, "token_uri": service.url + "/token"})
            self.assert_answered(self.ask("vertex", model="gemini-3.5-flash", ORVANE_LLM_BASE_URL=service.url,
                                          GOOGLE_APPLICATION_CREDENTIALS=file))
            self.assertEqual(service.asked[-1]["grant_type"], grant)
            self.assertEqual(service.headers[-1]["authorization"], "Bearer ya29")
        file = self.write("google.json", {"type": "external_account"})
        done = self.ask("vertex", ORVANE_LLM_BASE_URL=service.url, GOOGLE_APPLICATION_CREDENTIALS=file)
        self.assertIn("credential type `external_account` is not supported", done.stderr)

    def test_cursor_reads_its_question_in_private(self):
        agent = self.write("agent", """#!/bin/sh
stat -c %a . request.md >&2; env >&2
grep -q '^# Output' request.md && echo 'Here: ```json {"answer": "yes"} ```' && exit
grep -q ping request.md && echo pong
exit 3
""", 0o700)
        done = self.ask("cursor", "--structured", ORVANE_CURSOR_AGENT=agent, CURSOR_API_KEY="k", OTHER_SECRET="s")
        self.assert_answered(done, '"answer": "yes"')
        done = self.ask("cursor", ORVANE_CURSOR_AGENT=agent, OTHER_SECRET="s")
        self.assertRegex(done.stderr, r"provider error 3: 700\s+600\s")
        self.assertNotIn("OTHER_SECRET", done.stderr)
        self.assertIn("set ORVANE_CURSOR_AGENT", self.ask("cursor", ORVANE_CURSOR_AGENT="/none").stderr)

    def test_a_server_ends_while_it_waits_for_a_sign_in(self):
        """For the program that renews it, for a token, and for whoever else is asking for one."""
        began, end = threading.Semaphore(0), threading.Event()
        self.addCleanup(end.set)

        def wait(_):
            began.release()
            end.wait(30)
            return {}

        service = self.start_service((401, {}, b"{}"), pages={"/token": wait, "/oauth/token": wait})
        self.write("data/auth.json", {"openai": {"type": "oauth", "access": "a", "refresh": "r", "expires": 0},
                                      "copilot": {"type": "oauth", "githubAccess": "gho"}})
        login = self.write("codex/auth.json", {"tokens": {"access_token": "old", "account_id": "me"}})
        google = self.write("google.json", {"type": "authorized_user", "client_id": "c", "client_secret": "s",
                                            "refresh_token": "r", "token_uri": service.url + "/token"})
        pipe = os.path.join(self.directory, "pipe")
        os.mkfifo(pipe)
        program = self.write("program", f"#!/bin/sh\necho >{pipe}; sleep 60\n", 0o700)
        variables = {"CODEX_HOME": os.path.dirname(login), "ORVANE_CODEX_EXECUTABLE": program,
                     "ORVANE_CURSOR_AGENT": program, "GOOGLE_APPLICATION_CREDENTIALS": google,
                     "GOOGLE_CLOUD_PROJECT": "mine", "ORVANE_COPILOT_TOKEN_URL": service.url + "/token",
                     **self.openai_variables(service)}
        for provider in ("openai-oauth", "copilot", "vertex", "codex", "cursor"):
            with self.subTest(provider=provider), concurrent.futures.ThreadPoolExecutor(2) as pool:
                server = self.start_server(ORVANE_LLM_PROVIDER=provider, **variables)
                calls = [pool.submit(server.request, "POST", "/admin/llm-test") for _ in range(2)]
                if provider in ("codex", "cursor"):
                    with open(pipe, encoding="utf-8"):
                        pass
                else:
                    began.acquire()
                self.assertEqual(server.stop(signal.SIGTERM), 0)
                self.assertNotIn("exiting anyway", "".join(server.log))
                for call in calls:
                    self.assertIsNotNone(call.exception() or call.result())


if __name__ == "__main__":
    unittest.main()
