/*
 * Draws the details of the selected asset: its picture, name, actions and the projects that use
 * it. The usage is read elsewhere and kept in the library's state, so this code only shows the
 * state it finds.
 */
import { html, type TemplateResult } from "lit-html";
import type { DramaAssetUsage } from "../../../../shared/drama/asset-records.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { detailActions } from "./asset-actions.ts";
import { assetPreview } from "./preview.ts";
import { type AssetLibrary, findAsset } from "./state.ts";
import { t } from "./texts.ts";

export function assetDetail(library: AssetLibrary): TemplateResult {
  const asset = findAsset(library, library.selected);
  // Without a selected asset that can be found, a hint takes the place of the details.
  if (!asset) return html`<p class="drama-assets-hint">${t("choose")}</p>`;
  return html`<div class="drama-assets-picture">${assetPreview(library.images, asset)}</div>
    <h3>${asset.name}</h3>
    <p>${t(asset.kind)}${asset.revision > 1 ? ` · ${t("revision", { revision: asset.revision })}` : ""}</p>
    <div class="drama-assets-actions">
      ${detailActions(library, asset).map(
        ({ label, icon: glyph, disabled, run }) =>
          html`<button type="button" class="button quiet" ?disabled=${disabled} @click=${run}>${icon(glyph)}${label}</button>`,
      )}
    </div>
    <section>
      <h4>${t("usage")}</h4>
      ${usage(library)}
    </section>`;
}

function usage({ api, usage, openProject }: AssetLibrary): TemplateResult {
  if (!api.getPromptCorvantaDramaAssetUsage) return html`<p>${t("usage.noService")}</p>`;
  // The state's name is part of the text key, so "reading" needs a text "usage.reading", and so
  // does any further state.
  if (usage.state !== "ready") return html`<p role="status">${t(`usage.${usage.state}`)}</p>`;
  const { projects } = usage;
  if (projects.length === 0) return html`<p role="status">${t("usage.none")}</p>`;
  // The list serves as a menu: its first option is a prompt and opens nothing. Without openProject
  // it is disabled and merely names the projects.
  return html`<p role="status">${t("usage.count", { count: projects.length })}</p>
    ${selectControl({
      label: t("usage.choose"),
      value: "",
      options: [
        { value: "", label: t("usage.first") },
        ...projects.map((project) => ({ value: project.projectId, label: usageLabel(project) })),
      ],
      disabled: !openProject,
      choose: (projectId) => projectId !== "" && openProject?.(projectId),
    })}`;
}

/**
 * Names only the strongest use: an asset with 3 shots and 5 canvas nodes is described by its
 * shots, and one with neither by the general text. The episode titles stand between the project's
 * title and the use.
 */
function usageLabel({ title, episodeTitles, shotCount, canvasNodeCount }: DramaAssetUsage): string {
  const use =
    shotCount > 0
      ? t("usage.shots", { count: shotCount })
      : canvasNodeCount > 0
        ? t("usage.pictures", { count: canvasNodeCount })
        : t("usage.asset");
  return [title, ...episodeTitles, use].join(" · ");
}
