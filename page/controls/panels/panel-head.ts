import { html, nothing, type TemplateResult } from "lit-html";
import type { DocumentationPageKey } from "../../../shared/window/documentation-pages.ts";
import { documentationTitle } from "../../texts/documentation-titles.ts";
import { defineTexts } from "../../texts/texts.ts";
import { icon } from "../icon.ts";

const t = defineTexts({
  prices: { "zh-CN": "报价列表", "en-US": "Price list" },
  close: { "zh-CN": "返回会话", "en-US": "Back to conversation" },
});

export interface PanelHead {
  title: string;
  subtitle?: string;
  /** The name of a Tabler glyph. */
  icon: string;
  helpPage?: DocumentationPageKey;
  /** Tabs or a choice of modes, shown after the title. */
  switcher?: unknown;
  /** The panel's own controls, shown before help and close. */
  tools?: unknown;
  /** Where `close` leads, if not to the conversation. */
  closeLabel?: string;
  close(): void;
}

/** The head that every panel has. What follows it in `.plugin-panel` takes the rest of the height. */
export function panelHead({
  title,
  subtitle,
  icon: glyph,
  helpPage,
  switcher,
  tools,
  closeLabel = t("close"),
  close,
}: PanelHead): TemplateResult {
  return html`<header class="panel-head">
    ${icon(glyph)}
    <h2>${title}</h2>
    ${switcher}
    ${subtitle ? html`<p class="aside">${subtitle}</p>` : nothing}
    ${tools} ${helpPage ? helpButton(helpPage) : nothing} ${closeButton(closeLabel, close)}
  </header>`;
}

/** The media studio's button opens the price list instead of a page. */
const helpLabel = (page: DocumentationPageKey) => (page === "vidora" ? t("prices") : documentationTitle(page));

/** The documentation takes the click of whatever carries `data-documentation-page`. */
export function helpButton(page: DocumentationPageKey, label = helpLabel(page)): TemplateResult {
  return html`<button
    type="button"
    class="icon-button small"
    aria-label=${label}
    data-tooltip=${label}
    data-documentation-page=${page}
  >
    ${icon("help-circle")}
  </button>`;
}

/** Without `close` it asks for the end of the dialog around it, as Escape does. */
export function closeButton(label: string, close?: () => void): TemplateResult {
  return html`<button
    type="button"
    class="icon-button small close"
    aria-label=${label}
    data-tooltip=${label}
    ?data-dismiss=${!close}
    @click=${() => close?.()}
  >
    ${icon("x")}
  </button>`;
}
