import type { ExpertSelection } from "../../../shared/session/submission.ts";

/** Stands for the check of a chosen expert until there is a catalogue of them: none can be chosen. */
export function validateExpertSelection(
  _host: object,
  selection: ExpertSelection | null | undefined,
): ExpertSelection | null {
  if (!selection) return null;
  throw new Error("The selected expert is unavailable or has changed. Please select the expert again and retry.");
}
