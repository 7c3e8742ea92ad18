#!/usr/bin/env python3
"""Writes the table of the earth that the sample world map is made from.

    npm pack world-atlas; apt-get download python3-geopandas          and unpack both
    cmake --preset dev && cmake --build build/dev --target simplify_lines
    tools/world_map_table.py .../countries-10m.json .../naturalearth_cities.shp > sample/card/earth.tsv
"""
import collections
import json
import math
import re
import struct
import subprocess
import sys
import unicodedata

ROWS = "Engine/MapRes/WorldMap/Data/CountryRows.inc"
CODES = "/usr/share/iso-codes/json/iso_3166-1.json"
CITY_NAMES = "/var/lib/dpkg/info/tzdata.templates"
SIMPLIFY = "build/dev/simplify_lines"
UNITS = 100000  # map units in a degree
TURN = 360 * UNITS
POLE = -90 * UNITS
REACH = 2 * UNITS  # how far a city may lie off its country, as the atlas draws it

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
          "RUS": [("UKR", 32, 44, 36.7, 46.3)],  # Crimea, as ISO 3166 has it
          "PSE": [("80", 34, 31, 34.7, 32), ("238", 34.8, 31, 36, 33)]}


def read_rows():
    """The row of each code, the first where it stands twice."""
    rows = {}
    for row, line in enumerate(re.findall(r'^\{(".*)', open(ROWS, encoding="utf-8").read(), re.M)):
        rows.setdefault(re.match(r'"[^"]*", "(\w*)"', line)[1], row)
    rows["ISR"] = 105
    return rows


# Sizes are in square degrees as they are at the equator.
Ring = collections.namedtuple("Ring", "country arcs size box")


def near(x, other):
    """The same longitude in the turn that lies next to another one."""
    return x - round((x - other) / TURN) * TURN


class Atlas:
    """Countries as rings of arcs that neighbours share. Across the 180th meridian longitudes go on beyond 180 degrees."""

    def __init__(self, path, rows):
        topology = json.load(open(path))
        scale, start = topology["transform"]["scale"], topology["transform"]["translate"]
        self.arcs = [self.decode(arc, scale, start) for arc in topology["arcs"]]
        self.rings = []
        # The one inland sea that the countries leave out: the largest hole in the land.
        land = topology["objects"]["land"]
        holes = [ring for polygons in self.polygons(land) for ring in polygons[1:]]
        self.caspian = max(holes, key=lambda ring: abs(area(self.points(ring))))
        codes = {e["numeric"]: e["alpha_3"] for e in json.load(open(CODES))["3166-1"]}
        for country in topology["objects"]["countries"]["geometries"]:
            name = codes.get(country.get("id"), country["properties"]["name"])
            for polygon in self.polygons(country):
                row = self.find_row(name, polygon[0], rows)
                if row is not None:
                    ring = self.close(polygon[0])
                    points = self.points(ring)
                    xs, ys = zip(*points)
                    self.rings.append(Ring(row, ring, abs(area(points)), (min(xs), min(ys), max(xs), max(ys))))

    @staticmethod
    def decode(arc, scale, start):
        x = y = 0
        points = []
        for dx, dy in arc:
            x, y = x + dx, y + dy
            longitude, latitude = round((x * scale[0] + start[0]) * UNITS), round((y * scale[1] + start[1]) * UNITS)
            points.append((near(longitude, points[-1][0]) if points else longitude, latitude))
        return points

    @classmethod
    def polygons(cls, geometry):
        if geometry["type"] == "GeometryCollection":
            return [p for part in geometry["geometries"] for p in cls.polygons(part)]
        return geometry["arcs"] if geometry["type"] == "MultiPolygon" else [geometry["arcs"]]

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
            shift = near(piece[0][0], points[-1][0]) - piece[0][0] if points else 0
            points += [(x + shift, y) for x, y in (piece[1:] if points else piece)]
        return points

    def close(self, ring):
        """A ring that runs round the earth goes back along the pole."""
        points = self.points(ring)
        (x1, y1), (x2, y2) = points[0], points[-1]
        if x1 == x2:
            return ring
        self.arcs.append([(x2, y2), (x2, POLE), (x1, POLE), (x1, y1)])
        return [*ring, len(self.arcs) - 1]

    def find_land(self, x, y):
        """The country of a point, or the nearest one."""
        lands = []
        for ring in self.rings:
            west, south, east, north = ring.box
            across = near(x, (west + east) / 2)
            if west - REACH < across < east + REACH and south - REACH < y < north + REACH:
                lands.append((self.distance(ring.arcs, across, y), ring.size, ring.country))
        return min(lands)[2]

    def distance(self, ring, x, y):
        points = self.points(ring)
        inside = False
        for (x1, y1), (x2, y2) in zip(points, points[1:]):
            inside ^= (y1 > y) != (y2 > y) and x < (x2 - x1) * (y - y1) / (y2 - y1) + x1
        return 0 if inside else min(math.hypot(px - x, py - y) for px, py in points)


