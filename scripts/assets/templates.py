"""Draws the pictures of the graphic templates into public/assets/templates: python3 scripts/assets/templates.py

Needs Debian's python3-fonttools and python3-brotli. Each poster has the measures, colours and texts of its template. The
letters become outlines, because a picture can't load fonts.
"""

from pathlib import Path

from fontTools.pens.svgPathPen import SVGPathPen
from fontTools.pens.transformPen import TransformPen
from fontTools.ttLib import TTFont

public = Path(__file__).resolve().parents[2] / "public"
VIDEO = dict(x=5.4, y=108.8, width=169.2, height=95.2)
LEFT, TOP, RIGHT = 11.7, 216, 168.3  # the caption card

fonts = {
    "gothic": TTFont(public / "../node_modules/pretendard/dist/web/variable/woff2/PretendardVariable.woff2"),
    "serif": TTFont(public / "fonts/text-serif.woff2"),
}


def tag(name, **attributes):
    written = " ".join(f'{key.replace("_", "-")}="{value}"' for key, value in attributes.items())
    return f"<{name} {written}/>"


def box(x, y, width, height, fill, **more):
    return tag("rect", x=x, y=y, width=width, height=height, fill=fill, **more)


def disc(cx, cy, r, fill, **more):
    return tag("circle", cx=cx, cy=cy, r=r, fill=fill, **more)


def line(d, color, width=1, **more):
    return tag("path", d=d, fill="none", stroke=color, stroke_width=width, stroke_linecap="round", **more)


def area(d, fill, **more):
    return tag("path", d=d, fill=fill, **more)


def backdrop(fill="url(#sky)"):
    return tag("rect", **VIDEO, fill=fill)


def text(words, x, y, size, fill, font="gothic", weight=800, align="left", **more):
    """Words as one path; `y` is their baseline."""
    face = fonts[font]
    glyphs = face.getGlyphSet(location={"wght": weight})
    names = [face.getBestCmap()[ord(letter)] for letter in words]
    scale = size / face["head"].unitsPerEm
    steps = [glyphs[name].width * scale - 0.02 * size for name in names]
    x -= sum(steps) if align == "right" else 0
    pen = SVGPathPen(glyphs, ntos=lambda value: f"{value:.2f}".rstrip("0").rstrip("."))
    for name, step in zip(names, steps):
        glyphs[name].draw(TransformPen(pen, (scale, 0, 0, -scale, x, y)))
        x += step
    return tag("path", fill=fill, d=pen.getCommands(), **more)


def heading(first, second, ink, accent, size=16.5, font="gothic", weight=800):
    return text(first, 13.5, 63, size, ink, font, weight) + text(second, 13.5, 63 + size * 1.34, size, accent, font, weight)


def card(fill, rows, ink, height=39, border="none"):
    panel = box(LEFT, TOP, round(RIGHT - LEFT, 1), height, fill, rx=1.4, stroke=border, stroke_width=0.8)
    return panel + "".join(text(row, LEFT + 8, TOP + 16 + 13.6 * i, 10.4, ink, weight=750) for i, row in enumerate(rows))


def boat(x, y, size):
    """The paper boat of the sample films on a glow, 32 units wide."""
    folds = [
        area("M-8-6 0-18V-3z", "#ffe9cf"),
        area("M8-6 0-18V-3z", "#ffb98f"),
        area("M-16-8 0-3V3H-9z", "#ffcfa8"),
        area("M16-8 0-3V3H9z", "#dd7f5c"),
    ]
    light = disc(x, y - 5 * size, 30 * size, "url(#glow)")
    return f'{light}<g transform="translate({x} {y}) scale({size})">{"".join(folds)}</g>'


def waves(color):
    return line("M50 182h20M98 188h36M40 191h22M122 179h16M66 198h44M20 199h18M146 195h16", color, opacity=0.4)


def sky(*colors, id="sky"):
    stops = [tag("stop", offset=round(i / (len(colors) - 1), 2), stop_color=color) for i, color in enumerate(colors)]
    return f'<linearGradient id="{id}" x2="0" y2="1">{"".join(stops)}</linearGradient>'


