/*
 * Turns editing of the previewed page on and off, and keeps the studio's record of edits and the
 * live preview in step. Typed texts arrive as messages from the preview and are recorded in
 * `studio.edits`. Replaced pictures, undo and redo go the other way: the record changes first, and
 * a command then shows the result. Messages are checked against the current preview token before a
 * handler sees them, and each handled one ends in a render.
 */
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { type EditorMessage, type EditorReport, isHtmlStudioEditorMessage } from "./editor/protocol.ts";
import type { PageEdit } from "./edits.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

/** Asks first where an edit of the page alone would not last. */
export async function toggleEditing(studio: Studio): Promise<void> {
  // Kept from before the question, because the preview can change while the dialog is open. An
  // answer given for another preview is dropped.
  const token = studio.previewToken;
  const needsWarning = studio.isRedrawn || studio.project;
  // The question comes only when editing is about to be turned on, and not again while `isWarned`
  // holds.
  if (studio.isEditorAvailable && !studio.editing && needsWarning && !studio.isWarned) {
    // A redrawn page is asked about first, even if it has a project. The other question is
    // therefore reached only with a project, which `askAboutBuiltPage` relies on.
    const answer = await (studio.isRedrawn ? askAboutRedrawnPage : askAboutBuiltPage)(studio);
    if (!answer || answer === "cancel" || token !== studio.previewToken) return;
    studio.isWarned = true;
    // Both "edit" and "copy" leave this false.
    studio.prefersProject = answer === "project";
  }
  studio.contextPoint = null;
  if (!studio.isEditorAvailable) {
    studio.say(studio.hasEditableContent ? "editorNotReady" : "nothingEditable");
  } else if (!studio.postEditorCommand({ type: "set-editing", editing: !studio.editing })) {
    studio.say("previewUnreachable");
  } else {
    // Flipped only after the command could be posted, so that an unreachable preview leaves the
    // studio's state as it was.
    studio.editing = !studio.editing;
    studio.selectedImageId = "";
    studio.say();
  }
}

export const namesOf = ({ path, buildCommand }: HtmlStudioProject) => ({
  project: displayNameForPath(path),
  command: buildCommand,
});

function askAboutRedrawnPage({ project }: Studio) {
  const isRebuilt = project?.canRebuild;
  return askInDialog({
    title: t("redrawnTitle"),
    text: isRebuilt ? t("redrawnByProject", namesOf(project)) : t("redrawn"),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "edit", label: t(isRebuilt ? "startEditing" : "editAnyway") },
    ],
  });
}

function askAboutBuiltPage({ project }: Studio) {
  // Without a rebuild the "project" answer is not offered, so `prefersProject` can't become true
  // for such a project.
  const { canRebuild } = project!;
  return askInDialog({
    title: t(canRebuild ? "placeQuestion" : "removedTitle"),
    text: t(canRebuild ? "copyOrProject" : "removed", namesOf(project!)),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "copy", label: t(canRebuild ? "intoCopy" : "editAnyway") },
      ...(canRebuild ? [{ answer: "project", label: t("intoProject") }] : []),
    ],
  });
}

/** Shows in the preview what the edits have made of a text or a picture. */
function showEdit(studio: Studio, { kind, index }: PageEdit): boolean {
  // No entry means that the text or picture is unedited, as after undoing its only edit: a text
  // then goes back to the source's wording and a picture is sent as null. An emptied text is ""
  // and stays empty, since `??` replaces only null and undefined.
  const changed = studio.edits.changes[kind].get(index);
  return studio.postEditorCommand(
    kind === "pictures"
      ? { type: "replace-image", imageId: String(index), dataUrl: changed ?? null }
      : { type: "replace-text", index, text: changed ?? studio.page!.numbered.texts[index]!.text },
  );
}

/** For a page that was loaded again. */
export function showEdits(studio: Studio): void {
  const { texts, pictures } = studio.edits.changes;
  // Has to come before the edits are shown, because the editor can replace texts only once it has
  // started. If the preview can't be reached, this leaves editing off.
  studio.editing = studio.postEditorCommand({ type: "set-editing", editing: true });
  for (const index of texts.keys()) showEdit(studio, { kind: "texts", index });
  for (const index of pictures.keys()) showEdit(studio, { kind: "pictures", index });
}

export function replacePicture(studio: Studio, imageId: string, dataUrl: string): void {
  // Picture ids are positions written as text: "3" is the picture at index 3.
  const index = Number(imageId);
  studio.edits.add("pictures", index, dataUrl);
  showEdit(studio, { kind: "pictures", index });
}

export function stepThroughEdits(studio: Studio, direction: "undo" | "redo"): void {
  // With editing off, the history isn't touched. An empty history gives no edit to show, but the
  // status is still refreshed.
  const edit = studio.editing && studio.edits[direction]();
  if (edit) showEdit(studio, edit);
  studio.say();
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);
/**
 * Whatever the message holds becomes a whole number from 0 up: 3.7 gives 3, while -2 and "5" both
 * give 0.
 */
const count = (value: unknown) => (isNumber(value) ? Math.max(0, Math.floor(value)) : 0);

/**
 * The fields of a message come from the preview and can hold any value, so the handlers check or
 * convert those they use.
 */
const handlers: Record<EditorReport["type"], (studio: Studio, message: EditorMessage) => void> = {
  ready(studio, { imageCount, textCount }) {
    studio.editorReady = true;
    studio.imageCount = count(imageCount);
    studio.editableTextCount = count(textCount);
  },
  selection(studio, { kind, imageId, clientX, clientY }) {
    // A picture without a number in the source can't be edited, so clicking it clears the
    // selection.
    const isPicture = kind === "image" && studio.page?.numbered.pictures[Number(imageId)] !== undefined;
    studio.selectedImageId = isPicture ? String(imageId) : "";
    studio.contextPoint = isNumber(clientX) && isNumber(clientY) ? { x: clientX, y: clientY } : null;
  },
  "context-hide"(studio) {
    studio.contextPoint = null;
  },
  changed(studio, { index, text }) {
    // Reports can arrive after editing was turned off, or name a text that doesn't exist; neither
    // may enter the history.
    if (!studio.editing || !isNumber(index) || !studio.page?.numbered.texts[index] || typeof text !== "string") return;
    studio.edits.add("texts", index, text);
    studio.status = () => "";
  },
  key({ frame }, { key, ctrlKey, metaKey, shiftKey }) {
    const pressed = {
      key: String(key),
      ctrlKey: ctrlKey === true,
      metaKey: metaKey === true,
      shiftKey: shiftKey === true,
    };
    // Key events don't cross a frame's border, so the key is repeated on the frame's element and
    // bubbles to the panel's own listeners. They see `isTrusted` as false.
    frame.dom.dispatchEvent(new KeyboardEvent("keydown", { ...pressed, bubbles: true, cancelable: true }));
  },
};

export function receiveEditorMessage(studio: Studio, data: unknown): void {
  if (!isHtmlStudioEditorMessage(data, studio.previewToken)) return;
  // `hasOwn` keeps a type such as "toString" from finding an inherited function.
  if (typeof data.type !== "string" || !Object.hasOwn(handlers, data.type)) return;
  handlers[data.type as EditorReport["type"]](studio, data);
  studio.render();
}
