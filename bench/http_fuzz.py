"""Sends made-up requests to a server, whole and broken, and watches that it goes on answering.

    ORVANE_PROGRAM=build-san/orvane python3 bench/http_fuzz.py [SECONDS] [SEED] [OPTION OF serve]...

Best with a program built with -DSANITIZE=ON. Prints what the server could not answer ("request failed" in its log),
and, when it ends or is silent, its last words and the requests before them."""

import collections
import json
import os
import random
import re
import socket
import sys
import tempfile
import threading
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402

CLIENTS = 6
PATIENCE = 30  # seconds for one answer, which a sanitized program may need on a busy machine

TEXTS = ["", " ", "a", "notes/a.md", "../../etc/passwd", "/tmp", "a/b\\c", "-x", "é\u200d🧭", "\0", "x" * 5000, "%00%ff", "default",
         "scratch", "_slots/x.md", "_global", "NEAR(a b", '"', "*", "a* OR b", "claude-code", "session-start", "post-tool-use", "user-prompt",
         "stop", "session-end", "2026-01-01T00:00:00Z", "true", "1", "0190c2a0-0000-7000-8000-000000000000", "---\ntitle: [\n---\n", "[[a|b]]"]
ODD = [None, True, False, 0, -1, 1, 2**31, 2**63, -2**63, 2**70, 1e308, 0.1, [], {}, [[]], [None], {"": None}]
EVENTS = ["session-start", "user-prompt", "pre-tool-use", "post-tool-use", "stop", "session-end", "subagent-stop", "pre-compact", "x"]
PARAMETERS = """event agent session_id extension source_event drop_subagent session_origin capture_assistant ingest_key all_owners auto_handoff
cwd workspace project project_src identity identity_src identity_style aliases default_global briefing briefing_budget profile_contribute
profile_consume default_result_limit min_relevance profile_digest handoff recovery claim inbox_only project_change budget mode q query path limit
offset before since include tools flavor profile""".split()
GETS = """/healthz /identity /handoff /brief /recap /mcp /hook /nowhere / /admin/status /admin/projects /admin/open-sessions /admin/search
/admin/recent /admin/read-page /admin/checkpoints /admin/handoffs""".split()
POSTS = {
    "/admin/handoffs/expire": ["workspace", "project", "id", "all"],
    "/admin/commit": ["message"],
    "/admin/write-page": ["workspace", "project", "path", "body", "title", "tier", "pinned", "tags", "kind"],
    "/admin/delete-page": ["workspace", "project", "path"],
    "/admin/restore-page": ["workspace", "project", "path", "revision", "checkpoint", "page_id"],
}
HEADERS = [b"Content-Length: 5", b"Content-Length: -1", b"Content-Length: 99999999999999999999", b"Transfer-Encoding: chunked", b"Expect: 100-continue",
           b"Transfer-Encoding: gzip, chunked", b"Connection: close", b"Connection: upgrade", b"Upgrade: h2c", b"Host: evil", b"Host:", b" folded", b"\0: \0",
           b"Authorization: Bearer x", b"X-Memory-Actor-User: a,b", b"X-Memory-Skip-Admission-Chain: a,,b", b"Mcp-Session-Id: x", b"A: " + b"b" * 70000,
           b"MCP-Protocol-Version: 2026-07-28", b"Mcp-Method: tools/call", b"Accept: text/event-stream", b"Content-Encoding: gzip"]
NO_HTTP = [b"hello\r\n\r\n", b"\x16\x03\x01\x02\x00\x01\x00\x01\xfc\x03\x03", b"SSH-2.0-x\r\n", b"PRI * HTTP/2.0\r\n\r\nSM\r\n\r\n", b"GET / HTTP/9.9\r\n\r\n",
           b"\r\n\r\n\r\n", b"GET /" + b"a" * 100_000 + b" HTTP/1.1\r\n\r\n", b"GET  / HTTP/1.1\r\n\r\n", b"\0" * 100]


def chance(of):
    return random.random() < of


