"""Measures whether whoever asks finds the page that answers, by words alone and with the default model.

    python3 bench/recall.py [--models DIRECTORY] [--keep DIRECTORY] [--show SET] PROGRAM...

Each PROGRAM is asked the same, so that a change shows beside what was before; the first one makes the memory. Its pages are
the documentation of Node, of some commands and of Python, and the README files below ./node_modules, if any. DIRECTORY is
the one with all-MiniLM-L6-v2/ in it. Making vectors takes some minutes: --keep saves the memory for the next time."""

import argparse
import glob
import itertools
import json
import os
import random
import re
import shutil
import subprocess
import sys
import tempfile
import time
import uuid
from pydoc_data.topics import topics

import recall_pages

HERE = os.path.dirname(os.path.abspath(__file__))
WORKSPACE = "default"
PAGES = 120  # of each project with documentation
LONGEST = 6500


# --- Documentation ---

def slug(text):
    return re.sub("[^a-z0-9]+", "-", re.sub(r"`|\[|\]|\(.*?\)|<.*?>", "", text).lower()).strip("-")[:60] or "x"


def runtime():
    pages = {}
    for file in sorted(glob.glob("/usr/share/doc/nodejs/api/*.md")):
        name = os.path.basename(file)[:-3]
        with open(file, encoding="utf-8") as source:
            text = re.sub(r"(?m)^\[.*?\]: .*$", "", re.sub("(?s)<!--.*?-->", "", source.read()))
        for part in re.split("(?m)^#{1,3} ", text)[1:]:
            head, _, body = part.partition("\n")
            path = f"node/{name}/{slug(head)}"
            if len(body.strip()) > 250:
                pages[path + ("-2.md" if path + ".md" in pages else ".md")] = f"# {head} ({name})\n\n{body.strip()[:LONGEST]}"
    return pages


def ops():
    pages = {}
    for file in sorted(glob.glob("/usr/share/man/man[158]/*.gz") + glob.glob("/usr/share/man/man7/systemd.time*")):
        name = os.path.basename(file)[:-3].replace(".", "-")
        if not re.match("(git-|systemd[-.]t|journalctl|tmpfiles|sysctl-d|ssh|tmux|flock|fstab|mount-|timeout|lsof)", name):
            continue
        shown = subprocess.run(["man", "-l", file], capture_output=True, text=True, env={**os.environ, "MANWIDTH": "110"}, check=False)
        parts = [part.partition("\n") for part in re.split("(?m)^(?=[A-Z][A-Z /-]+$)", re.sub(".\x08", "", shown.stdout))[1:]]
        title = " ".join(next((body for head, _, body in parts if head == "NAME"), name).split())
        left_out = ("NAME", "SEE ALSO", "AUTHOR", "AUTHORS", "COPYRIGHT", "GIT", "NOTES", "HISTORY", "BUGS")
        parts = [(head, body) for head, _, body in parts if head not in left_out]
        if sum(len(body) for _, body in parts) < 9000:
            whole = "\n".join(f"## {head.capitalize()}\n\n{body}" for head, body in parts)
            pages[f"man/{name}.md"] = f"# {title}\n\n{whole[:LONGEST]}"
        else:
            pages |= {f"man/{name}/{slug(head)}.md": f"# {title}: {head.lower()}\n\n{body[:LONGEST]}"
                      for head, body in parts if len(body) > 300}
    return pages


def libs():
    pages = {f"python/{slug(topic)}.md": f"# Python: {topic}\n\n{text[:LONGEST]}" for topic, text in topics.items()}
    for file in sorted(glob.glob("node_modules/*/[Rr][Ee][Aa][Dd]*.md")):
        with open(file, encoding="utf-8") as source:
            pages[f"lib/{file.split('/')[1].lower().replace('.', '-')}.md"] = source.read()[:LONGEST]
    return pages


def questions_of_people():
    with open(os.path.join(HERE, "recall_questions.txt"), encoding="utf-8") as file:
        return [line.rstrip("\n").split(" ", 3) for line in file if line.strip() and line[0] != "#"]


def documentation(asked):
    """Of each project the pages that answer, and some others."""
    chosen = {}
    for project, pages in {"runtime": runtime(), "ops": ops(), "libs": libs()}.items():
        right = {path for where, _, paths, _ in asked if where == project and paths != "-"
                 for path in [path for path in sorted(pages) if re.match(paths, path)][:4]}
        others = sorted(set(pages) - right)
        random.Random(1).shuffle(others)
        chosen[project] = {path: pages[path] for path in [*sorted(right), *others][:max(PAGES, len(right) + 20)]}
    return chosen


