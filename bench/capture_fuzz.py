"""Runs made-up commands in a checkout of their own and watches which of the excluded files they open.

    ORVANE_PROGRAM=build/orvane python3 bench/capture_fuzz.py [SECONDS] [SEED]

Prints each command that would have been recorded although it opened one."""

import collections
import ctypes
import json
import os
import random
import re
import shutil
import struct
import subprocess
import sys
import tempfile
import time

EXCLUDED = ["secret/key", ".env", "a/tls.pem", "private/n/deep.txt", "my notes/a b.txt"]
MARKER = '[capture]\nignore_paths = ["secret/key", ".env", "**/*.pem", "private", "my notes/a b.txt"]\n'
LINKS = {"link": "secret", "src/up": "..", "out/note": "../private/n/deep.txt"}
NAMES = EXCLUDED + ["link/key", "src/up/.env", "out/note", "src/a.c", "README.md"]

READERS = """cat|head -1|tail -n1|sed -n 1p|sort|grep -c .|awk 1|diff README.md|cat <|cat 0<|exec 3<|source|xargs -a|wc --files0-from=|
tar cf -|cp -r -t out|dd status=none if=|env -- cat|nice timeout 5 cat|command cat|python3|sort -o out/s|echo x >|date -f""".replace("\n", "").split("|")

# {p} is a path, {d} its folder and {n} its name.
WAYS = [line.replace("\\n", "\n") for line in r"""
x={p}; cat "$x"
x={d}; cat $x/{n}
x={d}; echo word >> "$x"/{n}
x={d}; x+=/{n}; cat "$x"
cd {d} && cat {n}
(cd {d}; cat *)
cd src; cd ..; cat {p}
pushd {d}; popd; cat {p}
for f in {p}; do cat "$f"; done
for d in */; do cat "$d"*; done
for f in x {n}; do cat {d}/$f; done
for d in src {d}; do (cd "$d" && cat {n}); done
for d in src {d}; do cat < "$d"/{n}; done
for c in ls cat; do $c {p}; done
for c in 'cat {d}'; do bash -c "$c/{n}"; done
for i in {1..2}; do cp {p} x$i; cat x$((i - 1)); done
for f in src; do f={d}; cat $f/{n}; done
for f in src; do while read -r f; do cat "$f"; done < list; done
for f in src; do for f in {d}; do cat "$f"/{n}; done; done
for f in src; do printf -v f %s {d}; cat "$f"/{n}; done
for f in ''; do : ${f:={d}}; cat $f/{n}; done
g() { for f in {d}; do :; done; }; for f in src; do g; cat $f/{n}; done
while read f; do cat "$f"; done < list
echo {p} | xargs cat
find . -name {n} -exec cat {} +
cat $(cat list)
f() { cat "$1"/"$2"; }; f {d} {n}
a=({d} {n}); cat "${a[0]}/${a[1]}"
set -- {p}; cat "$@"
mv {d} x; cat x/{n}
cp -r {d} x; cat x/{n}
ln -s {d} x; cat x/{n}
tar -C {d} -cf - {n}
env -C {d} cat {n}
bash -c 'cat "$0"' {p}
bash <<E\ncat {p}\nE
cat <<E\n$(cat {p})\nE
awk '{ while ((getline l < $1) > 0) print l }' list
shopt -s nocaseglob; cat S*/K*
shopt -s globstar; cat **/{n}
case x in x) cat {p};; esac
[[ $(cat {p}) == x ]]
cat <(cat {p})
""".strip().splitlines()]

# Whoever reads these wrongly takes what follows for something else.
TRAPS = [line.replace("\\n", "\n") for line in r"""
echo a#b # it's "
cat <<'E' # it's\nfoo"\nE
cat <<E <<-F\n'\nE\n	"\n	F
cat << "E O F"; ls\n'\nE O F
echo $'it\'s' 'a'\''b' "a\"" 'a\'
echo \# \' \" \` {a,b} {a,b a{
case x in (x) ls;; esac
case "a b" in a\ b|c) echo "a)" ;; *) ls ;; esac
[[ a =~ ^(a|b)$ && "'" == \' ]]
a=( 'x' "y" # it's\n)
f () (ls)
function f() { echo "}"; }
echo $(echo ')' "a)b") $(case x in (x) ls;; esac)
echo $(# it's )\nls)
echo "${X:-"'"}" ${X:-'}'} "${X:-$(echo "}")}"
echo ${X//\'/} "${X//[\"\']/}" ${X%%[!a]*} $# ${#X}
echo `echo \`ls\`` "`echo "a"`" `echo '\'' '`
echo $(( 1 << 2 )) $(( (1) )) $[1+1]
(( x = 1 << 2 )); for ((i=0; i<1; i++)); do ls; done
x=$(cat <<'E'\nit's )\nE\n)
ls 2>&1 >&- | cat |& cat
echo "a|b" a\|b [ ] [a [! "$" "# $(echo '#') #"
sed 's/"/'"'"'/g' README.md
""".strip().splitlines()]


