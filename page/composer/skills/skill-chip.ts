/*
 * Keeps the chip at the head of the composer in step with the chosen skill. A chip that is already
 * there is reused and redrawn, otherwise a new one is made with its listeners. Clicking the chip
 * or pressing a removing key only calls `remove`; the chip itself goes when the caller places
 * again without a skill.
 */
import { html, render } from "lit-html";
import { isConversationSkill } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { skillIconClass } from "../../conversation/text/streaming/skill-chips.ts";
import { defineTexts } from "../../texts/texts.ts";
import { isSkillChip } from "../editing/plain-text.ts";

const t = defineTexts({
  remove: { "zh-CN": "移除技能 {name}", "en-US": "Remove skill {name}" },
  unused: { "zh-CN": "（已停用，不会使用）", "en-US": " (disabled, won't be used)" },
});

const removingKeys = ["Enter", " ", "Backspace", "Delete"];

/** Makes the skill's chip the composer's first child and its only chip; without a skill, takes the chips away. */
export function placeSkillChip(
  composer: HTMLElement,
  skill: SkillRegistryEntry | null,
  remove: () => void,
): HTMLElement | null {
  const chips = [...composer.children].filter(isSkillChip);
  // With a skill the first chip survives, so of three chips the last two go; without one,
  // `slice(0)` takes them all.
  for (const surplus of chips.slice(skill ? 1 : 0)) surplus.remove();
  if (!skill) return null;

  // A reused chip keeps the listeners it was created with, and so the first `remove` it was given.
  // Pass a callback that reads current state rather than one tied to a single call.
  const chip = chips[0] ?? createChip(remove);
  chip.dataset.skillId = skill.id;
  const isUsed = isConversationSkill(skill);
  const name = isUsed ? skill.name : skill.name + t("unused");
  chip.classList.toggle("is-disabled", !isUsed);
  chip.ariaLabel = t("remove", { name });
  chip.dataset.tooltip = chip.ariaLabel;
  render(
    html`<i class="composer-skill-chip-icon ${skillIconClass}" aria-hidden="true"></i
      ><span class="composer-skill-chip-name">${name}</span>${" "}`,
    chip,
  );
  // Inserting a node again takes it out of the document first, which would cost a focused chip its
  // focus, so it moves only when something stands before it.
  if (composer.firstChild !== chip) composer.prepend(chip);
  return chip;
}

function createChip(remove: () => void): HTMLElement {
  const chip = document.createElement("span");
  chip.className = "composer-skill-chip composer-explicit-skill";
  chip.dataset.skillChip = "true";
  // Inside the editable composer this makes the chip one unit that the caret can't enter.
  chip.contentEditable = "false";
  chip.tabIndex = 0;
  chip.role = "button";
  const take = (event: Event) => {
    // Keeps Enter, the space bar and the deleting keys from also editing the draft, and stopping
    // the event hides it from listeners further up, such as any on the composer.
    event.preventDefault();
    event.stopPropagation();
    remove();
  };
  chip.addEventListener("click", take);
  // Other keys pass through untouched, so Tab still moves on.
  chip.addEventListener("keydown", (event) => removingKeys.includes(event.key) && take(event));
  return chip;
}
