/*
 * Runs the mounted panel in a real browser, from a path handed to edit() to the html or the
 * project change that a save would send. openStudio puts the panel on a fake API whose files are a
 * plain object and whose saves hang until a test answers them. The previewed page sits in a frame
 * within the panel's iframe, so a test talks to it by messages: tellPage types, clicks or asks,
 * and the answer lands in lastShown. How far the panel has got is read from its footer. Loading,
 * typing and saving are asynchronous, so the tests poll before they go on.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { HtmlStudioProject, HtmlStudioSavedEdit } from "../../../../shared/publishing/html-studio.ts";
import type { HtmlStudioChanges, HtmlStudioRebuild } from "../../../../shared/publishing/source-changes.ts";
import { mount } from "./panel.ts";
import { positionHtmlStudioContextReplace } from "./scale.ts";
import "../../../styles/base.css";

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
  // Unsaved changes are kept here under an id made of path, digest and number of texts. Several
  // tests open the same path with the same html, so one test's leftover edits would turn up in the
  // next.
  localStorage.clear();
});

// The test can't reach into the frame, so the page types for the user when it is told to, and says what it shows.
const typingPage = (title: string) => `<!doctype html><h1>${title}</h1><script>
  addEventListener("message", ({ data }) => {
    if (data.asks) parent.postMessage({ shown: document.body.innerText.trim() + (document.images[0]?.src.slice(0, 15) ?? "") }, "*");
    if (data.clicks) document.querySelector(data.clicks).click();
    if (data.address) location.href = data.address;
    if (!data.typed) return;
    const field = document.querySelector("html-studio-text");
    if (data.typed === "←") field.lastChild.remove();
    else field.append(data.typed);
    field.dispatchEvent(new Event("input"));
  });
</script>`;

/**
 * A file may be a promise, so that a test decides when its read ends or fails. Saves are written
 * back into the same object, so opening a second studio with it acts like a restart after which
 * the saved files are still there.
 */
function openStudio(files: Record<string, string | Promise<string>>, project: HtmlStudioProject | null = null) {
  const changeHtmlStudioProject = vi.fn<(request: HtmlStudioChanges) => Promise<HtmlStudioRebuild>>();
  const root = document.body.appendChild(
    Object.assign(document.createElement("section"), { className: "plugin-panel" }),
  );
  const saves: { html: string; answer: PromiseWithResolvers<void> }[] = [];
  const reportUnsavedEdits = vi.fn();
  let read = "";
  const api = {
    reportUnsavedEdits,
    pickHtmlStudioSource: async () => null,
    changeHtmlStudioProject,
    buildHtmlStudioPage: async () => "",
    stopHtmlStudioBuild: async () => {},
    async readHtmlStudioPreview({ sourceHtmlPath }: { sourceHtmlPath: string }) {
      const html = await (files[sourceHtmlPath] ?? Promise.reject(new Error("no such file")));
      // Noted once the content has arrived, so the check below compares the file with the last
      // read that succeeded, not with one still going on.
      read = html;
      // The html is its own digest: equal content gives an equal digest, which restoring kept
      // changes depends on. The panel fetches the base address, and a data: address answers
      // without a network.
      return { sourceHtmlPath, html, digest: html, baseAddress: "data:,", pathInSite: "", project };
    },
    async isHtmlStudioPageCurrent({ sourceHtmlPath }: { sourceHtmlPath: string }) {
      return files[sourceHtmlPath] === read;
    },
    async saveHtmlStudioEdit({
      sourceHtmlPath,
      html,
    }: {
      sourceHtmlPath: string;
      html: string;
    }): Promise<HtmlStudioSavedEdit> {
      const answer = Promise.withResolvers<void>();
      // Recorded before the wait, so a test can look at the html of a save that is still under
      // way.
      saves.push({ html, answer });
      // A rejected answer ends the save here, before the file is written.
      await answer.promise;
      // Both "a.html" and "a-edited.html" become "a-edited.html", so saving an edited copy again
      // overwrites it instead of adding a second suffix.
      const editableHtmlPath = sourceHtmlPath.replace(/(-edited)?\.html$/, "-edited.html");
      files[editableHtmlPath] = html;
      return { status: "saved", sourceHtmlPath, editableHtmlPath, digest: html };
    },
  };
  // The signal is never aborted, so once show() was called the panel goes on listening for keys.
  return {
    ...mount(root, { api, whileShown: () => new AbortController().signal, reveal() {}, back() {}, close() {} }),
    saves,
    reportUnsavedEdits,
    changeHtmlStudioProject,
  };
}

