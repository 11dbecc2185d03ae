/*
 * Drives the real picker in a browser with search functions made up here, and calls the material
 * return directly. The picker draws after awaited work, so the tests poll the list before they go
 * on. Each picker is settled by a key or a click, except in the second test, where it has to stay
 * open. The third test depends on its order of calls, because the returns already applied are
 * remembered in a set of the module.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PromptLibraryCase } from "../../../../shared/media/library.ts";
import type { DramaAsset, DramaMaterialOrigin } from "../../prompt-studio/studio/drama-studio.ts";
import { applyPromptCorvantaDramaMaterialReturn, type DramaMaterialReturn } from "./material-return.ts";
import { type InspirationPage, type InspirationSearch, openDramaInspirationPicker } from "./picker.ts";
import "../../../styles/page.css";

// The second test ends with its picker still open, so the page is emptied before the next one.
afterEach(() => document.body.replaceChildren());

/**
 * Thirty cases are more than one page of 24, so the first list is cut and the button for more
 * appears.
 */
const cases = Array.from(
  { length: 30 },
  (_, index) => ({ slug: `c${index}`, title: `Case ${index}`, promptFull: `Prompt ${index}` }) as PromptLibraryCase,
);
const target = { projectId: "rain", category: "video", label: "镜头 01" } as const;
/**
 * The total is counted before the cut to the limit; the picker compares it with the cases it got
 * to decide whether more can be shown.
 */
const find = async ({ query, limit }: InspirationSearch): Promise<InspirationPage> => {
  const matches = cases.filter(({ title }) => title.includes(query));
  return { cases: matches.slice(0, limit), total: matches.length };
};
const choices = () =>
  [...document.querySelectorAll("[data-inspiration-choice] b")].map(({ textContent }) => textContent);

test("the choice among all matches replaces the description, and Escape leaves it as it is", async () => {
  const outer = vi.fn();
  // Hears Escape only if the key press gets out of the dialog to the body.
  document.body.addEventListener("keydown", outer, { once: true });
  const cancelled = openDramaInspirationPicker(target, find);
  await userEvent.keyboard("{Escape}");
  expect(await cancelled).toBeNull();
  expect(outer).not.toHaveBeenCalled();

  const chosen = openDramaInspirationPicker(target, find);
  await expect.poll(choices).toHaveLength(24);
  await page.getByRole("button", { name: "查看更多" }).click();
  await expect.poll(choices).toHaveLength(30);
  // Matches "Case 2" itself and "Case 20" to "Case 29", which makes 11.
  await userEvent.type(page.getByRole("searchbox"), "Case 2");
  await expect.poll(choices).toHaveLength(11);
  await page.getByRole("button", { name: /^Case 27/ }).click();
  expect(await chosen).toBe("Prompt 27");
});

test("an answer to an older search is dropped, and an unreadable description leaves the picker open", async () => {
  const slow = Promise.withResolvers<InspirationPage>();
  const unreadable = { ...cases[1]!, promptFull: "" };
  void openDramaInspirationPicker(target, ({ query }) =>
    query === "" ? slow.promise : Promise.resolve({ cases: [unreadable], total: 1 }),
  );
  await userEvent.keyboard("x");
  await expect.poll(choices).toEqual(["Case 1"]);
  // The first search answers after the second one has been drawn. If its answer were taken, the
  // list would grow to 30 cases.
  slow.resolve({ cases, total: 30 });
  await slow.promise;
  vi.spyOn(console, "warn").mockReturnValue();
  await page.getByRole("button", { name: /^Case 1/ }).click();
  await expect.element(page.getByRole("status")).toHaveTextContent("灵感读取失败，请重试。");
  expect(choices()).toEqual(["Case 1"]);
});

test("a picture returns to a draft once, unless the draft refused it", () => {
  const origin: DramaMaterialOrigin = { draftId: "draft", kind: "character" };
  const asset = { id: "girl@1", kind: "character" } as DramaAsset;
  const apply = vi.fn((): boolean => true);
  const request = { origin, asset, apply };
  const give = (members: Partial<DramaMaterialReturn> = {}) =>
    applyPromptCorvantaDramaMaterialReturn({ ...request, ...members });
  // The refusal comes first and uses the same draft and asset as the calls that follow: a refused
  // picture must not count as returned.
  expect(give({ apply: () => false })).toBe(false);
  expect(give({ outcome: "cancelled" })).toBe(false);
  expect(give({ asset: { ...asset, kind: "scene" } })).toBe(false);
  expect([give(), give()]).toEqual([true, false]);
  expect(give({ origin: { ...origin, draftId: "another" } })).toBe(true);
  // The calls that got through are the first plain one and the one for another draft. The refusal
  // used its own function, and the others returned before applying.
  expect(apply).toHaveBeenCalledTimes(2);
});
