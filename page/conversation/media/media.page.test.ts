/*
 * Drives the media parts of a conversation through the rendered page: galleries, the lightbox,
 * pictures among a turn's files and the hand-off of a reply to the video studio. Each test opens a
 * conversation with a partial host API, shows a thread or cards, presses the real buttons and
 * polls for the toast, style or call that follows. Page state and the `studios` object are shared
 * by the tests, so whatever a test joins or opens has to be undone after it.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import "../../styles/page.css";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { CHARGE_NOTES, FAILURE_ADVICE } from "../../../shared/media/failure-words.ts";
import type { PromptCorvantaVideoHandoff } from "../../../shared/media/feed-media.ts";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { PluginRegistry } from "../../../shared/session/workbench-records.ts";
import { sessionId } from "../../runtime/session-records.fixture.ts";
import { message } from "../../runtime/turn/turn-records.fixture.ts";
import { generations } from "../../shell/guards.ts";
import { renderPlace } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { setLanguage } from "../../texts/texts.ts";
import { renderArtifactCards } from "../artifacts/artifact-cards.ts";
import { find, openConversation, prompt, showThread, textsOf } from "../conversation.fixture.ts";
import { showImageLightbox } from "./lightbox.ts";
import { joinStudios, STUDIO_PLUGIN_ID, studios } from "./studios.ts";

/**
 * A copy, because `joinStudios` writes into the `studios` object itself; a mere reference would
 * change along with it and restore nothing.
 */
const withoutStudios = { ...studios };
/**
 * The natural width of 400 is what the zoom test counts on: 200% of it is the 800px expected
 * there.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"/>')}`;
const toasts = () => find(".toasts")?.textContent ?? "";

afterEach(() => {
  showImageLightbox(null);
  joinStudios(withoutStudios);
});

/**
 * Builds seven entries: a null, a failed picture and five finished ones. `members` is spread last,
 * so a test can replace the default picture reader.
 */
function showGallery(members: Partial<CorvantaApi>): void {
  const finished = [1, 2, 3, 4, 5].map(
    (number): GalleryItem => ({
      id: `${number}`,
      path: `/${number}.png`,
      status: "completed",
      prompt: "A cat",
      promptCorvanta: { taskId: `task-${number}` },
    }),
  );
  const items = [null as never, { id: "0", path: "", status: "failed" } as const, ...finished];
  openConversation({ readImageDataUrl: async () => picture, ...members });
  showThread({
    messages: [prompt(), message("reply", 1, { blocks: [{ kind: "image_gallery", galleryId: "g", items }] })],
  });
}

test("a gallery of six pages, opens on the pressed picture and saves it", async () => {
  const savePromptCorvantaImage = vi.fn(async () => ({ filePath: "/saved.png", cancelled: false }));
  showGallery({ savePromptCorvantaImage });
  expect(textsOf(".image-gallery-tile > p, .image-gallery-paging > span")).toEqual(["生成失败", "▧ 2"]);
  // The start index counts without the null entry: index 0 is the failed picture and index 2 is
  // the one with id 2. That is why the first thumbnail afterwards saves /2.png, under a name made
  // from its task id.
  find('[data-image-gallery-direction="1"]').click();
  expect(state.imageGalleryView.g).toEqual({ startIndex: 2 });

  find(".image-gallery-thumbnail").click();
  find("[data-image-lightbox-save]").click();
  await expect.poll(toasts).toContain("已保存到 /saved.png");
  expect(savePromptCorvantaImage).toHaveBeenCalledWith({ sourcePath: "/2.png", suggestedName: "task-2.png" });
});

test("a picture among a turn's files stands above its row, if it can be read", async () => {
  const readImageDataUrl = async (path: string) =>
    path === "/chart.png" ? picture : Promise.reject(new Error("gone"));
  openConversation({ readImageDataUrl });
  const files = ["/chart.png", "/gone.png"].map((path) => ({ path, label: "", added: null, removed: null }));
  renderArtifactCards(document.body, "turn", files);
  // `checkVisibility` is false for an image that is in the document but has no box, so the
  // unreadable picture may exist as long as it isn't displayed. Both files keep their rows either
  // way.
  const shown = () => [...document.querySelectorAll(".block-image")].map((image) => image.checkVisibility());
  await expect.poll(shown).toEqual([true, false]);
  expect(document.querySelectorAll(".artifact-result-link")).toHaveLength(2);
});

