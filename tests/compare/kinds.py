"""kinds.py THEN NOW   the differences between the texts of two folders, each kind once.

A line's first fields, without their numbers, say what kind it is of.
"""

import pathlib
import re
import subprocess
import sys

then, now = map(pathlib.Path, sys.argv[1:])


def kind_of(line):
    what, _, text = line.partition("\t")
    label = re.split(r"\t|  |: |=|,", text.strip(), maxsplit=1)[0]
    if what.startswith("saved as"):
        label = ""
    return what, re.sub(r"^\d+", "#", label)


class Kind:
    def __init__(self):
        self.count = 0
        self.places = set()
        self.example = None


kinds = {}


def note(gone, come, place):
    """Of the lines that one place of a text had and has."""
    for line in gone + come:
        kind = kinds.setdefault(kind_of(line), Kind())
        kind.places.add(place)
        if line in gone:
            kind.count += 1
            same = [other for other in come if kind_of(other) == kind_of(line)]
            kind.example = kind.example or (place, line, same[0] if same else None)
        elif not any(kind_of(other) == kind_of(line) for other in gone):
            kind.count += 1
            kind.example = kind.example or (place, None, line)


for name in sorted({file.name for folder in (then, now) for file in folder.glob("*.txt")}):
    compared = subprocess.run(
        ["diff", "--text", "--new-file", "--unified=0", then / name, now / name],
        capture_output=True, encoding="latin-1", check=False)
    gone, come = [], []
    for line in compared.stdout.splitlines()[2:] + ["@"]:
        if line.startswith("@"):
            note(gone, come, name.removesuffix(".txt"))
            gone, come = [], []
        else:
            (gone if line.startswith("-") else come).append(line[1:])

for (what, label), kind in sorted(kinds.items(), key=lambda item: -item[1].count):
    place, was, is_now = kind.example
    print(f"{what}: {label or 'contents'}: {kind.count} lines in {len(kind.places)} of the texts, as in {place}")
    for sign, line in (("-", was), ("+", is_now)):
        if line is not None:
            print(f"    {sign} {line.partition(chr(9))[2][:160]}")
