/*
 * Drives the panel and the host's questions through the real DOM of a browser, against an
 * in-memory API whose members each test can replace. Emptying the body and opening a second panel
 * plays a reload of the window, since localStorage is all that the page keeps between the two.
 * Many tests hold a promise open or change a captured variable to steer what the next status call
 * answers. Buttons and fields are found by their Chinese labels, so the tests need the page in
 * that language.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import type { ImageToUiConfirmationResponse } from "../../../bridge/channels/image-to-ui.ts";
import type { ImageToUiDocument, ImageToUiRevision } from "../../../shared/image-to-ui/documents.ts";
import type { ImageToUiLiveStatus } from "../../../shared/image-to-ui/jobs.ts";
import type {
  ImageToUiCapabilities,
  ImageToUiGenerateRequest,
  ImageToUiGenerationCapabilities,
  ImageToUiResult,
} from "../../../shared/image-to-ui/operations.ts";
import { expectDialog, followInput } from "../../controls/floating/dialog-moment.ts";
import type { ImageToUiConfirmationRequest } from "./consent/confirmation.ts";
import { answerQuestions } from "./consent/questions.ts";
import { mount } from "./panel.ts";
import type { ImageToUiApi } from "./work/workbench.ts";
import "../../styles/tokens.css";
import "../../styles/base.css";

beforeAll(followInput);
// Panels aren't unmounted, and mount restores typed texts, so a draft left in localStorage would
// turn up in the next test's panel.
afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

const done = <Value>(value: Value): ImageToUiResult<Value> => ({ ok: true, value });

/**
 * An import has no generation record, while other sources get one. The inputIds are given again as
 * a new array because `as const` makes the first one readonly.
 */
function revision(id: string, html: string, source: ImageToUiRevision["source"] = "generation"): ImageToUiRevision {
  const generation = { stack: "html_css", inputMode: "text", prompt: "A page", inputIds: [] } as const;
  const base = { id, parentId: null, createdAt: "2026-01-01T08:00:00.000Z", source, html };
  return source === "import" ? base : { ...base, generation: { ...generation, inputIds: [] } };
}

const project = (...revisions: ImageToUiRevision[]): ImageToUiDocument => ({
  schemaVersion: 1,
  id: "shop",
  title: "Shop",
  updatedAt: "2026-01-01T08:00:00.000Z",
  revisionCount: revisions.length,
  revisions,
});

/**
 * The argument is spread last, so a test can switch off single abilities and keep the rest.
 */
const able = (generation: Partial<ImageToUiGenerationCapabilities> = {}): ImageToUiCapabilities => ({
  htmlImport: true,
  manualRevision: true,
  generation: { available: true, runtimeReady: true, image: true, text: true, ...generation },
  imageGeneration: { available: true, modelLabel: "" },
});

/**
 * Mounts a panel the way the window does: render first, then show, which starts the opening that
 * openResult later waits for. The given members replace the default answers of the API.
 */
function openPanel(stored: ImageToUiDocument, members: Partial<ImageToUiApi> = {}) {
  const root = document.createElement("section");
  root.className = "plugin-panel";
  root.style.height = "600px";
  document.body.append(root);
  // The list holds summaries, so the revisions and the schema version are taken off; read gives
  // the whole document.
  const { revisions: _, schemaVersion: __, ...summary } = stored;
  // The cast hides that calls not named here are undefined. A test whose path reaches another one,
  // such as generate, has to pass it in members.
  const api = {
    capabilities: async () => done(able()),
    list: async () => done([summary]),
    read: async () => done(stored),
    generationStatus: async () => done(null),
    latestAsset: async () => done(null),
    ...members,
  } as ImageToUiApi;
  // mount hands over its veto through vetoLeaving. The returned mayLeave calls whatever is
  // registered by then, and so acts as the window does when it wants to leave.
  let mayLeave: () => boolean | Promise<boolean> = () => true;
  const reportUnsavedEdits = vi.fn();
  const panel = mount(root, {
    api: { imageToUi: api, reportUnsavedEdits },
    close() {},
    vetoLeaving(veto) {
      mayLeave = veto;
    },
  });
  panel.render();
  panel.show?.();
  return { panel, root, reportUnsavedEdits, mayLeave: () => mayLeave() };
}

