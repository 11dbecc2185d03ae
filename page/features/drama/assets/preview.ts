import { html, type TemplateResult } from "lit-html";
import { until } from "lit-html/directives/until.js";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { icon } from "../../../controls/icon.ts";
import { hydrateLocalVideoPreview } from "../../../conversation/media/local-video-preview.ts";
import type { AssetImages } from "../asset-image.ts";
import type { DramaAssetsApi } from "./state.ts";
import { t } from "./texts.ts";

type Previewed = Pick<DramaAssetRevision, "id" | "name" | "uri" | "mimeType">;

const sign = (glyph: string, text: string): TemplateResult =>
  html`<span class="drama-preview-sign">${icon(glyph)}${text}</span>`;

/** The same promise at every drawing, or the picture would blink. */
const drawn = new WeakMap<Promise<string>, Promise<TemplateResult>>();

/** An asset's picture, or what it is. A picture that can't be read is tried again at the next drawing. */
export function assetPreview(images: AssetImages, asset: Previewed): TemplateResult {
  const { mimeType, name } = asset;
  if (mimeType.startsWith("video/")) return sign("movie", t("preview.film"));
  if (!mimeType.startsWith("image/")) return sign("file", t("preview.file"));
  const address = images.address(asset);
  let shown = drawn.get(address);
  if (!shown) {
    shown = address.then(
      (src) => html`<img src=${src} alt=${name} draggable="false" />`,
      () => sign("photo-off", t("preview.none")),
    );
    drawn.set(address, shown);
  }
  return html`${until(shown, html`<span class="drama-preview-sign reading">${t("preview.reading")}</span>`)}`;
}

/** Plays a film that isn't in the library yet. */
export function filmPreview(api: DramaAssetsApi, path: string): HTMLElement {
  const box = Object.assign(document.createElement("span"), { className: "drama-preview-film" });
  const video = document.createElement("video");
  Object.assign(video, { muted: true, playsInline: true, preload: "auto", ariaLabel: displayNameForPath(path) });
  const fail = () => box.replaceChildren(t("preview.none"));
  const { prepareLocalVideoPreview: prepare, prepareCompatibleLocalVideoPreview: prepareCompatible } = api;
  if (!prepare) {
    fail();
    return box;
  }
  video.addEventListener("error", () => {
    // A film that can't be decoded is tried again as a converted copy.
    if (video.error?.code !== MediaError.MEDIA_ERR_DECODE || !prepareCompatible) fail();
  });
  box.append(video);
  void hydrateLocalVideoPreview(video, path, prepare, {
    ...(prepareCompatible && { prepareCompatibleLocalVideoPreview: prepareCompatible }),
    onCompatibilityFailure: fail,
  }).then(() => {
    if (video.dataset.loadState === "failed") fail();
  });
  return box;
}
