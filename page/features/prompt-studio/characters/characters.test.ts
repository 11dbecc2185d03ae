/*
 * Checks how characters are filtered and paged, how favourites treat duplicates, and how a
 * character's picture gets into an image task. The first two are plain function calls; the last
 * runs against a studio fixture whose API is mocked, so a reply can be delayed or refused. Those
 * tests depend on order, because which task is selected while a picture is being prepared decides
 * the outcome.
 */
import { expect, test, vi } from "vitest";
import { PROMPT_CORVANTA_CHARACTERS } from "../../../../shared/media/characters/catalog.ts";
import { generateAction } from "../generation/generate-button.ts";
import { createPicturesStudio, references } from "../references/pictures.fixture.ts";
import {
  characterLibraryPage,
  NO_CHARACTER_FILTERS,
  PROMPT_CORVANTA_BROWSABLE_CHARACTERS,
} from "./character-catalogue.ts";
import {
  normalizePromptCorvantaCharacterFavorites,
  togglePromptCorvantaCharacterFavorite,
} from "./character-favourites.ts";
import { usePromptCorvantaCharacterImage } from "./use-character.ts";

const [original, other] = PROMPT_CORVANTA_BROWSABLE_CHARACTERS;
/**
 * Ages run from 0 to 48 and the last character has none, so an age range must leave it out. Odd
 * numbers are "女".
 */
const many = Array.from({ length: 50 }, (_, index) => ({
  ...original!,
  name: `Character ${index}`,
  gender: index % 2 ? "女" : "男",
  age: index === 49 ? null : index,
}));

// Expected are total, page, pages and item count. Pages hold 24 and are cumulative: page 9 is
// clamped to 3 and shows all 50. "20-30" includes both ends, hence 11, of which 21, 23, 25, 27 and
// 29 are "女". The trimmed, case-blind query finds 4 and 40 to 49.
test.each([
  [{}, 1, [50, 1, 3, 24]],
  [{}, 0, [50, 1, 3, 24]],
  [{}, 9, [50, 3, 3, 50]],
  [{ age: "20-30" }, 1, [11, 1, 1, 11]],
  [{ age: "20-30", gender: "女" }, 1, [5, 1, 1, 5]],
  [{ query: " CHARACTER 4 " }, 1, [11, 1, 1, 11]],
  [{ occupation: "船长" }, 2, [0, 1, 1, 0]],
])("the characters for %j, page %i", (filters, page, expected) => {
  const answer = characterLibraryPage(many, { ...NO_CHARACTER_FILTERS, query: "", ...filters }, page);
  expect([answer.total, answer.page, answer.pages, answer.items.length]).toEqual(expected);
});

test("a favourite stored for a duplicate counts for the character that it duplicates", () => {
  const bySlug = (id: string) => PROMPT_CORVANTA_CHARACTERS.find((character) => character.id === id)!.slug;
  const [duplicate, canonical] = [bySlug("ACTOR_000121"), bySlug("ACTOR_000039")];
  expect(normalizePromptCorvantaCharacterFavorites(["a-case", duplicate, canonical])).toEqual(["a-case", canonical]);
  // Toggling by the canonical id removes the favourite although the duplicate's slug is what was
  // stored.
  expect(togglePromptCorvantaCharacterFavorite([duplicate, other!.slug], "ACTOR_000039")).toEqual([other!.slug]);
  expect(togglePromptCorvantaCharacterFavorite([other!.slug], "ACTOR_000122")).toEqual([other!.slug, canonical]);
  // An unknown id leaves the list as it is, without even replacing the duplicate's slug.
  expect(togglePromptCorvantaCharacterFavorite([duplicate], "ACTOR_999999")).toEqual([duplicate]);
});

test("a character becomes a reference once, and never of a task that the user has chosen meanwhile", async () => {
  // The id is echoed because a picture that answers with another character's id is discarded.
  const prepare = vi.fn(async ({ characterId }: { characterId: string }) => ({
    characterId,
    path: `/cache/${characterId}.jpg`,
    name: "A",
    mimeType: "image/jpeg" as const,
    sizeBytes: 9,
  }));
  const api = { materializePromptCorvantaCharacterReference: prepare };
  const studio = createPicturesStudio({ tasks: [{}, {}, { referenceImages: references(8) }], api });
  const [first, second, full] = studio.panelState.creator.tasks.map(({ id }) => id);
  const choose = (selectedTaskId = "") => {
    studio.panelState = { ...studio.panelState, creator: { ...studio.panelState.creator, selectedTaskId } };
  };
  // Not awaited, so that the selection changes while the picture is still being prepared.
  const late = usePromptCorvantaCharacterImage(studio, original!);
  choose(second);
  expect([await late, await usePromptCorvantaCharacterImage(studio, original!)]).toEqual([false, true]);
  // Two calls of prepare, for the late attempt and the second task; the repeat finds the reference
  // present and asks for nothing.
  expect([await usePromptCorvantaCharacterImage(studio, original!), prepare.mock.calls.length]).toEqual([true, 2]);
  choose(full);
  expect(await usePromptCorvantaCharacterImage(studio, other!)).toBe(false);
  choose(first);
  prepare.mockRejectedValueOnce(new Error("offline"));
  expect(await usePromptCorvantaCharacterImage(studio, other!)).toBe(false);
  expect(studio.panelState.creator.tasks.map(({ referenceImages }) => referenceImages.length)).toEqual([0, 1, 8]);
  // Five attempts give three notices: the late one and the repeat stay silent.
  expect(studio.notices).toEqual([
    "已添加角色参考图，可继续编辑后生成。",
    "最多支持 8 张参考图，请先移除一张。",
    "角色参考图暂时无法读取，请重试。",
  ]);
});

test("nothing is ordered while a character is still on its way into the task", async () => {
  const answer = Promise.withResolvers<never>();
  const api = { materializePromptCorvantaCharacterReference: () => answer.promise };
  const studio = createPicturesStudio({ tasks: [{ prompt: "A portrait" }], api });
  const adding = usePromptCorvantaCharacterImage(studio, original!);
  expect(generateAction(studio).isBusy).toBe(true);
  answer.reject(new Error("offline"));
  // Doesn't throw, since the rejection is caught and becomes a result of false.
  await adding;
  expect(generateAction(studio).isBusy).toBe(false);
});
