import { render } from "lit-html";
import type { TargetOf } from "../../../../shared/attention/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { studioPlace } from "../look/places.ts";
import type { ResultTab, StudioPage } from "../studio-page.ts";

const t = defineTexts({
  missing: { "zh-CN": "图片创作尚未提供。", "en-US": "The image studio isn't available yet." },
});

export interface ImageTab extends ResultTab<TargetOf<"prompt-image-result">> {}

export function mount(root: HTMLElement, _page: StudioPage, _tools: HTMLElement): ImageTab {
  return {
    render: () => render(studioPlace({ icon: "photo", title: t("missing") }), root),
    resetAccount: () => () => {},
    openResult: () => Promise.resolve(false),
    isResultOpen: () => false,
  };
}
