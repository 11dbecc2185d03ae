/*
 * Runs the whole canvas in a browser against a host that lives in memory. open() mounts it and
 * returns the host's spies, and the tests then click, type and read the page as a user would. They
 * cover the order of saving, asking and paying, the replacing of a frame, and the saves that
 * happen by themselves or on leaving.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaCanvasSave } from "../../../../shared/drama/requests.ts";
import type { MediaBillingPort } from "../../prompt-studio/billing/media-billing.ts";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { type ImageCanvasApi, openDramaImageCanvas } from "./image-canvas.ts";

beforeEach(() => document.body.replaceChildren());

const image = (id: string): DramaAssetRevision => ({
  ...{ id, assetId: id, revision: 1, kind: "subject", name: id, uri: `/${id}.png`, mimeType: "image/png" },
  createdAt: "",
});

function open(project: DramaProjectDocument = quickFilm()) {
  // The fake host's state. A save stores the canvas and raises the version, so later answers
  // contain what was saved.
  const host = { project, version: 1 };
  const quote = { allowed: true, amount: 0.2, amountLabel: "$0.20", message: "", requiresAcknowledgement: false };
  const api = {
    savePromptCorvantaDramaCanvas: vi.fn(async ({ canvas }: DramaCanvasSave) => {
      host.project = { ...host.project, canvas };
      host.version++;
      return host.project;
    }),
    generatePromptCorvantaDramaCanvasNode: vi.fn(async () => host.project),
    getPromptCorvantaDramaVersion: async () => host.version,
    listPromptCorvantaDramaProjects: vi.fn(async () => ({ projects: [host.project], templates: [] })),
  };
  const billing = {
    load: async () => {},
    refresh: vi.fn(async () => {}),
    balanceLabel: () => "余额 $4.00",
    preferredModel: () => null,
    models: () => [],
    // The same object each time, so a test can change the next quote with Object.assign.
    quote: () => quote,
  } as Partial<MediaBillingPort> as MediaBillingPort;
  const calls = { onProject: vi.fn(), onUseImage: vi.fn(async () => {}), onSettlement: vi.fn(), onClose: vi.fn() };
  const remove = openDramaImageCanvas({
    container: document.body,
    project,
    api: api as Partial<ImageCanvasApi> as ImageCanvasApi,
    images: { address: async () => "data:,", drop() {} },
    billing,
    target: { episodeId: "episode-1", shotId: "shot-1" },
    returnLabel: "返回",
    ...calls,
  });
  return { host, api, quote, billing, remove, ...calls };
}

/**
 * Matches a part of the text and takes the first hit in the page; with three nodes, that is the
 * first node's button.
 */
const button = (name: string) =>
  [...document.querySelectorAll("button")].find(({ textContent }) => textContent?.includes(name))!;

test("a picture is saved as it was typed before it is ordered, and only after a yes to its price", async () => {
  const { api, quote } = open();
  button("创建三个模板节点").click();
  const prompt = document.querySelector("textarea")!;
  await userEvent.fill(prompt, "雨夜的伞");

  Object.assign(quote, { allowed: false, message: "Velmora 余额不足，请充值后重试。" });
  button("生成图片").click();
  await vi.waitFor(() => expect(document.querySelector(".drama-credit-recovery")?.textContent).toContain("余额不足"));
  // A refused quote shows its message and stops there: no dialog, no order.
  expect([document.querySelector("dialog"), api.generatePromptCorvantaDramaCanvasNode.mock.calls]).toEqual([null, []]);

  Object.assign(quote, { allowed: true });
  button("生成图片").click();
  await vi.waitFor(() => expect(document.querySelector("dialog pre")?.textContent).toBe("雨夜的伞"));
  document.querySelector<HTMLElement>("[data-canvas-confirm]")!.click();
  await vi.waitFor(() => expect(api.generatePromptCorvantaDramaCanvasNode).toHaveBeenCalledOnce());
  expect(api.savePromptCorvantaDramaCanvas.mock.lastCall![0].canvas.nodes[0]!.prompt).toBe("雨夜的伞");
});

test("another first frame is replaced only after a question; the same one asks nothing", async () => {
  const [shot, ...others] = quickFilm().shots;
  const referenceBindings = [{ assetRevisionId: "old", role: "first_frame" as const }];
  // The shot already has "old" as its first frame. The foot preselects the last picture, "new", so
  // applying it would replace a frame.
  const framed = { ...shot!, assetRevisionIds: ["old"], referenceMode: "frames" as const, referenceBindings };
  const { onUseImage, onClose } = open(
    quickFilm({ shots: [framed, ...others], assetRevisions: [image("old"), image("new")] }),
  );
  const [, use] = document.querySelectorAll<HTMLSelectElement>(".drama-foot select");
  await userEvent.selectOptions(use!, "first_frame");
  button("使用图片").click();
  await vi.waitFor(() => expect(document.querySelector("dialog")?.textContent).toContain("替换当前镜头的首帧？"));
  // Escape counts as a "no", so the picture isn't used and the canvas stays open.
  await userEvent.keyboard("{Escape}");
  expect([onUseImage.mock.calls.length, onClose.mock.calls.length]).toEqual([0, 0]);

  await vi.waitFor(() => expect(document.querySelector("[inert]")).toBeNull());
  // The chosen use is still the first frame, and "old" is the picture already there, so no
  // question comes up.
  await userEvent.selectOptions(document.querySelector(".drama-foot select")!, "old");
  button("使用图片").click();
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(onUseImage).toHaveBeenCalledWith("old", "first_frame");
});

test("what is typed without a pause is saved all the same, and its last word as the window closes", async () => {
  // Just these two are faked; promises and the browser's events run as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { api, remove } = open();
  button("创建三个模板节点").click();
  const prompt = document.querySelector("textarea")!;
  // Each edit in the draft makes a new canvas object, so a recorded call keeps the text of its
  // moment.
  const saved = () => api.savePromptCorvantaDramaCanvas.mock.lastCall![0].canvas.nodes[0]!.prompt;
  for (const text of ["雨", "雨夜", "雨夜的", "雨夜的伞"]) {
    prompt.value = text;
    prompt.dispatchEvent(new Event("input", { bubbles: true }));
    await vi.advanceTimersByTimeAsync(900);
  }
  // The texts are typed at 0, 900, 1800 and 2700 ms, and the clock stops at 3600. The third one
  // being saved means that a save ran between 1800 and 2700 ms although typing went on; the fourth
  // is still waiting.
  expect(saved()).toBe("雨夜的");
  dispatchEvent(new Event("beforeunload"));
  // Checked without waiting, as the save has to be requested while the event is being handled.
  expect(saved()).toBe("雨夜的伞");
  remove();
});

test("a canvas that the studio takes away saves what was edited, and asks the host no more", async () => {
  const { api, remove, onClose } = open();
  button("创建三个模板节点").click();
  remove();
  await vi.waitFor(() => expect(api.savePromptCorvantaDramaCanvas).toHaveBeenCalledOnce());
  // Removal from outside empties the page but doesn't call onClose.
  expect([onClose.mock.calls.length, document.body.childElementCount]).toEqual([0, 0]);
});
