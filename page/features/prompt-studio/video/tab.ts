import { render } from "lit-html";
import type { TargetOf } from "../../../../shared/attention/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { studioPlace } from "../look/places.ts";
import type { ResultTab, StudioPage } from "../studio-page.ts";

const t = defineTexts({
  missing: { "zh-CN": "视频创作尚未提供。", "en-US": "The video studio isn't available yet." },
});

export interface VideoTab extends ResultTab<TargetOf<"prompt-video-result">> {}

export function mount(root: HTMLElement, _page: StudioPage, _tools: HTMLElement): VideoTab {
  return {
    render: () => render(studioPlace({ icon: "movie", title: t("missing") }), root),
    resetAccount: () => () => {},
    openResult: () => Promise.resolve(false),
    isResultOpen: () => false,
  };
}
