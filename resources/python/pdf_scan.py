"""Lists the PDF resumes of a folder that contain a keyword.

Usage: pdf_scan.py FOLDER KEYWORD [CSV_FILE]
"""

import re
import sys

from corvanta_resumes import print_rows, scan_resumes, write_csv, write_evidence

COLUMNS = ["name", "phone", "email", "hits", "excerpt", "file"]


def main(folder, keyword, csv_path=None):
    if not keyword.strip():
        sys.exit("A keyword is required.")
    # "Java" must not find "JavaScript".
    pattern = re.compile(rf"(?<![a-z]){re.escape(keyword.strip())}(?![a-z])", re.I)

    def examine(text):
        hits = list(pattern.finditer(text))
        if not hits:
            return None
        excerpt = text[max(0, hits[0].start() - 60) : hits[0].end() + 60]
        return {"hits": len(hits), "excerpt": " ".join(excerpt.split())}

    rows, total, errors = scan_resumes(folder, examine)
    print_rows(total, COLUMNS, rows, errors)
    if csv_path:
        write_csv(csv_path, COLUMNS, rows)
        print("CSV output:", csv_path)
        evidence = {"directory": folder, "keyword": keyword, "scanned": total, "matches": rows, "errors": errors}
        write_evidence(csv_path, evidence)


if __name__ == "__main__":
    main(*sys.argv[1:])
