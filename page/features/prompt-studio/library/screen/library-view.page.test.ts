/*
 * Runs the library screen in a real browser against a studio fixture and a source held in memory,
 * and checks what the user sees there. A test opens the library through one helper, then changes
 * the studio's state or acts on the page, and polls until the drawing has caught up. Polling is
 * needed because answers, layout and scroll events arrive later than the call that causes them.
 * The texts are compared in Chinese. The screen is shared with the clean-up after each test, so a
 * test opens one library at a time.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { createImagePicturesState } from "../../references/pictures-state.ts";
import { createTestImageStudio } from "../../revision/image-studio.fixture.ts";
import { updateLibrary } from "../../studio/image-studio.ts";
import { exploreLibrary, prepareExploreLibrary } from "../model/explore-view.ts";
import type { PromptCorvantaLibraryView } from "../model/filters.ts";
import type { LibrarySource } from "../source/library-source.ts";
import "../../../../styles/page.css";
import { handlePromptCorvantaCaseAction } from "./case-action.ts";
import {
  createPromptLibrary,
  ensurePromptCorvantaLibraryLoaded,
  openPromptCorvantaLibraryAtCase,
  promptLibraryExploreState,
  resolvePromptLibraryCases,
} from "./library-state.ts";
import { selectPromptCorvantaLibraryTab } from "./library-tabs.ts";
import { createLibraryScreen, type LibraryScreen } from "./library-view.ts";

/**
 * Carried in the address itself, so that a card has a picture without a request.
 */
const pixel = "data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==";

/**
 * Heat falls as the number rises, from 1000 for case 0 to 401 for case 599, which gives a sort by
 * heat a fixed order. The changes are spread last and win over the defaults.
 */
const caseOf = (number: number, changes: Partial<PromptLibraryCase> = {}): PromptLibraryCase => ({
  slug: `case-${number}`,
  title: `Case ${number}`,
  summary: "",
  category: "image",
  categoryLabel: "Image",
  mediaType: "image",
  mediaUrl: pixel,
  posterUrl: null,
  creator: "@@maker",
  source: "",
  sourceUrl: "",
  promptFull: `Prompt ${number}`,
  costLabel: "",
  costBand: "low",
  evidenceLevel: "",
  stabilityScore: 0,
  sourceHeatScore: 1000 - number,
  sourceInteractionCount: null,
  sourceLikeCount: null,
  sourcePublishedAt: null,
  recommendedModels: [],
  tags: [],
  taxonomy: { useCases: [], styles: [], subjects: [] },
  ...changes,
});

const cases = Array.from({ length: 600 }, (_, number) => caseOf(number));

/**
 * Answers from the 600 cases with the real filter code. Slugs that no case has are left out of the
 * answer to resolve, without an error. A test replaces single members to hold back or refuse an
 * answer.
 */
function sourceOf(members: Partial<LibrarySource> = {}): LibrarySource {
  const library = prepareExploreLibrary(cases);
  return {
    // The start holds cases 0 to 39 while the counts cover all 600, so a later one such as case
    // 590 has to be resolved first.
    initialize: async () => ({ cases: cases.slice(0, 40), counts: library.counts, source: "remote" }),
    query: async (state) => exploreLibrary(library, state),
    resolve: async (slugs) => cases.filter(({ slug }) => slugs.includes(slug)),
    prefetchIndex() {},
    ...members,
  };
}

let screen: LibraryScreen | undefined;