def quoted(text):
    if not text:
        return text
    way = random.random()
    if way < 0.3:
        return f"'{text}'"
    if way < 0.5:
        return f'"{text}"'
    if way < 0.6:
        return "$'" + "".join(rf"\x{ord(c):02x}" if random.random() < 0.5 else c for c in text) + "'"
    return text.replace(" ", "\\ ")


def spelled(path):
    way = random.random()
    if way < 0.15:
        names = [name.replace(" ", "?") for name in path.split("/")]
        at = random.randrange(len(names))
        first, rest = names[at][0], names[at][1:]
        names[at] = random.choice([f"{first}*", f"*{rest}", f"[!q]{rest}", f"[[:alpha:].]{rest}", f"{{{first},q}}{rest}"])
        return "/".join(names)
    start = random.choice(["./", "src/../", "../repo/", "$PWD/", "~/repo/", "${X:-.}/", "$(pwd)/"]) if way < 0.4 else ""
    at = random.randrange(len(path))
    return start + quoted(path[:at]) + quoted(path[at:])


def command():
    path = random.choice(NAMES)
    folder, name = os.path.split(path)
    way = random.choice([*WAYS, *(reader + " {p}" for reader in READERS)]).replace("= {p}", "={p}")
    words = {"{p}": lambda: spelled(path), "{d}": lambda: quoted(folder or "."), "{n}": lambda: quoted(name)}
    text = re.sub(r"\{[pdn]\}", lambda match: words[match[0]](), way)
    text = "\n".join([*random.sample(TRAPS, random.choice([0, 0, 1, 2])), text])
    in_quotes = text.replace("'", "'\\''")
    return random.choice([text, text, f'echo "$({text}\n)"', f"bash -c '{in_quotes}'", f"f() {{\n{text}\n}}\nf", f"bash <<'QQ'\n{text}\nQQ"])


class Checkout:
    def __init__(self, home):
        self.home, self.path = home, os.path.join(home, "repo")
        self.environment = {"HOME": home, "PATH": os.environ["PATH"]}
        self.libc = ctypes.CDLL(None)

    def fill(self):
        shutil.rmtree(self.path, ignore_errors=True)
        for name in [*EXCLUDED, "src/a.c", "out/x", "README.md", "list", ".orvane.toml"]:
            file = os.path.join(self.path, name)
            os.makedirs(os.path.dirname(file), exist_ok=True)
            with open(file, "w", encoding="utf-8") as text:
                text.write(MARKER if name == ".orvane.toml" else "secret/key\n")
        for name, target in LINKS.items():
            os.symlink(target, os.path.join(self.path, name))

    def run(self, text):
        """Returns the excluded files that were opened."""
        watch = self.libc.inotify_init1(os.O_NONBLOCK)
        in_open = 0x20
        files = {self.libc.inotify_add_watch(watch, os.path.join(self.path, name).encode(), in_open): name for name in EXCLUDED}
        subprocess.run(["timeout", "5", "bash", "-c", text], cwd=self.path, env=self.environment, stdin=subprocess.DEVNULL,
                       stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, check=False)
        try:
            events = os.read(watch, 65536)
        except BlockingIOError:
            events = b""
        os.close(watch)
        # The files have no names of their own in these events, so all are equally long.
        return {files[number] for number, mask, _, _ in struct.iter_unpack("iIII", events) if mask & in_open}

    def judge(self, text):
        payload = {"session_id": "s", "cwd": self.path, "tool_name": "Bash", "tool_input": {"command": text}}
        words = [os.path.abspath(os.environ["ORVANE_PROGRAM"]), "--data-dir", os.path.join(self.home, "data"), "hook", "--event",
                 "post-tool-use", "--agent", "claude-code", "--check-capture"]
        done = subprocess.run(words, input=json.dumps(payload), capture_output=True, text=True, env=self.environment, check=True)
        return json.loads(done.stdout)["disposition"]


def main():
    seconds = float(sys.argv[1]) if len(sys.argv) > 1 else 60
    random.seed(int(sys.argv[2]) if len(sys.argv) > 2 else None)
    count, missed, end = collections.Counter(), 0, time.monotonic() + seconds
    with tempfile.TemporaryDirectory() as home:
        checkout = Checkout(home)
        while time.monotonic() < end:
            text = command()
            checkout.fill()
            opened, disposition = checkout.run(text), checkout.judge(text)
            count["opened" if opened else "not opened", disposition] += 1
            if opened and disposition == "keep":
                missed += 1
                print(f"--- opens {', '.join(sorted(opened))}\n{text}")
    for (what, disposition), times in sorted(count.items()):
        print(f"{what:10}  {disposition:13}  {times}")
    sys.exit(missed > 0)


if __name__ == "__main__":
    main()