def value(schema, depth=0):
    """What the schema of a tool's argument asks for, or now and then something else."""
    if chance(0.03):
        return random.choice(ODD)
    for choice in ("anyOf", "oneOf"):
        if choice in schema:
            return value(random.choice(schema[choice]), depth)
    if "const" in schema:
        return schema["const"]
    kind = schema.get("type")
    kind = random.choice(kind) if isinstance(kind, list) else kind
    if "enum" in schema and chance(0.8):
        return random.choice(schema["enum"])
    if kind == "object" and depth < 5:
        some = {name: value(each, depth + 1) for name, each in schema.get("properties", {}).items()
                if chance(0.95 if name in schema.get("required", []) else 0.3)}
        return {**some, "workspace": "default", "project": "scratch"} if "project" in schema["properties"] and chance(0.7) else some
    if kind == "array" and depth < 5:
        return [value(schema.get("items", {}), depth + 1) for _ in range(random.choice([0, 1, 2, 50]))]
    if kind in ("integer", "number"):
        return random.choice([0, 1, 5, 100, 10**9])
    return random.choice([True, False]) if kind == "boolean" else random.choice(TEXTS)


def payload():
    return {"session_id": f"s{random.randrange(1000)}", "cwd": random.choice(["/srv/shop", *TEXTS]), "prompt": random.choice(TEXTS),
            "tool_name": random.choice(["Bash", "Edit", "Task", *TEXTS]), "tool_input": random.choice([{"command": "ls"}, *ODD]),
            "tool_response": random.choice([{"stdout": "x", "exit_code": 1}, *TEXTS, *ODD]), random.choice(TEXTS): random.choice(ODD)}


def query():
    names = random.sample(PARAMETERS, random.choice([0, 1, 3, 10]))
    texts = [random.choice([*TEXTS, *EVENTS]).encode("utf-8", "surrogatepass") for _ in names]
    return "&".join(f"{name}=" + "".join(f"%{byte:02X}" if chance(0.9) else chr(byte % 94 + 33) for byte in text) for name, text in zip(names, texts))


def resolved(schema, definitions):
    """The schema with what it refers to in its place."""
    if isinstance(schema, list):
        return [resolved(each, definitions) for each in schema]
    if not isinstance(schema, dict):
        return schema
    if "$ref" in schema:
        return resolved(definitions[schema["$ref"].rsplit("/", 1)[1]], definitions)
    return {name: resolved(each, definitions) for name, each in schema.items()}


class Requests:
    def __init__(self, tools, session):
        self.session = session
        self.tools = [{**tool, "inputSchema": resolved(tool["inputSchema"], tool["inputSchema"].get("$defs", {}))} for tool in tools]

    def rpc(self):
        tool = random.choice(self.tools)
        method = random.choice(["tools/call"] * 8 + ["tools/list", "initialize", "ping", "server/discover", "notifications/cancelled", "x"])
        message = {"jsonrpc": "2.0", "id": 1 if chance(0.9) else random.choice(ODD), "method": method,
                   "params": {"name": tool["name"], "arguments": value(tool["inputSchema"])}}
        if chance(0.03):
            del message[random.choice(list(message))]
        return message

    def body(self):
        """Returns a path and what is to be posted there."""
        way = random.random()
        if way < 0.5:
            return "/mcp", self.rpc() if chance(0.9) else [self.rpc() for _ in range(random.choice([0, 1, 3, 101]))]
        if way < 0.75:
            return f"/hook?event={random.choice(EVENTS)}&agent={random.choice(['claude-code', 'codex', 'x'])}&" + query(), payload()
        if way < 0.85:
            events = [{"url": f"/hook?event={random.choice(EVENTS)}&agent=codex&{query()}", "body": payload()} for _ in range(random.choice([0, 1, 5, 300]))]
            return "/hook/batch", events
        path, names = random.choice(list(POSTS.items()))
        return path + "?" + query(), {name: {"workspace": "default", "project": "scratch"}.get(name) if chance(0.5) else random.choice([*TEXTS, *TEXTS, *ODD])
                                      for name in names if chance(0.9)}

    def next(self):
        if chance(0.03):
            return random.choice(NO_HTTP)
        content = b""
        if chance(0.25):
            head = f"{random.choice(['GET', 'HEAD', 'GET', 'OPTIONS', 'DELETE'])} {random.choice(GETS)}?{query()} HTTP/1.1"
        else:
            path, body = self.body()
            head = f"POST {path} HTTP/1.1"
            content = json.dumps(body, ensure_ascii=chance(0.5)).encode("utf-8", "surrogatepass")
            if chance(0.02):
                content = content.replace(b"a", random.choice([rb"\ud800", b"\xff", b"\0"]))
            if chance(0.02):
                content = b"[" * random.choice([10, 200, 100_000]) + content
        lines = [head.encode("utf-8", "replace"), b"Host: 127.0.0.1", b"Content-Type: application/json"]
        if self.session and not head.startswith("DELETE"):
            lines += [b"Mcp-Session-Id: " + self.session.encode(), b"Accept: text/event-stream"]
        if chance(0.1) and content:
            cut = random.randrange(len(content))
            size = random.choice([b"%x" % cut, b"%x;a=b" % cut, b"-1", b"ffffffffffffffff", b"g"]) if chance(0.3) else b"%x" % cut
            content = b"%s\r\n%s\r\n%x\r\n%s\r\n0\r\n\r\n" % (size, content[:cut], len(content) - cut, content[cut:])
            lines.append(b"Transfer-Encoding: chunked")
        elif content:
            lines.append(b"Content-Length: %d" % len(content))
        if chance(0.15):
            lines.insert(random.randrange(1, len(lines) + 1), random.choice(HEADERS))
        return broken(b"\r\n".join(lines) + b"\r\n\r\n" + content) if chance(0.15) else b"\r\n".join(lines) + b"\r\n\r\n" + content


