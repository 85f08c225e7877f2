#!/usr/bin/env python3
"""Fits the weights that tell secrets from harmless words (src/core/secrets/weights.inc) to tests/secrets.txt.

    ninja -C build secret_signs && bench/secret_weights.py build/bench/secret_signs /usr/share/doc /usr/lib/python3

Ordinary files in the folders named behind the program are learned as harmless: labelled texts alone hold too little of what
people read all day. Look through what a build with new weights cuts out of such files before you keep them.

Whatever is taken wrongly becomes a text in tests/secrets.txt. With --judge, nothing is written: each fifth of the texts is
judged with weights that were fitted to the others, which is about how it does on texts that nobody has seen.
"""
import argparse
import collections
import math
import os
import random
import re
import subprocess

ROOT = os.path.dirname(os.path.dirname(os.path.abspath(__file__)))
TEXTS = os.path.join(ROOT, "tests", "secrets.txt")
WEIGHTS = os.path.join(ROOT, "src", "core", "secrets", "weights.inc")
READ = (".md", ".txt", ".rst", ".py", ".js", ".ts", ".json", ".sh", ".h", ".cpp", ".pl", ".pm", ".yml", ".yaml", ".conf", ".html", ".css")
LARGEST_FILE, MOST_FILES = 100_000, 6_000
# Words beside which something speaks of secrets say most; of all others, a few do.
MOST_TOLD, MOST_OTHERS = 14_000, 8_000
WEIGHT_OF_FILES = 0.25


def labelled_texts():
    """Each text, without its marks, and where its secrets are."""
    with open(TEXTS, encoding="utf-8") as file:
        parts = re.split(r"^== (.*)\n", file.read(), flags=re.M)
    for label, marked in zip(parts[1::2], parts[2::2]):
        text, secrets = b"", []
        for i, piece in enumerate(re.split("[⟦⟧]", marked.strip("\n"))):
            if i % 2:
                secrets.append((len(text), len(text) + len(piece.encode())))
            text += piece.encode()
        yield text, secrets


def ordinary_files(folders):
    names = [os.path.join(at, name) for folder in folders for at, _, names in os.walk(folder) for name in names]
    names = [name for name in sorted(names) if name.endswith(READ) and os.path.isfile(name) and os.path.getsize(name) <= LARGEST_FILE]
    for name in random.Random(2).sample(names, min(MOST_FILES, len(names))):
        with open(name, "rb") as file:
            yield file.read().replace(b"\0", b"")


def words(program, texts):
    """The number of the text, where the word is, and its signs."""
    output = subprocess.run([program], input=b"".join(text + b"\0" for text in texts), stdout=subprocess.PIPE, check=True).stdout
    for line in output.decode("utf-8", "replace").split("\n")[:-1]:
        number, begin, end, *signs = line.split("\t")
        yield int(number), int(begin), int(end), signs


def fit(samples, rounds=15, rate=0.2, restraint=0.3):
    """Logistic regression: samples are (signs, is secret, how much it counts)."""
    counts = collections.Counter(sign for signs, _, _ in samples for sign in signs)
    names = [sign for sign, count in counts.items() if count > 1]
    places = {sign: i for i, sign in enumerate(names)}
    restraints = [restraint / counts[sign] for sign in names]
    rows = [([places[sign] for sign in signs if sign in places], is_secret, counted) for signs, is_secret, counted in samples]
    weights, sums = [0.0] * len(names), [1e-4] * len(names)
    chance = random.Random(1)
    for _ in range(rounds):
        chance.shuffle(rows)
        for signs, is_secret, counted in rows:
            total = max(sum(weights[i] for i in signs), -30)
            error = (1 / (1 + math.exp(-total)) - is_secret) * counted
            for i in signs:
                slope = error + restraints[i] * weights[i]
                sums[i] += slope * slope
                weights[i] -= rate * slope / math.sqrt(sums[i])
    return dict(zip(names, weights))


def write(weights):
    least = 0.1
    with open(WEIGHTS, "w", encoding="utf-8") as file:
        file.write("// Made by bench/secret_weights.py.\n")
        for sign, weight in sorted(weights.items()):
            if abs(weight) >= least:
                written = sign.replace("\\", "\\\\").replace('"', '\\"')
                file.write(f'{{"{written}", {weight:.2f}f}},\n')


def main():
    parser = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("program")
    parser.add_argument("folders", nargs="*")
    parser.add_argument("--judge", action="store_true")
    options = parser.parse_args()

    texts = list(labelled_texts())
    labelled = [(number, (signs, any(begin < to and start < end for start, to in texts[number][1]), 1.0))
                for number, begin, end, signs in words(options.program, [text for text, _ in texts])]
    told, others = [], []
    for _, _, _, signs in words(options.program, ordinary_files(options.folders)):
        is_told = any(re.match(r"told (?!nothing)|above name |later (?!nothing)", sign) for sign in signs)
        (told if is_told else others).append((signs, False, WEIGHT_OF_FILES))
    chance = random.Random(3)
    harmless = chance.sample(told, min(MOST_TOLD, len(told))) + chance.sample(others, min(MOST_OTHERS, len(others)))

    if not options.judge:
        return write(fit([sample for _, sample in labelled] + harmless))
    folds, kept, cut = 5, 0, 0
    for fold in range(folds):
        weights = fit([sample for number, sample in labelled if number % folds != fold] + harmless)
        for number, (signs, is_secret, _) in labelled:
            if number % folds == fold:
                is_taken = sum(weights.get(sign, 0) for sign in signs) > 0
                kept += is_secret and not is_taken
                cut += is_taken and not is_secret
    secrets = sum(is_secret for _, (_, is_secret, _) in labelled)
    print(f"{kept} of {secrets} secret words kept, {cut} of {len(labelled) - secrets} harmless ones cut")


if __name__ == "__main__":
    main()
