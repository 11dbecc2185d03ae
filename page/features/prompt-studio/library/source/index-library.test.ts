/*
 * Checks the one-document library with canned responses passed in as its fetcher, so that neither
 * a server nor a browser is needed.
 */
import { expect, test } from "vitest";
import shipped from "../../../../../resources/prompt-library/library.json" with { type: "json" };
import { DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE } from "../model/filters.ts";
import { createIndexLibrary } from "./index-library.ts";

test("a library in one document is searched as it says, and a refusal names its status", async () => {
  const index = { cases: shipped.cases, librarySource: "baseline", librarySourceReason: "manifest-http" };
  const library = createIndexLibrary({ fetcher: async () => Response.json(index) });
  expect(await library.initialize()).toMatchObject({ source: "baseline", sourceReason: "manifest-http" });
  const view = await library.query({ ...DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE, media: "video" });
  // Media is the one change from the default state, so the filtered total must equal the count of
  // videos.
  expect(view.totalFiltered).toBe(view.counts.video);
  // The unknown slug is dropped without an error: two slugs give one case.
  expect(await library.resolve(["gone", shipped.cases[0]!.slug])).toMatchObject([{ title: shipped.cases[0]!.title }]);

  const refused = createIndexLibrary({ fetcher: async () => new Response("", { status: 502 }) });
  await expect(refused.initialize()).rejects.toThrow("Failed to fetch prompt library index: 502");
});
