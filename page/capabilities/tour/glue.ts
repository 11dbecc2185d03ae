/*
 * Ties the tour to the page: it builds the tour over the dialog element, with the stored
 * preferences behind it, and subscribes it to the shell's signals. Entering the workbench triggers
 * the offer, saved preferences flow back into the tour, and the settings gain a section that can
 * start the replay. The preflights receive the tour's gates and reads, so the tour has to be
 * created first.
 */
import { html, type TemplateResult } from "lit-html";
import { joinSettings } from "../../settings/neighbours.ts";
import { button, sectionHead, settingRow } from "../../settings/surface/layout.ts";
import { persistDesktopPreferences } from "../../shell/appearance/preferences.ts";
import { el } from "../../shell/elements.ts";
import { joinRender, render } from "../../shell/render.ts";
import { preferencesSaved, workbenchEntered } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { startPreflights } from "../preflights/glue.ts";
import { t } from "./texts.ts";
import { createNewUserTour, type NewUserTour } from "./tour.ts";

/** The tour, the gates in its dialog and the preflights that open them: joins the page once, when it loads. */
export function startTour(): void {
  const tour = createNewUserTour(el.newUserTour, corvantaApi, {
    stored: () => state.preferences.newUserTour,
    save: (newUserTour) => persistDesktopPreferences({ newUserTour }),
  });
  let wasOffered = false;
  let hasOfferFailed = false;

  workbenchEntered.on(() => {
    // The flag is set before the offer runs, so a failed offer isn't repeated when the workbench
    // is entered again. An entry without a connected account leaves it unset.
    if (wasOffered || state.account?.connection.status !== "connected") return;
    wasOffered = true;
    tour.offerAfterLogin().catch(() => {
      hasOfferFailed = true;
      render();
    });
  });
  preferencesSaved.on(({ newUserTour }) => tour.setPreferences(newUserTour));
  joinRender("newUserTour", tour.render);
  joinSettings({ gettingStarted: () => gettingStartedSection(tour, hasOfferFailed) });
  startPreflights(tour.gates, tour.reads);
}

function gettingStartedSection(tour: NewUserTour, hasOfferFailed: boolean): TemplateResult {
  // A completed replay outranks a failed offer in the summary.
  const summary = state.preferences.newUserTour.replay.completedAt
    ? "completed"
    : hasOfferFailed
      ? "failed"
      : "initial";
  return html`${sectionHead(t("gettingStarted"), t("offer.text"))}
  ${settingRow(t("replay"), t(`summary.${summary}`), button(t("start-replay"), tour.openNewUserTourFromSettings))}`;
}
