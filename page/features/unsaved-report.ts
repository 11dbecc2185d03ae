import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { EditedPlace } from "../../bridge/channels/desktop.ts";
import { noteUnsavedEdits } from "../shell/chrome/keys/reload.ts";

/** Notes at each drawing whether a reload or a quit would lose edits; the host hears only of changes. */
export function createUnsavedReport(
  api: Pick<CorvantaApi, "reportUnsavedEdits">,
  place: EditedPlace,
): (isUnsaved: boolean) => void {
  let reported = false;
  return (isUnsaved) => {
    noteUnsavedEdits(place, isUnsaved);
    if (isUnsaved !== reported) api.reportUnsavedEdits(place, isUnsaved);
    reported = isUnsaved;
  };
}
