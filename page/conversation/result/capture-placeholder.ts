/*
 * Draws shimmering tiles under the turn that began a website clone, while its chain is capturing
 * and no reply holds the finished gallery yet.
 */
import { defineTexts } from "../../texts/texts.ts";
import { element } from "../element.ts";
import type { Turn } from "../turn/turn.ts";

const t = defineTexts({
  capturing: { "zh-CN": "正在抓取目标站截图与素材", "en-US": "Capturing target screenshots and assets" },
});

const TILES = 4;

/** Holds the place of the screenshots of a site that is being cloned, until their gallery arrives. */
export function renderWebsiteCapturePlaceholder(target: Element, { id, chain, replies }: Turn): void {
  // Later turns of the same chain draw nothing, because the root turn alone passes this test.
  if (chain?.kind !== "website-cloner" || chain.phase !== "capture" || chain.rootTurnMessageId !== id) return;
  const blocks = replies.flatMap((reply) => reply.blocks ?? []);
  // The gallery's id ends in the turn's id, so another gallery among the replies doesn't end the
  // wait.
  if (blocks.some((block) => block.kind === "image_gallery" && block.galleryId === `website-cloner-evidence-${id}`))
    return;
  const tiles = Array.from({ length: TILES }, () =>
    element(
      "div",
      "image-gallery-tile status-generating",
      element("span", { class: "shimmer", "aria-hidden": "true" }),
    ),
  );
  // The shimmer is hidden from screen readers, so this label is what they get.
  const attributes = {
    class: "message-block block-image-gallery",
    "data-website-capture-placeholder": "true",
    "aria-label": t("capturing"),
  };
  target.append(element("section", attributes, element("div", "image-gallery-grid", ...tiles)));
}
