"""Prints a line of evidence and then the text of a PDF, DOCX, XLSX or PPTX file.

Usage: document_read.py FILE
"""

import datetime
import json
import os
import posixpath
import re
import sys
import zipfile
from xml.etree import ElementTree

from corvanta_pdf import Unreadable, pdf_pages

MAX_PART_BYTES = 200 * 1024 * 1024
MAX_SHEET_ROWS = 5000
BUILT_IN_DATE_FORMATS = {*range(14, 23), *range(27, 37), 45, 47, *range(50, 59)}


class Document:
    def __init__(self):
        self.blocks = []
        self.table_count = 0
        self.warnings = []

    def add_text(self, text):
        if text.strip():
            self.blocks.append(text.strip())

    def add_table(self, rows):
        lines = [" | ".join(" ".join(cell.split()).replace("|", "\\|") for cell in row) for row in rows]
        if lines:
            self.table_count += 1
            self.blocks.append("\n".join(f"| {line} |" for line in lines))


class Package:
    """An office file: a zip archive of XML parts that refer to each other by id."""

    def __init__(self, path):
        if not zipfile.is_zipfile(path):
            raise Unreadable("The file is encrypted, damaged or of an older office format.")
        self.archive = zipfile.ZipFile(path)

    def part(self, name):
        """Returns the part with the namespaces taken off its tags; an empty element when it is missing."""
        if name not in self.archive.namelist():
            return ElementTree.Element("missing")
        if self.archive.getinfo(name).file_size > MAX_PART_BYTES:
            raise Unreadable(f"{name} is too large to read.")
        root = ElementTree.fromstring(self.archive.read(name))
        for element in root.iter():
            element.tag = element.tag.rpartition("}")[2]
        return root

    def related(self, name):
        """Returns the names of the parts to which a part refers, by id."""
        folder, base = posixpath.split(name)
        return {
            link.get("Id"): posixpath.normpath(posixpath.join("/", folder, link.get("Target", ""))).lstrip("/")
            for link in self.part(f"{folder}/_rels/{base}.rels")
        }


def qualified(element, name):
    """Returns an attribute that stands in a namespace."""
    return next((value for key, value in element.attrib.items() if key.endswith("}" + name)), "")


def text_of(element):
    if element.tag == "t":
        return element.text or ""
    if element.tag in ("tab", "br", "cr"):
        return "\t" if element.tag == "tab" else "\n"
    # Properties list tab stops, a fallback repeats its alternative, and "rPh" is a reading aid.
    inner = "".join(text_of(child) for child in element if child.tag not in ("pPr", "Fallback", "rPh", "moveFrom"))
    return inner + "\n" if element.tag == "p" else inner


def add_flow(document, parent):
    """Adds the paragraphs and tables under an element in their order."""
    for element in parent:
        if element.tag == "tbl":
            document.add_table([[text_of(cell) for cell in row.findall("tc")] for row in element.findall("tr")])
        elif element.tag == "p":
            style = element.find("pPr/pStyle")
            heading = style is not None and re.fullmatch(r"heading ?([1-6])", qualified(style, "val"), re.I)
            text = text_of(element).strip()
            document.add_text(f"{'#' * int(heading[1])} {text}" if heading and text else text)
        elif element.tag != "Fallback":
            add_flow(document, element)


def read_pdf(path, document):
    pages = pdf_pages(path)
    for number, text in enumerate(pages, 1):
        document.add_text(text and f"[Page {number}]\n{text}")
    blank = [str(number) for number, text in enumerate(pages, 1) if not text]
    if blank:
        document.warnings.append(f"No readable text on page {', '.join(blank)}.")


def read_docx(path, document):
    package = Package(path)
    for name in ("document", "footnotes", "endnotes"):
        add_flow(document, package.part(f"word/{name}.xml"))


def read_pptx(path, document):
    package = Package(path)
    slides = package.related("ppt/presentation.xml")
    for number, entry in enumerate(package.part("ppt/presentation.xml").findall("sldIdLst/sldId"), 1):
        name = slides[qualified(entry, "id")]
        document.add_text(f"[Slide {number}]")
        add_flow(document, package.part(name))
        for notes in (part for part in package.related(name).values() if "/notesSlides/" in part):
            shapes = package.part(notes).iter("sp")
            text = "".join(text_of(shape) for shape in shapes if shape.find(".//ph[@type='body']") is not None)
            document.add_text(text.strip() and f"[Notes] {text}")


