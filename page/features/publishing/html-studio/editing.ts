import { displayNameForPath } from "../../../../shared/paths.ts";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import { askInDialog } from "../../../controls/floating/dialog.ts";
import { type EditorMessage, type EditorReport, isHtmlStudioEditorMessage } from "./editor/protocol.ts";
import type { Studio } from "./studio.ts";
import { t } from "./texts.ts";

/** Asks first where an edit of the page alone would not last. */
export async function toggleEditing(studio: Studio): Promise<void> {
  const token = studio.previewToken;
  const needsWarning = studio.isRedrawn || studio.project;
  if (studio.isEditorAvailable && !studio.editing && needsWarning && !studio.isWarned) {
    const answer = await (studio.isRedrawn ? askAboutRedrawnPage : askAboutBuiltPage)(studio);
    if (!answer || answer === "cancel" || token !== studio.previewToken) return;
    studio.isWarned = true;
    studio.prefersProject = answer === "project";
  }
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

const namesOf = ({ path, buildCommand }: HtmlStudioProject) => ({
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
  serialized: (studio, message) => studio.pendingSerialization?.(message),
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
