// What the catalog lists although its feature is not in this version yet.
import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  label: { "zh-CN": "后续版本提供", "en-US": "Comes later" },
  line: { "zh-CN": "「{name}」将在后续版本提供。", "en-US": "{name} comes in a later version." },
});

/** A feature that arrives takes its skill out of this list. */
const waitingSkillIds = new Set(["wecom-doc"]);

export const skillComesLater = (skillId: string): boolean => waitingSkillIds.has(skillId);

export const comesLaterLabel = (): string => t("label");

export const comesLaterLine = (name: string): string => t("line", { name });

export function skillComesLaterNotice({ id, name }: { id: string; name: string }): TemplateResult | typeof nothing {
  return skillComesLater(id) ? html`<p class="notice-line">${icon("info-circle")}${comesLaterLine(name)}</p>` : nothing;
}