// The screen is hidden while its elements are still in the page; emptying the body then also
// removes what was added beside the view. There is no screen if opening failed early.
afterEach(() => {
  screen?.hide();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

/**
 * The order matters: the screen takes its scroller from the studio's elements, so these are set
 * before it is created, and it must be the studio's renderer before loading starts. The view has a
 * fixed size because the number of cards and their places depend on the layout.
 */
async function openLibrary(source: Partial<LibrarySource> = {}) {
  const studio = createTestImageStudio();
  const view = Object.assign(document.createElement("div"), { className: "library-view" });
  Object.assign(view.style, { width: "1000px", height: "600px" });
  document.body.replaceChildren(view);
  const library = createPromptLibrary(sourceOf(source));
  Object.assign(studio, createImagePicturesState(), { library, elements: { libraryView: view } });
  updateLibrary(studio, { sortMode: "hot" });
  screen = createLibraryScreen(studio);
  // The screen's render takes no argument, so the flag in studio.render(false) has no effect on it
  // here.
  studio.render = screen.render;
  await ensurePromptCorvantaLibraryLoaded(studio);
  // Counts direct children of the feed, so cards in the featured rail aren't included. It reads
  // the page anew at each call because scrolling exchanges the cards.
  const cards = () => [...view.querySelectorAll<HTMLElement>(".explore-feed > .picture-card")];
  await expect.poll(cards).not.toHaveLength(0);
  return { studio, view, cards };
}

const topOf = (element: Element) => element.getBoundingClientRect().top;

test("however far the user scrolls, few cards are in the page, and the one in focus stays the same element", async () => {
  const { view, cards } = await openLibrary();
  const first = view.querySelector<HTMLElement>("[data-slug=case-8] .card-open")!;
  // Without preventScroll the focus itself could move the view.
  first.focus({ preventScroll: true });
  view.scrollTop = 1200;
  await expect.poll(() => view.querySelector("[data-slug=case-15]")).not.toBeNull();
  // Compares identity: a card drawn anew for the same case would have lost the focus.
  expect(document.activeElement).toBe(first);

  for (const wanted of [100, 200, 300]) {
    // Scrolls inside the poll, because each batch makes the feed higher and moves its end further
    // down. The logical count passes 100, 200 and 300, while the elements in the page stay below
    // 60.
    await expect
      .poll(() => {
        view.scrollTop = view.scrollHeight;
        return Number(view.querySelector<HTMLElement>(".explore-feed")!.dataset.promptExploreLogicalCount);
      })
      .toBeGreaterThan(wanted);
    expect(cards().length).toBeLessThan(60);
  }
});

test("in a window of another width the card that the user looks at stays where it is", async () => {
  const { studio, view } = await openLibrary();
  view.scrollTop = 1200;
  // The anchor names the card to hold on to, and is set once the scroll event has been handled.
  await expect.poll(() => studio.panelState.library.anchor).not.toBeNull();
  const card = view.querySelector(`[data-slug=${studio.panelState.library.anchor!.slug}]`)!;
  // Measured from the top of the view, so that a shift of the whole view wouldn't count.
  const place = () => topOf(card) - topOf(view);
  const [before, width] = [place(), card.clientWidth];
  view.style.width = "700px";
  // Waits for the new layout; before it, the place would be unchanged and the next check would
  // pass without proving anything.
  await expect.poll(() => card.clientWidth).not.toBe(width);
  await expect.poll(() => Math.abs(place() - before)).toBeLessThan(2);
});

test("a drawing in the background leaves a half typed search alone", async () => {
  const { studio, view } = await openLibrary();
  const field = view.querySelector<HTMLInputElement>("[type=search]")!;
  await userEvent.type(field, "Case 59");
  // The typed words aren't in the state yet, so a draw that wrote the state's query into the field
  // would erase them.
  studio.render(false);
  expect(field.value).toBe("Case 59");
  await userEvent.keyboard("{Enter}");
  // Eleven titles contain "Case 59": case 59 itself and the ten from 590 to 599.
  await expect.poll(() => view.querySelector(".feed-head small")?.textContent).toBe("11 个作品");
});

test("each tab keeps its place, and a filter that the other media lacks falls back", async () => {
  const { studio, view } = await openLibrary();
  view.scrollTop = 700;
  await expect.poll(() => studio.panelState.library.scrollTop).toBe(700);
  updateLibrary(studio, { filters: { ...studio.panelState.library.filters, useCase: "app-web-design" } });
  selectPromptCorvantaLibraryTab(studio, "video");
  // The video tab has no place of its own yet, so it starts at 0 instead of taking over the 700 of
  // the images.
  expect(studio.panelState.library).toMatchObject({ scrollTop: 0, filters: { category: "video", useCase: "all" } });
  updateLibrary(studio, { activeTab: "characters" });
  selectPromptCorvantaLibraryTab(studio, "image");
  // Written by hand, so that the 40 expected below can come from this map alone and not from a
  // scroll.
  studio.panelState.library.tabScroll.set("video", 40);
  selectPromptCorvantaLibraryTab(studio, "video");
  expect(studio.panelState.library.scrollTop).toBe(40);
});

test("a search that no case of the chosen model matches is answered from all models", async () => {
  // Case 2 names no model, so the model filter leaves case 1 alone.
  const library = prepareExploreLibrary([caseOf(1, { recommendedModels: ["GPT Image 2"] }), caseOf(2)]);
  const { studio, view, cards } = await openLibrary({ query: async (state) => exploreLibrary(library, state) });
  const filter = (change: object) => {
    updateLibrary(studio, { filters: { ...studio.panelState.library.filters, ...change } });
    studio.render(false);
  };
  filter({ model: "GPT Image 2" });
  await expect.poll(() => cards().map(({ dataset }) => dataset.slug)).toEqual(["case-1"]);
  // No case has both this model and these words. Case 2 can appear only if the model is given up.
  filter({ query: "Case 2" });
  await expect.poll(() => view.querySelector("[data-slug=case-2]")).not.toBeNull();
});

test("a failed question can be asked again, and a late answer to an older one changes nothing", async () => {
  const answers: PromiseWithResolvers<PromptCorvantaLibraryView>[] = [];
  const library = prepareExploreLibrary(cases);
  // Answers flow freely while the library opens, since the helper waits for cards; afterwards each
  // question is parked until the test settles it.
  let isHeld = false;
  const { studio, view } = await openLibrary({
    async query(state) {
      if (!isHeld) return exploreLibrary(library, state);
      answers.push(Promise.withResolvers());
      return answers.at(-1)!.promise;
    },
  });
  isHeld = true;
  const search = (query: string) => {
    updateLibrary(studio, { filters: { ...studio.panelState.library.filters, query } });
    studio.render(false);
  };
  search("Case 1");
  search("Case 2");
  // The older question is answered after the newer one was asked, with the result that it would
  // have had. The index works because a draw asks its question before it returns.
  answers[0]!.resolve(exploreLibrary(library, { ...promptLibraryExploreState(studio), query: "Case 1" }));
  answers[1]!.reject(new Error("offline"));
  await expect.poll(() => view.textContent).toContain("灵感数据暂时无法读取");
  // The retry button now gets a real answer to "Case 2", the query still in the state.
  isHeld = false;
  await userEvent.click(view.querySelector(".studio-place button")!);
  await expect.poll(() => view.querySelector("[data-slug=case-2]")).not.toBeNull();
  // Case 1 doesn't match "Case 2", so its card would mean that the late answer had been taken.
  expect(view.querySelector("[data-slug=case-1]")).toBeNull();
});

test("one withdrawn favourite doesn't hide the others", async () => {
  const { studio } = await openLibrary({
    async resolve(slugs) {
      // A question that includes the withdrawn slug fails as a whole, so the other two can be
      // found only by questions without it.
      if (slugs.includes("withdrawn")) throw new Error("灵感数据不完整，请重试。");
      return cases.filter(({ slug }) => slugs.includes(slug));
    },
  });
  const found = await resolvePromptLibraryCases(studio, ["case-500", "withdrawn", "case-501"]);
  expect(found.map(({ slug }) => slug)).toEqual(["case-500", "case-501"]);
});

test("the library opens at a case that it has yet to read, and says so if that is gone", async () => {
  const { studio } = await openLibrary();
  const shown = () => document.querySelector<HTMLDialogElement>("dialog[open]");
  await openPromptCorvantaLibraryAtCase(studio, "case-590");
  expect(shown()?.querySelector("h2")?.textContent).toBe("Case 590");
  expect(shown()?.textContent).toContain("@@maker");
  await userEvent.keyboard("{Escape}");
  expect(shown()).toBeNull();
  await openPromptCorvantaLibraryAtCase(studio, "unknown");
  // The list is compared whole, so it also shows that opening case 590 gave no notice.
  expect(studio.notices).toEqual(["该灵感暂不可用"]);
});

test("a case becomes a task, with four others only if it already is one", async () => {
  const { studio } = await openLibrary();
  // One after another, so that the fifth meets four finished tasks and is refused.
  for (const number of [1, 2, 3, 4, 5]) await handlePromptCorvantaCaseAction(studio, cases[number]!);
  const { tasks } = studio.panelState.creator;
  expect(tasks.map(({ prompt }) => prompt)).toEqual(["Prompt 1", "Prompt 2", "Prompt 3", "Prompt 4"]);
  expect(studio.notices).toEqual(["最多保留 4 个待处理任务"]);
  // Case 2 is the second task already. It gets selected, although the list is full, and no further
  // notice appears.
  await handlePromptCorvantaCaseAction(studio, cases[2]!);
  expect(studio.notices).toHaveLength(1);
  expect(studio.panelState.creator.selectedTaskId).toBe(tasks[1]!.id);
});

test("a case whose prompt arrives late doesn't replace the studio that the user has gone to", async () => {
  const { studio } = await openLibrary();
  let tab = "library";
  const drawn = vi.spyOn(studio, "render");
  // The tab is read at each call, so the test can move the user by changing a variable; the visit
  // stays the same.
  Object.assign(studio.page, { studios: { shownTab: () => tab, visits: () => 1 } });
  const prompts = Promise.withResolvers<Response>();
  vi.spyOn(window, "fetch").mockReturnValue(prompts.promise);
  // With an empty prompt and a shard, the text must be fetched before the case can be used.
  const making = handlePromptCorvantaCaseAction(studio, caseOf(700, { promptFull: "", promptShard: "late" }));
  tab = "video";
  prompts.resolve(Response.json({ prompts: { "case-700": "Late" } }));
  await making;
  // Draws with false are allowed, as they don't activate a view; any other would pull the user
  // back.
  expect(drawn.mock.calls.filter(([activatesView]) => activatesView !== false)).toEqual([]);
  tab = "library";
  await handlePromptCorvantaCaseAction(studio, caseOf(700, { promptFull: "", promptShard: "late" }));
  expect(studio.panelState.creator.prompt).toBe("Late");
});

test("a case of a tall picture is ordered tall, and one of unknown shape square", async () => {
  const { studio } = await openLibrary();
  await handlePromptCorvantaCaseAction(studio, caseOf(1, { slug: "lemon-soda-ad" }));
  await handlePromptCorvantaCaseAction(studio, caseOf(2));
  // Both cases have the same picture address, so the shape can't come from the picture: one slug
  // has a known shape, the other falls back to 1:1.
  expect(studio.panelState.creator.tasks.map(({ aspectRatio }) => aspectRatio)).toEqual(["3:4", "1:1"]);
});

test("a film as tall as it is wide fits into its case, with its controls", async () => {
  const film = document.createElement("canvas");
  // Larger than the window's usual height, so it fits only if it is scaled down. With no film
  // address, the shape comes from the poster.
  film.width = film.height = 2000;
  const posterUrl = film.toDataURL("image/png");
  const tall = caseOf(590, { category: "video", mediaType: "video", mediaUrl: "", posterUrl });
  const { studio } = await openLibrary({ resolve: async () => [tall] });
  await openPromptCorvantaLibraryAtCase(studio, tall.slug);
  const media = document.querySelector<HTMLElement>(".case-media")!;
  const video = media.querySelector("video")!;
  // A video without a picture is 150 pixels high by default; more than 200 means that the poster
  // has been laid out.
  await expect.poll(() => video.clientHeight).toBeGreaterThan(200);
  expect(video.getBoundingClientRect().bottom).toBeLessThanOrEqual(media.getBoundingClientRect().bottom);
});
