"""Pure rules on the text of a page: finding it in an answer, its libraries, its pictures, and edits of it."""

import re

EMPTY_PICTURE = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7"

DATA_ADDRESS = re.compile(r"data:[\w.+-]+/[\w.+-]+;base64,[A-Za-z0-9+/=]{400,}")
MARK = re.compile(r"picture://(\d+)")


class KeptPictures:
    """Puts short marks in place of the pictures that a stored page carries, which would cost millions of tokens."""

    def __init__(self):
        self._addresses = []

    def hide(self, html):
        def mark(match):
            address = match.group()
            if address not in self._addresses:
                self._addresses.append(address)
            return f"picture://{self._addresses.index(address) + 1}"

        return DATA_ADDRESS.sub(mark, html)

    def put_back(self, html):
        def address(match):
            number = int(match.group(1))
            return self._addresses[number - 1] if 0 < number <= len(self._addresses) else EMPTY_PICTURE

        return MARK.sub(address, html)

    def __len__(self):
        return len(self._addresses)


def find_page(answer):
    """The page in an answer that may wrap it in talk or a code fence; None if it isn't whole."""
    start = re.search(r"<!doctype\s+html[^>]*>|<html\b", answer, re.IGNORECASE)
    ends = list(re.finditer(r"</html\s*>", answer, re.IGNORECASE))
    if not start or not ends or ends[-1].end() <= start.start():
        return None
    page = answer[start.start() : ends[-1].end()]
    if not re.match(r"<!doctype", page, re.IGNORECASE):
        page = f"<!doctype html>\n{page}"
    return page if re.search(r"<html\b", page, re.IGNORECASE) else None


# Which library an address means, in the order in which the names are to be tried.
LIBRARY_NAMES = [
    ("tailwind", r"tailwind"),
    ("reactDom", r"react-dom"),
    ("babel", r"babel"),
    ("react", r"/react[@/.]"),
    ("vue", r"/vue[@/.]|vue\.global"),
    ("ionicModule", r"ionic.*\.esm\.js"),
    ("ionicLoader", r"ionic.*\.js"),
    ("ionicStyles", r"ionic.*\.css"),
    ("bootstrap", r"bootstrap.*\.css"),
    ("fontAwesome", r"font-?awesome|fontawesome"),
]

EXTERNAL = re.compile(
    r"""<script\b(?=[^>]*\ssrc\s*=)[^>]*>\s*</script\s*>|<link\b(?=[^>]*\shref\s*=)[^>]*>""", re.IGNORECASE
)
ADDRESS = re.compile(r"""\s(?:src|href)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))""", re.IGNORECASE)

ICON_CLASS = re.compile(r"\bfa[srb]? fa-")


def tag_of(library):
    address, kind = library["address"], library["kind"]
    if kind == "style":
        return f'<link rel="stylesheet" href="{address}">'
    return f'<script type="module" src="{address}"></script>' if kind == "module" else f'<script src="{address}"></script>'


def with_own_libraries(html, libraries, earlier=""):
    """
    The page with exactly its stack's library files. Previews load no others, so a version that the model remembers from
    elsewhere would leave the page blank. Whatever an earlier page of the user's own had loaded stays.
    """
    found = set()

    def settle(match):
        tag = match.group()
        address = next((value for value in ADDRESS.search(tag).groups() if value), "")
        if tag in earlier or address.startswith("data:"):
            return tag
        name = next((name for name, form in LIBRARY_NAMES if re.search(form, address, re.IGNORECASE)), None)
        if name not in libraries or name in found:
            return ""
        found.add(name)
        return tag_of(libraries[name])

    html = EXTERNAL.sub(settle, html)
    if earlier:
        return html
    if not ICON_CLASS.search(html):
        found.add("fontAwesome")
    tags = "".join(f"{tag_of(library)}\n" for name, library in libraries.items() if name not in found)
    # Before the first script, which may use them.
    place = re.search(r"<script\b|</head\s*>|<body\b|</html", html, re.IGNORECASE)
    return html[: place.start()] + tags + html[place.start() :]


