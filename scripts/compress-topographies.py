"""Turns topographies.txt into a header with one zlib stream for each topography. The file's head tells its format."""
import re
import sys
import zlib


def expand(word):
    """Slot{1-2}/{A,B} gives Slot1/A, Slot1/B, Slot2/A and Slot2/B."""
    braces = re.search(r"\{(.*?)\}", word)
    if not braces:
        return [word]
    numbers = re.fullmatch(r"(\d+)-(\d+)", braces[1])
    choices = range(int(numbers[1]), int(numbers[2]) + 1) if numbers else braces[1].split(",")
    return [name for choice in choices for name in expand(word.replace(braces[0], str(choice), 1))]


def names(text):
    return [name for word in text.split() for name in expand(word)]


def lines_of(section, sections, arguments=()):
    for line in sections[section]:
        line = re.sub(r"\$(\d)", lambda place: arguments[int(place[1]) - 1], line)
        verb, rest = line.split(None, 1)
        if verb == "use":
            used, *passed = rest.split()
            yield from lines_of(used, sections, passed)
        elif verb == "terminals":
            yield from (f"terminal {name}" for name in names(rest))
        elif verb == "routes":
            sources, destinations = rest.split("->")
            yield from (f"route {source} {to}" for source in names(sources) for to in names(destinations))
        else:
            sys.exit(f"[{section}]: what is '{verb}'?")


def main(source, header):
    sections = {}
    for line in open(source):
        line = line.split("#")[0].strip()
        if line.startswith("["):
            section = sections[line.strip("[]")] = []
        elif line:
            section.append(line)

    with open(header, "w") as out:
        out.write("// Written by compress-topographies.py.\nnamespace blobs\n{\n")
        for name in filter(lambda name: not name.startswith("_"), sections):
            # A route may only name terminals that were there before.
            lines = sorted(lines_of(name, sections), key=lambda line: line.startswith("route"))
            text = "".join(line + "\n" for line in lines).encode()
            out.write(f"constexpr uint8_t {name}Bytes[] = {{{','.join(map(str, zlib.compress(text, 9)))}}};\n")
            out.write(f"constexpr nKVRTE230::tCompressedTopography {name}{{{name}Bytes, {len(text)}}};\n")
        out.write("}\n")


main(*sys.argv[1:])
