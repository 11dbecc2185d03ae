/*
 * Draws the screen of a finished film: the player, the clips it consists of, its files and the
 * ways to go on. `deliveredScreen` takes the path of the film from its delivery and hands it to
 * the player, the enlarged view and the file buttons. The clips look up their own paths through
 * `clipOf`. Changes made since the film was joined lead back into `confirmGeneration`, while the
 * professional ways leave through `goOn`, which calls the host.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { dramaRatio, latestAttempt } from "../../../../../shared/drama/reading-rules.ts";
import { isQuickFilmEdited, quickShots, shotsToGenerate } from "../../../../../shared/drama/shots-to-generate.ts";
import { icon } from "../../../../controls/icon.ts";
import { dramaAction } from "../../look/action.ts";
import { shotFrame } from "../../look/shot-frame.ts";
import { tierLabel } from "../../own-model.ts";
import type { DramaContinuation } from "../../studio/screens.ts";
import { dismissHint, hint } from "../hints.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { confirmGeneration } from "./confirm-generation.ts";
import { filmStyle } from "./film-style.ts";
import { filmHead } from "./head.ts";
import { clipPicture, filmPlayer, openMedia } from "./local-film.ts";
import { t } from "./texts.ts";

/** The finished film with its files and clips, and the ways on from here. */
export function deliveredScreen(screen: QuickScreen, film: DramaProjectDocument): TemplateResult {
  // The assertion is a precondition: whoever draws this screen must have a film whose delivery has
  // an output. Nothing here handles a missing path.
  const path = film.delivery.outputUri!;
  return html`<section class="drama-quick-delivered">
    ${filmHead(screen, film)}
    <div class="drama-screening">
      <div class="stage">
        <div class="drama-film-place" style=${filmStyle(film)}>
          ${filmPlayer(screen, film.title, path, { "data-drama-quick-film": "" })}
          ${dramaAction({
            ...{ label: t("film.enlarge"), icon: "maximize", iconOnly: true },
            marks: { "data-drama-quick-expand-film": "" },
            run: () => openMedia(screen, film.title, path),
          })}
        </div>
        ${deliveredClips(screen, film)}
      </div>
      <aside>
        <div class="facts">
          <p class="drama-done">${icon("circle-check")}${t("delivered.mark")}</p>
          <h2>${t("seconds", { count: film.timeline.durationMs / 1000 })}</h2>
          <p>${t("film.facts", { ratio: dramaRatio(film), model: tierLabel(screen.options.billing) })}</p>
          <p>${t("film.files")}</p>
          ${editedSince(screen, film)}
        </div>
        ${filmFiles(screen, path)} ${waysOn(screen)}
      </aside>
    </div>
  </section>`;
}

/** The film is from before the user's changes, and wasn't exported again in professional mode. */
function editedSince(screen: QuickScreen, film: DramaProjectDocument): TemplateResult | typeof nothing {
  // Both conditions must hold: a delivery with any status but "draft" hides the offer, even if the
  // quick film was edited.
  if (film.delivery.status !== "draft" || !isQuickFilmEdited(film)) return nothing;
  // Zero means that the changes leave no shot to generate, so the button speaks of joining instead
  // of a number. `confirmGeneration` is called without `retry` and so works out the same list.
  const count = shotsToGenerate(film).length;
  return html`<p>${t("delivered.edited")}</p>
    <div class="drama-buttons">
      ${dramaAction({
        ...{ label: count === 0 ? t("progress.join") : t("review.confirm", { count }), icon: "refresh" },
        run: () => confirmGeneration(screen, film),
      })}
    </div>`;
}

function filmFiles(screen: QuickScreen, path: string): TemplateResult {
  const { saveVideo, revealFile } = screen.options;
  // Swaps the last part of the path for the fixed name of the subtitles, which are expected beside
  // the film. Both kinds of slash end a folder: `films/a/film.mp4` becomes `films/a/final.srt`.
  const subtitles = path.replace(/[^/\\]*$/, "final.srt");
  return html`<div class="files">
    ${dramaAction({
      ...{ label: t("film.save"), icon: "download", kind: "primary", large: true },
      marks: { "data-drama-quick-save-film": "" },
      run: () => saveVideo(path),
    })}
    <div class="drama-buttons">
      ${dramaAction({ label: t("film.subtitles"), icon: "file-text", run: () => revealFile(subtitles) })}
      ${dramaAction({ label: t("film.folder"), icon: "folder", run: () => revealFile(path) })}
      <button type="button" class="button small drama-quick-professional-next" @click=${() => goOn(screen, "next")}>
        <span class="label">${t("professional")}</span>${icon("arrow-right")}
      </button>
    </div>
  </div>`;
}

/**
 * Each pair holds the intent for the host and the key of its text. They differ in the last one:
 * the intent "edit" is shown with the texts `refine` and `refine.note`. `as const` keeps the
 * literal types that `goOn` and `t` are given.
 */
const WAYS = [
  ["next", "next"],
  ["extend", "extend"],
  ["edit", "refine"],
] as const;

/**
 * Shared by the small button among the files and the larger ones below, so that going on by either
 * route also dismisses the hint about continuing.
 */
function goOn(screen: QuickScreen, intent: DramaContinuation): void {
  dismissHint(screen, "continuation");
  screen.options.onOpenProfessional?.(intent);
}

function waysOn(screen: QuickScreen): TemplateResult {
  return html`<div class="drama-ways">
    <div>${hint(screen, "continuation")}</div>
    ${WAYS.map(
      ([intent, text]) =>
        html`<button type="button" class="drama-way" data-drama-quick-continue=${intent} @click=${() => goOn(screen, intent)}>
          <b>${t(text)}</b><small>${t(`${text}.note`)}</small>${icon("arrow-right")}
        </button>`,
    )}
  </div>`;
}

/**
 * A shot without a clip is left out, but the numbers still follow the position in the film: if the
 * second of three has none, the others remain 1 and 3.
 */
function deliveredClips(screen: QuickScreen, film: DramaProjectDocument): TemplateResult {
  return html`<div class="drama-clips" style=${filmStyle(film)}>
    ${quickShots(film).map((shot, index) => {
      const path = clipOf(film, shot);
      const title = t("shot", { number: index + 1 });
      if (!path) return nothing;
      return html`<button
        type="button"
        class="drama-clip"
        data-drama-quick-play-shot=${shot.id}
        @click=${() => openMedia(screen, title, path)}
      >
        <span class="drama-frame">
          ${shotFrame({ media: html`${clipPicture(screen, path)}${icon("player-play")}` })}
        </span>
        <span>${title} · ${t("seconds", { count: shot.durationMs / 1000 })}</span>
      </button>`;
    })}
  </div>`;
}

/** The clip that the film was joined from, or the shot's newest one. */
function clipOf(film: DramaProjectDocument, { id }: DramaShot): string | null | undefined {
  // Takes may be named by the quick production, by the timeline or by both; the set merges them,
  // and a missing list counts as empty.
  const used = new Set([
    ...(film.quickProduction?.selectedTakeIds ?? []),
    ...(film.timeline.clips ?? []).map(({ takeId }) => takeId),
  ]);
  // The shot must match too, because the set mixes the takes of all shots. If several takes fit,
  // the first in `film.takes` wins.
  const take = film.takes?.find((candidate) => candidate.shotId === id && used.has(candidate.id));
  // Falls back to the newest attempt when no used take is found or the take has no `uri`. If there
  // is no attempt either, the result is undefined and `deliveredClips` skips the shot.
  return take?.uri ?? latestAttempt(film, id)?.outputUri;
}
