/*
 * Drives the cards of a turn's files in a real browser page, by click, pointer and keyboard, while
 * mocks stand in for the functions that the conversation is opened with. Before each test a
 * conversation with `run.sh` and `/b.md` is drawn; a test that needs other functions opens the
 * conversation anew and shows its own thread. The answer of `getArtifactFileCapabilities` steers
 * what a click or a menu offers, and `performArtifactFileAction` records what was asked for. Those
 * answers come asynchronously, so the tests poll for the outcome before they assert what must not
 * have happened.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { ArtifactFileCapabilities } from "../../../shared/window/artifact-files.ts";
import { action, artifact } from "../../runtime/turn/turn-records.fixture.ts";
import { draw, find, openConversation, prompt, showThread, textsOf } from "../conversation.fixture.ts";
import { joinConversation } from "../neighbours.ts";

/**
 * A text file with two editors and no default app. Tests spread it and change the one or two
 * answers that matter to them.
 */
const script: ArtifactFileCapabilities = {
  exists: true,
  isDirectory: false,
  canCopyText: true,
  canOpenDefault: false,
  apps: [
    { id: "typora", label: "Typora" },
    { id: "cursor", label: "Cursor" },
  ],
  canChooseOtherApp: false,
  canOpenTerminal: false,
};

const getArtifactFileCapabilities = vi.fn<(path: string) => Promise<ArtifactFileCapabilities>>();
const performArtifactFileAction = vi.fn(async () => ({ ok: true }));
/**
 * Direct children alone are read. A separator shows as "", a submenu is not included because it
 * hangs on the body, and without a menu the list is empty.
 */
const menuItems = () =>
  [...document.querySelectorAll("[data-artifact-context-menu] > *")].map(({ textContent }) => textContent);
/**
 * Both attributes are needed, since the file's link carries the same `data-artifact-path`.
 */
const moreButton = (path: string) => find(`[data-artifact-menu][data-artifact-path="${path}"]`);

beforeEach(() => {
  // A reset also drops one-time answers that a test has queued and not used up. The other mock is
  // merely cleared, which forgets its calls and keeps its `{ ok: true }`.
  getArtifactFileCapabilities.mockReset().mockResolvedValue(script);
  performArtifactFileAction.mockClear();
  openConversation({ getArtifactFileCapabilities, performArtifactFileAction });
  showThread({
    messages: [prompt()],
    toolActionResults: [action({ artifacts: [artifact("run.sh"), artifact("/b.md")] })],
  });
});

test("a script opens in an editor, by its path in the workspace", async () => {
  find(".artifact-result-link").click();
  // Comparing the whole list of calls also proves that there was just one. Cursor is picked
  // although Typora comes first, and the relative "run.sh" arrives as a full path.
  await expect
    .poll(() => performArtifactFileAction.mock.calls)
    .toEqual([[{ path: "/projects/project/run.sh", action: "open-with", appId: "cursor" }]]);
  expect(menuItems()).toEqual([]);
});

test("a script's text is shown for a preview, and where there is no editor", async () => {
  openConversation({
    getArtifactFileCapabilities,
    performArtifactFileAction,
    readArtifactText: async (path) => `echo ${path}`,
  });
  showThread({ messages: [prompt()], toolActionResults: [action({ artifacts: [artifact("/run.sh")] })] });
  async function showsText(): Promise<void> {
    await expect.poll(() => find(".artifact-text code")?.textContent).toBe("echo /run.sh");
    // The text has to be gone before the next click, or the second check could pass on what the
    // first click left.
    await userEvent.keyboard("{Escape}");
    await expect.poll(() => find(".artifact-text")).toBeNull();
  }
  find(".artifact-card-actions [data-artifact-open]").click();
  await showsText();
  // With no app to open the script, the same link that led to an editor above now shows the text.
  getArtifactFileCapabilities.mockResolvedValue({ ...script, apps: [] });
  find(".artifact-result-link").click();
  await showsText();
  expect(performArtifactFileAction).not.toHaveBeenCalled();
});

