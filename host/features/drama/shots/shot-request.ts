/*
 * Turns a shot of a drama into the request for its video. The tier's settings come first, since
 * the model they name decides which references can be sent and which ratio and length it can make.
 * The references that remain then shape both the prompt and the mode. Everything is read from the
 * arguments, so the same code serves a live project and a copy.
 */
import { randomUUID } from "node:crypto";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { VelmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { DramaGenerationReference, DramaGenerationRequest } from "../../../../shared/drama/generation-records.ts";
import type {
  DramaProjectDocument,
  DramaShot,
  DramaShotReferenceBinding,
} from "../../../../shared/drama/project-records.ts";
import { dramaRatio, shotChannel, shotTier } from "../../../../shared/drama/reading-rules.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import {
  clipRatio,
  clipSeconds,
  dramaVelmoraVideoSettings,
  sentReferences,
} from "../../../../shared/drama/video-settings.ts";

const styles = new Map([
  ["cinematic", "电影感"],
  ["realistic", "写实"],
  ["anime", "动画"],
]);

const isFrame = ({ role }: DramaShotReferenceBinding) => role === "first_frame" || role === "last_frame";

/** What is ordered for a shot. The context is the text of `buildDramaGenerationContext`. */
export function shotRequest(
  project: DramaProjectDocument,
  shot: DramaShot,
  context: string,
  offered: readonly VelmoraMediaModel[],
): DramaGenerationRequest {
  const settings = dramaVelmoraVideoSettings(shotTier(shot), offered);
  // Mode and prompt follow the references that are really sent, not those bound to the shot.
  const references = [...sentReferences(settings.model, referencesOf(project, shot))];
  const lines = [`${shot.prompt}\n画面风格：${styles.get(shotChannel(shot)) ?? "电影感"}`];
  if (references.length > 0) lines.push("保持参考中主体的面部、发型、服装和场景特征一致。");
  // `generateAudio` stands after both spreads, so its null wins over a value they might carry.
  return {
    jobId: `drama-${randomUUID()}`,
    providerId: "velmora",
    prompt: lines.join("\n") + context,
    mode: modeOf(shot, references),
    references,
    // A video that begins and ends with given pictures takes their form.
    ratio: shot.referenceMode === "frames" ? "adaptive" : clipRatio(settings.model, dramaRatio(project)),
    durationSeconds: clipSeconds(settings.model, shot),
    ...settings,
    ...gatewayBilling,
    generateAudio: null,
  };
}

function referencesOf({ assetRevisions }: DramaProjectDocument, shot: DramaShot): DramaGenerationReference[] {
  const revisions = new Map(assetRevisions.map((revision) => [revision.id, revision]));
  return shotBindings(shot, assetRevisions)
    .filter((binding) => isFrame(binding) === (shot.referenceMode === "frames"))
    .map(({ assetRevisionId, role }) => ({ path: revisions.get(assetRevisionId)!.uri, role }));
}

function modeOf({ referenceMode }: DramaShot, references: readonly DramaGenerationReference[]) {
  if (referenceMode !== "frames") return references.length > 0 ? "reference" : "text";
  // A first and a last frame give "first-last-frame", a first frame alone gives "first-frame".
  return references.some(({ role }) => role === "last_frame") ? "first-last-frame" : "first-frame";
}
