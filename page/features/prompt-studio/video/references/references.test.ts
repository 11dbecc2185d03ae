/*
 * Exercises the ways in which references get into a video draft: files of the user, frames that
 * change their role, references restored for a revision, and pictures of the library. Where a
 * studio is needed, it is created from a partial state and replaced options, and the tests look at
 * its state and notices afterwards. Adding files goes through a queue, so those tests await it
 * first. Messages are compared with the Chinese texts.
 */
import { describe, expect, it } from "vitest";
import type { VideoReference } from "../../../../../shared/media/revision/records.ts";
import type { PromptAttachmentSnapshot } from "../../../../../shared/session/queue/submission.ts";
import { createTestVideoStudio, testReference, testVideoBilling } from "../studio.fixture.ts";
import { addPromptCorvantaVideoFiles } from "./add-files.ts";
import { appendImportedPromptCorvantaVideoReference } from "./character-import.ts";
import { preparePromptCorvantaVideoSemanticPicker } from "./frames-to-references.ts";
import { appendImportedPromptCorvantaVideoLibraryReference } from "./library-import.ts";
import type { PickerRole } from "./picker-roles.ts";
import { videoRevisionReferences } from "./restore-references.ts";

const MiB = 1024 * 1024;
/**
 * Carries just a name and a size. The upload test below needs contents and creates a real File.
 */
const file = (name: string, size = 5) => ({ name, size }) as File;
/**
 * Every file gets a path here, unlike in the upload test, where the path is empty.
 */
const api = { getPathForFile: async ({ name }: File) => `/files/${name}` };
const gateway = { providerId: "velmora", model: "seedance-2.5" };

describe("files that the user chose or dropped", () => {
  // A refused file doesn't hold up the others: of an empty a.png and a sound b.mp3 the sound is
  // taken, while the status still tells of the empty file. Exactly 24 MiB is already too much for
  // a picture. The endings .PNG and .MOV count like their lower-case forms.
  it.each<
    [mode: "reference" | "first-frame" | "edit", role: PickerRole, files: File[], status: string, taken: string[]]
  >([
    ["first-frame", "first_frame", [file("a.png"), file("b.png")], "首帧或尾帧每次只能选择一个图片文件。", []],
    ["first-frame", "first_frame", [file("a.b.PNG")], "", ["first_frame a.b.PNG"]],
    ["first-frame", "first_frame", [file("a.MOV")], "首帧和尾帧只能使用图片。", []],
    ["first-frame", "reference", [file("a.png")], "当前生成方式不支持该素材位置，请重新选择。", []],
    ["reference", "reference", [file("notes")], "参考素材无法读取，请重新选择支持的本机文件。", []],
    ["reference", "reference", [file("a.png", 24 * MiB)], "图片文件超过大小限制。", []],
    ["reference", "reference", [file("a.png", 0), file("b.mp3")], "参考素材不能是空文件。", ["reference_audio b.mp3"]],
    [
      "edit",
      "reference",
      [file("a.mp4"), file("b.png")],
      "编辑视频的追加素材仅支持图片或音频。",
      ["reference_image b.png"],
    ],
    ["edit", "reference_video", [file("a.wav")], "源视频位置只能使用 MP4 或 MOV 视频。", []],
  ])("%s, %s", async (mode, role, files, status, taken) => {
    // With velmora as the provider, pickerRoleMatchesMode would refuse the place "reference" in
    // the mode "edit", and that row would fail.
    const studio = createTestVideoStudio({ providerId: "tokendance-seedance-25", mode }, { api });
    addPromptCorvantaVideoFiles(studio, files, role);
    // The call above returns before the files are in the draft.
    await studio.promptCorvantaVideoMaterializeQueue;
    const { references, statusText } = studio.state;
    expect({ statusText, taken: references.map((one) => `${one.role} ${one.name}`) }).toEqual({
      statusText: status,
      taken,
    });
    // Has to hold after refusals too, since a leftover upload would block the picker and the
    // imports.
    expect(studio.referenceUpload).toBeNull();
  });

  it("uploads a picture that has no path", async () => {
    const materializeComposerAttachments = async () => [{ path: "/uploads/cat.png" }] as PromptAttachmentSnapshot[];
    const studio = createTestVideoStudio(
      { ...gateway, mode: "first-frame" },
      { api: { getPathForFile: async () => "", materializeComposerAttachments } },
    );
    addPromptCorvantaVideoFiles(studio, [new File(["cat"], "cat.png")], "first_frame");
    await studio.promptCorvantaVideoMaterializeQueue;
    // The upload's answer names no size. The 3 is that of the file itself, as "cat" has three
    // bytes.
    expect(studio.state.references).toMatchObject([{ path: "/uploads/cat.png", size: 3 }]);
  });

  it("replaces a frame, and adds nothing to a draft that has moved on", async () => {
    const first = testReference({ role: "first_frame" });
    // Resolved by hand further down, so that the draft can change while the path is still awaited.
    const path = Promise.withResolvers<string>();
    const studio = createTestVideoStudio(
      { ...gateway, mode: "first-frame", references: [first] },
      { api: { getPathForFile: () => path.promise } },
    );
    addPromptCorvantaVideoFiles(studio, [file("new.png")], "first_frame");
    expect(studio.referenceUpload).toEqual({ completed: 0, total: 1 });
    // The captured context compares this epoch, so the file on its way now belongs to an outdated
    // draft.
    studio.promptCorvantaVideoReferenceEpoch++;
    path.resolve("/files/new.png");
    await studio.promptCorvantaVideoMaterializeQueue;
    // The old frame is still there: it gives way only when its successor is really added.
    expect(studio.state.references).toEqual([first]);

    addPromptCorvantaVideoFiles(studio, [file("new.png")], "first_frame");
    await studio.promptCorvantaVideoMaterializeQueue;
    // One element is expected, so the new frame has taken the place of the old one instead of
    // joining it.
    expect(studio.state.references).toMatchObject([{ name: "new.png", role: "first_frame" }]);
  });
});

