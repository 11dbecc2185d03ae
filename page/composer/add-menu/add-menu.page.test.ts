/*
 * Opens the real add menu in a browser and works it by keyboard and pointer. The tests share one
 * trigger button, so each menu is destroyed afterwards; a leftover one would go on listening to
 * that button.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { skill } from "../composer.fixture.ts";
import { type AddMenuOptions, createComposerAddMenu } from "./add-menu.ts";
import type { MenuExpert } from "./capability-list.ts";

const trigger = document.body.appendChild(document.createElement("button"));
let menu: { destroy(): void };
afterEach(() => menu.destroy());

const expert = (id: string, starterPrompts: string[] = []): MenuExpert => ({
  id,
  name: id,
  profession: "",
  category: "",
  summary: "",
  tags: [],
  starterPrompts,
  canStart: true,
});

async function open(width: number, options: Partial<AddMenuOptions>): Promise<void> {
  await page.viewport(width, 700);
  menu = createComposerAddMenu({ trigger, getExperts: () => [], getSkills: () => [], ...options });
  // The menu closes on a resize, so the event from the new viewport has to pass before it opens.
  await new Promise(requestAnimationFrame);
  trigger.focus();
  await userEvent.keyboard("{ArrowDown}");
}

test("an expert is chosen by keyboard, after the menu has closed, and then comes first", async () => {
  const onSelectExpert = vi.fn(() => document.activeElement === trigger && trigger.ariaExpanded === "false");
  await open(1000, { getExperts: () => [expert("a"), expert("b", [" ", "Begin"])], onSelectExpert });
  // Without onSelect the file row is disabled, and the focus starts on the experts. Right enters
  // the search field, and two steps down lead past "a" to "b".
  await userEvent.keyboard("{ArrowRight}{ArrowDown}{ArrowDown}{Enter}");
  expect(onSelectExpert).toHaveBeenCalledWith("b", "Begin");
  // True only if the menu was closed and the trigger focused when the callback ran.
  expect(onSelectExpert).toHaveReturnedWith(true);
  await userEvent.keyboard("{ArrowDown}{ArrowRight}");
  expect(document.querySelector<HTMLElement>("[data-composer-expert]")?.dataset.composerExpert).toBe("b");
});

test("in a narrow window a list takes the menu's place, and a skill that went meanwhile is not chosen", async () => {
  let skills = [skill("planner")];
  const onSelectSkill = vi.fn();
  // One pixel under the limit of 600.
  await open(599, { getSkills: () => skills, onSelectSkill });
  await page.getByRole("menuitem", { name: "技能" }).click();
  await expect.element(page.getByRole("menuitem", { name: "返回" })).toBeVisible();
  // The old row is still drawn, so the click names a skill that is no longer offered.
  skills = [];
  await page.getByRole("menuitem", { name: "Skill planner" }).click();
  expect(onSelectSkill).not.toHaveBeenCalled();
  await expect.element(page.getByRole("status")).toHaveTextContent("暂无可用技能");
});
