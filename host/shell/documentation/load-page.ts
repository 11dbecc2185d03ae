/*
 * Loads one documentation page and says whether it can be shown. A known key becomes an address,
 * whose answer must be a direct, successful HTML response within the size limit and with some text
 * in it. Network errors, refused answers and the deadline all end as null, which load reports as
 * unavailable.
 */
import {
  DOCUMENTATION_PAGES,
  type DocumentationPageResult,
  documentationAddress,
  isDocumentationPage,
} from "../../../shared/window/documentation-pages.ts";
import { readCappedBody } from "../../core/http/read-body.ts";

export interface DocumentationServiceOptions {
  fetchImpl(address: string, init: RequestInit): Promise<Response>;
  timeoutMs?: number;
  maxBytes?: number;
}

export interface DocumentationService {
  /** Rejects only for a key that names no page; whatever else goes wrong makes the page unavailable. */
  load(page: unknown): Promise<DocumentationPageResult>;
}

export function createDocumentationService(options: DocumentationServiceOptions): DocumentationService {
  const { fetchImpl, timeoutMs = 8_000, maxBytes = 2 * 1024 * 1024 } = options;

  async function fetchPage(url: string, signal: AbortSignal): Promise<string | null> {
    const response = await fetchImpl(url, {
      credentials: "omit",
      redirect: "error",
      headers: { Accept: "text/html" },
      signal,
    });
    const { ok, redirected, headers } = response;
    // Parameters and letter case don't count: "Text/HTML; charset=utf-8" becomes "text/html".
    const mediaType = headers.get("content-type")?.split(";")[0]?.trim().toLowerCase();
    if (!ok || redirected || mediaType !== "text/html") return null;
    const bytes = await readCappedBody(response, maxBytes, signal);
    // Without bytes the text is empty, and like a blank page it ends as null.
    const text = bytes ? new TextDecoder().decode(bytes) : "";
    return text.trim() ? text : null;
  }

  return {
    async load(page) {
      if (!isDocumentationPage(page)) throw new TypeError("Invalid documentation page");
      const url = documentationAddress(page);
      const request = new AbortController();
      const deadline = Promise.withResolvers<never>();
      const timer = setTimeout(() => deadline.reject(new Error("Documentation deadline exceeded")), timeoutMs);
      // The race keeps the deadline even if fetchImpl ignores its signal. The catch turns a failed
      // fetch and a passed deadline alike into null.
      const html = await Promise.race([fetchPage(url, request.signal), deadline.promise]).catch(() => null);
      clearTimeout(timer);
      // After a deadline this stops the request that is still running; after a success the text
      // has already been read.
      request.abort();
      return {
        page,
        status: html === null ? "unavailable" : "ready",
        url,
        title: DOCUMENTATION_PAGES[page].title,
        html,
      };
    },
  };
}
