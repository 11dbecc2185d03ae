import { type EditorMessage, type EditorReport, isHtmlStudioEditorMessage } from "./editor/protocol.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

export function toggleEditing(studio: Studio): void {
  studio.contextPoint = null;
  if (!studio.isEditorAvailable) {
    studio.say(studio.hasEditableContent ? "editorNotReady" : "nothingEditable");
  } else if (!studio.postEditorCommand({ type: "set-editing", editing: !studio.editing })) {
    studio.say("previewUnreachable");
  } else {
    studio.editing = !studio.editing;
    studio.selectedImageId = "";
    studio.say();
  }
}

const isNumber = (value: unknown): value is number => Number.isFinite(value);
const count = (value: unknown) => (isNumber(value) ? Math.max(0, Math.floor(value)) : 0);

const handlers: Record<EditorReport["type"], (studio: Studio, message: EditorMessage) => void> = {
  ready(studio, { imageCount, textCount }) {
    studio.editorReady = true;
    studio.imageCount = count(imageCount);
    studio.editableTextCount = count(textCount);
  },
  selection(studio, { kind, imageId, clientX, clientY }) {
    studio.selectedImageId = kind === "image" && typeof imageId === "string" ? imageId : "";
    studio.contextPoint = isNumber(clientX) && isNumber(clientY) ? { x: clientX, y: clientY } : null;
  },
  "context-hide"(studio) {
    studio.contextPoint = null;
  },
  changed(studio) {
    studio.hasUnsavedChanges = true;
    studio.changeCount++;
    studio.status = () => "";
  },
  serialized: (studio, { html }) => studio.pendingSerialization?.(html),
  error(studio, { message }) {
    studio.status = () => (typeof message === "string" && message ? message : t("editFailed"));
  },
};

export function receiveEditorMessage(studio: Studio, data: unknown): void {
  if (!isHtmlStudioEditorMessage(data, studio.previewToken)) return;
  if (typeof data.type !== "string" || !Object.hasOwn(handlers, data.type)) return;
  handlers[data.type as EditorReport["type"]](studio, data);
  studio.render();
}