/**
 * Takes the first match in the whole document, dialogs included. The assertion at the end hides
 * that a missing button gives undefined, which is why press and some polls use `?.` or
 * toBeDefined.
 */
const button = (name: string) =>
  [...document.querySelectorAll<HTMLButtonElement>("button")].find(
    (one) => one.ariaLabel === name || one.textContent?.trim() === name,
  )!;
/**
 * Waits until the button exists and is enabled: for a missing one the poll sees undefined, which
 * isn't false either.
 */
const press = async (name: string) => {
  await expect.poll(() => button(name)?.disabled).toBe(false);
  button(name).click();
};
const status = () => document.querySelector(".studio-status")?.textContent?.trim();
const field = (name: string) => document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${name}"]`)!;

// Both sources are tried because an imported page has no generation record and its button has
// another label.
test.each(["generation", "import"] as const)(
  "a page of source %s with unsaved code isn't generated over",
  async (source) => {
    const generate = vi.fn<ImageToUiApi["generate"]>();
    const stored = project(revision("1", "<h1>Shop</h1>", source));
    const { panel, mayLeave, reportUnsavedEdits } = openPanel(stored, { generate });
    expect(await panel.openResult({ documentId: "shop", revisionId: "1" })).toBe(true);
    await press("代码");
    field("页面代码").focus();
    await userEvent.keyboard("!");
    await expect.poll(() => document.querySelector(".image-to-ui-code > header")?.textContent).toContain("未保存");
    // The edit is dirty but already kept in storage, and renderPanel reports only edits that are
    // dirty and not kept.
    expect(reportUnsavedEdits).not.toHaveBeenCalled();
    await press(source === "import" ? "生成界面" : "生成新版本");
    expect(status()).toBe("请先保存当前修改，再生成新版本。");
    expect(generate).not.toHaveBeenCalled();

    // Not awaited yet: the answer comes only when the dialog is answered by the next press, so
    // waiting here would hang the test.
    const answer = mayLeave();
    await press("继续编辑");
    expect(await answer).toBe(false);
    expect(field("页面代码").value).toContain("!");

    // The second panel reads the same stored page, so the edited code can only come from
    // localStorage.
    const edited = field("页面代码").value;
    document.body.replaceChildren();
    const later = openPanel(stored);
    await later.panel.openResult({ documentId: "shop", revisionId: "1" });
    await press("代码");
    expect(field("页面代码").value).toBe(edited);
    // The answer is of no interest here; the call is made to bring up the dialog with the button
    // that discards the edit.
    void later.mayLeave();
    await press("放弃修改");
    await expect.poll(() => field("页面代码").value).toBe("<h1>Shop</h1>");
    // Opening the page once more must not bring the discarded edit back, and the list of kept
    // edits has to be empty.
    await later.panel.openResult({ documentId: "shop", revisionId: "1" });
    expect(localStorage["corvanta.edited-texts"]).toBe("[]");
  },
);

// The field shows a short mark in place of the data, while cut and save must give the full text.
// 500,000 base64 characters carry 375,000 bytes, or 366.2 times 1,024, and the mark reads 367 KB.
test("a picture in the code is a short mark, and whole again when it is cut out or saved", async () => {
  const picture = `data:image/png;base64,${"A".repeat(500_000)}`;
  const saveRevision = vi.fn<ImageToUiApi["saveRevision"]>(async () => done(project()));
  const { panel } = openPanel(project(revision("1", `<img src="${picture}">`)), { saveRevision });
  await panel.openResult({ documentId: "shop" });
  await press("代码");
  expect(field("页面代码").value).toBe('<img src="data:image/png;base64,⟦1 · 367 KB⟧">');
  // Puts the caret at the very start, so that the typed tag lands before the image and not inside
  // the mark.
  field("页面代码").setSelectionRange(0, 0);
  field("页面代码").focus();
  await userEvent.keyboard("<p>");
  field("页面代码").select();
  let taken: string | undefined;
  // The event bubbles from the field up to the document, so this listener reads the clipboard data
  // after the field's own handlers have filled it. It has to be in place before the cut.
  document.addEventListener("cut", ({ clipboardData }) => (taken = clipboardData?.getData("text/plain")), {
    once: true,
  });
  await userEvent.cut();
  expect(taken).toBe(`<p><img src="${picture}">`);
  await userEvent.paste();
  // Pasting the whole picture back must fold it into a mark again: about 50 characters instead of
  // half a million.
  expect(field("页面代码").value.length).toBeLessThan(100);
  await press("保存");
  expect(saveRevision).toHaveBeenCalledWith({
    documentId: "shop",
    parentRevisionId: "1",
    html: `<p><img src="${picture}">`,
  });
});

