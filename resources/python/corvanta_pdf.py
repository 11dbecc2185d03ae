"""The text of PDF files. The host copies this module into each program that imports it."""

import logging
import sys
import unicodedata

sys.stdout.reconfigure(encoding="utf-8", errors="replace")
sys.stderr.reconfigure(encoding="utf-8", errors="replace")

# Fonts draw a Chinese character and its radical with one glyph, which a PDF often names by the radical. Such a text looks
# right, but no search finds it; the same goes for ligatures.
PLAIN_CHARACTERS = {
    **{code: unicodedata.normalize("NFKC", chr(code)) for code in [*range(0x2F00, 0x2FD6), *range(0xFB00, 0xFB07)]},
    **str.maketrans("⺟⺠⻄⻅⻆⻉⻋⻓⻔⻘⻙⻚⻛⻜⻝⻢⻣⻤⻥⻦⻨⻩⻬⻮⻰⻳", "母民西见角贝车长门青韦页风飞食马骨鬼鱼鸟麦黄齐齿龙龟"),
}


# Chinese documents often name a standard character map instead of bringing one, and older readers know few of them.
CHARACTER_MAPS = {
    f"/{name}-{direction}": encoding
    for direction in "HV"
    for name, encoding in {
        "GBK-EUC": "gbk",
        "GBK2K": "gb18030",
        **{f"Uni{script}-{form}": "utf-16-be" for script in ("GB", "CNS") for form in ("UCS2", "UTF16")},
    }.items()
}


class Unreadable(Exception):
    """The file has no content that could be given without guessing."""


def require_pdf_reader():
    """Returns the reader class, or ends the program with the marker by which the host offers to install it."""
    try:
        from pypdf import PdfReader, _cmap
    except ImportError:
        sys.exit("pdf-reader-not-installed: reading PDF files needs the Python package pypdf.")
    # It reports every flaw that it works around.
    logging.getLogger("pypdf").setLevel(logging.CRITICAL)
    getattr(_cmap, "_predefined_cmap", {}).update(CHARACTER_MAPS)
    return PdfReader


def without_garble(text):
    """Returns nothing for a text that is full of codes, as a font without a character map gives it."""
    codes = sum(char == "\ufffd" or unicodedata.category(char) in ("Cc", "Co") for char in text if not char.isspace())
    return "" if codes >= 3 and codes > len(text) / 10 else text


def pdf_pages(path):
    """Returns the text of each page, empty for a page that is only a picture or has no readable characters."""
    reader = require_pdf_reader()(path)
    if reader.is_encrypted and not reader.decrypt(""):
        raise Unreadable("The PDF is encrypted and needs a password.")
    texts = (without_garble(page.extract_text() or "") for page in reader.pages)
    pages = [text.translate(PLAIN_CHARACTERS).strip() for text in texts]
    if not any(pages):
        raise Unreadable("no-readable-text: the PDF may be a scan, or its fonts don't tell their characters.")
    return pages
