/*
 * Checks the rules that decide what a picture or video request may ask for, and the texts a user
 * reads when it may not. Tables carry most of the cases: a row gives an input and its expected
 * result, and one short body runs them. The video rows are built from small fragments, spread over
 * a valid request, so a row states only what differs from it. Picture sizes, timeout texts,
 * reference roles and the asset search are called directly, with no shared state between tests.
 */
import { expect, test } from "vitest";
import { structureReferencesAsset } from "./asset-references.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK, promptCorvantaImageTimeoutFeedback } from "./image-feedback.ts";
import { promptCorvantaImage25Pixels, promptCorvantaImageTargetPixels } from "./image-sizes.ts";
import type { VideoReferenceRole } from "./reference-limits.ts";
import { referenceRolesError } from "./video-reference-roles.ts";
import { promptCorvantaVideoRequestError } from "./video-request.ts";

// The columns are the 1K, 2K and 4K sizes. 9:16 shows the smallest area at work: its grid unit is
// 144x256, five units are needed to reach 655,360 pixels, so the 1K long edge grows from 1024 to
// 1280. 1:1 shows the largest area: 3840 would fit the edge, but 180 units of 16 already use up
// 3840 × 2160, which gives 2880.
test.each([
  ["1:1", "1024x1024 2048x2048 2880x2880"],
  ["4:3", "1024x768 2048x1536 3264x2448"],
  ["9:16", "720x1280 1152x2048 2160x3840"],
  ["3:2", "1008x672 2016x1344 3504x2336"],
  ["4:5", "768x960 1600x2000 2560x3200"],
  ["21:9", "1344x576 2016x864 3808x1632"],
])("the 2.5 models draw %s as %s", (ratio, sizes) => {
  // A tier that is neither "1K" nor "2K" gets the 4K edge, which is why the last name can be
  // arbitrary.
  const drawn = ["1K", "2K", "anything else"].map((tier) => promptCorvantaImage25Pixels(ratio, tier));
  expect(drawn.map((size) => `${size?.width}x${size?.height}`).join(" ")).toBe(sizes);
});

test("only the older models draw strips", () => {
  // 1:8 has no row among the 2.5 ratios, so the size comes from the long edge alone: 2048 / 8 =
  // 256 wide.
  expect(promptCorvantaImageTargetPixels("1:8", "2K", "auto")).toEqual({ width: 256, height: 2048 });
  expect(() => promptCorvantaImageTargetPixels("4:1", "2K", "gpt-image-2.5-flare")).toThrow("between 1:3 and 3:1");
});

test("the page can tell every feedback text from the others, and a credit of unknown fate is never called returned", () => {
  const texts = Object.values(PROMPT_CORVANTA_IMAGE_FEEDBACK);
  // Finds for a text the first one in the list that it contains, which has to be itself. A text
  // that also held an earlier one would yield that earlier one and fail, just as the page would
  // pick the wrong message.
  expect(texts.map((text) => texts.find((other) => text.includes(other)))).toEqual(texts);
  // "failed" is neither "consumed" nor "released", so the credit's fate counts as open even with
  // references.
  expect(promptCorvantaImageTimeoutFeedback("failed", true)).toBe(PROMPT_CORVANTA_IMAGE_FEEDBACK.timeoutUnknown);
  expect(promptCorvantaImageTimeoutFeedback("released", true)).toContain("参考图片");
});

const roles = (...names: string[]) => ({ references: names.map((role) => ({ role })) });
const seedance = { providerId: "seedance-official", resolution: "720p", generateAudio: true };
const blue = { ...seedance, providerId: "blueapi-seedance-20" };
const wan = { ...seedance, providerId: "wan-international" };
const tokenhub = { providerId: "tokenhub", resolution: "768P", durationSeconds: 4 };
const fromVideo = { ...seedance, ...roles("reference_video"), ratio: "adaptive" };
const fromFrame = { mode: "first-frame", ...roles("first_frame") };

