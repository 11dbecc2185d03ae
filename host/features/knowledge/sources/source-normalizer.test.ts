/*
 * Imports files from temporary folders and checks the records, converted texts and manifest that
 * result. Most tests go through a test host, while those that need a slow or impatient converter
 * build the normalizer themselves. Several go on from what an earlier import has left: they repeat
 * it, edit a file, promote or clear a source, or damage the manifest. The last group also covers
 * the table parser and an import that never ended.
 */
import { cpSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { parseDelimitedRows } from "../../../core/delimited-rows.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { Converter } from "../conversion/converter.ts";
import { writeFiles } from "../vault.fixture.ts";
import { markLlmWikiSourcesPromoted } from "./operations.ts";
import { readSourceManifest, updateSourceManifest } from "./source-manifest.ts";
import { SourceNormalizer } from "./source-normalizer.ts";

/** Saved by LibreOffice. */
const samples = join(import.meta.dirname, "../adapters/samples");
/**
 * One minute, because these tests run real conversions, which can outlast the runner's default
 * limit.
 */
const timeout = 60_000;

function importing(files: Record<string, string | Uint8Array>) {
  const folder = writeFiles(createTestFolder(), files);
  const host = createTestHost();
  // The blanks around the folder and the empty second path must be trimmed and dropped, so each
  // import made this way checks that too.
  return { folder, host, run: () => host.normalizeLlmWikiSources({ paths: [` ${folder} `, ""] }) };
}

// The number in order.json is above 9007199254740991, the largest integer that a JavaScript number
// holds safely, so parsing and printing it would change its digits. bundle.zip is a workbook under
// another name, and its expected text lists the entries of the archive, as the name decides here
// and not the content.
test("files of every kind are converted, and those that can't be say why", { timeout }, async () => {
  const { folder, run } = importing({
    // "编号,名称" and "1,北京" in GBK.
    "cities.csv": Buffer.from("b1e0bac52cc3fbb3c60d0a312cb1b1bea9", "hex"),
    "order.json": '{"id":1234567890123456789}',
    "page.htm": "<script>hidden()</script><p>Hello</p>",
    "deep/note.md": "# Note\r\ntext",
    "garbled.txt": Buffer.from("cff0e8e2e5f22c20fdf2ee", "hex"),
    "bundle.zip": readFileSync(join(samples, "staff.xlsx")),
    "broken.docx": "not an archive",
    "broken.pdf": "not a document",
    "locked.xlsx": Buffer.from("d0cf11e0a1b11ae1", "hex"),
    "huge.txt": "",
    "old.doc": "x",
    ".hidden.txt": "x",
    "node_modules/skipped.md": "x",
  });
  for (const name of ["travel.docx", "staff.xlsx", "launch.pptx", "report.pdf", "encrypted.pdf"])
    cpSync(join(samples, name), join(folder, name));
  // Stretches the empty file to 257 MB without writing that much from memory, just above the 256
  // MB named in the expected message.
  truncateSync(join(folder, "huge.txt"), 257 * 1024 * 1024);

  const { sources } = await run();
  // A converted file is compared by what follows the last words of the notice, so the front matter
  // with its times and ids plays no part. A record without a text shows its warnings instead.
  const outcomes = sources.map(({ originalName, status, normalizedPath, quality }) => [
    originalName,
    `${status}: ${normalizedPath ? readFileSync(normalizedPath, "utf8").split("until promoted.\n\n")[1] : quality.warnings}`,
  ]);
  const like = (pattern: RegExp) => expect.stringMatching(pattern);
  // The outcomes are keyed by name, so their order is free, but a file too many fails the test.
  // The hidden file and the one in node_modules must therefore be absent.
  expect(Object.fromEntries(outcomes)).toEqual({
    "travel.docx":
      "ready: ## 差旅制度\n\n住宿标准为每晚五百元。\n\n- 提前三天申请\n\n| 城市 | 补贴 |\n| 北京 | 120 |\n",
    "staff.xlsx": like(
      /^ready: .*## Row 0001 - 张伟\n- 姓名: 张伟\n- 城市: 上海\n\n.*- 电话: 13800138000\n- 备注: 显示器 27"\n$/s,
    ),
    "launch.pptx": "ready: ## Slide 1\n\n- 青鸟 App 发布计划\n- R&D 在三月完成\n\n## Slide 3\n\n- 上线日期：四月八日\n",
    "report.pdf": like(/^ready: ## PDF Overview.*- Abstract excerpt: 仓库租金下降百分之八。\n\n## Page 1/s),
    "cities.csv": like(/^ready: .*## Row Records\n\n## Row 0001 - 北京\n\n- 编号: 1\n- 名称: 北京\n$/s),
    "order.json": like(/^ready: .*\n {2}"id": 1234567890123456789\n/s),
    "page.htm": "ready: ## Source Text\n\nHello\n",
    "note.md": "ready: # Note\ntext\n",
    "garbled.txt": like(/^needs-review: /),
    "bundle.zip": like(/^needs-review: .*- xl\/workbook\.xml/s),
    "encrypted.pdf": like(/^failed: PDF 已加密/),
    "locked.xlsx": like(/^failed: 文件已加密/),
    "broken.pdf": like(/^failed: PDF 已损坏/),
    "broken.docx": like(/^failed: 文件已损坏/),
    "huge.txt": like(/^failed: 文件内容超过 256 MB/),
    "old.doc": like(/^unsupported: 旧版 Word/),
  });
});

test("a second import is unchanged, an edit supersedes its record, and copies keep their own", {
  timeout,
}, async () => {
  // Both files have the same name and content, and only their paths tell them apart. They must
  // still give two records.
  const { folder, host, run } = importing({ "a/same.txt": "one", "b/same.txt": "one" });
  expect(await run()).toMatchObject({ ready: 2, processed: 2 });
  expect(await run()).toMatchObject({ unchanged: 2, total: 2 });
  // "two" is as long as "one", so the size alone can't reveal the edit.
  writeFiles(folder, { "a/same.txt": "two" });
  expect(await run()).toMatchObject({ changed: 1, unchanged: 1, total: 2 });
  // Still two texts for two records: the text of the superseded record has not stayed beside the
  // new one.
  expect(readdirSync(join(host.knowledgeBaseVaultDir, ".sources/normalized"))).toHaveLength(2);
});

test("a flagged file stays flagged when it is imported again", { timeout }, async () => {
  const { run } = importing({ "half.json": "{" });
  await run();
  // A lone brace is not valid JSON. The repeated import must not hide that by calling the file
  // unchanged.
  expect(await run()).toMatchObject({ needsReview: 1, total: 1 });
});

test("a promotion during a long import is kept", { timeout }, async () => {
  const { folder, host, run } = importing({ "a.txt": "a" });
  const [first] = (await run()).sources;
  writeFiles(folder, { "b.txt": "b" });
  // The article must exist on disk, or reading the manifest would take the promotion for lost and
  // reset it to null.
  writeFiles(host.knowledgeBaseVaultDir, { "70_Sources/a.md": "a" });
  class SlowConverter extends Converter {
    override async convert(...input: Parameters<Converter["convert"]>) {
      // The promotion is written while normalizeSources is under way. An import that stored the
      // list it had read at its start would overwrite it.
      await markLlmWikiSourcesPromoted(host, [{ sourceIds: [first!.sourceId], articleId: "70_Sources/a" }]);
      return super.convert(...input);
    }
  }
  // Works on the host's vault, so the import and the promotion share one manifest. The normalizer
  // is built here to give it the slow converter.
  const { manifest } = await new SourceNormalizer(host.knowledgeBaseVaultDir, new SlowConverter()).normalizeSources([
    folder,
  ]);
  expect(manifest.sources).toMatchObject([
    { status: "unchanged", promotedArticleId: "70_Sources/a" },
    { status: "ready" },
  ]);
});

test("a long import records its files as it goes", { timeout }, async () => {
  // Only the performance clock is faked. Timers and file access go on as usual, and the test moves
  // the clock itself.
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const vaultDir = createTestFolder();
  const recorded: number[] = [];
  class SlowConverter extends Converter {
    override async convert(...input: Parameters<Converter["convert"]>) {
      // Counts the records that are already on disk when each conversion begins.
      recorded.push((await readSourceManifest(vaultDir)).sources.length);
      vi.advanceTimersByTime(600);
      return super.convert(...input);
    }
  }
  const folder = writeFiles(createTestFolder(), { "a.txt": "a", "b.txt": "b", "c.txt": "c" });
  const { manifest } = await new SourceNormalizer(vaultDir, new SlowConverter()).normalizeSources([folder]);
  // The first two conversions find nothing stored. Before the third, 1200 ms have passed on the
  // faked clock and two records are there; the finished import has all three.
  expect([...recorded, manifest.sources.length]).toEqual([0, 0, 2, 3]);
});

test("a conversion that takes too long is one failed record", async () => {
  // The limit of 1 is too short for the PDF. The second path does not exist, and a path that can't
  // be listed is taken for a file, so it gets a record as well.
  const { records } = await new SourceNormalizer(createTestFolder(), new Converter(1)).normalizeSources([
    join(samples, "report.pdf"),
    "/gone.txt",
  ]);
  // Neither failure rejects the import. The absent file has no content to hash, so its sha256 is
  // "unavailable".
  expect(records).toMatchObject([
    { quality: { warnings: [expect.stringContaining("超时")] } },
    { status: "failed", sha256: "unavailable" },
  ]);
});

test("the page sees no Feishu token, and clearing removes nothing outside the vault", { timeout }, async () => {
  const { folder, host, run } = importing({ "a.txt": "a", "b.doc": "b" });
  await run();
  // Lies outside the vault, where the normalizedPath "../keep.md" set below is to lead.
  const outside = writeFiles(host.storageRoot, { "keep.md": "kept" });
  const remote = {
    provider: "feishu",
    resourceKind: "docx",
    canonicalUrl: folder,
    revisionId: 1,
    contentHash: "",
    capturedAt: "",
  } as const;
  // Both tokens have the value that is searched for at the end. The two images must come out as a
  // single kind.
  const remoteSource = {
    ...remote,
    resourceToken: "secret",
    wikiNodeToken: "secret",
    embeddedResources: [{ kind: "image" }, { kind: "image" }],
  };
  // Turns both records into remote ones whose text seems to lie outside the vault, a state that
  // importing the two files does not produce.
  await updateSourceManifest(host.knowledgeBaseVaultDir, (sources) =>
    sources.map((source) => ({ ...source, kind: "feishu", remoteSource, normalizedPath: "../keep.md" })),
  );

  // Only a.txt is ready, as b.doc is unsupported. Clearing the one tries the deletion, and the
  // other stays in the answer to show what the page gets.
  const snapshot = await host.clearLlmWikiSourceRecords({ includeReady: true });
  expect(snapshot).toMatchObject({
    cleared: 1,
    sourcesPath: null,
    sources: [{ normalizedPath: null, remoteSource: { embeddedResourceKinds: ["image"] } }],
  });
  // The whole answer is searched as text, so a token is found in whichever field it turns up.
  expect(JSON.stringify(snapshot)).not.toContain("secret");
  expect(readFileSync(join(outside, "keep.md"), "utf8")).toBe("kept");
});

// In the first table a quoted cell holds a comma, doubled quotes and a line break. The comma after
// e makes an empty second cell, and the blank line at the end makes no row. In the second, a quote
// within an unquoted cell is an ordinary character, so the inch signs must not join the two lines.
test.each([
  [
    'a,"b,""c""\nd"\r\ne,\n\n',
    [
      ["a", 'b,"c"\nd'],
      ["e", ""],
    ],
  ],
  [
    '27" monitor,1\n24" monitor,2',
    [
      ['27" monitor', "1"],
      ['24" monitor', "2"],
    ],
  ],
])("the table %j", (text, rows) => {
  expect(Array.from(parseDelimitedRows(text, ","), ({ cells }) => cells)).toEqual(rows);
});

test("an import that was killed is told until another one has ended", async () => {
  const { folder, host, run } = importing({ "a.md": "A", "b.md": "B" });
  // Reports progress once and then never settles. The cleanup in markedWhileRunning is thus never
  // reached, and the mark stays as it would after a kill.
  vi.spyOn(host.sourceNormalizer, "normalizeSources").mockImplementationOnce((_, control) => {
    control?.onProgress(1, 329);
    return new Promise(() => {});
  });
  // Can't be awaited, as it never ends.
  void run();
  // A second host on the same storage stands for the next start: it has no running work of its
  // own, so it reads the mark. 329 is the total that was reported, not the one file done.
  const next = createTestHost(host.storageRoot);
  expect((await next.getLlmWikiSourceNormalizerSnapshot()).interruptedImport).toBe(329);
  // This host's normalizer is not mocked, so its import ends and removes the mark.
  await next.normalizeLlmWikiSources({ paths: [folder] });
  expect(await next.getLlmWikiSourceNormalizerSnapshot()).not.toHaveProperty("interruptedImport");
});

test("a damaged list of documents is made anew from the texts and articles, also without a copy", async () => {
  const { folder, host, run } = importing({ "plan.md": "# Plan", "notes.md": "# Notes" });
  const { sources } = await run();
  const plan = sources.find(({ originalName }) => originalName === "plan.md")!;
  // The source id in the front matter is all that ties the article to its document, and the
  // rebuild has to find the promotion through it.
  const article = `---\nllm_wiki_role: wiki_article\nsource_ids: [${plan.sourceId}]\n---\n# Plan`;
  writeFiles(host.knowledgeBaseVaultDir, { "70_Sources/plan.md": article });
  const manifest = join(host.knowledgeBaseVaultDir, ".sources/manifest.json");
  // Without the earlier copy, recovery has nothing to restore and must rebuild.
  rmSync(`${manifest}.previous`, { force: true });
  // 300 zero bytes are not JSON, so the file is there but can't be parsed.
  writeFileSync(manifest, Buffer.alloc(300));
  const rebuilt = (await readSourceManifest(host.knowledgeBaseVaultDir)).sources;
  // Sorted, because the rebuilt list follows the order of the files in the folder and not that of
  // the import.
  expect(rebuilt.map((record) => [record.originalName, record.promotedArticleId]).sort()).toEqual([
    ["notes.md", null],
    ["plan.md", "70_Sources/plan"],
  ]);
  // Both files are skipped only if the rebuilt records agree with them well enough to count as
  // unchanged, so the rebuild spares a new conversion.
  const again = await host.normalizeLlmWikiSources({ paths: [folder] });
  expect(again).toMatchObject({ total: 2, skipped: 2 });
});
