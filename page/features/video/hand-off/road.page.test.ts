/*
 * Runs the way from a chat to a confirmed video with the real steps over a faked host, window and
 * panel. `openedRoad` opens the workbench for a chat and returns the state that a test may change
 * between calls, along with shortcuts to refresh and generate. The tests cover conflicts,
 * overtaken refreshes, recommendation batches, the conditions for generating, and the redaction of
 * every catalog scene.
 */
import { expect, test } from "vitest";
import { attachment, avatarGrid, avatarGridSpec, chatOf } from "../../../../dev/video/selection.fixture.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { VideoReelmarkRerankRequest } from "../../../../shared/video/advice.ts";
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import type { ClipCustomizationSpec } from "../../../../shared/video/clip-customization/spec.ts";
import type { VideoCorvantaPersistRequest } from "../../../../shared/video/context/frozen-context.ts";
import { setVideoCorvantaObjectiveOverride } from "../context/corrections.ts";
import { projectVideoCorvantaRecommendation } from "../context/recommendation.ts";
import { requestVideoReelmarkRecommendations } from "../recommend/request-recommendations.ts";
import { sceneSourceOf } from "../scenes/scene-source.ts";
import { panelStyle } from "../workbench/panel-styles.ts";
import { completeVideoReelmarkSelection } from "./complete-selection.ts";
import { openVideoReelmarkDirect, openVideoReelmarkForTask } from "./open-workbench.ts";
import { sanitizeVideoReelmarkImplementationSource } from "./redact-source.ts";
import { refreshVideoReelmarkTaskContext } from "./refresh-context.ts";
import type { VideoRoad } from "./road.ts";
import { t } from "./texts.ts";

/** The workbench opened for a chat, over a host without a model on whose disk "gone.png" no longer is. */
async function openedRoad() {
  // The fake API reads this at each call, so a test can let the chat grow or the storing fail
  // midway.
  const host = {
    chat: chatOf("Make it blue") as Session,
    stores: true,
    persisted: [] as VideoCorvantaPersistRequest[],
    lastClip: null as ClipCustomizationSpec | null,
  };
  const composers: unknown[][] = [];
  const api = {
    getSession: async () => host.chat,
    videoCorvantaLastClip: async () => host.lastClip,
    videoCorvantaClassifyContext: () => Promise.reject(new Error("No model")),
    // Reverses the candidates and explains each by its key, so a test can recognise the host's
    // answer in the result.
    videoReelmarkRecommend: async ({ candidates }: VideoReelmarkRerankRequest) => ({
      orderedKeys: candidates.map(({ key }) => key).reverse(),
      explanations: Object.fromEntries(candidates.map(({ key }) => [key, `Because of ${key}`])),
    }),
    getArtifactFileCapabilities: async (path: string) => ({ exists: !path.endsWith("gone.png") }),
    // Records the request before answering, so refused ones are in the list as well.
    async videoCorvantaPersistContext(request: VideoCorvantaPersistRequest) {
      host.persisted.push(request);
      return host.stores ? host.chat : null;
    },
  };
  const road = {
    page: { api, viewedSessionId: () => host.chat.id, openThread: async () => true, reportError: () => "" },
    window: { dropContinuation() {}, showThread() {}, prepareComposer: (...draft: unknown[]) => composers.push(draft) },
    workbench: { open() {}, close() {}, updateContext() {} },
    showPanel: async () => true,
  } as unknown as VideoRoad;
  // Awaited to the end, so the failed classification is already dealt with when a test begins.
  await openVideoReelmarkForTask(road, host.chat, "介绍团队", [attachment("gone.png"), attachment("team.png")]);

  // Takes the evidence from the envelope as it is at the call, so a refresh in between doesn't
  // make it outdated.
  function generate() {
    const { envelopeVersion, projectionHash } = projectVideoCorvantaRecommendation(road.opening.videoCorvantaEnvelope);
    return completeVideoReelmarkSelection(road, {
      style: panelStyle(avatarGrid),
      source: "task",
      intent: "介绍团队",
      customizationSpec: avatarGridSpec(),
      recommendationEvidence: { envelopeVersion, recommendationProjectionHash: projectionHash },
    });
  }
  const refresh = () => refreshVideoReelmarkTaskContext(road, road.opening.videoCorvantaEnvelope);
  return { road, host, composers, generate, refresh };
}