// Rows with two faults pin the order of the checks: a blank prompt is reported before a bad ratio,
// and a bad ratio before an unknown provider. The 7000 emoji take 14,000 UTF-16 units and still
// pass, so the limit counts characters, not units. A duration of -1 passes for an edit and for
// wan, but is refused for blue.
test.each<[object, string | null]>([
  [{}, null],
  [{ prompt: " ", ratio: "2:1" }, "Prompt 不能为空"],
  [{ prompt: "🎬".repeat(7000) }, null],
  [{ prompt: "字".repeat(7001) }, "当前 7001 个字符，超过 7K"],
  [{ ...blue, prompt: "a".repeat(1001) }, "超过 1000 输入"],
  [{ ...seedance, prompt: "a".repeat(50_000) }, null],
  [{ ratio: "2:1", providerId: "nobody" }, "视频比例不受支持"],
  [{ providerId: "nobody" }, "所选视频生成设置不受支持"],
  [{ resolution: "720p" }, "所选视频生成设置不受支持"],
  [{ mode: "edit" }, "所选视频生成设置不受支持"],
  [{ mode: "reference", references: [{}] }, "首尾帧素材不能与参考素材同时使用"],
  [{ mode: "first-frame", ...roles("last_frame") }, "首帧模式需要"],
  [{ mode: "first-last-frame", ...roles("first_frame", "first_frame") }, "首尾帧模式需要"],
  [{ mode: "reference", ...roles("first_frame") }, "参考素材模式至少"],
  [{ hasReference: true, ratio: "adaptive" }, null],
  [{ mode: "reference", ...roles("reference_image"), ratio: "adaptive" }, "参考素材模式请选择明确比例"],
  [{ ...fromVideo, mode: "edit", ...roles("reference_video", "reference_image"), durationSeconds: -1 }, null],
  [{ ...fromVideo, mode: "edit" }, "必须继承源视频时长"],
  [{ ...fromVideo, mode: "extend" }, null],
  [{ ...fromVideo, mode: "extend", ...roles("reference_video", "reference_image") }, "延长视频模式需要"],
  [{ ...fromVideo, mode: "extend", ratio: "1:1" }, "延长视频模式必须使用自适应"],
  [roles("reference_image"), "文生视频不能附带"],
  [{ ratio: "adaptive" }, "纯文本生成请选择明确比例"],
  [{ ...tokenhub, ratio: "1:1" }, "固定为 16:9"],
  [{ ...tokenhub, ...fromFrame }, "TokenHub 首帧视频必须"],
  [{ ...tokenhub, durationSeconds: 5 }, "仅支持 4 或 15 秒"],
  [fromFrame, "首尾帧模式必须使用自适应"],
  [{ ...blue, ...fromFrame }, null],
  [{ ...blue, ...fromFrame, ratio: "adaptive" }, "仅支持 16:9、9:16 或 1:1"],
  [{ ...blue, durationSeconds: -1 }, "视频时长必须为 1–15 秒的整数。"],
  [{ ...wan, ratio: "21:9" }, "不支持 21:9"],
  [{ ...wan, durationSeconds: -1 }, null],
  [{ ...wan, durationSeconds: 31 }, "2–30 秒的整数或智能"],
  [{ ...seedance, durationSeconds: 4.5 }, "Seedance 视频时长"],
  [{ ...seedance, generateAudio: null }, "Seedance 请明确选择"],
  [{ durationSeconds: 16 }, "H3 视频时长"],
  [{ generateAudio: false }, "H3 视频不支持声音开关"],
])("video request %#", (change, error) => {
  // The change is spread last so that it overrides the defaults. These name no provider, and the
  // rows for 16 seconds and for the sound switch show that the H3 rules then apply.
  const found = promptCorvantaVideoRequestError({ prompt: "Waves", ratio: "16:9", durationSeconds: 5, ...change });
  // Null stays null and demands that no error is found; a string only has to occur somewhere in
  // the message.
  expect(found).toEqual(error && expect.stringContaining(error));
});

// The limits apply per kind and to the sum: 9 pictures, 3 videos and 1 sound make 13, one over the
// 12 that MiniMax takes.
test.each<[string, Partial<Record<VideoReferenceRole, number>>, string | null]>([
  ["tokenhub", { first_frame: 1 }, null],
  ["tokenhub", { reference_image: 1 }, "TokenHub 仅支持 1 张首帧图片。"],
  ["qianfan", { last_frame: 1 }, "尾帧素材必须与首帧素材一起使用。"],
  ["qianfan", { reference_image: 1, reference_audio: 1 }, "Qianfan H3 参考素材最多 1 个。"],
  ["minimax-official", { reference_video: 4 }, "MiniMax H3 视频参考最多 3 个。"],
  [
    "minimax-official",
    { reference_image: 9, reference_video: 3, reference_audio: 1 },
    "MiniMax H3 参考素材最多 12 个。",
  ],
  ["wan-international", { reference_image: 11 }, "Seedance 图片参考最多 10 个。"],
  ["seedance-official", { reference_image: 30, reference_audio: 10 }, null],
  ["tokendance-seedance-20-fast", { reference_audio: 1 }, "Seedance 2.0 参考音频需同时提供图片或视频。"],
])("%s with the references %j", (provider, counts, error) => {
  // Turns counts into the flat list of roles that the check takes: { reference_image: 1,
  // reference_audio: 1 } becomes one name of each, in that order. Unlike the request rows, the
  // whole sentence must match.
  const listed = Object.entries(counts).flatMap(([role, count]) => Array(count).fill(role));
  expect(referenceRolesError(provider, listed)).toBe(error);
});

test("an asset is found at any depth, but only in a list", () => {
  // The empty first character makes sure that the search goes on past an element without a match.
  expect(structureReferencesAsset({ characters: [{}, { referenceAssetIds: ["a"] }] }, "a")).toBe(true);
  // The string "a" would also answer true to includes("a"), so this fails if the check for a list
  // is dropped.
  expect(structureReferencesAsset({ style: { referenceAssetIds: "a" } }, "a")).toBe(false);
});
