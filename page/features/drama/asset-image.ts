import { html, type TemplateResult } from "lit-html";
import { until } from "lit-html/directives/until.js";
import type { DramaAssetRevision } from "../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../shared/drama/project-records.ts";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { icon } from "../../controls/icon.ts";
import type { PageServices } from "../panel.ts";
import { blobAddress } from "../prompt-studio/results/local-picture.ts";
import { frameOfFilm } from "./film-frame.ts";

/** As large as any card shows a reference, on a dense screen. */
const EDGE = 480;

type AssetFile = Pick<DramaAssetRevision, "id" | "uri" | "mimeType">;

/** The pictures of the drama's assets: each revision is read once, for all screens. */
export interface AssetImages {
  /** The `src` of a revision's picture; of a film, one of its first frames. Rejects if the file can't be read, and is read again the next time. */
  address(revision: AssetFile): Promise<string>;
  /** Frees all pictures, once no screen shows one. */
  drop(): void;
}

/** Without `filmAddress` films have no picture. */
export function createAssetImages(
  thumbnailAddress: PageServices["thumbnailAddress"],
  filmAddress?: PageServices["filmAddress"],
): AssetImages {
  const addresses = new Map<string, Promise<string>>();
  const films = createSerialQueue();

  function read({ uri, mimeType }: AssetFile): Promise<string> {
    if (!isFilm({ mimeType })) return thumbnailAddress(uri, EDGE).then(blobAddress);
    if (!filmAddress) return Promise.reject(new Error("Films have no picture here."));
    return films(async () => frameOfFilm(await filmAddress(uri), EDGE));
  }

  return {
    address(revision) {
      const { id } = revision;
      const known = addresses.get(id);
      if (known) return known;
      const address = read(revision);
      address.catch(() => addresses.delete(id));
      addresses.set(id, address);
      return address;
    },
    drop() {
      for (const address of addresses.values()) address.then(URL.revokeObjectURL, () => {});
      addresses.clear();
    },
  };
}

/** The shot's clip in the film, or else its newest one, for `address`. */
export function shownClip({ generationAttempts, timeline }: DramaProjectDocument, shot: string): AssetFile | undefined {
  const clips = generationAttempts.filter(({ shotId, outputUri }) => shotId === shot && outputUri);
  const chosen = timeline.clips?.find(({ shotId }) => shotId === shot)?.takeId;
  const made = clips.find(({ takeId }) => takeId && takeId === chosen) ?? clips.at(-1);
  return made?.outputUri ? { id: made.id, uri: made.outputUri, mimeType: "video/mp4" } : undefined;
}

type DrawAsset = (images: AssetImages, revision: AssetFile, alt?: string) => TemplateResult;

/** A revision's picture as soon as it has been read; a sign for a film or an unreadable file. */
export const assetImage = drawnWith((src, alt) => html`<img src=${src} alt=${alt} draggable="false" />`);

/** The same for a board with hundreds of small pictures: a background needs no clip of its own, which takes time at every frame. */
export const assetThumb = drawnWith(
  (src, alt) => html`<span class="picture" role="img" aria-label=${alt} style="background-image:url(${src})"></span>`,
);

function drawnWith(draw: (src: string, alt: string) => TemplateResult): DrawAsset {
  // The same promise at every render, or the picture would blink.
  const drawn = new WeakMap<Promise<string>, Promise<TemplateResult>>();
  return (images, revision, alt = "") => {
    const address = images.address(revision);
    let shown = drawn.get(address);
    if (!shown) {
      shown = address.then(
        (src) => draw(src, alt),
        () => icon(isFilm(revision) ? "movie" : "photo-off"),
      );
      drawn.set(address, shown);
    }
    return html`${until(shown, "")}`;
  };
}

const isFilm = ({ mimeType }: Pick<AssetFile, "mimeType">): boolean => mimeType.startsWith("video/");