def broken(text):
    text = bytearray(text)
    for _ in range(random.choice([1, 1, 3, 20])):
        at = random.randrange(len(text))
        way = random.randrange(4)
        if way == 0:
            text[at] = random.randrange(256)
        elif way == 1:
            text.insert(at, random.randrange(256))
        elif way == 2 and len(text) > 10:
            del text[at:at + random.choice([1, 5])]
        else:
            text[at:at] = text[at:at + random.choice([1, 50])]
    return bytes(text)


def send(port, texts, count):
    """Sends them over one connection, and reads until the server has nothing more to say."""
    with socket.create_connection(("127.0.0.1", port), timeout=PATIENCE) as connection:
        text = b"".join(texts)
        try:
            while text and chance(0.98):
                size = len(text) if chance(0.8) else random.choice([1, 100, 5000])
                connection.sendall(text[:size])
                text = text[size:]
            if chance(0.1):
                return  # hangs up without a word
            connection.shutdown(socket.SHUT_WR)
            while answer := connection.recv(65536):
                count.update(status.decode() for status in re.findall(rb"^HTTP/1.1 (\d+)", answer, re.MULTILINE))
                last = answer.rpartition(b"HTTP/1.1 ")[2]
                if b"text/event-stream" in last and b"content-length" not in last:
                    return  # it stays open
        except TimeoutError:
            raise
        except OSError:
            pass  # it has hung up


def main():
    seconds = float(sys.argv[1]) if len(sys.argv) > 1 else 60
    random.seed(int(sys.argv[2]) if len(sys.argv) > 2 else None)
    latest, count, silent = collections.deque(maxlen=3 * CLIENTS), collections.Counter(), []
    with tempfile.TemporaryDirectory() as directory:
        server = harness.Server(os.path.join(directory, "data"), *sys.argv[3:], ASAN_OPTIONS="detect_leaks=0")
        session = server.request("POST", "/mcp", {"jsonrpc": "2.0", "id": 1, "method": "initialize"})[1]["mcp-session-id"]
        listed = server.request("POST", "/mcp", {"jsonrpc": "2.0", "id": 1, "method": "tools/list"}, {"mcp-session-id": session} if session else None)[2]
        if session:
            listed = json.loads(listed.decode().removeprefix("data: "))  # it comes as an event
        requests, end = Requests(listed["result"]["tools"], session), time.monotonic() + seconds

        def work():
            while time.monotonic() < end and server.process.poll() is None and not silent:
                texts = [requests.next() for _ in range(random.choice([1, 1, 1, 4]))]
                latest.append(texts)
                count["requests"] += len(texts)
                try:
                    send(server.port, texts, count)
                except TimeoutError:
                    silent.append(texts)
                except ConnectionError:
                    pass  # it has ended

        clients = [threading.Thread(target=work) for _ in range(CLIENTS)]
        for client in clients:
            client.start()
        for client in clients:
            client.join()
        is_alive = server.process.poll() is None and server.request("GET", "/healthz")[0] == 200
        status = server.stop()

        failures = collections.Counter(re.sub(r"^\S+|[\w-]{30,}|\d+", "", line) for line in server.log if "request failed" in line)
        for line, times in failures.most_common():
            print(f"{times} times: {line.strip()[:1000]}")
        requested = count.pop("requests")
        print(f"{requested} requests, answers {dict(sorted(count.items()))}; the server ended with status {status}")
        if silent or not is_alive or status != 0:
            print("".join(server.log[-100:]))
            for texts in silent or latest:
                print([text[:3000] for text in texts])
            sys.exit(1)


if __name__ == "__main__":
    main()
