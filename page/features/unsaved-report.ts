import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import type { EditedPlace } from "../../bridge/channels/desktop.ts";

/** Tells the host, at each drawing, whether a quit would lose edits; it hears only of changes. */
export function createUnsavedReport(
  api: Pick<CorvantaApi, "reportUnsavedEdits">,
  place: EditedPlace,
): (isUnsaved: boolean) => void {
  let reported = false;
  return (isUnsaved) => {
    if (isUnsaved !== reported) api.reportUnsavedEdits(place, isUnsaved);
    reported = isUnsaved;
  };
}
