"""Runs the real program for end-to-end tests: each server has a data directory and a free port of its own."""

import contextlib
import fcntl
import http.client
import json
import os
import random
import re
import shutil
import signal
import socket
import subprocess
import tempfile
import termios
import threading
import time
import unittest

PROGRAM = os.environ["ORVANE_PROGRAM"]

# A test that runs in a developer's terminal would be taken for one agent with many conversations.
if os.getsid(0) != os.getpid():
    with contextlib.suppress(OSError), open("/dev/tty", "rb", buffering=0) as terminal:
        fcntl.ioctl(terminal, termios.TIOCNOTTY)


def environment(home, **variables):
    """A clean one: nothing of the developer's own settings reaches the program, and it fetches no model. Nor does a new
    server look after its pages at once, beside a test that does so itself."""
    return {"PATH": os.environ["PATH"], "HOME": str(home), "NO_COLOR": "1", "ORVANE_EMBEDDING_PROVIDER": "none",
            "ORVANE_MAINTENANCE__ENABLED": "false", **variables}


def free_port():
    """One that no connection of a client gets while its server is dead."""
    while True:
        port = random.randrange(20_000, 32_000)
        with contextlib.suppress(OSError), socket.create_server(("127.0.0.1", port)):
            return port


class Server:
    """`orvane serve`, ready to answer."""

    def __init__(self, data_dir, *options, port=0, **variables):
        self.data_dir = data_dir
        self.process = subprocess.Popen(
            [PROGRAM, "--data-dir", data_dir, "serve", "--transport", "http", "--bind", f"127.0.0.1:{port}", *options],
            stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.PIPE, text=True,
            env=environment(data_dir, **variables))
        self.log = []
        self._ready = threading.Event()
        self._reader = threading.Thread(target=self._read_log, daemon=True)
        self._reader.start()
        self._ready.wait(30)
        address = re.search(r"local_addr=127\.0\.0\.1:(\d+)", "".join(self.log))
        if not address:
            self.stop(signal.SIGKILL)
            raise AssertionError("the server did not start:\n" + "".join(self.log))
        self.port = int(address[1])
        self.url = f"http://127.0.0.1:{self.port}"

    def _read_log(self):
        for line in self.process.stderr:
            self.log.append(line)
            if "local_addr=" in line:
                self._ready.set()
        self._ready.set()

    def request(self, method, path, body=None, headers=None):
        """Returns the status, the headers and the body: as JSON where it is some."""
        connection = http.client.HTTPConnection("127.0.0.1", self.port, timeout=30)
        try:
            if isinstance(body, (dict, list)):
                body = json.dumps(body)
                headers = {"content-type": "application/json", **(headers or {})}
            connection.request(method, path, body, headers or {})
            response = connection.getresponse()
            content = response.read()
            if response.headers.get_content_type() == "application/json" and content:
                content = json.loads(content)
            return response.status, response.headers, content
        finally:
            connection.close()

    def stop(self, with_signal=signal.SIGTERM):
        """Returns the exit status."""
        if self.process.poll() is None:
            self.process.send_signal(with_signal)
        status = self.process.wait(30)
        self._reader.join(5)
        self.process.stderr.close()
        return status


def waiting_events(data_dir):
    """What hooks and plugins have left for servers, oldest first."""
    found = {}
    for folder, _, names in os.walk(os.path.join(data_dir, "hook-spool")):
        for name in names:
            with contextlib.suppress(FileNotFoundError):  # just sent
                if name.endswith(".json"):
                    with open(os.path.join(folder, name), encoding="utf-8") as file:
                        found[name] = json.load(file)
    return [found[name] for name in sorted(found)]


class TestCase(unittest.TestCase):
    """Gives each test a directory of its own and stops the servers that it started."""

    maxDiff = None

    def setUp(self):
        self.servers = []
        self.directory = tempfile.mkdtemp(prefix="orvane-e2e-")
        self.addCleanup(shutil.rmtree, self.directory, ignore_errors=True)

    def start_server(self, *options, data="data", **variables):
        server = Server(os.path.join(self.directory, data), *options, **variables)
        self.addCleanup(server.stop, signal.SIGKILL)
        self.servers.append(server)
        return server

    def wait_until(self, find):
        """Returns what `find` returns as soon as that is something."""
        end = time.monotonic() + 40
        while not (found := find()):
            self.assertLess(time.monotonic(), end, "".join(line for server in self.servers for line in server.log[-20:]))
            time.sleep(0.02)
        return found

    def wait_for_events(self, server):
        """Until the server has all. What a busy machine left behind waits for the agent's next event, or for this."""
        def deliver():
            self.run_program("--data-dir", server.data_dir, "hook-drain")
            return not waiting_events(server.data_dir)
        self.wait_until(lambda: not waiting_events(server.data_dir) or deliver())

    def run_program(self, *words, stdin="", **variables):
        return subprocess.run([PROGRAM, *map(str, words)], input=stdin, capture_output=True, text=True, timeout=60,
                              cwd=self.directory, env=environment(self.directory, **variables))


class LauncherCase(TestCase):
    """Commands in the checkout `shop`, where agents stand in the folder "bin"."""

    def environment(self, **variables):
        found = environment(self.directory, ORVANE_DATA_DIR=self.server.data_dir,
                            **{"ORVANE_SERVER_URL": self.server.url, "ORVANE_RUN_AUTOWIRE": "false", **variables})
        found["PATH"] = os.path.join(self.directory, "bin") + ":" + found["PATH"]
        return found

    def orvane(self, *words, status=0, **variables):
        run = subprocess.run([PROGRAM, *words], stdin=subprocess.DEVNULL, capture_output=True, text=True, timeout=60,
                             cwd=self.shop, env=self.environment(**variables))
        self.assertEqual(run.returncode, status, run.stdout + run.stderr)
        return run
