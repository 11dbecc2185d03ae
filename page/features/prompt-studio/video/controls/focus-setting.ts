/*
 * Takes the key of a prompt field, finds the matching control and puts the focus there.
 */
import { preparePromptCorvantaVideoSemanticPicker } from "../references/frames-to-references.ts";
import { focusVideoPickerTarget } from "../references/picker.ts";
import { type SettingKey, settingId } from "../screen/setting-id.ts";
import type { VideoStudio } from "../studio.ts";

/**
 * Typed as plain strings so that `includes` accepts an arbitrary key, while `satisfies` still
 * checks the entries.
 */
const SETTINGS: readonly string[] = ["ratio", "duration", "model", "resolution"] satisfies SettingKey[];

/** Leads from a field of the prompt to the control that it stands for. */
export async function focusPromptCorvantaVideoCustomizationControl(
  studio: VideoStudio,
  semanticKey: string,
): Promise<void> {
  // "reference_1" waits for the picker, "ratio" looks up its element, and an unknown key gives
  // false and moves nothing.
  const target = semanticKey.startsWith("reference_")
    ? await preparePromptCorvantaVideoSemanticPicker(studio)
    : SETTINGS.includes(semanticKey) && document.getElementById(settingId(semanticKey as SettingKey));
  if (target) focusVideoPickerTarget(target);
}