def kinetic():
    """Words that jump, and a train that hurries past."""
    train = [box(58 + car * 42, 121, 40, 11, "#20264c", rx=2) for car in range(3)]
    panes = [box(round(61 + car * 42 + pane * 7, 1), 123.5, 4.6, 4, "#ffe2a6") for car in range(3) for pane in range(5)]
    arches = "M5 132h170v49H5z" + "".join(f"M{x} 181v-19a20 20 0 0 1 40 0v19z" for x in (16, 70, 124))
    return dict(
        ground="#101725",
        ink="#f6f8ff",
        gradients=sky("#1c2a5a", "#6a6aa8"),
        heading=[
            line("M52 58.5h61M86 93.5h60", "#284fee", 2.6),
            text("짧은", 13.5, 64, 17, "#f6f8ff"),
            text("한마디가", 51, 54, 17, "#f6f8ff"),
            text("이야기를", 13.5, 96, 17, "#a7b9ff"),
            text("바꿉니다", 85, 89, 17, "#a7b9ff"),
        ],
        scene=[
            backdrop(),
            disc(32, 121, 6, "#f6f0e2"),
            *train,
            *panes,
            area(arches, "#10142f", fill_rule="evenodd"),
            box(5, 180, 170, 25, "#141d4a"),
            boat(90, 186, 1.2),
            waves("#a7b9ff"),
        ],
        caption=[card("#284fee", ["말 한마디에", "리듬이 생겨요"], "#fff")],
    )


def fieldnote():
    """A page of a notebook with a find taped to it."""
    ruled = "".join(f"M0 {y}h180" for y in range(23, 320, 15))
    return dict(
        ground="#f4efe5",
        ink="#273830",
        gradients=sky("#a9cdb9", "#f3dcb8"),
        heading=[
            line(ruled, "#273830", 0.5, opacity=0.15),
            line("M8 0v320", "#9a4f30", 0.6, opacity=0.4),
            heading("오늘 발견한", "작은 이야기", "#273830", "#9a4f30", 16, "serif", 700),
        ],
        scene=[
            backdrop(),
            disc(142, 136, 13, "#fff6dc", opacity=0.8),
            area("M0 104q74 6 92 44-56-2-92-26z", "#5f9f6c"),
            area("M0 104q74 6 92 44-50-22-92-34z", "#8cc584"),
            area("M92 147c11 12 18 20 18 30a18 18 0 0 1-36 0c0-10 7-18 18-30z", "#eefaf2", opacity=0.85),
            boat(92, 184, 0.75),
        ],
        caption=[
            box(72, 102.5, 36, 12, "#e0bd8c", opacity=0.85, transform="rotate(-4 90 108)"),
            card("#fffaf0", ["풀잎 끝에 맺힌", "불빛 하나"], "#2f3d33", border="#d6c8ac"),
            box(LEFT, TOP, 1.6, 39, "#9a4f30"),
        ],
    )


def editorial():
    """A cover with its number."""
    return dict(
        ground="#181923",
        ink="#f6f2ff",
        gradients=sky("#5c4a86", "#c98aa0", "#f3b993"),
        heading=[
            text("01", 167, 100, 78, "#c4b3f2", "serif", 700, "right", opacity=0.2),
            line("M13.5 37h153", "#c4b3f2", 0.7),
            text("작은 장면", 13.5, 31, 6.6, "#c4b3f2", weight=600),
            text("No. 01", 166.5, 31, 6.6, "#c4b3f2", weight=600, align="right"),
            text("지금 주목할", 13.5, 66, 14, "#f6f2ff", "serif", 700),
            text("한 장면", 13.5, 91, 21, "#c4b3f2", "serif", 700),
        ],
        scene=[
            backdrop(),
            disc(90, 156, 31, "#fff0d8"),
            box(5, 166, 170, 39, "#4b3b70"),
            line("M62 169h56M70 174h40M76 197h28", "#ffe3bd", 1.6, opacity=0.7),
            boat(90, 186, 1.3),
            waves("#e3dbf3"),
        ],
        caption=[card("#e3dbf3", ["그리고 마침내,", "바다입니다"], "#30263e")],
    )


def ticket():
    """A ticket to tear off."""
    lit = [(22, 151), (30, 151), (53, 146), (53, 156), (78, 153), (112, 147), (120, 147), (146, 154), (158, 154)]
    tear = TOP + 27
    return dict(
        ground="#251d18",
        ink="#fff2e2",
        gradients=sky("#5a4573", "#e98a72", "#ffc08a"),
        heading=[heading("오늘의 장면을", "한 장 남겨요", "#fff2e2", "#ffc28c")],
        scene=[
            backdrop(),
            area("M5 172v-27l5-5h28l4 5v-8l5-6h20l5 6v10l4-4h22l5 4v-9l5-6h22l5 6v9l5-4h36v29z", "#2d2549"),
            *[box(x, y, 4, 5.5, "#ffd38c") for x, y in lit],
            box(5, 171, 170, 34, "#3a2a4a"),
            boat(90, 187, 1.2),
            waves("#ffc28c"),
        ],
        caption=[
            card("#ffead6", ["저녁 운하, 한 장"], "#352b24", height=47, border="#c69774"),
            box(LEFT, TOP, 1.6, 47, "#a55a33"),
            disc(LEFT, tear, 4.2, "#251d18"),
            disc(RIGHT, tear, 4.2, "#251d18"),
            line(f"M{LEFT + 8} {tear}H{RIGHT - 8}", "#a55a33", 0.9, stroke_dasharray="2 3"),
            text("PASS 01", LEFT + 8, TOP + 40, 8.4, "#974725"),
            *[box(round(118 + bar * 2.1, 1), TOP + 33, round((bar % 3 + 1) * 0.45, 2), 8, "#352b24") for bar in range(20)],
        ],
    )


