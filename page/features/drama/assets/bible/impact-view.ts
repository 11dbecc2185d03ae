/*
 * Puts the old and new revision of an asset's settings side by side, with a checkbox for each shot
 * that the check found, and draws the buttons that check again and apply. All state lives in the
 * impact object: checkImpact fills its targets and tick sets, the checkboxes change those sets in
 * place, and chosenTargets reads them to decide whether applying is possible. A change shows only
 * after library.render, so the tick handler calls it itself.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { assetPreview } from "../preview.ts";
import type { AssetLibrary } from "../state.ts";
import { applyImpact, BIBLE_FIELDS, type BibleImpact, checkImpact, chosenTargets } from "./impact.ts";
import { t } from "./texts.ts";

/** The old settings beside the new ones, and below them the shots that refer to the old ones. */
export const impactView = (library: AssetLibrary, impact: BibleImpact): TemplateResult =>
  html`<form data-drama-bible-impact>
    <div class="drama-bible-versions">
      ${version(library, t("old"), impact.opened)} ${version(library, t("new"), impact.saved)}
    </div>
    <fieldset ?disabled=${library.busy}>
      ${impact.shown.map((target, position) => checklist(library, impact, target, position))}
    </fieldset>
  </form>`;

/**
 * A missing bible and an empty text both show as "Empty", and a missing bible counts as unlocked.
 */
const version = (library: AssetLibrary, heading: string, asset: DramaAssetRevision): TemplateResult =>
  html`<section>
    <h3>${heading}</h3>
    ${assetPreview(library.images, asset)}
    <ul>
      ${BIBLE_FIELDS.map((name) => html`<li>${t("line", { label: t(name) })}${asset.bible?.[name] || t("empty")}</li>`)}
      <li>${t(asset.bible?.locked ? "ai.keeps" : "ai.extends")}</li>
    </ul>
  </section>`;

/**
 * The position ties a target to its tick set: target 1 uses ticked[1]. The targets must therefore
 * be drawn in their original order, with none filtered out before.
 */
function checklist(
  library: AssetLibrary,
  { ticked }: BibleImpact,
  { projectTitle, episodeTitle, shotIds, shotLabels }: BibleImpact["shown"][number],
  position: number,
): TemplateResult {
  const chosen = ticked[position]!;
  const toggle = (shotId: string) => {
    // Set.delete returns true if the shot was ticked, so this one call both tests and unticks it.
    if (!chosen.delete(shotId)) chosen.add(shotId);
    // The apply button depends on the number of ticks, so it has to be drawn again too.
    library.render();
  };
  // The user's click changes the box behind lit's back, so live compares with the box itself and
  // not with the last drawn value. A shot without a label of its own is numbered by its place in
  // the target: the second one becomes "Affected shot 2".
  return html`<fieldset>
    <legend>${projectTitle === episodeTitle ? projectTitle : `${projectTitle} · ${episodeTitle}`}</legend>
    ${shotIds.map(
      (shotId, index) =>
        html`<label class="check">
          <input
            type="checkbox"
            value=${shotId}
            data-drama-bible-target=${position}
            .checked=${live(chosen.has(shotId))}
            @change=${() => toggle(shotId)}
          />${
            Object.hasOwn(shotLabels, shotId)
              ? labelInLanguage(shotLabels[shotId]!)
              : t("shot", { position: index + 1 })
          }
        </label>`,
    )}
  </fieldset>`;
}

/** The host begins a shot's label in Chinese. */
const labelInLanguage = (label: string): string =>
  label.replace(/^镜头 (\d+)/, (_, number: string) => t("shot.numbered", { number }));

/**
 * After a refused change the ticks stay visible, but chosenTargets returns nothing without a
 * preview, so applying stays disabled until a new check succeeds. That check starts with empty
 * tick sets.
 */
export const impactActions = (library: AssetLibrary, impact: BibleImpact): TemplateResult =>
  html`<button
      type="button"
      class="button"
      data-drama-bible-recheck
      ?disabled=${library.busy}
      @click=${() => checkImpact(library, impact)}
    >
      ${t("recheck")}
    </button>
    <button
      type="button"
      class="button primary"
      data-drama-bible-apply
      ?disabled=${library.busy || !library.api.applyPromptCorvantaDramaAssetChange || chosenTargets(impact).length === 0}
      @click=${() => applyImpact(library, impact)}
    >
      ${t("apply")}
    </button>`;