def area(points):
    """Of a ring, in square degrees as they are at the equator."""
    doubled = 0
    for (x1, y1), (x2, y2) in zip(points, points[1:]):
        doubled += (x1 * y2 - x2 * y1) * math.cos(math.radians((y1 + y2) / 2 / UNITS))
    return doubled / 2 / UNITS ** 2


# ---- Lands and lakes

SMALLEST = 0.12  # square degrees: islands below it are left out, unless they are much of their country
FINEST = 0.008  # degrees that a line may be off
TOWN = (7.2, 46.86)
STEP = 100  # map units in which the table counts


class Lines:
    """The arcs of the atlas with fewer points, as the table lists them."""

    def __init__(self, atlas, tolerances):
        self.numbers = {arc: number for number, arc in enumerate(sorted(tolerances))}
        text = "\n".join(f"{tolerances[arc] * UNITS} " + " ".join(f"{x} {y}" for x, y in atlas.arcs[arc])
                         for arc in self.numbers)
        simplified = subprocess.run([SIMPLIFY], input=text, capture_output=True, text=True, check=True).stdout
        self.lines = [[round(int(v) / STEP) for v in line.split()] for line in simplified.splitlines()]

    def refer(self, ring):
        """The numbers of the lines; "-1" is line 0 backward."""
        return " ".join(str(self.numbers[arc] if arc >= 0 else ~self.numbers[~arc]) for arc in ring)


def print_row(*columns):
    print(*columns, sep="\t")


def print_line(values):
    """The first point, then the way from each point to the next."""
    print_row("line", " ".join(str(v - values[i - 2] if i > 1 else v) for i, v in enumerate(values)))


def print_areas(atlas):
    largest = collections.Counter()
    for ring in atlas.rings:
        largest[ring.country] = max(largest[ring.country], ring.size)
    rings = sorted((r for r in atlas.rings if r.size >= min(SMALLEST, largest[r.country] / 10)), key=lambda r: r.size)
    # What belongs to a small land is drawn more finely.
    tolerances = {}
    for ring in rings:
        for arc in ring.arcs:
            tolerances.setdefault(max(arc, ~arc), max(FINEST, min(0.2, math.sqrt(ring.size) / 50)))
    # So is what lies near the sample town.
    for arc in tolerances:
        away = min(math.hypot(x / UNITS - TOWN[0], y / UNITS - TOWN[1]) for x, y in atlas.arcs[arc])
        tolerances[arc] = min(tolerances[arc], max(FINEST, away / 250))

    lines = Lines(atlas, tolerances)
    for line in lines.lines:
        print_line(line)
    for ring in rings:
        print_row("land", ring.country, lines.refer(ring.arcs))
    print_row("lake", lines.refer(atlas.caspian), *CASPIAN.split("|"))
    for number, (names, outline) in enumerate(LAKES.items(), len(lines.lines)):
        points = [round(float(value) * UNITS / STEP) for value in outline.split()]
        print_line(points + points[:2])
        print_row("lake", number, *names.split("|"))


CASPIAN = "Caspian Sea|Kaspisches Meer|Mer Caspienne|Каспийское море|بحر قزوين"

