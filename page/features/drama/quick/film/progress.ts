/*
 * Shows how far the generation and joining of a film have come, and offers the step that fits its
 * status. After failed shots that is a new order through `confirmGeneration`; after a failed
 * joining it is another joining and, if a clip is to blame, a new clip for that shot. What is
 * known about the film comes from its records, whereas a joining started here is kept in
 * `screen.joining`, so that redrawing the screen doesn't lose it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { brokenClipNumber } from "../../../../../shared/drama/broken-clip.ts";
import { isDramaGenerationUnderWay } from "../../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument, DramaQuickStatus, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../../../shared/drama/reading-rules.ts";
import { isQuickFilmEdited, quickShots, shotsToGenerate } from "../../../../../shared/drama/shots-to-generate.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaNote } from "../../look/screen.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { confirmGeneration } from "./confirm-generation.ts";
import { editButton } from "./edit-button.ts";
import { filmStyle } from "./film-style.ts";
import { filmHead } from "./head.ts";
import { filmShot } from "./shot-card.ts";
import { t } from "./texts.ts";

/**
 * One attempt at joining, changed in place by `joinAgain` while the screen holds it. `filmId`
 * keeps its progress and its error from showing up under another film.
 */
export interface JoiningRun {
  filmId: string;
  isRunning: boolean;
  error?: string;
}

/** The film while its shots are generated and joined, and what to do when one of these failed. */
export function progressScreen(screen: QuickScreen, film: DramaProjectDocument): TemplateResult {
  // The film must have a `quickProduction`; `brokenShot` relies on this as well.
  const { status: state, errorMessage } = film.quickProduction!;
  // The cast is a promise by the caller, not a check: delivered and cancelled films must not be
  // drawn here, as the status also forms the key of the title.
  const status = state as Exclude<DramaQuickStatus, "delivered" | "cancelled">;
  const shots = quickShots(film);
  const statusOf = ({ id }: DramaShot) => latestAttempt(film, id)?.status;
  // The newest attempt counts: a shot that once succeeded but whose latest attempt failed is not
  // ready. On the bar of 4, three ready shots fill 3, and joining moves it to 3.5.
  const ready = shots.filter((shot) => statusOf(shot) === "succeeded").length;
  // A message that names a broken clip is out of date once `brokenShot` finds none, for instance
  // because the clip has been replaced. It is then no longer shown.
  const isReasonPast = brokenClipNumber(errorMessage) !== undefined && !brokenShot(film);
  const failure = status === "delivery_failed" && !isReasonPast ? errorMessage : undefined;
  // The last missing shots may have been made on the canvas.
  const isToBeJoined = status === "awaiting_retry" && nextOrder(film).count === 0;
  return html`<section class="drama-quick-progress">
    ${filmHead(screen, film)}
    <div class="drama-progress">
      <h2>${t(isToBeJoined ? "progress.delivery_failed" : `progress.${status}`)}</h2>
      <progress class="progress" aria-label=${t("progress.bar")} max="4" value=${status === "assembling" ? 3.5 : ready}></progress>
      ${status === "generating" || status === "assembling" ? dramaNote(t("progress.note")) : nothing}
      ${failure ? dramaNote(dramaAuthoringErrorMessage(failure), "danger") : nothing}
    </div>
    <div class="drama-shots" style=${filmStyle(film)}>
      ${shots.map((shot, index) => {
        // A text that was refused is refused again, unless it changes.
        const mayChange = status === "awaiting_retry" && statusOf(shot) !== "succeeded";
        const actions = mayChange ? editButton(screen, film, shot) : undefined;
        return filmShot(screen, film, { shot, index, isOrdered: true, actions });
      })}
    </div>
    ${nextStep(screen, film, status)}
  </section>`;
}

/**
 * Gives a footer for two states, failed shots and a failed joining. In the others the user has
 * nothing to decide here.
 */
