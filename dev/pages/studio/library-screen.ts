/*
 * Shows the first sixteen library cases as a grid of picture cards whose buttons do nothing. Each
 * case arrives with its picture address already resolved.
 */
import { html } from "lit-html";
import { pictureCard } from "../../../page/features/prompt-studio/look/picture-card.ts";
import { iconAction } from "../../../page/features/prompt-studio/look/task-card.ts";
import type { Say } from "./main.ts";
import { cases } from "./pictures.ts";

const nothingToDo = () => {};

/**
 * Fewer than sixteen cases simply give a shorter grid. Only the button labels go through `say`;
 * titles and creators come from the library data and stay the same in both languages. The `cue`
 * key is present for videos alone, not set to undefined for the rest.
 */
export function libraryScreen(say: Say): unknown {
  return html`<div class="panel-body"><div class="demonstration-grid">
    ${cases.slice(0, 16).map(
      (one) =>
        html`<article class="picture-card">
          ${pictureCard({
            media: html`<img src=${one.picture} alt=${one.title} />`,
            openLabel: one.title,
            open: nothingToDo,
            ...(one.mediaType === "video" ? { cue: "player-play" } : {}),
            actions: html`${iconAction({ label: say("二次创作", "Remix"), icon: "wand", run: nothingToDo })}
            ${iconAction({ label: say("收藏", "Favourite"), icon: "heart", run: nothingToDo })}`,
            kicker: one.recommendedModels[0],
            title: html`<button type="button">${one.title}</button>`,
            foot: html`<button type="button">@${one.creator}</button><span>1.2k</span>`,
          })}
        </article>`,
    )}
  </div></div>`;
}
