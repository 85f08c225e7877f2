"""Counts what is left of a storm: agents report events while the server, drains and hooks are killed a thousand times.

Every event whose hook ended well must be in the database, and none twice."""

import os
import socket
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
from storm import Storm  # noqa: E402


def main():
    with socket.create_server(("127.0.0.1", 0)) as free:
        port = free.getsockname()[1]
    with tempfile.TemporaryDirectory() as directory:
        storm, begin = Storm(directory, port), time.perf_counter()
        stored = storm.run(kills=int(sys.argv[1]) if len(sys.argv) > 1 else 1000)
    lost = [prompt for prompt in storm.kept if prompt not in stored]
    twice = [prompt for prompt, times in stored.items() if times > 1]
    print(f"{storm.kills.total()} kills in {time.perf_counter() - begin:.0f} s: {dict(storm.kills)}")
    print(f"{len(storm.kept)} events kept, {len(lost)} lost, {len(twice)} stored twice")
    sys.exit(bool(lost or twice))


if __name__ == "__main__":
    main()