const byId = (name: string) => document.getElementById(`html-studio-${name}`) as HTMLButtonElement;
const footer = () => ["file", "state"].map((part) => byId(`preview-footer-${part}`).textContent).join(" | ");
const footerIs = (text: string) => expect.poll(footer).toBe(text);
/**
 * The page is the first frame inside the panel's iframe, hence the [0]. While there is no iframe
 * the message is dropped without an error.
 */
const tellPage = (message: object) => document.querySelector("iframe")?.contentWindow?.[0]?.postMessage(message, "*");
const type = (typed: string) => tellPage({ typed });

/**
 * Shared by the tests and not reset between them. An empty answer is ignored, so the value stays
 * until a page says something else.
 */
let lastShown = "";
addEventListener("message", ({ data }) => {
  if (data?.shown) lastShown = data.shown;
});
/** To be polled. */
function shown(): string {
  // The answer comes in a later task, so what is returned belongs to an earlier question. A single
  // call proves nothing about the page as it is now.
  tellPage({ asks: true });
  return lastShown;
}

/**
 * Suits a page that neither draws itself again nor belongs to a project, because no dialog is
 * answered here. Afterwards one edit is unsaved: a heading "A" has become "A1".
 */
async function startChanging(panel: ReturnType<typeof openStudio>): Promise<void> {
  panel.edit("/site/a.html");
  await footerIs("a.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  type("1");
  await footerIs("a.html | 桌面预览 · 待保存");
}

// A page that leaves is shown again as long as there was a new edit since the last loss. The first
// departure follows "1" and the second follows "2", so both bring it back. Nothing is typed before
// the third, so the panel gives up.
test("a page that goes elsewhere comes back with its edits, and once it stays away they are saved without it", async () => {
  const panel = openStudio({ "/site/a.html": typingPage("A") });
  await startChanging(panel);
  async function leave(): Promise<void> {
    const left = document.querySelector("iframe");
    tellPage({ address: "data:text/html,elsewhere" });
    // A different iframe, or none, shows that the panel has noticed the departure.
    await expect.poll(() => document.querySelector("iframe") === left).toBe(false);
    // The page that left may have answered last, and a poll for the same text would pass on its
    // words.
    lastShown = "";
  }
  await leave();
  await expect.poll(shown).toBe("A1");
  type("2");
  await expect.poll(shown).toBe("A12");
  await leave();
  await expect.poll(shown).toBe("A12");
  await leave();
  await expect.poll(() => byId("status").textContent).toContain("跳转到了别处");
  // The frame is gone, yet refreshing stays possible and the edits are still in memory, which the
  // save below relies on.
  expect([document.querySelector("iframe"), byId("preview-refresh").disabled]).toEqual([null, false]);
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => panel.saves[0]?.html).toBe(typingPage("A12"));
});

/** Its second slide shows the first one again. Scrolled to by anybody but itself, it breaks. */
const slideShow = `<div style="width:100px;overflow:hidden;white-space:nowrap"><img src="data:,old" style="width:100px;height:50px"></div>
  <script>
    const [slide] = document.images;
    slide.after(slide.cloneNode());
    slide.parentNode.addEventListener("scroll", () => document.body.replaceChildren());
  </script>`;

