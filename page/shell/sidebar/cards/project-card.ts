/*
 * Draws the card beside a project's row: its name, a button to pin it, the number of its threads
 * and its path. It is drawn from the state of the moment, so a change shows only after the next
 * drawing.
 */
import { html, type TemplateResult } from "lit-html";
import { sameWorkspacePath } from "../../../../shared/paths.ts";
import { icon } from "../../../controls/icon.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { projectName } from "../arrange/projects.ts";
import { projectMeta } from "../marks-store.ts";
import { toggleProjectPin } from "../menus/context-menus.ts";
import { t } from "../texts.ts";

export function projectCard(row: HTMLElement): TemplateResult | null {
  const path = row.dataset.projectPath;
  // Null makes the hover card hide itself.
  if (!path) return null;
  // A project without the mark must give false, as aria-pressed needs a definite value.
  const isPinned = projectMeta(path).pinned === true;
  const pinLabel = isPinned ? t("project.card.unpin") : t("project.card.pin");
  const threads = state.bootstrap?.recentSessions ?? [];
  // Archived threads count as well, and so do those that the list leaves out.
  const count = threads.filter(({ workspacePath }) => sameWorkspacePath(workspacePath, path)).length;
  const togglePin = () => {
    toggleProjectPin(path);
    // Comes after the change, since it draws from the marks.
    render();
  };
  return html`<header>
      <h3>${projectName(path)}</h3>
      <button
        type="button"
        class="icon-button small"
        aria-pressed=${isPinned}
        aria-label=${pinLabel}
        data-tooltip=${pinLabel}
        @click=${togglePin}
      >
        <i class=${isPinned ? "ri-pushpin-fill" : "ri-pushpin-line"} aria-hidden="true"></i>
      </button>
    </header>
    <p class="fact">
      ${icon("messages")}
      ${count === 1 ? t("project.oneTask") : t("project.taskCount", { count })}
    </p>
    <p class="fact" data-tooltip=${path}>${icon("folder")}<span class="path"><bdi>${path}</bdi></span></p>
    <button type="button" class="fact" disabled>
      ${icon("pencil")}<span>${t("project.edit")}</span>
    </button>`;
}