// Moving the caret ends one run of typing and starts the next. The text grows to
// "two<p>one<h1>Shop</h1>"; the first undo takes away "two" and the second "<p>one". The visit to
// the preview lies between typing and undoing, so the steps have to outlive it.
test("one step takes back what was typed in one go, also after a look at the preview", async () => {
  const { panel } = openPanel(project(revision("1", "<h1>Shop</h1>")));
  await panel.openResult({ documentId: "shop" });
  await press("代码");
  field("页面代码").focus();
  field("页面代码").setSelectionRange(0, 0);
  await userEvent.keyboard("<p>one");
  field("页面代码").setSelectionRange(0, 0);
  await userEvent.keyboard("two");
  await press("预览");
  await press("代码");
  field("页面代码").focus();
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(field("页面代码").value).toBe("<p>one<h1>Shop</h1>");
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(field("页面代码").value).toBe("<h1>Shop</h1>");
});

test("of a long page only the lines in sight are drawn behind the text field", async () => {
  // Each title holds a line break, so 2,000 paragraphs make 4,000 lines, and every string runs
  // over two of them.
  const code = Array.from({ length: 2_000 }, (_, line) => `<p title="${line + 1}\n">`).join("\n");
  const { panel, root } = openPanel(project(revision("1", code)));
  await panel.openResult({ documentId: "shop" });
  await press("代码");
  // Far more than the field can scroll; the browser limits the value to the end of the text.
  field("页面代码").scrollTop = 1e9;
  const [numbers, colours] = root.querySelectorAll(".image-to-ui-code pre");
  await expect.poll(() => numbers?.textContent).toMatch(/4000$/);
  expect(colours?.textContent).toMatch(/<p title="2000\n">\n$/);
  // The last string is coloured as two pieces, one for each line it covers, since lines are drawn
  // one by one.
  expect([...colours!.querySelectorAll(".syntax-string")].slice(-2).map((one) => one.textContent)).toEqual([
    '"2000',
    '"',
  ]);
  // All 4,000 lines would be far taller than this, so the limit shows that only a part is drawn.
  // The numbers and the colours must also end within half a pixel of each other, or they would
  // drift apart from the text.
  expect(numbers!.getBoundingClientRect().height).toBeLessThan(3_000);
  expect(numbers!.getBoundingClientRect().bottom).toBeCloseTo(colours!.getBoundingClientRect().bottom, 0);
});

test("Escape gives up choosing an area, and not the panel around it", async () => {
  // One picture for a wide screen and one for a phone, both with empty data, as only the keyboard
  // is tested here.
  const images = [1280, 390].map((width) => ({ width, height: 800, data: "" }));
  const { panel } = openPanel(project(revision("1", "<h1>Shop</h1>")), {
    captureRevision: async () => done({ contentHash: "", images }),
  });
  await panel.openResult({ documentId: "shop" });
  await press("选择要改的区域");
  const picker = screen.getByLabelText("拖动选出要改的区域");
  // The key goes to whatever has the focus, so Escape may only be pressed once the picker has it.
  await expect.element(picker).toHaveFocus();
  // The listener sits on the window and hears the key after the picker. A prevented default is the
  // sign that Escape has been used up and that the panel around it should stay open. The promise
  // adds it at once, before the key is pressed.
  const isTaken = new Promise((heard) =>
    addEventListener("keydown", (key) => heard(key.defaultPrevented), { once: true }),
  );
  await userEvent.keyboard("{Escape}");
  expect(await isTaken).toBe(true);
  await expect.element(picker).not.toBeInTheDocument();
});

