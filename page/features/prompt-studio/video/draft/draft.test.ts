/*
 * Checks the two sides of the draft rules: normalization, which moves a draft to values its
 * provider takes, and the submission check, which names what is still wrong. Both run on a test
 * studio built from a partial state. Expected messages are the Chinese texts, so a change of
 * wording there fails these tests.
 */
import { describe, expect, it } from "vitest";
import { createTestVideoStudio, testReference } from "../studio.fixture.ts";
import type { PromptCorvantaVideoState } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import { promptCorvantaVideoStateError } from "./draft-error.ts";
import { modeUnavailableReason } from "./modes.ts";
import { normalizeVideoState } from "./normalize-draft.ts";
import { providerProfile } from "./provider-profile.ts";

const MiB = 1024 * 1024;
/**
 * The shared references differ in kind and role; cases that need another size, path or id spread
 * or build their own.
 */
const picture = testReference();
const firstFrame = testReference({ role: "first_frame" });
const lastFrame = testReference({ role: "last_frame" });
const sound = testReference({ kind: "audio", role: "reference_audio" });
const video = testReference({ kind: "video", role: "reference_video" });
const rolesOf = (references: readonly PromptCorvantaVideoReference[]) => references.map(({ role }) => role);

describe("a draft is kept within its provider", () => {
  // `state` is what the studio holds already and `next` the change applied to it, so a case can
  // test either a stale draft or a switch.
  const settled = (state: Partial<PromptCorvantaVideoState>, next = {}) =>
    normalizeVideoState(createTestVideoStudio(state), next);

  // The first id is replaced by a particular successor, an unknown one falls back to "qianfan",
  // and a valid one stays.
  it.each([
    ["seedance-official", "tokendance-seedance-25"],
    ["no-such-provider", "qianfan"],
    ["velmora", "velmora"],
  ])("moves %s to %s", (providerId, expected) => {
    expect(settled({ providerId }).providerId).toBe(expected);
  });

  it("falls back to text, and drops what the new provider doesn't take", () => {
    const edit = { providerId: "tokendance-seedance-25", mode: "edit", references: [video, picture] } as const;
    // The `as const` above makes the array readonly, so it is copied into a mutable one for the
    // state.
    const state = { ...edit, references: [...edit.references], resolution: "480p", durationSeconds: -1 };
    // Text mode holds no references, so both go; 480p becomes 2K and the length of -1 becomes 10
    // seconds.
    expect(settled(state, { providerId: "qianfan" })).toMatchObject({
      mode: "text",
      references: [],
      resolution: "2K",
      durationSeconds: 10,
      ratio: "16:9",
      generateAudio: null,
    });
  });

  it("keeps the length of the film that a relay edits, and only the source for the gateway", () => {
    const edit: Partial<PromptCorvantaVideoState> = { mode: "edit", references: [picture, video], durationSeconds: 8 };
    // The 8 seconds give way to -1 here and the picture stays beside the video. The gateway below
    // does the reverse: it keeps the 8 and drops the picture.
    const onRelay = settled({ ...edit, providerId: "tokendance-seedance-25" });
    expect(onRelay).toMatchObject({ durationSeconds: -1, ratio: "adaptive", references: [picture, video] });
    const onGateway = settled({ ...edit, providerId: "velmora", model: "seedance-2.5" });
    expect(onGateway).toMatchObject({ durationSeconds: 8, ratio: "adaptive", references: [video] });
  });

  it.each([
    ["reference", ["reference_image", "reference_audio", "reference_video"]],
    ["first-frame", ["first_frame"]],
    ["first-last-frame", ["first_frame", "last_frame"]],
    ["extend", ["reference_video"]],
    ["text", []],
  ] as const)("keeps the references of the mode %s, each once", (mode, expected) => {
    // Seven entries cover the roles, with the first frame and the picture repeated. The mode
    // "reference" keeps three of them, and "text" none.
    const references = [firstFrame, firstFrame, lastFrame, picture, picture, sound, video];
    const draft = settled({ providerId: "velmora", model: "seedance-2.5", mode, references });
    // The comparison covers the order too, so sound is expected before video as in the input.
    expect(rolesOf(draft.references)).toEqual(expected);
  });

  // No choice becomes true where sound is supported, an explicit false survives, and a provider
  // without the choice resets it to null.
  it.each([
    ["tokendance-seedance-20", null, true],
    ["tokendance-seedance-20", false, false],
    ["qianfan", true, null],
  ])("on %s, the sound choice %s becomes %s", (providerId, generateAudio, expected) => {
    expect(settled({ providerId, generateAudio }).generateAudio).toBe(expected);
  });

  // "tokenhub" overrides the ratio according to the mode. The others keep a ratio they take, such
  // as 9:16, and fall back to 16:9 for one they don't.
  it.each([
    ["tokenhub", "text", "9:16", "16:9"],
    ["tokenhub", "first-frame", "9:16", "adaptive"],
    ["blueapi-seedance-20", "first-frame", "9:16", "9:16"],
    ["blueapi-seedance-20", "first-frame", "4:3", "16:9"],
    ["velmora", "text", "21:9", "16:9"],
  ] as const)("on %s in the mode %s, the ratio %s becomes %s", (providerId, mode, ratio, expected) => {
    expect(settled({ providerId, mode, ratio }).ratio).toBe(expected);
  });
});

