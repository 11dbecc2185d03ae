import { render } from "lit-html";
import { defineTexts } from "../../../../texts/texts.ts";
import type { Panel } from "../../../panel.ts";
import { studioPlace } from "../../look/places.ts";
import type { StudioPage } from "../../studio-page.ts";

const t = defineTexts({
  missing: { "zh-CN": "灵感库尚未提供。", "en-US": "The library isn't available yet." },
});

export interface LibraryTab extends Panel {}

export function mount(root: HTMLElement, _page: StudioPage, _tools: HTMLElement): LibraryTab {
  return { render: () => render(studioPlace({ icon: "bulb", title: t("missing") }), root) };
}
