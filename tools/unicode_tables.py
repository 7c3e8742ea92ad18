#!/usr/bin/env python3
"""Writes the engine's character tables from the Unicode data (Debian package unicode-data):

    Platform/Text/CharRanges.inc   the case and the letters of the 16-bit units
    Platform/Text/CharFolding.inc  what a unit becomes when texts are matched

usage: tools/unicode_tables.py      from the project's root
"""
import re
import sys
from types import SimpleNamespace

UNICODE = "/usr/share/unicode/"

# Units that are folded: a resource file of the same size may replace the table.
FOLDED = range(0x2000)

# The script of a letter is the first word of its name. These have capitals, which become small letters.
CASED = ("LATIN", "GREEK", "COPTIC", "CYRILLIC", "ARMENIAN", "GEORGIAN")

# What the general rule would leave or take otherwise.
ODD_LETTERS = {"ß": "s", "Ð": "d", "ð": "d", "Þ": "t", "þ": "t", "Æ": "a", "æ": "a", "ı": "i", "ς": "σ"}
WITHOUT_BASE = "ĲĳĸĿŉŊŋŒœẞ"


def load():
    units = {}
    for line in open(UNICODE + "UnicodeData.txt", encoding="ascii"):
        code, name, category, combining, _, split, _, digit, _, _, _, _, upper, lower, _ = line.strip().split(";")
        if len(code) > 4:
            break
        units[int(code, 16)] = SimpleNamespace(
            name=name, category=category, combining=combining != "0", digit=digit, upper=upper, lower=lower,
            compatible=split.startswith("<"), parts=[int(x, 16) for x in split.split() if x[0] != "<"])
    return units


# The case and the letters.

def case_ranges(mapping):
    """Runs of units that differ from their counterpart by one amount and from each other by one step, 1 or 2."""
    run = None
    for unit in sorted(mapping):
        delta = mapping[unit] - unit
        if run and delta == run[3] and unit - run[1] <= 2 and run[2] in (0, unit - run[1]):
            run = (run[0], unit, unit - run[1], delta)
            continue
        if run:
            yield run
        run = (unit, unit, 0, delta)
    yield run


def write_case(out, name, mapping):
    print(f"constexpr TCaseRange {name}[] = {{", file=out)
    for first, last, step, delta in case_ranges(mapping):
        to = f" to {chr(last)}" if last != first else ""
        other = f" to {chr(last + delta)}" if last != first else ""
        print(f"    {{0x{first:04X}, 0x{last:04X}, {step or 1}, {delta}}},  "
              f"// {chr(first)}{to} -> {chr(first + delta)}{other}", file=out)
    print("};", file=out)


def runs(units):
    result = []
    for unit in sorted(units):
        if result and result[-1][1] == unit - 1:
            result[-1][1] = unit
        else:
            result.append([unit, unit])
    return result


def write_ranges(out, name, units):
    ranges = runs(units)
    print(f"constexpr TUnitRange {name}[] = {{", file=out)
    for start in range(0, len(ranges), 6):
        print("    " + " ".join(f"{{0x{first:04X}, 0x{last:04X}}}," for first, last in ranges[start:start + 6]), file=out)
    print("};", file=out)


def alphabetic():
    for line in open(UNICODE + "DerivedCoreProperties.txt", encoding="utf-8"):
        match = re.match(r"(\w+)(?:\.\.(\w+))?\s*; Alphabetic ", line)
        if match and len(match[1]) == 4:
            yield from range(int(match[1], 16), int(match[2] or match[1], 16) + 1)


def write_char_ranges(units):
    with open("Platform/Text/CharRanges.inc", "w", encoding="utf-8") as out:
        print("// Made by tools/unicode_tables.py. Case: first unit, last unit, step, what to add for the other case.", file=out)
        for name, field in (("kToLower", "lower"), ("kToUpper", "upper")):
            write_case(out, name, {unit: int(getattr(data, field), 16) for unit, data in units.items()
                                   if len(getattr(data, field)) == 4})
        write_ranges(out, "kLetters", alphabetic())


