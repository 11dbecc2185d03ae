import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { DOCUMENTATION_PAGES } from "../../../shared/window/documentation-pages.ts";

/** Answers as a documentation site would, from a folder that holds the body of each page and their one style sheet. */
export function createShippedDocumentation(folder: string): (address: string) => Promise<Response> {
  return async (address) => {
    const { pathname } = new URL(address);
    const page = Object.values(DOCUMENTATION_PAGES).find(({ path }) => path === pathname);
    if (!page) return new Response("", { status: 404 });
    const [styles, body] = await Promise.all(
      ["documentation.css", page.path].map((file) => readFile(join(folder, file), "utf8")),
    );
    const head = `<meta charset="utf-8"><title>${page.title}</title><style>${styles}</style>`;
    return new Response(`<!doctype html><html lang="zh-CN"><head>${head}</head><body>${body}</body></html>`, {
      headers: { "content-type": "text/html; charset=utf-8" },
    });
  };
}
