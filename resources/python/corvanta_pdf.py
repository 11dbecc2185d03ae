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


class Unreadable(Exception):
    """The file has no content that could be given without guessing."""


def require_pdf_reader():
    """Returns the reader class, or ends the program with the marker by which the host offers to install it."""
    try:
        from pypdf import PdfReader
    except ImportError:
        sys.exit("pdf-reader-not-installed: reading PDF files needs the Python package pypdf.")
    # It reports every flaw that it works around.
    logging.getLogger("pypdf").setLevel(logging.CRITICAL)
    return PdfReader


def pdf_pages(path):
    """Returns the text of each page, empty for a page that is only a picture."""
    reader = require_pdf_reader()(path)
    if reader.is_encrypted and not reader.decrypt(""):
        raise Unreadable("The PDF is encrypted and needs a password.")
    pages = [(page.extract_text() or "").translate(PLAIN_CHARACTERS).strip() for page in reader.pages]
    if not any(pages):
        raise Unreadable("no-readable-text: the PDF has no text layer; it may be a scan.")
    return pages
