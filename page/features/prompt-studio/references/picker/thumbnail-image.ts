import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../../../texts/texts.ts";
import { thumbnail } from "./thumbnail-queue.ts";
import "./thumbnail-image.css";

const t = defineTexts({ unavailable: { "zh-CN": "预览暂不可用", "en-US": "No preview" } });

/** A picture that loads when it comes near the view, or a line that says that there is none. */
export function thumbnailImage(address: string, name: string): TemplateResult {
  return html`<span class="thumbnail">
    ${address ? html`<img alt=${name} decoding="async" referrerpolicy="no-referrer" ${thumbnail(address)} />` : null}
    <span>${t("unavailable")}</span>
  </span>`;
}
