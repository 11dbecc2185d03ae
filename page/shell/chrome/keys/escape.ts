import { state } from "../../state.ts";
import { closeMenusAndSurfaces } from "../navigation.ts";
import { railContentReview } from "../rail/right-rail.ts";

/** What lies over the window, from the topmost down, by the field that holds it open. */
const layers = [
  "skillDetailOpen",
  "skillManagementOpen",
  "threadDeleteTargetId",
  "projectRemoveTargetPath",
  "threadRenameTargetId",
  "threadWorkspaceModalOpen",
  "welcomeProjectPickerOpen",
] as const;

/** Closes the first thing that is open, and only that; with nothing in particular open, all surfaces. */
export function closeTopmost(): void {
  if (state.imageLightbox) {
    state.imageLightbox = null;
    return;
  }
  const { activeSecondarySurface: surface, approvalModalOpen, harnessCollapsed, rightRailMode } = state;
  // Every surface lies over the rail; only the hub and its panels step aside for the card that asks.
  const showsReview =
    surface === "none" && !harnessCollapsed && rightRailMode === "agent-office" && railContentReview() !== null;
  const showsCard = approvalModalOpen && (surface === "none" || surface === "skills");
  if (showsCard || showsReview) {
    state.approvalModalOpen = false;
    state.harnessCollapsed ||= showsReview;
    return;
  }
  for (const name of layers) {
    const value = state[name];
    if (!value) continue;
    Object.assign(state, { [name]: value === true ? false : null });
    return;
  }
  closeMenusAndSurfaces();
  state.approvalModalOpen = approvalModalOpen;
}