def date_styles(styles):
    """Returns the indexes of the cell styles that show their number as a date or a time."""
    formats = set(BUILT_IN_DATE_FORMATS)
    for custom in styles.findall("numFmts/numFmt"):
        if re.search("[ydh]", re.sub(r'"[^"]*"|\[[^]]*]|\\.', "", custom.get("formatCode", "")), re.I):
            formats.add(int(custom.get("numFmtId")))
    cell_styles = enumerate(styles.findall("cellXfs/xf"))
    return {str(index) for index, style in cell_styles if int(style.get("numFmtId", 0)) in formats}


def date_text(serial, epoch):
    moment = epoch + datetime.timedelta(seconds=round(serial * 86400))
    if 0 <= serial < 1:
        return moment.time().isoformat()
    return moment.date().isoformat() if serial.is_integer() else moment.isoformat(" ")


def column_index(reference):
    index = 0
    for letter in re.match("[A-Z]{0,3}", reference)[0]:
        index = index * 26 + ord(letter) - ord("A") + 1
    return index - 1


def read_xlsx(path, document):
    package = Package(path)
    workbook = package.part("xl/workbook.xml")
    sheets = package.related("xl/workbook.xml")
    strings = [text_of(entry) for entry in package.part("xl/sharedStrings.xml")]
    dates = date_styles(package.part("xl/styles.xml"))
    from_1904 = any(entry.get("date1904") in ("1", "true") for entry in workbook.iter("workbookPr"))
    epoch = datetime.datetime(1904, 1, 1) if from_1904 else datetime.datetime(1899, 12, 30)

    def value_of(cell):
        kind, value = cell.get("t", "n"), cell.findtext("v")
        if not value:
            formula = cell.findtext("f")
            return f"={formula}" if formula else text_of(cell)
        if kind == "s":
            return strings[int(value)]
        if kind == "b":
            return "TRUE" if value == "1" else "FALSE"
        is_date = kind == "n" and cell.get("s") in dates and 0 <= float(value) < 2_900_000
        return date_text(float(value), epoch) if is_date else value

    def cells_of(row):
        cells = []
        for cell in row.findall("c"):
            # Empty cells are left out of the file.
            cells += [""] * (column_index(cell.get("r", "")) - len(cells))
            cells.append(value_of(cell))
        return cells

    for sheet in workbook.findall("sheets/sheet"):
        name = sheet.get("name")
        rows = package.part(sheets[qualified(sheet, "id")]).findall("sheetData/row")
        document.add_text(f"[Sheet {name}]")
        document.add_table([cells for cells in map(cells_of, rows[:MAX_SHEET_ROWS]) if any(cells)])
        if len(rows) > MAX_SHEET_ROWS:
            document.warnings.append(f"Only the first {MAX_SHEET_ROWS} of {len(rows)} rows of {name} were read.")


READERS = {"pdf": read_pdf, "docx": read_docx, "pptx": read_pptx, "xlsx": read_xlsx, "xlsm": read_xlsx}


def main(path):
    kind = path.rpartition(".")[2].lower()
    if not os.path.isfile(path):
        sys.exit(f"File not found: {path}")
    if kind not in READERS:
        sys.exit(f"unsupported_type: {path}")

    document, failure = Document(), None
    try:
        READERS[kind](path, document)
        if not document.blocks:
            raise Unreadable("no-readable-text: the document contains no text.")
    except Exception as error:
        failure = str(error) if isinstance(error, Unreadable) else f"Parser error: {error!r}"
        document = Document()
        document.warnings.append(failure)

    evidence = {
        "kind": kind,
        "blockCount": len(document.blocks),
        "tableCount": document.table_count,
        "warnings": document.warnings,
    }
    print("DocumentEvidence:", json.dumps(evidence, ensure_ascii=False, separators=(",", ":")))
    print("", "\n\n".join(document.blocks), sep="\n")
    sys.exit(failure)


if __name__ == "__main__":
    main(*sys.argv[1:])
