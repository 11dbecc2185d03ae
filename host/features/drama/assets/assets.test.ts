/*
 * Runs the asset operations through a test host: numbering revisions, storing files, seeding the
 * default cast, and moving or removing references in projects. Most tests start from `asset()`,
 * whose picture is a text file, so a stored copy can be compared as plain text. `openProject`
 * prepares the references that the tests on projects work with. A restart is played by building
 * another host over the same folder; whether `saved()` was awaited before it decides if the
 * records come back or only the files.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { NewDramaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument, DramaShotReferenceBinding } from "../../../../shared/drama/project-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { DRAMA_DEFAULT_ASSETS } from "./default-characters.ts";

/**
 * The content defaults to the name, so `fileOf("girl.PNG")` holds the text "girl.PNG", which tests
 * read back from the stored copy.
 */
const fileOf = (name: string, content = name) => join(folderWith({ [name]: content }), name);

/**
 * `members` is spread last and so replaces a default. The source ends in ".PNG" on purpose of the
 * first test, which expects the stored file to end in ".png".
 */
const asset = (members: Partial<NewDramaAsset> = {}): NewDramaAsset => ({
  assetId: "girl",
  name: "女孩",
  kind: "character",
  uri: fileOf("girl.PNG"),
  mimeType: "image/png",
  ...members,
});

/** A project of three shots that refer to revision 1 of an asset that also has revision 2. */
function openProject(host: CorvantaBackendHost): DramaProjectDocument {
  const { id } = host.createPromptCorvantaAsset(asset());
  // Adds girl@2 to the library only. The project is made from `id`, still girl@1, so its shots
  // have a newer revision to move to.
  host.revisePromptCorvantaDramaAsset({ assetRevisionId: id, bible: { wardrobe: "红雨衣" } });
  return host.createPromptCorvantaDramaProject({ brief: "雨夜里的车站", assetRevisionIds: [id] });
}

test("each revision has a file of its own, and no number is given twice", () => {
  const host = createTestHost();
  const first = host.createPromptCorvantaAsset(asset());
  expect(first).toMatchObject({ id: "girl@1", uri: join(host.storageRoot, "prompt-corvanta-assets", "girl@1.png") });
  const second = host.revisePromptCorvantaDramaAsset({ assetRevisionId: first.id, bible: { locked: true } });
  host.deletePromptCorvantaDramaAsset({ assetRevisionId: second.id });
  // A deleted revision counts as not found, so deleting it again is refused.
  expect(() => host.deletePromptCorvantaDramaAsset({ assetRevisionId: second.id })).toThrow("not found: girl@2");
  // The deleted girl@2 keeps its number occupied: the next revision of girl@1 is girl@3.
  const third = host.revisePromptCorvantaDramaAsset({ assetRevisionId: first.id, bible: {} });
  expect(third).toMatchObject({ id: "girl@3", bible: {}, name: "女孩" });
  // `revise` was given only a bible; the picture comes along from girl@1 as a copy with the same
  // bytes.
  expect(readFileSync(third.uri, "utf8")).toBe("girl.PNG");
  expect(host.listPromptCorvantaDramaAssets().map(({ id }) => id)).toEqual(["girl@1", "girl@3"]);
});

test("a file whose revision was lost in a crash is never written over, and blocks no later one", () => {
  const folder = createTestFolder();
  const { uri } = createTestHost(folder).createPromptCorvantaAsset(asset());
  // Nothing waited for the first host to save, so this one starts without the record of girl@1
  // while the file is already in the folder.
  const restarted = createTestHost(folder);
  expect(restarted.createPromptCorvantaAsset(asset({ uri: fileOf("girl.png", "edited") })).id).toBe("girl@2");
  expect(readFileSync(uri, "utf8")).toBe("girl.PNG");
  // Here the bytes equal those of the file left behind, so that file is taken over and number 1 is
  // given after all.
  expect(createTestHost(folder).createPromptCorvantaAsset(asset()).id).toBe("girl@1");
});

test("one picture of the image studio is one asset of each kind", () => {
  const host = createTestHost();
  const path = fileOf("result.png");
  const source = { kind: "prompt-image-result", imageId: "image-1", path } as const;
  const add = (members: Partial<NewDramaAsset>) =>
    host.createPromptCorvantaAsset(asset({ uri: path, source, ...members }));
  const character = add({ assetId: "image-1" });
  // The requested id "image-1" is not kept: for a studio picture the id is a prefix and 24 hex
  // digits.
  expect(character.assetId).toMatch(/^prompt-image-[0-9a-f]{24}$/);
  // Asking for another id changes nothing. The same picture with the same kind returns the first
  // record.
  expect(add({ assetId: "again" })).toEqual(character);
  // The kind is part of the identity, so the scene is a second asset, and the library ends with
  // two records.
  expect(add({ kind: "scene" }).assetId).not.toBe(character.assetId);
  expect(host.listPromptCorvantaDramaAssets()).toHaveLength(2);
});

// Each row replaces one member of an otherwise valid asset, so the refusal can be traced to that
// member. `as never` lets through values that the types forbid.
test.each<[string, Partial<NewDramaAsset>, string]>([
  ["no name", { assetId: " " }, "素材名称不能为空"],
  ["an unknown kind", { kind: "car" as never }, "Invalid asset kind"],
  ["a relative path", { uri: "girl.png" }, "must be absolute"],
  ["a text file", { mimeType: "text/plain" }, "Unsupported MIME type"],
  ["a missing file", { uri: "/no/such/girl.png" }, "does not exist"],
  ["an unknown member in its description", { bible: { mood: "x" } as never }, "unknown field mood"],
])("an asset with %s is refused", (_, members, message) => {
  expect(() => createTestHost().createPromptCorvantaAsset(asset(members))).toThrow(message);
});

