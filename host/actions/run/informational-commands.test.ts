/*
 * Runs file reads, searches and one shell command through a test host and checks the records that
 * come back. The reading tests write small documents, partly built from XML or PDF pieces below,
 * and compare the extracted text. The search tests pass the raw record on to
 * normalizeSearchExecutionRecord, as its JSON items are what they compare. A few tests skip the
 * run and give prepared records or patterns directly to the helpers, which makes other platforms
 * and rare errors testable.
 */
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { pdfOf, recordOf, shellCommand, zipOf } from "../commands.fixture.ts";
import { buildLocalActionCommand } from "../local/local-action-command.ts";
import {
  buildGlobSearchSuggestion,
  buildGrepSearchSuggestion,
  globArguments,
  normalizeSearchExecutionRecord,
  passOverUnreadable,
} from "../local/search-commands.ts";

/**
 * Each call gets its own host, session and empty folder, so no state passes between cases. The
 * default guard permits everything.
 */
function run(suggestion: CommandSuggestion, { terminal = false, guard = () => {}, timeoutMs = 20_000 } = {}) {
  const host = createTestHost();
  addTestSession(host, "thread", createTestFolder());
  return host.executeProviderInfoToolCommand(suggestion, "thread", timeoutMs, terminal, guard);
}

/**
 * The content is written under the given name in a folder of its own, so a case controls the file
 * extension as well as the bytes.
 */
const reading = (name: string, content: string | Uint8Array) =>
  buildLocalActionCommand({ type: "read-file", sourcePath: join(folderWith({ [name]: content }), name) });

/** A PDF whose only font names a character map that it doesn't bring. */
const pdfInMap = (characterMap: string, codes: string, characters = "GB1") =>
  pdfOf([...Buffer.from(codes, "hex")].map((byte) => `\\${byte.toString(8).padStart(3, "0")}`).join("")).replace(
    "/Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding",
    `/Type0 /BaseFont /A /Encoding /${characterMap} /DescendantFonts [<< /Subtype /CIDFontType0 /BaseFont /A
     /FontDescriptor << /FontName /A >> /CIDSystemInfo << /Registry (Adobe) /Ordering (${characters}) >> >>]`,
  );

/**
 * The default prefix and w share one namespace, so plain elements such as p and attributes such as
 * w:val belong together. An attribute without a prefix would have no namespace, which is why w is
 * needed as well.
 */
const NAMESPACES = 'xmlns="urn:main" xmlns:w="urn:main" xmlns:r="urn:links"';
const part = (body: string) => `<root ${NAMESPACES}>${body}</root>`;
/**
 * Ids count from zero in argument order: the first target becomes r0, the second r1. The documents
 * below refer to these ids.
 */
const links = (...targets: string[]) =>
  part(targets.map((target, index) => `<Relationship Id="r${index}" Target="${target}"/>`).join(""));
const paragraph = (text: string) => `<p><r><t>${text}</t></r></p>`;

