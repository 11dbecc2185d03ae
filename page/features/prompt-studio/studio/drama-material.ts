// The image studio makes a character or a scene for a short drama: it remembers which draft asked, offers fitting cases,
// and hands the picture back.
import { html, nothing, type TemplateResult } from "lit-html";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { icon } from "../../../controls/icon.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { DEFAULT_PROMPT_LIBRARY_FILTER_STATE, type PromptLibraryFilters } from "../library/model/filters.ts";
import type { DramaAsset, DramaMaterialOrigin } from "./drama-studio.ts";
import { type ImageStudio, updateLibrary } from "./image-studio.ts";

const t = defineTexts({
  character: { "zh-CN": "为这部短剧准备角色", "en-US": "Making a character for this drama" },
  scene: { "zh-CN": "为这部短剧准备场景", "en-US": "Making a scene for this drama" },
  back: { "zh-CN": "返回短剧", "en-US": "Back to the drama" },
});

export const PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY = "corvanta.drama-material";

const presets: Record<DramaMaterialOrigin["kind"], Partial<PromptLibraryFilters>> = {
  character: { category: "image", subject: "character" },
  scene: { category: "image", subject: "landscape-nature" },
};

/** Shows the library with cases for the kind of picture that the drama needs. The caller opens the studio on it. */
export function openPromptCorvantaDramaMaterialCreation(studio: ImageStudio, origin: DramaMaterialOrigin): void {
  studio.dramaMaterialOrigin = origin;
  writeStoredJson(PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY, origin);
  studio.panelState = { ...studio.panelState, activeView: "library" };
  updateLibrary(studio, { filters: { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE, ...presets[origin.kind] } });
  studio.render();
}

export function readPromptCorvantaDramaMaterialOrigin(): DramaMaterialOrigin | undefined {
  const stored = readStoredJson(PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY);
  if (!isRecord(stored)) return undefined;
  const { draftId, kind, projectId } = stored;
  if (!isText(draftId) || (kind !== "character" && kind !== "scene")) return undefined;
  if (projectId !== undefined && !isText(projectId)) return undefined;
  return { draftId, kind, ...(projectId && { projectId }) };
}

export function clearPromptCorvantaDramaMaterialOrigin(studio: ImageStudio): void {
  studio.dramaMaterialOrigin = undefined;
  writeStoredJson(PROMPT_CORVANTA_DRAMA_MATERIAL_ORIGIN_KEY, null);
}

/** Hands a picture to the draft that asked for one of its kind. The request is forgotten once it has been met. */
export async function applyPromptCorvantaDramaMaterialReturn(studio: ImageStudio, asset: DramaAsset): Promise<boolean> {
  const { dramaMaterialOrigin: origin, options } = studio;
  if (origin?.kind !== asset.kind || !options.drama) return false;
  const isApplied = await options.drama.applyMaterial(origin, asset).catch((error) => {
    console.error("A picture could not be put into its drama:", error);
    return false;
  });
  if (isApplied) clearPromptCorvantaDramaMaterialOrigin(studio);
  return isApplied;
}

/** The line that tells for which drama the user is working; in the library and in the creator. */
export function renderPromptCorvantaDramaMaterialContext({
  dramaMaterialOrigin: origin,
  options,
}: ImageStudio): TemplateResult | typeof nothing {
  if (!origin) return nothing;
  return html`<div class="drama-material" data-prompt-drama-material-context=${origin.kind}>
    <p>${t(origin.kind)}</p>
    <button type="button" class="button quiet small" @click=${() => options.drama?.show()}>
      ${icon("arrow-left")}${t("back")}
    </button>
  </div>`;
}
