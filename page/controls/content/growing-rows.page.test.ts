/*
 * Checks a list that draws its rows in portions: it grows on scrolling, keeps its elements when
 * drawn again, and leaves no extra nodes when its rows are replaced.
 */
import { html, render } from "lit-html";
import { afterEach, expect, test } from "vitest";
import { growingRows } from "./growing-rows.ts";

afterEach(() => document.body.replaceChildren());

test("a long list grows as it is scrolled, and keeps its rows when it is drawn again", async () => {
  const list = document.body.appendChild(document.createElement("ul"));
  // A fixed height makes the list itself scroll, which keeps the last row out of reach until the
  // test scrolls.
  list.style = "height: 200px; overflow: auto";
  const numbers = [...Array(250).keys()];
  const draw = () =>
    render(
      growingRows(numbers, String, (number) => html`<li>${number}</li>`),
      list,
    );
  draw();
  expect(list.childElementCount).toBe(100);
  const first = list.firstElementChild;
  // The limit goes from 100 to 200 to 300, and 250 items end it. The observer reports later, hence
  // the poll.
  for (const count of [200, 250]) {
    list.scrollTop = list.scrollHeight;
    await expect.poll(() => list.childElementCount).toBe(count);
  }
  draw();
  expect([list.childElementCount, list.firstElementChild]).toEqual([250, first]);
});

test("rows that leave a list leave nothing behind", () => {
  const list = document.body.appendChild(document.createElement("ul"));
  const nodesAfterShowing = (...numbers: number[]) => {
    render(
      growingRows(numbers, String, (number) => html`<li>${number}</li>`),
      list,
    );
    return list.childNodes.length;
  };
  // The baseline is taken after a first drawing, since lit-html's own marker comments count as
  // child nodes too.
  const before = nodesAfterShowing(1, 2, 3);
  nodesAfterShowing(4, 5, 6);
  // Newer releases of lit-html keep a comment for each row that was ever there.
  expect(nodesAfterShowing(7, 8, 9)).toBe(before);
});
