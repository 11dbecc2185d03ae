/*
 * Checks how targets are recorded, dismissed and read back, and how old videos are migrated. Most
 * tests pass the thread returned by one change into the next and read the outcome with
 * `revisionsOf`, so they cover the stored form too. Where a change must be refused or is a repeat,
 * `toBe` asks for the very same thread object.
 */
import { expect, test } from "vitest";
import type { Session } from "../../session/session.ts";
import { imageContext, proposalFor, videoContext, videoSettings } from "../revision/contexts.fixture.ts";
import {
  dismissPromptCorvantaRevisionTarget as dismiss,
  revisionsOf,
  upsertPromptCorvantaRevisionTarget as upsert,
} from "./change-targets.ts";
import { normalizeLegacyVideoContext } from "./legacy-video.ts";
import { getPromptCorvantaRevisionTarget, normalizePromptCorvantaRevisionSessionContext } from "./read-targets.ts";

const image = imageContext();
const video = videoContext();
/**
 * A bare id is enough: with nothing stored, `revisionsOf` falls back to empty lists.
 */
const threadOf = ({ sessionId }: { sessionId: string }) => ({ id: sessionId }) as Session;
const source = { kind: "assistant-message", sessionId: "chat", messageId: "reply" };

test("each change adds an iteration and raises the version; a repeat adds nothing; the first dismissal stays", () => {
  const first = upsert(threadOf(image), image, 10);
  // The second dismissal, at 16, must leave the 15 in place, and the new prompt must not clear it.
  const second = upsert(
    dismiss(dismiss(first, "image", "cat", 15)!, "image", "cat", 16)!,
    { ...image, prompt: "A dog" },
    20,
  );
  // The context still says version 1 while 2 is stored. A version that isn't higher is ignored in
  // the comparison, so this is a repeat.
  expect(upsert(second, { ...image, prompt: "A dog" })).toBe(second);
  // The next version would be 3, but the given 9 is higher and wins.
  const third = upsert(second, { ...image, contextVersion: 9 }, 30);
  expect(revisionsOf(third).imageTasks.cat).toMatchObject({
    dismissedAtMs: 15,
    iterations: [1, 2, 9].map((contextVersion) => ({ contextVersion })),
  });
});

test("a source is set once, and only on a video in its own draft thread", () => {
  // The second call repeats the context and just adds the source, so there is still one iteration.
  const sourced = upsert(upsert(threadOf(video), video), video, 1, source);
  expect(revisionsOf(sourced).videoJobs.sea).toMatchObject({ source, iterations: [{}] });
  // Another source blocks the whole change, the new prompt included.
  expect(upsert(sourced, { ...video, prompt: "Rain" }, 2, { ...source, messageId: "other" })).toBe(sourced);
  // Without a source argument the stored one is kept, and a draft accepts an empty prompt.
  expect(revisionsOf(upsert(sourced, { ...video, prompt: "" })).videoJobs.sea).toMatchObject({
    source,
    iterations: [{}, {}],
  });
  for (const context of [image, { ...video, sessionId: "chat" }]) {
    expect(upsert(threadOf(context), context, 1, source)).toEqual(threadOf(context));
  }
});

test("a task whose id could not be read back is not recorded, so that the others survive", () => {
  const thread = upsert(threadOf(image), image);
  expect(upsert(thread, { ...image, taskId: "a cat" })).toBe(thread);
  expect(dismiss(thread, "image", "constructor")).toBeNull();
});

// Each row overrides members of one valid target. "context_invalid" comes from reading the thread,
// the other codes from the lookup after it.
test.each<[object, string]>([
  [{}, "found"],
  [{ proposal: { status: "stale", proposal: proposalFor(image) } }, "proposal_stale"],
  [{ unavailableReferenceIds: ["a", "a"] }, "reference_unavailable"],
  [{ proposal: { status: "current", proposal: proposalFor(image, { contextVersion: 0 }) } }, "context_invalid"],
  [{ iterations: [{ contextVersion: 1, prompt: "a", appliedAtMs: -1 }] }, "context_invalid"],
  [{ dismissedAtMs: null }, "context_invalid"],
  [{ source }, "context_invalid"],
  [{ context: { ...image, taskId: "dog" } }, "context_invalid"],
])("stored target %#", (change, outcome) => {
  const imageTasks = { cat: { context: image, iterations: [], ...change } };
  const stored = normalizePromptCorvantaRevisionSessionContext({ schemaVersion: 1, imageTasks, videoJobs: {} });
  const found = stored.ok ? getPromptCorvantaRevisionTarget(stored.context, "image", "cat") : stored;
  expect(found.ok ? "found" : found.code).toBe(outcome);
});

// The last row has no reference and still expects "reference" mode, because the fixture is a draft
// in its own thread.
test.each<[object, object[]]>([
  [{ references: [{ id: "a", name: "a.png", kind: "image", role: "smart" }] }, [{ id: "a", role: "reference_image" }]],
  [{ referenceKind: "audio", referenceName: "song" }, [{ id: "legacy-reference", role: "reference_audio" }]],
  [{}, []],
])("an adaptive video from the time of one provider is migrated: %j", (change, references) => {
  const old = { ...video, settings: { ratio: "adaptive", durationSeconds: 5 }, ...change };
  // `toMatchObject` allows further members in objects but compares the length of arrays, so the
  // empty list proves that no reference was made up.
  expect(normalizeLegacyVideoContext(old)).toMatchObject({
    settings: { ...videoSettings, mode: "reference" },
    references,
  });
});
