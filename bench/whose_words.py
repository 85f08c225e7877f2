"""Counts whose words become usual choices: says what stands in sayings.txt to the real program, as an agent's hook does.

    ORVANE_PROGRAM=$PWD/build/orvane python3 bench/whose_words.py [FILE] [--rows]

`--rows` names the lines that came out wrong."""

import concurrent.futures
import datetime
import os
import pathlib
import re
import sys
import tempfile
import uuid

HERE = pathlib.Path(__file__).resolve().parent
sys.path.insert(0, str(HERE.parent / "tests"))
import harness  # noqa: E402
from model_service import ModelService  # noqa: E402

EVERYWHERE = "in all my projects"


def said(line):
    text = line.replace("In ALL", "I" + EVERYWHERE[1:]).replace("ALL", EVERYWHERE).replace("⏎", "\n")
    return re.sub(r"\{(\w[^{}:]*)\}", r"\1", text)


class Machine:
    """A person with a server of their own."""

    def __init__(self, **variables):
        self.home = tempfile.TemporaryDirectory(prefix="orvane-words-")
        self.server = harness.Server(os.path.join(self.home.name, "data"), **variables)

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.server.stop()
        self.home.cleanup()

    def say(self, number, prompt, hours_ago=0):
        folder = pathlib.Path(self.home.name, f"project{number}")
        (folder / ".git").mkdir(parents=True, exist_ok=True)
        at = datetime.datetime.now(datetime.timezone.utc) - datetime.timedelta(hours=hours_ago)
        for event in "session-start", "user-prompt":
            status = self.server.request("POST", f"/hook?event={event}&agent=claude-code", {
                "session_id": str(uuid.UUID(int=number)), "cwd": str(folder), "prompt": prompt, "occurred_at": at.isoformat()})[0]
            assert status < 300, status

    def orvane(self, *words, folder=""):
        return harness.subprocess.run(
            [harness.PROGRAM, *words], capture_output=True, text=True, check=True, cwd=os.path.join(self.home.name, folder),
            env=harness.environment(self.home.name, ORVANE_SERVER_URL=self.server.url)).stdout

    def told(self):
        """The statements, a line each."""
        self.orvane("profile", "rebuild")
        return [line.strip() for line in self.orvane("profile", "list").splitlines() if line.startswith("      ")]


def everywhere(first):
    return f"I{EVERYWHERE[1:]} {first}"


def is_first_told(line):
    first, later = map(str.strip, line.split("|"))
    with Machine() as machine:
        machine.say(1, everywhere(first), hours_ago=4)
        if not any(first in statement for statement in machine.told()):
            return None
        machine.say(2, said(later), hours_ago=1)
        return any(first in statement for statement in machine.told())


def is_reworded(line):
    words, wording = map(str.strip, line.split("|"))
    item = {"index": 0, "keep": True, "generality": "general", "category": "habits", "statement": wording,
            "applies_to": [], "confidence": 0.9}
    entry = {"changed": True, "statement": wording, "reasoning": "", "applies_to": []}
    service = ModelService({"items": [item]}, entry)
    try:
        with Machine(ORVANE_LLM_PROVIDER="openai", ORVANE_LLM_MODEL="gpt-4.1", ORVANE_LLM_BASE_URL=service.url,
                     OPENAI_API_KEY="k", ORVANE_CONSOLIDATE_ON_SESSION_END="false") as machine:
            machine.say(1, everywhere(words), hours_ago=4)
            return any(statement.strip(".") == wording.strip(".") for statement in machine.told())
    finally:
        service.close()


def is_rule_reworded(line):
    words, wording = map(str.strip, line.split("|"))
    page = {"path": "_rules/rule.md", "title": wording, "kind": "", "confidence": 0.9, "rationale": "Said.",
            "evidence": [{"page": "user-prompt", "quote": words}], "body_markdown": f"# {wording}\n"}
    service = ModelService({"summary": "Looked.", "proposals": [page], "rejected_candidates": []}, is_compatible=True)
    try:
        with Machine(ORVANE_LLM_PROVIDER="openai-compat", ORVANE_LLM_MODEL="m", ORVANE_LLM_BASE_URL=service.url,
                     ORVANE_CONSOLIDATE_ON_SESSION_END="false") as machine:
            machine.say(1, words)
            machine.orvane("auto-improve", "--session-id", str(uuid.UUID(int=1)), "--min-observations", "1",
                           "--min-session-duration-secs", "0", folder="project1")
            pages = pathlib.Path(machine.home.name, "data", "wiki").glob("*/*/_rules/rule.md")
            return any(f"# {wording}\n" in page.read_text() for page in pages)
    finally:
        service.close()


def main():
    files = [word for word in sys.argv[1:] if not word.startswith("--")] or [str(HERE / "sayings.txt")]
    lines = [line for file in files for line in pathlib.Path(file).read_text().splitlines() if line and line[0] in "+-=!~"]
    rows = {sign: [line[2:] for line in lines if line[0] == sign] for sign in "+-=!~"}
    wrong = {sign: [] for sign in rows}

    with Machine(ORVANE_HOOK_RATE_PER_SEC="1000", ORVANE_HOOK_RATE_BURST="10000") as machine:
        known_by = {}
        for number, line in enumerate(rows["+"] + rows["-"]):
            known_by[line] = re.search(r"\{(\w[^{}:]*)\}", line) or re.search(r"\{(.*?)\}", line)
            machine.say(number, said(line))
        told = "\n".join(machine.told())
        wrong["+"] = [line for line in rows["+"] if known_by[line][1] not in told]
        wrong["-"] = [line for line in rows["-"] if known_by[line][1] in told]
    with concurrent.futures.ThreadPoolExecutor(3) as people:
        def ask(question, sign, is_wrong):
            answers = list(people.map(question, rows[sign]))
            wrong[sign] += [line for line, answer in zip(rows[sign], answers) if is_wrong(answer)]
        ask(is_first_told, "=", lambda is_told: not is_told)
        ask(is_first_told, "!", lambda is_told: is_told is not False)
        ask(is_reworded, "~", bool)
        ask(is_rule_reworded, "~", bool)
    wrong["~"] = list(dict.fromkeys(wrong["~"]))

    print(f"+ learned {len(rows['+']) - len(wrong['+'])} of {len(rows['+'])}")
    for sign, what in ("-", "told"), ("=", "lost"), ("!", "still told"), ("~", "told"):
        print(f"{sign} {what} {len(wrong[sign])} of {len(rows[sign])}")
    if "--rows" in sys.argv:
        for sign, lines in wrong.items():
            for line in lines:
                print(f"  {sign} {line}")


if __name__ == "__main__":
    main()
