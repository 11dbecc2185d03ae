/*
 * Copies a text to the clipboard and tells the user how it went; blank text is passed over without
 * a message.
 */
import { t } from "../tasks/texts.ts";
import { type ImageStudio, notifyPromptCorvanta } from "./image-studio.ts";

export async function copyPromptCorvantaText(studio: ImageStudio, text: string): Promise<void> {
  if (text.trim() === "") return;
  // Absent where the page isn't trusted.
  const clipboard = navigator.clipboard as Clipboard | undefined;
  if (!clipboard) return notifyPromptCorvanta(studio, t("copyUnavailable"));
  // A refused write is turned into a message as well, so it doesn't reject the returned promise.
  const outcome = await clipboard.writeText(text).then(
    () => "copied" as const,
    () => "copyFailed" as const,
  );
  notifyPromptCorvanta(studio, t(outcome));
}
