/*
 * Tests the document parsers and the shot reference rules against small projects made by the real
 * compilers. Most cases lay a few changed members over a valid record and expect a certain
 * message, so each failure can be traced to the change. Messages are matched as substrings, which
 * lets a table give only the telling part. Changing a limit, a message or the order of checks in
 * the parsers can therefore break cases here.
 */
import { expect, test } from "vitest";
import { DRAMA_ASSET_ROLES, type DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaShot, DramaShotReferenceBinding } from "../../../../shared/drama/project-records.ts";
import { compilePromptCorvantaDramaProject } from "../projects/compile-project.ts";
import { compilePromptCorvantaDramaStructure } from "../projects/compile-structure.ts";
import { parseAttempt, parseTake } from "./attempt-and-take.ts";
import { parseTimeline } from "./delivery.ts";
import { parseEpisode } from "./episode.ts";
import { parseDramaProjectDocument } from "./project-document.ts";
import { parseDramaSettlementNotes } from "./settlement.ts";
import { validateDramaShotReferences } from "./shot-references.ts";
import { parsePromptCorvantaDramaStructure } from "./structure.ts";

/**
 * Ids follow the pattern asset, "@", revision, so "girl" becomes "girl@1"; `bind` below relies on
 * the same pattern.
 */
const revisionOf = (assetId: string, mimeType: string): DramaAssetRevision => ({
  ...{ id: `${assetId}@1`, assetId, revision: 1, kind: "subject", name: assetId, uri: `/${assetId}`, mimeType },
  createdAt: "2026-01-01T00:00:00.000Z",
  roles: [...DRAMA_ASSET_ROLES],
});

/**
 * One image, one video and one sound, so that the role rules can be tried against each media type.
 */
const references = [revisionOf("girl", "image/png"), revisionOf("rain", "video/mp4"), revisionOf("song", "audio/mp3")];
const projectOf = () => compilePromptCorvantaDramaProject({ brief: "雨夜", references });
const layout = (zoom: number, x = 0) => ({ positions: { "shot-1": { x, y: 0 } }, viewport: { x: 0, y: 0, zoom } });

test("a project comes back as it was, and a copy", () => {
  const project = { ...projectOf(), structure: compilePromptCorvantaDramaStructure({ title: "雨夜" }) };
  const parsed = parseDramaProjectDocument(project);
  expect(parsed).toEqual(project);
  // Equal content isn't enough: the list must be a new array, or a change to the parsed project
  // would reach into the source.
  expect(parsed.shots[0]!.assetRevisionIds).not.toBe(project.shots[0]!.assetRevisionIds);
});

const { episodes, shots } = projectOf();
const [episode, shot] = [episodes[0]!, shots[0]!];

// Each row replaces top-level members of a fresh project. The canvas rows lie just outside the
// limits: zoom 20.5 against a most of 20, and x 1,000,001 against 1,000,000. The undefined
// episodes show that a member without a value counts as missing.
test.each<[object, string]>([
  [{ colour: 1 }, "project has unknown field colour"],
  [{ episodes: undefined }, "project is missing episodes"],
  [{ episodes: [episode, episode] }, "project.episodes has duplicate id episode-1"],
  [{ shots: shots.slice(1) }, "episode episode-1 shot references missing shot-1"],
  [{ shots: [{ ...shot, mode: "H9" }] }, "shot.mode is invalid"],
  [{ episodes: [{ ...episode, canvas: layout(20.5) }] }, "episode.canvas zoom is invalid"],
  [{ episodes: [{ ...episode, canvas: layout(1, 1_000_001) }] }, "episode.canvas coordinate is invalid"],
  [{ timeline: { id: "t", episodeIds: [], durationMs: 0, clips: [] } }, "must be provided together"],
])("a project with %j is refused", (members, message) => {
  expect(() => parseDramaProjectDocument({ ...projectOf(), ...members })).toThrow(message);
});

