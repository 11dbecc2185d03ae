/*
 * Draws the library card from assistant.library and the player below it from assistant.player, and
 * keeps no state of its own. Clicks and seeks go to the player.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { formatElapsed } from "../../../../shared/meetings/elapsed.ts";
import { emptyState } from "../../../controls/content/empty-state.ts";
import type { Assistant } from "../assistant.ts";
import { iconButton } from "../icon-button.ts";
import { noteLine } from "../note-line.ts";
import { renderLibraryList } from "./library-row.ts";
import { t } from "./texts.ts";

export function libraryCard(assistant: Assistant): TemplateResult {
  // Entries are null before the first answer, and then no empty state shows. A failed load leaves
  // an empty list, and its reason takes the place of the usual text.
  const { entries, loadFailure, notice } = assistant.library;
  return html`<section class="meeting-library">
    <header>
      <h3>${t("heading")}</h3>
      ${noteLine(notice)}
    </header>
    <div class="meeting-rows">
      <ol>${renderLibraryList(assistant)}</ol>
      ${entries?.length === 0 ? emptyState("ti ti-microphone", loadFailure || t("empty")) : nothing}
    </div>
    ${playerBar(assistant)}
  </section>`;
}

function playerBar({ player, isWorking }: Assistant): TemplateResult {
  // The slider counts whole seconds: at 61900 of 90500 ms it stands at 61 of 91. An unknown length
  // of 0 gives the value 0 and a maximum of 1. The value is compared with the live field, which
  // the user's dragging changes.
  const { entry, isPlaying, positionMs, totalMs } = player;
  return html`<footer class="meeting-player">
    ${iconButton(isPlaying ? "player-pause" : "player-play", t(isPlaying ? "pause" : "play"), () => player.toggle(), !entry || isWorking)}
    <span class="meeting-source">${entry?.name ?? t("noSelection")}</span>
    <time>${formatElapsed(positionMs)}</time>
    <input
      type="range"
      aria-label=${t("position")}
      aria-valuetext=${formatElapsed(positionMs)}
      max=${Math.ceil(totalMs / 1000) || 1}
      .value=${live(String(totalMs && Math.floor(positionMs / 1000)))}
      ?disabled=${!player.canSeek}
      @input=${({ target }: Event) => player.seek((target as HTMLInputElement).valueAsNumber * 1000)}
    />
    <time>${totalMs ? formatElapsed(totalMs) : "--:--"}</time>
    <button type="button" class="button quiet small" title=${t("speed")} disabled>1×</button>
  </footer>`;
}
