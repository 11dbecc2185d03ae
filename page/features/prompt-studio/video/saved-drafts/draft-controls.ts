/*
 * Draws the draft selector, the save button with its status, and a button for a missing product
 * picture. The list comes from savedVideoDrafts, so a draft appears there only once it has been
 * saved. A choice goes through switchDraft, which saves the draft on display before
 * applySavedVideoDraft replaces it, and redraws the selector if the switch can't happen. While a
 * reference upload runs, selector and save button are disabled.
 */
import { html, nothing, render } from "lit-html";
import { selectControl } from "../../../../controls/choice.ts";
import { icon } from "../../../../controls/icon.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { preparePromptCorvantaVideoSemanticPicker } from "../references/frames-to-references.ts";
import { focusVideoPickerTarget } from "../references/picker.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";
import { applySavedVideoDraft, lacksProductPicture } from "./apply-draft.ts";
import { beginNavigation, videoDraftNavigationBlocked } from "./draft-navigation.ts";
import { editableVideoDraft } from "./draft-snapshot.ts";
import { flushVideoDraft } from "./save-draft.ts";

const t = defineTexts({
  drafts: { "zh-CN": "未生成的视频草稿", "en-US": "Video drafts not generated yet" },
  choose: { "zh-CN": "选择草稿", "en-US": "Choose a draft" },
  empty: { "zh-CN": "未填写 Prompt 的草稿", "en-US": "Draft without a prompt" },
  save: { "zh-CN": "保存草稿", "en-US": "Save draft" },
  addProduct: { "zh-CN": "添加产品参考图", "en-US": "Add a product picture" },
});

/** Draws the selector of the drafts, and whether the current one is saved. */
export function renderVideoDraftControls(studio: VideoStudio): void {
  const { state, savedVideoDrafts, referenceUpload, videoDraftSaveStatus, elements } = studio;
  const drafts = [...savedVideoDrafts.values()];
  // A draft not saved yet has no option of its own. The selector then gets an empty value and an
  // extra option to match it.
  const isListed = savedVideoDrafts.has(state.revisionJobId);
  const { videoDraftSource: source, references } = state;
  // Governs both the save button and the status, so a job already sent shows no draft status.
  const isEditable = editableVideoDraft(studio);
  render(
    html`${selectControl({
      label: t("drafts"),
      value: isListed ? state.revisionJobId : "",
      options: [
        ...(isListed ? [] : [{ value: "", label: t("choose") }]),
        ...drafts.map((draft) => ({ value: draft.jobId, label: titleOf(draft) })),
      ],
      disabled: referenceUpload !== null || drafts.length === 0,
      choose: (jobId) => void switchDraft(studio, jobId),
    })}
      <button
        type="button"
        class="button quiet small"
        ?disabled=${referenceUpload !== null || !isEditable}
        @click=${() => void flushVideoDraft(studio)}
      >
        ${t("save")}
      </button>
      <span class="video-draft-status" role="status">${isEditable ? videoDraftSaveStatus : ""}</span>
      ${
        lacksProductPicture({ source, references })
          ? html`<button type="button" class="button small video-add-product" @click=${() => void showMaterial(studio)}>
              ${icon("photo-plus")}${t("addProduct")}
            </button>`
          : nothing
      }`,
    elements.draftControls,
  );
}

/**
 * A prompt of 40 characters is cut to its first 32, and one of spaces alone gets the text for an
 * empty draft.
 */
const titleOf = ({ prompt }: VideoDraft): string => prompt.trim().slice(0, 32) || t("empty");

async function switchDraft(studio: VideoStudio, jobId: string): Promise<void> {
  if (!videoDraftNavigationBlocked(studio)) {
    // Has to come before the save: saveVideoDraftSnapshot notes the sequence when it starts and
    // wouldn't list the draft if the number rose afterwards. A second choice during the save
    // raises it again and so cancels this one.
    const isCurrent = beginNavigation(studio);
    const isFlushed = await flushVideoDraft(studio);
    // Looked up after the save, because the list can change during the wait; a draft that has gone
    // leaves the current one on display.
    const draft = studio.savedVideoDrafts.get(jobId);
    // The block is asked about a second time, as an upload or a revision may have begun while the
    // draft was being saved.
    if (isFlushed && draft && isCurrent() && !videoDraftNavigationBlocked(studio)) {
      applySavedVideoDraft(studio, draft);
      return;
    }
  }
  // The selector shows the draft that stays.
  studio.renderDraftControls();
}

/** A plan begins as a draft of text alone, which has no place for pictures. */
async function showMaterial(studio: VideoStudio): Promise<void> {
  // Preparation may change the studio, so the state is spread only after it. The focus comes last,
  // when the setup step has been drawn.
  const target = await preparePromptCorvantaVideoSemanticPicker(studio);
  studio.state = { ...studio.state, activeStep: "setup" };
  studio.render();
  if (target) focusVideoPickerTarget(target);
}
