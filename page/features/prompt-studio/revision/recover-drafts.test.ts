/*
 * Checks which kept drafts come back and in what order, what fills the gaps in older settings, and
 * how references are matched to the files of a thread. The helpers build sessions with little more
 * than the recovery needs, and the tests pass these to the exported functions.
 */
import { expect, test } from "vitest";
import { imageContext, videoContext, videoSettings } from "../../../../shared/media/revision/contexts.fixture.ts";
import type { VideoSettings } from "../../../../shared/media/revision/records.ts";
import type { MessageBlock } from "../../../../shared/session/message-block.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { recoverPromptCorvantaImageRevisionDrafts, recoverPromptCorvantaVideoRevisionDraft } from "./recover-drafts.ts";

const file = (id: string, change: Partial<PromptAttachmentSnapshot> = {}): PromptAttachmentSnapshot => ({
  ...{ id, name: `${id}.png`, path: `/${id}.png`, kind: "image", source: "picker", mimeType: null, size: 1 },
  ...change,
});

/**
 * The cast hides the members that a real session would also have. Members given here come last, so
 * they can replace the messages too.
 */
const thread = (id: string, members: object, blocks: MessageBlock[] = []) =>
  ({ id, messages: [{ blocks }], ...members }) as unknown as Session;

/**
 * A change affects only the context, so another sessionId there makes the context disagree with
 * its thread. A target adds members beside the context, such as dismissedAtMs.
 */
function imageDraft(taskId: string, appliedAtMs: number, change: object = {}, target: object = {}) {
  const sessionId = `prompt-corvanta-draft-${taskId}`;
  const context = imageContext({ taskId, sessionId, ...change });
  const imageTasks = { [taskId]: { context, iterations: [{ appliedAtMs }], ...target } };
  return thread(sessionId, { promptCorvantaRevisionContext: { imageTasks, videoJobs: {} } });
}

/**
 * The settings replace those of the fixture as a whole, so an empty object gives a draft without
 * any.
 */
function videoDraft(settings: Partial<VideoSettings>, references: object[] = [], attachmentMemory: object[] = []) {
  const context = { ...videoContext(), settings, references };
  const videoJobs = { sea: { context, iterations: [{ appliedAtMs: 1 }] } };
  return thread(context.sessionId, { promptCorvantaRevisionContext: { imageTasks: {}, videoJobs }, attachmentMemory });
}

const made = (kind: "image_gallery" | "video_gallery", promptCorvanta: object): MessageBlock => ({
  kind,
  galleryId: "g",
  items: [{ id: "i", path: "/i.png", status: "completed", promptCorvanta: { ...promptCorvanta } }],
});

test("only drafts that were neither sent nor given up come back, the newest four first", () => {
  // The drafts "a" to "e" have the times 0 to 4. "later" shares the 4 with "e" but has a
  // contextVersion of 9, and is expected ahead of it. The three with 99 would lead the list if
  // being dismissed, naming another session or having been sent didn't rule them out.
  const sessions = [
    ...["a", "b", "c", "d", "e"].map((id, index) => imageDraft(id, index)),
    imageDraft("later", 4, { contextVersion: 9 }),
    imageDraft("dismissed", 99, {}, { dismissedAtMs: 1 }),
    imageDraft("elsewhere", 99, { sessionId: "chat" }),
    imageDraft("sent", 99),
    thread("chat", {}, [made("image_gallery", { taskId: "sent" })]),
  ];
  const ids = recoverPromptCorvantaImageRevisionDrafts(sessions).map(({ taskId }) => taskId);
  expect(ids).toEqual(["later", "e", "d", "c"]);
  expect(recoverPromptCorvantaImageRevisionDrafts(sessions, -1)).toEqual([]);

  const film = videoDraft(videoSettings);
  expect(recoverPromptCorvantaVideoRevisionDraft([film])).toMatchObject({ jobId: "sea", prompt: "Waves at dawn" });
  // The gallery's item names no job, and still the draft counts as rendered.
  const rendered = { ...film, messages: thread("", {}, [made("video_gallery", {})]).messages };
  expect(recoverPromptCorvantaVideoRevisionDraft([rendered])).toBeUndefined();
});

test("a draft of an older version gets the settings that its provider had then", () => {
  const last = { id: "end", name: "end.png", kind: "image", role: "last_frame" };
  // Each row has the stored settings, the references and the part of the result that matters. In
  // the first, the last_frame role alone gives the mode, and the mode gives the adaptive ratio.
  for (const [settings, references, expected] of [
    [{}, [last], { providerId: "qianfan", mode: "first-last-frame", ratio: "adaptive", resolution: "2K" }],
    [{ providerId: "tokenhub", mode: "text", ratio: "9:16" }, [], { ratio: "16:9", resolution: "768P" }],
    [
      { providerId: "blueapi-seedance-20", mode: "first-frame", ratio: "9:16" },
      [],
      { ratio: "9:16", generateAudio: true },
    ],
    [{ providerId: "velmora", mode: "text", ratio: "1:1" }, [], { resolution: "720p", generateAudio: null }],
    [{ ratio: "1:1" }, [{ ...last, role: "smart" }], { mode: "reference", ratio: "1:1" }],
  ] as const) {
    const draft = videoDraft(settings, [...references]);
    expect(recoverPromptCorvantaVideoRevisionDraft([draft])).toMatchObject(expected);
  }
});

test("references are found by id, else by name where that is unambiguous", () => {
  const sought = (id: string, name: string, kind = "image") => ({ id, name, kind, role: `reference_${kind}` });
  // "a" is found by id. "film" has a file by id too, but that is a .MOV where an image is sought.
  // " Cat.PNG" finds cat.png despite the space and capitals, while "y" and "z" both claim dog.png,
  // so neither gets it.
  const draft = videoDraft(
    videoSettings,
    [
      sought("a", "a.png"),
      sought("film", "b.png"),
      sought("x", " Cat.PNG"),
      sought("y", "dog.png"),
      sought("z", "dog.png"),
    ],
    [
      file("a"),
      file("film", { name: "b.MOV", path: "/b.MOV" }),
      file("cat", { name: "cat.png" }),
      file("dog", { name: "dog.png" }),
    ],
  );
  const found = recoverPromptCorvantaVideoRevisionDraft([draft]);
  expect(found?.references.map(({ id, path }) => [id, path])).toEqual([
    ["a", "/a.png"],
    ["x", "/cat.png"],
  ]);
  expect(found?.unavailableReferenceIds).toEqual(["film", "y", "z"]);
});