# --- Questions ---
# A set has questions as (project, question, whether a path answers). Nothing answers where that is None.

def is_among(paths):
    return lambda path: path in paths


AMID = ["{} when the shopfront checkout job deletes dist/assets", "{} for the thumbnail job of customer Hansen",
        "our feed importer for Kestrel has trouble with {} since Tuesday", "apps/reporting/src/exportInvoices.ts: {} ignored?",
        "hey, Jonas asked me yesterday about {}, any idea?", "{} on the Hamburg machine of team Kranich"]


def rare_names(pages):
    """Each name that only programs use so, and that a single page explains."""
    found = {}
    for path, text in pages.items():
        for name in set(re.findall(r"\b(?:[a-z]+(?:[A-Z][a-z]+)+|[A-Z]{2,}(?:_[A-Z]+)+|[a-z]+_[a-z]+|E[A-Z]{5,})\b", text)):
            found.setdefault(name.lower(), []).append((name, path))
    everything = " ".join(pages.values()).lower()
    return sorted((places[0][1], places[0][0]) for name, places in found.items()
                  if len(places) == 1 and len(name) > 7 and pages[places[0][1]].count(places[0][0]) > 1
                  and everything.count(name) == pages[places[0][1]].lower().count(name))


def of_names(docs):
    for project, pages in docs.items():
        names = dict(rare_names(pages))  # one of each page
        for number, (path, name) in enumerate(random.Random(2).sample(sorted(names.items()), min(45, len(names)))):
            yield project, AMID[number % len(AMID)].format(name), is_among([path])


def of_code(docs):
    """A line of an example, with numbers of one's own, between quotation marks."""
    for project, pages in docs.items():
        names = rare_names(pages)
        found = {}
        for path, name in names:
            for line in pages[path].splitlines():
                if name in line and 30 < len(line.strip()) < 110 and '"' not in line and re.search(r"[({=:]", line):
                    found.setdefault(path, re.sub(r"\d+", "4711", line.strip()))
        for path, line in random.Random(3).sample(sorted(found.items()), min(10, len(found))):
            yield project, f'"{line} 7301"', is_among([path])


