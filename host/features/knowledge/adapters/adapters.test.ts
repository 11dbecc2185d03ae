/*
 * Checks what text comes out of office files, PDFs and delimited rows. Most tests send a file
 * through the same path: it is written to a test folder, its adapter is found by extension and
 * loaded, and the Markdown is compared. The files are either stored samples or small archives and
 * PDFs built in place with just the parts a case needs. Rules that need exact positions, formats
 * or characters are tested on the helper functions directly.
 */
import { readFileSync } from "node:fs";
import { extname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { zipOf } from "../../../actions/commands.fixture.ts";
import { parseCsv } from "../../../core/delimited-rows.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { findAdapter } from "../conversion/adapter-table.ts";
import { writeFiles } from "../vault.fixture.ts";
import { cellFormatOf } from "./cell-formats.ts";
import { withTables } from "./pdf-tables.ts";
import { linesOf, withoutLookAlikes } from "./pdf-text.ts";
import { read } from "./workbook.ts";

vi.setConfig({ testTimeout: 60_000 });

/** Saved by LibreOffice, or printed by Chromium. */
const sample = (name: string) => readFileSync(join(import.meta.dirname, "samples", name));

/**
 * Without content, the sample of that name is used. With content, the name matters mainly for its
 * extension, which picks the adapter and keeps its dot, as in ".xlsx".
 */
async function convert(originalName: string, content: string | Uint8Array = sample(originalName)) {
  const extension = extname(originalName);
  const filePath = join(writeFiles(createTestFolder(), { [originalName]: content }), originalName);
  const { normalize } = await findAdapter(extension)!.load();
  return normalize({ filePath, originalName, extension });
}

// Both samples must give the same lines, whichever day a workbook counts from. The duration runs
// past 24 hours, and the price stays a number although 39640 would be a day in 2008 under a date
// format.
test.each(["dates.xlsx", "dates-1904.xlsx"])("the cells of %s are written as what they mean", async (name) => {
  expect((await convert(name)).markdownBody.split("\n").slice(-7)).toEqual([
    "- shipped: 2008-07-11",
    "- seen: 2024-02-29 13:05:09",
    "- opens: 08:30:00",
    "- took: 36:15:00",
    "- share: 7.5%",
    "- price: 39640.5",
    "- paid: TRUE",
  ]);
});

// 45000.9999999 days round to the full second, which is midnight of day 45001, so the date must
// move on together with the time. 13800138000 lies beyond the last date and stays as stored. A
// quoted percent sign is mere text, and an "m" beside digit placeholders is a unit, not a month.
test.each([
  ["[$-F800]dddd\\,\\ mmmm\\ dd\\,\\ yyyy", "39640.0", "2008-07-11"],
  ["mmm", "1", "1900-01-01"],
  ["yyyy-mm-dd hh:mm", "45000.9999999", "2023-03-16 00:00:00"],
  ["mm:ss.0", "0.001", "00:01:26"],
  ["yyyy-mm-dd", "13800138000", "13800138000"],
  ["General", "39640", "39640"],
  ["[Red]0.00 m", "12", "12"],
  ['0"%"', "12", "12"],
  ["0%", "0", "0%"],
])("in the format %s, %s is %s", (code, stored, written) => {
  expect(cellFormatOf(code, false)(stored)).toBe(written);
});

test("footnotes and endnotes follow the paragraph that refers to them", async () => {
  // One paragraph refers to both notes, so both follow it, in the order of their references,
  // before the next paragraph.
  expect((await convert("notes.docx")).markdownBody.split("\n\n")).toEqual([
    "Rent is due monthly[^1] by transfer[^2].",
    "[^1]: On the third working day.",
    "[^2]: 不收现金。 No cheques.",
    "The end.",
  ]);
});

test("a Word file tells its clause numbers, comments, open changes and page headers", async () => {
  const part = (body: string) => `<w:x xmlns:w="urn:word">${body}</w:x>`;
  // Levels count from 0. List 7 is the one that the numbering part below defines.
  const clause = (level: number, text: string, list = 7) =>
    `<w:p><w:pPr><w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr></w:pPr>${text}</w:p>`;
  const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
  // The numFmt element comes first, so replacing the first "/>" of a level, as is done below for
  // level 1, puts the isLgl mark inside that level.
  const level = (index: number, format: string, pattern: string) =>
    `<w:lvl w:ilvl="${index}"><w:numFmt w:val="${format}"/><w:lvlText w:val="${pattern}"/></w:lvl>`;
  const changed = `<w:del w:author="Li"><w:r><w:delText>4,000</w:delText></w:r></w:del><w:ins w:author="Li">${run("4,500")}</w:ins>`;
  // Just the parts under test are packed. The two headers hold the same text, which must be told
  // once.
  const contract = zipOf({
    "word/document.xml": part(
      [
        clause(0, run("Rent")),
        clause(1, `${run("It is ")}${changed}<w:r><w:commentReference w:id="1"/></w:r>`),
        clause(2, run("by transfer")),
        clause(3, run("in full")),
        `<w:tbl><w:tr><w:tc>${clause(1, "")}</w:tc><w:tc><w:p>${run("Power")}</w:p></w:tc></w:tr></w:tbl>`,
        clause(1, run("It is due monthly.")),
        ...Array.from({ length: 10 }, (_, index) => clause(0, run(`${index}`))),
        clause(1, run("The end")),
      ].join(""),
    ),
    "word/numbering.xml": part(
      `<w:abstractNum w:abstractNumId="1">${level(0, "chineseCounting", "第%1条")}${level(1, "decimal", "%1.%2").replace("/>", "/><w:isLgl/>")}${level(2, "lowerRoman", "(%3)")}${level(3, "ideographTraditional", "%4、")}</w:abstractNum>
       <w:num w:numId="7"><w:abstractNumId w:val="1"/></w:num>`,
    ),
    "word/comments.xml": part(`<w:comment w:id="1" w:author="Wu"><w:p>${run("Too much")}</w:p></w:comment>`),
    "word/header1.xml": part(`<w:p>${run("Draft of May")}</w:p>`),
    "word/header2.xml": part(`<w:p>${run("Draft of May")}</w:p>`),
  });
  const blocks = (await convert("contract.docx", contract)).markdownBody.split("\n\n");
  // Level 1 is marked legal, so it shows "1.1" although level 0 itself is written 第一条. The clause
  // in the table has no text but still takes 1.2, which makes the next one 1.3.
  expect(blocks.slice(0, 8)).toEqual([
    "Page header: Draft of May",
    "第一条 Rent",
    "1.1 It is [deleted by Li: 4,000][inserted by Li: 4,500][^1]",
    "[^1]: Comment by Wu: Too much",
    "(i) by transfer",
    "甲、 in full",
    "| 1.2 | Power |",
    "1.3 It is due monthly.",
  ]);
  // "Rent" and the ten clauses after it make eleven at level 0. Each of them ends the count below
  // it, so the last clause is 11.1 and not 11.4.
  expect(blocks.slice(-2)).toEqual(["第十一条 9", "11.1 The end"]);
});

test("what stands beside a merged cell of a Word table stays in its column", async () => {
  const cell = (text: string, span = 1) =>
    `<w:tc><w:tcPr><w:gridSpan w:val="${span}"/></w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`;
  // The first heading spans two columns. An empty cell must follow it, or "Note" would stand above
  // "450" instead of "paid".
  const rows = [cell("Costs", 2) + cell("Note"), cell("Rent") + cell("450") + cell("paid")];
  const table = `<w:tbl xmlns:w="urn:word">${rows.map((cells) => `<w:tr>${cells}</w:tr>`).join("")}</w:tbl>`;
  const { markdownBody } = await convert("costs.docx", zipOf({ "word/document.xml": table }));
  expect(markdownBody).toBe("| Costs |  | Note |\n| Rent | 450 | paid |");
});

test("a table keeps its empty cells, in a PDF that may be opened but not printed", async () => {
  const { markdownBody } = await convert("costs.pdf");
  // The pattern keeps table rows alone. If none were found, the result would be undefined and the
  // comparison would fail.
  expect(markdownBody.match(/^\| .*$/gm)?.slice(-5)).toEqual([
    "| Item | Budget | Cost | Paid |",
    "| Rent | 5,000 | 4,500 | 4,500 |",
    "| Power | | 4,500 | |",
    "| Travel | 1,200 | | 900 |",
    "| Office supplies and more | | | 75 |",
  ]);
});

test("a statement whose rows stand wide apart keeps what was paid and what came in apart", () => {
  // Here `height` is the position on the page and `size` that of the text: rows lie 40 apart, four
  // times the text size. A cell's column follows from its left edge, so "88" at 200 belongs under
  // "Received".
  const cell = (text: string, left: number, height: number) => ({ text, left, right: left + 30, height, size: 10 });
  const rows = [
    [cell("Day", 0, 200), cell("Paid", 100, 200), cell("Received", 200, 200)],
    [cell("May 1", 0, 160), cell("45", 100, 160)],
    [cell("May 2", 0, 120), cell("88", 200, 120)],
  ];
  expect(withTables(rows)).toEqual(["| Day | Paid | Received |", "| May 1 | 45 |  |", "| May 2 |  | 88 |"]);
});

test("justified lines whose words stand wide apart are no table, and a narrow table is one", () => {
  // Words are 30 wide and begin every 38, which leaves gaps of 8 at a text size of 10. The last
  // two numbers of the transform are the position.
  const line = (text: string, y: number) =>
    text
      .split(" ")
      .map((str, index) => ({ str, transform: [10, 0, 0, 10, index * 38, y], width: 30, height: 10, dir: "ltr" }));
  // Hides the imported workbook reader of the same name inside this test. Lines go down the page
  // in steps of 12.
  const read = (lines: string[]) => withTables(linesOf(lines.flatMap((text, index) => line(text, -12 * index))));
  const lines = ["The way to it", "is long and dark."];
  // The words of both lines begin at the same places, so alignment alone must not make a table.
  expect(read(lines)).toEqual(lines);
  expect(read(["Tea 12 1,234.50", "Milk 9 88.00"])).toEqual(["| Tea | 12 | 1,234.50 |", "| Milk | 9 | 88.00 |"]);
});

test("an Office file is read despite stray bytes and unusual part names, and a broken one gets a sentence", async () => {
  const sheet = (text: string) => `<worksheet><row><c t="str"><v>${text}</v></c></row></worksheet>`;
  // The sheet's name has no number, no workbook part lists it, and four bytes follow the end of
  // the archive.
  const odd = Buffer.concat([zipOf({ "xl/worksheets/Sheet.xml": sheet("rent") }), Buffer.from("\r\n\0\0")]);
  expect((await convert("odd.xlsx", odd)).markdownBody).toContain("Headers: rent");
  // The entity is declared nowhere, so the XML can't be parsed. The message says that the file is
  // damaged or not an Office file.
  await expect(convert("broken.xlsx", zipOf({ "xl/worksheets/sheet1.xml": sheet("&oops;") }))).rejects.toThrow(
    /^文件已损坏或不是 Office 文件，请/,
  );
});

test("the agent reads a long sheet to its last row", async () => {
  const rows = Array.from({ length: 6_000 }, (_, index) => `<row><c><v>${index}</v></c></row>`).join("");
  const folder = writeFiles(createTestFolder(), {
    "long.xlsx": zipOf({
      "xl/workbook.xml": `<workbook xmlns:r="urn:r"><sheets><sheet name="Orders" r:id="a"/></sheets></workbook>`,
      "xl/_rels/workbook.xml.rels": `<Relationships><Relationship Id="a" Target="worksheets/sheet1.xml"/></Relationships>`,
      "xl/worksheets/sheet1.xml": `<worksheet>${rows}</worksheet>`,
    }),
  });
  // Calls the workbook's `read` itself, not the `normalize` that convert uses.
  const { markdownBody } = await read({ filePath: join(folder, "long.xlsx"), originalName: "", extension: ".xlsx" });
  // The "s" flag lets the dot cross lines, and without "m" the "$" means the end of the text, so
  // 5999 must come last.
  expect(markdownBody).toMatch(/^## Sheet Orders\n\n\| 0 \|.*\| 5999 \|$/s);
});

test("a formula shows only until it is calculated, also when its result is an empty text", async () => {
  // The first cell has no result, so its formula shows. The second shows 3. The third is typed as
  // text, so its empty value is a result and no formula may appear.
  const cells = `<c><f>SUM(B1)</f><v/></c><c><f>1+2</f><v>3</v></c><c t="str"><f>IF(A1,"")</f><v/></c>`;
  const sheet = `<worksheet><row>${cells}</row></worksheet>`;
  const { markdownBody } = await convert("sums.xlsx", zipOf({ "xl/worksheets/sheet1.xml": sheet }));
  expect(markdownBody).toMatch(/^Headers: =SUM\(B1\), 3$/m);
});

test("a sheet's columns are named by the row under its title", async () => {
  const row = (...cells: string[]) => `<row>${cells.map((text) => `<c t="str"><v>${text}</v></c>`).join("")}</row>`;
  const sheet = `<worksheet>${row("Costs in March")}${row("City", "Amount")}${row("Rome", "120")}</worksheet>`;
  const { markdownBody } = await convert("costs.xlsx", zipOf({ "xl/worksheets/sheet1.xml": sheet }));
  // "Rows: 1" counts Rome alone, neither the title nor the row of names.
  expect(markdownBody).toMatch(/^## Sheet 1\n\nCosts in March\n\nRows: 1\n.*- City: Rome\n- Amount: 120$/s);
});

test("a Chinese page that a browser printed has its words whole, and its headings and cells apart", async () => {
  // Only the last line is compared. Chinese words must have no spaces inside them, while the
  // heading and the cells keep theirs between them.
  expect((await convert("printed.pdf")).markdownBody.split("\n").at(-1)).toBe(
    "用户手册 每个用户可以在登录页面修改自己的密码，长度至少 eighteen 位。 部门 车间",
  );
});

test("a radical becomes the character of the document's script", () => {
  // The last characters are radicals, which look like ordinary characters but have codes of their
  // own, so typing them anew would empty the test. Each page is passed alone, so the same radical
  // can become 户, 戶 or 戸.
  const pages = ["这个⽤⼾", "這個⽤⼾", "この⼾"];
  expect(pages.flatMap((page) => withoutLookAlikes([page]))).toEqual(["这个用户", "這個用戶", "この戸"]);
});

test("a PDF whose font has no character map needs review", async () => {
  const font =
    "/Subtype/Type0/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/A/FontDescriptor<</FontName/A>>>>]";
  // The text consists of six two-byte codes, and nothing in the font says which characters they
  // mean.
  const pdf = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<</F<<${font}>>>>>>>>endobj
4 0 obj<<>>stream
BT /F 12 Tf 10 100 Td <000100020003000400410005> Tj ET
endstream endobj
trailer<</Root 1 0 R>>`;
  const { markdownBody, quality } = await convert("garbled.pdf", pdf);
  expect(quality).toMatchObject({ status: "needs-review", notices: [{ code: "pdf_garbled", values: { pages: "1" } }] });
  // No control character but the line break may reach the text, though most of the codes are such
  // characters.
  expect(markdownBody).not.toMatch(/(?!\n)\p{Cc}/u);
});

// A comma inside "1,50" must not win over the semicolon, with or without a heading row. A "sep="
// line decides by itself, and a lone semicolon in the last line of a one-column file separates
// nothing.
test.each([
  ["name;price\nTea;1,50\nJam;2,25", ["Jam", "2,25"]],
  ["Tea;1,50\nJam;2,25", ["Jam", "2,25"]],
  ["sep=;\na,b;c", ["a,b", "c"]],
  ["name\tcity\nLi\tRome", ["Li", "Rome"]],
  ["name,tags\nTea,hot;green", ["Tea", "hot;green"]],
  ["note\nfirst\none; two", ["one; two"]],
])("the last row of %j", (text, row) => {
  expect([...parseCsv(text)].at(-1)?.cells).toEqual(row);
});
