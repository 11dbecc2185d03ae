/*
 * Leaves views.ts to a dynamic import, asked for through startAtFirstUse under the condition given
 * here.
 */
import { startAtFirstUse } from "../render.ts";
import { isFileTreeShown } from "../selectors.ts";
import { state } from "../state.ts";

export function startInspector(): void {
  startAtFirstUse(
    () => state.activeView === "repository" || state.activeView === "editor" || isFileTreeShown(),
    async () => (await import("./views.ts")).joinInspectorViews(),
  );
}
