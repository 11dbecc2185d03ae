/*
 * Renders the row of shots in playing order, with buttons to add a shot and to move the selected
 * one, and the total length. A click on a shot goes through the board's select, so strip and stage
 * share one selection. Moving edits the episode of the view, reports the change to the canvas and
 * then selects the same shot again. Without a view the row is empty and both arrows are disabled.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { dramaAction } from "../../look/action.ts";
import { orderShot } from "../../look/canvas.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import type { BoardShot, BoardView } from "./board-view.ts";
import { canMoveShot, moveShot, shotSeconds } from "./episode-shots.ts";
import { shotPicture } from "./shot-node.ts";
import { t } from "./texts.ts";

/** The shots in playing order. Its two arrows move the selected one. */
export function shotStrip(canvas: ProfessionalCanvas, view: BoardView | undefined): TemplateResult {
  const { selection } = canvas;
  const shots = view?.shots ?? [];

  function move(offset: 1 | -1): void {
    // The arrows are disabled in these cases too. The check also narrows both values for the calls
    // below, which must reorder the episode before the canvas is told of a change.
    if (!view || selection === undefined) return;
    moveShot(view.episode, selection, offset);
    canvas.changed();
    // Its number has changed, also in the inspector.
    canvas.select(selection);
  }
  // Asked again at each render, so an arrow goes dead as soon as the selected shot can move no
  // further that way.
  const canMove = (offset: 1 | -1) => view !== undefined && canMoveShot(view.episode, selection, offset);

  function orderButton(entry: BoardShot, index: number): TemplateResult {
    const { shot, number } = entry;
    // Counts places in this strip from 1, whereas the figure on the button is the number the view
    // gave the shot.
    const label = t("shot", { number: index + 1 });
    const isSelected = shot.id === selection;
    return html`<button
      type="button"
      class="drama-pro-order-shot ${isSelected ? "active" : ""}"
      data-order-shot=${shot.id}
      aria-label=${label}
      data-tooltip=${label}
      aria-pressed=${isSelected}
      @click=${() => canvas.rooms.board.select(shot.id)}
    >
      ${orderShot(number, `${shot.durationMs / 1000}s`, {
        media: view && shotPicture(view, entry).media,
      })}
    </button>`;
  }

  // The add button is missing only when there is a draft but no view. Without a draft it stays.
  return html`<small>${t("order")}</small>
    <div class="drama-pro-order-list">
      ${repeat(shots, ({ shot }) => shot.id, orderButton)}
      ${
        canvas.draft && !view
          ? nothing
          : dramaAction({
              label: t("addShot"),
              icon: "plus",
              iconOnly: true,
              marks: { "data-professional-add-shot": "", "data-once": "" },
              run: () => canvas.action(canvas.rooms.board.addShot),
            })
      }
    </div>
    ${dramaAction({
      label: t("moveLeft"),
      icon: "arrow-left",
      iconOnly: true,
      disabled: !canMove(-1),
      marks: { "data-professional-reorder": "left" },
      run: () => move(-1),
    })}
    ${dramaAction({
      label: t("moveRight"),
      icon: "arrow-right",
      iconOnly: true,
      disabled: !canMove(1),
      marks: { "data-professional-reorder": "right" },
      run: () => move(1),
    })}
    <span class="drama-pro-total">${shotSeconds(shots.map(({ shot }) => shot))}s</span>`;
}