# Roughly, by hand: longitude and latitude. None lies in the sample region, which has a landscape of its own.
LAKES = {
    "Lake Victoria|Victoriasee|Lac Victoria|Виктория|بحيرة فيكتوريا":
        "31.7 -0.4 31.7 -1.0 31.8 -1.8 32.1 -2.5 32.9 -2.4 33.6 -2.1 33.9 -1.2 34.3 -0.4 34.1 0.1 33.4 0.4 32.6 0.1",
    "Lake Tanganyika|Tanganjikasee|Lac Tanganyika|Танганьика|بحيرة تنجانيقا":
        "29.2 -3.4 29.1 -4.4 29.2 -5.6 29.6 -6.4 30.2 -7.2 30.6 -8.6 31.2 -8.7 30.8 -7.9 30.3 -6.5 29.7 -5.4 29.4 -4.4",
    "Lake Superior|Oberer See|Lac Supérieur|Верхнее|بحيرة سوبيريور":
        "-92.0 46.7 -90.9 46.9 -89.6 46.8 -88.4 47.3 -87.4 46.5 -85.9 46.7 -84.6 46.5 -84.7 46.9 -85.0 47.9 -86.4 48.7 "
        "-88.2 48.8 -89.2 48.4 -90.6 47.6",
    "Lake Michigan|Michigansee|Lac Michigan|Мичиган|بحيرة ميشيغان":
        "-87.5 41.7 -86.8 41.8 -86.2 42.7 -86.5 43.7 -86.1 44.7 -85.3 45.3 -85.3 45.9 -86.6 45.8 -87.4 44.9 -87.7 43.8 "
        "-87.8 42.6",
    "Lake Huron|Huronsee|Lac Huron|Гурон|بحيرة هورون":
        "-82.5 43.0 -81.7 43.4 -81.6 44.3 -81.3 45.2 -80.2 44.5 -80.1 44.9 -80.8 45.9 -82.0 46.1 -83.6 46.0 -84.5 45.8 "
        "-83.4 45.0 -83.4 43.9 -82.7 43.9",
    "Lake Baikal|Baikalsee|Lac Baïkal|Байкал|بحيرة بايكال":
        "103.7 51.6 104.6 51.5 105.9 51.9 106.9 52.6 108.2 53.2 109.3 54.2 109.9 55.7 109.2 55.7 108.6 54.6 107.0 53.4 "
        "105.6 52.4",
    "Lake Ladoga|Ladogasee|Lac Ladoga|Ладожское озеро|بحيرة لادوغا":
        "31.0 60.0 32.0 60.2 32.9 60.2 32.8 61.0 31.4 61.6 30.2 61.4 30.0 60.9 30.8 60.6",
    "Lake Erie|Eriesee|Lac Érié|Эри|بحيرة إيري":
        "-83.4 41.7 -82.5 41.4 -81.7 41.5 -80.1 42.1 -78.9 42.8 -80.2 42.8 -80.4 42.6 -81.3 42.6 -82.5 42.0 -83.1 42.05",
    "Lake Ontario|Ontariosee|Lac Ontario|Онтарио|بحيرة أونتاريو":
        "-79.8 43.3 -79.3 43.2 -78.4 43.4 -77.0 43.3 -76.2 43.5 -76.3 44.1 -77.1 43.9 -77.8 44.0 -79.2 43.8",
    "Lake Geneva|Genfersee|Lac Léman|Женевское озеро|بحيرة جنيف":
        "6.15 46.21 6.19 46.24 6.24 46.30 6.30 46.37 6.35 46.37 6.39 46.34 6.48 46.38 6.52 46.40 6.70 46.41 6.81 46.39 "
        "6.92 46.40 6.91 46.43 6.84 46.46 6.73 46.49 6.62 46.51 6.53 46.52 6.46 46.48 6.34 46.46 6.24 46.38 6.17 46.30",
    "Lake Thun|Thunersee|Lac de Thoune|Тунское озеро|بحيرة ثون":
        "7.63 46.74 7.64 46.71 7.69 46.69 7.73 46.66 7.82 46.66 7.81 46.68 7.74 46.69 7.70 46.72",
    "Lake Brienz|Brienzersee|Lac de Brienz|Бриенцское озеро|بحيرة برينز":
        "7.89 46.69 7.96 46.71 8.05 46.74 8.02 46.76 7.96 46.74 7.90 46.71",
    "Lake Lucerne|Vierwaldstättersee|Lac des Quatre-Cantons|Фирвальдштетское озеро|بحيرة لوسيرن":
        "8.31 47.05 8.34 47.02 8.32 46.98 8.37 47.00 8.45 47.01 8.42 46.98 8.50 46.97 8.59 46.98 8.59 46.90 8.62 46.90 "
        "8.61 46.99 8.52 47.00 8.48 47.01 8.42 47.03 8.38 47.04 8.44 47.08 8.36 47.04",
    "Lake Zurich|Zürichsee|Lac de Zurich|Цюрихское озеро|بحيرة زيورخ":
        "8.54 47.36 8.55 47.31 8.60 47.26 8.70 47.21 8.80 47.20 8.94 47.21 8.81 47.23 8.72 47.24 8.63 47.27 8.58 47.32",
    "Lake Constance|Bodensee|Lac de Constance|Боденское озеро|بحيرة كونستانس":
        "9.04 47.81 9.18 47.72 9.21 47.67 9.18 47.65 9.38 47.57 9.49 47.48 9.60 47.50 9.74 47.50 9.72 47.55 9.59 47.59 "
        "9.48 47.65 9.36 47.66 9.27 47.69 9.16 47.77",
    "Lake Maggiore|Langensee|Lac Majeur|Лаго-Маджоре|بحيرة ماجوري":
        "8.60 45.73 8.58 45.79 8.62 45.83 8.60 45.90 8.73 46.00 8.74 46.09 8.86 46.15 8.85 46.17 8.80 46.17 8.70 46.11 "
        "8.69 46.02 8.57 45.93 8.50 45.92 8.57 45.86 8.55 45.77",
    "Lake Garda|Gardasee|Lac de Garde|Гарда|بحيرة غاردا":
        "10.54 45.47 10.69 45.44 10.73 45.50 10.68 45.58 10.77 45.71 10.87 45.87 10.84 45.88 10.76 45.76 10.66 45.67 "
        "10.55 45.61 10.57 45.56 10.52 45.51",
}

