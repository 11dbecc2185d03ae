import type { CDPSession, Page } from "playwright-core";

/**
 * A browser lets only the page hold its window open. While `onAttempt` is set the page objects to being left, and the
 * browser's own question is answered here: a reload goes through, and a close is called off and reported.
 */
export class CloseGuard {
  readonly #page: Page;
  #onAttempt: (() => void) | null = null;
  #isNavigating = false;

  constructor(page: Page) {
    this.#page = page;
    page.on("domcontentloaded", () => this.#onAttempt && this.#tellPage());
    page.on("dialog", async (dialog) => {
      const isLeaving = dialog.type() === "beforeunload";
      const onAttempt = isLeaving && !this.#isNavigating ? this.#onAttempt : null;
      // Fails when the user or the end of the page has closed it first.
      await (isLeaving && !onAttempt ? dialog.accept() : dialog.dismiss()).catch(() => {});
      onAttempt?.();
    });
  }

  async followNavigations(devtools: CDPSession, topFrameId: string): Promise<void> {
    const mark =
      (isNavigating: boolean) =>
      ({ frameId }: { frameId: string }) => {
        if (frameId === topFrameId) this.#isNavigating = isNavigating;
      };
    devtools.on("Page.frameRequestedNavigation", mark(true));
    devtools.on("Page.frameStartedNavigating", mark(true));
    devtools.on("Page.frameStoppedLoading", mark(false));
    await devtools.send("Page.enable");
  }

  set(onAttempt: (() => void) | null): void {
    this.#onAttempt = onAttempt;
    this.#tellPage();
  }

  #tellPage(): void {
    const handler = this.#onAttempt ? "(event) => event.preventDefault()" : "null";
    // A page that is being replaced is told again when the next one is there.
    this.#page.evaluate(`void (onbeforeunload = ${handler})`).catch(() => {});
  }
}
