#!/usr/bin/env python3
"""Writes the case and the letters of the 16-bit units from the Unicode data (Debian package unicode-data).

    tools/char_ranges.py > Platform/CharRanges.inc
"""
import re
import sys

UNICODE = "/usr/share/unicode/"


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


def print_case(name, mapping):
    print(f"constexpr TCaseRange {name}[] = {{")
    for first, last, step, delta in case_ranges(mapping):
        to = f" to {chr(last)}" if last != first else ""
        other = f" to {chr(last + delta)}" if last != first else ""
        print(f"    {{0x{first:04X}, 0x{last:04X}, {step or 1}, {delta}}},  // {chr(first)}{to} -> {chr(first + delta)}{other}")
    print("};")


def print_letters():
    ranges = []
    for line in open(UNICODE + "DerivedCoreProperties.txt", encoding="utf-8"):
        match = re.match(r"(\w+)(?:\.\.(\w+))?\s*; Alphabetic ", line)
        if not match:
            continue
        first, last = int(match[1], 16), int(match[2] or match[1], 16)
        if last > 0xFFFF:
            break
        if ranges and ranges[-1][1] == first - 1:
            ranges[-1][1] = last
        else:
            ranges.append([first, last])
    print("constexpr TLetterRange kLetters[] = {")
    for start in range(0, len(ranges), 6):
        print("    " + " ".join(f"{{0x{first:04X}, 0x{last:04X}}}," for first, last in ranges[start:start + 6]))
    print("};")


def main():
    lower, upper = {}, {}
    for line in open(UNICODE + "UnicodeData.txt", encoding="ascii"):
        fields = line.split(";")
        unit = int(fields[0], 16)
        for mapping, field in ((upper, fields[12]), (lower, fields[13])):
            if field and unit <= 0xFFFF and int(field, 16) <= 0xFFFF:
                mapping[unit] = int(field, 16)
    print("// Made by tools/char_ranges.py. Case: first unit, last unit, step, what to add for the other case.")
    print_case("kToLower", lower)
    print_case("kToUpper", upper)
    print_letters()


if __name__ == "__main__":
    sys.stdout.reconfigure(encoding="utf-8")
    main()
