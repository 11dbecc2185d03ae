// Measures questions to a large knowledge base against what ripgrep needs for the same words.

import { spawnSync } from "node:child_process";
import { appendFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { KnowledgeBase } from "../../host/features/knowledge/knowledge-base.ts";
import { tokenizeQuery } from "../../host/features/knowledge/search/query-terms.ts";
import { words } from "../../shared/text/words.ts";
import { median, watchEventLoop } from "./measure.ts";

const articles = 5_000;
/**
 * Both ask for words that the vocabulary lacks and that `writeArticle` adds to every 500th
 * article, so 10 of the 5,000 hold them.
 */
const questions = ["仓库的租金是多少", "warehouse rent in the second quarter"];
const vocabulary = words(
  "项目 进度 客户 合同 预算 会议 发布 测试 设计 团队 plan review budget release customer design team report",
);
/**
 * Worked out once in advance, so that the embedder adds next to nothing to the times measured.
 */
const vectors = Array.from({ length: 16 }, (_, seed) =>
  Array.from({ length: 1_024 }, (_, place) => Math.sin(seed * place + 1)),
);

export async function benchKnowledge(): Promise<string[]> {
  const vaultDir = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  try {
    for (let number = 0; number < articles; number++) writeArticle(vaultDir, number);
    // Another call gives a second base on the same folder with none of the first one's memory,
    // which serves as a restart below.
    const open = () => new KnowledgeBase({ vaultDir, embedder });
    const base = open();
    const lines = [
      await watched("the first question, which reads every article,", () => base.answerLocalText(questions[0]!)),
    ];
    // These follow the first question, so the reading of the articles isn't counted in them.
    for (const question of questions) lines.push(await askingByWords(base, vaultDir, question));
    lines.push(await watched("embedding every article", () => base.reindex()));
    // Article 0 lies in folder 0, as 0 % 10 is 0. The line changes this one file, and the next
    // reindex has to find it among all the others.
    appendFileSync(join(vaultDir, "0", "0.md"), "One more line.\n");
    lines.push(await watched("a reindex after one edit", () => base.reindex()));
    lines.push(
      await watched("a question by meaning with its reindex", () =>
        base.reindex().then(() => base.answer(questions[0]!)),
      ),
    );
    // The base is opened inside the measured work, so that the cost of opening it counts too.
    lines.push(await watched("the same after a restart", () => open().answer(questions[0]!)));
    return lines;
  } finally {
    rmSync(vaultDir, { recursive: true });
  }
}

/** Lets the event loop run, as a request would. */
function embedder(texts: string[]): Promise<number[][]> {
  // The vector depends on the text's length alone: 35 characters get vector 35 % 16 = 3. The same
  // text thus gets the same vector in each run.
  return new Promise((resolve) =>
    setImmediate(
      resolve,
      texts.map(({ length }) => vectors[length % vectors.length]!),
    ),
  );
}

function writeArticle(vaultDir: string, number: number): void {
  const folder = join(vaultDir, `${number % 10}`);
  // The sine stands in for chance but gives the same articles in each run. Article 0 uses the
  // places 0 to 299 and article 1 goes on at 300, so no two words share an argument; the very
  // first gets sin(0) = 0 and with it the first word of the vocabulary.
  const body = Array.from(
    { length: 300 },
    (_, place) => vocabulary[Math.floor(Math.abs(Math.sin(number * 300 + place)) * 1e6) % vocabulary.length],
  );
  const rare = number % 500 === 0 ? "仓库的租金 warehouse rent for the quarter" : "";
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, `${number}.md`),
    `---\nname: Note ${number}\ntags: [work]\n---\n${body.join(" ")} ${rare}\n`,
  );
}

/**
 * Ripgrep and the knowledge base take turns in each of the 15 rounds, so that a busy spell of the
 * machine slows both and hardly moves their ratio.
 */
async function askingByWords(base: KnowledgeBase, vaultDir: string, question: string): Promise<string> {
  // Each term gets its own `-e`, such as `-e warehouse -e rent`: ripgrep then counts lines with
  // any of them, and a term that begins with a dash isn't read as an option.
  const patterns = tokenizeQuery(question).flatMap((term) => ["-e", term]);
  const runs = [];
  for (let run = 0; run < 15; run++) {
    const start = performance.now();
    const { error } = spawnSync("rg", ["--ignore-case", "--fixed-strings", "--count", ...patterns, vaultDir]);
    // Set when ripgrep could not be run, for example because it isn't installed. Finding nothing
    // is merely an exit code and doesn't end up here.
    if (error) throw error;
    // The fields are evaluated in order, so `floor` is fixed before the question to the base
    // starts. With the spread first, it would include the answer's time.
    runs.push({ floor: performance.now() - start, ...(await watchEventLoop(() => base.answerLocalText(question))) });
  }
  const took = median(runs.map(({ took }) => took));
  // A ratio of two medians, not the median of ratios: 30 ms against 20 ms gives 1.50.
  const times = took / median(runs.map(({ floor }) => floor));
  const stall = median(runs.map(({ stall }) => stall));
  return `"${question}" over ${articles} articles takes ${took.toFixed(0)} ms, ${times.toFixed(2)} times ripgrep (goal: 3), ${stalling(stall)}`;
}

/**
 * Runs the work once, unlike the function of this name in `measure.ts`, because a second run would
 * find the articles already read or embedded.
 */
async function watched(what: string, work: () => Promise<unknown>): Promise<string> {
  const { took, stall } = await watchEventLoop(work);
  return `${what} takes ${took.toFixed(0)} ms, ${stalling(stall)}`;
}

const stalling = (ms: number) => `and holds the host for at most ${ms.toFixed(0)} ms (goal: 20)`;
