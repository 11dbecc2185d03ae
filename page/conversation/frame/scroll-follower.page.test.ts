/*
 * Checks the scroll follower against real layout, in a view 200 px high over two blocks of 300 px,
 * so the end lies at a scrollTop of 400. Each test starts there with a new follower, then changes
 * the content, the height or the scroll position and measures the distance to the end some frames
 * later.
 */
import { beforeEach, expect, test } from "vitest";
import { element } from "../element.ts";
import { createConversationScrollFollower, distanceToEnd, type ScrollFollower } from "./scroll-follower.ts";

let body: HTMLElement;
let follower: ScrollFollower;
let sessionId: string;

const block = (height: number) => element("div", { style: `height: ${height}px` });
const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};
/** As on the scroll bar. */
const drag = (distance: number) => {
  // The pointer event is what sets this apart from a shift by the browser, which changes scrollTop
  // alone.
  body.dispatchEvent(new PointerEvent("pointerdown"));
  body.scrollTop += distance;
};
/**
 * Polls because the number of frames in a glide isn't fixed; less than 1 leaves room for fractions
 * of a pixel.
 */
const arrival = () => expect.poll(() => distanceToEnd(body)).toBeLessThan(1);

beforeEach(async () => {
  body = element("div", { style: "height: 200px; overflow: auto" }, block(300), block(300));
  document.body.replaceChildren(body);
  sessionId = "first";
  follower = createConversationScrollFollower(body, () => sessionId);
  follower.jump();
  await frames(2);
});

test("glides to the end in steps", async () => {
  body.append(block(1000));
  follower.follow();
  await frames(3);
  // A jump would leave 0 here, and a view that stood still 1000.
  expect(distanceToEnd(body)).toBeGreaterThan(100);
  expect(distanceToEnd(body)).toBeLessThan(1000);
  await arrival();
});

test.each([
  ["a forced follow", () => follower.follow(true)],
  [
    "another thread",
    () => {
      sessionId = "second";
      follower.follow();
    },
  ],
])("stays where the user scrolled to, until %s", async (_, resume) => {
  drag(-50);
  await frames(2);
  follower.follow();
  await frames(3);
  expect(distanceToEnd(body)).toBe(50);
  resume();
  await arrival();
});

test("goes on when content above folds away during a glide", async () => {
  body.append(block(600));
  follower.follow();
  await frames(2);
  body.firstElementChild?.remove();
  await arrival();
});

test("goes on when a card leaves and another comes within one frame", async () => {
  body.append(block(100));
  follower.follow();
  await frames(1);
  // The content is 700 px high now, so at this height scrollTop can be 100 at most; at 180 px the
  // end moves to 520.
  body.style.height = "600px";
  // Measuring makes the browser pull the view up to the end that it has for this moment.
  expect(distanceToEnd(body)).toBe(0);
  body.style.height = "180px";
  await arrival();
});

test("goes on when the browser shifts the view for what changed above it", async () => {
  body.append(block(600));
  follower.follow();
  await frames(3);
  // No pointer event comes first, so this must not count as the user's scrolling.
  body.scrollTop -= 12;
  await arrival();
});

test("stays where a key or the scroll bar took the view while the content grew", async () => {
  drag(-50);
  body.append(block(100));
  await frames(2);
  follower.follow();
  await frames(3);
  // The 50 px dragged plus the 100 px added.
  expect(distanceToEnd(body)).toBe(150);
});

test("stands still for a selection that is being drawn", async () => {
  body.lastElementChild!.append("Some words");
  getSelection()!.selectAllChildren(body.lastElementChild!);
  // A value of 1 means that the primary button is held down.
  body.dispatchEvent(new PointerEvent("pointermove", { buttons: 1 }));
  body.append(block(100));
  follower.follow();
  await frames(3);
  expect(distanceToEnd(body)).toBe(100);
});
