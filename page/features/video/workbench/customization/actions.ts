// Entering the customization view, and what it asks of the user, the model and the host.
import type { PictureRole } from "../../../../../shared/video/attachment-roles.ts";
import type {
  ClipCustomizationSchema,
  ClipFieldSchemaOf,
} from "../../../../../shared/video/clip-customization/schema.ts";
import type { ClipCustomizationDraft } from "../../clip/draft.ts";
import { firstDraft, withFittingFields } from "../../clip/first-draft.ts";
import { freezeClipCustomizationSpec } from "../../clip/freeze-spec.ts";
import { videoReelmarkCustomizationAssistError } from "../../clip/gates.ts";
import { remainingSamples } from "../../clip/samples/samples.ts";
import { renewEvidence, syncDirectObjective } from "../envelope-edits.ts";
import { type CustomizationAssist, selectedStyle, type Workbench } from "../panel-state.ts";
import { schemaOf } from "../panel-styles.ts";

/**
 * An edit returns a new draft and must leave the one it is given untouched: editDraft compares the
 * two to find out what changed.
 */
export type DraftEdit = (draft: ClipCustomizationDraft, schema: ClipCustomizationSchema) => ClipCustomizationDraft;

/**
 * Without a selected style, or with a blank wish, nothing is prepared and the present view is only
 * drawn again.
 */
export function beginCustomization(workbench: Workbench): void {
  const { state } = workbench;
  syncDirectObjective(workbench);
  const style = selectedStyle(workbench);
  if (style && state.intent.trim()) {
    // The user has just confirmed this style with the present context in view.
    renewEvidence(state);
    const schema = schemaOf(style);
    // What is still being filled in already holds the wish, and perhaps another text that was typed since.
    const wish = state.resumes ? "" : state.intent;
    // The model has read the wish as it was at first.
    const wishedTexts = wish === state.contextSummary ? state.wishedTexts : undefined;
    const first = firstDraft(style.key, schema, state.contextEnvelope, state.lastClip, wish, wishedTexts);
    state.customizationDraft = withFittingFields(first, schema, state.editedFields);
    state.customizationAssist = undefined;
    state.refreshNotice = "";
    state.failure = "";
    state.asksAboutSamples = false;
    // Together with the draft set above, this switches the panel to the customization view at the
    // next drawing. The messages cleared before it belonged to the earlier attempt.
    state.preflight = true;
  }
  workbench.draw();
}

/**
 * The common way for editors to change the draft. It does nothing while no style is selected or no
 * draft exists.
 */
export function editDraft(workbench: Workbench, edit: DraftEdit): void {
  const { state } = workbench;
  const style = selectedStyle(workbench);
  const before = state.customizationDraft;
  if (!style || !before) return;
  state.customizationDraft = edit(before, schemaOf(style));
  // Fields are compared by index, so an edit has to keep their order. If only the third field
  // differs, only that one is noted as edited, and beginCustomization can carry it into the draft
  // of another style.
  for (const [index, field] of state.customizationDraft.fields.entries()) {
    if (JSON.stringify(field) !== JSON.stringify(before.fields[index])) state.editedFields.set(field.fieldId, field);
  }
  // Both the failure and the question about samples referred to the content before this edit.
  state.failure = "";
  state.asksAboutSamples = false;
  workbench.draw();
}

/**
 * Anything can be thrown in JavaScript, so a value that is no Error is shown as its string.
 */
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** `role` is absent for a logo field. */
export async function pickPicture(
  workbench: Workbench,
  place: (attachmentId: string) => DraftEdit,
  role?: PictureRole,
): Promise<void> {
  const { state, callbacks } = workbench;
  // Taken before the wait, because the user may select another style while the picker is open.
  const { selectedKey, intent } = state;
  try {
    const pick = await (role ? callbacks.onPickMedia?.(intent, role) : callbacks.onPickLogo?.(intent));
    // Ends here if nothing was picked, or if the panel has been left or opened anew meanwhile,
    // which replaces the state object.
    if (!pick || workbench.state !== state) return;
    // The envelope is taken over even when another style is selected by now. Only placing the
    // picture is given up then, since the slot belonged to the former style.
    state.contextEnvelope = structuredClone(pick.envelope);
    if (state.selectedKey !== selectedKey) return;
    // The picture changes the context, but it was picked for this very style.
    if (!state.reconfirmationRequired) renewEvidence(state);
    editDraft(workbench, place(pick.attachmentId));
  } catch (error) {
    // Written to the state that the pick began with, so an opening made since does not show it.
    state.failure = messageOf(error);
    workbench.draw();
  }
}

/**
 * Asks for shorter texts for one list. The answer is written into the record made here, not into
 * the state, and is shown only as long as the state still holds that record.
 */
export async function requestAssist(
  workbench: Workbench,
  { fieldId, label, maxItems, maxCharacters }: ClipFieldSchemaOf<"text_list">,
  values: string[],
): Promise<void> {
  const { state, callbacks } = workbench;
  // Typing drops this record from the state, and with it an answer that is still to come.
  const assist: CustomizationAssist = { fieldId };
  state.customizationAssist = assist;
  workbench.draw();
  // A list without an upper limit must not grow: four texts ask for at most four back.
  const request = { fieldId, label, values, maxItems: maxItems ?? values.length, maxCharacters };
  // A host without this callback and a request that is rejected both give undefined, which is
  // reported below as an unavailable provider.
  const answer = await callbacks
    .requestCustomizationAssist?.({ styleKey: state.selectedKey!, ...request })
    .catch(() => undefined);
  if (answer && !answer.fallbackReason) assist.values = answer.values;
  else assist.error = videoReelmarkCustomizationAssistError(answer?.fallbackReason ?? "provider_unavailable");
  workbench.draw();
}

/**
 * Takes two presses when sample texts remain: the first only asks about them, the second generates
 * with them. An edit in between withdraws the question, so the next press checks again.
 */
export async function generateSelection(workbench: Workbench): Promise<void> {
  const { state, callbacks } = workbench;
  const { source, intent, recommendationEvidence, customizationDraft: draft } = state;
  const style = selectedStyle(workbench);
  // Keeps a second press from starting another generation while one is running, and holds back a
  // draft that is not valid.
  if (state.generating || !style || draft?.validation.state !== "valid") return;
  if (!state.asksAboutSamples && remainingSamples(draft.fields, schemaOf(style)).length > 0) {
    state.asksAboutSamples = true;
    workbench.draw();
    return;
  }
  state.asksAboutSamples = false;
  state.generating = true;
  state.failure = "";
  workbench.draw();
  try {
    // Inside the try, so that a throw while freezing also ends as a message in the bar and does
    // not leave the panel generating.
    const customizationSpec = freezeClipCustomizationSpec(draft, schemaOf(style));
    await callbacks.onGenerate?.({ style, source, intent, customizationSpec, recommendationEvidence });
  } catch (error) {
    state.failure = messageOf(error);
  }
  state.generating = false;
  workbench.draw();
}
