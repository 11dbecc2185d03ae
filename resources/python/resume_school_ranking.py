"""Orders the PDF resumes of a folder by the rank of the candidates' schools.

Usage: resume_school_ranking.py FOLDER RANK_LIMIT CSV_FILE

The ranks come from "school-rankings.csv" in the folder, with a school and its rank on each line. Without that file the
schools are listed unranked: a rank is never guessed.
"""

import csv
import os
import re
import sys

from corvanta_resumes import print_rows, scan_resumes, sibling, write_csv, write_evidence

RANKING_FILE = "school-rankings.csv"
COLUMNS = ["rank", "school", "name", "phone", "email", "schools", "file"]
SCHOOL = re.compile(
    r"[\u4e00-\u9fff]{2,14}?(?:大学|学院)"
    r"|(?:[A-Z][a-z]+ ){0,4}(?:University|Institute) of(?: [A-Z][a-z]+){1,4}"
    r"|(?:[A-Z][a-z]+ ){1,4}(?:University|College)"
)
LEAD_IN = re.compile("^.*(?:毕业于|就读于|毕业院校|教育背景|教育经历|本科|硕士|博士)|^[年月]|^至今")


def load_ranks(folder):
    path = os.path.join(folder, RANKING_FILE)
    if not os.path.isfile(path):
        return {}
    with open(path, "rb") as file:
        data = file.read()
    try:
        text = data.decode("utf-8-sig")
    except UnicodeDecodeError:
        text = data.decode("gb18030")
    rows = [row for row in csv.reader(text.splitlines()) if len(row) >= 2]
    return {school.strip(): int(rank) for school, rank, *_ in rows if school.strip() and rank.strip().isdecimal()}


def main(folder, rank_limit, csv_path):
    limit, ranks = int(rank_limit), load_ranks(folder)

    def examine(text):
        names = dict.fromkeys(LEAD_IN.sub("", name) for name in SCHOOL.findall(text))
        schools = [name for name in names if len(name) > 2]
        if not schools:
            return None
        best = min(schools, key=lambda school: ranks.get(school, float("inf")))
        return {"school": best, "rank": ranks.get(best, ""), "schools": "; ".join(schools)}

    found, total, errors = scan_resumes(folder, examine)
    within_limit = [row for row in found if row["rank"] != "" and row["rank"] <= limit]
    rows = sorted(within_limit, key=lambda row: row["rank"]) if ranks else found
    warnings = [] if ranks else [f"The folder has no {RANKING_FILE} (school,rank), so the schools are unranked."]

    print_rows(total, COLUMNS, rows, errors)
    raw_path = sibling(csv_path, "-raw.csv")
    write_csv(csv_path, COLUMNS, rows)
    write_csv(raw_path, COLUMNS, found)
    print("CSV output:", csv_path)
    print("Raw CSV output:", raw_path)
    evidence = {"directory": folder, "rankLimit": limit, "rankingSource": RANKING_FILE if ranks else None}
    write_evidence(csv_path, {**evidence, "scanned": total, "candidates": found, "errors": errors, "warnings": warnings})
    for warning in warnings:
        print(warning, file=sys.stderr)


if __name__ == "__main__":
    main(*sys.argv[1:])
