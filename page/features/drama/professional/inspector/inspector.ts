/*
 * Decides from the canvas's selection what the inspector shows: a shot of the open episode, else
 * an asset with that id, else nothing. One `panel` serves the shot view and `toggleReference`, so
 * a refusal from either appears in the same notice. Closing goes through `returnToOverview` if the
 * canvas is marked to return there and has an episode; otherwise it just clears the selection.
 */
import { shotNumber } from "../board/episode-shots.ts";
import type { InspectorRoom, ProfessionalCanvas } from "../rooms.ts";
import { assetView } from "./asset-view.ts";
import { type ReferencePanel, toggleReference } from "./change-references.ts";
import { shotView } from "./shot-view.ts";
import { t } from "./texts.ts";

/** The details of the selected shot or asset. */
export function openInspector(canvas: ProfessionalCanvas): InspectorRoom {
  const panel: ReferencePanel = { canvas, notice: "" };

  function showSelection(): void {
    const { selection, draft } = canvas;
    const number = selection === undefined ? "" : shotNumber(canvas.episode(), selection);
    const asset = draft?.assetRevisions.find(({ id }) => id === selection);
    panel.notice = "";
    if (selection !== undefined && number) {
      // Title and body are functions, so a redraw picks up the current language and draft.
      canvas.showInspector(
        () => t("shot", { number }),
        () => shotView(panel, selection, returnToOverview),
      );
      if (canvas.options.onReviseShot) canvas.guide.show("reviseShot");
    } else if (asset)
      canvas.showInspector(
        () => asset.name,
        () => assetView(canvas, asset.id),
      );
    else canvas.hideInspector();
  }

  function returnToOverview(): void {
    void canvas.handOff((saved, episodeId) => {
      canvas.returnsToOverview = false;
      canvas.select(undefined);
      return saved && episodeId && canvas.options.onSummary?.(saved, episodeId);
    });
  }

  return {
    showSelection,
    toggleReference: (shotId, assetRevisionId) => toggleReference(panel, shotId, assetRevisionId),
    close() {
      canvas.guide.dismiss();
      if (canvas.returnsToOverview && canvas.episode()) returnToOverview();
      else canvas.select(undefined);
    },
  };
}