it("judges a model that the gateway no longer has as the default one, under its own name", () => {
  // "constructor" is also a property that plain objects inherit, so a careless lookup by model
  // name would find something instead of falling back to the default.
  const studio = createTestVideoStudio({ providerId: "velmora", model: "constructor" });
  expect(providerProfile(studio)).toMatchObject({ label: "constructor", resolutions: ["720p", "1080p", "480p"] });
  expect(modeUnavailableReason(studio, "tokenhub", "edit")).toBe("H3高速不支持编辑视频");
});

describe("what keeps a draft from being submitted", () => {
  // Together these two are one byte short of 64 MiB: a sound of 1 byte fills the total exactly and
  // passes, one of 2 bytes exceeds it.
  const large = testReference({ kind: "video", role: "reference_video", size: 40 * MiB });
  const rest = testReference({ size: 24 * MiB - 1, id: "b" });
  const seedance: Partial<PromptCorvantaVideoState> = { providerId: "velmora", model: "seedance-2.5" };
  const relay: Partial<PromptCorvantaVideoState> = { providerId: "tokendance-seedance-25" };

  // A row gives the expected message, or null for a draft that may be submitted, and the changes
  // to a valid text draft on "velmora". Since the first obstacle wins, a row must satisfy the
  // checks that come before the one it aims at.
  it.each<[string | null, Partial<PromptCorvantaVideoState>]>([
    [null, {}],
    ["当前模型不支持所选生成方式。", { model: "MiniMax-H3", resolution: "2K", mode: "edit" }],
    ["当前模型不支持所选分辨率。", { resolution: "2K" }],
    ["当前模型不支持所选时长。", { durationSeconds: 31 }],
    ["当前模型不支持所选画面比例。", { ratio: "21:9" }],
    ["参考素材无法读取，请重新选择支持的本机文件。", { mode: "reference", references: [{ ...picture, path: " " }] }],
    ["参考素材包含空文件，请重新选择。", { mode: "reference", references: [{ ...picture, size: 0 }] }],
    ["参考素材包含超过大小限制的文件。", { mode: "reference", references: [{ ...picture, size: 24 * MiB }] }],
    [null, { mode: "reference", references: [large, rest, { ...sound, size: 1 }] }],
    ["参考素材总大小不能超过 64 MiB。", { mode: "reference", references: [large, rest, { ...sound, size: 2 }] }],
    ["文生视频不能携带参考素材。", { references: [picture] }],
    ["请至少添加一个参考素材。", { mode: "reference" }],
    ["请添加图片或视频参考素材。", { mode: "reference", references: [sound] }],
    ["请添加一张首帧图片。", { mode: "first-frame", references: [firstFrame, lastFrame] }],
    ["请添加首帧和尾帧图片。", { mode: "first-last-frame", references: [firstFrame, { ...firstFrame, id: "b" }] }],
    [null, { mode: "first-last-frame", references: [lastFrame, firstFrame] }],
    ["编辑视频模式需要且只能使用 1 段源视频。", { mode: "edit", references: [video, picture] }],
    [null, { ...relay, mode: "edit", durationSeconds: -1, references: [video, picture] }],
    ["编辑视频模式不能使用首帧或尾帧图片。", { ...relay, mode: "edit", references: [video, firstFrame] }],
    ["编辑视频模式必须继承源视频时长。", { ...relay, mode: "edit", references: [video] }],
    ["延长视频模式需要且只能使用 1 段源视频。", { mode: "extend", references: [video, picture] }],
    [
      "参考素材超出当前模型支持的角色或数量上限。",
      {
        model: "wan3.0-video",
        mode: "reference",
        references: Array.from({ length: 11 }, (_, id) => ({ ...picture, id: `${id}` })),
      },
    ],
  ])("%s", (expected, changes) => {
    // The changes come last, so a row can replace the provider, model or resolution of the base.
    const state = { ...seedance, resolution: "720p", ...changes };
    // Edit, extend and the frame modes get the adaptive ratio; without it these rows would stop at
    // the ratio message before reaching their own.
    const isAdaptive = changes.mode && changes.mode !== "reference" && changes.mode !== "text";
    // The state is spread after the adaptive ratio, so a ratio named in a row would win.
    const studio = createTestVideoStudio({ ...(isAdaptive && { ratio: "adaptive" }), ...state });
    expect(promptCorvantaVideoStateError(studio)).toBe(expected);
  });
});
