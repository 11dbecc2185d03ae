/*
 * Table tests for the reference limits of a shot and for the sentences that users read when
 * something fails. The first two tables expect Chinese without setting a language, so they rely on
 * it being the current one; the last table switches to English and has to switch back.
 */
import { expect, onTestFinished, test } from "vitest";
import type { DramaReferenceRole, DramaShot } from "../../../../shared/drama/project-records.ts";
import { setLanguage } from "../../../texts/texts.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { dramaReferenceError } from "./reference-error.ts";

/**
 * The index makes each id different, from `reference_image-0` to `reference_image-30` for 31
 * pictures.
 */
const times = (count: number, role: DramaReferenceRole) =>
  Array.from({ length: count }, (_, index) => ({ assetRevisionId: `${role}-${index}`, role }));
const images = (count: number) => times(count, "reference_image");
const videos = (count: number) => times(count, "reference_video");

// Each shot holds only the fields its row needs, hence the cast below. The rows sit on both sides
// of the limits: 30 pictures and 10 films pass, 31 or 11 don't. "Both kinds" breaks two rules at
// once and fixes which is reported.
test.each<[string, Partial<DramaShot>, ReturnType<typeof times>, string | undefined]>([
  ["a last frame alone", { referenceMode: "frames" }, times(1, "last_frame"), "请先选择首帧，再添加尾帧"],
  ["pictures that frames ignore", { referenceMode: "frames" }, images(31), undefined],
  ["both kinds", {}, [...images(1), ...videos(2)], "H3 图片与视频参考不能同时使用，请先移除另一类参考"],
  ["two films", { mode: "H3" }, videos(2), "H3 最多使用 1 段视频参考"],
  ["as many as fit", { mode: "SD2.5" }, [...images(30), ...videos(10)], undefined],
  ["a picture too many", { mode: "SD2.5" }, images(31), "Seedance 图片参考最多 30 张"],
  ["a film too many", { mode: "SD2.5" }, videos(11), "Seedance 视频参考最多 10 段"],
])("references of a shot: %s", (_, shot, references, error) => {
  expect(dramaReferenceError(shot as DramaShot, references)).toBe(error);
});

// A failure may be nothing, an `Error` or a bare string. Electron's prefix for remote calls must
// not reach the user: with nothing behind it the general sentence appears, and a Chinese message
// behind it is shown unchanged.
test.each([
  [undefined, "未能完成，请重试。"],
  [new Error("Error invoking remote method 'drama:plan': Error: "), "未能完成，请重试。"],
  [new SyntaxError("Unexpected token"), "返回内容格式有误，请重试。"],
  [new Error("Error invoking remote method 'drama:plan': Error: 请先写下本集的故事想法"), "请先写下本集的故事想法"],
  [
    new Error("A complete delivery requires a successful take for every shot"),
    "每个镜头都需要一条已完成的片段，才能导出成片。",
  ],
  [
    "镜头 2（shot-a）：Media command failed: moov atom not found",
    "镜头 2 的片段无法使用，请选择另一条片段，或重新生成这个镜头。",
  ],
  ["velmora_account_required", "请先连接 Velmora 账号。"],
  ["velmora_llm_unavailable", "没有可用的语言模型，请在设置中连接模型后重试。"],
  ["Generated video artifact is missing or empty", "生成的片段文件丢失或损坏。"],
])("the sentence for %s", (failure, sentence) => {
  expect(dramaAuthoringErrorMessage(failure)).toBe(sentence);
});

test.each([
  ["镜头已从本集移除", "This shot was removed from the episode."],
  ["AI编剧服务请求失败（HTTP 503），请稍后重试。当前剧本已保留。", "The AI didn't answer."],
  ["Generated video artifact is missing or empty", "The clip's file is missing or damaged."],
  ["velmora_balance_required", "Your Velmora balance is too low."],
])("an English window never shows %s as it is", (refusal, sentence) => {
  setLanguage("en-US");
  // Registered before the assertion, so the language is restored even when a row fails.
  onTestFinished(() => setLanguage("zh-CN"));
  expect(dramaAuthoringErrorMessage(refusal)).toContain(sentence);
});