test("an edited page is published as its edited copy", async () => {
  const publishArtifact = vi.fn();
  openConversation({
    findLatestHtmlVersion: async (page) => ({
      path: page.sourceHtmlPath.replace(".html", "-edited.html"),
      needsSite: false,
    }),
  });
  joinConversation({ publishArtifact });
  showThread({
    messages: [prompt()],
    toolActionResults: [action({ artifacts: [artifact("/tea.html")] })],
  });
  find("[data-artifact-cloudflare]").click();
  await expect.poll(() => publishArtifact.mock.lastCall?.[0].sourcePath).toBe("/tea-edited.html");
});

test("the card of a published page leads to its address, also while later turns go on", async () => {
  const openExternalUrl = vi.fn(async () => true);
  openConversation({
    // The second file gets no address, so the single link expected below also shows that `/b.html`
    // has none.
    cfFindPublishedAddresses: async (paths) => paths.map((path) => (path === "/a.html" ? "https://a.pages.dev" : null)),
    openExternalUrl,
  });
  showThread({
    messages: [prompt()],
    toolActionResults: [action({ artifacts: [artifact("/a.html"), artifact("/b.html")] })],
  });
  await expect.poll(() => textsOf("[data-thread-source-url]")).toEqual(["https://a.pages.dev"]);
  // Draws the thread once more, to show that the link outlives a render.
  draw();
  find("[data-thread-source-url]").click();
  // The address comes out in the normal form of a URL, with a slash after the bare host.
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith("https://a.pages.dev/");
});

test("the menu works by keyboard alone and gives the focus back", async () => {
  moreButton("/b.md").focus();
  expect(find("[data-artifact-path-tooltip]").textContent).toBe("/b.md");
  await userEvent.keyboard("{Enter}");
  await expect.poll(menuItems).toEqual(["打开方式", "", "另存为", "复制路径", "复制文件内容", "", "在文件夹中显示"]);
  // End goes to the last item, the arrow down wraps round to the first, and the arrow right opens
  // its submenu. Escape then closes the submenu alone and puts the focus back on its trigger.
  await userEvent.keyboard("{End}{ArrowDown}{ArrowRight}{Escape}");
  expect(document.activeElement?.textContent).toBe("打开方式");
  // The submenu opens with Typora focused, so one step down reaches Cursor. In a window narrower
  // than 520 px the back button would come first and the step would end on Typora.
  await userEvent.keyboard("{ArrowRight}{ArrowDown}{Enter}");
  expect(performArtifactFileAction).toHaveBeenCalledExactlyOnceWith({
    path: "/b.md",
    action: "open-with",
    appId: "cursor",
  });
  expect([menuItems(), document.activeElement === moreButton("/b.md")]).toEqual([[], true]);
});

test("a path goes with the file under the pointer when that is taken out of the conversation", async () => {
  await userEvent.hover(moreButton("/b.md"));
  expect(find("[data-artifact-path-tooltip]").textContent).toBe("/b.md");
  showThread({ messages: [prompt()] });
  // Removing the element fires no event that hides the tooltip; the next pointerover does it.
  await userEvent.hover(find(".message"));
  expect(find("[data-artifact-path-tooltip]")).toBeNull();
});

test("only the newest request opens a menu", async () => {
  // The first request is held back until the second has opened its menu.
  const slow = Promise.withResolvers<ArtifactFileCapabilities>();
  getArtifactFileCapabilities
    .mockReturnValueOnce(slow.promise)
    .mockResolvedValueOnce({ ...script, apps: [], isDirectory: true });
  moreButton("run.sh").click();
  moreButton("/b.md").click();
  await vi.waitUntil(() => menuItems().length > 0);
  slow.resolve(script);
  // Gives the late answer a turn of the event loop, so that a menu it wrongly opened would be
  // there to see.
  await new Promise((resolve) => setTimeout(resolve));
  // A folder without apps lacks the first two entries that `script` would bring, so the list tells
  // whose menu is open.
  expect(menuItems()).toEqual(["复制路径", "复制文件内容", "", "在文件夹中显示"]);
});

test("a file that is gone says so and opens no menu", async () => {
  getArtifactFileCapabilities.mockResolvedValue({ ...script, exists: false });
  moreButton("/b.md").click();
  await expect.poll(() => find(".toasts")?.textContent).toContain("此文件已不可用。");
  expect(menuItems()).toEqual([]);
});
