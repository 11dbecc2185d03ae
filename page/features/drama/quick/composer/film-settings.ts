/*
 * Opens a dialog with the lengths a quick film can have and writes each choice straight into the
 * draft, so nothing is left to apply at the end.
 */
import { segmentedChoice } from "../../../../controls/choice.ts";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { QUICK_DURATIONS, QUICK_SHOT_COUNT } from "../draft.ts";
import { markDialog } from "../mark-dialog.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { changeDraft } from "./change-draft.ts";
import { t } from "./texts.ts";

/** How long the film will be. A choice holds at once. */
export function openFilmSettings(screen: QuickScreen): void {
  const dialog = openDialog({
    title: t("settings"),
    signal: screen.options.whileShown?.(),
    content: () =>
      segmentedChoice({
        label: t("settings"),
        value: String(screen.options.draft.durationMs),
        options: QUICK_DURATIONS.map((durationMs) => ({ value: String(durationMs), label: lengthOf(durationMs) })),
        // The control deals in strings, so "30000" is matched back to the number 30_000. One is
        // always found, because the options come from the same list.
        choose: (value) =>
          changeDraft(screen, { durationMs: QUICK_DURATIONS.find((known) => String(known) === value)! }),
      }),
    actions: [{ answer: "done", label: t("done") }],
  });
  markDialog(dialog, "settings");
}

/**
 * For 45_000 ms this gives 45 seconds in all and 15 for each of the three shots.
 */
const lengthOf = (durationMs: number): string =>
  t("duration", { seconds: durationMs / 1000, each: durationMs / 1000 / QUICK_SHOT_COUNT });
