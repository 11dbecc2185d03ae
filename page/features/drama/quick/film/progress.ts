import { html, nothing, type TemplateResult } from "lit-html";
import type { DramaProjectDocument, DramaQuickStatus } from "../../../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../../../shared/drama/reading-rules.ts";
import { quickShots } from "../../../../../shared/drama/shots-to-generate.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { dramaNote } from "../../look/screen.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { confirmGeneration } from "./confirm-generation.ts";
import { filmStyle } from "./film-style.ts";
import { filmHead } from "./head.ts";
import { filmShot } from "./shot-card.ts";
import { t } from "./texts.ts";

export interface JoiningRun {
  filmId: string;
  isRunning: boolean;
  error?: string;
}

/** The film while its shots are generated and joined, and what to do when one of these failed. */
export function progressScreen(screen: QuickScreen, film: DramaProjectDocument): TemplateResult {
  const { status: state, errorMessage } = film.quickProduction!;
  const status = state as Exclude<DramaQuickStatus, "delivered" | "cancelled">;
  const shots = quickShots(film);
  const ready = shots.filter(({ id }) => latestAttempt(film, id)?.status === "succeeded").length;
  return html`<section class="drama-quick-progress">
    ${filmHead(screen, film)}
    <div class="drama-progress">
      <h2>${t(`progress.${status}`)}</h2>
      <progress class="progress" aria-label=${t("progress.bar")} max="4" value=${status === "assembling" ? 3.5 : ready}></progress>
      ${status === "generating" || status === "assembling" ? dramaNote(t("progress.note")) : nothing}
      ${status === "delivery_failed" && errorMessage ? dramaNote(dramaAuthoringErrorMessage(errorMessage), "danger") : nothing}
    </div>
    <div class="drama-shots" style=${filmStyle(film)}>
      ${shots.map((shot, index) => filmShot(screen, film, { shot, index, isOrdered: true }))}
    </div>
    ${nextStep(screen, film, status)}
  </section>`;
}

function nextStep(screen: QuickScreen, film: DramaProjectDocument, status: DramaQuickStatus): unknown {
  if (status === "awaiting_retry") {
    const retry = dramaAction({
      ...{ label: t("progress.retry"), icon: "refresh", kind: "primary", large: true },
      marks: { "data-drama-quick-retry": "shots" },
      run: () => confirmGeneration(screen, film, true),
    });
    return html`<footer class="drama-next"><p><small>${t("progress.retry.note")}</small></p>${retry}</footer>`;
  }
  if (status !== "delivery_failed") return nothing;
  const joining = screen.joining?.filmId === film.id ? screen.joining : undefined;
  const join = dramaAction({
    ...{ label: t("progress.join"), icon: "refresh", kind: "primary", large: true, busy: joining?.isRunning },
    marks: { "data-drama-quick-retry": "delivery" },
    run: () => void joinAgain(screen, film),
  });
  return html`<footer class="drama-next">
    ${joining?.error ? dramaNote(joining.error, "danger") : html`<p><small>${t("progress.join.note")}</small></p>`} ${join}
  </footer>`;
}

/** The host answers when the film is joined; meanwhile polls show that it is being joined. */
async function joinAgain(screen: QuickScreen, film: DramaProjectDocument): Promise<void> {
  const joining: JoiningRun = { filmId: film.id, isRunning: true };
  screen.joining = joining;
  screen.draw();
  try {
    await screen.options.onRetryDelivery(film);
  } catch (error) {
    joining.error = dramaAuthoringErrorMessage(error);
  }
  joining.isRunning = false;
  if (screen.options.currentProjectId === film.id) screen.options.onOpenProject?.(film.id);
}