test("the bounds of the records are where the screens expect them", () => {
  const attempt = { id: "a", shotId: "s", provider: "velmora", status: "queued", createdAt: "", outputUri: null };
  // Three members that the input lacks come back as null, while `outputUri` must be given, even if
  // only as null.
  expect(parseAttempt(attempt)).toEqual({ ...attempt, jobId: null, errorMessage: null, takeId: null });
  expect(() => parseAttempt({ ...attempt, outputUri: undefined })).toThrow("generation attempt.outputUri");
  const take = { id: "t", shotId: "s", generationAttemptId: "a", uri: "/a", durationMs: 1, createdAt: "" };
  expect(parseTake({ ...take, sha256: "A".repeat(64) }).sha256).toHaveLength(64);
  expect(() => parseTake({ ...take, sha256: "a".repeat(63) })).toThrow("take.sha256 is invalid");
  // 19,999 characters and a space come back without the space; 20,000 and a space are refused.
  expect(parseDramaSettlementNotes({ audio: `${"雨".repeat(19_999)} ` }).audio).toHaveLength(19_999);
  expect(() => parseDramaSettlementNotes({ audio: `${"雨".repeat(20_000)} ` })).toThrow("结算说明字段或长度无效");
  // The smallest zoom and the farthest negative coordinate are themselves still allowed.
  expect(parseEpisode({ ...episode, canvas: layout(0.05, -1_000_000) }).canvas!.viewport.zoom).toBe(0.05);
  // A table may have any id as its key.
  expect(parseEpisode({ ...episode, assetNotes: { constructor: "x" } }).assetNotes).toEqual({ constructor: "x" });
  // An empty clip list is valid together with a total of 0 frames, and is kept as an empty list.
  expect(
    parseTimeline({ id: "t", episodeIds: [], durationMs: 0, fps: 30, durationFrames: 0, clips: [] }).clips,
  ).toEqual([]);
});

/**
 * Asset ids are listed once, but bindings keep their repeats. Binding "girl" in two roles gives
 * one asset id and two bindings, which is what the first row below needs.
 */
const bind = (...bindings: [id: string, role: DramaShotReferenceBinding["role"]][]): Partial<DramaShot> => ({
  assetRevisionIds: [...new Set(bindings.map(([id]) => `${id}@1`))],
  referenceBindings: bindings.map(([id, role]) => ({ assetRevisionId: `${id}@1`, role })),
});

// Null in the second place means that the references are accepted. The first two rows belong
// together: one asset may serve in two different roles, but not twice in the same one.
test.each<[Partial<DramaShot>, string | null]>([
  [bind(["girl", "reference_image"], ["girl", "first_frame"]), null],
  [bind(["girl", "first_frame"], ["girl", "first_frame"]), "duplicate reference binding"],
  [bind(["girl", "last_frame"]), "尾帧必须与首帧一起使用"],
  [bind(["rain", "reference_image"]), "参考素材类型与用途不匹配"],
  [bind(["gone", "reference_image"]), "missing asset revision gone@1"],
  [{ ...bind(["girl", "reference_image"]), assetRevisionIds: [] }, "must match"],
  [{ referenceMode: "frames", assetRevisionIds: [] }, "请添加首帧图片"],
  [{ assetRevisionIds: ["song@1"] }, "参考素材必须是图片或视频"],
])("references %j: %s", (members, message) => {
  const check = () => validateDramaShotReferences({ ...shot, ...members }, references, true);
  if (message) expect(check).toThrow(message);
  else expect(check).not.toThrow();
});

// The title and project id hold no character that an identifier allows, yet the compiled scene
// still has to get a usable id.
test("a structure names what is missing in it, unknown members first", () => {
  const structure = compilePromptCorvantaDramaStructure({ title: "一个没有标识的标题", projectId: "雨夜" });
  expect(structure).toMatchObject({ scenes: [{ id: "scene-1", storyBeat: "一个没有标识的标题" }] });
  const scene = structure.scenes[0]!;
  // Returns a function, because `toThrow` has to make the call itself to catch the error.
  const parse = (members: object) => () => parsePromptCorvantaDramaStructure({ ...structure, ...members });
  expect(parse({ schemaVersion: 2 })).toThrow("schemaVersion must be 1");
  expect(parse({ scenes: undefined })).toThrow("structure is missing scenes");
  // The scene has two faults at once, a missing title and an unknown colour, and the unknown
  // member must win.
  expect(parse({ scenes: [{ ...scene, title: undefined, colour: 1 }] })).toThrow("scene has unknown field colour");
  expect(parse({ scenes: [{ ...scene, locationId: "moon" }] })).toThrow(
    "scene scene-1 references missing location moon",
  );
  expect(parse({ story: { ...structure.story, currentEpisode: 2 } })).toThrow("must not exceed episodeCount");
});
