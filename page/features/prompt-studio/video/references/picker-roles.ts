import type { FrameRole } from "../../../../../shared/media/reference-limits.ts";
import type { VideoStudio } from "../studio.ts";

/** A place that takes files. For "reference", the kind of the file decides on its role. */
export type PickerRole = FrameRole | "reference_video" | "reference";

export function pickerRoleMatchesMode({ state: { mode, providerId } }: VideoStudio, role: PickerRole): boolean {
  switch (role) {
    case "reference":
      return mode === "reference" || (mode === "edit" && providerId !== "velmora");
    case "reference_video":
      return mode === "edit" || mode === "extend";
    case "last_frame":
      return mode === "first-last-frame";
    case "first_frame":
      return mode === "first-frame" || mode === "first-last-frame";
  }
}
