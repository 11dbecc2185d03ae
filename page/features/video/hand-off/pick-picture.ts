import { hasAssetExtension } from "../../../../shared/video/asset-names.ts";
import type { PictureRole } from "../../../../shared/video/attachment-roles.ts";
import {
  addVideoCorvantaLogoAttachment,
  addVideoCorvantaMediaAttachment,
  setVideoCorvantaObjectiveOverride,
} from "../context/corrections.ts";
import type { VideoReelmarkPick } from "../workbench/callbacks.ts";
import { keepAttachments, type VideoRoad } from "./road.ts";
import { t } from "./texts.ts";

/** Lets the user choose a picture, and adds it to the envelope as confirmed. Rejects with a sentence for the user. */
export async function pickPicture(
  road: VideoRoad,
  intent: string,
  role: PictureRole,
): Promise<VideoReelmarkPick | null> {
  const { opening, page } = road;
  const lead = role === "logo" ? "Failed to add Clip Corvanta Logo" : "Failed to add Clip Corvanta media";
  const [picture] = await page.api
    .pickComposerAttachments(page.workspacePath() || null, { mode: "image", multiple: false })
    .catch((error: unknown) => Promise.reject(new Error(page.reportError(lead, error))));
  if (!picture || road.opening !== opening) return null;
  // The render would fail on it, and with that use up the user's one permission.
  if (!hasAssetExtension(picture.name)) throw new Error(t("unusablePicture"));

  keepAttachments(opening, [picture]);
  const held = opening.videoCorvantaEnvelope;
  const aimed = held.objective ? held : setVideoCorvantaObjectiveOverride(held, intent);
  opening.videoCorvantaEnvelope =
    role === "logo"
      ? addVideoCorvantaLogoAttachment(aimed, picture)
      : addVideoCorvantaMediaAttachment(aimed, picture, role);
  return { envelope: opening.videoCorvantaEnvelope, attachmentId: picture.id };
}