# The folding.

def fold(units, unit):
    """The folded unit: the base letter, small and without marks; the digit; or a blank."""
    if chr(unit) in ODD_LETTERS:
        return ord(ODD_LETTERS[chr(unit)])
    data = units.get(unit)
    if not data or chr(unit) in WITHOUT_BASE:
        return 0x20
    if data.category == "Nd" or (data.digit and not data.compatible):
        return ord("0") + int(data.digit)
    if data.category[0] != "L" or data.name == "CARON" or re.search("MODIFIER LETTER|TATWEEL", data.name):
        return 0x20
    script = data.name.split()[0]
    if 0x10A0 <= unit <= 0x10CF:
        return unit + 0x30  # the small letters that Georgian is written in
    if script in CASED and data.lower:
        return fold(units, int(data.lower, 16))
    if data.parts:
        # An accented letter is split into its base letter and the accent. What merely looks different is only taken
        # apart in scripts with case; elsewhere such parts are vowels.
        base, *accents = data.parts
        is_accented = not data.compatible and all(units[accent].combining for accent in accents)
        if is_accented or units[base].name.split()[0] in CASED:
            return fold(units, base)
    if script in CASED and " WITH " in data.name:
        base = data.name.split(" WITH ")[0]
        for other, plain in units.items():
            if plain.name == base:
                return fold(units, other)
    return unit


def is_digit(unit):
    return ord("0") <= unit <= ord("9")


def write_folding(units):
    folded = {unit: fold(units, unit) for unit in FOLDED}
    letters = [unit for unit in FOLDED if folded[unit] != 0x20 and not is_digit(folded[unit])]
    changed = [unit for unit in letters if folded[unit] != unit]
    rows = sorted({unit & ~15 for unit in changed if units[unit].name.split()[0] in CASED})
    with open("Platform/Text/CharFolding.inc", "w", encoding="utf-8") as out:
        print("// Made by tools/unicode_tables.py.\n", file=out)
        print("// Scripts with case: sixteen units from the first on. What has no base letter is a blank.", file=out)
        print("constexpr TFoldedRow kFoldedRows[] = {", file=out)
        for row in rows:
            line = range(row, row + 16)
            shown = (chr(unit) if unit in units and units[unit].category[0] not in "CMZ" else "·" for unit in line)
            print(f'    {{0x{row:04X}, u"{"".join(chr(folded[unit]) for unit in line)}"}},  // {"".join(shown)}', file=out)
        print("};\n\n// Scripts without case: letters that stay as they are, and those that lose a mark.", file=out)
        write_ranges(out, "kOwnLetters", [unit for unit in letters if folded[unit] == unit and unit & ~15 not in rows])
        print("constexpr TFoldedLetter kFoldedLetters[] = {", file=out)
        for unit in changed:
            if unit & ~15 not in rows:
                print(f"    {{0x{unit:04X}, 0x{folded[unit]:04X}}},  // {units[unit].name.capitalize()}", file=out)
        print("};\n\n// Digits: first unit, last unit, digit of the first.", file=out)
        print("constexpr TDigitRange kDigits[] = {", file=out)
        run = None
        for unit in [unit for unit in FOLDED if is_digit(folded[unit])] + [0x10000]:
            if run and unit == run[1] + 1 and folded[unit] == folded[run[1]] + 1:
                run[1] = unit
                continue
            if run:
                print(f"    {{0x{run[0]:04X}, 0x{run[1]:04X}, {chr(folded[run[0]])}}},  "
                      f"// {units[run[0]].name.capitalize()}", file=out)
            run = [unit, unit]
        print("};", file=out)


if __name__ == "__main__":
    data = load()
    write_char_ranges(data)
    write_folding(data)
