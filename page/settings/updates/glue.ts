/*
 * Connects the update controller with the settings section, the announcement dialog, the sidebar's
 * button and the toasts. Snapshots and errors come in from the controller; the callbacks store
 * them in two variables, pass them on and redraw the settings. The function that startUpdates
 * returns reads those variables anew for each drawing. A restart can be asked for in the sidebar,
 * the dialog or the section, and all three go through controller.runAction.
 */
import { html, type TemplateResult } from "lit-html";
import type { DesktopUpdateInstallBlocker, DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import { askInDialog } from "../../controls/floating/dialog.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { el } from "../../shell/elements.ts";
import { showToast } from "../../shell/notices.ts";
import { render, renderPlace } from "../../shell/render.ts";
import { t } from "./texts.ts";
import { createDesktopUpdateController } from "./update-controller.ts";
import { updateSection } from "./update-view.ts";
import { blockerCopy, isReadyToInstall } from "./update-view-model.ts";
import { createUpdateWhatsNew } from "./whats-new.ts";

/** Follows the host's updates from now on, and returns their section of the settings. */
export function startUpdates(openDocumentation: (page: string) => void): () => TemplateResult {
  let snapshot: DesktopUpdateSnapshot | null = null;
  let hasFailed = false;

  const whatsNew = createUpdateWhatsNew({
    loadPage: (page) => corvantaApi.getDocumentationPage(page),
    openDocumentation,
    // controller is declared further down, so this must not be called before startUpdates has
    // created it.
    requestUpdate: () => controller.runAction("restart"),
  });
  const controller = createDesktopUpdateController({
    api: globalThis.corvantaApi,
    confirmForcedRestart,
    onSnapshot(next) {
      // Neither the dialog nor the sidebar's button has a place for this, and both go with it.
      const isInstallFailed = next.phase === "error" && next.errorContext === "install" && snapshot?.phase !== "error";
      // snapshot is still the previous state here, so the toast comes once, on entering the error,
      // and a failure already there at the start makes none.
      if (snapshot && isInstallFailed) showToast(t("failed.install"), "danger");
      snapshot = next;
      hasFailed = false;
      whatsNew.onSnapshot(next);
      el.sidebarUpdateButton.hidden = !isReadyToInstall(next);
      renderPlace("settings");
    },
    onError(error) {
      console.error("The update service failed:", error);
      hasFailed = true;
      // The dialog is tried first and the toast stands in if it returns false, so the failure
      // isn't told twice.
      if (!whatsNew.reportUpdateError() && isReadyToInstall(snapshot)) showToast(t("new.failed"), "danger");
      renderPlace("settings");
    },
    onLater() {
      setSecondarySurface("none");
      render();
    },
  });

  el.sidebarUpdateButton.addEventListener("click", () => void controller.runAction("restart"));
  void controller.start();
  return () => updateSection({ snapshot, hasFailed, run: controller.runAction });
}

async function confirmForcedRestart(blockers: DesktopUpdateInstallBlocker[]): Promise<boolean> {
  const answer = await askInDialog({
    title: t("install-blocked"),
    text: t("install-blocked.detail"),
    content: html`<p class="plain-block">${blockerCopy(blockers)}</p>`,
    actions: [
      { answer: "restart", label: t("force-restart"), danger: true },
      { answer: "later", label: t("later") },
    ],
  });
  // Just the explicit "restart" counts as consent; any other result leaves the blocking work
  // alone.
  return answer === "restart";
}
