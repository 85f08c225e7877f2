"""Stands in for boxkeep, a sandbox of another maker. It takes the same options, passes on only the variables that it is told
to, and writes down how it was called. Beside it lie `knows`, the options that this one has, and perhaps `blockers`."""

import json
import os
import pathlib
import sys

HERE = pathlib.Path(sys.argv[0]).parent
KNOWN = (HERE / "knows").read_text().split()
ALWAYS = ["--network", "--agent-state"]
WITH_VALUE = ["--env", "--map", "--rw-map", "--harness", "--forward-port"]


def read(words):
    """Returns the options, and what stands behind them."""
    options = []
    while words and words[0] not in ("--", "status"):
        name = words.pop(0)
        if name not in ALWAYS + KNOWN and name.replace("--no-", "--", 1) not in KNOWN + ["--save-config"]:
            sys.exit(f"boxkeep: unknown option {name}")
        options.append((name, words.pop(0) if name in WITH_VALUE else None))
    return options, words


def main():
    words = sys.argv[1:]
    if words == ["--help"]:
        return print("usage: boxkeep [options] -- command\n  " + "\n  ".join(KNOWN + ["--env NAME"]))
    if words == ["capabilities", "--json"]:
        return print(json.dumps({"version": "3.1.0", "schema_version": 1, "flags": KNOWN,
                                 "features": {"harness_flag": True, "status_json": True}}))
    options, command = read(words)
    if command[:2] == ["status", "--json"]:
        blockers = HERE / "blockers"
        return print(json.dumps({"schema_version": 1, "blockers": json.loads(blockers.read_text()) if blockers.exists() else []}))
    (HERE / "called").write_text(json.dumps(sys.argv[1:]))
    passed = ["PATH", "HOME", "TERM", "NO_COLOR"] + [value for name, value in options if name == "--env"]
    os.execve(command[1], command[1:], {name: os.environ[name] for name in passed if name in os.environ})


KNOWN.append("--env")
main()
