import { html, type TemplateResult } from "lit-html";
import { until } from "lit-html/directives/until.js";
import type { DramaAssetRevision } from "../../../shared/drama/asset-records.ts";
import { icon } from "../../controls/icon.ts";
import type { PageServices } from "../panel.ts";
import { blobAddress } from "../prompt-studio/results/local-picture.ts";

/** As large as any card shows a reference, on a dense screen. */
const EDGE = 480;

type AssetFile = Pick<DramaAssetRevision, "id" | "uri" | "mimeType">;

/** The pictures of the drama's assets: each revision is read once, for all screens. */
export interface AssetImages {
  /** The `src` of a revision's picture. Rejects if the file can't be read, and is read again the next time. */
  address(revision: AssetFile): Promise<string>;
  /** Frees all pictures, once no screen shows one. */
  drop(): void;
}

export function createAssetImages(thumbnailAddress: PageServices["thumbnailAddress"]): AssetImages {
  const addresses = new Map<string, Promise<string>>();
  return {
    address({ id, uri }) {
      const known = addresses.get(id);
      if (known) return known;
      const read = thumbnailAddress(uri, EDGE).then(blobAddress);
      read.catch(() => addresses.delete(id));
      addresses.set(id, read);
      return read;
    },
    drop() {
      for (const address of addresses.values()) address.then(URL.revokeObjectURL, () => {});
      addresses.clear();
    },
  };
}

/** A revision's picture as soon as it has been read; a sign for a film or an unreadable file. */
export function assetImage(images: AssetImages, revision: AssetFile, alt = ""): TemplateResult {
  if (revision.mimeType.startsWith("video/")) return icon("movie");
  const address = images.address(revision);
  let shown = drawn.get(address);
  if (!shown) {
    shown = address.then(
      (src) => html`<img src=${src} alt=${alt} draggable="false" />`,
      () => icon("photo-off"),
    );
    drawn.set(address, shown);
  }
  return html`${until(shown, "")}`;
}

/** The same promise at every render, or the picture would blink. */
const drawn = new WeakMap<Promise<string>, Promise<TemplateResult>>();