# Where the name stands.
SEAS = {
    "Pacific Ocean|Pazifischer Ozean|Océan Pacifique|Тихий океан|المحيط الهادئ": (-130, -10),
    "Atlantic Ocean|Atlantischer Ozean|Océan Atlantique|Атлантический океан|المحيط الأطلسي": (-40, 28),
    "Indian Ocean|Indischer Ozean|Océan Indien|Индийский океан|المحيط الهندي": (80, -20),
    "Arctic Ocean|Arktischer Ozean|Océan Arctique|Северный Ледовитый океан|المحيط المتجمد الشمالي": (0, 83),
    "Southern Ocean|Südlicher Ozean|Océan Austral|Южный океан|المحيط الجنوبي": (10, -62),
    "Mediterranean Sea|Mittelmeer|Mer Méditerranée|Средиземное море|البحر الأبيض المتوسط": (18, 35),
    "Black Sea|Schwarzes Meer|Mer Noire|Чёрное море|البحر الأسود": (34.5, 43.2),
    "Baltic Sea|Ostsee|Mer Baltique|Балтийское море|بحر البلطيق": (19.5, 57),
    "North Sea|Nordsee|Mer du Nord|Северное море|بحر الشمال": (3, 56),
    "Norwegian Sea|Europäisches Nordmeer|Mer de Norvège|Норвежское море|البحر النرويجي": (2, 67),
    "Caribbean Sea|Karibisches Meer|Mer des Caraïbes|Карибское море|البحر الكاريبي": (-75, 15),
    "Gulf of Mexico|Golf von Mexiko|Golfe du Mexique|Мексиканский залив|خليج المكسيك": (-91, 25),
    "Hudson Bay|Hudson Bay|Baie d'Hudson|Гудзонов залив|خليج هدسون": (-85, 60),
    "Red Sea|Rotes Meer|Mer Rouge|Красное море|البحر الأحمر": (38, 20.5),
    "Arabian Sea|Arabisches Meer|Mer d'Arabie|Аравийское море|بحر العرب": (64, 15),
    "Bay of Bengal|Golf von Bengalen|Golfe du Bengale|Бенгальский залив|خليج البنغال": (88, 14),
    "South China Sea|Südchinesisches Meer|Mer de Chine méridionale|Южно-Китайское море|بحر الصين الجنوبي": (114, 13),
    "Sea of Japan|Japanisches Meer|Mer du Japon|Японское море|بحر اليابان": (134.8, 40),
    "Bering Sea|Beringmeer|Mer de Béring|Берингово море|بحر بيرنغ": (-177, 58),
    "Coral Sea|Korallenmeer|Mer de Corail|Коралловое море|بحر المرجان": (155, -16),
    "Tasman Sea|Tasmansee|Mer de Tasman|Тасманово море|بحر تسمان": (160, -38),
}