test("the default cast ships with the application, is offered once, and stays away when it was deleted", async () => {
  const folder = createTestFolder();
  const host = createTestHost(folder);
  const { assets } = host.ensurePromptCorvantaDramaDefaultAssets();
  expect(assets.map(({ name }) => name)).toEqual(DRAMA_DEFAULT_ASSETS.map(({ name }) => name));
  host.deletePromptCorvantaDramaAsset({ assetRevisionId: assets[0]!.id });
  // The deletion is only scheduled, and the next host reads the library from disk, so it has to be
  // written before the restart.
  await host.saved();
  const restarted = createTestHost(folder).ensurePromptCorvantaDramaDefaultAssets();
  // The marker still names the deleted character, so it isn't created again and the rest of the
  // cast comes back unchanged.
  expect(restarted.assets).toEqual(assets.slice(1));
  // This parses as JSON but holds no `assetIds` list, so it reaches the check of the shape and not
  // that of the syntax.
  writeFileSync(join(folder, "prompt-corvanta-default-assets-v1.json"), "[]");
  expect(() => host.ensurePromptCorvantaDramaDefaultAssets()).toThrow("默认角色初始化记录无效");
});

test("chosen shots move to a new revision, with their bindings and the episode's note", () => {
  const host = createTestHost();
  const project = openProject(host);
  const change = { fromRevisionId: "girl@1", toRevisionId: "girl@2" };
  const bind = (id: string): DramaShotReferenceBinding => ({ assetRevisionId: id, role: "reference_image" });
  // The host hands out its live document, so this assignment also changes the project that the
  // preview and the change work on.
  project.shots[0]!.referenceBindings = [bind("girl@1")];
  const { id: projectId } = project;
  const episode = { projectId, episodeId: "episode-1" };
  host.savePromptCorvantaDramaEpisodeAssetNote({ ...episode, assetRevisionId: "girl@1", note: " 淋湿了 " });

  const { targets, fingerprint } = host.previewPromptCorvantaDramaAssetChange(change);
  expect(targets[0]!.shotLabels["shot-3"]).toBe("镜头 03 · Resolution: 雨夜里的车站");
  const apply = (shotIds: string[]) =>
    host.applyPromptCorvantaDramaAssetChange({ ...change, fingerprint, targets: [{ ...episode, shotIds }] });
  // The refused order changes nothing, which is why the same fingerprint still works for the next
  // call.
  expect(() => apply(["shot-1", "shot-1"])).toThrow("镜头已变化或被重复选择");
  const changed = apply(["shot-1"]).projects[0]!;
  expect(changed.shots.map(({ assetRevisionIds }) => assetRevisionIds)).toEqual([["girl@2"], ["girl@1"], ["girl@1"]]);
  expect(changed.shots[0]).toMatchObject({
    referenceBindings: [bind("girl@2")],
    reviewReason: "女孩的设定已更新，请检查镜头连续性。已有生成结果保留。",
  });
  // The note is copied to girl@2 and stays under girl@1, to which two shots still refer.
  expect(changed.episodes[0]!.assetNotes).toEqual({ "girl@1": "淋湿了", "girl@2": "淋湿了" });
  // shot-2 still refers to girl@1, but the first change altered the project, so the fingerprint of
  // the old preview no longer fits.
  expect(() => apply(["shot-2"])).toThrow("项目引用已发生变化");
});

test("a detached asset leaves nothing behind that refers to it, and the library keeps it", () => {
  const host = createTestHost();
  const project = openProject(host);
  const { id: projectId } = project;
  const asset = { projectId, assetRevisionId: "girl@2" };
  // The project now holds girl@2 while its shots go on referring to girl@1 alone.
  host.attachPromptCorvantaDramaAsset({ ...asset, referenceAllShots: false });
  expect(project.shots[0]!.assetRevisionIds).toEqual(["girl@1"]);
  const structure = structuredClone(project.structure!);
  // "girl" names the asset without a revision. It has to survive when girl@1 is detached.
  structure.styles[0]!.referenceAssetIds = ["girl@1", "girl"];
  host.savePromptCorvantaDramaStructure({ projectId, structure });
  expect(host.getPromptCorvantaDramaAssetUsage({ assetRevisionId: "girl@1" }).projects).toEqual([
    { projectId, title: project.title, episodeTitles: [project.title], shotCount: 3, canvasNodeCount: 0 },
  ]);

  host.detachPromptCorvantaDramaAsset({ ...asset, assetRevisionId: "girl@1", confirmed: true });
  expect(project.assetRevisions.map(({ id }) => id)).toEqual(["girl@2"]);
  expect(project.shots.every(({ assetRevisionIds }) => assetRevisionIds.length === 0)).toBe(true);
  expect(project.structure!.styles[0]!.referenceAssetIds).toEqual(["girl"]);
  expect(host.getPromptCorvantaDramaAssetUsage({ assetRevisionId: "girl@1" })).toEqual({ projects: [] });
  expect(host.listPromptCorvantaDramaAssets()).toHaveLength(2);
  expect(existsSync(host.listPromptCorvantaDramaAssets()[0]!.uri)).toBe(true);
});