it("turns frames into reference pictures without asking, if the model takes them all", async () => {
  const frames = [testReference({ role: "first_frame" }), testReference({ role: "last_frame" })];
  const studio = createTestVideoStudio({ ...gateway, mode: "first-last-frame", references: frames });
  // The function ends by looking up the control. Finding none is fine, as only the state is
  // tested.
  studio.elements.materialSlots = { querySelector: () => null } as unknown as HTMLElement;
  await preparePromptCorvantaVideoSemanticPicker(studio);
  expect(studio.state).toMatchObject({
    mode: "reference",
    references: frames.map(({ id }) => ({ id, role: "reference_image" })),
    statusText: "已切换为复合参考，开场与结尾将由 Prompt 引导，不再严格锁定首尾帧。",
  });
});

describe("the references of a revision", () => {
  // The name and the role differ from the recorded ones on purpose: identityOf trims "Cat.png " to
  // "cat.png" in lower case and reads "smart" as "reference_image".
  const wanted = (id: string, changes: Partial<VideoReference> = {}): VideoReference => ({
    ...{ id, name: "Cat.png ", kind: "image", role: "smart" },
    ...changes,
  });
  // The files differ in nothing that identityOf compares, so only their number and order can pair
  // them.
  const recorded = (...paths: string[]) => paths.map((path) => testReference({ path }));

  // Two references are wanted. Three files are too many, so none is restored; two are paired in
  // order; a blank path doesn't count, which leaves one file for two.
  it.each([
    [["/1", "/2", "/3"], []],
    [
      ["/1", "/2"],
      ["a /1", "b /2"],
    ],
    [["/1", " "], []],
  ])("are found among %j only if nobody has to guess", (paths, found) => {
    const restored = videoRevisionReferences([wanted("a"), wanted("b")], recorded(...paths), null);
    expect(restored.map(({ id, path }) => `${id} ${path}`)).toEqual(found);
  });

  it("begin with the one that the thread still knows", () => {
    const sound = testReference({ kind: "audio", role: "reference_audio", name: "song.mp3", path: "/3" });
    const context = [wanted("s", { kind: "audio", name: "song.mp3" }), wanted("a"), wanted("b")];
    const known = { id: "b", kind: "image", path: "/1", name: "cat.png" } as const;
    // The known reference gives /1 to b and takes that file out of the choice, so /2 is left for
    // a. Without it, a would get /1 and b /2.
    const restored = videoRevisionReferences(context, [...recorded("/1", "/2"), sound], known);
    // The order is that of the context, although b was restored first.
    expect(restored.map(({ id, path, role }) => `${id} ${path} ${role}`)).toEqual([
      "s /3 reference_audio",
      "a /2 reference_image",
      "b /1 reference_image",
    ]);
  });
});