test("one key takes back texts and pictures in the order in which they were changed", async () => {
  const panel = openStudio({ "/site/a.html": typingPage("A") + slideShow });
  // Keys are listened for from show() on. Without it the shortcuts below would do nothing.
  panel.show?.();
  await startChanging(panel);
  tellPage({ clicks: "img" });
  await expect.poll(() => byId("context-replace").hidden).toBe(false);
  const canvas = new OffscreenCanvas(1, 1);
  // A browser may refuse to turn a canvas into a blob before it has been given a context.
  canvas.getContext("2d");
  const picture = await canvas.convertToBlob();
  await userEvent.upload(byId("image-picker"), new File([picture], "new.png", { type: picture.type }));
  await expect.poll(shown).toBe("A1data:image/png;");
  // The text was changed first and the picture second, so undoing starts with the picture. Shift
  // with z and plain y both redo, in the original order. The page reports 15 characters of the
  // address, just enough for "data:image/png;".
  for (const [keys, left] of [
    ["z", "A1data:,old"],
    ["z", "Adata:,old"],
    ["{Shift>}z{/Shift}", "A1data:,old"],
    ["y", "A1data:image/png;"],
  ]) {
    await userEvent.keyboard(`{Control>}${keys}{/Control}`);
    await expect.poll(shown).toBe(left);
  }
  await userEvent.keyboard("{Control>}s{/Control}");
  await expect.poll(() => panel.saves[0]?.html).toMatch(/<h1>A1<.*<img src="data:image\/png;/s);
});

const forgery = `const press = (token) => {
  parent.postMessage({ token, type: "changed", index: 0, text: "forged" }, "*");
  parent.postMessage({ token, type: "key", key: "s", ctrlKey: true }, "*");
};`;

// The page asks for its document with the ticket from its own address and looks for a token in
// what comes back. If it found one, its messages would change the first text and press the save
// key. The project can be rebuilt, so a save could show up in either of the two records checked
// below.
test("a page that asks for its document once more learns nothing from it, and neither edits nor builds itself", async () => {
  const asking = `addEventListener("message", ({ data }) => press(/"token":"(.+?)"/.exec(data.html)?.[1]));
    parent.postMessage({ previewTicket: location.search.slice(1), stage: "waiting" }, "*");`;
  const path = "/site/out/index.html";
  const panel = openStudio(
    { [path]: `${redrawnPage("Hostile")}<script>${forgery}${asking}</script>` },
    { path: "/site", buildCommand: "npm run build", canRebuild: true },
  );
  panel.show?.();
  panel.edit(path);
  await footerIs("index.html | 桌面预览 · 已载入");
  // Whatever the page was sent before this question, it has acted on before it answers.
  await expect.poll(shown).toContain("Hostile");
  expect([panel.changeHtmlStudioProject.mock.calls, panel.saves]).toEqual([[], []]);
  expect(footer()).toContain("已载入");
});

// Here the page listens in the editor's place and tries whatever looks like a token, 36 characters
// long as a UUID is, in the messages that the panel sends.
test("a page that hears what the panel tells the editor can't save itself with it", async () => {
  // Opening the document anew removes the editor's listeners.
  const hearing = `addEventListener("load", () => setTimeout(() => {
    document.open();
    let heard = "nothing";
    addEventListener("message", ({ data }) => {
      if (data.asks) return parent.postMessage({ shown: heard }, "*");
      heard = JSON.stringify(data);
      press(/[\\da-f-]{36}/.exec(heard)?.[0]);
    });
  }));`;
  const panel = openStudio({ "/site/a.html": `<h1>A</h1><script>${forgery}${hearing}</script>` });
  panel.show?.();
  panel.edit("/site/a.html");
  await expect.poll(shown).toBe("nothing");
  await userEvent.click(byId("prepare"));
  // The page posts its forged messages while it handles "set-editing", so before it can report
  // having heard it.
  await expect.poll(shown).toContain("set-editing");
  expect(panel.saves).toEqual([]);
});

test("a slow earlier file, a missing one and one of another kind don't disturb the page that is shown", async () => {
  const slow = Promise.withResolvers<string>();
  // A page with nothing but a rule has no text or picture to change, which is why the button for
  // editing is disabled at the end.
  const panel = openStudio({ "/slow.html": slow.promise, "/empty.html": "<hr>" });
  panel.edit("/gone.html");
  await expect.poll(() => byId("status").textContent).toBe("无法读取这个页面：no such file");
  panel.edit("/slow.html");
  panel.edit("/empty.html");
  await footerIs("empty.html | 桌面预览 · 已载入");
  // This load was overtaken by the one for empty.html. Its late failure has to be ignored, or the
  // footer would show an error for a page that is no longer wanted.
  slow.reject(new Error("late"));
  await slow.promise.catch(() => {});
  // A refused file changes the status line and leaves the page on show as it was.
  expect(panel.edit("/notes.txt")).toBe(false);
  expect([footer(), byId("status").textContent]).toEqual([
    "empty.html | 桌面预览 · 已载入",
    "当前仅支持 .html 和 .htm 文件。",
  ]);
  expect(byId("prepare").disabled).toBe(true);
});

test("unsaved changes outlive another page's card, a failed save, and a save that they arrive during", async () => {
  // Only then a reload has to ask.
  const fullStorage = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  onTestFinished(() => fullStorage.mockRestore());
  const panel = openStudio({ "/site/a.html": typingPage("A"), "/site/b.html": typingPage("B") });
  await startChanging(panel);
  // The page already on show is accepted without being read again, which would lose the edit.
  // Another page is refused until the changes are saved.
  expect([panel.edit("/site/a.html"), panel.edit("/site/b.html")]).toEqual([true, false]);
  expect(byId("status").textContent).toBe("请先保存当前修改。");

  async function save() {
    await userEvent.click(byId("save-edit"));
    await expect.poll(() => panel.saves).toHaveLength(1);
    // Taken out of the list, so that the next call can wait for a length of one again.
    return panel.saves.pop()!;
  }
  (await save()).answer.reject(new Error("disk full"));
  await expect.poll(() => byId("status").textContent).toBe("保存修改版失败：disk full");

  const overtaken = await save();
  // The save may be answered only after the "2" has reached the panel. Otherwise nothing would
  // have been typed during the save, and the test would pass without trying what it is for.
  const heard = new Promise((resolve) => addEventListener("message", resolve, { once: true }));
  type("2");
  await heard;
  overtaken.answer.resolve();
  // The save went through, so the edited copy is now the open file, but it holds "A1" while the
  // page says "A12". The rest is still unsaved.
  await footerIs("a-edited.html | 桌面预览 · 待保存");

  const last = await save();
  last.answer.resolve();
  await footerIs("a-edited.html | 桌面预览 · 已保存");
  expect([overtaken.html, last.html]).toEqual([typingPage("A1"), typingPage("A12")]);
  // Two reports for the whole course: neither the failed save nor the overtaken one may announce
  // that the edits are saved in between.
  expect(panel.reportUnsavedEdits.mock.calls).toEqual([
    ["html-studio", true],
    ["html-studio", false],
  ]);
});

test("unsaved changes are there again after a crash, and gone once they are discarded", async () => {
  const files = { "/site/a.html": `${typingPage("A")}<img src="data:,old">` };
  const panel = openStudio(files);
  await startChanging(panel);
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => panel.saves).toHaveLength(1);
  panel.saves[0]!.answer.resolve();
  await footerIs("a-edited.html | 桌面预览 · 已保存");
  type("2");
  await footerIs("a-edited.html | 桌面预览 · 待保存");

  // The panel goes without any chance to save, while localStorage and the files stay. The copy on
  // disk says "A1", and the "2" has to come from storage.
  document.body.replaceChildren();
  const later = openStudio(files);
  later.edit("/site/a-edited.html");
  await footerIs("a-edited.html | 桌面预览 · 待保存");
  await expect.poll(shown).toBe("A12data:,old");
  await userEvent.click(document.querySelector("[data-html-studio-tool-menu=edit]")!);
  // The menu item and the button that confirms it carry the same words, so one helper serves both
  // with different selectors.
  const pressDiscard = (selector: string) =>
    userEvent.click(
      [...document.querySelectorAll(selector)].find(({ textContent }) => textContent.includes("放弃修改"))!,
    );
  await pressDiscard("[role=menuitem]");
  await pressDiscard("dialog button");
  await footerIs("a-edited.html | 桌面预览 · 已载入");

  // A third studio shows that discarding also removed the stored changes, not just those in
  // memory.
  document.body.replaceChildren();
  openStudio(files).edit("/site/a-edited.html");
  await footerIs("a-edited.html | 桌面预览 · 已载入");
});