def print_seas():
    for names, place in SEAS.items():
        print_row("sea", *(round(v * UNITS / STEP) for v in place), *names.split("|"))


# ---- Cities

# In thousands. All others have half a million.
PEOPLE = {"Tokyo": 37000, "New Delhi": 28500, "Shanghai": 26300, "São Paulo": 21800, "Mexico City": 21700,
          "Cairo": 20500, "Mumbai": 20200, "Beijing": 20000, "Dhaka": 20300, "Osaka": 19200, "New York": 18800,
          "Kolkata": 14800, "Buenos Aires": 15100, "Istanbul": 15000, "Lagos": 13900, "Rio de Janeiro": 13400,
          "Kinshasa": 13700, "Manila": 13700, "Los Angeles": 12400, "Moscow": 12500, "Bengaluru": 11900,
          "Paris": 11000, "Bogota": 10800, "Jakarta": 10600, "Lima": 10500, "Bangkok": 10400, "Seoul": 10000,
          "London": 9200, "Tehran": 9000, "Chicago": 8900, "Chengdu": 8800, "Luanda": 8000, "Hong Kong": 7500,
          "Baghdad": 7000, "Riyadh": 7000, "Santiago": 6800, "Madrid": 6600, "Toronto": 6100, "Houston": 6200,
          "Singapore": 5900, "Johannesburg": 5600, "Atlanta": 5700, "Dar es Salaam": 6400, "Miami": 6100,
          "Khartoum": 5700, "Sydney": 4900, "Melbourne": 4900, "Abidjan": 5000, "Washington": 5300, "Cape Town": 4500,
          "Berlin": 3600, "Rome": 4200, "Athens": 3200, "Nairobi": 4600, "Ankara": 5100, "Addis Ababa": 4600,
          "Hanoi": 4500, "Kabul": 4100, "Kyiv": 3000, "Vienna": 1900, "Warsaw": 1800, "Budapest": 1800,
          "Stockholm": 1600, "Lisbon": 2900, "Casablanca": 3700, "Algiers": 2700, "Havana": 2100, "Caracas": 2900}
NO_CAPITALS = ("Lobamba, The Hague, Baguio, Kyoto, Bloemfontein, Valparaíso, Cotonou, Hargeisa, La Paz, Dar es Salaam, "
               "Tel Aviv, Abidjan, Yangon, San Francisco, Denver, Houston, Miami, Atlanta, Chicago, Dubai, Geneva, "
               "Johannesburg, Casablanca, Monterrey, Ürümqi, Chengdu, Osaka, Bengaluru, Vancouver, Toronto, Melbourne, "
               "Auckland, Los Angeles, New York, Istanbul, Cape Town, Lagos, Shanghai, Mumbai, Kolkata, Sydney, "
               "Rio de Janeiro, São Paulo, Hong Kong, Bir Lehlou, Putrajaya, Colombo").split(", ")

# English, German, French and Russian names stand in the time zone data; these do not.
NAMES = {"Beijing": "Peking|Pékin|Пекин|بكين", "New Delhi": "Neu-Delhi|New Delhi|Нью-Дели|نيودلهي",
         "Ankara": "Ankara|Ankara|Анкара|أنقرة", "Washington": "Washington|Washington|Вашингтон|واشنطن",
         "Ottawa": "Ottawa|Ottawa|Оттава|أوتاوا", "Brasília": "Brasília|Brasilia|Бразилиа|برازيليا",
         "Bern": "Bern|Berne|Берн|برن", "Rabat": "Rabat|Rabat|Рабат|الرباط",
         "Abu Dhabi": "Abu Dhabi|Abou Dabi|Абу-Даби|أبو ظبي", "Mumbai": "Mumbai|Bombay|Мумбаи|مومباي",
         "Rio de Janeiro": "Rio de Janeiro|Rio de Janeiro|Рио-де-Жанейро|ريو دي جانيرو",
         "Geneva": "Genf|Genève|Женева|جنيف", "Cape Town": "Kapstadt|Le Cap|Кейптаун|كيب تاون",
         "Hanoi": "Hanoi|Hanoï|Ханой|هانوي", "Osaka": "Osaka|Osaka|Осака|أوساكا",
         "The Hague": "Den Haag|La Haye|Гаага|لاهاي",
         "Vatican City": "Vatikanstadt|Cité du Vatican|Ватикан|مدينة الفاتيكان"}
