/*
 * Checks that a render whose request or output root has been tampered with is refused before
 * anything is written. Each case spoils a confirmed request or its authority, runs the executor,
 * and then looks at the error and at both folders.
 */
import { readdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { AVATAR_GRID, confirmedRender } from "../../../../dev/render-runtime/renderer.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { checkScene } from "../scene/check-scene.ts";
import { createVideoCorvantaLocalRenderer } from "./local-renderer.ts";

type Confirmed = ReturnType<typeof confirmedRender>;

/**
 * Stands in for the steps after the checks. If one were reached, its message would differ from the
 * expected words and the case would fail.
 */
const notReached = () => Promise.reject(new Error("not to be reached"));
const materials = (["logo", "image"] as const).map((role) => ({
  role,
  attachmentId: role,
  sourcePath: `/${role}.png`,
}));
const execute = createVideoCorvantaLocalRenderer({
  dataRoot: "/nowhere",
  // Returns both materials whatever is asked for, so a request with one binding removed no longer
  // agrees with the answer.
  resolveAttachments: async () => materials,
  // The real check, because the output root is looked at only after the scene has passed.
  checkScene: async (scene) => checkScene(scene),
  ensureRuntime: notReached,
  runRender: notReached,
  registerRender: notReached,
});

/**
 * Keeps the content and changes only the order of the keys, which must be refused too.
 */
function reverseProps({ request }: Confirmed): void {
  request.props = { clipCustomization: Object.fromEntries(Object.entries(request.props.clipCustomization!).reverse()) };
}

test.each<[string, (confirmed: Confirmed) => unknown]>([
  ["render authority mismatch", ({ request }) => Object.assign(request, { taskId: "other" })],
  ["customization authority mismatch", ({ request }) => Object.assign(request, { durationSeconds: 5.5 })],
  ["customization authority mismatch", reverseProps],
  [
    "attachment authority mismatch",
    ({ request }) => Object.assign(request, { attachmentBindings: materials.toReversed() }),
  ],
  ["attachment resolution failed", ({ request }) => request.attachmentBindings.pop()],
  ["output root authority is invalid", ({ authority }) => Object.assign(authority, { outputRoot: "videos" })],
  [
    "escapes the trusted task workspace",
    ({ authority }) => Object.assign(authority, { outputRoot: `${authority.outputRoot}/..` }),
  ],
  [
    "unsafe path component",
    ({ authority }) => Object.assign(authority, { outputRoot: `${authority.outputRoot}/link/videos` }),
  ],
])("a render ends before it writes anything with: %s", { tags: "posix" }, async (words, spoil) => {
  const [workspace, elsewhere] = [createTestFolder(), createTestFolder()];
  // The link gives the last case a path that looks as if it were inside the workspace but leads
  // out of it.
  symlinkSync(elsewhere, join(workspace, "link"));
  const confirmed = confirmedRender({ ...AVATAR_GRID, materials }, workspace);
  spoil(confirmed);
  await expect(execute(confirmed.request, confirmed.authority)).rejects.toThrow(words);
  // The link itself is the only entry allowed in the two folders together, so a write through the
  // link would show as well.
  expect([...readdirSync(workspace), ...readdirSync(elsewhere)]).toEqual(["link"]);
});
