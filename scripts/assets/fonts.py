"""Makes public/fonts from open Korean fonts: python3 scripts/assets/fonts.py [folder with the Nanum fonts]

Needs Debian's python3-fonttools, python3-brotli, fonts-nanum and fonts-nanum-extra, and `npm install`.

The serif and the hand come in one weight each. Captions ask for 600 to 900, so every outline also gets a heavier
form, made by moving its points outwards, and the browser draws the weights between the two. The fonts' licence keeps
their names for the originals, so these carry names of their own.
"""

import math
import shutil
import sys
import unicodedata
from pathlib import Path

from fontTools.fontBuilder import FontBuilder
from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.pens.transformPen import TransformPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.subset import Options, Subsetter
from fontTools.ttLib import TTFont
from fontTools.ttLib.tables.TupleVariation import TupleVariation
from fontTools.varLib.iup import iup_delta_optimize

root = Path(__file__).resolve().parents[2]
target = root / "public/fonts"
nanum = Path(sys.argv[1] if len(sys.argv) > 1 else "/usr/share/fonts/truetype/nanum")

LATIN_AND_SIGNS = range(0x20, 0x2E80)
ACCENTED = (*range(0xC0, 0xD7), *range(0xD8, 0xF7), *range(0xF8, 0x180))
HANGUL = (*range(0x3000, 0x3040), *range(0x3130, 0x3190), *range(0xAC00, 0xD7A4), *range(0xFF00, 0xFFF0))

# The sign that stands for a combining mark, and how it is turned: across, upwards.
MARKS = {
    0x300: ("´", -1, 1), 0x301: ("´", 1, 1), 0x302: ("ˇ", 1, -1), 0x303: ("˜", 1, 1), 0x306: ("˘", 1, 1), 0x307: ("˙", 1, 1),
    0x308: ("¨", 1, 1), 0x30A: ("˚", 1, 1), 0x30B: ("˝", 1, 1), 0x30C: ("ˇ", 1, 1), 0x327: ("¸", 1, 1), 0x328: ("˛", 1, 1),
}


def add_accented(font):
    """Korean fonts have no letters with accents, and set the other letters of Europe as wide as a syllable."""
    glyphs, widths, names = font["glyf"], font["hmtx"].metrics, font.getBestCmap()
    em = font["head"].unitsPerEm
    drawings = font.getGlyphSet()

    def contours(name):
        pen = DecomposingRecordingPen(drawings)
        drawings[name].draw(pen)
        ends = [index + 1 for index, (step, _) in enumerate(pen.value) if step == "closePath"]
        return [pen.value[start:end] for start, end in zip([0, *ends], ends)]

    def middle(outline):
        """The middle of what is drawn. The hand draws its glyphs a little to the right of their own bounds."""
        across = [x for steps in outline for _, points in steps for x, _ in points]
        return (min(across) + max(across)) / 2

    def add(code, width, parts):
        pen = TTGlyphPen(None)
        for steps, placed in parts:
            for step, points in steps:
                getattr(TransformPen(pen, placed), step)(*points)
        name = f"uni{code:04X}"
        glyphs[name] = pen.glyph()
        glyphs[name].recalcBounds(glyphs)
        widths[name] = (width, glyphs[name].xMin)
        for table in font["cmap"].tables:
            if table.isUnicode():
                table.cmap[code] = name

    widest = 0.8 * (glyphs[names[ord("o")]].xMax - glyphs[names[ord("o")]].xMin)
    for code in (0xA1, 0xBF, *ACCENTED):
        if code in names and chr(code) != "ÿ":  # three dots in the serif
            glyph, side = glyphs[names[code]], round(0.04 * em)
            if widths[names[code]][0] > 0.9 * em:
                moved = (1, 0, 0, 1, side - glyph.xMin, 0)
                add(code, glyph.xMax - glyph.xMin + 2 * side, [(steps, moved) for steps in contours(names[code])])
            continue
        letter, *marks = map(ord, unicodedata.normalize("NFD", chr(code)))
        if letter not in names or len(marks) != 1 or marks[0] not in MARKS:
            continue
        mark = marks[0]
        sign, across, upwards = MARKS[mark]
        base, accent = glyphs[names[letter]], glyphs[names[ord(sign)]]
        body, top, over = contours(names[letter]), base.yMax, contours(names[ord(sign)])
        if chr(letter) in "ij" and mark < 0x327:  # without its dot
            body.sort(key=lambda steps: max(y for _, points in steps for _, y in points if points))
            top = max(y for _, points in body[0] for _, y in points)
            body = body[:1]
        across *= min(1, widest / (accent.xMax - accent.xMin))
        x = middle(body) - across * middle(over)
        y = base.yMin + 0.01 * em - accent.yMax if mark >= 0x327 else top + 0.05 * em - min(upwards * accent.yMin, upwards * accent.yMax)
        placed = (across, 0, 0, upwards, x, y)
        add(code, widths[names[letter]][0], [(steps, (1, 0, 0, 1, 0, 0)) for steps in body] + [(steps, placed) for steps in over])