test("a failure that the host has worded is read in the user's language", async () => {
  // Two fixed phrases joined into one string, as advice plus a note on charges. The expected
  // English shows that both parts are translated, and that picture and video galleries word them
  // alike.
  const error = FAILURE_ADVICE.velmora_balance_required + CHARGE_NOTES.notSubmitted;
  const item: GalleryItem = { id: "1", path: "", status: "failed", error, promptCorvanta: {} };
  const blocks = (["image_gallery", "video_gallery"] as const).map((kind) => ({
    kind,
    galleryId: kind,
    items: [item],
  }));
  openConversation({});
  setLanguage("en-US");
  // Registered before the thread is shown, so Chinese returns for later tests even when an
  // expectation fails.
  onTestFinished(() => setLanguage("zh-CN"));
  showThread({ messages: [prompt(), message("reply", 1, { blocks })] });
  const told = "Your Velmora balance is too low. Top it up and try again. Nothing was ordered or charged.";
  await expect.poll(() => textsOf(".gallery-failure")).toEqual([told, told]);
});

test("a zoom holds although the picture loads later, and a render doesn't read it again", async () => {
  // Held open so that all ten zoom presses happen before the picture, and with it a natural width,
  // has arrived.
  const read = Promise.withResolvers<string>();
  const readImageDataUrl = vi.fn(() => read.promise);
  showGallery({ readImageDataUrl });
  // Forgets the reads made while the gallery was drawn; the single call expected below then
  // belongs to the lightbox.
  readImageDataUrl.mockClear();
  find(".image-gallery-thumbnail").click();
  for (let press = 0; press < 10; press++) find('[data-image-lightbox-zoom="1"]').click();
  read.resolve(picture);
  await expect.poll(() => find(".image-lightbox-stage img").style.width).toBe("800px");
  // Draws the lightbox again after loading; the zoom has to survive this and the read count must
  // stay at one.
  renderPlace("imageLightbox");
  expect([find("[data-image-lightbox-zoom-label]").textContent, readImageDataUrl.mock.calls.length]).toEqual([
    "200%",
    1,
  ]);
});

// No studio is joined here, so the default resolver in studios.ts refuses, and its message becomes
// the toast.
test("adjusting a result says that the studios aren't there", async () => {
  showGallery({});
  find("[data-image-gallery-adjust]").click();
  await expect.poll(toasts).toContain("图片与视频工作室尚未提供。");
});

/**
 * Joins just enough of a studio for the reply to offer a video, and marks the plugin as enabled,
 * since the button is disabled otherwise. The returned mock answers false, meaning that the studio
 * opened nothing, so tests can only count its calls.
 */
function showVideoPlan(prepare: CorvantaApi["preparePromptCorvantaVideoHandoff"]) {
  const opened = vi.fn(async () => false);
  joinStudios({
    resolvePromptCorvantaMessageVideoDraft: () => ({ kind: "video-draft", prompt: "A plan" }),
    openPromptCorvantaVideoDraftPrompt: opened,
  });
  openConversation({ readSessions: async () => [state.session!], preparePromptCorvantaVideoHandoff: prepare });
  state.pluginRegistry = { plugins: [{ id: STUDIO_PLUGIN_ID, status: "enabled" }] } as PluginRegistry;
  showThread({ messages: [prompt(), message("reply", 1)] });
  return opened;
}

const prepared: PromptCorvantaVideoHandoff = {
  ok: true,
  source: { kind: "assistant-message", sessionId, messageId: "reply" },
  prompt: "A plan",
  turnMessageId: "",
};

test("a reply with several plan files offers each, and hands off the chosen one", async () => {
  const artifactChoices = ["a.md", "b.md"].map((name) => ({ name, path: `/${name}` }));
  const opened = showVideoPlan(async ({ artifactPath }) =>
    artifactPath === "/b.md"
      ? prepared
      : { ok: false, code: "artifact_selection_required", message: "", artifactChoices },
  );
  find("[data-message-video-draft]").click();
  // Waits for `enabled` too, because a click on a disabled button would do nothing.
  await vi.waitUntil(() => find('[open] [data-message-video-draft-artifact="/b.md"]:enabled'));
  find('[data-message-video-draft-artifact="/b.md"]').click();
  await expect.poll(() => opened.mock.calls.length).toBe(1);
});

test("typing while the host prepares ends the hand-off", async () => {
  const opened = showVideoPlan(async () => {
    // Stands for a keystroke that falls between the press and the host's answer.
    generations.composerDraftRevision++;
    return prepared;
  });
  find("[data-message-video-draft]").click();
  expect(find("[data-message-video-draft]").ariaBusy).toBe("true");
  // The button is freed once the attempt is over, so checking the mock after this can't be too
  // early.
  await vi.waitUntil(() => find("[data-message-video-draft]:enabled"));
  expect(opened).not.toHaveBeenCalled();
});