def split():
    """One boat, two hours of the day."""
    stars = [(102, 120), (118, 134), (162, 118), (154, 156), (108, 152)]
    return dict(
        ground="#111b2c",
        ink="#f8fafc",
        gradients=sky("#ffb48c", "#ffe6c2") + sky("#0f1a44", "#4a5aa0", id="night"),
        heading=[heading("같은 장면에서", "다른 발견", "#f8fafc", "#8db8ff")],
        scene=[
            backdrop(),
            disc(46, 136, 11, "#fff6da"),
            box(5, 171, 85, 34, "#dc8c76"),
            box(90, 108, 85, 97, "url(#night)"),
            *[box(x, y, 1.2, 1.2, "#fff") for x, y in stars],
            area("M136 126a11 11 0 1 0 11 15 9.5 9.5 0 0 1-11-15z", "#f3efe2"),
            box(90, 171, 85, 34, "#16265a"),
            boat(90, 188, 1.6),
            waves("#fff"),
            box(89.5, 108, 1, 97, "#f8fafc"),
        ],
        caption=[
            card("#edf3ff", ["낮에 보아도,", "밤에 보아도"], "#142641"),
            box(RIGHT - 4.5, TOP, 4.5, 39, "#315fd5"),
        ],
    )


def frame():
    """Everything points to one thing."""
    pads = [(24, 126, 10), (152, 122, 13), (162, 190, 9), (32, 192, 13)]
    bottom = TOP + 39
    return dict(
        ground="#0b211c",
        ink="#eff8ee",
        gradients=sky("#1d6a70", "#0d3a48"),
        heading=[heading("놓치기 아까운", "이 순간", "#eff8ee", "#d0e89b")],
        scene=[
            backdrop(),
            *[disc(x, y, r, "#3b8f63") for x, y, r in pads],
            *[disc(90, 157, r, "none", stroke="#d9fff0", stroke_width=0.8, opacity=round(10 / r, 2)) for r in (34, 46, 60)],
            area("M40 172q11-10 23-2-10 9-23 2l-7 5v-9z", "#ff9a6b"),
            area("M140 142q-11 10-23 2 10-9 23-2l7-5v9z", "#ffe9d6"),
            boat(90, 165, 1.25),
            line("M62 139v-9h9M118 139v-9h-9M62 175v9h9M118 175v9h-9", "#d0e89b", 2.2),
        ],
        caption=[
            card("#153c31", ["위에서 보니,", "혼자가 아니었네요"], "#f1f8ee"),
            line(f"M{LEFT} {TOP + 7}v-7h7M{RIGHT - 7} {TOP}h7v7M{LEFT} {bottom - 7}v7h7M{RIGHT - 7} {bottom}h7v-7", "#d0e89b", 1.3),
        ],
    )


titles = {
    kinetic: "문장 점프",
    fieldnote: "오늘의 조각",
    editorial: "매거진 01",
    ticket: "씬 티켓",
    split: "두 가지 시선",
    frame: "포커스 온",
}

target = public / "assets/templates"
target.mkdir(parents=True, exist_ok=True)
for draw, title in titles.items():
    poster = draw()
    parts = [
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 180 320">',
        f"<title>{title}</title>",
        f'<defs>{poster["gradients"]}',
        '<radialGradient id="glow"><stop stop-color="#ffb37a" stop-opacity=".6"/><stop offset="1" stop-color="#ffb37a" stop-opacity="0"/></radialGradient>',
        f'<clipPath id="video">{tag("rect", **VIDEO, rx=2.2)}</clipPath></defs>',
        box(0, 0, 180, 320, poster["ground"]),
        *poster["heading"],
        '<g clip-path="url(#video)">',
        *poster["scene"],
        "</g>",
        *poster["caption"],
        text("작은 장면, 나의 리듬", 13.5, 305, 7, poster["ink"], weight=600, opacity=0.6),
        "</svg>\n",
    ]
    (target / f"{draw.__name__}.svg").write_text("\n".join(parts))