// The result is held back in made while live plays the host's status, so the test decides what the
// panel sees at each moment. The cancel is accepted, yet the new version arrives all the same and
// must be shown.
test("a job is followed to its end, and a cancel that comes too late keeps the result", async () => {
  const made = Promise.withResolvers<ImageToUiResult<ImageToUiDocument>>();
  const requests: ImageToUiGenerateRequest[] = [];
  let live: ImageToUiLiveStatus | null = null;
  const before = project(revision("1", "<h1>Shop</h1>"));
  const { panel, mayLeave } = openPanel(before, {
    generationStatus: async () => done(live),
    cancelGeneration: async () => done(true),
    generate(request) {
      requests.push(request);
      // The status carries the id that the panel chose for its request, which ties it to this job.
      live = { jobId: request.jobId, phase: "running", progress: 0, stage: "code_generation" };
      return made.promise;
    },
  });
  await panel.openResult({ documentId: "shop" });
  await userEvent.type(field("修改要求"), "Larger");
  await press("生成新版本");
  await expect.poll(() => document.querySelector(".image-to-ui-activity")?.textContent).toContain("正在编写界面代码…");
  // A running job alone doesn't hold the user back: the veto answers at once, without a dialog.
  expect(mayLeave()).toBe(true);
  expect(requests).toMatchObject([{ prompt: "Larger", documentId: "shop", parentRevisionId: "1", inputMode: "text" }]);
  await press("取消生成");
  // Set before made resolves, so that a status read after the result already says cancelled.
  live = { jobId: requests[0]!.jobId, phase: "cancelled", progress: 1 };
  made.resolve(done(project(...before.revisions, revision("2", "<h1>Larger</h1>"))));
  await expect.poll(status).toBe("已取消生成，已有结果仍保留。");
  expect(document.querySelector("button[data-revision-id='2']")?.getAttribute("aria-current")).toBe("true");
});

test("one page of two is not called a new version", async () => {
  // Traced through partialText: done is 1 and ordered is 2, and jobFailureText adds the sentence
  // for provider_blocked. The user learns both that a page is missing and why.
  const ended = { phase: "succeeded", progress: 1, requestedVariants: 2, completedVariants: 1 } as const;
  const { panel } = openPanel(project(revision("1", "<h1>Shop</h1>")), {
    generate: async () => done(project(revision("1", "<h1>Shop</h1>"), revision("2", "<h1>A</h1>"))),
    generationStatus: async () => done({ ...ended, jobId: "job", errorCode: "provider_blocked" }),
  });
  await panel.openResult({ documentId: "shop" });
  field("修改要求").focus();
  await userEvent.keyboard("Darker");
  await press("生成新版本");
  await expect.poll(status).toBe("已完成 1/2 个界面结果。模型服务拦截了本次生成，请调整输入内容后再试。");
});

test("an order that was interrupted, or lacks a page, is filled in again for the next try", async () => {
  const requests: ImageToUiGenerateRequest[] = [];
  // While this is undefined, generate doesn't settle and the status is empty, as with a window
  // that closes in the middle of an order. Once set, generate answers with one page and the status
  // tells how the job ended.
  let ended: Partial<ImageToUiLiveStatus> | undefined;
  const members: Partial<ImageToUiApi> = {
    async generate(request) {
      requests.push(request);
      if (!ended) return new Promise(() => {});
      return done(project(revision("1", "<h1>A</h1>")));
    },
    generationStatus: async () => done(ended ? ({ jobId: "job", progress: 1, ...ended } as ImageToUiLiveStatus) : null),
  };
  openPanel(project(), members);
  await press("描述");
  field("项目要求").focus();
  await userEvent.keyboard("A shop");
  await userEvent.selectOptions(document.querySelector("select[aria-label='方案']")!, "2");
  await userEvent.selectOptions(document.querySelector("select[aria-label='图片素材']")!, "3");
  await press("生成界面");
  await expect.poll(() => requests).toHaveLength(1);

  document.body.replaceChildren();
  // The new window learns of the interrupted job from the status, and fills the form from what the
  // first window kept.
  ended = { phase: "interrupted" };
  openPanel(project(), members);
  await expect.poll(() => field("项目要求")?.value).toBe("A shop");
  // Changed before the second order is sent, so that this one ends with one page of the two.
  ended = { phase: "succeeded", requestedVariants: 2, completedVariants: 1, errorCode: "provider_unpaid" };
  await press("生成界面");
  await expect.poll(status).toMatch(/^已完成 1\/2 .*请新建项目，要求已填好。$/);
  await press("新建项目");
  expect(field("项目要求").value).toBe("A shop");
  await press("生成界面");
  await expect.poll(() => requests).toHaveLength(3);
  const order = { prompt: "A shop", inputMode: "text", assetBudget: 3 };
  // The first order asks for 2 pages and its retry for 2 again. One of those was made, so the
  // third asks only for the missing one, 2 - 1 = 1, with the same prompt and number of pictures.
  expect(requests).toMatchObject([2, 2, 1].map((variantCount) => ({ ...order, variantCount })));

  document.body.replaceChildren();
  // An interrupted order that did leave a project: the window opens it and reports 1 of 2, and the
  // form for a new project still holds the request.
  ended = { phase: "interrupted", documentId: "shop", requestedVariants: 2, completedVariants: 1 };
  openPanel(project(revision("1", "<h1>A</h1>")), members);
  await expect.poll(status).toMatch(/^已完成 1\/2 /);
  await press("新建项目");
  expect(field("项目要求").value).toBe("A shop");
});

