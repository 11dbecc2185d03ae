import { readFileSync } from "node:fs";
import { extname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { zipOf } from "../../../actions/commands.fixture.ts";
import { parseCsv } from "../../../core/delimited-rows.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { findAdapter } from "../conversion/adapter-table.ts";
import { writeFiles } from "../vault.fixture.ts";
import { cellFormatOf } from "./cell-formats.ts";
import { withoutLookAlikes } from "./pdf-text.ts";

vi.setConfig({ testTimeout: 60_000 });

/** Saved by LibreOffice, or printed by Chromium. */
const sample = (name: string) => readFileSync(join(import.meta.dirname, "samples", name));

async function convert(originalName: string, content: string | Uint8Array = sample(originalName)) {
  const extension = extname(originalName);
  const filePath = join(writeFiles(createTestFolder(), { [originalName]: content }), originalName);
  const { normalize } = await findAdapter(extension)!.load();
  return normalize({ filePath, originalName, extension });
}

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
  expect((await convert("notes.docx")).markdownBody.split("\n\n")).toEqual([
    "Rent is due monthly[^1] by transfer[^2].",
    "[^1]: On the third working day.",
    "[^2]: 不收现金。 No cheques.",
    "The end.",
  ]);
});

test("an Office file is read despite stray bytes and unusual part names, and a broken one gets a sentence", async () => {
  const sheet = (text: string) => `<worksheet><row><c t="str"><v>${text}</v></c></row></worksheet>`;
  const odd = Buffer.concat([zipOf({ "xl/worksheets/Sheet.xml": sheet("rent") }), Buffer.from("\r\n\0\0")]);
  expect((await convert("odd.xlsx", odd)).markdownBody).toContain("Headers: rent");
  await expect(convert("broken.xlsx", zipOf({ "xl/worksheets/sheet1.xml": sheet("&oops;") }))).rejects.toThrow(
    /^文件已损坏或不是 Office 文件，请/,
  );
});

test("a sheet's columns are named by the row under its title", async () => {
  const row = (...cells: string[]) => `<row>${cells.map((text) => `<c t="str"><v>${text}</v></c>`).join("")}</row>`;
  const sheet = `<worksheet>${row("Costs in March")}${row("City", "Amount")}${row("Rome", "120")}</worksheet>`;
  const { markdownBody } = await convert("costs.xlsx", zipOf({ "xl/worksheets/sheet1.xml": sheet }));
  expect(markdownBody).toMatch(/^## Sheet 1\n\nCosts in March\n\nRows: 1\n.*- City: Rome\n- Amount: 120$/s);
});

test("a Chinese page that a browser printed has its words whole, and its headings and cells apart", async () => {
  expect((await convert("printed.pdf")).markdownBody.split("\n").at(-1)).toBe(
    "用户手册 每个用户可以在登录页面修改自己的密码，长度至少 eighteen 位。 部门 车间",
  );
});

test("a radical becomes the character of the document's script", () => {
  const pages = ["这个⽤⼾", "這個⽤⼾", "この⼾"];
  expect(pages.flatMap((page) => withoutLookAlikes([page]))).toEqual(["这个用户", "這個用戶", "この戸"]);
});

test("a PDF whose font has no character map needs review", async () => {
  const font =
    "/Subtype/Type0/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/A/FontDescriptor<</FontName/A>>>>]";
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
  expect(markdownBody).not.toMatch(/(?!\n)\p{Cc}/u);
});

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