def heavier(glyph, distance):
    """How far each point moves when the outline grows by `distance` on every side; a corner moves along its bisector."""
    starts = [0, *(end + 1 for end in glyph.endPtsOfContours)]
    contours = [list(glyph.coordinates[start:end]) for start, end in zip(starts, starts[1:])]
    return [move for contour in contours for move in grown(contour, distance * outward(contour, contours))]


def grown(contour, distance):
    moves = []
    for index, (x, y) in enumerate(contour):
        around = contour[index:] + contour[:index]
        before = next(((x - px, y - py) for px, py in reversed(around) if (px, py) != (x, y)), None)
        after = next(((nx - x, ny - y) for nx, ny in around if (nx, ny) != (x, y)), None)
        if before is None or after is None:
            moves.append((0, 0))
            continue
        (ax, ay), (bx, by) = unit(before), unit(after)
        cosine = ax * bx + ay * by
        if cosine < -0.94:  # a spike: its bisector would shoot far out
            moves.append((0, 0))
            continue
        reach = min(abs(distance) / (1 + cosine), math.hypot(*before), math.hypot(*after))
        reach = math.copysign(reach, distance)
        moves.append((round(-(ay + by) * reach), round((ax + bx) * reach)))
    return moves


def outward(contour, contours):
    """1 when the empty side lies left of the contour's direction, -1 when it lies right: the hand has both kinds."""
    edges = sorted(zip(contour, contour[1:] + contour[:1]), key=lambda edge: -math.dist(*edge))
    for (ax, ay), (bx, by) in edges:
        if (ax, ay) == (bx, by):
            break
        dx, dy = unit((bx - ax, by - ay))
        x, y = (ax + bx) / 2, (ay + by) / 2
        left, right = (inked(x - dy * side, y + dx * side, contours) for side in (3, -3))
        if left != right:
            return 1 if right else -1
    return 1


def inked(x, y, contours):
    turns = 0
    for contour in contours:
        for (ax, ay), (bx, by) in zip(contour, contour[1:] + contour[:1]):
            if (ay > y) != (by > y) and ax + (y - ay) * (bx - ax) / (by - ay) > x:
                turns += 1 if by > ay else -1
    return turns != 0


def unit(vector):
    length = math.hypot(*vector)
    return vector[0] / length, vector[1] / length


def make(source, file, family, weight, growth, enlarge=1.0):
    font = TTFont(nanum / source)
    options = Options(hinting=False, layout_features=["kern"], name_IDs=[0], notdef_outline=True, drop_tables=["DSIG", "vmtx", "vhea", "VORG", "BASE", "gasp"])
    subsetter = Subsetter(options)
    subsetter.populate(unicodes=[*LATIN_AND_SIGNS, *HANGUL])
    subsetter.subset(font)
    add_accented(font)

    font["head"].unitsPerEm = round(font["head"].unitsPerEm / enlarge)
    builder = FontBuilder(font=font)
    names = {"familyName": family, "styleName": "Regular", "fullName": family, "psName": family}
    builder.setupNameTable({"copyright": font["name"].getDebugName(0), **names})
    builder.setupFvar([("wght", weight, weight, 900, "Weight")], [])
    glyphs, variations = font["glyf"], {}
    for name in font.getGlyphOrder():
        glyph = glyphs[name]
        if glyph.numberOfContours < 1:
            continue
        outline, _ = glyphs._getCoordinatesAndControls(name, font["hmtx"].metrics)
        moves = [*heavier(glyph, growth), (0, 0), (0, 0), (0, 0), (0, 0)]
        moves = iup_delta_optimize(moves, list(outline), glyph.endPtsOfContours, tolerance=0.5)
        variations[name] = [TupleVariation({"wght": (0, 1, 1)}, moves)]
    builder.setupGvar(variations)
    font.flavor = "woff2"
    font.save(target / file)


def cut_accented(source):
    """The pieces in which Pretendard comes leave out most accented letters."""
    font = TTFont(source)
    options = Options(hinting=False, layout_features=["kern"], name_IDs=[0], notdef_outline=True, drop_tables=["DSIG", "gasp"])
    subsetter = Subsetter(options)
    subsetter.populate(unicodes=ACCENTED)
    subsetter.subset(font)
    names = {"familyName": "TrevaskAccents", "styleName": "Regular", "fullName": "TrevaskAccents", "psName": "TrevaskAccents"}
    FontBuilder(font=font).setupNameTable({"copyright": font["name"].getDebugName(0), **names})
    font.flavor = "woff2"
    font.save(target / "accents.woff2")


if __name__ == "__main__":
    target.mkdir(parents=True, exist_ok=True)
    pretendard = root / "node_modules/pretendard/dist"
    shutil.copyfile(pretendard / "LICENSE.txt", target / "pretendard-license.txt")
    cut_accented(pretendard / "web/variable/woff2/PretendardVariable.woff2")
    make("NanumMyeongjoExtraBold.ttf", "text-serif.woff2", "TrevaskSerif", weight=700, growth=9)
    make("NanumPen.ttf", "text-hand.woff2", "TrevaskHand", weight=400, growth=16, enlarge=1.2)
