"""Measures the program as its users meet it: short commands beside an empty program, an idle server, its answers.

Run by script/bench. Times of commands are quoted as a ratio too, since a machine's speed decides them."""

import http.client
import os
import statistics
import subprocess
import sys
import tempfile
import threading
import time

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "..", "tests"))
import harness  # noqa: E402


INITIALIZE = b'{"jsonrpc":"2.0","id":0,"method":"initialize","params":{"protocolVersion":"2025-11-25"}}\n'


def median_ms(words, runs=200):
    times = []
    for _ in range(runs):
        begin = time.perf_counter()
        subprocess.run(words, input=INITIALIZE, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, check=False)
        times.append((time.perf_counter() - begin) * 1000)
    return statistics.median(times)


def requests_per_second(port, path, clients, seconds=3):
    counts, end = [0] * clients, time.perf_counter() + seconds

    def ask(index):
        connection = http.client.HTTPConnection("127.0.0.1", port)
        while time.perf_counter() < end:
            connection.request("GET", path)
            connection.getresponse().read()
            counts[index] += 1

    threads = [threading.Thread(target=ask, args=[i]) for i in range(clients)]
    for thread in threads:
        thread.start()
    for thread in threads:
        thread.join()
    return sum(counts) / seconds


def main():
    with tempfile.TemporaryDirectory() as directory:
        source, empty = os.path.join(directory, "empty.cpp"), os.path.join(directory, "empty")
        with open(source, "w", encoding="utf-8") as file:
            file.write("int main() {}\n")
        subprocess.run(["c++", "-O2", source, "-o", empty], check=True)
        nothing = median_ms([empty])
        print(f"an empty program            {nothing:6.2f} ms")

        server = harness.Server(os.path.join(directory, "data"))
        for name, words in {"orvane --version": ["--version"], "orvane healthcheck": ["healthcheck", "--url", server.url],
                            "orvane mcp-bridge": ["mcp-bridge", "--no-session-id", "--server-url", server.url]}.items():
            taken = median_ms([harness.PROGRAM, *words])
            print(f"{name:27} {taken:6.2f} ms  ({taken / nothing:.1f} times the empty program)")

        with open(f"/proc/{server.process.pid}/status", encoding="utf-8") as file:
            status = dict(line.split(":", 1) for line in file)
        print(f"an idle server              {int(status['VmRSS'].split()[0]) / 1024:6.1f} MB, {status['Threads'].strip()} threads")
        # These clients are written in Python and are the slower side; `wrk` finds the server's own limit.
        for clients in (1, 8):
            print(f"GET /healthz, {clients} client(s)    {requests_per_second(server.port, '/healthz', clients):8.0f} a second")
        server.stop()


if __name__ == "__main__":
    main()