test.each([
  ["was interrupted opens its version again, with the request filled in", "interrupted", "Green buttons", "1"],
  ["ended behind a closed window opens its project, with what was saved since", "succeeded", "", "2"],
] as const)("a change that %s", async (_what, phase, typed, shown) => {
  let status: ImageToUiLiveStatus | null = null;
  const members: Partial<ImageToUiApi> = {
    // The job stays open in the first window, so what becomes of it is learned only from the
    // status in the next one.
    generate: () => new Promise(() => {}),
    generationStatus: async () => done(status),
  };
  const stored = project(revision("1", "<h1>Shop</h1>"), revision("2", "<h1>Other</h1>"));
  const { panel } = openPanel(stored, members);
  await panel.openResult({ documentId: "shop", revisionId: "1" });
  await userEvent.type(field("修改要求"), "Green buttons");
  await press("生成新版本");

  document.body.replaceChildren();
  // Only the succeeded status names a document. Spreading false adds nothing, so after an
  // interruption the window must know from its own storage which version to open.
  status = { jobId: "job", phase, progress: 1, ...(phase === "succeeded" && { documentId: "shop", revisionId: "1" }) };
  openPanel(stored, members);
  await expect.poll(() => field("修改要求")?.value).toBe(typed);
  // After the interruption version 1 is shown, the one the change started from. After success it
  // is version 2, the newest in the project, although the status names version 1.
  expect(document.querySelector("[data-revision-id][aria-current=true]")).toHaveAttribute("data-revision-id", shown);

  if (phase === "succeeded") return;
  // A request that was emptied by hand must stay empty: the same interrupted job may not fill it
  // in a second time.
  await userEvent.clear(field("修改要求"));
  document.body.replaceChildren();
  const look = vi.fn(members.generationStatus!);
  openPanel(stored, { ...members, generationStatus: look });
  // Waits until the status has been answered; before that an empty field would prove nothing.
  await expect.poll(() => look.mock.settledResults).toHaveLength(1);
  await press("描述");
  expect(field("项目要求").value).toBe("");
});

test("a suggestion for a text that has changed is neither used nor taken back", async () => {
  const suggestion = { summary: "Shorter", proposedPrompt: "A small shop", preserved: ["shop"], conflicts: [] };
  const { panel } = openPanel(project(revision("1", "<h1>Shop</h1>")), {
    proposeRevision: async () => done(suggestion),
  });
  await panel.openResult({ documentId: "shop" });
  // Opens the rewrite line and sends a wish with Enter. The suggestion comes later, which the next
  // press waits for.
  const suggest = async () => {
    document.querySelector<HTMLElement>(".image-to-ui-rewrite summary")!.click();
    await userEvent.type(document.querySelector<HTMLInputElement>(".image-to-ui-line input")!, "shorter{Enter}");
  };
  await userEvent.type(field("修改要求"), "A shop");
  await suggest();
  await press("应用");
  expect(field("修改要求").value).toBe("A small shop");
  // One more character makes the text differ from the applied suggestion. Undoing would now lose
  // that typing, so the panel refuses and says so.
  await userEvent.type(field("修改要求"), "!");
  await press("撤销应用");
  expect([status(), field("修改要求").value]).toEqual(["要求已手动更改，未覆盖当前内容。", "A small shop!"]);
});

