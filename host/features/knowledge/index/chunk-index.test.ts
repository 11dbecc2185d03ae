/*
 * Tests how the articles of a vault are listed, cut into chunks, embedded and searched. Embedders
 * are mocks, so their recorded calls show which chunks were taken as new. A restart is a second
 * `openVault` on the same folder, which has what the first one stored on disk to go on. The later
 * tests go to the limits: long articles, very many sections, damaged index files.
 */
import { readFileSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { openVault, writeFiles } from "../vault.fixture.ts";
import { chunkText } from "./chunk-text.ts";

/**
 * Each heading starts a chunk of its own, so `sections(6)` makes six chunks.
 */
const sections = (count: number) => Array.from({ length: count }, (_, number) => `## Row ${number}`).join("\n");
/**
 * The first number has more decimals than the index stores, which makes the rounding visible.
 */
const embedding = () => vi.fn(async (texts: string[]) => texts.map(() => [0.123456789, 1]));
const indexPath = (vaultDir: string) => join(vaultDir, ".index", "vectors.json");

test("the listing follows the disk, and leaves out hidden folders and the agenda", async () => {
  const { base, vaultDir } = openVault({
    "b.md": "---\ntitle: Bee\ntags: one\nupdated: 2026-01-02\n---\nx",
    "a/broken.md": "---\nname: [\n---\nx",
    "c.MD": "x",
    ".backups/d.md": "x",
    "60_Agenda/e.md": "x",
    "f.md": "---\nkind: agenda\n---\n",
  });
  // The match also fixes the length, so the other four files are left out, `c.MD` because of its
  // capital extension. Broken front matter leaves an article in the list under its file name, and
  // tags that aren't a list count as none.
  expect(await base.listArticles()).toMatchObject([
    { articleId: "a/broken", title: "broken" },
    { title: "Bee", tags: [], updated: "2026-01-02T00:00:00.000Z" },
  ]);
  await expect(base.readArticle("a/broken")).rejects.toThrow();
  rmSync(join(vaultDir, "a"), { recursive: true });
  // No reindex follows: the listing has to notice the deleted folder and the edit by itself.
  writeFiles(vaultDir, { "b.md": "---\nname: Edited\n---\n" });
  expect(await base.listArticles()).toMatchObject([{ title: "Edited" }]);
});

test("a start lists the articles without reading them, as long as none has changed", async () => {
  const { base, vaultDir } = openVault({ "a.md": "---\ntitle: Ay\n---\nx", "b.md": "x" });
  await base.reindex();
  const overview = await base.getOverview();
  expect(overview).toMatchObject({ articles: [{ title: "Ay" }, {}], searchHealth: { vectorizedChunks: 2 } });

  const restarted = openVault({}, { vaultDir }).base;
  // With no call of `listArticles`, the equal overview must come from what the first run stored.
  const read = vi.spyOn(restarted, "listArticles");
  expect([await restarted.getOverview(), read.mock.calls]).toEqual([overview, []]);
  writeFiles(vaultDir, { "b.md": "---\ntitle: Bee\n---\nx" });
  expect(await restarted.getOverview()).toMatchObject({ articles: [{ title: "Ay" }, { title: "Bee" }] });

  // A stored overview that can't be parsed is made anew, not reported as an error.
  writeFiles(vaultDir, { ".index/overview.json": "{" });
  expect((await openVault({}, { vaultDir }).base.getOverview()).articles).toHaveLength(2);
});

test("a long section becomes overlapping windows, each of which tells its page", () => {
  const text = Array.from({ length: 1_000 }, (_, number) => number + 1).join("\n");
  // The heading and its blank line take 11 of the 14 characters, so the last three show where each
  // window starts: at 1, 463 and 925, which is 462 numbers apart. Newlines within a window have
  // become spaces, while the short section stays as it was.
  expect([...chunkText(`## Short\nline\n## Page 7\n\n${text}`)].map((chunk) => chunk.slice(0, 14))).toEqual([
    "## Short\nline",
    "## Page 7\n\n1 2",
    "## Page 7\n\n463",
    "## Page 7\n\n925",
  ]);
  expect([...chunkText(" \n")]).toEqual([]);
});

test("only what has changed is embedded, once, also after a restart; another model embeds all again", async () => {
  const embedder = embedding();
  const { base, vaultDir } = openVault({ "a.md": "## One\n## Two\n  }" }, { embedder });
  // Two runs at the same time must not embed the chunks twice; the list of calls at the end shows
  // them once.
  await Promise.all([base.reindex(), base.reindex()]);
  expect(JSON.parse(readFileSync(indexPath(vaultDir), "utf8"))).toMatchObject([
    { chunkId: "a#0", vector: [0.123457, 1] },
    {},
  ]);

  let model = "";
  const restarted = openVault({}, { vaultDir, embedder, embeddingModel: () => model }).base;
  // Writing a new file in place of the old one would change the inode, so the same number shows
  // that a run without changes left the index alone.
  const { ino } = statSync(indexPath(vaultDir));
  await restarted.reindex();
  expect(statSync(indexPath(vaultDir)).ino).toBe(ino);
  writeFiles(vaultDir, { "a.md": "## One\n## Three" });
  await restarted.reindex();
  model = "other";
  // Vectors of one model can't be compared with those of another, so until the next reindex they
  // count as unavailable.
  expect((await restarted.searchWithMetadata("one")).retrieval.reason).toBe("vectors_unavailable");
  await restarted.reindex();
  // One entry for each call: both chunks, the changed one, then both again for the other model.
  // The search in between sent nothing.
  expect(embedder.mock.calls.flat()).toEqual([["## One", "## Two\n  }"], ["## Three"], ["## One", "## Three"]]);
});

test.each([
  ["413 payload too large", "request_limit", [4, 2, 1, 1, 2, 2], 5],
  ["fetch failed", "network", [4], 0],
])("an embedder that fails with %j", async (message, failureCategory, sizes, vectorizedChunks) => {
  const embedder = vi.fn(async (texts: string[]) => {
    if (texts.includes("## Row 1")) throw new Error(message);
    return texts.map(() => [1]);
  });
  const { base } = openVault({ "a.md": sections(6) }, { embedder, embeddingBatchSize: 4 });
  expect(await base.reindex()).toEqual({ indexed: 6, failureCategory });
  expect(embedder.mock.calls.map(([texts]) => texts.length)).toEqual(sizes);
  expect(await base.getSearchHealth()).toMatchObject({ vectorizedChunks });
});

test("chunks beyond the ten thousandth are not embedded, and are found by their words", async () => {
  const embedder = embedding();
  const { base } = openVault({ "a.md": `${sections(10_005)}\nzebra` }, { embedder });
  await base.reindex();
  await base.reindex();
  // The second run doesn't go on with the remaining five chunks either.
  expect(embedder.mock.calls.flat(2)).toHaveLength(10_000);
  expect((await base.searchWithMetadata("zebra")).hits[0]?.chunkId).toBe("a#10004");
});

test("of an article that is too long for the memory the start is searched, and the user is told", async () => {
  // Notes are often one line each.
  const log = `zebra ${`${"x".repeat(1023)} `.repeat(33 * 1024)} giraffe`;
  // The words stand at both ends of about 33 million characters: zebra is found in the log, but
  // giraffe lies beyond the cut and is found in the note alone.
  const { base } = openVault({ "log.md": log, "note.md": "giraffe" });
  const articlesOf = async (word: string) =>
    (await base.searchWithMetadata(word)).hits.map(({ articleId }) => articleId);
  expect([await articlesOf("zebra"), await articlesOf("giraffe")]).toEqual([["log"], ["note"]]);
  expect((await base.searchWithMetadata("zebra")).retrieval.cutArticles).toEqual({ count: 1, first: "log" });
  const note = "《log》过长，只检索了开头部分。";
  expect((await base.searchWithMetadata("zebra")).warning).toContain(note);
  expect((await base.getSearchHealth()).message).toContain(note);
});

test("an article of countless tiny sections takes no room from the others, and the user is told", async () => {
  // The searched word comes first, so it is found even when most of the 120,000 sections are cut
  // off.
  const tiny = (name: string) => [`${name}.md`, `## zebra\n${sections(120_000)}\n## ${name}`];
  const { base } = openVault({
    ...Object.fromEntries(["b", "c"].map(tiny)),
    "note.md": `${sections(300)}\n## giraffe`,
  });
  const { hits, retrieval, warning } = await base.searchWithMetadata("giraffe zebra");
  // The giraffe stands at the very end of the note, so finding it shows that the small article was
  // kept whole.
  expect(new Set(hits.map(({ articleId }) => articleId))).toEqual(new Set(["note", "b", "c"]));
  expect(retrieval.chunkCount).toBeLessThan(50_001);
  expect(retrieval.cutArticles).toEqual({ count: 2, first: "b" });
  expect(warning).toContain("《b》等 2 篇资料过长，只检索了开头部分。");
});

test("articles that are a little too long together are searched nearly whole", async () => {
  // 32 articles of 1,050 KiB come to almost 33 MiB. The word stands after 800 KiB, so each article
  // can lose no more than its last part.
  const [start, rest] = [800, 250].map((length) => "x".repeat(length * 1024));
  const article = (number: number) => [`a${number}.md`, `${start}\ngiraffe${number}\n${rest}`];
  const { base } = openVault(Object.fromEntries(Array.from({ length: 32 }, (_, number) => article(number))));
  const { hits, warning } = await base.searchWithMetadata("giraffe7");
  expect([hits[0]?.articleId, warning]).toEqual(["a7", expect.stringContaining("等 32 篇资料过长")]);
});

test("a long index is stored without a wrong character", async () => {
  // The last character of the group takes two UTF-16 units. The leading "a" puts its halves at
  // offsets 3 and 4, 7 and 8 and so on, so cutting the text at any multiple of four would split
  // one.
  const texts = [`a${"仓库𠮷".repeat(40_000)}`, "b"];
  const { base, vaultDir } = openVault({ "a.md": texts[0]!, "b.md": texts[1]! });
  await base.reindex();
  const stored: { text: string }[] = JSON.parse(readFileSync(indexPath(vaultDir), "utf8"));
  expect(stored.map(({ text }, index) => text === texts[index])).toEqual([true, true]);
});

test.each(['""', "{}", '[{"chunkId":"a#0"}]', '[\n  {\n    "chunkId": "a#0"'])(
  "the index %j is invalid and gets replaced",
  async (text) => {
    const { base } = openVault({ "a.md": "word", ".index/vectors.json": text });
    // The search falls back on words and still finds the article.
    expect((await base.searchWithMetadata("word")).retrieval).toMatchObject({
      outcome: "matched",
      reason: "index_invalid",
    });
    await base.reindex();
    expect((await base.searchWithMetadata("word")).retrieval.mode).toBe("hybrid");
  },
);

test("the health check finds broken links, orphans and an index that lags behind", async () => {
  const { base } = openVault({
    "a.md":
      "_[[Bee|label]]_ |[[z\\|label]]| [[gone]] `[[code]]` [[x.png]] if [[ -f x ]] [[ a == b ]] [[:space:]] rows[[1]]",
    "n/b.md": "---\nname: Bee\n---\nx",
    "z.md": "x",
  });
  // `Bee` is found by its name and `z` despite the escaped pipe. Code, pictures, shell tests,
  // character classes and `rows[[1]]` don't count as links, so `gone` alone is broken. Nothing was
  // indexed, so all three chunks are missing.
  expect((await base.healthCheck()).issues).toMatchObject([
    { kind: "broken-link", articleId: "a", target: "gone" },
    { kind: "orphan-article", articleId: "a", action: { targetArticleId: "n/b" } },
    { detail: "Index is not current: 3 changed or missing chunks, 0 removed chunks." },
  ]);
});
