import { returnToComposer } from "../../../composer/editing/composer-text.ts";
import { isTextField } from "../../../controls/floating/double-click.ts";
import { el } from "../../elements.ts";
import { isWorkbenchCovered } from "../../modals.ts";
import { render } from "../../render.ts";
import type { ImageLightbox } from "../../state/conversation.ts";
import { state } from "../../state.ts";
import { handleOpenWorkspace } from "../../threads/workspaces.ts";
import { neighbours } from "../neighbours.ts";
import { closeCommandPalette, openCommandPalette } from "../palette/command-palette.ts";
import { closeTopmost } from "./escape.ts";
import { holdsUnsavedEdits, reloadWorkbenchPreservingComposerDraft } from "./reload.ts";

/** Keys that nobody nearer to the focus has taken. */
export function handlePageKey(event: KeyboardEvent): void {
  // The login gate makes the workbench inert.
  if (event.defaultPrevented || event.isComposing || el.shell.inert) return;
  // The letter follows the focus.
  if (isMeantForComposer(event)) returnToComposer();
  const act = actionFor(event);
  if (!act) return;
  event.preventDefault();
  act();
  render();
}

/** A letter after a click into the conversation, where it would be lost. */
function isMeantForComposer({ key, target, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  const isLetter = key.length === 1 && key !== " " && !ctrlKey && !metaKey && !altKey;
  if (!isLetter || !(target instanceof Element) || isTextField(target) || isWorkbenchCovered()) return false;
  return target === document.body || el.conversationBody.contains(target);
}

function actionFor(event: KeyboardEvent): (() => void) | undefined {
  const { target, ctrlKey, metaKey, altKey, shiftKey } = event;
  const key = event.key.toLowerCase();
  if (key === "escape") return closesByItself(target) ? undefined : closeTopmost;

  const isInComposer = target instanceof Node && el.composerPlace.contains(target);
  const reloads = key === "f5" || (key === "r" && (ctrlKey || metaKey) && !altKey);
  // Elsewhere the browser reloads by itself, and asks nobody.
  if (reloads && (isInComposer || holdsUnsavedEdits())) return () => void reloadWorkbenchPreservingComposerDraft();
  const viewerAction = state.imageLightbox && imageViewerAction(event.key, state.imageLightbox);
  if (viewerAction) return viewerAction;
  if ((!ctrlKey && !metaKey) || isWorkbenchCovered()) return;
  // There Ctrl+K deletes to the end of the line.
  const isMac = navigator.platform.startsWith("Mac");
  if (isMac && !metaKey && target instanceof Element && isTextField(target)) return;
  if (key === "k") return state.commandPaletteOpen ? closeCommandPalette : openCommandPalette;
  if (key === "f" && shiftKey) return openThreadSearch;
  // The application menu would act by way of the host, and the next keys would be quicker.
  if (key === "o" && !shiftKey && !altKey) return () => void handleOpenWorkspace();
}

/** Such dialogs and menus go with the key's own effect, which must stay. */
function closesByItself(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest("dialog, [popover]") !== null;
}

function imageViewerAction(key: string, viewer: ImageLightbox): (() => void) | undefined {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
  if (step) {
    const last = neighbours.imageLightboxCompletedItems(viewer).length - 1;
    const index = Math.max(0, Math.min(last, viewer.index + step));
    return () => {
      state.imageLightbox = { ...viewer, index };
    };
  }
  const zoomStep = { "+": 0.12, "=": 0.12, "-": -0.12 }[key];
  const zoom = viewer.zoom === "fit" ? 1 : viewer.zoom;
  return zoomStep ? () => neighbours.updateImageLightboxZoom(zoom + zoomStep) : undefined;
}

/** The sidebar draws its field. */
export function openThreadSearch(): void {
  state.threadSearchVisible = true;
}
