import type { Page } from "playwright-core";
import type { Clipboard } from "../desktop-runtime.ts";

/** The clipboard by way of a page, to which the browser gives it only while the page itself has the focus. */
export function createClipboard(currentPage: () => Page | undefined): Clipboard {
  return {
    async readText() {
      const text = currentPage()?.evaluate(() => {
        window.focus();
        return navigator.clipboard.readText();
      });
      return (await text) ?? "";
    },
    async writeText(text) {
      await currentPage()?.evaluate((written) => {
        window.focus();
        return navigator.clipboard.writeText(written);
      }, text);
    },
  };
}