def of_later_parts(docs):
    """A few words of one sentence, or a heading, from the second half of long pages."""
    for project, pages in docs.items():
        counts, everything = {}, " ".join(pages.values())
        words_of = lambda text: re.findall(r"[a-zA-Z]{4,}", text.lower())
        for text in pages.values():
            for word in set(words_of(text)):
                counts[word] = counts.get(word, 0) + 1
        for path, text in sorted(pages.items()):
            if len(text) < 4500:
                continue
            later = text[len(text) // 2:]
            headings = [heading for heading in re.findall(r"(?m)^#{2,6} (.{12,70})$", later)
                        if " " in heading and everything.count(heading) == 1]
            if headings:
                yield project, headings[0].strip("` "), is_among([path])
            sentences = [sentence for sentence in re.split(r"[.\n]\s", later) if len(set(words_of(sentence))) >= 6]
            if sentences:
                sentence = random.Random(path).choice(sentences)
                rarest = sorted(set(words_of(sentence)), key=lambda word: (counts[word], word))[1:5]
                yield project, " ".join(word for word in dict.fromkeys(words_of(sentence)) if word in rarest), is_among([path])


class Memory:
    """What is asked, and the pages and sessions that answer."""

    def __init__(self, has_documentation=True):
        people = questions_of_people() if has_documentation else []
        self.docs = documentation(people) if has_documentation else {}
        self.pages = {project: dict(pages) for project, pages in self.docs.items()}
        self.sessions = []  # (id, project, prompts, tool calls after each)
        self.sets = {}
        self.add_documentation(people)
        self.add_sessions()
        self.add_wiki()
        self.add_small_projects()

    def add(self, name, questions):
        self.sets.setdefault(name, []).extend(questions)

    def add_documentation(self, people):
        for project, kind, paths, question in people:
            if paths != "-" and not any(re.match(paths, path) for path in self.docs[project]):
                continue
            right = None if paths == "-" else lambda path, paths=paths: bool(re.match(paths, path))
            name = {"fresh": "fresh", "amid": "names amid own words", "nothing": "nothing answers"}.get(kind, "people")
            if kind == "message":
                self.add("quoted", [(project, f'"{question}"', right)])
            self.add(name, [(project, question, right)])
        self.add("names amid own words", of_names(self.docs))
        self.add("quoted", of_code(self.docs))
        self.add("later parts", of_later_parts(self.docs))
        for project, question in itertools.product(self.docs, recall_pages.SENSELESS):
            self.add("nothing answers", [(project, question, None)])
        # What one project knows, another one doesn't. Node and its packages have much in common.
        for project, kind, paths, question in people:
            other = {"ops": ["libs", "runtime"], "runtime": ["ops"], "libs": ["ops"]}[project]
            if kind in ("name", "keywords", "sentence", "reworded", "fresh") and paths != "-":
                self.add("nothing answers", [(each, question, None) for each in other])

    def session(self, project, prompts, calls):
        key = uuid.uuid5(uuid.NAMESPACE_URL, repr((project, prompts, len(self.sessions))))
        self.sessions.append((str(key), project, prompts, calls))
        return f"sessions/{key}.md"

    def add_sessions(self):
        for *prompts, question in recall_pages.SESSIONS:
            path = self.session("shop", prompts, 30)
            if question:
                self.add("long sessions", [("shop", question, is_among([path]))])
        for number, (project, pages) in enumerate(self.docs.items()):
            where = f"solved-{project}"
            self.pages[where] = {path: pages[path][:1500] for path in sorted(pages)[::1][:100]}
            for place, error in enumerate(recall_pages.ERRORS):
                opening = recall_pages.OPENINGS[(place + number) % len(recall_pages.OPENINGS)]
                stack = f"    at run (/srv/{where}/src/part{place}.js:{place + 7}:13)"
                path = self.session(where, [f"{opening}\n\n```\n{error}\n{stack}\n```", "try it again"], 4)
                self.add("pasted errors", [(where, error, is_among([path]))])

    def add_wiki(self):
        """The one that tests ask about, too."""
        tests = os.path.join(HERE, "..", "tests")
        self.pages["wiki"] = {}
        for folder, _, names in os.walk(os.path.join(tests, "wiki")):
            for name in names:
                path = os.path.join(folder, name)
                with open(path, encoding="utf-8") as file:
                    self.pages["wiki"][os.path.relpath(path, os.path.join(tests, "wiki"))] = file.read()
        with open(os.path.join(tests, "wiki_questions.txt"), encoding="utf-8") as file:
            for path, question in (line.strip().split(" | ", 1) for line in file if " | " in line and line[0] != "#"):
                self.add("a team's wiki", [("wiki", question, None if path == "-" else is_among([path]))])

    def add_small_projects(self):
        self.pages["short"] = {f"notes/{slug(title)}.md": f"# {title}\n\n{body}" for title, body, _ in recall_pages.SHORT}
        self.add("no common word", [("short", question, is_among([f"notes/{slug(title)}.md"]))
                                    for title, _, question in recall_pages.SHORT])
        self.pages["loja"] = {f"notas/{slug(title)}.md": f"# {title}\n\n{body}" for title, body, _ in recall_pages.PORTUGUESE}
        self.add("in Portuguese", [("loja", opening.format(matter), is_among([f"notas/{slug(title)}.md"]))
                                   for title, _, matter in recall_pages.PORTUGUESE for opening in recall_pages.PORTUGUESE_OPENINGS])
        self.pages["chores"] = {path: text for path, text, _ in recall_pages.CHORES}
        for path, _, chore in recall_pages.CHORES:
            for _ in range(12):
                self.session("chores", [chore], 2)
            self.add("chores", [("chores", question, is_among([path])) for question in (chore, f"how do I {chore}?")])
        for language, pairs in recall_pages.PLURALS.items():
            pairs = [pair.split() for pair in pairs.split(",")]
            for form, (one, other) in enumerate([(0, 1), (1, 0)]):
                project = f"{language}-{form}"
                self.pages[project] = {f"notes/{slug(pair[0])}.md": f"# {pair[one].capitalize()}\n\nAna 4{number}." for number, pair in enumerate(pairs)}
                self.add(f"plurals, {language}", [(project, pair[other], is_among([f"notes/{slug(pair[0])}.md"])) for pair in pairs])


# --- The program ---

def fill(server, memory):
    for project, pages in memory.pages.items():
        for path, text in pages.items():
            status, _, answer = server.request("POST", "/admin/write-page", {
                "workspace": WORKSPACE, "project": project, "path": path, "body": text})
            assert status == 200, answer
    for key, project, prompts, calls in memory.sessions:
        where = {"session_id": key, "cwd": f"/srv/{project}"}
        events = [("session-start", {})]
        for prompt in prompts:
            events.append(("user-prompt-submit", {"prompt": prompt}))
            events += [("post-tool-use", {"tool_name": "Read", "tool_input": {"file_path": f"/srv/{project}/src/file{number}.ts"},
                                          "tool_response": {"content": f"export const value{number} = {number}"}}) for number in range(calls)]
        events.append(("session-end", {"reason": "exit"}))
        for name, payload in events:
            status, _, answer = server.request("POST", f"/hook?event={name}&agent=claude-code", {**where, **payload})
            assert status < 300, answer


def call(server, tool, **arguments):
    message = {"jsonrpc": "2.0", "id": 1, "method": "tools/call", "params": {"name": tool, "arguments": arguments}}
    _, _, answer = server.request("POST", "/mcp", message, {"accept": "application/json"})
    assert "result" in answer and not answer["result"].get("isError"), answer
    return json.loads(answer["result"]["content"][0]["text"])


def start(harness, program, directory, provider):
    harness.PROGRAM = program
    server = harness.Server(directory, ORVANE_EMBEDDING_PROVIDER=provider)
    wait_for_vectors(server, provider)
    return server


def wait_for_vectors(server, provider):
    while provider != "none" and not any("by words and by meaning" in line for line in server.log):
        assert server.process.poll() is None and not any("could not fetch" in line for line in server.log), server.log[-3:]
        time.sleep(0.2)


def judge(server, questions, shown=False):
    """How many have their page among the first five, and first. Where nothing answers, how many bring three pages at most, and none."""
    among_five = first = 0
    for project, question, is_right in questions:
        paths = [hit["path"] for hit in call(server, "memory_query", workspace=WORKSPACE, project=project, query=question)["hits"]]
        places = [place for place, path in enumerate(paths) if is_right and is_right(path)]
        good = len(paths) <= 3 if is_right is None else bool(places) and places[0] < 5
        among_five += good
        first += not paths if is_right is None else places[:1] == [0]
        if shown and not good:
            print(f"  {project}: {question[:100]!r} -> {paths[:5]}")
    return among_five, first


def main():
    arguments = argparse.ArgumentParser(description=__doc__)
    arguments.add_argument("--models")
    arguments.add_argument("--keep")
    arguments.add_argument("--show")
    arguments.add_argument("--only")
    arguments.add_argument("programs", nargs="+")
    arguments = arguments.parse_args()
    programs = [os.path.abspath(program) for program in arguments.programs]
    os.environ.setdefault("ORVANE_PROGRAM", programs[0])
    sys.path.insert(0, os.path.join(HERE, "..", "tests"))
    import harness  # wants to know the program

    memory = Memory()
    providers = ["none", "local"] if arguments.models else ["none"]
    with tempfile.TemporaryDirectory() as scratch:
        made = arguments.keep or os.path.join(scratch, "made")
        if not os.path.exists(os.path.join(made, "ready")):
            os.makedirs(made, exist_ok=True)
            if arguments.models:
                os.symlink(os.path.abspath(arguments.models), os.path.join(made, "models"))
            server = start(harness, programs[0], made, "none")
            fill(server, memory)
            server.stop()
            start(harness, programs[0], made, providers[-1]).stop()
            open(os.path.join(made, "ready"), "w", encoding="utf-8").close()

        columns = {}
        for number, program in enumerate(programs):
            data = os.path.join(scratch, str(number))
            shutil.copytree(made, data, symlinks=True)
            for provider in providers:
                server = start(harness, program, data, provider)
                columns[number, provider] = {}
                for name, questions in memory.sets.items():
                    if not arguments.only or arguments.only in name:
                        columns[number, provider][name] = judge(server, questions, arguments.show == name)
                server.stop()
    print(f"{'right among five (first)':26}{'asked':>6}" + "".join(
        f"{number + 1}: {'words' if provider == 'none' else 'model':10}".rjust(15) for number, provider in columns))
    for name, questions in memory.sets.items():
        if name in next(iter(columns.values())):
            print(f"{name:26}{len(questions):6}" + "".join("{:4} ({})".format(*column[name]).rjust(15) for column in columns.values()))


if __name__ == "__main__":
    main()
