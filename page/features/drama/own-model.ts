// Where the user has a film model of their own, it makes the shots of every tier.
import { html, nothing, type TemplateResult } from "lit-html";
import { isOwnMediaModel, velmoraVideoProfile } from "../../../shared/account/media-models.ts";
import type { DramaProjectDocument, DramaShot, DramaVideoTier } from "../../../shared/drama/project-records.ts";
import { dramaRatio } from "../../../shared/drama/reading-rules.ts";
import { shotBindings } from "../../../shared/drama/shot-bindings.ts";
import { clipRatio, clipSeconds, sentReferences } from "../../../shared/drama/video-settings.ts";
import { defineTexts } from "../../texts/texts.ts";
import type { MediaBillingPort } from "../prompt-studio/billing/media-billing.ts";
import { dramaNote } from "./look/screen.ts";

/**
 * In these texts {model}, {lengths} and {ratio} are filled in by ownModelNotes.
 */
const t = defineTexts({
  lengths: {
    "zh-CN": "{model} 只生成 {lengths} 秒的片段：较长的会裁剪到镜头时长，较短的会停在最后一帧。",
    "en-US":
      "{model} only makes clips of {lengths} s. A longer one is cut to its shot, and a shorter one stays on its last picture.",
  },
  ratio: {
    "zh-CN": "{model} 不生成这种画幅的片段：成片里以 {ratio} 显示，上下留黑边。",
    "en-US": "{model} makes no clips of this shape. The film shows them in {ratio}, between bars.",
  },
  reference: {
    "zh-CN": "{model} 每个镜头只接受一张图片，并从它开始：其余参考不会发送。",
    "en-US": "{model} takes one picture a shot, from which the clip begins. The other references aren't sent.",
  },
});

type Models = Pick<MediaBillingPort, "models"> | undefined;

/**
 * Takes the first model in the list whose id counts as the user's own. Without a billing port, or
 * without such a model, the result is undefined, and tierLabel then falls back to the tier's name.
 */
export const ownVideoModel = (billing: Models) => billing?.models().find(({ id }) => isOwnMediaModel(id));

/** What makes the shots of a tier, in the user's words. */
export const tierLabel = (billing: Models, tier: DramaVideoTier = "H3"): string =>
  ownVideoModel(billing)?.label ?? tier;

/** For the question before an order: what the user's own model will make otherwise than the shots say. */
export function ownModelNotes(
  billing: Models,
  project: DramaProjectDocument,
  shots: readonly DramaShot[],
): TemplateResult | typeof nothing {
  const own = ownVideoModel(billing);
  if (!own) return nothing;
  const { id, label: model } = own;
  // The profile is taken for granted here: an own model's id without one would throw on this line.
  const lengths = velmoraVideoProfile(id)!.durations.join(" / ");
  const ratio = clipRatio(id, dramaRatio(project));
  // Compared in milliseconds and without tolerance: if the clip would be 5 s for a shot of 4200
  // ms, 5000 differs from 4200 and the note appears. One such shot is enough.
  const hasOtherLength = shots.some((shot) => clipSeconds(id, shot) * 1000 !== shot.durationMs);
  const losesReferences = shots.some((shot) => {
    const bindings = shotBindings(shot, project.assetRevisions);
    // Only the counts are compared. A shot with three bindings of which one is sent loses
    // references; a shot without bindings can't.
    return sentReferences(id, bindings).length < bindings.length;
  });
  // The ratio note appears only when the model's nearest offer differs from the project's own
  // ratio. Each note stands by itself, so between none and three are shown.
  return html`${ratio === dramaRatio(project) ? nothing : dramaNote(t("ratio", { model, ratio }))}
  ${hasOtherLength ? dramaNote(t("lengths", { model, lengths })) : nothing}
  ${losesReferences ? dramaNote(t("reference", { model })) : nothing}`;
}