ARABIC = {"Cairo": "القاهرة", "Berlin": "برلين", "Paris": "باريس", "London": "لندن", "Rome": "روما", "Madrid": "مدريد",
          "Moscow": "موسكو", "Tokyo": "طوكيو", "Athens": "أثينا", "Vienna": "فيينا", "Baghdad": "بغداد",
          "Damascus": "دمشق", "Beirut": "بيروت", "Amman": "عمّان", "Jerusalem": "القدس", "Riyadh": "الرياض",
          "Khartoum": "الخرطوم", "Tripoli": "طرابلس", "Tunis": "تونس", "Algiers": "الجزائر",
          "Casablanca": "الدار البيضاء", "Istanbul": "إسطنبول", "New York": "نيويورك", "Sydney": "سيدني",
          "Lisbon": "لشبونة", "Budapest": "بودابست", "Prague": "براغ", "Warsaw": "وارسو", "Tehran": "طهران"}
# The atlas writes these otherwise, or in letters that it lacks.
SPELLINGS = {"Chi?in?u": "Chisinau", "?saka": "Osaka", "København": "Copenhagen", "Washington,  D.C.": "Washington"}


def read_cities(path):
    """Name, longitude and latitude of each."""
    table, shapes = open(path[:-3] + "dbf", "rb").read(), open(path, "rb").read()
    count, start, width = struct.unpack("<IHH", table[4:12])
    for i in range(count):
        name = table[start + i * width + 1:start + (i + 1) * width].decode("latin-1").strip()
        yield (SPELLINGS.get(name, name), *struct.unpack("<2d", shapes[112 + i * 28:128 + i * 28]))


def read_translations():
    """German, French and Russian names by the English one without its accents."""
    translations = {}
    for template in open(CITY_NAMES, encoding="utf-8").read().split("\n\n"):
        if "tzdata/Zones/" not in template:
            continue
        lists = [re.search(f"^Choices{language}: (.*)$", template, re.M)
                 for language in ("", "-de.UTF-8", "-fr.UTF-8", "-ru.UTF-8")]
        if all(lists):
            for zone, *names in zip(*(found[1].split(", ") for found in lists)):
                translations[zone.split("/")[-1].replace("_", " ")] = [name.split("/")[-1].strip() for name in names]
    return translations


def plain(name):
    return unicodedata.normalize("NFD", name).encode("ascii", "ignore").decode()


def print_cities(atlas, path):
    translations = read_translations()
    for name, x, y in read_cities(path):
        x, y = round(x * UNITS), round(y * UNITS)
        names = NAMES[name].split("|") if name in NAMES else translations.get(plain(name), ["", "", ""])
        if len(names) == 3:
            names = [*names, ARABIC.get(name, "")]
        print_row("city", atlas.find_land(x, y), round(x / STEP), round(y / STEP), PEOPLE.get(name, 500),
                  0 if name in NO_CAPITALS else 1, name, *names)


HEAD = """\
# The earth for the sample world map. Made by tools/world_map_table.py.
#
# Outlines, places of cities: Natural Earth (public domain), through the npm package world-atlas and Debian's geopandas.
# Names of cities: the time zone database (public domain). Codes of countries: ISO 3166, as Debian's iso-codes lists them.
# Lakes but for the Caspian Sea, places of sea names, numbers of people: by hand, roughly.
#
# Numbers of places count 100 map units. A line is its first point, then the way from each point to the next. Outlines are
# lists of lines, "-1" being line 0 backward. Names are English, German, French, Russian, Arabic.
#
# line  points
# land  country  outline                     the smallest first
# lake  outline  names
# sea   x  y  names
# city  country  x  y  thousands of people  whether it is a capital  names"""


if __name__ == "__main__":
    if len(sys.argv) != 3:
        sys.exit(__doc__)
    print(HEAD)
    the_atlas = Atlas(sys.argv[1], read_rows())
    print_areas(the_atlas)
    print_seas()
    print_cities(the_atlas, sys.argv[2])
