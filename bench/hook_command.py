"""Measures what an agent waits for at each step of its session: the whole `orvane hook`, beside an empty program.

Run by script/bench."""

import json
import os
import socket
import statistics
import subprocess
import sys
import tempfile
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402

RUNS = 300


def main():
    with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as directory:  # drains may still run
        source, empty = os.path.join(directory, "empty.cpp"), os.path.join(directory, "empty")
        with open(source, "w", encoding="utf-8") as file:
            file.write("int main() {}\n")
        subprocess.run(["c++", "-O2", source, "-o", empty], check=True)
        checkout = os.path.join(directory, "api")
        os.makedirs(os.path.join(checkout, ".git"))
        with open(os.path.join(checkout, ".orvane.toml"), "w", encoding="utf-8") as file:
            file.write('[capture]\nignore_paths = ["secret", "**/*.pem"]\n')

        server = harness.Server(os.path.join(directory, "server"))
        silent = socket.create_server(("127.0.0.1", 0))  # takes connections, and never says a word
        servers = {"server up": server.url, "server down": "http://127.0.0.1:1",
                   "server hanging": f"http://127.0.0.1:{silent.getsockname()[1]}"}
        events = {"pre-tool-use": {"tool_name": "Bash", "tool_input": {"command": "git diff --stat && cat src/main.cpp | head -50"}},
                  "post-tool-use": {"tool_name": "Edit", "tool_input": {"file_path": f"{checkout}/main.cpp", "old_string": "a", "new_string": "b"},
                                    "tool_response": {"originalFile": "a line of code;\n" * 500}}}

        commands = {"an empty program": ([empty], "")}
        for state, url in servers.items():
            for event, payload in events.items():
                words = [harness.PROGRAM, "--data-dir", os.path.join(directory, state), "hook", "--event", event,
                         "--agent", "claude-code", "--server-url", url]
                commands[f"{event}, {state}"] = words, json.dumps({"session_id": "s", "cwd": checkout, "hook_event_name": event, **payload})
        taken = {name: [] for name in commands}
        for _ in range(RUNS):  # in turn, so that other work on the machine slows all of them alike
            for name, (words, text) in commands.items():
                begin = time.perf_counter()
                subprocess.run(words, input=text.encode(), stdout=subprocess.DEVNULL, env=harness.environment(directory), check=True)
                taken[name].append((time.perf_counter() - begin) * 1000)
        nothing = statistics.median(taken["an empty program"])
        for name, times in taken.items():
            median = statistics.median(times)
            print(f"{name:30} {median:6.2f} ms at the median, {min(times):5.2f} at best  ({median / nothing:.1f} times the empty program)")
        server.stop()


if __name__ == "__main__":
    main()
