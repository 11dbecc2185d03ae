import { isMenuOpen } from "../../../controls/floating/menu.ts";
import { el } from "../../elements.ts";
import { locateSidebarWorkspace } from "../list/locate.ts";
import { createHoverCard } from "./hover-card.ts";
import { projectCard } from "./project-card.ts";
import { threadCard } from "./thread-card.ts";

/** Tells more of the thread or the project on which the pointer rests. Returns what draws the open card anew. */
export function startHoverCards(tree: HTMLElement): () => void {
  const threads = createHoverCard(el.threadHoverDetail, threadCard);
  const projects = createHoverCard(el.projectHoverDetail, projectCard);
  const hide = () => {
    threads.hide();
    projects.hide();
  };

  tree.addEventListener("pointerover", ({ target, relatedTarget }) => {
    const row = rowAt(target);
    if (row === rowAt(relatedTarget) || isMenuOpen()) return;
    if (row?.dataset.threadId) {
      projects.hide();
      threads.showSoon(row);
    } else if (row?.dataset.projectPath) {
      threads.hide();
      projects.show(row);
    } else {
      threads.hideSoon();
      projects.hideSoon();
    }
  });
  tree.addEventListener("pointerleave", () => {
    threads.hideSoon();
    projects.hideSoon();
  });
  el.threadHoverDetail.addEventListener("click", ({ target }) => {
    const link = target instanceof Element ? target.closest<HTMLElement>("[data-workspace-path]") : null;
    if (!link) return;
    hide();
    locateSidebarWorkspace(link.dataset.workspacePath!);
  });
  for (const use of ["pointerdown", "scroll", "wheel"]) tree.addEventListener(use, hide, { passive: true });
  return () => {
    threads.update();
    projects.update();
  };
}

/** The row whose name is pointed at; its small buttons have tooltips of their own. */
function rowAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? (target.closest(".row-main")?.parentElement ?? null) : null;
}
