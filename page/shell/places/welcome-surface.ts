/*
 * Draws the start of a thread while no messages are shown, and hides itself otherwise. Before the
 * thread exists, the path comes from the user's choice or the default folder, and buttons offer to
 * start there or open another folder. Afterwards the path is that of the session and the buttons
 * are gone.
 */
import { render as draw, html } from "lit-html";
import { displayNameForPath } from "../../../shared/paths.ts";
import { hasShownMessages } from "../../conversation/turn/viewed-turns.ts";
import { t } from "../../texts/shell-texts.ts";
import { el } from "../elements.ts";
import { activeWorkspacePath } from "../selectors.ts";
import { state } from "../state.ts";
import { handleOpenWorkspace, handleSelectRecentProject } from "../threads/workspaces.ts";
import { brandMark } from "./brand-mark.ts";

/** Where a thread starts: names the folder in which it will work and, until it exists, offers another one. */
export function drawWelcomeSurface(): void {
  // The hidden flag is set on every pass, but the content is built only when it can be seen.
  el.welcomeSurface.hidden = hasShownMessages();
  if (el.welcomeSurface.hidden) return;
  // With a path, the start button is the primary one; without it, that button is left out and
  // opening a folder becomes primary.
  const path = state.welcomeThreadPending ? chosenWorkspacePath() : activeWorkspacePath();
  draw(
    html`${brandMark()}
      <h2>${t("welcome.question")}</h2>
      <p>${path ? t("welcome.workspace") : t("workspaceGuidance")}</p>
      ${
        path &&
        html`<div class="welcome-workspace" data-tooltip=${path}>
          <i class="ti ti-folder" aria-hidden="true"></i><span>${displayNameForPath(path)}</span>
        </div>`
      }
      ${
        state.welcomeThreadPending
          ? html`<div class="welcome-actions">
              ${
                path &&
                html`<button type="button" class="button primary" @click=${() => handleSelectRecentProject(path)}>
                  ${t("welcome.start")}
                </button>`
              }
              <button type="button" class="button ${path ? "" : "primary"}" @click=${handleOpenWorkspace}>
                ${path ? t("welcome.otherFolder") : t("openWorkspace")}
              </button>
            </div>`
          : null
      }`,
    el.welcomeSurface,
  );
}

/**
 * `||` lets an empty selection fall through to the default folder. With neither, the result is an
 * empty string, which drops the folder box.
 */
const chosenWorkspacePath = (): string =>
  state.welcomeProjectSelectionPath || (state.bootstrap?.defaultWorkspacePath ?? "");
