/*
 * Turns the pictures that a page reports into three lists: one address for each source, details of
 * those drawn on the page, and the contents of inline SVG. Repeated uses of a source are merged
 * first. Pictures are then folded together to find hover states, while each background is folded
 * alone.
 */
import { foldAssetVariants } from "./asset-variants.ts";
import type { WebsiteClonerSectionCandidate, WebsiteClonerViewportCapture } from "./capture-records.ts";
import type { ReportedAsset } from "./page-report.ts";
import { resolveWebsiteClonerAssetSectionName } from "./sections.ts";

type PageAssets = Pick<WebsiteClonerViewportCapture, "assets" | "assetDetails" | "assetContents">;

export function describePageAssets(
  reported: readonly ReportedAsset[],
  sections: readonly WebsiteClonerSectionCandidate[],
): PageAssets {
  // A picture that is shown anywhere counts as shown.
  const assets = [...Map.groupBy(reported, ({ source }) => source).values()].map(
    (uses) => uses.find(({ visible }) => visible) ?? uses[0]!,
  );
  function detailsOf(group: readonly ReportedAsset[]) {
    // A missing block becomes -1, where no section is found, so the section is then looked up by
    // the source. An asset without a drawn area gets no details here, but its address stays in the
    // list and can still be downloaded.
    const inputs = group.flatMap(({ source, block = -1, rendered, visible }) => {
      if (!rendered) return [];
      // A hero's picture is often used again further down.
      const section =
        sections[block]?.name === "hero" ? "hero" : resolveWebsiteClonerAssetSectionName(source, null, sections);
      return { source, section, width: rendered.width, height: rendered.height, visible, rendered };
    });
    return foldAssetVariants(inputs).annotated;
  }

  const backgrounds = assets.filter(({ isBackground }) => isBackground);
  const pictures = assets.filter(({ isBackground }) => !isBackground);
  return {
    assets: assets.map(({ source }) => source),
    // A background lies behind the pictures of its section, and is no state of theirs.
    assetDetails: [...detailsOf(pictures), ...backgrounds.flatMap((background) => detailsOf([background]))],
    assetContents: assets.flatMap(({ source, svg }) =>
      svg ? { source, mimeType: "image/svg+xml", base64: Buffer.from(svg).toString("base64") } : [],
    ),
  };
}
