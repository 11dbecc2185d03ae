/**
 * Builds the empty frame of the workbench, appends it to the given root and returns its elements
 * for other code to fill, with the panel and the recipe drawer hidden at first.
 */
export interface VideoReelmarkPanelElements {
  panel: HTMLElement;
  content: HTMLElement;
  confirmationBar: HTMLElement;
  recipeDrawer: HTMLElement;
  previewDialog: HTMLDialogElement;
}

export function createVideoReelmarkPanelElements(root: HTMLElement): VideoReelmarkPanelElements {
  const create = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, members: Partial<HTMLElement>) =>
    Object.assign(document.createElement(tag), members);
  const panel = create("section", { className: "reelmark", hidden: true });
  const parts = {
    content: create("div", { className: "reelmark-content panel-body" }),
    confirmationBar: create("footer", { className: "reelmark-bar" }),
    recipeDrawer: create("aside", { className: "reelmark-recipe", hidden: true, ariaLabel: "Style recipe" }),
    previewDialog: create("dialog", { className: "dialog reelmark-fullscreen", ariaLabel: "Style preview" }),
  };
  // `Object.values` follows the order of the keys above, so reordering them moves the elements on
  // the page.
  panel.append(...Object.values(parts));
  root.append(panel);
  return { panel, ...parts };
}
