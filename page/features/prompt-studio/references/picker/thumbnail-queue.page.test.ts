/*
 * Checks the thumbnail scheduler in a real browser: how many pictures load at once, who moves up
 * when a place falls free, and which state each image shows. Each test makes its own scheduler, so
 * no places are taken over from another test.
 */
import { afterEach, expect, test } from "vitest";
import { createScheduler } from "./thumbnail-queue.ts";

afterEach(() => document.body.replaceChildren());

const dot = "data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7";

function images(count: number): HTMLImageElement[] {
  return Array.from({ length: count }, () => document.body.appendChild(new Image(20, 20)));
}

test("thumbnails load a few at a time; one that leaves the page, or is given up, makes room for the next", async () => {
  const load = createScheduler(document);
  const asked: number[] = [];
  const all = images(7);
  // They never finish.
  for (const [index, image] of all.entries()) Object.defineProperty(image, "src", { set: () => asked.push(index) });
  const cancels = all.map((image) => load(image, dot));
  await expect.poll(() => asked).toEqual([0, 1, 2, 3]);
  // Nobody tells the scheduler of the removal; it notices a moment later, hence the poll. Giving
  // up, below, starts the next image at once, so that is checked without waiting.
  all[0]!.remove();
  await expect.poll(() => asked).toEqual([0, 1, 2, 3, 4]);
  cancels[1]!();
  expect(asked).toEqual([0, 1, 2, 3, 4, 5]);
});

test("an image says what became of it, and waits until it comes near the view", async () => {
  const load = createScheduler(document);
  const [fine, broken] = images(2) as [HTMLImageElement, HTMLImageElement];
  // Pushes the last image far beyond the 160px within which loading starts; removing the gap
  // brings it near.
  const gap = Object.assign(document.createElement("div"), { style: "height: 5000px" });
  document.body.append(gap);
  const [far] = images(1) as [HTMLImageElement];
  load(fine, dot);
  load(broken, "data:image/png;base64,AA==");
  load(far, dot);
  const states = () => [fine, broken, far].map((image) => image.dataset.thumbnailState);
  await expect.poll(states).toEqual(["ready", "failed", "waiting"]);
  gap.remove();
  await expect.poll(states).toEqual(["ready", "failed", "ready"]);
});
