"""fields.py HEADER...   a line FIELD(block, field) for every field of the stored blocks."""

import pathlib
import re
import sys

for header in map(pathlib.Path, sys.argv[1:]):
    text = re.sub(r"//.*", "", header.read_text(encoding="utf-8"))
    for block, body in re.findall(r"struct alignas\(\d\) (\w+Block) \{(.*?)\n\};", text, re.S):
        for field in re.findall(r"(\w+)\s*;", body):
            if not re.match(r"pad\d*$|dataStart$", field):
                print(f"FIELD({block}, {field})")
