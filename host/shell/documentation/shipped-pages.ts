import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import {
  DOCUMENTATION_PAGES,
  documentationTitle,
  isDocumentationPage,
} from "../../../shared/window/documentation-pages.ts";

/**
 * Answers as a documentation site would, in the language that the window has at the time, from a folder that holds the
 * pages' one style sheet and the body of each page in a folder for each language.
 */
export function createShippedDocumentation(
  folder: string,
  language: () => Language,
): (address: string) => Promise<Response> {
  return async (address) => {
    const { pathname } = new URL(address);
    const page = Object.keys(DOCUMENTATION_PAGES)
      .filter(isDocumentationPage)
      .find((key) => DOCUMENTATION_PAGES[key].path === pathname);
    if (!page) return new Response("", { status: 404 });
    const shown = language();
    const [styles, body] = await Promise.all(
      ["documentation.css", join(shown, pathname)].map((file) => readFile(join(folder, file), "utf8")),
    );
    const head = `<meta charset="utf-8"><title>${documentationTitle(page, shown)}</title><style>${styles}</style>`;
    return new Response(`<!doctype html><html lang="${shown}"><head>${head}</head><body>${body}</body></html>`, {
      headers: { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" },
    });
  };
}
