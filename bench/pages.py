"""Measures page tools and commands on a wiki of 10,000 pages, with its files and its history.

Run by script/bench; takes about five minutes, most of it to make the wiki."""

import os
import statistics
import subprocess
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402

PAGES = int(os.environ.get("PAGES", 10_000))
PARAGRAPH = "The order keeps its lines in one place, and every change of a line is a row of its own. "


class Agent:
    def __init__(self, server):
        self.server = server

    def call(self, tool, **arguments):
        message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": tool, "arguments": arguments}}
        _, _, reply = self.server.request("POST", "/mcp", message, {"accept": "application/json, text/event-stream"})
        if isinstance(reply, bytes):  # an event stream
            reply = harness.json.loads(reply.decode().split("data:", 1)[1])
        result = reply["result"]
        assert not result.get("isError"), result
        return harness.json.loads(result["content"][0]["text"])


def body(number):
    return f"# Page {number}\n\nSee [[notes/page-{number // 2}]].\n\n## Now\n{PARAGRAPH * (5 + number % 40)}\n"


def fill(agent):
    for first in range(0, PAGES, 100):
        pages = [{"path": f"notes/page-{n}.md", "body": body(n), "create_only": True} for n in range(first, first + 100)]
        agent.call("memory_write_pages_batch", workspace="default", project="scratch", pages=pages)


def report(name, run, times=200):
    taken = []
    for number in range(times):
        begin = time.perf_counter()
        run(number)
        taken.append((time.perf_counter() - begin) * 1000)
    taken.sort()
    print(f"{name:27} {statistics.median(taken):7.2f} ms, 99 of 100 under {taken[int(len(taken) * 0.99)]:7.2f} ms")


def main():
    with tempfile.TemporaryDirectory() as directory:
        server = harness.Server(os.path.join(directory, "data"))
        agent = Agent(server)
        begin = time.perf_counter()
        fill(agent)
        print(f"{PAGES} pages in batches of 100: {(time.perf_counter() - begin) * 1000 / PAGES:.2f} ms a page, with commits")

        def patch(number):
            path = f"notes/page-{number * 7 % PAGES}.md"
            agent.call("memory_patch_page", path=path, expected_page_id=agent.call("memory_read_page", path=path)["page_id"],
                       edits=[{"op": "append", "target": "end_of_page", "content": "More."}])

        report("memory_read_page", lambda n: agent.call("memory_read_page", path=f"notes/page-{n * 13 % PAGES}.md"))
        report("memory_write_page, new", lambda n: agent.call("memory_write_page", path=f"new/{n}.md", body=body(n)))
        report("memory_write_page, again", lambda n: agent.call("memory_write_page", path=f"new/{n}.md", body=body(n + 1)))
        report("read and memory_patch_page", patch)

        environment = harness.environment(directory, ORVANE_SERVER_URL=server.url)

        def command(*words):
            subprocess.run([harness.PROGRAM, *words, "--workspace", "default", "--project", "scratch"], check=True,
                           stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, env=environment)

        report("orvane read-page", lambda n: command("read-page", "--path", f"notes/page-{n}.md"))
        report("orvane search", lambda n: command("search", f"page {n} {body(n).split()[-1]}"))
        report("orvane write-page", lambda n: command("write-page", "--path", f"cli/{n}.md", "--body", body(n)), 50)
        server.stop()


if __name__ == "__main__":
    main()
