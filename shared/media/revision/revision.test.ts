/*
 * Runs the context, request and response checks over tables of altered inputs and compares the
 * exact list of codes. Each row changes a valid fixture, so the expected codes follow from that
 * change alone. Because the lists are compared in order, moving a check can fail a test even when
 * the same faults are found. Separate tests cover stable JSON text, incomplete video drafts and
 * the cleaning of preserved constraints.
 */
import { expect, test } from "vitest";
import { normalizePromptCorvantaPreservedConstraints, normalizePromptCorvantaRevisionContext } from "./context.ts";
import { imageContext, proposalFor, videoContext, videoSettings } from "./contexts.fixture.ts";
import { identityOf } from "./identity.ts";
import type { Checked } from "./records.ts";
import { fullPromptRequest, validatePromptCorvantaRevisionRequest } from "./request.ts";
import { validatePromptCorvantaRevisionResponse } from "./response.ts";

/**
 * A passed check becomes an empty list, so valid and invalid rows fit in one table.
 */
const codes = (checked: Checked<object>) => (checked.ok ? [] : checked.errors);
const image = imageContext();
const video = videoContext();
const billed = { billingMode: "velmora", billingVersion: 1 };
/**
 * The video settings of the gateway need model and both billing members, which the plain fixture
 * must not have.
 */
const gateway = { ...videoSettings, providerId: "velmora", model: "MiniMax-H3", ...billed };
/**
 * The kind is fixed to "image", so the role "reference_video" makes a reference whose role and
 * kind disagree.
 */
const picture = (role: string, id = "a") => ({ id, name: "a.png", kind: "image", role });

// The names "toString" and "constructor" exist on every plain object, so these rows would catch a
// lookup that accepts inherited properties. Two empty references yield a single code, which shows
// that duplicates are removed. The prompt of 7001 letters is too long for the fixture's provider,
// while 20,000 letters pass with the gateway settings.
test.each<[object, string[]]>([
  [{ ...image, more: 1, prompt: "" }, ["shape_invalid"]],
  [
    {
      ...image,
      prompt: " ",
      contextVersion: -1,
      settings: { aspectRatio: "toString", model: "x" },
      references: [{}, {}],
    },
    ["context_invalid", "image_aspect_ratio_unsupported", "image_model_unsupported", "image_reference_invalid"],
  ],
  [{ ...image, settings: { ...image.settings, ...billed } }, ["image_model_unsupported"]],
  [
    { ...image, settings: { aspectRatio: "1:1", model: "gpt-image-2-c", billingMode: "velmora" } },
    ["shape_invalid", "context_invalid"],
  ],
  [{ ...image, references: Array(9).fill(picture("style")) }, ["image_reference_limit_exceeded"]],
  [{ ...image, references: [{ ...picture("style"), mimeType: "video/mp4" }] }, ["image_reference_invalid"]],
  [{ ...video, settings: { ...videoSettings, model: "MiniMax-H3" } }, ["shape_invalid"]],
  [{ ...video, prompt: "a".repeat(7001) }, ["video_prompt_too_long"]],
  [{ ...video, prompt: "a".repeat(20_000), settings: gateway }, []],
  [{ ...video, settings: { ...gateway, durationSeconds: 16 } }, ["video_duration_unsupported"]],
  [{ ...video, settings: { ...gateway, model: "constructor" } }, ["video_settings_unsupported"]],
  [
    {
      ...video,
      settings: { ...gateway, mode: "reference", ratio: "adaptive" },
      references: [picture("reference_image")],
    },
    [],
  ],
  [{ ...video, settings: { ...videoSettings, mode: "first-frame" } }, ["video_reference_invalid"]],
  [{ ...video, references: [picture("reference_video")] }, ["video_reference_invalid"]],
  [
    { ...video, settings: { ratio: "adaptive", durationSeconds: 3 } },
    ["video_duration_unsupported", "video_adaptive_reference_required"],
  ],
  [
    { ...video, settings: { ratio: "1:1", durationSeconds: 5 }, references: [picture("smart"), picture("smart", "b")] },
    ["video_reference_limit_exceeded"],
  ],
])("context %# is checked with every code once", (context, expected) => {
  expect(codes(normalizePromptCorvantaRevisionContext(context))).toEqual(expected);
});

