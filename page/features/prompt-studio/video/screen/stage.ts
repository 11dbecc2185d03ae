/*
 * Shows either the current result or the history beneath a pair of tabs. The stage template only
 * places the studio's lasting gallery element under its head, while
 * renderPromptCorvantaVideoGallery fills that element in a separate render. Choosing a tab
 * replaces the state and draws the whole studio, and opening the history also starts reading it.
 */
import { html, render, type TemplateResult } from "lit-html";
import { tabList } from "../../../../controls/panels/tabs.ts";
import { studioPlace } from "../../look/places.ts";
import { stageHead } from "../../look/studio-layout.ts";
import { unreadDot } from "../../look/unread-dot.ts";
import { readHistory } from "../results/read-history.ts";
import { jobIdOf } from "../results/result-state.ts";
import type { VideoStudio } from "../studio.ts";
import { renderHistory } from "./history-list.ts";
import { resultCard } from "./result-card.ts";
import { t } from "./texts.ts";

export const stage = (studio: VideoStudio): TemplateResult =>
  html`${stageHead(renderResultTabs(studio), provenance(studio))}${studio.elements.gallery}`;

const provenance = ({ state: { history, result, resultSource } }: VideoStudio): string =>
  (history.view === "current" && result && resultSource?.provenance()) || "";

function renderResultTabs(studio: VideoStudio): TemplateResult {
  const { history } = studio.state;
  return tabList({
    name: "prompt-corvanta-video-results",
    label: t("results"),
    value: history.view,
    options: [
      { value: "current", label: html`${t("current")}${unreadDot("video-result")}` },
      { value: "history", label: t("history") },
    ],
    choose(view) {
      // Spreads the state as it is at the click, not the history captured at drawing, so entries
      // that have arrived since aren't lost.
      studio.state = { ...studio.state, history: { ...studio.state.history, view } };
      studio.render();
      // Comes after the render, so the tab switches at once and doesn't wait for the entries.
      if (view === "history") void readHistory(studio);
    },
  });
}

/** Also tells, by its marks, which result is on display: whoever opened one looks there. */
export function renderPromptCorvantaVideoGallery(studio: VideoStudio): void {
  const { history, result, resultSource } = studio.state;
  const { gallery } = studio.elements;
  const isHistory = history.view === "history";
  // In the history view no result counts as shown, so both marks below become empty even though
  // the state still holds one.
  const shown = isHistory ? null : result;
  gallery.classList.toggle("is-history-view", isHistory);
  gallery.dataset.currentPromptVideoJob = shown ? jobIdOf(shown) : "";
  gallery.dataset.currentPromptVideoSession = shown?.sessionId ?? (shown && resultSource?.sessionId) ?? "";
  render(isHistory ? renderHistory(studio) : currentResult(studio), gallery);
}

function currentResult(studio: VideoStudio): unknown {
  const { result } = studio.state;
  return result ? resultCard(studio, result) : studioPlace({ icon: "movie", title: t("empty"), text: t("emptyHint") });
}
