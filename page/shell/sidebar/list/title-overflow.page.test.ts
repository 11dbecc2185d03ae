/*
 * Measures two real rows in a browser, one with a title far too long and one that fits until its
 * row is hovered. The imported styles are needed, since they decide how much room the actions
 * take.
 */
import "../../../styles/tokens.css";
import "../sidebar.css";
import { html, render } from "lit-html";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { recentSession } from "../../fake-bridge.fixture.ts";
import { createSidebarThreadButton } from "./thread-row.ts";
import { listenToTitleOverflow } from "./title-overflow.ts";

test("a title is measured with and without the room that its row's actions take", async () => {
  const tree = document.body.appendChild(document.createElement("nav"));
  tree.style.width = "300px";
  const rows = ["long", "short"].map((id) => createSidebarThreadButton(recentSession(id), "/project"));
  render(html`${rows}`, tree);
  listenToTitleOverflow(tree);
  const [long, short] = [...tree.querySelectorAll<HTMLElement>(".row-title")] as [HTMLElement, HTMLElement];
  const setWidth = (title: HTMLElement, width: number) => {
    // A block of known width replaces the text, so the numbers don't depend on a font.
    title.firstElementChild!.innerHTML = `<span style="display: block; height: 1lh; width: ${width}px"></span>`;
  };
  const marks = ({ dataset, style }: HTMLElement) => [
    dataset.overflow,
    dataset.hoverOverflow,
    style.getPropertyValue("--sidebar-title-overflow"),
  ];
  // Without a time beside it, the short title fits exactly until the actions appear.
  for (const time of tree.querySelectorAll("time")) time.remove();
  // Taken before any hovering, as the room at rest.
  const room = short.clientWidth;
  setWidth(long, room + 100);
  setWidth(short, room);

  await userEvent.hover(short);
  // Measuring waits for a frame, hence the repeated check. The block is as wide as `room`, so the
  // cut is what hovering took away.
  await eventually(() => expect(marks(short)).toEqual(["false", "true", `${room - short.clientWidth}px`]));
  // This row isn't hovered: its cut is `room + 100` less `room`, and its hover mark stays false.
  expect(marks(long)).toEqual(["true", "false", "100px"]);
  tree.remove();
});
