/*
 * Asks the user whether audio may be transcribed, and returns "transcribe", "skip" or "cancel".
 * `chooseForRecording` and `chooseForFile` only choose the wording; both pass through
 * `chooseTranscription`, which opens the dialog and adds the hint about the quota.
 */
import { html } from "lit-html";
import type { MeetingLibraryEntry } from "../../../shared/meetings/records.ts";
import { askInDialog, type DialogOptions } from "../../controls/floating/dialog.ts";
import { formatBytes } from "../../texts/byte-sizes.ts";
import type { Assistant } from "./assistant.ts";
import { t } from "./texts.ts";

type ChoiceView = Record<"eyebrow" | "title" | "copy" | "confirmLabel" | "skipLabel", string> &
  Pick<DialogOptions<Choice>, "isUnasked">;
type Choice = "transcribe" | "skip" | "cancel";

/** Nothing is sent to the transcription service without this question. */
async function chooseTranscription({ page }: Assistant, view: ChoiceView): Promise<Choice> {
  // One question at a time: while one is open, a second call is answered with "cancel" at once and
  // shows nothing.
  if (document.querySelector(".meeting-choice[open]")) return "cancel";
  const answer = await askInDialog({
    title: view.title,
    text: view.copy,
    className: "meeting-choice",
    content: html`<p class="meeting-choice-hint"><strong>${view.eyebrow}</strong>${t("quotaHint")}</p>`,
    actions: [
      { answer: "skip", label: view.skipLabel },
      { answer: "transcribe", label: view.confirmLabel },
    ],
    signal: page.whileShown(),
    isUnasked: view.isUnasked,
    isCostly: true,
  });
  // "cancel" has no button of its own. It stands for a dialog that ended without an answer, so
  // callers can tell that from a deliberate "skip".
  return answer ?? "cancel";
}

export function chooseForRecording(assistant: Assistant): Promise<Choice> {
  return chooseTranscription(assistant, {
    eyebrow: t("recordingEyebrow"),
    title: t("recordingQuestion"),
    copy: t("recordingCopy"),
    confirmLabel: t("transcribeLive"),
    skipLabel: t("recordOnly"),
  });
}

function buildTranscribeConfirmCopy(
  { sizeBytes, hasTranscript }: MeetingLibraryEntry,
  language: Assistant["settings"]["language"],
): string {
  // An empty language setting is shown as detected automatically. For "en" and a file with a
  // transcript, the copy ends "Spoken language: English. The current transcript will be replaced."
  const copy = t("fileCopy", { size: formatBytes(sizeBytes), language: t(language || "automatic") });
  return hasTranscript ? `${copy} ${t("replaces")}` : copy;
}

export function chooseForFile(
  assistant: Assistant,
  entry: MeetingLibraryEntry,
  context: "imported" | "library",
): Promise<Choice> {
  return chooseTranscription(assistant, {
    eyebrow: t(context),
    title: t("fileQuestion", { name: entry.name }),
    copy: buildTranscribeConfirmCopy(entry, assistant.settings.language),
    confirmLabel: t("transcribeNow"),
    skipLabel: t("transcribeLater"),
    isUnasked: context === "imported",
  });
}