describe("reading a file", () => {
  test("gives text as it is, and doesn't take its words for a failure", async () => {
    // The leading tab and the Windows line ends are there because the comparison is exact:
    // trimming or converting line ends would fail it.
    const log = "\tError: No module named 'x'\r\nTraceback (most recent call last)\r\n";
    const record = await run(reading("app.log", log));
    expect(record.status).toBe("completed");
    expect(record.stdout).toBe(
      `DocumentEvidence: {"kind":"text","blockCount":1,"tableCount":0,"warnings":[]}\n\n${log}`,
    );
  });

  // Contents are functions, so a document is built only when its case runs. The expected text is a
  // fragment of the output. In the workbook, B1 is missing and must leave an empty column, and
  // 45658 becomes 2025-01-01 because style 1 has the date format 14. In the deck, r1 is listed
  // before r0, so slide2.xml comes first: the order of the list counts, not the file names.
  test.each<[string, () => string | Uint8Array, string]>([
    ["gbk.txt", () => Buffer.from("c4e3bac3", "hex"), "\n\n你好"],
    ["utf16.txt", () => Buffer.from("\uFEFF你好", "utf16le"), "\n\n你好"],
    ["paper.PDF", () => pdfOf("First line", "Second line"), "## Page 1\n\nFirst line\nSecond line"],
    ["contract.pdf", () => pdfInMap("UniGB-UCS2-H", "5408540c"), "## Page 1\n\n合同"],
    ["invoice.pdf", () => pdfInMap("GBK-EUC-H", "b7a2c6b1"), "## Page 1\n\n发票"],
    [
      "report.docx",
      () =>
        zipOf({
          "word/document.xml": part(
            `<p><pPr><pStyle w:val="Heading2"/><tabs><tab/></tabs></pPr><r><t>季度</t></r><r><t>报告</t></r></p>
             <tbl><tr><tc>${paragraph("a")}</tc><tc>${paragraph("b")}</tc></tr></tbl>`,
          ),
        }),
      '"blockCount":2,"tableCount":1,"warnings":[]}\n\n### 季度报告\n\n| a | b |',
    ],
    [
      "sales.xlsx",
      () =>
        zipOf({
          "xl/workbook.xml": part('<sheets><sheet name="Q1" r:id="r0"/></sheets>'),
          "xl/_rels/workbook.xml.rels": links("/xl/worksheets/one.xml"),
          "xl/sharedStrings.xml": part("<si><t>城市</t></si>"),
          "xl/styles.xml": part('<cellXfs><xf numFmtId="0"/><xf numFmtId="14"/></cellXfs>'),
          "xl/worksheets/one.xml": part(
            `<sheetData><row><c r="A1" t="s"><v>0</v></c><c r="C1"><v>12.5</v></c>
             <c r="D1" s="1"><v>45658</v></c></row></sheetData>`,
          ),
        }),
      "## Sheet Q1\n\n| 城市 |  | 12.5 | 2025-01-01 |",
    ],
    [
      "deck.pptx",
      () =>
        zipOf({
          "ppt/presentation.xml": part('<sldIdLst><sldId id="7" r:id="r1"/><sldId id="8" r:id="r0"/></sldIdLst>'),
          "ppt/_rels/presentation.xml.rels": links("slides/slide1.xml", "slides/slide2.xml"),
          "ppt/slides/slide1.xml": part(paragraph("End")),
          "ppt/slides/slide2.xml": part(paragraph("Start")),
        }),
      "## Slide 1\n\n- Start\n\n## Slide 2\n\n- End",
    ],
  ])("reads %s", async (name, content, expected) => {
    // Status and stderr are compared together, so a failed read shows its error text in the test's
    // message.
    const { status, stdout, stderr } = await run(reading(name, content()));
    expect({ status, stderr }).toEqual({ status: "completed", stderr: "" });
    expect(stdout).toContain(expected);
  });

  // The garbled PDF does contain codes, but its map gives no way to turn them into characters. It
  // must be reported like the scan without text, not as a page of wrong letters.
  test.each([
    ["scan.pdf", pdfOf(), "No readable text layer was found."],
    [
      "garbled.pdf",
      pdfInMap("Identity-H", "000100020003000400410005", "Identity"),
      "No readable text layer was found.",
    ],
    ["broken.pdf", "%PDF-1.4 nothing", "Read failed because the local parser reported an error."],
    ["program.bin", "\x7fELF\0\0", "The selected file type is not supported"],
  ])("fails for %s instead of guessing", async (name, content, summary) => {
    expect(await run(reading(name, content))).toMatchObject({
      status: "failed",
      summary: expect.stringContaining(summary),
    });
  });

  // The guard's own error has to reject the call. A record with the status failed would not be
  // enough, and a.docx, which is no real archive, must not end as a parser error either.
  test.each(["a.txt", "a.docx"])("a guard that throws keeps %s unread", async (name) => {
    const guard = () => expect.fail("authority changed");
    await expect(run(reading(name, "secret"), { guard })).rejects.toThrow("authority changed");
  });
});

