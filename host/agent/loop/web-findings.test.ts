import { expect, onTestFinished, test } from "vitest";
import { refusal } from "../../../dev/gateway/answer.ts";
import { startStandInWeb } from "../../../dev/web/stand-in-web.ts";
import { calling, startScriptedHost } from "../turn/scripted-host.fixture.ts";

async function startWithWeb() {
  const web = await startStandInWeb();
  // Closes the web server also when the test fails halfway.
  onTestFinished(() => web.close());
  const thread = await startScriptedHost();
  thread.host.providerService.webSearchPages = web.searchPages;
  return { ...thread, article: `${web.origin}/article` };
}

const search = calling("search_web", { query: "aurora 4" });
const noAnswer = refusal(400, "bad", "No such thing.");

test("when the model fails after it had pages fetched, the paused turn sums them up itself until it is resumed", async () => {
  const thread = await startWithWeb();
  const fetchPage = calling("fetch_url", { url: thread.article });
  await thread.ask(`Summarise ${thread.article}`, fetchPage, noAnswer);
  // The failure comes first, and the summary made without the model stands below it.
  const [failure, findings] = thread.session().messages.at(-1)!.blocks!;
  expect([failure?.kind, ...thread.statuses()]).toEqual(["failure", "paused"]);
  expect(findings).toMatchObject({
    text: expect.stringMatching(/^Grounded web content .*- Topic: .*\nSource: \[http.+\]\(http/s),
  });

  thread.gateway.scriptReplies({ text: "It is about Aurora." });
  await thread.resume();
  expect([thread.answer(), ...thread.statuses()]).toEqual([
    expect.stringContaining("It is about Aurora."),
    "completed",
  ]);
});

test("a model that never answers leaves what its search has found, with the addresses", async () => {
  const thread = await startWithWeb();
  // The first blank reply is asked about once more; the second ends the turn.
  await thread.ask("极光 4 有什么新消息？", search, { text: "" }, { text: "" });
  // A sentence with the number of results, a blank line, then the numbered links.
  expect(thread.answer()).toMatch(/^联网搜索已返回 \d+ 条.*\n\n1\. \[.+\]\(https?:.+\)/s);
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ kind: "markdown" }, { code: "silent" }]);
});

test("a model that denies its search results is shown them again, once", async () => {
  const thread = await startWithWeb();
  const denial = { text: "Sorry, the search returned no results." };
  await thread.ask("What is new with Aurora?", search, denial, { text: "Aurora 4 is out." });
  expect(thread.requests().at(-1)?.turns.at(-1)).toMatchObject({
    text: expect.stringMatching(/Do not say the search results are empty.*1\. .+\n {3}URL: /s),
  });
  expect(thread.answer()).toBe("Aurora 4 is out.");
  // In this turn the denial comes twice. isSearchShownAgain is set by the first, so the second is
  // let through as the answer and the turn completes.
  await thread.ask("And now?", search, denial, denial);
  expect([thread.answer(), ...thread.statuses()]).toEqual([denial.text, "completed", "completed"]);
});

test("a turn that has also looked at the project speaks of more than its search, to the model and to the user", async () => {
  const thread = await startWithWeb();
  const list = calling("run_command", { command: "ls" });
  const answer = { text: "The project has no results for Aurora." };
  // The answer says "no results" but is about the project. The listing makes webFindings return
  // null, so the answer isn't challenged.
  await thread.ask("Does the project use Aurora?", search, list, answer);
  expect(thread.answer()).toBe(answer.text);
  await thread.ask("Why does the build fail?", search, list, noAnswer);
  // The list must match in length, so the failure stands alone without a summary of the search.
  expect(thread.session().messages.at(-1)?.blocks).toMatchObject([{ kind: "failure" }]);
});

test("a model that goes on fetching when it should sum up is given its sources with the end of its tools", async () => {
  const thread = await startWithWeb();
  const fetchPage = calling("fetch_url", { url: thread.article });
  await thread.ask(`Summarise ${thread.article}`, ...Array(5).fill(fetchPage), { text: "It is about Aurora." });
  // One message holds all three in this order: the sources, the note that others wrote them, and
  // the end of the tools. Sources sent after that end might go unread.
  expect(JSON.stringify(thread.requests().at(-1)?.turns.at(-1))).toMatch(
    /You already have grounded fetched content below.*written by other people.*web summary tool loop budget is exhausted/,
  );
  expect(thread.answer()).toContain("It is about Aurora.");
});
