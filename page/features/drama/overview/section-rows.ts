/*
 * Turns the rows of a section into templates, with pictures, tags and a button to adjust a shot.
 * The contents and the usage of assets come ready from the overview; only the pictures arrive
 * later, so each shows a text until its address has resolved. Promises of drawn pictures are kept
 * across drawings, which lets `until` go on with what it already shows.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { until } from "lit-html/directives/until.js";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { type AssetImages, assetImage, shownClip } from "../asset-image.ts";
import { dramaAction } from "../look/action.ts";
import { overviewRow } from "../look/overview.ts";
import { shotFrame } from "../look/shot-frame.ts";
import type { Overview } from "./overview.ts";
import type { SectionRow } from "./section-contents.ts";
import { t } from "./texts.ts";

/** The rows of a section, on the sheet and in the drawer. */
export function sectionRows(overview: Overview, section: DramaSettlementSection): TemplateResult[] {
  // A note of spaces or line breaks alone counts as none, so it doesn't hide the placeholder.
  const hasNote = overview.notes.text(section).trim() !== "";
  return overview.contents[section].map(
    (row) =>
      html`<div
        class="drama-entry-row"
        data-drama-settlement-shot=${row.shotId ?? nothing}
        data-drama-settlement-placeholder=${row.isPlaceholder ? section : nothing}
        ?hidden=${row.isPlaceholder && hasNote}
      >
        ${overviewRow({
          title: row.title,
          pictures: pictures(overview, row),
          text: row.detail,
          tags: row.references && (row.references.length > 0 ? row.references : [t("noReferences")]),
          action: row.shotId && adjustAction(overview, row.shotId),
        })}
      </div>`,
  );
}

function adjustAction(overview: Overview, shotId: string): TemplateResult | typeof nothing {
  // Without a handler for editing shots there is nothing to adjust, and the row gets no button.
  const { onEditShot } = overview.options;
  if (!onEditShot) return nothing;
  return dramaAction({
    label: t("adjust"),
    disabled: overview.isBusy,
    marks: { "data-drama-settlement-edit-shot": shotId },
    run(event) {
      // The row may lie in a section's card, where a click opens the drawer; without this,
      // adjusting a shot would open it too.
      event.stopPropagation();
      // The handler gets the project from `saveAnd` and not the one in `options`.
      void overview.saveAnd((project) => onEditShot(project, shotId));
    },
  });
}

/** A shot without a reference shows its clip, or keeps the place of the picture that is still missing. */
function pictures(overview: Overview, row: SectionRow): unknown {
  // An empty list falls through to the clip, just like a missing one.
  if (row.assets?.length) return row.assets.map((asset) => pictureOf(overview, row, asset));
  // Only shots keep a place for a missing picture; other rows without assets have no figure at
  // all.
  if (!row.shotId) return undefined;
  const { project, images } = overview.options;
  const clip = shownClip(project, row.shotId);
  const media = clip && assetImage(images, clip);
  return html`<figure><span class="drama-frame">${shotFrame({ media })}</span></figure>`;
}

function pictureOf({ options, usage }: Overview, { shotId }: SectionRow, asset: DramaAssetRevision): TemplateResult {
  // Looked up by the revision's id. No entry means that none of the overview's shots use it, and
  // the caption says so. Rows of a shot get no caption, as they belong to one shot anyway.
  const shots = usage.get(asset.id);
  return html`<figure>
    <span class="drama-frame">${until(imageOf(options.images, asset), told(t("picture", { name: asset.name })))}</span>
    ${
      shotId
        ? nothing
        : html`<figcaption data-drama-settlement-asset-usage=${asset.id} data-adopted=${shots !== undefined}>
            ${shots ? t("usedIn", { shots: shots.join(t("and")) }) : t("unused")}
          </figcaption>`
    }
  </figure>`;
}

const told = (text: string) => html`<span class="blank"><small>${text}</small></span>`;

/** The same promise at every drawing, or the picture would blink. */
const drawn = new WeakMap<Promise<string>, Promise<TemplateResult>>();

function imageOf(images: AssetImages, asset: DramaAssetRevision): Promise<TemplateResult> {
  const address = images.address(asset);
  // Found only if `address` hands out the same promise as before; a new promise leads to a new
  // image, even for the same asset.
  const known = drawn.get(address);
  if (known) return known;
  // A failed address becomes a text with the asset's name, so the stored promise resolves either
  // way and `until` has something to show.
  const image = address.then(
    (src) => html`<img src=${src} alt=${asset.name} />`,
    () => told(t("pictureUnreadable", { name: asset.name })),
  );
  drawn.set(address, image);
  return image;
}
