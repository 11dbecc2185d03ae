import {
  DOCUMENTATION_PAGES,
  type DocumentationPageResult,
  documentationAddress,
  isDocumentationPage,
} from "../../../shared/window/documentation-pages.ts";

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
    const { ok, redirected, headers, body } = response;
    const mediaType = headers.get("content-type")?.split(";")[0]?.trim().toLowerCase();
    if (!ok || redirected || mediaType !== "text/html" || Number(headers.get("content-length")) > maxBytes) return null;

    const decoder = new TextDecoder();
    let text = "";
    let bytes = 0;
    // The pipe cancels the body as soon as the signal aborts.
    for await (const chunk of body?.pipeThrough(new TransformStream<Uint8Array, Uint8Array>(), { signal }) ?? []) {
      bytes += chunk.byteLength;
      if (bytes > maxBytes) return null;
      text += decoder.decode(chunk, { stream: true });
    }
    text += decoder.decode();
    return text.trim() ? text : null;
  }

  return {
    async load(page) {
      if (!isDocumentationPage(page)) throw new TypeError("Invalid documentation page");
      const url = documentationAddress(page);
      const request = new AbortController();
      const deadline = Promise.withResolvers<never>();
      const timer = setTimeout(() => deadline.reject(new Error("Documentation deadline exceeded")), timeoutMs);
      const html = await Promise.race([fetchPage(url, request.signal), deadline.promise]).catch(() => null);
      clearTimeout(timer);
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
