import { render as draw } from "lit-html";
import { emptyState } from "../../controls/empty-state.ts";
import { type shellTexts, t } from "../../texts/shell-texts.ts";
import { setSecondarySurface } from "../chrome/surfaces.ts";
import { setActiveView } from "../chrome/views.ts";
import { el } from "../elements.ts";
import { render } from "../render.ts";

type PlaceWithText<Key> = Key extends `notBuilt.${infer Place}` ? Place : never;

interface UnbuiltPlace {
  key: PlaceWithText<keyof typeof shellTexts>;
  icon: string;
  /** Covers the conversation, so that it needs a way back. */
  coversWorkbench?: true;
}

const places: readonly UnbuiltPlace[] = [{ key: "skillsSurface", icon: "ti ti-apps", coversWorkbench: true }];

/** Says in each place that still waits for its feature what will stand there; with the feature its row goes. */
export function drawUnbuiltPlaces(): void {
  const back = { label: t("backToChat"), run: returnToWorkbench };
  for (const { key, icon, coversWorkbench } of places) {
    draw(emptyState(icon, t(`notBuilt.${key}`), coversWorkbench && back), el[key]);
  }
}

function returnToWorkbench(): void {
  setSecondarySurface("none");
  setActiveView("workbench");
  render();
}
