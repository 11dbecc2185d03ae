// What stands around the composer while a thread has nothing to show.
import { render as draw, html, nothing } from "lit-html";
import { displayNameForPath } from "../../../shared/paths.ts";
import { folderName } from "../../controls/content/folder-name.ts";
import { hasShownMessages } from "../../conversation/turn/viewed-turns.ts";
import { el } from "../../shell/elements.ts";
import { brandMark } from "../../shell/places/brand-mark.ts";
import { activeWorkspacePath } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import { handleOpenWorkspace } from "../../shell/threads/workspaces.ts";
import { hasWaitingPrompts } from "../../shell/turns/queue/queue-card.ts";
import { t } from "./texts.ts";
import { setWorkspaceChooserOpen } from "./workspace-chooser.ts";

export function renderWelcomeSurface(): void {
  // Waiting prompts count as content too, so the welcome goes away before the first message is
  // shown.
  const isEmpty = !hasShownMessages() && !hasWaitingPrompts();
  el.viewWorkbench.classList.toggle("is-empty-thread", isEmpty);
  el.welcomeSurface.hidden = !isEmpty;
  if (isEmpty) draw(html`${brandMark()}<h2>${t("question")}</h2>`, el.welcomeSurface);
  // A pending thread has the project picker for this purpose, and without a path there is no
  // folder to name on the button.
  el.composerWorkspace.hidden = !isEmpty || state.welcomeThreadPending || activeWorkspacePath() === "";
  // Runs after the line above, whose result it reads. A hidden button keeps its old content and is
  // drawn afresh when it is shown again.
  if (!el.composerWorkspace.hidden) draw(workspaceButton(activeWorkspacePath()), el.composerWorkspace);
}

function workspaceButton(path: string) {
  return html`<button
    type="button"
    class="button quiet small"
    aria-haspopup="dialog"
    data-tooltip=${path}
    @click=${() => setWorkspaceChooserOpen(true)}
  >
    <i class="ti ti-folder" aria-hidden="true"></i>${folderName(displayNameForPath(path))}
  </button>`;
}

/** Asks for a folder while there is none in which a prompt could work. */
export function renderThreadZone(): void {
  const { bootstrap, welcomeThreadPending, welcomeProjectSelectionPath } = state;
  // Only a pending thread may count on a selected or default folder; an empty selection falls
  // through to the default. For any other thread this is false, and the active project alone
  // decides.
  const chosen = welcomeThreadPending && (welcomeProjectSelectionPath || bootstrap?.defaultWorkspacePath);
  // Drawing nothing removes a card left from an earlier call, so this has to run even when a
  // folder is known.
  draw(
    bootstrap?.activeProject.path || chosen
      ? nothing
      : html`<section class="onboarding-card">
          <div>
            <small>${t("workspace")}</small>
            <h2>${t("chooseWorkspace")}</h2>
            <p>${t("workspaceGuidance")}</p>
          </div>
          <button type="button" class="button primary" data-open-workspace-cta @click=${handleOpenWorkspace}>
            ${t("openWorkspace")}
          </button>
        </section>`,
    el.threadZone,
  );
}
