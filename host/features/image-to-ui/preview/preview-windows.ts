import { IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import type { HiddenPage, HiddenPages } from "../../../../shared/system/hidden-pages.ts";
import { isAllowedImageToUiPreviewRequest } from "./allowed-addresses.ts";

/** In an interactive window the user tries a page; a capture window is never seen. */
export type PreviewKind = "interactive" | "capture";

/** The windows of generated pages: at most one of each kind, so that a new one closes the one before. */
export class PreviewWindows {
  /** The plugin's folder, below which a page's file must lie. */
  readonly root: string;
  readonly #hiddenPages: HiddenPages;
  readonly #latest = new Map<PreviewKind, AbortController>();

  constructor(hiddenPages: HiddenPages, root: string) {
    this.#hiddenPages = hiddenPages;
    this.root = root;
  }

  /** The window also closes when the signal fires. */
  async createPreviewWindow(kind: PreviewKind, signal?: AbortSignal): Promise<HiddenPage> {
    this.#latest.get(kind)?.abort();
    const life = new AbortController();
    this.#latest.set(kind, life);
    const release = () => {
      if (this.#latest.get(kind) === life) this.#latest.delete(kind);
    };
    try {
      const page = await this.#hiddenPages.open({
        ...IMAGE_TO_UI_VIEWPORTS[0],
        allowsRequest: isAllowedImageToUiPreviewRequest,
        windowTitle: kind === "interactive" ? "Tessarin" : undefined,
        signal: signal ? AbortSignal.any([life.signal, signal]) : life.signal,
      });
      page.closed.on(release);
      return page;
    } catch (error) {
      release();
      throw error;
    }
  }
}
