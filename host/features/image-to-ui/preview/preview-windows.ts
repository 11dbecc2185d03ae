import type { HiddenPages } from "../../../../shared/system/hidden-pages.ts";

/** The windows in which generated pages are tried and captured: at most one of each kind for the whole host. */
export class PreviewWindows {
  readonly hiddenPages: HiddenPages;
  /** The plugin's folder, below which a page file must lie. */
  readonly root: string;

  constructor(hiddenPages: HiddenPages, root: string) {
    this.hiddenPages = hiddenPages;
    this.root = root;
  }
}
