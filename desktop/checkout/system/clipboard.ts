import type { Page } from "playwright-core";
import type { Clipboard } from "../../desktop-runtime.ts";

/** The clipboard by way of a page, to which the browser gives it only while the page itself has the focus. */
export function createClipboard(currentPage: () => Page | undefined): Clipboard {
  async function read(format: string): Promise<Uint8Array | undefined> {
    return currentPage()?.evaluate(async (wanted) => {
      const item = (await navigator.clipboard.read()).find(({ types }) => types.includes(wanted));
      return item && new Uint8Array(await (await item.getType(wanted)).arrayBuffer());
    }, format);
  }

  return {
    // The browser lists text, markup and pictures only; copied files reach the page with its paste event.
    async formats() {
      const formats = currentPage()?.evaluate(async () =>
        (await navigator.clipboard.read()).flatMap(({ types }) => types),
      );
      return (await formats) ?? [];
    },
    readBytes: async (format) => (await read(format)) ?? new Uint8Array(),
    readImage: () => read("image/png"),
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