test("a corrected objective is no conflict until the chat goes on, and then only once", async () => {
  const { road, host, refresh } = await openedRoad();
  road.opening.videoCorvantaEnvelope = setVideoCorvantaObjectiveOverride(road.opening.videoCorvantaEnvelope, "招聘");
  expect((await refresh()).kind).toBe("unchanged");
  host.chat = chatOf("Make it blue", "Done. More?", "And short") as Session;
  // The first call adopts the new revision along with the conflicts, so the second finds the same
  // revision and merges nothing. They must run one after the other.
  expect([(await refresh()).kind, (await refresh()).kind]).toEqual(["conflicts", "unchanged"]);
});

test("a refresh that ends in another opening changes nothing", async () => {
  const { road, refresh } = await openedRoad();
  // Not awaited: it runs up to its request for the thread with the old opening, which the next
  // line then replaces.
  const refreshing = refresh();
  openVideoReelmarkDirect(road);
  expect((await refreshing).kind).toBe("cancelled");
  // The new opening must not have been marked as checked by the refresh that belonged to the old
  // one.
  expect(road.opening.videoCorvantaEnvelope.refresh.lastCheckedRevision).toBeNull();
});

test("the next batch keeps the pinned style first, and repeats no other", async () => {
  const { road } = await openedRoad();
  const request = { intent: "", source: "task" } as const;
  const first = await requestVideoReelmarkRecommendations(road, request);
  // Marks the first batch as seen, as the opening's shared set of shown keys is what the next
  // request has to go by.
  for (const { key } of first) road.opening.videoReelmarkShownKeys.add(key);
  const next = await requestVideoReelmarkRecommendations(road, { ...request, pinnedKey: "tilt-reveal" });
  expect(next[0]).toMatchObject({ key: "tilt-reveal", fit: "Because of tilt-reveal" });
  // Six different keys over both batches mean that none came twice.
  expect(new Set([...first, ...next].map(({ key }) => key)).size).toBe(6);
});

test("generating needs a checked chat and a host that stores, and leaves out a file that is gone", async () => {
  const { host, composers, generate, refresh } = await openedRoad();
  // Opening the workbench alone is not enough; the chat must be checked by a refresh first.
  await expect(generate()).rejects.toThrow(t("confirmAgain"));
  await refresh();
  host.stores = false;
  await expect(generate()).rejects.toThrow(t("persistence_failed"));
  // Neither failed attempt may touch the composer.
  expect(composers).toEqual([]);

  host.stores = true;
  await generate();
  // Both files were attached when the workbench opened, but the host reports "gone.png" as
  // missing, so only the other is stored.
  expect(host.persisted.at(-1)?.attachments).toEqual([{ id: "picker-team-png", path: "/files/team.png" }]);
  expect(composers).toMatchObject([
    [expect.stringContaining("介绍团队"), [{ name: "team.png" }], { sessionId: "thread-1" }],
  ]);
});

// The redaction must find nothing to replace in any catalog scene, filled with a picture and a
// logo. The style's key names the culprit in a failure.
test("no style's scene is damaged on its way into the prompt", async () => {
  for (const style of videoReelmarkCatalogData.styles) {
    const source = (await sceneSourceOf(style, { pictures: ["asset-001-image"], logo: "asset-002-logo" })) ?? "";
    expect(sanitizeVideoReelmarkImplementationSource(source), style.key).toBe(source);
  }
});