test("what was typed, and a suggestion for it, outlive a reload of the window until they are sent", async () => {
  const suggestion = { summary: "Shorter", proposedPrompt: "A small shop", preserved: [], conflicts: [] };
  const stored = project(revision("1", "<h1>Shop</h1>"));
  const members: Partial<ImageToUiApi> = {
    proposeRevision: async () => done(suggestion),
    generate: async () => done(project(...stored.revisions, revision("2", "<h1>Small shop</h1>"))),
  };
  // The members and the stored page stay the same, so anything that is new after a reload comes
  // from localStorage.
  const reload = () => {
    document.body.replaceChildren();
    return openPanel(stored, members);
  };
  openPanel(stored, members);
  await press("描述");
  await userEvent.type(field("项目要求"), "A café");
  const { panel } = reload();
  await expect.poll(() => field("项目要求")?.value).toBe("A café");

  await panel.openResult({ documentId: "shop" });
  await userEvent.type(field("修改要求"), "A shop");
  document.querySelector<HTMLElement>(".image-to-ui-rewrite summary")!.click();
  await userEvent.type(document.querySelector<HTMLInputElement>(".image-to-ui-line input")!, "shorter{Enter}");
  // The suggestion has to arrive before the reload, or there would be nothing to keep.
  await expect.poll(() => button("应用")).toBeDefined();
  await reload().panel.openResult({ documentId: "shop" });
  await press("应用");
  expect(field("修改要求").value).toBe("A small shop");

  await press("生成新版本");
  // The field is emptied once the request has been sent; reloading earlier could still find the
  // old text.
  await expect.poll(() => field("修改要求").value).toBe("");
  await reload().panel.openResult({ documentId: "shop" });
  expect(field("修改要求").value).toBe("");
  // Sending the change clears only that project's request. The text typed for a new project is
  // kept apart and is still there.
  await press("新建项目");
  expect(field("项目要求").value).toBe("A café");
});

test("the panel is covered until the generator is installed", async () => {
  const missing = { available: false, runtimeReady: false, reason: "runtime_not_installed" } as const;
  // The capabilities call reads this variable each time, so a new value plays the progress of the
  // installation while installRuntime is still pending.
  let answer = able({ ...missing, installationAvailable: true });
  const installed = Promise.withResolvers<ImageToUiResult<ImageToUiCapabilities>>();
  openPanel(project(revision("1", "")), {
    capabilities: async () => done(answer),
    installRuntime: () => installed.promise,
  });
  // Gives undefined when there is no cover, which the last poll relies on to see it go.
  const cover = () => document.querySelector(".image-to-ui-cover")?.textContent?.replace(/\s+/g, " ").trim();
  await expect.poll(cover).toContain("Tessarin 环境未就绪");
  const preparation = {
    target: "core",
    phase: "downloading",
    percentage: 42,
    receivedBytes: 42,
    totalBytes: 100,
  } as const;
  // Set before the press, so that the first look at the capabilities during the installation
  // already finds 42%.
  answer = able({ ...missing, runtimePreparation: preparation });
  await press("安装运行环境");
  await expect.poll(cover).toContain("正在下载基础组件 42%");
  // The workspace is drawn behind the cover but can't be clicked or reached with the keyboard.
  expect(document.querySelector<HTMLElement>(".image-to-ui-workspace")?.inert).toBe(true);
  answer = able();
  installed.resolve(done(answer));
  await expect.poll(cover).toBeUndefined();
  await expect.poll(() => document.querySelector("[data-image-to-ui-document]")?.textContent).toContain("Shop");
});

