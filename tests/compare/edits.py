"""edits.py THEN NOW   what edits move otherwise than before, by kind of edit, and the laws that they break.

Both folders hold what compare_edits has written.
"""

import collections
import pathlib
import re
import sys

HIGHWAY = re.compile(r"mControlPhaseIds|Lanes|mIsShared|mLaneGroupVolume")


class Moved:
    """What an edit has moved of one kind at one node."""

    def __init__(self, where, node, what, sort, values, example):
        self.where, self.what, self.is_input = where, what, sort == "input"
        self.node, self.values, self.example = node, values, example


class Edits:
    def __init__(self, folder):
        self.opened = {}  # the values before, by network, node and what
        self.kinds = collections.defaultdict(lambda: collections.defaultdict(dict))  # then network and place, node and what
        for file in sorted(folder.glob("*.txt")):
            network = file.name.rsplit(".", 2)[0]
            for line in file.read_text(encoding="latin-1").splitlines():
                kind, place, *rest = line.split("\t")
                moved = Moved(*rest) if len(rest) == 6 else None
                if kind == "opened":
                    self.opened[network, moved.node, moved.what] = moved.values
                    continue
                things = self.kinds[kind][network, place]
                if moved:
                    things[moved.node, moved.what] = moved


# ---- laws ----


def broken_laws(edits):
    """Examples, by law and by what has moved."""
    broken = collections.defaultdict(list)
    for kind, places in edits.kinds.items():
        for (network, place), things in places.items():
            for thing in things.values():
                if law := law_against(kind, thing):
                    broken[law, thing.what].append(f"{kind}, {network} {place}: {thing.example}")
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


def differences(kind, then, now):
    """What edits of this kind have moved otherwise: places with both examples, by where and what."""
    found = collections.defaultdict(list)
    was, is_now = then.kinds.get(kind, {}), now.kinds.get(kind, {})
    for place in was.keys() & is_now.keys():
        for key in was[place].keys() | is_now[place].keys():
            old, new = was[place].get(key), is_now[place].get(key)
            opened = (place[0], *key)
            if old and new and old.values == new.values or then.opened.get(opened) != now.opened.get(opened):
                continue  # what differed already says nothing of the edit
            thing = old or new
            examples = old.example if old else "stayed", new.example if new else "stays"
            found[not thing.is_input, thing.where, thing.what].append((" ".join(place), *examples))
    alone = len(was.keys() ^ is_now.keys())
    if alone:
        found[True, "only there", "edits that the other state doesn't have"] = [("", "", "")] * alone
    return {key: sorted(texts) for key, texts in found.items()}


def report(then, now):
    """Kinds of edits that move the same inputs otherwise, and results at the same places, are told as one."""
    groups = collections.defaultdict(list)
    for kind in sorted(then.kinds.keys() | now.kinds.keys()):
        if found := differences(kind, then, now):
            alike = frozenset((where, "" if is_result else what) for is_result, where, what in found)
            groups[alike].append((kind, found))
    moves_inputs = lambda kinds: any(not is_result for is_result, *_ in kinds[0][1])  # noqa: E731
    for kinds in sorted(groups.values(), key=lambda kinds: (not moves_inputs(kinds), -len(kinds))):
        for kind, _ in kinds[:5]:
            print(f"{kind} ({len(now.kinds.get(kind, ()))} edits)")
        if len(kinds) > 5:
            print(f"and {len(kinds) - 5} kinds more")
        show(kinds[0][1])


def show(found):
    """Where, which fields, how often, and one example, if it can be of a phase, lane or volume."""
    parts = collections.defaultdict(dict)
    for (is_result, where, what), texts in found.items():
        parts[is_result, where][what] = texts
    for (_, where), fields in sorted(parts.items()):
        names = sorted(fields, key=lambda what: (not HIGHWAY.search(what), -len(fields[what])))
        listed = ", ".join(f"{what} ({len(fields[what])})" for what in names[:8])
        print(f"    {where}: {listed}" + (f" and {len(names) - 8} more" if len(names) > 8 else ""))
        place, was, is_now = fields[names[0]][0]
        if place:
            print(f"        {place}\n        - {was[:150]}\n        + {is_now[:150]}")


def main():
    then, now = (Edits(pathlib.Path(folder)) for folder in sys.argv[1:])
    print(f"{sum(map(len, now.kinds.values()))} edits of {len(now.kinds)} kinds\n\nLaws that are broken, today and before:")
    laws, former = broken_laws(now), broken_laws(then)
    for key in sorted(laws.keys() | former.keys()):
        examples = laws[key] or former[key]
        print(f"{key[0]}: {key[1]}: {len(laws[key])} times, before {len(former[key])}, as in {examples[0][:200]}")
    print("\nWhat edits move otherwise:")
    report(then, now)


main()
