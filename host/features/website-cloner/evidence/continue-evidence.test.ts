/*
 * Runs clone tasks from the prompt to an approval card or to the end of their chain, mostly
 * against local sample sites that start once and close after the last test. startWithDesktop gives
 * a thread whose hidden pages are recorded as they open, so a test can see what was opened and
 * closed. Where a test needs a certain outcome of the capture, it puts its own evidence provider
 * into the host's options.
 */
import { readdirSync } from "node:fs";
import { afterAll, expect, test } from "vitest";
import { startSampleSites } from "../../../../dev/website-cloner/sample-sites.ts";
import type { HiddenPage, HiddenPageOptions } from "../../../../shared/system/hidden-pages.ts";
import { startThread } from "../../../permissions/approvals/approvals.fixture.ts";
import { isSessionRunning } from "../../../sessions/threads/running-sessions.ts";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";

const sites = await startSampleSites();
afterAll(sites.close);

/**
 * Five minutes, used both as the limit of a test and as that of a poll inside it.
 */
const slow = { timeout: 300_000 };

async function startWithDesktop() {
  const thread = await startThread();
  const desktop = createTestDesktop();
  const pages: HiddenPage[] = [];
  async function open(options: HiddenPageOptions): Promise<HiddenPage> {
    const page = await desktop.hiddenPages.open(options);
    pages.push(page);
    return page;
  }
  // Only the opening of hidden pages is replaced; the rest of the test desktop stays as it is.
  Object.assign(thread.host.options, { desktop: { ...desktop, hiddenPages: { open } } });
  // The array is the one that open fills, so it grows during the test. The chain is a function
  // because its state must be read at the moment of the check.
  return Object.assign(thread, { pages, chain: () => thread.host.taskChains.getChain(thread.sessionId) });
}

test("a stop during the capture closes its pages and ends the chain", slow, async () => {
  const thread = await startWithDesktop();
  await thread.ask(`复刻 ${sites.origin}/endless`);
  await thread.respond();
  // The stop has to come while the capture is under way, so the test first waits until three pages
  // are open.
  await expect.poll(() => thread.pages.length, slow).toBe(3);
  await thread.host.pauseSession(thread.sessionId);
  expect(thread.pages.map(({ isClosed }) => isClosed)).toEqual([true, true, true]);
  expect(thread.chain()).toMatchObject({ state: "failed", phase: "user-cancelled" });
});

test("under full access a clone runs from its prompt to its build without a card", slow, async () => {
  const thread = await startWithDesktop();
  thread.setMode("auto");
  // With npm denied the run ends at a command, after the project's files were written. That is why
  // the test expects a failed status along with a finished file.
  thread.setRules("commands", { deny: ["npm"] });
  await thread.send(`复刻 ${sites.origin}`);
  await expect.poll(thread.statuses, slow).toEqual(["failed"]);
  await thread.rested();
  expect([thread.chain()?.phase, thread.approval()]).toEqual(["command-denied", null]);
  expect(thread.file("127-0-0-1-clone/src/lib/site-data.ts")).toContain("Leaves from Wuyi");
});

test("a clone that was asked for without an address begins when the next prompt is nothing but one", async () => {
  const thread = await startThread();
  await thread.ask("Clone a web page, but in green", { text: "Which one?" });
  await thread.ask("https://tea.example/menu", { text: "What shall I do with it?" });
  // The card must carry the earlier request joined to the address, or the wish for green would be
  // lost.
  expect(thread.approval()?.websiteClonerEvidence).toMatchObject({
    targetUrl: "https://tea.example/menu",
    prompt: "Clone a web page, but in green https://tea.example/menu",
  });
});

test("a target that the web rules block is not opened, and the task ends with the reason", async () => {
  const thread = await startWithDesktop();
  const expectedRevision = thread.host.securityCenterSettings.revision;
  thread.host.updateSecurityCenterSettings({ expectedRevision, network: { blockAll: true, allow: [], deny: [] } });
  await thread.ask(`复刻 ${sites.origin}`);
  await thread.approve();
  expect(thread.session().executionHistory[0]?.summary).toContain("Security Center blocked");
  // No page was opened and the workspace is still empty, so the refusal came before anything was
  // written.
  expect([thread.pages, readdirSync(thread.workspace), thread.statuses()]).toEqual([[], [], ["failed"]]);
  expect(isSessionRunning(thread.host, thread.session())).toBe(false);
});

test("in an English window a missing page is called that, and not restricted", async () => {
  const thread = await startWithDesktop();
  thread.host.updateDesktopPreferences({ language: "en-US" });
  // Without the const assertion the reason would widen to a plain string.
  const crawlability = { ok: false, reasons: ["error-page" as const] };
  thread.host.options.websiteClonerBrowserEvidenceProvider = async () => ({ captures: [], crawlability });
  await thread.ask(`clone ${sites.origin}/gone`);
  await thread.approve();
  const summary = thread.session().executionHistory[0]?.summary;
  expect(summary).toContain("not found");
  // The summary may hold no Chinese character, which would mean that the window's language was
  // ignored.
  expect(summary).not.toMatch(/\p{Script=Han}|restrict/u);
});

test.for(["default", "auto"] as const)(
  "in %s mode a capture that fails ends the task with the reason",
  async (mode) => {
    const thread = await startWithDesktop();
    thread.host.options.websiteClonerBrowserEvidenceProvider = () => Promise.reject(new Error("The browser crashed."));
    thread.setMode(mode);
    await thread.ask(`复刻 ${sites.origin}`);
    // In auto mode there is no card to approve, so the capture starts from the prompt alone.
    if (mode === "default") await thread.approve();
    expect(thread.session().executionHistory[0]?.summary).toContain("The browser crashed.");
    // The failed task must also have given back its slot.
    expect([thread.statuses(), thread.chain()?.state, thread.takenSlots()]).toEqual([["failed"], "failed", 0]);
  },
);