describe("pictures of the library", () => {
  const prepared = { path: "/cache/x.jpg", name: "Case", mimeType: "image/jpeg", sizeBytes: 3 * MiB - 1 } as const;
  const favourite = { kind: "favorite-image", slug: "neon-cat" } as const;

  it("are added once, and only below the size limit", async () => {
    // Starts at exactly the limit, which is refused; one byte less is taken below.
    let sizeBytes = 3 * MiB;
    let calls = 0;
    const materialize = async ({ slug }: { slug: string }) => ({ ...prepared, slug, sizeBytes, calls: calls++ });
    const studio = createTestVideoStudio(
      { ...gateway, mode: "reference" },
      { api: { materializePromptCorvantaLibraryReference: materialize } },
    );
    const add = () => appendImportedPromptCorvantaVideoLibraryReference(studio, favourite);
    expect(await add()).toBe(false);
    sizeBytes--;
    expect([await add(), await add()]).toEqual([true, true]);
    // Three attempts make two requests: the last one finds the id in the draft and resolves to
    // true without fetching.
    expect(calls).toBe(2);
    expect(studio.state.references).toMatchObject([{ id: "library-reference-neon-cat", size: sizeBytes }]);
    // The third attempt leaves no notice, since a picture that is already there is merely shown.
    expect(studio.notices).toEqual([
      "收藏图片无法读取或超过图片大小限制，请重试。",
      "已添加收藏图片，可继续编辑后生成。",
    ]);
  });

  // Repeats the id it was asked for, without which isUsable would refuse the portrait.
  const portrait = async ({ characterId }: { characterId: string }) => ({ ...prepared, characterId });
  const firstFrame = testReference({ role: "first_frame" });

  it("bring a draft of the relay to the gateway and into the mode that takes them", async () => {
    const studio = createTestVideoStudio(
      { mode: "first-frame", references: [firstFrame] },
      { api: { materializePromptCorvantaCharacterReference: portrait } },
    );
    expect(await appendImportedPromptCorvantaVideoReference(studio, "ACTOR_000001")).toBe(true);
    expect(studio.state).toMatchObject({ providerId: "velmora", model: "wan3.0-video", mode: "reference" });
    // The frame survives the change of mode with its id, and the portrait follows it.
    expect(studio.state.references.map(({ id }) => id)).toEqual([firstFrame.id, "character-reference-ACTOR_000001"]);
  });

  it("leave a draft alone that waits for the user's choice of a model, or whose account changes", async () => {
    const waiting = createTestVideoStudio({ requiresModelSelection: true });
    expect(await appendImportedPromptCorvantaVideoReference(waiting, "ACTOR_000001")).toBe(false);
    expect(waiting.state.statusText).toBe("请选择当前账户可用且支持参考素材的模型后，再添加角色。");

    // The account changes during the loading itself, so the context captured before is outdated
    // when the wait ends.
    const load = async () => void studio.videoAccountGeneration++;
    const studio = createTestVideoStudio({}, { videoBilling: { ...testVideoBilling, load } });
    expect(await appendImportedPromptCorvantaVideoReference(studio, "ACTOR_000001")).toBe(false);
    // Moving on isn't a failure that the user has to hear of, unlike the refusal above.
    expect(studio.notices).toEqual([]);
    expect(studio.state.references).toEqual([]);
  });
});
