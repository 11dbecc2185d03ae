/*
 * Turns what is pasted into the composer or dropped on the conversation into attachments, and
 * leaves or types as text what is only text. Files carried by the event itself win; a paste
 * without them asks the system's clipboard, first for files and then for an image. The handlers
 * cancel the browser's own action before their first await, since it can't be cancelled later.
 * Clipboard results are added to the session that was current before the wait.
 */
import type { Session } from "../../../shared/session/session.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { addAttachmentsIn, receiveComposerAttachments } from "../attachments/attachment-list.ts";
import { parsePlainWindowsPaths } from "../attachments/attachment-paths.ts";
import {
  attachmentsFromDataTransfer,
  attachmentsFromFileList,
  handlePasteClipboardFileFallback,
} from "../attachments/attachment-records.ts";
import { typeIntoComposer } from "./composer-input.ts";

const t = defineTexts({
  pasted: { "zh-CN": "粘贴的附件", "en-US": "Pasted attachments" },
  dropped: { "zh-CN": "拖入的附件", "en-US": "Dropped attachments" },
});

export function listenToPasteAndDrop(): void {
  el.composer.addEventListener("paste", handlePaste);

  // Files may be dropped anywhere on the conversation; the composer's card shows where they go.
  const zone = el.viewWorkbench;
  const mark = (over: boolean) => el.composerCard.classList.toggle("is-drop-target", over);
  zone.addEventListener("dragover", (event) => {
    // A browser refuses a drop unless dragover is cancelled, so only drags with files are
    // cancelled here. Dragged text keeps the browser's own treatment.
    if (!offersAttachments(event)) return;
    event.preventDefault();
    mark(true);
  });
  zone.addEventListener("dragleave", ({ relatedTarget }) => {
    // The event also fires when the pointer passes from one child to another, and then
    // relatedTarget still lies in the zone. Outside the window it is null, which clears the mark.
    if (!(relatedTarget instanceof Node && zone.contains(relatedTarget))) mark(false);
  });
  zone.addEventListener("drop", (event) => {
    mark(false);
    // A drop without files counts only on the card, where it may still be a file link or a Windows
    // path.
    if (offersAttachments(event) || el.composerCard.contains(event.target as Node)) handleDrop(event);
  });
}

function offersAttachments({ dataTransfer }: DragEvent): boolean {
  return dataTransfer?.types.includes("Files") === true;
}

function handleDrop(event: DragEvent): void {
  const data = event.dataTransfer;
  if (!data || isOrdinaryText(data)) return;
  event.preventDefault();
  void receiveComposerAttachments(() => attachmentsFromDataTransfer(data, "drop"), data.files[0]?.name || t("dropped"));
}

/** A sentence or a link, which the browser puts where it is dropped. */
function isOrdinaryText(data: DataTransfer): boolean {
  const text = data.getData("text/plain");
  const namesFiles = /^file:/im.test(data.getData("text/uri-list")) || parsePlainWindowsPaths(text).length > 0;
  return data.files.length === 0 && text.trim() !== "" && !namesFiles;
}

async function handlePaste(event: ClipboardEvent): Promise<void> {
  const files = [...(event.clipboardData?.files ?? [])];
  if (files.length > 0) {
    event.preventDefault();
    await receiveComposerAttachments(() => attachmentsFromFileList(files, "paste"), files[0]?.name || t("pasted"));
    return;
  }

  const text = event.clipboardData?.getData("text/plain") ?? "";
  if (parsePlainWindowsPaths(text).length > 0) {
    // Cancelled before the wait, so the path has to be typed by hand when the clipboard turns out
    // to hold no files.
    event.preventDefault();
    if (!(await attachClipboardFiles())) typeIntoComposer(text);
    return;
  }

  // Read before the wait, so that the image goes to the session in which it was pasted.
  const { session } = state;
  const offersImage = event.clipboardData?.types.some((type) => /^image\//i.test(type)) === true;
  if (offersImage || text !== "") event.preventDefault();
  if (!offersImage && text !== "") typeIntoComposer(text);
  if (!(await attachClipboardFiles()) && offersImage) await handlePasteClipboardImageFallback(session);
}

/** Returns true if the system's clipboard held files. */
async function attachClipboardFiles(): Promise<boolean> {
  const { session } = state;
  const attachments = await handlePasteClipboardFileFallback();
  if (attachments.length === 0) return false;
  addAttachmentsIn(session, attachments);
  render();
  return true;
}

function handlePasteClipboardImageFallback(session: Session | null): Promise<void> {
  return receiveComposerAttachments(
    async () => {
      const image = await corvantaApi.readClipboardImageAttachment();
      return image ? [image] : [];
    },
    t("pasted"),
    session,
  );
}
