/*
 * Checks the order of hits on small vaults, by words alone and with vectors. The texts are built
 * so that common wording competes with the rare words of the subject.
 */
import { expect, test } from "vitest";
import { openVault } from "../vault.fixture.ts";

/**
 * Made of asking words plus "server", which thereby becomes common in the library and weighs
 * little against "backup".
 */
const chatter = "How do the others do it? They read about the server and what it should do. ";
const library = {
  "a-chatter.md": chatter.repeat(3),
  "b-more-chatter.md": chatter,
  "c-mentions.md": `${chatter.repeat(20)}A backup is mentioned once.`,
  "x-backups.md": `${chatter}Backups: the backup of the server runs at night.`,
  "y-nfs.md": "What to know: NFS shares folders.",
};

test.each([
  ["words", false],
  ["meaning and words", true],
])("by %s, equal scores are ordered by the rare words that a chunk uses most", async (_, isIndexed) => {
  const { base } = openVault(library);
  if (isIndexed) await base.reindex();
  const { hits } = await base.searchWithMetadata("How do the server backups run?", { limit: 2 });
  // Both reach the highest word score, 1.05 + 0.05 * 1 = 1.1, so relevance alone decides. In the
  // vault's own order, "c-mentions" would come first.
  expect(hits).toMatchObject([
    { articleId: "x-backups", score: 1.1 },
    { articleId: "c-mentions", score: 1.1 },
  ]);
});

test("the words of asking make no strong match", async () => {
  // "What", "should" and "about" also stand in the chatter; only "NFS" is left as a subject.
  const { hits } = await openVault(library).base.searchWithMetadata("What should I know about NFS?");
  expect(hits[0]?.articleId).toBe("y-nfs");
});

test("a Chinese question finds its subject before the texts that share its wording", async () => {
  // Four copies make the pairs of this wording common and therefore light, while "登录" and "失败"
  // occur in one article.
  const wording = "有问题的时候，应该检查什么，要看情况。";
  const { base } = openVault({
    "a.md": wording,
    "b.md": wording,
    "c.md": wording,
    "d.md": wording,
    "z.md": "登录失败：查看登录日志。",
  });
  const { hits } = await base.searchWithMetadata("登录失败应该检查什么");
  expect(hits[0]?.articleId).toBe("z");
});

test("the most relevant article is cited although a lesser one holds the question word for word", async () => {
  const { base } = openVault({
    "disks.md": "磁盘需要加密。加密用的磁盘加上口令，磁盘就安全了。",
    "index.md": `另见磁盘加密一节。${"这里讲的是别的事情。".repeat(60)}`,
  });
  // "index" has the four characters in a row, once in a long text. "disks" never does, but uses
  // "磁盘" three times and "加密" twice in a short one.
  expect((await base.answer("磁盘加密")).citations.map(({ articleId }) => articleId)).toEqual(["disks", "index"]);
});
