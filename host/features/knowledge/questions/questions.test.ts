/*
 * Puts questions to a whole test host whose Cloudflare calls go to a local double. The setup fills
 * a vault with two articles and leaves the account unconnected, so that a test decides when
 * vectors become possible. The tests then follow a question through refresh, search and answer,
 * and count the requests that reached the double.
 */
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { refusal } from "../../../../dev/cloudflare/answers.ts";
import { practiceAccount, practiceApiToken } from "../../../../dev/cloudflare/stand-in-cloudflare.ts";
import { calling, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { startTestCloudflare } from "../../publishing/publishing.fixture.ts";
import { writeFiles } from "../vault.fixture.ts";

/**
 * The articles share no subject or language, so a hit's id shows which text was found. Each test
 * gets its own host and double, since the pause after a failure is kept on the host.
 */
async function start() {
  const thread = await startScriptedHost();
  const { host } = thread;
  const { cloudflare, standIns } = await startTestCloudflare();
  host.options.standIns = standIns;
  writeFiles(host.knowledgeBaseVaultDir, {
    "rent.md": "仓库租金每月八千元。",
    "pets.md": "The kitten sleeps all day.",
  });
  const connect = () => {
    host.saveCloudflareConfig({
      ...host.cloudflareConfig,
      workersAccountId: practiceAccount.id,
      workersAiApiToken: practiceApiToken,
    });
  };
  return Object.assign(thread, {
    connect,
    cloudflare,
    embeddingCalls: () => cloudflare.asked.length,
  });
}

test("a new user's vault is empty, not unreadable", async () => {
  // Each of the three calls is the first on its own host, so none can rely on a folder that
  // another one made.
  expect(existsSync((await createTestHost().getLlmWikiSnapshot()).vaultPath)).toBe(true);
  expect((await createTestHost().answerLlmWiki({ question: "x", searchMode: "local-text" })).retrieval?.outcome).toBe(
    "empty",
  );
  expect((await createTestHost().retrieveLlmWiki({ query: "x" })).retrieval.outcome).toBe("empty");
});

test("without an account a question is answered by words and says so; with one, by meaning", async () => {
  const { host, connect, embeddingCalls } = await start();
  expect(await host.answerLlmWiki({ question: "仓库租金是多少" })).toMatchObject({
    answer: expect.stringMatching(/\[1\].*八千元/s),
    warning: expect.stringContaining("已使用本地文字检索"),
    retrieval: { mode: "local-text", reason: "configuration" },
  });
  // Connecting works at once although the question before it failed for want of an account: a
  // "configuration" failure starts no pause.
  connect();
  await host.answerLlmWiki({ question: "kitten", searchMode: "local-text" });
  // The account is there by now, yet a question that asks for local text sends nothing.
  expect(embeddingCalls()).toBe(0);
  // Neither "sleepy" nor "kitty" begins a word of the article, so the words alone would not find
  // it.
  const { citations, retrieval } = await host.answerLlmWiki({ question: "sleepy kitty" });
  expect([citations[0]?.articleId, retrieval?.mode]).toEqual(["pets", "hybrid"]);
  expect((await host.getLlmWikiSnapshot()).searchHealth.mode).toBe("semantic");
});

test.each([
  [401, "authorization"],
  [429, "rate_limited"],
])("after a %i the service is left alone for a while", async (status, reason) => {
  const { host, cloudflare, connect, embeddingCalls } = await start();
  connect();
  // The list holds one refusal; after it, shift returns undefined and the double answers normally.
  const refusals = [refusal(status, 10_000, "No.")];
  cloudflare.behaviour.before = () => refusals.shift();
  expect(await host.retrieveLlmWiki({ query: "kitten" })).toMatchObject({
    hits: [{}],
    warning: `已使用本地文字检索（${reason}），语义检索暂不可用。`,
  });
  await host.retrieveLlmWiki({ query: "kitten" });
  // The first search spends the single request on its refresh and finds no vectors, so it doesn't
  // embed the query. The second is stopped by the pause before it sends anything.
  expect(embeddingCalls()).toBe(1);
  // Ends the pause by hand instead of waiting 30 seconds.
  host.llmWikiEmbeddingUnavailableUntilMs = 0;
  // A limit of -3 is raised to 1, hence exactly one hit.
  expect(await host.retrieveLlmWiki({ query: "kitten", limit: -3 })).toMatchObject({
    mode: "hybrid",
    hits: [{ articleId: "pets" }],
  });
});

test("the agent's search reaches the vault", async () => {
  const thread = await start();
  // The script has the model call the search tool first and then close with the text.
  await thread.ask("What is the rent?", calling("kb_search", { query: "租金" }), { text: "8000." });
  expect(thread.toolResults()[0]).toContain("八千元");
});

test("half an answer of the model gives way to the excerpts", async () => {
  const { host, gateway } = await start();
  // The reply stops before "八千元", so finding that in the answer proves that it came from the
  // article.
  gateway.scriptReplies({ text: "每月八", atLimit: true });
  expect(await host.answerLlmWiki({ question: "仓库租金是多少" })).toMatchObject({
    answer: expect.stringContaining("八千元"),
    isFallback: true,
  });
});