describe("searching", () => {
  const files = {
    "src/a.ts": "one\n--needle here\n--needle again\n",
    "src/b.tsx": "",
    "lib/src/c.ts": "",
    ".git/config.ts": "",
  };
  // ripgrep's plain output becomes JSON items or "(no matches)" only in the second step, so the
  // tests parse what this returns.
  const search = async (suggestion: CommandSuggestion) =>
    normalizeSearchExecutionRecord(suggestion, await run(suggestion));

  // The space inside the braces must not keep b.tsx from matching. A pattern without a slash, such
  // as *.ts, matches at every depth.
  test.each([
    ["src/*.{ts, tsx}", ["src/a.ts", "src/b.tsx"]],
    ["./lib/**", ["lib/src/c.ts"]],
    ["*.ts", ["lib/src/c.ts", "src/a.ts"]],
  ])("the glob %s is anchored at its root, also behind a link", { tags: "posix" }, async (pattern, expected) => {
    // The search starts at the link, yet the expected paths lie under the real folder.
    const root = folderWith(files);
    const link = join(createTestFolder(), "link");
    symlinkSync(root, link);
    const { items } = JSON.parse((await search(buildGlobSearchSuggestion(pattern, link))).stdout);
    expect(items).toEqual(expected.map((path) => ({ path: join(root, path) })));
  });

  test.each([
    ["src\\**\\*.txt", "src/**/*.txt"],
    [".\\src/*.txt", "src/*.txt"],
    ["c:\\Project\\src\\*.txt", "src/*.txt"],
    ["C:/project/*.txt", "*.txt"],
  ])("on Windows the glob %s is told to ripgrep as %s", (pattern, expected) => {
    // The platform is an argument, so Windows rules are tested on every system. The root is
    // matched without regard to case: c:\Project is cut off although the root is written
    // C:\project.
    expect(globArguments(pattern, "C:\\project", "win32")).toEqual(["--glob", expected, "--glob", "!.git"]);
  });

  test("grep takes a pattern that looks like an option; no match is a success and a bad pattern is not", async () => {
    const root = folderWith(files);
    const grep = (pattern: string) => search(buildGrepSearchSuggestion(pattern, "*", root));
    expect(JSON.parse((await grep("--needle")).stdout).items).toEqual([
      { path: join(root, "src/a.ts"), line: 2, text: "--needle here" },
    ]);
    expect(await grep("absent")).toMatchObject({ status: "completed", stdout: "(no matches)" });
    expect(await grep("(")).toMatchObject({ status: "failed", exitCode: 2 });
  });

  test.each([
    ["/w/a.txt:1:needle\n", expect.stringContaining('"text":"needle"')],
    ["", "(no matches)"],
  ])("what can't be read keeps nothing else from being found: %j", (stdout, shown) => {
    // ripgrep exits with 2 even if it only failed to open some files. With nothing but permission
    // errors, the record counts as completed, with or without matches, and the messages stay in
    // stderr.
    const stderr = "rg: /w/data: Permission denied (os error 13)\nrg: /w/b: Permission denied (os error 13)\n";
    const suggestion = buildGrepSearchSuggestion("needle", "*", "/w");
    const record = passOverUnreadable(recordOf(suggestion, { stdout, stderr, exitCode: 2 }));
    expect(normalizeSearchExecutionRecord(suggestion, record)).toMatchObject({
      status: "completed",
      stdout: shown,
      stderr,
    });
  });

  test("a search that failed for another reason stays failed, whatever the unreadable files are called", () => {
    // The file name is filled with text that looks like a system error, and the last line is a
    // real failure. The same object must come back, so nothing in the record was changed.
    const stderr = `rg: /w/${"(os error 1) ".repeat(60)}: Permission denied (os error 13)\nrg: out of memory\n`;
    const record = recordOf(buildGrepSearchSuggestion("needle", "*", "/w"), { stderr, exitCode: 2 });
    expect(passOverUnreadable(record)).toBe(record);
  });

  test("says when results were left out, and keeps the project's own", async () => {
    // With z.js there are 121 matches, of which 100 are kept. z.js sorts after node_modules by
    // name, so its first place shows that the project's own files are put ahead before the cut.
    const installed = Array.from({ length: 120 }, (_, index) => [`node_modules/p/${index}.js`, ""]);
    const root = folderWith({ ...Object.fromEntries(installed), "z.js": "" });
    const { items, truncated } = JSON.parse((await search(buildGlobSearchSuggestion("*.js", root))).stdout);
    expect([items[0].path, items.length, truncated]).toEqual([join(root, "z.js"), 100, true]);
  });

  test("tells a missing ripgrep from a missing folder", async () => {
    // The replaced PATH leaves no folder in which rg could be found, while the searched folder
    // exists. The second search has it the other way round.
    const withoutPath = { ...buildGlobSearchSuggestion("*", createTestFolder()), environment: { PATH: "/nowhere" } };
    expect((await search(withoutPath)).summary).toContain("rg dependency missing");
    expect((await search(buildGlobSearchSuggestion("*", "/no/such/folder"))).summary).toContain("No such file");
  });
});

test("a command that outlasts its limit ends as a timeout with the output so far", { tags: "posix" }, async () => {
  // The text is printed before the long sleep, so it is already there when the limit of one second
  // ends the command.
  const sleeper = shellCommand("", { executable: "/bin/sh", args: ["-c", "printf begun; sleep 30"] });
  expect(await run(sleeper, { terminal: true, timeoutMs: 1_000 })).toMatchObject({
    status: "timeout",
    summary: "Run timed out after 1s.",
    stdout: "begun",
    stderr: "The command was stopped at its time limit of 1s.",
  });
});
