"""Counts what is left of a storm: agents report events and people write pages while the server, drains and hooks are
killed a thousand times.

Everything that was answered for must be there, no event twice, and database and history must be whole."""

import os
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
from storm import Storm  # noqa: E402


def main():
    with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as directory:
        storm, begin = Storm(directory), time.perf_counter()
        storm.run(kills=int(sys.argv[1]) if len(sys.argv) > 1 else 1000)
        findings = storm.findings()
    print(f"{storm.kills.total()} kills in {time.perf_counter() - begin:.0f} s: {dict(storm.kills)}")
    print(f"{len(storm.kept)} events kept; the slowest start of a server took {storm.slowest_start:.1f} s")
    print("\n".join(findings) or "nothing is lost, twice or damaged")
    sys.exit(bool(findings))


if __name__ == "__main__":
    main()
