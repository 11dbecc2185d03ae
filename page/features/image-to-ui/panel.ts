/*
 * Mounts the generator's panel and redraws it whole whenever its workbench asks. The workbench
 * holds the state; the views read it and the actions change it, after which renderPanel brings the
 * page, the stored drafts and the report of unsaved edits up to date. A caller renders first, then
 * shows, and openResult waits for the opening that show began.
 */
import { html, nothing, render } from "lit-html";
import { documentationForPlugin } from "../../../shared/window/documentation-pages.ts";
import { closeMenu } from "../../controls/floating/menu.ts";
import { panelHead } from "../../controls/panels/panel-head.ts";
import type { Panel, PanelServices } from "../panel.ts";
import { studioLayout } from "../prompt-studio/look/studio-layout.ts";
import { iconAction } from "../prompt-studio/look/task-card.ts";
import { createUnsavedReport } from "../unsaved-report.ts";
import { t } from "./texts.ts";
import { composer, foot, setup } from "./views/column.ts";
import { environmentCover } from "./views/environment-cover.ts";
import { createStage } from "./views/stage.ts";
import { importProject, mayClose, openWorkbench, showResult, startProject } from "./work/projects.ts";
import { keepTypedTexts, restoreTypedTexts } from "./work/typed-texts.ts";
import { Workbench } from "./work/workbench.ts";
import "./panel.css";

export interface ImageToUiTarget {
  documentId: string | null;
  revisionId?: string | null;
}

export interface ImageToUiPanel extends Panel {
  /** Resolves to true when the version is shown, and also if the target names none. */
  openResult(target: ImageToUiTarget): Promise<boolean>;
}

type Services = Pick<PanelServices, "vetoLeaving" | "close"> & {
  api: Pick<PanelServices["api"], "imageToUi" | "reportUnsavedEdits">;
};

export function mount(root: HTMLElement, page: Services): ImageToUiPanel {
  // renderPanel uses stage and reportUnsaved, which are declared further down, so a redraw asked
  // for before they are set would throw.
  const workbench = new Workbench(page.api.imageToUi, renderPanel);
  // Comes before the first render, because renderPanel also stores the typed texts and should find
  // the earlier ones in place.
  restoreTypedTexts(workbench);
  const stage = createStage(workbench);
  // Already resolved, so openResult doesn't wait if the panel was never shown.
  let opening: Promise<void> = Promise.resolve();
  const reportUnsaved = createUnsavedReport(page.api, "image-to-ui");
  page.vetoLeaving(() => mayClose(workbench));

  function renderPanel(): void {
    // Edits that are kept in storage survive the window, so they aren't reported as unsaved.
    reportUnsaved(workbench.isDirty && !workbench.isKept);
    keepTypedTexts(workbench);
    const { document, revision, environment, job } = workbench;
    // The attributes are empty when nothing is open; the attention glue compares them with its
    // target.
    root.dataset.documentId = document?.id ?? "";
    root.dataset.revisionId = revision?.id ?? "";
    root.ariaBusy = String(job !== null || environment.overlay?.look === "loading");
    render(
      html`${head(workbench, page.close)}
        <div class="image-to-ui-workspace" ?inert=${environment.overlay !== null}>
          ${studioLayout({
            step: "prompt",
            prompt: composer(workbench),
            setup: setup(workbench),
            foot: foot(workbench),
            stage: stage.template(),
          })}
        </div>
        ${environmentCover(workbench)}`,
      root,
    );
    // Runs after render has put the stage's template into the page.
    stage.update();
  }

  return {
    render: renderPanel,
    show() {
      opening = openWorkbench(workbench);
    },
    hide() {
      closeMenu();
      workbench.environment.begin();
      workbench.environment.uncover();
    },
    async openResult(target) {
      // Without the wait, the opening could still be choosing a project and replace the version
      // asked for here. If it failed, this call fails too.
      await opening;
      return showResult(workbench, target);
    },
  };
}

function head(workbench: Workbench, close: () => void) {
  const { document, isBusy } = workbench;
  const action = (name: "newProject" | "import", glyph: string, run: () => void) =>
    iconAction({ label: t(name), icon: glyph, disabled: isBusy, run });
  return panelHead({
    title: t("title"),
    subtitle: document?.title ?? t("noProject"),
    icon: "layout-collage",
    helpPage: documentationForPlugin("plugin-image-to-ui"),
    tools: document
      ? html`${action("newProject", "plus", () => void startProject(workbench))}
        ${action("import", "file-import", () => void importProject(workbench))}`
      : nothing,
    close,
  });
}
