// The count and the stop of an import or a promotion.
import type { TemplateResult } from "lit-html";
import type { LlmWikiSourceProgress } from "../../../../shared/knowledge/sources.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { statusText } from "../status-texts.ts";
import type { Workspace } from "../workspace.ts";
import { t } from "./texts.ts";

export function followSourceProgress(workspace: Workspace, progress: LlmWikiSourceProgress | null): void {
  const { library } = workspace;
  // Has to run before the next line overwrites the old stage. A stop belongs to the stage in which
  // it was pressed, so the next stage, or the end, offers a fresh one.
  if (progress?.stage !== library.progress?.stage) library.isStopping = false;
  library.progress = progress;
  if (progress?.stage === "writing") {
    // The approval counts as pending until its request returns, which is after the writing.
    library.staged = null;
    workspace.status = ["approved"];
  }
  // The state is kept up to date for a closed panel too; only the drawing is left out.
  if (workspace.isOpen) workspace.draw();
}

export function sourceProgress(workspace: Workspace, progress: LlmWikiSourceProgress): TemplateResult {
  const { library, page } = workspace;
  function stop(): Promise<void> {
    // Drawn before the request goes out, so the button is gone at once and can't be pressed twice.
    // `followSourceProgress` resets the flag.
    library.isStopping = true;
    workspace.draw();
    return page.api.stopLlmWikiSourceWork(progress.stage);
  }
  return progressLine({
    text: statusText(library.isStopping ? "stopping" : progress.stage),
    count: progress.total > 0 ? progress : null,
    action: library.isStopping ? undefined : { label: t("stop"), run: stop },
  });
}
