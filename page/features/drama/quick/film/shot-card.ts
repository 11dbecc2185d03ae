/*
 * Draws one shot of a film as a card, for shots that are only planned as well as for ordered ones.
 * The project document supplies the references and the attempts. For an ordered shot the latest
 * attempt becomes one of four states, which decides the label, the tone and whether the card looks
 * busy. An attempt that succeeded puts its video in place of the reference picture.
 */
import { html, type TemplateResult } from "lit-html";
import type {
  DramaGenerationAttempt,
  DramaProjectDocument,
  DramaShot,
} from "../../../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../../../shared/drama/reading-rules.ts";
import { assetImage } from "../../asset-image.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { type ShotTone, shotCard, shotState } from "../../look/shot-frame.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { clipPicture } from "./local-film.ts";
import { t } from "./texts.ts";

interface FilmShot {
  shot: DramaShot;
  /**
   * Counts from 0, while the card counts from 1: index 0 with 5000 ms reads "01 · 5s".
   */
  index: number;
  /** The shot was ordered: shows how far its video is, and then the video. */
  isOrdered?: boolean;
  actions?: unknown;
}

export function filmShot(
  screen: QuickScreen,
  { assetRevisions, generationAttempts }: DramaProjectDocument,
  { shot, index, isOrdered = false, actions }: FilmShot,
): TemplateResult {
  const { images } = screen.options;
  // The thumbnails follow the order of the document's revisions, not that of the shot's ids.
  const references = assetRevisions.filter(({ id }) => shot.assetRevisionIds.includes(id));
  const picture = references.find(({ mimeType }) => mimeType.startsWith("image/"));
  // Left undefined for a shot that isn't ordered, so that neither an old clip nor an old error
  // shows on its card.
  const attempt = isOrdered ? latestAttempt({ generationAttempts }, shot.id) : undefined;
  const state = stateOf(attempt);
  // A success without an address yields null here, and the card falls back to the picture.
  const clip = attempt?.status === "succeeded" && attempt.outputUri;
  return html`<article class="drama-shot">
    ${shotCard({
      media: clip ? clipPicture(screen, clip) : picture && assetImage(images, picture),
      slate: `${String(index + 1).padStart(2, "0")} · ${shot.durationMs / 1000}s`,
      busy: isOrdered && (state === "queued" || state === "running"),
      title: t("shot", { number: index + 1 }),
      text: shot.prompt,
      state: isOrdered ? shotState(t(`shot.${state}`), TONES[state]) : undefined,
      references: references.map(
        (reference) => html`<span class="drama-thumb">${assetImage(images, reference, reference.name)}</span>`,
      ),
      referenceNote:
        // Also what keeps a video from being fetched, such as a missing account.
        state !== "succeeded" && attempt?.errorMessage
          ? dramaAuthoringErrorMessage(attempt.errorMessage)
          : t(shot.assetRevisionIds.length > 0 ? "references.used" : "references.none"),
      actions,
    })}
  </article>`;
}

type ShotProgress = "succeeded" | "failed" | "queued" | "running";

const TONES: Readonly<Record<ShotProgress, ShotTone>> = {
  succeeded: "success",
  failed: "danger",
  queued: "neutral",
  running: "progress",
};

/** One that isn't ordered yet is about to be. */
function stateOf(attempt: DramaGenerationAttempt | undefined): ShotProgress {
  // This also covers the moment after ordering when no attempt has come back yet.
  if (!attempt) return "running";
  // A cancelled shot thus reads "To be retried" in the danger tone. The other statuses pass
  // through unchanged.
  return attempt.status === "cancelled" ? "failed" : attempt.status;
}