test("a context has the same text whatever order its members came in", () => {
  // The reversal is shallow, so the settings have to be reversed separately below.
  const reversed = (record: object) => Object.fromEntries(Object.entries(record).reverse());
  const checked = normalizePromptCorvantaRevisionContext({ ...reversed(video), settings: reversed(videoSettings) });
  // The text is compared because toEqual ignores member order. A failed check would give the text
  // "false" and so fail here too.
  expect(JSON.stringify(checked.ok && checked.context)).toBe(JSON.stringify(video));
});

test("a video may be incomplete only in its own draft thread, and only when that is asked for", () => {
  // Incomplete in three ways: the prompt is empty, and both the first-frame mode and the adaptive
  // ratio lack a reference.
  const draft = videoContext({ prompt: "", settings: { ...videoSettings, mode: "first-frame", ratio: "adaptive" } });
  const isValid = (context: object, allowIncompleteVideoDraft: boolean) =>
    normalizePromptCorvantaRevisionContext(context, { allowIncompleteVideoDraft }).ok;
  // The last case keeps the option but moves the draft to the session "chat", which is not the
  // thread of the job "sea".
  expect([isValid(draft, true), isValid(draft, false), isValid({ ...draft, sessionId: "chat" }, true)]).toEqual([
    true,
    false,
    false,
  ]);
});

const request = fullPromptRequest(image, "warmer");
const selection = (start: number, end: number) => ({ scope: { kind: "selection", start, end } });

// The stale row claims version 0 where the context has 1, and a jobId where an image has null. Its
// taskId still matches, yet one wrong id is enough for target_mismatch.
test.each<[object, string[]]>([
  [selection(2, image.prompt.length), []],
  [selection(2, 2), ["selection_invalid"]],
  [selection(0.5, 2), ["selection_invalid"]],
  [{ contextVersion: 0, jobId: "cat" }, ["context_version_stale", "target_mismatch"]],
  [
    { instruction: " ", quickAction: "", referenceRole: "smart" },
    ["context_invalid", "quick_action_invalid", "reference_role_invalid"],
  ],
  [{ quickAction: "edit_ending" }, ["quick_action_invalid"]],
])("the request %j has the codes %j", (change, expected) => {
  expect(codes(validatePromptCorvantaRevisionRequest({ context: image, request: { ...request, ...change } }))).toEqual(
    expected,
  );
});

const proposing = (change: object) => ({ kind: "proposal", proposal: proposalFor(image, change) });
const asking = (...options: string[]) => ({ kind: "clarification", ...identityOf(image), question: "Which?", options });

// The first row turns the ratio from 1:1 to 16:9 and passes, since a proposal may change settings.
// The suggestion "gone" is well formed but the image context has no references, so it is
// unavailable rather than a shape error. The last rows probe the limits of three options and 120
// letters.
test.each<[object, string[]]>([
  [proposing({ settings: { aspectRatio: "16:9", model: "auto" } }), []],
  [
    proposing({ changeSummary: [], settings: { aspectRatio: "7:1", model: "auto" } }),
    ["proposal_change_summary_required", "image_aspect_ratio_unsupported"],
  ],
  [
    proposing({ changeSummary: Array(13).fill("a"), assumptions: null }),
    ["proposal_change_summary_limit_exceeded", "proposal_assumptions_required"],
  ],
  [proposing({ referenceSuggestions: [{ referenceId: "gone", role: "style" }] }), ["reference_suggestion_unavailable"]],
  [proposing({ validationSummary: "fine" }), ["shape_invalid"]],
  [asking("a", "b", "c".repeat(120)), []],
  [asking("a", "b", "c", "d"), ["shape_invalid"]],
  [asking("c".repeat(121)), ["shape_invalid"]],
])("response %# has the codes %j", (response, expected) => {
  expect(codes(validatePromptCorvantaRevisionResponse({ context: image, request, response }))).toEqual(expected);
});

test("preserved constraints are single lines, cut by whole characters, each once and at most 32", () => {
  // Trimming makes the first two entries equal, so one "red" remains. The entry with a tab, the
  // empty one and the number are dropped.
  const listed = [
    " red ",
    "red",
    "a\tb",
    "",
    7,
    "🎬".repeat(200),
    ...Array.from({ length: 40 }, (_, index) => `${index}`),
  ];
  const kept = normalizePromptCorvantaPreservedConstraints(listed);
  // The 200 emoji are cut to 160, which is 320 UTF-16 units, so the limit counts characters and
  // splits no surrogate pair. After "red" and the emoji, 30 places are left for "0" to "29".
  expect([kept.length, ...kept.slice(0, 3)]).toEqual([32, "red", "🎬".repeat(160), "0"]);
});
