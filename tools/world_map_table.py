#!/usr/bin/env python3
"""Writes the table of the earth that the sample world map is made from.

    npm pack world-atlas; apt-get download python3-geopandas          unpack both
    cmake --build build/dev --target simplify_lines
    tools/world_map_table.py ATLAS CITIES > tests/support/WorldMapTable.inc

ATLAS is countries-10m.json, CITIES naturalearth_cities.shp. See tests/support/WorldMapTable.md for the sources.
"""
import json
import math
import re
import struct
import subprocess
import sys

ROWS = "Engine/MapRes/WorldMap/CountryRows.inc"
CODES = "/usr/share/iso-codes/json/iso_3166-1.json"
CITY_NAMES = "/var/lib/dpkg/info/tzdata.templates"
SIMPLIFY = "build/dev/simplify_lines"
UNITS = 100000  # map units in a degree

# Lands that the atlas counts as parts of others, or the country table does: by name or code.
PARTS = {"Kosovo": "KOS", "COD": "ZAR", "CUW": "ANT", "SXM": "ANT", "SSD": "SDN", "ALA": "FIN", "GGY": "GBR",
         "JEY": "GBR", "IMN": "GBR", "Somaliland": "SOM", "N. Cyprus": "CYP", "Cyprus U.N. Buffer Zone": "CYP",
         "Akrotiri": "CYP", "Dhekelia": "CYP", "Siachen Glacier": "IND", "Baikonur": "KAZ",
         "USNB Guantanamo Bay": "CUB", "Coral Sea Is.": "AUS"}
# Pieces that stand in the atlas with a far country: code, then west, south, east and north of where they lie.
PIECES = {"FRA": [("GUF", -55, 2, -51, 6), ("GLP", -62, 15.8, -60.9, 16.6), ("MTQ", -61.3, 14.3, -60.7, 15),
                  ("REU", 55, -21.5, 56, -20.8), ("MYT", 44.9, -13.1, 45.4, -12.5)],
          "NOR": [("SJM", 10, 74, 35, 81), ("SJM", -10, 70, -7, 72), ("BVT", 3, -55, 4, -54)],
          "NLD": [("ANT", -70, 11, -62, 19)],
          "NZL": [("TKL", -173, -10, -171, -8)],
          "Indian Ocean Ter.": [("CXR", 105, -11, 106, -10), ("CCK", 96, -13, 97, -11)],
          "PSE": [("80", 34, 31, 34.7, 32), ("238", 34.8, 31, 36, 33)]}


def read_rows():
    """The row of each code, the first where it stands twice."""
    rows = {}
    for row, line in enumerate(re.findall(r'^\{(".*)', open(ROWS, encoding="utf-8").read(), re.M)):
        rows.setdefault(re.match(r'"[^"]*", "(\w*)"', line)[1], row)
    rows["ISR"] = 105
    return rows


class Atlas:
    """Countries as rings of arcs that neighbours share."""

    def __init__(self, path, rows):
        topology = json.load(open(path))
        scale, start = topology["transform"]["scale"], topology["transform"]["translate"]
        self.arcs = [self.decode(arc, scale, start) for arc in topology["arcs"]]
        self.rings = []  # (row of the country, arcs, area in square degrees at the equator)
        codes = {e["numeric"]: e["alpha_3"] for e in json.load(open(CODES))["3166-1"]}
        for country in topology["objects"]["countries"]["geometries"]:
            name = codes.get(country.get("id"), country["properties"]["name"])
            polygons = country["arcs"] if country["type"] == "MultiPolygon" else [country["arcs"]]
            for polygon in polygons:
                row = self.find_row(name, polygon[0], rows)
                if row is not None:
                    self.rings.append((row, polygon[0], abs(area(self.points(polygon[0])))))

    @staticmethod
    def decode(arc, scale, start):
        x = y = 0
        points = []
        for dx, dy in arc:
            x, y = x + dx, y + dy
            points.append((round((x * scale[0] + start[0]) * UNITS), round((y * scale[1] + start[1]) * UNITS)))
        return points

    def find_row(self, name, ring, rows):
        x, y = (c / UNITS for c in self.points(ring)[0])
        for code, west, south, east, north in PIECES.get(name, []):
            if west <= x <= east and south <= y <= north:
                return int(code) if code.isdigit() else rows[code]
        return rows.get(PARTS.get(name, name))

    def points(self, ring):
        points = []
        for arc in ring:
            piece = self.arcs[arc] if arc >= 0 else self.arcs[~arc][::-1]
            points += piece[1:] if points else piece
        return points


def area(points):
    """Of a ring, in square degrees as they are at the equator."""
    doubled = 0
    for (x1, y1), (x2, y2) in zip(points, points[1:]):
        doubled += (x1 * y2 - x2 * y1) * math.cos(math.radians((y1 + y2) / 2 / UNITS))
    return doubled / 2 / UNITS ** 2