// The picture is held back until something has been typed elsewhere, which redraws the panel in
// between. Its late arrival must still show.
test("a picture that was paid for is there although the user went on typing", async () => {
  const made = Promise.withResolvers<Awaited<ReturnType<ImageToUiApi["generateAsset"]>>>();
  const generateAsset = vi.fn(() => made.promise);
  const { panel } = openPanel(project(revision("1", "<h1>Shop</h1>")), { generateAsset });
  await panel.openResult({ documentId: "shop" });
  document.querySelector<HTMLDetailsElement>(".image-to-ui-asset")!.open = true;
  document.querySelector<HTMLInputElement>(".image-to-ui-asset input")!.focus();
  await userEvent.keyboard("A bag{Enter}");
  expect(generateAsset).toHaveBeenCalledOnce();
  document.querySelector<HTMLTextAreaElement>(".image-to-ui-requirement textarea")!.focus();
  await userEvent.keyboard("Larger");
  made.resolve(done({ jobId: "", input: {} as never, data: "AAAA", sha256: "" }));
  await expect.poll(() => document.querySelector(".image-to-ui-asset img")).not.toBeNull();
});

test("a window that is loaded while a picture is drawn opens its page again, and shows it or says that it is missing", async () => {
  const shop = project(revision("1", "<h1>Shop</h1>"), revision("2", "<h1>Shop</h1>"));
  const made = Promise.withResolvers<Awaited<ReturnType<ImageToUiApi["latestAsset"]>>>();
  const orders: string[] = [];
  // Orders a picture on version 1, not the newest, and drops the window before the answer. The
  // job's id is noted to build the matching answer later.
  async function order(): Promise<void> {
    const { panel } = openPanel(shop, {
      generateAsset({ jobId }) {
        orders.push(jobId!);
        return new Promise(() => {});
      },
    });
    await panel.openResult({ documentId: "shop", revisionId: "1" });
    document.querySelector<HTMLDetailsElement>(".image-to-ui-asset")!.open = true;
    document.querySelector<HTMLInputElement>(".image-to-ui-asset input")!.focus();
    await userEvent.keyboard("A bag{Enter}");
    document.body.replaceChildren();
  }
  const tool = () => document.querySelector<HTMLDetailsElement>(".image-to-ui-asset[open]");

  await order();
  openPanel(shop, { latestAsset: () => made.promise });
  await expect.poll(() => tool()?.textContent).toContain("正在生成图片…");
  expect(document.querySelector("button[data-revision-id='1']")?.getAttribute("aria-current")).toBe("true");
  // The id is that of the first order, so the new window takes the picture as its own. The input
  // is an empty object, so the alt text "A bag" must come from what the page kept.
  made.resolve(done({ jobId: orders[0]!, input: {} as never, data: "AAAA", sha256: "" }));
  await expect.poll(() => tool()?.querySelector("img")?.alt).toBe("A bag");
  expect(status()).toBe("图片素材已生成。");

  // Until it is put into a page, each window shows it.
  document.body.replaceChildren();
  await openPanel(shop, { latestAsset: () => made.promise }).panel.openResult({ documentId: "shop" });
  await expect.poll(() => tool()?.querySelector("img")?.alt).toBe("A bag");
  await press("插入页面");
  document.body.replaceChildren();
  await openPanel(shop, { latestAsset: () => made.promise }).panel.openResult({ documentId: "shop" });
  await expect.poll(() => document.querySelector(".image-to-ui-asset img")).not.toBeNull();
  // Once it is in a page the picture is still at hand, but the tool no longer opens by itself.
  expect(tool()).toBeNull();

  document.body.replaceChildren();
  // The second order leaves its own id, while latestAsset still answers with the first picture.
  // The panel concludes that the new one is missing and points to the bill before a retry.
  await order();
  openPanel(shop, { latestAsset: () => made.promise });
  await expect.poll(status).toBe("上次的图片没有生成完成，重试前请先查看账单。");
  // The one before it isn't lost.
  expect(tool()?.querySelector("img")).not.toBeNull();
});

/**
 * Plays the host: it catches the listener that answerQuestions registers, asks through it, and
 * collects the answers in the order they are given.
 */
