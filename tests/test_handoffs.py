import concurrent.futures
import json
import os
import signal
import unittest

import harness


class HandoffsTest(harness.TestCase):
    """Work waits in a project for the next agent."""

    def setUp(self):
        super().setUp()
        self.server = self.start_server()
        with open(os.path.join(self.directory, ".orvane.toml"), "w") as marker:
            marker.write('workspace = "acme"\nproject = "the api"\n')

    def call(self, tool, **arguments):
        _, _, answer = self.server.request("POST", "/mcp", {
            "jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {
                "name": tool, "arguments": {"workspace": "acme", "project": "the api", **arguments}}})
        return json.loads(answer["result"]["content"][0]["text"])

    def run_command(self, *words, status=0):
        done = self.run_program("handoffs", *words, ORVANE_SERVER_URL=self.server.url)
        self.assertEqual(done.returncode, status, done.stderr)
        return done.stdout if status == 0 else done.stderr

    def test_one_of_many_gets_it(self):
        self.call("memory_handoff_begin", summary="half done")
        with concurrent.futures.ThreadPoolExecutor(20) as pool:
            answers = list(pool.map(lambda _: self.call("memory_handoff_accept"), range(20)))
        self.assertEqual(sorted(answer["status"] for answer in answers), ["claimed"] + ["none_pending"] * 19)

    def report(self, event, **payload):
        status, _, _ = self.server.request("POST", f"/hook?event={event}&agent=claude-code", {
            "session_id": "s1", "cwd": "/srv/api", **payload})
        self.assertEqual(status, 202)

    def start(self, session):
        return self.server.request("GET", f"/handoff?agent=claude-code&session_id={session}&cwd=/srv/api")[2].decode()

    def test_it_is_there_for_whoever_comes_back_to_a_session(self):
        self.report("user-prompt", prompt="Write the parser")
        self.report("session-end")
        self.call("memory_handoff_begin", project="api", workspace="default", summary="half done")
        self.assertIn("half done", self.start("s1"))
        self.assertNotIn("half done", self.start("s2"))
        self.report("session-end")  # they only had a look
        self.assertIn("half done", self.start("s3"))

    def test_a_server_that_is_killed_takes_none_along(self):
        self.report("session-start")
        self.call("memory_handoff_begin", project="api", workspace="default", summary="half done")
        self.start("s1")
        self.server.stop(signal.SIGKILL)  # perhaps before the agent had its answer
        self.server = self.start_server()
        self.assertNotIn("half done", self.start("s2"))
        self.assertIn("half done", self.start("s1"))
        self.assertNotIn("half done", self.start("s1"))

    def test_a_person_looks_after_them(self):
        first = self.call("memory_handoff_begin", summary="one", cwd="/srv/api/")["handoff_id"]
        self.call("memory_handoff_begin", summary="two")
        self.assertEqual(self.run_command(), (
            "Open handoffs for acme/the api (oldest first):\n"
            f"  just now  from other -> any agent\n    id: {first}\n    cwd: /srv/api\n"
            f"  just now  from other -> any agent\n    id: {json.loads(self.run_command('--json'))[1]['id']}\n"
            "\nCancel one with the MCP tool `memory_handoff_cancel`, passing its id.\n"))
        self.assertEqual(len(json.loads(self.run_command("--json", "--limit", "1"))), 1)
        self.assertIn("501 is not in 1..=500", self.run_command("--limit", "501", status=2))

        refusal = self.run_command("--expire-all", "--older-than-days", "3", status=1)
        self.assertEqual(refusal.splitlines()[-1], "  orvane handoffs --workspace acme --project 'the api'"
                                                   " --older-than-days 3 --expire-all --confirm")
        expire = ("--expire-all", "--confirm")
        self.assertIn("No open handoffs to expire", self.run_command(*expire, "--older-than-days", "4294967295"))
        self.assertIn("Expired 2 open handoffs in acme/the api.", self.run_command(*expire))
        self.assertEqual(self.run_command(), "No open handoffs for acme/the api.\n")
        self.assertEqual(self.server.request("POST", "/admin/handoffs/expire", {"workspace": "x", "project": "y"})[::2],
                         (400, {"error": "expiring the handoff backlog requires confirm=true"}))


if __name__ == "__main__":
    unittest.main()
