"""Measures what the wiki's history costs: disk, memory, and the time for which an agent waits.

Run by script/bench; PAGES=100000 shows a large wiki."""

import os
import subprocess
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402
from pages import Agent, body  # noqa: E402

PAGES = int(os.environ.get("PAGES", 10_000))


def size_mb(directory):
    return int(subprocess.run(["du", "-sk", directory], capture_output=True, text=True).stdout.split()[0]) / 1024


def memory_mb(server):
    with open(f"/proc/{server.process.pid}/status") as status:
        return next(int(line.split()[1]) for line in status if line.startswith("VmRSS")) / 1024


def add_by_hand(folder, first, count):
    os.makedirs(folder, exist_ok=True)
    for number in range(first, first + count):
        with open(os.path.join(folder, f"page-{number}.md"), "w") as file:
            file.write(body(number))


def wait_until(condition, seconds=600):
    end = time.monotonic() + seconds
    while not condition() and time.monotonic() < end:
        time.sleep(0.1)


def main():
    with tempfile.TemporaryDirectory() as directory:
        data = os.path.join(directory, "data")
        server = harness.Server(data)
        wiki = os.path.join(data, "wiki")
        git = os.path.join(wiki, ".git")
        Agent(server).call("memory_write_page", path="first.md", body="first")
        workspace = next(name for name in os.listdir(wiki) if len(name) == 36)
        project = next(name for name in os.listdir(os.path.join(wiki, workspace)) if len(name) == 36)
        server.stop()

        def is_clean():
            status = subprocess.run(["git", "-C", wiki, "--no-optional-locks", "status", "--porcelain"], capture_output=True)
            return status.returncode == 0 and not status.stdout

        notes = os.path.join(wiki, workspace, project, "notes")
        add_by_hand(notes, 0, PAGES)
        begin = time.monotonic()
        server = harness.Server(data)
        agent = Agent(server)
        wait_until(is_clean)
        print(f"{PAGES} pages found at the start: committed after {time.monotonic() - begin:.1f} s, "
              f".git {size_mb(git):.0f} MB, memory {memory_mb(server):.0f} MB")

        def write(number):
            start = time.perf_counter()
            agent.call("memory_write_page", path=f"notes/page-{number * 7 % PAGES}.md", body=body(number + 1))
            return (time.perf_counter() - start) * 1000

        times = sorted(write(number) for number in range(500))
        print(f"500 writes: median {times[250]:.1f} ms, longest {times[-1]:.1f} ms; .git {size_mb(git):.0f} MB")

        add_by_hand(os.path.join(wiki, workspace, project, "import"), 0, 2000)
        times, end = [], time.monotonic() + 25
        while time.monotonic() < end:
            times.append(write(len(times)))
            time.sleep(0.05)
        print(f"writes in the 25 s after 2,000 files were added by hand: longest {max(times):.0f} ms")

        busy = memory_mb(server)
        time.sleep(int(os.environ.get("PAUSE", 90)))
        print(f"memory {busy:.0f} MB, after a pause {memory_mb(server):.0f} MB; .git {size_mb(git):.0f} MB")
        server.stop()


if __name__ == "__main__":
    main()
