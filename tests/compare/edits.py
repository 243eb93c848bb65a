"""edits.py THEN NOW   what edits move otherwise than before, by kind of edit, and the laws that they break.

Both folders hold what compare_edits has written.
"""

import collections
import pathlib
import re
import sys

HIGHWAY = re.compile(r"mControlPhaseIds|Lanes|mIsShared|mLaneGroupVolume")


class Moved:
    """One thing that an edit has moved: its states before and after are numbers, one of them is an example."""

    def __init__(self, where, what, sort, count, before, after, example):
        self.where, self.what, self.is_input = where, what, sort == "input"
        self.before, self.after, self.example = before, after, example


def read(folder):
    """By kind of edit, then by network and place, then by where and what."""
    edits = collections.defaultdict(lambda: collections.defaultdict(dict))
    for file in sorted(folder.glob("*.txt")):
        for line in file.read_text(encoding="latin-1").splitlines():
            kind, place, *rest = line.split("\t")
            moved = edits[kind][file.name.rsplit(".", 2)[0] + " " + place]
            if len(rest) == 7:
                moved[rest[0], rest[1]] = Moved(*rest)
    return edits


# ---- laws ----


def broken_laws(edits):
    """Texts with how often and an example."""
    broken = collections.defaultdict(list)
    for kind, places in edits.items():
        for place, moved in places.items():
            for thing in moved.values():
                if law := law_against(kind, thing):
                    broken[law, thing.what].append(f"{kind}, {place}: {thing.example}")
    return broken


def law_against(kind, thing):
    if kind.startswith("undone: "):
        return "undo gives every input back"
    turned = re.match(r"map: (bend|drag).* (\d+) degrees(, three legs)?$", kind)
    if turned and thing.is_input and HIGHWAY.search(thing.what):
        if turned[2] == "10":
            return "up to 15 degrees change no phase, lane or volume at three and four legs"
        if turned[1] == "bend" and not turned[3]:
            return "a street that is bent past no other changes no phase, lane or volume at four legs"
    moves_others = kind.startswith("map: ") or re.search(r": Node #|: [XY] (East|North)|^VOLUME BALANCE", kind)
    if thing.is_input and thing.where != "here" and not moves_others and thing.what != "street names":
        return "an edit at one node changes no input at another"
    return None


# ---- differences ----


def differences(then, now):
    """What moved otherwise, as {(where, what, whether it is an input): texts}."""
    for key in then.keys() | now.keys():
        was, is_now = then.get(key), now.get(key)
        if was and is_now and (was.after == is_now.after or was.before != is_now.before):
            continue  # what differed already says nothing of this edit
        thing = was or is_now
        yield (*key, thing.is_input), (was.example if was else "stayed", is_now.example if is_now else "stays")


def report(then, now):
    groups = collections.defaultdict(list)
    for kind in then.keys() | now.keys():
        places = then.get(kind, {}).keys() & now.get(kind, {}).keys()
        found = collections.defaultdict(list)
        for place in sorted(places):
            for key, texts in differences(then[kind][place], now[kind][place]):
                found[key].append((place, *texts))
        alone = len(then.get(kind, {}).keys() ^ now.get(kind, {}).keys())
        if alone:
            found["", "an edit that the other state doesn't have", True] = [("", "", "")] * alone
        inputs = frozenset(key for key in found if key[2])
        results = frozenset(key[0] for key in found if not key[2])
        if found:
            groups[inputs, results].append((kind, len(places), found))
    for kinds in sorted(groups.values(), key=lambda kinds: (-any(key[2] for key in kinds[0][2]), -len(kinds))):
        for kind, count, _ in sorted(kinds, key=lambda entry: entry[0])[:6]:
            print(f"{kind} ({count} edits)")
        if len(kinds) > 6:
            print(f"and {len(kinds) - 6} kinds more")
        show(kinds[0][2])


def show(found):
    results = collections.defaultdict(list)
    for (where, what, is_input), texts in sorted(found.items()):
        if is_input:
            show_one(f"{where}: {what}", texts)
        else:
            results[where].append((what, texts))
    for where, all_of_them in results.items():
        names = ", ".join(what for what, _ in all_of_them)
        show_one(f"{where}: {names[:200]}", max((texts for _, texts in all_of_them), key=len))


def show_one(what, texts):
    place, was, is_now = texts[0]
    print(f"    {what}: {len(texts)} times" + (f", as in {place}" if place else ""))
    if place:
        print(f"        - {was[:150]}\n        + {is_now[:150]}")


def main():
    then, now = (read(pathlib.Path(folder)) for folder in sys.argv[1:])
    print(f"{sum(map(len, now.values()))} edits of {len(now)} kinds\n\nLaws that are broken, today and before:")
    laws, former = broken_laws(now), broken_laws(then)
    for key in sorted(laws.keys() | former.keys()):
        examples = laws[key] or former[key]
        print(f"{key[0]}: {key[1]}: {len(laws[key])} times, before {len(former[key])}, as in {examples[0][:200]}")
    print("\nWhat edits move otherwise:")
    report(then, now)


main()
