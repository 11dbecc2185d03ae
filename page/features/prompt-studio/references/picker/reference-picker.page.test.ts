/*
 * Runs the reference dialog in a real browser and checks paging, the choice of favourites, and a
 * refused addition that is repeated. The open() helper supplies harmless defaults, which each test
 * overrides where it needs to. The buttons are found by their Chinese labels, so a change to those
 * texts has to be made here too.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PromptCorvantaCharacter } from "../../../../../shared/media/characters/catalog.ts";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { PROMPT_CORVANTA_BROWSABLE_CHARACTERS } from "../../characters/character-catalogue.ts";
import { openPromptCorvantaReferencePicker, type ReferencePickerOptions } from "./reference-picker.ts";
import "../../../../styles/page.css";

afterEach(() => document.body.replaceChildren());

/**
 * Sixty copies of one character that differ in id, slug and name: enough for several pages of 13.
 */
const characters = Array.from(
  { length: 60 },
  (_, index): PromptCorvantaCharacter => ({
    ...PROMPT_CORVANTA_BROWSABLE_CHARACTERS[0]!,
    id: `C${index}`,
    slug: `c${index}`,
    name: `Character ${index}`,
  }),
);

const open = (options: Partial<ReferencePickerOptions> = {}) =>
  openPromptCorvantaReferencePicker({
    initialTab: "characters",
    targetMedia: "image",
    characters,
    favoriteSlugs: [],
    imageCases: [],
    loading: false,
    loadFailed: false,
    retry() {},
    onSelect: async () => true,
    onClose() {},
    ...options,
  });

const cards = () => document.querySelectorAll(".reference-picker-card").length;
const list = () => document.querySelector(".reference-picker-list")!;

test("cards are added as the user comes near the end, and newer data doesn't move them", async () => {
  const picker = open();
  // More than one page without any scrolling: the button for more is near enough to the view to
  // add cards by itself.
  await expect.poll(cards).toBeGreaterThan(13);
  expect(cards()).toBeLessThan(60);
  // Scrolls as far as the list goes and then counts. Each poll scrolls again, because newly added
  // cards push the end further away.
  const scrollOn = () => {
    list().scrollTo(0, 1e6);
    return cards();
  };
  await expect.poll(scrollOn).toBe(60);
  const place = list().scrollTop;
  picker.refresh({ loading: false });
  // A refresh keeps both the number of cards and the scroll position.
  expect([cards(), list().scrollTop]).toEqual([60, place]);

  await userEvent.type(page.getByRole("searchbox"), "Character 4");
  // "Character 4" and "Character 40" to "Character 49" make 11, which fit on the first page.
  await expect.poll(cards).toBe(11);
  expect(list().scrollTop).toBe(0);
});

test("favourites are characters and pictures, never films", () => {
  const favourite = (slug: string, mediaType: "image" | "video") =>
    ({ slug, mediaType, title: slug, mediaUrl: "", posterUrl: null }) as PromptLibraryCase;
  open({
    initialTab: "favorites",
    favoriteSlugs: ["film", "poster", "c7"],
    imageCases: [favourite("film", "video"), favourite("poster", "image"), favourite("other", "image")],
  });
  // The film is dropped for its type and "other" because it isn't a favourite. The character
  // precedes the poster although its slug comes last.
  expect([...document.querySelectorAll(".reference-picker-card .title")].map((title) => title.textContent)).toEqual([
    "Character 7",
    "poster",
  ]);
});

test("a refused choice says so and can be repeated; Escape closes the dialog while it adds", async () => {
  // Promises settled by hand hold each addition open for as long as the test needs to look at the
  // dialog.
  const [refused, added] = [Promise.withResolvers<boolean>(), Promise.withResolvers<boolean>()];
  const onSelect = vi.fn().mockReturnValueOnce(refused.promise).mockReturnValueOnce(added.promise);
  const onClose = vi.fn();
  open({ onSelect, onClose });
  await userEvent.click(page.getByRole("button", { name: "选择Character 2", exact: true }));
  await userEvent.click(page.getByRole("button", { name: "添加参考图" }));
  await expect.element(page.getByRole("button", { name: "选择Character 3", exact: true })).toBeDisabled();
  refused.resolve(false);
  await expect.element(page.getByRole("status")).toHaveTextContent("未添加参考图，请查看提示后重试。");

  // The add button still has the focus from the click, so Enter presses it again. The second call
  // gets the same picture, which shows that a refusal keeps the choice.
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => onSelect.mock.calls).toEqual(Array(2).fill([{ kind: "character", characterId: "C2" }]));
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => onClose.mock.calls.length).toBe(1);
  added.resolve(true);
  await added.promise;
  // The late success closes a dialog that is already closed, which must not report a second
  // closing.
  expect([document.querySelector("dialog"), onClose.mock.calls.length]).toEqual([null, 1]);
});
