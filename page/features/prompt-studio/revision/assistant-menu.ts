/*
 * Builds the menu behind the assistant's "more" button as one lit-html template and keeps no state
 * of its own. The media mode picks a profile; its actions placed under "more" form the first
 * group, and its reference roles form a second one when the caller can take references. A click
 * only calls back with the action key or the role, so closing and redrawing are up to the caller.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { ReferenceSuggestion } from "../../../../shared/media/revision/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { PROMPT_CORVANTA_AI_MEDIA_PROFILES } from "./media-profiles.ts";

const t = defineTexts({
  adjust: { "zh-CN": "调整内容", "en-US": "Adjust" },
  addReference: { "zh-CN": "添加参考", "en-US": "Add a reference" },
  subject: { "zh-CN": "主体参考", "en-US": "Subject" },
  background: { "zh-CN": "背景参考", "en-US": "Background" },
  style: { "zh-CN": "风格参考", "en-US": "Style" },
  composition: { "zh-CN": "构图参考", "en-US": "Composition" },
  color: { "zh-CN": "色彩参考", "en-US": "Colors" },
  lighting: { "zh-CN": "光线参考", "en-US": "Light" },
  material: { "zh-CN": "材质参考", "en-US": "Material" },
  typography: { "zh-CN": "文字参考", "en-US": "Lettering" },
  other: { "zh-CN": "其他参考", "en-US": "Other" },
  smart: { "zh-CN": "参考素材", "en-US": "Picture, video or sound" },
});

export interface MoreMenu {
  mode: MediaKind;
  /** Without a prompt, or during a request, nothing can be adjusted. */
  canAdjust: boolean;
  adjust(key: string): void;
  /** Without it, no references are offered. */
  addReference?: ((role: ReferenceSuggestion["role"]) => void) | undefined;
}

export function moreMenu({ mode, canAdjust, adjust, addReference }: MoreMenu): TemplateResult {
  const { actions, references } = PROMPT_CORVANTA_AI_MEDIA_PROFILES[mode];
  // The heading is hidden from screen readers because the section already carries the same text as
  // its label.
  const group = (label: string, items: unknown) =>
    html`<section role="group" aria-label=${label}><h4 aria-hidden="true">${label}</h4>${items}</section>`;
  // References leave `disabled` at its default, so they can be picked even without a prompt.
  const item = (label: string, run: () => void, disabled = false) =>
    html`<button type="button" role="menuitem" ?disabled=${disabled} @click=${run}>${label}</button>`;
  return html`${group(
    t("adjust"),
    actions
      .filter(({ placement }) => placement === "more")
      .map(({ key, label }) => item(label, () => adjust(key), !canAdjust)),
  )}${
    addReference
      ? group(
          t("addReference"),
          references.roles.map((role) => item(t(role), () => addReference(role))),
        )
      : nothing
  }`;
}
