/*
 * Opens real menus from a button and from a right click, and checks how they are walked, what
 * closes them and where the focus goes.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { openMenu } from "./menu.ts";

afterEach(() => document.body.replaceChildren());

test("a menu is walked by keyboard and gives the focus back", async () => {
  const opener = document.body.appendChild(document.createElement("button"));
  opener.focus();
  const remove = vi.fn();
  openMenu(opener, [
    { label: "重命名", choose: vi.fn() },
    "separator",
    { label: "不可用", disabled: true, choose: vi.fn() },
    { label: "删除", danger: true, choose: remove },
  ]);
  expect(opener.getAttribute("aria-expanded")).toBe("true");
  // The focus starts on the first entry. The disabled one isn't walked, so ArrowUp goes from index
  // 0 to -1, which is the last entry.
  await userEvent.keyboard("{ArrowUp}{Enter}");
  expect(remove).toHaveBeenCalledOnce();
  await eventually(() => expect(document.querySelector(".menu")).toBeNull());
  expect(document.activeElement).toBe(opener);
});

test("a context menu outlasts the release of the button that opened it", async () => {
  const row = document.body.appendChild(Object.assign(document.createElement("p"), { textContent: "row" }));
  row.addEventListener("contextmenu", (event) => {
    event.preventDefault();
    openMenu({ x: event.clientX, y: event.clientY }, [{ label: "重命名", choose: vi.fn() }]);
  });
  await userEvent.click(row, { button: "right" });
  expect(document.querySelector(".menu:popover-open")).not.toBeNull();
  // The menu opens below the pointer, which was at the row's middle, so a press in the row's
  // corner lands outside and closes it.
  await userEvent.click(row, { position: { x: 1, y: 1 } });
  expect(document.querySelector(".menu")).toBeNull();
});
