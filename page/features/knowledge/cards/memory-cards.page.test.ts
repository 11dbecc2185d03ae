/*
 * Runs the whole deck in a real browser page: keys, focus, autoplay, filters and the glass. Each
 * test mounts numbered articles through one helper and reads the result from the page, mostly the
 * current title. Autoplay tests replace the timeouts and advance them by hand, while the glass
 * tests wait for real frames.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { watchAttendance } from "../../../controls/attendance.ts";
import { article, source } from "../knowledge.fixture.ts";
import { AUTOPLAY_MS, createMemoryCards } from "./memory-cards.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  dispatchEvent(new Event("pagehide"));
  document.body.replaceChildren();
});

/**
 * Gives article "0002" the file marker, which the filter test relies on.
 */
const sources = [source("a.pdf", { promotedArticleId: "0002" })];

function showCards(count: number) {
  const articles = Array.from({ length: count }, (_, index) => article(String(index).padStart(4, "0")));
  const cards = createMemoryCards(() => {});
  document.body.append(cards.dom);
  // Reuses the same arrays, so showing twice in a row passes unchanged arguments. The countdown
  // test depends on that.
  const show = (isShown: boolean) => {
    cards.dom.hidden = !isShown;
    cards.update(articles, sources, isShown);
  };
  show(true);
  return show;
}

/** Without a graphics card the glass draws once a second. */
const withoutWebGl = () => vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(null);
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const current = () => find("#doz-ariz-popular-title").textContent;
const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};

test("keys turn the ring and take the focus along; a large vault has no more cards than a small one", async () => {
  withoutWebGl();
  showCards(5_000);
  find("#doz-ariz-popular-stage").focus();
  // From the first card, left wraps to the last of 5,000. The focus has then moved from the stage
  // into a card, and the next keys still reach the stage by bubbling.
  await userEvent.keyboard("{ArrowLeft}");
  expect([current(), document.activeElement?.ariaLabel]).toEqual(["4999", "查看记忆卡片：4999"]);
  await userEvent.keyboard("{Home}{ArrowRight}");
  expect([current(), document.activeElement?.ariaLabel]).toEqual(["0001", "查看记忆卡片：0001"]);
  // The current card and three on each side; the next line counts the two on each side that are
  // visible.
  expect(document.querySelectorAll(".doz-ariz-popular-card")).toHaveLength(7);
  expect(document.querySelectorAll(".doz-ariz-popular-card[aria-hidden=false]")).toHaveLength(5);
  expect(find(".is-current > .is-fallback").dataset.fluidFallback).toBe("webgl-unavailable");
});

test("the deck turns by itself whatever the window renders, but not while held, paused or out of sight", () => {
  // Frames stay real; just the timeouts are under the test's control.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  withoutWebGl();
  const show = showCards(3);
  const afterWaiting = (ms = AUTOPLAY_MS) => {
    vi.advanceTimersByTime(ms);
    return current();
  };
  // Half the wait, an update that changes nothing, then the other half. Had the update restarted
  // the countdown, the first card would still be current.
  afterWaiting(AUTOPLAY_MS / 2);
  show(true);
  expect(afterWaiting(AUTOPLAY_MS / 2)).toBe("0001");

  find(".is-current > button").focus();
  expect(afterWaiting()).toBe("0001");
  find(".is-current > button").blur();
  expect(afterWaiting()).toBe("0002");

  show(false);
  // Nothing may stay scheduled while the deck is hidden, whether by autoplay or by the glass.
  expect(vi.getTimerCount()).toBe(0);
  show(true);
  // Pauses the deck, so a full wait leaves the card as it was.
  find("#doz-ariz-popular-play").click();
  expect(afterWaiting()).toBe("0002");
});

test("the deck rests when nobody is at the window, until the pointer moves", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  withoutWebGl();
  watchAttendance();
  showCards(20);
  vi.advanceTimersByTime(60_000);
  // Turns come at 4.8, 9.6 and 14.4 seconds. The fourth, due at 19.2, no longer happens, and no
  // timer is left behind.
  expect([current(), vi.getTimerCount()]).toEqual(["0003", 0]);
  dispatchEvent(new PointerEvent("pointermove"));
  // The countdown starts afresh on return, so it takes a full wait to reach the next card.
  vi.advanceTimersByTime(AUTOPLAY_MS);
  expect(current()).toBe("0004");
});

test("a filter's button opens and closes its menu, and a choice starts at the first card", async () => {
  withoutWebGl();
  showCards(4);
  // Matched by the start of its name, because the rest changes with the choice.
  const filter = page.getByRole("button", { name: /^种类筛选/ });
  await filter.click();
  expect(document.activeElement?.ariaChecked).toBe("true");
  // Closes the menu, which the third click has to open again.
  await filter.click();
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  await filter.click();
  await page.getByRole("menuitemradio", { name: /^导入文件/ }).click();
  expect([current(), find("#doz-ariz-popular-source").textContent]).toEqual(["0002", "a.pdf"]);
  await expect.element(filter).toHaveAccessibleName("种类筛选：导入文件，1 条");
});

test("the glass holds a context for each visible card only, and draws nothing out of sight", async () => {
  const draws = vi.spyOn(WebGLRenderingContext.prototype, "drawArrays");
  const contexts = vi.spyOn(HTMLCanvasElement.prototype, "getContext");
  const show = showCards(7);
  find("#doz-ariz-popular-stage").focus();
  // Seven steps round a ring of seven make each card current once and end at the first, so
  // contexts of cards that left the view have to be given up on the way.
  await userEvent.keyboard("{ArrowRight>7/}");
  await expect.poll(() => document.querySelectorAll(".is-webgl").length).toBe(5);
  expect(contexts.mock.results.filter(({ value }) => !value.isContextLost())).toHaveLength(5);

  show(false);
  // Lets frames that were already requested pass before counting begins.
  await frames(5);
  draws.mockClear();
  // At 60 frames a second this is more than a second, long enough to catch the slow drawing rate
  // as well.
  await frames(70);
  expect(draws).not.toHaveBeenCalled();
  show(true);
  await expect.poll(() => draws.mock.calls.length).toBeGreaterThan(0);
});

test("the page draws no more frames once nobody moves the pointer", async () => {
  showCards(3);
  await expect.poll(() => document.querySelectorAll(".is-webgl").length).toBe(3);
  const asked = vi.spyOn(globalThis, "requestAnimationFrame");
  const framesInAWhile = async () => {
    asked.mockClear();
    // Counts requests within 200 ms and polls until a whole window has none, since the cards take
    // a while to settle.
    await new Promise((resolve) => setTimeout(resolve, 200));
    return asked.mock.calls.length;
  };
  await expect.poll(framesInAWhile, { timeout: 15_000 }).toBe(0);
});

test("a card whose context is lost falls back, and draws again when it is restored", async () => {
  showCards(1);
  const surface = find(".doz-ariz-card-surface");
  await expect.poll(() => surface.className).toContain("is-webgl");
  // A canvas hands out the context it already has, so this loses the very one the glass draws
  // with.
  const context = surface.querySelector("canvas")!.getContext("webgl")!.getExtension("WEBGL_lose_context")!;
  context.loseContext();
  await expect.poll(() => surface.dataset.fluidFallback).toBe("context-lost");
  expect(surface.className).toContain("is-fallback");
  context.restoreContext();
  await expect.poll(() => surface.className).toContain("is-webgl");
});