function answerHost() {
  let ask: (request: ImageToUiConfirmationRequest) => void = () => {};
  const answers: ImageToUiConfirmationResponse[] = [];
  answerQuestions({
    onConfirmationRequest(listener) {
      ask = listener as typeof ask;
      return () => {};
    },
    onRuntimeConfirmationRequest: () => () => {},
    resolveConfirmation: (answer) => void answers.push(answer),
  });
  const tokenEstimate = {
    lower: 67_000,
    upper: 123_000 as number,
    basis: "heuristic",
    includesImageAssets: false,
  } as const;
  const question = {
    operation: "generate",
    connectionLabel: "",
    stack: "html_css",
    inputMode: "text",
    mediaCount: 0,
    prompt: "A shop",
    includesCurrentProject: false,
    assetBudget: 3,
    tokenEstimate,
  } as const;
  return {
    // A test can change the upper estimate alone; the rest of the question stays the same.
    ask: (requestId: string, upper = tokenEstimate.upper) =>
      ask({ requestId, ...question, tokenEstimate: { ...tokenEstimate, upper } }),
    answers,
    shown: () => [...document.querySelectorAll("dialog")].map(({ textContent }) => textContent?.replace(/\s+/g, " ")),
  };
}

test("questions of the host wait for each other, and each gets one answer", async () => {
  const { ask, answers, shown } = answerHost();
  ask("first");
  ask("second", 1);
  // The estimate of 67,000 to 123,000 is shown rounded outwards, as 6.0 to 15 times 10,000. The
  // list has exactly one entry, so the second question is still waiting.
  await expect.poll(shown).toEqual([expect.stringContaining("6.0–15 万 Token")]);
  expect(shown()[0]).toContain("最多 3 张，费用另计");
  await screen.getByRole("button", { name: "取消" }).click();
  // An upper bound of 1 lies below the lower one of 67,000, so no range is shown.
  await expect.poll(shown).toEqual([expect.stringContaining("暂无法估算")]);
  await screen.getByRole("button", { name: "开始生成" }).click();
  await expect
    .poll(() => answers)
    .toEqual([
      { requestId: "first", confirmed: false },
      { requestId: "second", confirmed: true },
    ]);
});

test("a question that opens by itself waits for a pause in typing, and no typed key answers it", async () => {
  // Only the named clocks are faked, so the pause after typing passes without real waiting. They
  // are restored even if the test fails.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance", "requestAnimationFrame"] });
  onTestFinished(() => void vi.useRealTimers());
  const { ask, answers, shown } = answerHost();
  const composer = document.body.appendChild(document.createElement("textarea"));
  composer.focus();
  await userEvent.keyboard("please");
  ask("by itself");
  // One second after the last key is too soon; after three in all the dialog is there.
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown()).toEqual([]);
  await vi.advanceTimersByTimeAsync(2000);
  await expect.poll(shown).toHaveLength(1);
  // The user types on without noticing the dialog. The keys must reach neither the text below nor
  // the question, so Enter doesn't confirm and Escape doesn't cancel.
  await userEvent.keyboard(" wait{Enter}{Escape}");
  expect([composer.value, shown().length, answers]).toEqual(["please", 1, []]);
});

test("only the press that asked for a question is answered by it", async () => {
  const { ask, answers } = answerHost();
  // A real click on a fresh button, so that the question is asked inside the handler of a user's
  // press.
  const press = (onclick: () => void) =>
    userEvent.click(document.body.appendChild(Object.assign(document.createElement("button"), { onclick })));
  const focused = () => document.activeElement?.textContent?.trim();
  await press(() => {
    // Called in the same press and before the question, it marks the dialog as expected, and the
    // confirming button gets the focus at once.
    expectDialog();
    ask("asked for");
  });
  await expect.poll(focused).toBe("开始生成");
  await userEvent.click(screen.getByRole("button", { name: "开始生成" }));
  await expect.poll(() => answers).toEqual([{ requestId: "asked for", confirmed: true }]);

  // Without that mark the question counts as opening by itself, even though a click led to it, so
  // the confirming button isn't focused.
  await press(() => ask("by itself"));
  await expect.poll(() => document.querySelector("dialog")).not.toBeNull();
  expect(focused()).not.toBe("开始生成");
  await userEvent.click(screen.getByRole("button", { name: "取消" }));
  await expect.poll(() => answers).toHaveLength(2);
});