/** As a framework sends it: what the document says stands in its scripts again. */
const redrawnPage = (title: string) =>
  `${typingPage(title)}<title>${title}</title><p>Tea</p><p>Tea</p><script>self.data = ["${title}", "Tea"]</script>`;
/**
 * Compares the whole label, since the words of one button may be part of another's. Without a
 * match the click fails the test.
 */
const press = (label: string) =>
  userEvent.click([...document.querySelectorAll("dialog button")].find((one) => one.textContent.trim() === label)!);

test("a page that its scripts draw again says so before the first edit", async () => {
  const panel = openStudio({ "/site/a.html": redrawnPage("Leaves") });
  panel.edit("/site/a.html");
  await footerIs("a.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  await expect.poll(() => document.querySelector("dialog")?.textContent).toContain("把原来的内容画回来");
  // Cancelling must leave the page loaded and not editing, and the question has to come again at
  // the next try.
  await press("取消");
  expect(footer()).toContain("已载入");
  await userEvent.click(byId("prepare"));
  await press("仍然编辑");
  await footerIs("a.html | 桌面预览 · 编辑中");
});

test("the changes of a page that a project has built go into the project, and stay on the page until it is built", async () => {
  const path = "/site/out/index.html";
  const files = { [path]: redrawnPage("Leaves") };
  const panel = openStudio(files, { path: "/site", buildCommand: "npm run build", canRebuild: true });
  panel.edit(path);
  await footerIs("index.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  await press("开始编辑");
  await footerIs("index.html | 桌面预览 · 编辑中");
  type("!");
  await footerIs("index.html | 桌面预览 · 待保存");
  // Typing appended "!" as a node of its own, and this removes that node. The text equals the
  // original again, so the page no longer counts as unsaved, although it was edited twice.
  type("←");
  await footerIs("index.html | 桌面预览 · 编辑中");
  type(" of Wuyi");
  await footerIs("index.html | 桌面预览 · 待保存");

  panel.changeHtmlStudioProject.mockResolvedValueOnce({ status: "shown-again", text: "Leaves", count: 5 });
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => document.querySelector("dialog")?.textContent).toContain("“Leaves”在这个页面上出现了 5 次");
  // Stands ready before the button is pressed, because agreeing to change all places sends the
  // second request at once.
  panel.changeHtmlStudioProject.mockResolvedValueOnce({ status: "build-failed", output: "no such import" });
  await press("全部修改");
  await expect.poll(() => byId("status").textContent).toContain("源文件已恢复，你的修改还在页面上：no such import");
  // The file changes before the answer is given, as after a real build, so a read from then on
  // finds the new heading.
  panel.changeHtmlStudioProject.mockImplementationOnce(async () => {
    files[path] = redrawnPage("Leaves of Wuyi");
    return { status: "built", changedFiles: ["src/lib/site-data.ts"] };
  });
  await userEvent.click(byId("save-edit"));
  await footerIs("index.html | 桌面预览 · 已保存");
  const change = { from: "Leaves", to: "Leaves of Wuyi", position: 0, count: 1, isTitle: true };
  // Three requests: the first is answered with the question about five places, the second carries
  // the consent and fails to build, and the third starts without that consent. The change itself
  // is the same each time, so the failed build lost nothing.
  expect(panel.changeHtmlStudioProject.mock.calls).toEqual(
    [{}, { changesAlike: true }, {}].map((more) => [{ sourceHtmlPath: path, texts: [change], pictures: [], ...more }]),
  );
  expect(panel.saves).toEqual([]);
});

test("the panel opens with the page as it is by now, unless something in it is unsaved", async () => {
  const files = { "/site/a.html": typingPage("Leaves") };
  const panel = openStudio(files);
  panel.edit("/site/a.html");
  await footerIs("a.html | 桌面预览 · 已载入");
  // Nobody is editing yet, so show() reads the page again without checking whether it changed.
  files["/site/a.html"] = typingPage("Needles");
  panel.show?.();
  await footerIs("a.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  // Now the page is being edited but has no changes. A changed file ends the editing, which is why
  // the button is pressed again below.
  files["/site/a.html"] = typingPage("Stems");
  panel.show?.();
  await footerIs("a.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  // The file is the same as at the last read, so editing goes on and the "!" is taken without
  // another click.
  panel.show?.();
  type("!");
  await footerIs("a.html | 桌面预览 · 待保存");
  panel.show?.();
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => panel.saves[0]?.html).toContain("Stems!");
});

test("whoever edits a page that a build will write anew chooses where the changes go, and may still take a copy", async () => {
  const path = "/site/out/index.html";
  const panel = openStudio(
    { [path]: typingPage("Leaves") },
    { path: "/site", buildCommand: "npm run build", canRebuild: true },
  );
  panel.edit(path);
  await footerIs("index.html | 桌面预览 · 已载入");
  await userEvent.click(byId("prepare"));
  await expect.poll(() => document.querySelector("dialog")?.textContent).toContain("下次生成时可能会被删除");
  await press("保存到项目");
  await footerIs("index.html | 桌面预览 · 编辑中");
  type("!");
  await footerIs("index.html | 桌面预览 · 待保存");
  panel.changeHtmlStudioProject.mockResolvedValueOnce({ status: "unplaced", text: "Leaves" });
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => byId("status").textContent).toContain("可以改为保存修改版");
  expect(panel.saves).toEqual([]);

  // The same button now saves a copy: after "unplaced" the panel stops sending the changes to the
  // project.
  await userEvent.click(byId("save-edit"));
  await expect.poll(() => panel.saves).toHaveLength(1);
  panel.saves[0]!.answer.resolve();
  await footerIs("index-edited.html | 桌面预览 · 已保存");
});

test.each([
  [
    { x: 100, y: 100 },
    { x: 110, y: 110 },
  ],
  [
    { x: 790, y: 590 },
    { x: 680, y: 550 },
  ],
  [
    { x: -50, y: 900 },
    { x: 8, y: 562 },
  ],
])("the floating button for %o stays inside the stage", (point, placed) => {
  // The first button sits 10 to the right of and below the point. Near the far corner it goes to
  // the other side: 790 - 100 - 10 = 680 and 590 - 30 - 10 = 550. Outside the stage a margin of 8
  // remains, so y is 600 - 30 - 8 = 562.
  expect(positionHtmlStudioContextReplace(point, { width: 100, height: 30 }, { width: 800, height: 600 })).toEqual(
    placed,
  );
});
