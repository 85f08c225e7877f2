"""Two people work in one project through a sign-on proxy, and their agents ask what happened there."""

import json
import os
import unittest
import urllib.parse
from unittest import mock

import harness


class SessionsTest(harness.TestCase):
    def setUp(self):
        super().setUp()
        self.server = self.start_server(ORVANE_AUTH_TOKEN="root", ORVANE_AUTH__ACTOR_PROXY_BEARER_TOKEN="proxy")

    def ask(self, person, method, path, body=None, session=None):
        headers = {"authorization": "Bearer proxy", "x-memory-actor-user": person} if person else {"authorization": "Bearer root"}
        if session:
            headers["x-memory-actor-session-id"] = session
        status, _, answer = self.server.request(method, path, body, headers)
        return status, answer

    def work(self, person, agent):
        """Reports what the agent once did, without the end. Returns the session's id."""
        with open(os.path.join(os.path.dirname(__file__), "payloads", f"{agent}.jsonl"), encoding="utf-8") as file:
            payloads = [json.loads(line) | {"cwd": "/srv/api"} for line in file]
        events = [{"url": "/hook?" + urllib.parse.urlencode({"event": payload["hook_event_name"], "agent": agent}),
                   "body": payload} for payload in payloads if payload["hook_event_name"] != "SessionEnd"]
        status, answer = self.ask(person, "POST", "/hook/batch", events)
        self.assertEqual((status, answer["accepted"]), (200, len(events)))
        return payloads[0]["session_id"]

    def call(self, person, tool, session=None, **arguments):
        call = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {
            "name": tool, "arguments": {"workspace": "default", "project": "api", **arguments}}}
        status, answer = self.ask(person, "POST", "/mcp", call, session)
        self.assertEqual(status, 200)
        return json.loads(answer["result"]["content"][0]["text"]) if "result" in answer else answer["error"]["message"]

    def test_each_sees_their_own_work(self):
        ann, ben = self.work("ann", "claude-code"), self.work("ben", "codex")

        briefing = self.call("ann", "memory_briefing")
        self.assertEqual([session["session_id"] for session in briefing["recent_sessions"]], [ann])
        self.assertEqual((briefing["counts"]["sessions"], briefing["counts"]["observations"]), (1, 9))
        self.assertEqual(self.call("ann", "memory_status")["counts"], briefing["counts"])
        self.assertEqual(self.call("cleo", "memory_briefing")["last_observation_at"], None)

        read = self.call("ann", "memory_read_session_observations", session="a new one", query="cache", order="desc")
        self.assertEqual(read["session"]["session_id"], ann)
        self.assertEqual([row["kind"] for row in read["observations"]],
                         ["post-tool-use", "pre-tool-use", "post-tool-use", "user-prompt"])
        self.assertEqual(self.call("ann", "memory_read_session_observations", session_id=ben),
                         f"session {ben} not found in default/api")

    def test_operators_see_what_waits_and_expire_only_what_is_nobodys(self):
        handoff = self.call("ann", "memory_handoff_begin", summary="Ann's")["handoff_id"]
        self.call("ann", "memory_handoff_begin", summary="for all", shared=True)
        project = {"workspace": "default", "project": "api"}
        self.assertEqual(self.ask(None, "POST", "/admin/handoffs/expire", project | {"confirm": True})[1]["expired"], 1)
        _, listed = self.ask(None, "GET", "/admin/handoffs?" + urllib.parse.urlencode(project))
        self.assertEqual([waiting["id"] for waiting in listed["handoffs"]], [handoff])

    def test_operators_find_open_sessions(self):
        ann = self.work("ann", "claude-code")
        shown = {"sessions": [{"session_id": ann, "cwd": "/srv/api"}]}
        nothing = {"sessions": []}
        for agent, query, answer in [
            ("claude-code", "", nothing),
            ("claude-code", "&all_owners=true", shown),
            ("claude-code", f"&all_owners=true&session_id={ann}", shown),
            ("codex", f"&all_owners=true&include_ended=true&session_id={ann}", nothing),
            ("Codex", "", {"error": "unknown agent kind: Codex"}),
            ("codex", "&all=true&session_id=x", {"error": "all and session_id cannot be combined"}),
            ("codex", "&include_ended=true", {"error": "include_ended requires session_id"}),
        ]:
            path = f"/admin/open-sessions?workspace=default&project=api&agent={agent}{query}"
            self.assertEqual(self.ask(None, "GET", path), (400 if "error" in answer else 200, answer), path)

    def test_operators_see_how_many_sessions_each_agent_has(self):
        for agent in ("codex", "claude-code"):
            self.work("ann", agent)
        for project, answer in [("api", (200, {"by_agent": [{"agent": "claude-code", "sessions": 1, "mixed_capture_sessions": 0},
                                                            {"agent": "codex", "sessions": 1, "mixed_capture_sessions": 0}]})),
                                ("none", (404, mock.ANY))]:
            path = f"/admin/sessions/by-agent?workspace=default&project={project}"
            self.assertEqual(self.ask(None, "GET", path), answer)


if __name__ == "__main__":
    unittest.main()
