"""A real browser without a window, driven through a pipe: what a person sees, types and presses."""

import base64
import json
import os
import shutil
import subprocess
import time

PROGRAM = shutil.which("chromium")


class Chromium:
    def __init__(self, folder):
        ours, theirs = os.pipe(), os.pipe()
        command = (f'exec "{PROGRAM}" --headless --no-sandbox --disable-gpu --hide-scrollbars --no-first-run '
                   f'--disable-background-networking --remote-debugging-pipe --user-data-dir="{folder}" about:blank '
                   f"3<&{ours[0]} 4>&{theirs[1]}")
        self.process = subprocess.Popen(["bash", "-c", command], pass_fds=(ours[0], theirs[1]), env={**os.environ, "HOME": folder},
                                        stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
        os.close(ours[0])
        os.close(theirs[1])
        self.output, self.input = os.fdopen(ours[1], "wb", 0), os.fdopen(theirs[0], "rb")
        self.number, self.rest, self.session = 0, b"", None
        self.faults, self.requests, self.loaded = [], [], 0
        target = self.call("Target.createTarget", url="about:blank")["targetId"]
        self.session = self.call("Target.attachToTarget", targetId=target, flatten=True)["sessionId"]
        for domain in ("Page", "Runtime", "Log", "Network"):
            self.call(domain + ".enable")

    def close(self):
        self.process.terminate()
        self.process.wait(20)
        self.output.close()
        self.input.close()

    def call(self, method, **parameters):
        self.number += 1
        message = {"id": self.number, "method": method, "params": parameters}
        if self.session:
            message["sessionId"] = self.session
        self.output.write(json.dumps(message).encode() + b"\0")
        while True:
            answer = self.receive()
            if answer.get("id") == self.number:
                if "error" in answer:
                    raise RuntimeError(f"{method}: {answer['error']}")
                return answer["result"]

    def receive(self):
        while b"\0" not in self.rest:
            piece = self.input.read1(1 << 20)
            if not piece:
                raise RuntimeError("the browser has ended")
            self.rest += piece
        message, _, self.rest = self.rest.partition(b"\0")
        message = json.loads(message)
        name, values = message.get("method"), message.get("params", {})
        if name == "Runtime.exceptionThrown":
            self.faults.append(values["exceptionDetails"].get("exception", {}).get("description", str(values)))
        elif name == "Log.entryAdded" and values["entry"]["level"] == "error":
            self.faults.append(values["entry"]["text"] + " " + values["entry"].get("url", ""))
        elif name == "Network.requestWillBeSent":
            self.requests.append(values["request"]["url"])
        elif name == "Page.loadEventFired":
            self.loaded += 1
        return message

    def look(self, width=1360, height=900, is_dark=False, language="en", runs_scripts=True):
        """How the next pages are seen."""
        self.call("Emulation.setDeviceMetricsOverride", width=width, height=height, deviceScaleFactor=1, mobile=width < 500)
        self.call("Emulation.setEmulatedMedia", features=[{"name": "prefers-color-scheme", "value": "dark" if is_dark else "light"}])
        self.call("Network.setExtraHTTPHeaders", headers={"Accept-Language": language})
        self.call("Emulation.setScriptExecutionDisabled", value=not runs_scripts)

    def open(self, url):
        before = self.loaded
        self.call("Page.navigate", url=url)
        while self.loaded == before:
            self.receive()

    def run(self, script):
        """The value of an expression in the page."""
        answer = self.call("Runtime.evaluate", expression=script, awaitPromise=True, returnByValue=True)
        if "exceptionDetails" in answer:
            raise RuntimeError(answer["exceptionDetails"]["exception"].get("description"))
        return answer["result"].get("value")

    def wait(self, condition, seconds=30):
        """Until there is what the expression names; returns it."""
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            try:
                if (value := self.run(condition)) not in (None, False, 0, ""):
                    return value
            except RuntimeError:  # between two pages
                pass
            time.sleep(0.02)
        raise AssertionError(f"never came true: {condition}")

    def press(self, key, code=None, text=None, **more):
        for kind in ("keyDown", "keyUp"):
            sent = {"text": text} if text and kind == "keyDown" else {}
            self.call("Input.dispatchKeyEvent", type=kind, key=key, code=key, windowsVirtualKeyCode=code or 0, **sent, **more)

    def tab(self):
        self.press("Tab", 9)

    def enter(self):
        self.press("Enter", 13, "\r")

    def type(self, text):
        self.call("Input.insertText", text=text)

    def picture(self, path, whole=False):
        with open(path, "wb") as file:
            file.write(base64.b64decode(self.call("Page.captureScreenshot", captureBeyondViewport=whole)["data"]))
