/*
 * Starts from one confirmed request, spoils one member per row and expects the exact message of
 * the check that refuses it. The changes replace whole top-level members, so the rest of the
 * request stays as confirmed.
 */
import { expect, test } from "vitest";
import { collectionOf, freezeAvatarGrid } from "../../../../dev/video/selection.fixture.ts";
import { confirmedRequestOf, confirmedSelectionOf } from "../../../../shared/video/confirmed-request.ts";
import { parseVideoCorvantaRenderRequest } from "./render-request.ts";

const selection = confirmedSelectionOf("task", freezeAvatarGrid(collectionOf([]).envelope));
const request = { ...confirmedRequestOf(selection), compositionSource: "scene" };
const binding = { role: "logo", attachmentId: "a" };

// The props object is at depth 0, so the 13 nested arrays reach depth 13. The 30,000 characters
// take three bytes each in UTF-8, 90,000 in total, which shows that size is measured in bytes.
test.each<[object, string]>([
  [{ outputRoot: "/" }, "render request has unexpected field: outputRoot"],
  [{ operation: "preview" }, "operation must be render"],
  [{ taskId: "../task" }, "taskId must be an identifier"],
  [
    { selectedStyle: { ...request.selectedStyle, envelopeVersion: 1.5 } },
    "selectedStyle.envelopeVersion must be positive",
  ],
  [{ compositionSource: "" }, "compositionSource is out of bounds"],
  [{ props: { list: [{ cwd: "x" }] } }, "props cannot control paths or runtime"],
  [{ props: { value: Infinity } }, "props must be JSON-serializable"],
  [{ props: { value: new Date() } }, "props must contain only plain JSON objects"],
  [{ props: { value: JSON.parse(`${"[".repeat(13)}${"]".repeat(13)}`) } }, "props exceeds the maximum JSON depth"],
  [{ props: { value: "字".repeat(30_000) } }, "props exceeds the maximum size"],
  [
    { attachmentBindings: [binding, { ...binding, role: "image" }] },
    "attachmentBindings contains a duplicate attachmentId",
  ],
  [{ durationSeconds: 2.25 }, "durationSeconds is out of bounds"],
  [{ generationConsent: "yes" }, "generationConsent must be confirmed"],
])("render request %# is refused with its message", (changes, message) => {
  // Given an error object, toThrow compares the whole message, where a string would also accept a
  // part of it.
  expect(() => parseVideoCorvantaRenderRequest({ ...request, ...changes })).toThrow(new TypeError(message));
});
