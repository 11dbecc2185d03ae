/*
 * Builds small in-memory sessions, passes them with an observation to `adaptSpecialRouteLifecycle`
 * and compares the event that comes back. The first table holds observations that must give a
 * step, the second ones that must give null, and the tests after them look at summaries, the list
 * of steps and the checks on a recovered render. Builders and constants share fixed ids such as
 * "session", "turn", "batch" and "job", so a row is refused by changing the one member that it is
 * about.
 */
import { expect, test } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { RuntimeState, RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import type { Session } from "../../../shared/session/session.ts";
import { adaptSpecialRouteLifecycle, type SpecialRouteId, type SpecialRouteObservations } from "./adapters.ts";

/**
 * `members` is spread last, so a test can replace any default, as the image-to-UI test does with
 * `updatedAt`.
 */
const summary = (state: RuntimeState, members: Partial<RuntimeSummary> = {}): RuntimeSummary => ({
  state,
  currentPhase: "Phase",
  nextStep: "Next",
  blockingReason: null,
  verificationStatus: "idle",
  updatedAt: "2026-01-01T00:00:00.000Z",
  ...members,
});

/**
 * The title serves as id too, so lists can be compared by title, and no id here can equal one that
 * an adapter builds.
 */
const step = (title: string): TaskRuntimeStep => ({
  id: title,
  title,
  detail: "",
  timestampLabel: "12:00",
  kind: "runtime",
  status: "done",
});

/** A thread whose last message shows a gallery with an item of each given status. */
function session(state: RuntimeState, galleryId: string, statuses: GalleryItem["status"][], members = {}): Session {
  // Only the id "job" makes a video gallery, the same id that `video.jobId` names.
  const kind = galleryId === "job" ? "video_gallery" : "image_gallery";
  // The index goes into the error text, so a test can tell which failed item was picked. Each item
  // carries the batch and task of `image`, which routes other than the prompt image one do not
  // look at.
  const items = statuses.map((status, index) => ({
    id: `${index}`,
    path: "x.png",
    status,
    error: status === "failed" ? `Failure ${index}` : undefined,
    promptCorvanta: { batchId: "batch", taskId: "task" },
  }));
  // The order matters: the user message gives the current turn, and the gallery is only found
  // because its message is the last.
  return {
    id: "session",
    messages: [
      { id: "turn", role: "user" },
      { id: "gallery", role: "assistant", blocks: [{ kind, galleryId, items }] },
    ],
    runtimeSummary: summary(state),
    runtimeSteps: [],
    ...members,
  } as unknown as Session;
}

/**
 * Without `imageGen` there are no batch items, so the adapter looks for a gallery whose id begins
 * with "image-single-".
 */
const approval = (members = {}) =>
  ({ id: "approval", kind: "image_gen", sessionId: "session", turnMessageId: "turn", ...members }) as ApprovalRequest;
/**
 * Two items make this a batch, and then the gallery id must equal "batch-1" exactly.
 */
const batch = { imageGen: { size: "1x1", filename: "", mode: "generate", batchId: "batch-1", batchItems: [{}, {}] } };
const image = { batchId: "batch", taskId: "task" };
const video = { jobId: "job", turnMessageId: "turn" };

/**
 * Mapping over the routes and indexing the result gives a union of tuples, so a row with another
 * route's observation does not compile.
 */
type Observed = { [Route in SpecialRouteId]: [Route, Session, SpecialRouteObservations[Route]] }[SpecialRouteId];

test.each<[...Observed, stepId: string, title: string]>([
  [
    "image_gen",
    session("executing", "image-single-1", ["completed"]),
    approval(),
    "image-gen:approval:settled",
    "Image Gen completed",
  ],
  [
    "image_gen",
    session("completed", "batch-1", ["completed", "completed"]),
    approval(batch),
    "image-gen:approval:settled",
    "Image Gen completed",
  ],
  [
    "prompt_corvanta_image",
    session("draft", "g", ["queued", "generating"]),
    { ...image, phase: "started" },
    "prompt-image:batch:task:started",
    "Prompt Corvanta image started",
  ],
  [
    "prompt_corvanta_image",
    session("failed", "g", ["completed", "failed"]),
    { ...image, phase: "settled" },
    "prompt-image:batch:task:settled",
    "Prompt Corvanta image failed",
  ],
  [
    "prompt_corvanta_video",
    session("draft", "job", ["generating"]),
    { ...video, phase: "started" },
    "prompt-video:job:turn:started",
    "Prompt Corvanta video started",
  ],
  [
    "prompt_corvanta_video",
    session("completed", "job", ["completed"]),
    { ...video, phase: "settled" },
    "prompt-video:job:turn:settled",
    "Prompt Corvanta video completed",
  ],
  [
    "figma_image",
    session("executing", "figma-batch-1", ["completed"]),
    undefined,
    "figma-image:session:figma-batch-1:settled",
    "Game UI image completed",
  ],
  [
    "sprite_animate",
    session("executing", "sprite-batch-1", ["failed"]),
    undefined,
    "sprite-animate:session:sprite-batch-1:settled",
    "Revuro Revazer failed",
  ],
])("%s tells of its work once", (route, observed, observation, stepId, title) => {
  // Taking the row apart loses the tie between route and observation, hence the cast.
  const event = adaptSpecialRouteLifecycle(route, observed, observation as never);
  expect(event?.step).toMatchObject({ id: stepId, title });
  // The operation id is the step id without its last part: "prompt-image:batch:task:started" gives
  // "prompt-image:batch:task".
  expect(event?.operationId).toBe(stepId.slice(0, stepId.lastIndexOf(":")));
  // With the event's own steps put back into the session, the same observation finds its step id
  // there and must yield null.
  const told = { ...observed, runtimeSteps: event!.runtimeSteps };
  expect(adaptSpecialRouteLifecycle(route, told, observation as never)).toBeNull();
});

// Each row would give an event but for the one thing its name states. The batch without an id
// shows that two items never fall back to the "image-single-" prefix, though the gallery here has
// it.
test.each<[string, ...Observed]>([
  [
    "an approval of another thread",
    "image_gen",
    session("executing", "image-single-1", ["completed"]),
    approval({ sessionId: "other" }),
  ],
  [
    "a batch without an id",
    "image_gen",
    session("executing", "image-single-1", ["completed"]),
    approval({ imageGen: { batchItems: [{}, {}] } }),
  ],
  [
    "a turn that is over",
    "image_gen",
    session("executing", "image-single-1", ["completed"]),
    approval({ turnMessageId: "old" }),
  ],
  [
    "an unfinished gallery",
    "figma_image",
    session("executing", "figma-batch-1", ["completed", "generating"]),
    undefined,
  ],
  ["a gallery of another panel", "figma_image", session("executing", "sprite-batch-1", ["completed"]), undefined],
  [
    "a settled batch in a thread at work",
    "prompt_corvanta_image",
    session("executing", "g", ["completed"]),
    { ...image, phase: "settled" },
  ],
  [
    "pictures of another task",
    "prompt_corvanta_image",
    session("completed", "g", ["completed"]),
    { ...image, taskId: "other", phase: "settled" },
  ],
  [
    "a video of an earlier turn",
    "prompt_corvanta_video",
    session("completed", "job", ["completed"]),
    { ...video, turnMessageId: "old", phase: "cancelled" },
  ],
])("nothing follows from %s", (_, route, observed, observation) => {
  expect(adaptSpecialRouteLifecycle(route, observed, observation as never)).toBeNull();
});

test("a failed item fails a thread at work, and leaves a finished one as it stands", () => {
  // Two items fail, so that the test shows the first of them, at index 1, giving the blocking
  // reason.
  const statuses: GalleryItem["status"][] = ["completed", "failed", "failed"];
  const working = adaptSpecialRouteLifecycle("image_gen", session("executing", "image-single-1", statuses), approval());
  expect(working?.runtimeSummary).toMatchObject({
    state: "failed",
    currentPhase: "Image Gen failed",
    blockingReason: "Failure 1",
    verificationStatus: "failed",
  });
  expect(working?.step).toMatchObject({ status: "failed", detail: "Failure 1", turnMessageId: "turn" });

  // `toBe` asks for the very same object: the summary of a finished thread is passed on, not
  // rebuilt, even with failed items in the gallery.
  const finished = session("completed", "image-single-1", statuses);
  const event = adaptSpecialRouteLifecycle("image_gen", finished, approval());
  expect(event?.runtimeSummary).toBe(finished.runtimeSummary);
});

test("a cancelled video fails the thread whatever its gallery shows", () => {
  // The item is still generating, which the "settled" phase would refuse; "cancelled" needs only
  // the right job and turn.
  const observed = session("executing", "job", ["generating"]);
  const event = adaptSpecialRouteLifecycle("prompt_corvanta_video", observed, { ...video, phase: "cancelled" });
  expect(event?.runtimeSummary).toMatchObject({ state: "failed", currentPhase: "视频已取消" });
  expect(event?.step).toMatchObject({
    title: "Prompt Corvanta video failed",
    detail: "Video generation was cancelled.",
  });
});

test("a running image-to-UI job moves its latest step on; a new title is a new step and the oldest goes", () => {
  // The newest step stands first: "Drawing", then "0" to "16", 18 in all, which fills the list to
  // its limit.
  const runtimeSteps = ["Drawing", ...Array.from({ length: 17 }, (_, index) => `${index}`)].map(step);
  // The session id must be "ui-corvanta-" followed by the job id, or the adapter returns null.
  const observed = { ...session("executing", "g", []), id: "ui-corvanta-job", runtimeSteps };
  // Both reports start from the same `observed`, so the second does not build on the first.
  const report = (title: string) =>
    adaptSpecialRouteLifecycle("image_to_ui", observed, {
      jobId: "job",
      runtimeSummary: summary("executing", { updatedAt: "T1" }),
      title,
      detail: "Half done",
      status: "active",
    });
  // The title equals that of the latest step, so the new one replaces it and the list keeps its 18
  // entries. The id ends in "T1" because a running job uses `updatedAt` as its boundary.
  expect(report("Drawing")?.runtimeSteps).toMatchObject([
    { id: "tessarin:job:T1", detail: "Half done" },
    { title: "0" },
    ...runtimeSteps.slice(2),
  ]);
  // A new title would make 19 steps, so the oldest, "16", drops off the end.
  const titles = report("Checking")?.runtimeSteps.map(({ title }) => title);
  expect(titles).toEqual(["Checking", ...runtimeSteps.slice(0, -1).map(({ title }) => title)]);
});

test("a render that ended unwatched counts only with its delivered file and the frozen context", () => {
  // The action id must end in the settlement's `renderId`, and the artifact's path must equal its
  // `mp4ArtifactId`.
  const action = {
    actionId: "video-render-reconciled-render",
    status: "succeeded",
    turnMessageId: "turn",
    artifacts: [{ path: "film.mp4", exists: true }],
  };
  const observed = (members = {}) =>
    session("completed", "g", [], {
      videoCorvantaContext: { envelopeHash: "hash" },
      toolActionResults: [action],
      ...members,
    });
  const settlement = {
    status: "complete",
    taskId: "session",
    frozenEnvelopeHash: "hash",
    renderId: "render",
    mp4ArtifactId: "film.mp4",
  };
  const adapt = (members = {}, observation = {}) =>
    adaptSpecialRouteLifecycle("video_corvanta_settlement", observed(members), { ...settlement, ...observation });
  expect(adapt()?.step).toMatchObject({ id: "video-render:render:settled", status: "done" });
  expect(adapt({}, { frozenEnvelopeHash: "other" })).toBeNull();
  // Both hashes are missing here, and two missing values must not pass for a match.
  expect(adapt({ videoCorvantaContext: undefined }, { frozenEnvelopeHash: undefined })).toBeNull();
  // An artifact that is listed but does not exist is no delivery.
  expect(adapt({ toolActionResults: [{ ...action, artifacts: [{ path: "film.mp4", exists: false }] }] })).toBeNull();
});