function nextStep(screen: QuickScreen, film: DramaProjectDocument, status: DramaQuickStatus): unknown {
  if (status === "awaiting_retry") {
    const { isRetry, count } = nextOrder(film);
    const [label, note] =
      count === 0
        ? [t("progress.joinFirst"), t("confirm.free")]
        : [isRetry ? t("progress.retry") : t("review.confirm", { count }), t("progress.retry.note")];
    const order = dramaAction({
      ...{ label, icon: "refresh", kind: "primary", large: true },
      marks: { "data-drama-quick-retry": "shots" },
      // Takes the same `isRetry` that the count was made with, so that the dialog works out the
      // same shots as the label promised.
      run: () => confirmGeneration(screen, film, isRetry),
    });
    return html`<footer class="drama-next"><p><small>${note}</small></p>${order}</footer>`;
  }
  if (status !== "delivery_failed") return nothing;
  // A run that belongs to another film is ignored, so this one shows neither its busy mark nor its
  // error.
  const joining = screen.joining?.filmId === film.id ? screen.joining : undefined;
  const broken = brokenShot(film);
  // While the replacement clip is being made, joining is disabled and the button for the clip is
  // shown as busy.
  const isMakingClip = broken && isDramaGenerationUnderWay(latestAttempt(film, broken.id)?.status);
  const join = dramaAction({
    ...{ label: t("progress.join"), icon: "refresh", kind: "primary", large: true, busy: joining?.isRunning },
    disabled: isMakingClip,
    marks: { "data-drama-quick-retry": "delivery" },
    run: () => void joinAgain(screen, film),
  });
  return html`<footer class="drama-next">
    ${joining?.error ? dramaNote(joining.error, "danger") : html`<p><small>${t("progress.join.note")}</small></p>`}
    ${broken ? remakeClip(screen, film, broken, isMakingClip) : nothing} ${join}
  </footer>`;
}

/** The shot whose clip keeps the film from being joined, until it has another clip. */
function brokenShot(film: DramaProjectDocument): DramaShot | undefined {
  const { errorMessage, selectedTakeIds } = film.quickProduction!;
  // Clip numbers begin at 1: a message about clip 2 gives index 1. Without a number the index is
  // -1, which finds no shot.
  const shot = quickShots(film)[(brokenClipNumber(errorMessage) ?? 0) - 1];
  const latest = shot && latestAttempt(film, shot.id);
  // Success alone isn't enough, since the broken clip was itself generated. The newest take must
  // also be missing from those selected for the failed joining.
  const isReplaced = latest?.status === "succeeded" && !selectedTakeIds.includes(latest.takeId ?? "");
  return isReplaced ? undefined : shot;
}

/** The user sees its price first. The next joining takes the new clip. */
function remakeClip({ options }: QuickScreen, film: DramaProjectDocument, shot: DramaShot, busy?: boolean): unknown {
  const { onRemakeClip } = options;
  const number = quickShots(film).indexOf(shot) + 1;
  if (!onRemakeClip) return nothing;
  return dramaAction({
    ...{ label: t("progress.remake", { number }), icon: "sparkles", large: true, busy },
    run: () => onRemakeClip(shot.id),
  });
}

/** What a film with failed shots goes on with: the shots as they were approved, or as the user has changed them since. */
function nextOrder(film: DramaProjectDocument): { isRetry: boolean; count: number } {
  // An unedited film repeats its approved shots; an edited one is ordered afresh. The flag goes
  // along with the count because `shotsToGenerate` depends on it.
  const isRetry = !isQuickFilmEdited(film);
  return { isRetry, count: shotsToGenerate(film, isRetry).length };
}

/** The host answers when the film is joined; meanwhile polls show that it is being joined. */
async function joinAgain(screen: QuickScreen, film: DramaProjectDocument): Promise<void> {
  // A second call for the same film is dropped while the first is still running.
  if (screen.joining?.filmId === film.id && screen.joining.isRunning) return;
  const joining: JoiningRun = { filmId: film.id, isRunning: true };
  screen.joining = joining;
  screen.draw();
  try {
    await screen.options.onRetryDelivery(film);
  } catch (error) {
    // Kept in the run instead of thrown, because the button doesn't wait for this promise.
    // `nextStep` shows it, and the next attempt starts with a new run that has no error.
    joining.error = dramaAuthoringErrorMessage(error);
  }
  joining.isRunning = false;
  // Reached after a failure too, so that the host opens the film again in either case. It is
  // skipped if the user has moved on to another film, which this must not pull them away from.
  if (screen.options.currentProjectId === film.id) screen.options.onOpenProject?.(film.id);
}