SCRIPT = re.compile(r"(<script\b[^>]*>)(.*?)(</script\s*>)", re.IGNORECASE | re.DOTALL)
ASSET = re.compile(r"(?:\./|/)?assets/[\w./-]*")
REFERENCE = re.compile(r"""(["'`]\s*|url\(\s*)(?:\./|/)?(assets/[\w./-]*)""", re.IGNORECASE)


def with_whole_paths(html):
    """
    Pulls the paths of pictures out of longer texts in scripts, since only a path that is a text of its own is replaced by
    its picture: `<img src="assets/a.webp">` in a template becomes `<img src="${"assets/a.webp"}">`.
    """
    return SCRIPT.sub(lambda found: found[1] + _split_texts(found[2], "babel" in found[1]) + found[3], html)


TOKEN = re.compile(
    r"""//[^\n]*|/\*.*?\*/|"(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|`(?:\\.|[^`\\])*`""", re.DOTALL
)


def _split_texts(script, is_jsx):
    if "assets/" not in script:
        return script

    def split(match):
        text = match.group()
        quote = text[0]
        if quote == "/" or "assets/" not in text or ASSET.fullmatch(text[1:-1]):
            return text
        if quote == "`":
            # Inside `${…}` the path is a text of its own already.
            return re.sub(
                r"""(\$\{[^}]*\})|(?:\./|/)?(assets/[\w-]+\.webp)""",
                lambda found: found[1] or f'${{"{found[2]}"}}',
                text,
            )
        pieces = re.split(r"(?:\./|/)?(assets/[\w-]+\.webp)", text[1:-1])
        joined = " + ".join(f"{quote}{piece}{quote}" for piece in pieces)
        is_attribute = is_jsx and re.search(r"\w=$", script[: match.start()])
        return f"{{{joined}}}" if is_attribute else f"({joined})"

    return TOKEN.sub(split, script)


def uses(html, path):
    """Whether the host will find the path and put the picture there."""
    name = re.escape(path)
    in_scripts = "".join(found[2] for found in SCRIPT.finditer(html))
    in_markup = SCRIPT.sub("", html)
    return bool(
        re.search(rf"""(["'`])(?:\./|/)?{name}\1""", in_scripts)
        or re.search(rf"""<img\b[^>]*\ssrc\s*=\s*["']?(?:\./|/)?{name}""", in_markup, re.IGNORECASE)
        or re.search(rf"""url\(\s*(?:["']|&quot;)?(?:\./|/)?{name}""", in_markup, re.IGNORECASE)
    )


def without_unknown_pictures(html, paths):
    """A path that names no picture of the job would make the host refuse the whole page."""
    return REFERENCE.sub(lambda found: found.group() if found[2] in paths else found[1] + EMPTY_PICTURE, html)


EDIT = re.compile(r"^<{5,} *SEARCH[^\n]*\n(.*?)\n?^={5,}[^\n]*\n(.*?)\n?^>{5,} *REPLACE", re.DOTALL | re.MULTILINE)


def apply_edits(html, answer):
    """The page after the edits in an answer, and how many of them have no place, or more than one."""
    missed = 0
    for search, replacement in EDIT.findall(answer):
        place = _find(html, search)
        if place is None:
            missed += 1
        else:
            html = html[: place[0]] + replacement + html[place[1] :]
    return html, missed


def has_edits(answer):
    return EDIT.search(answer) is not None


def _find(html, search):
    """Where the text is, unless it occurs twice; models lose indentation, so white space may differ."""
    for form in (re.escape(search), r"\s+".join(map(re.escape, search.split()))):
        # Looked for at each place, since two of them may overlap, as of two lines among three that are the same.
        places = [match.span(1) for match in re.finditer(f"(?=({form}))", html)] if search.strip() else []
        if places:
            return places[0] if len(places) == 1 else None
    return None
