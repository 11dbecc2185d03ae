"""Going through a folder of PDF resumes. The host copies this module into each program that imports it."""

import contextlib
import csv
import json
import os
import re
import sys
import uuid

from corvanta_pdf import pdf_pages, require_pdf_reader


def report_progress(**progress):
    print("@corvanta-progress", json.dumps(progress, ensure_ascii=False), flush=True)


def scan_resumes(folder, examine):
    """Returns the rows that `examine(text)` makes of the resumes, the number of files, and those that failed."""
    if not os.path.isdir(folder):
        sys.exit(f"Folder not found: {folder}")
    require_pdf_reader()
    paths = sorted(
        os.path.join(parent, name)
        for parent, _, names in os.walk(folder)
        for name in names
        if name.lower().endswith(".pdf")
    )
    rows, errors = [], []

    def report(phase, scanned, file=""):
        report_progress(
            phase=phase, scanned=scanned, total=len(paths), matched=len(rows), errors=len(errors), file=file
        )

    report("enumerated", 0)
    for scanned, path in enumerate(paths, 1):
        try:
            text = "\n".join(pdf_pages(path))
        except Exception as error:
            errors.append({"file": path, "reason": str(error)})
        else:
            facts = examine(text)
            if facts:
                rows.append({**contact_of(path, text), **facts, "file": path})
        report("scanning", scanned, os.path.basename(path))
    report("completed", len(paths))
    return rows, len(paths), errors


def contact_of(path, text):
    def first(pattern):
        match = re.search(pattern, text, re.I | re.M)
        return match[1].strip() if match else ""

    stem = os.path.splitext(os.path.basename(path))[0]
    return {
        "name": first(r"(?:姓\s*名|^name)\s*[:：]\s*([\u4e00-\u9fff·]{2,6}|[a-z][a-z .'-]{1,39})") or stem,
        "phone": first(r"(?<!\d)(1[3-9]\d[ -]?\d{4}[ -]?\d{4})(?!\d)"),
        "email": first(r"([a-z0-9._+-]{1,64}@[a-z0-9-]+(?:\.[a-z0-9-]+)+)"),
    }


def sibling(csv_path, ending):
    return re.sub(r"\.csv$", "", csv_path, flags=re.I) + ending


@contextlib.contextmanager
def replacing(path, **options):
    """Puts the new file in place whole, and never writes to where a link of its name leads."""
    if os.path.islink(path):
        sys.exit(f"A link is in the place of the report, so it was not written: {path}")
    temporary = f"{path}.{uuid.uuid4()}.tmp"
    try:
        with open(temporary, "x", **options) as file:
            yield file
        os.replace(temporary, path)
    finally:
        if os.path.exists(temporary):
            os.remove(temporary)


def write_csv(path, columns, rows):
    def as_text(value):
        # A spreadsheet would run what a resume's author wrote as a formula.
        return f"'{value}" if str(value).startswith(("=", "+", "-", "@")) else value

    os.makedirs(os.path.dirname(os.path.abspath(path)), exist_ok=True)
    # Spreadsheets take a file without a byte order mark for the local encoding.
    with replacing(path, encoding="utf-8-sig", newline="") as file:
        csv.writer(file).writerows([columns, *([as_text(row[column]) for column in columns] for row in rows)])
    with open(path, encoding="utf-8-sig", newline="") as file:
        if len(list(csv.reader(file))) != len(rows) + 1:
            sys.exit(f"The CSV file could not be verified: {path}")


def write_evidence(csv_path, evidence):
    path = sibling(csv_path, "-evidence.json")
    with replacing(path, encoding="utf-8") as file:
        json.dump(evidence, file, ensure_ascii=False, indent=2)
    print("Evidence JSON output:", path)


def print_rows(total, columns, rows, errors):
    print("Scanned PDF files:", total)
    print("Matched candidates:", len(rows))
    for row in rows:
        print("-", " | ".join(str(row[column]) for column in columns))
    for error in errors:
        print("Unreadable:", error["file"], "-", error["reason"])
