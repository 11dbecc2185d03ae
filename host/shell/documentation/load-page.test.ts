/*
 * Checks which answers count as a page, how a stalled body ends, and that the shipped files cover
 * the whole table in both languages. The first tests feed one ready-made response to the service
 * under a limit of six bytes.
 */
import { expect, test, vi } from "vitest";
import { DOCUMENTATION_PAGES } from "../../../shared/window/documentation-pages.ts";
import { createDocumentationService } from "./load-page.ts";
import { createShippedDocumentation } from "./shipped-pages.ts";

/**
 * Mixed case and a parameter, so that each accepted page also shows that the media type is
 * normalised.
 */
const htmlType = { "content-type": "Text/HTML; charset=utf-8" };
const load = (response: Response, page = "faq") =>
  createDocumentationService({ fetchImpl: async () => response, maxBytes: 6, timeoutMs: 2_000 }).load(page);

// The limit counts bytes, not characters: the two Chinese characters take three bytes each in
// UTF-8, exactly six, and the exclamation mark makes seven.
test.each([
  ["a page of exactly the limit", "帮助", { headers: htmlType }, "帮助"],
  ["one byte more", "帮助!", { headers: htmlType }, null],
  ["a declared length above the limit", "ok", { headers: { ...htmlType, "content-length": "7" } }, null],
  ["another media type", "ok", { headers: { "content-type": "application/xhtml+xml" } }, null],
  ["a redirect", "ok", { headers: htmlType, status: 302 }, null],
  ["white space", " \n", { headers: htmlType }, null],
])("%s", async (_, body, init, html) => {
  expect(await load(new Response(body, init))).toMatchObject({ status: html ? "ready" : "unavailable", html });
});

test("a body that stalls ends at the deadline and is cancelled", async () => {
  const cancel = vi.fn();
  // This stream never delivers anything, so only the two-second deadline can end the load.
  expect((await load(new Response(new ReadableStream({ cancel }), { headers: htmlType }))).status).toBe("unavailable");
  // Polled, since the cancelling may follow after load has already answered.
  await expect.poll(() => cancel).toHaveBeenCalled();
});

test("a key that names no page is refused", async () => {
  // Every plain object inherits "constructor", so a careless lookup in the table would find it.
  await expect(load(new Response(""), "constructor")).rejects.toThrow("Invalid documentation page");
});

test.each(["zh-CN", "en-US"] as const)("every page of the table ships in %s", async (language) => {
  // The folder is relative, so the tests must run from the folder that holds "resources".
  const fetchImpl = createShippedDocumentation("resources/documentation", () => language);
  const service = createDocumentationService({ fetchImpl });
  for (const page of Object.keys(DOCUMENTATION_PAGES))
    expect(await service.load(page)).toMatchObject({ page, status: "ready" });
});
