import { html } from "lit-html";
import { displayNameForPath } from "../../../shared/paths.ts";
import { askInDialog } from "../../controls/floating/dialog.ts";
import { showToast } from "../../shell/notices.ts";
import { activeWorkspacePath } from "../../shell/selectors.ts";
import { defineTexts } from "../../texts/texts.ts";
import { createCodeCard } from "../text/markdown/render-markdown.ts";
import { pathBelow } from "./card-plan.ts";

const t = defineTexts({
  missing: { "zh-CN": "此文件已不可用。", "en-US": "This file is no longer available." },
  failed: { "zh-CN": "暂时无法打开文件。", "en-US": "Unable to open this file." },
  close: { "zh-CN": "关闭", "en-US": "Close" },
});

const editorIds = ["vscode", "cursor", "texteditor", "notepad"];

/**
 * Opens a file with its default application. A program or a script is never started: it opens in an editor, and its text
 * is shown here for a preview or where there is no editor.
 */
export async function openThreadArtifact(artifactPath: string, isPreview = false): Promise<void> {
  const path = inViewedWorkspace(artifactPath);
  try {
    const { exists, canOpenDefault, apps } = await corvantaApi.getArtifactFileCapabilities(path);
    if (!exists) return showToast(t("missing"), "warning");
    const editor = isPreview ? undefined : apps.find(({ id }) => editorIds.includes(id));
    if (canOpenDefault || editor) {
      const { ok, cancelled } = await corvantaApi.performArtifactFileAction(
        canOpenDefault ? { path, action: "open-default" } : { path, action: "open-with", appId: editor?.id },
      );
      if (ok || cancelled) return;
    }
    if (!(await showFileText(path))) showToast(t("failed"), "danger");
  } catch {
    showToast(t("failed"), "danger");
  }
}

/** Returns false for a file that holds no text, or too much. */
async function showFileText(path: string): Promise<boolean> {
  const source = await corvantaApi.readArtifactText(path);
  if (source === null) return false;
  const name = displayNameForPath(path);
  const language = /.\.([^.]+)$/.exec(name)?.[1] ?? "";
  void askInDialog({
    title: name,
    className: "artifact-text",
    content: html`${createCodeCard({ language, source })}`,
    actions: [{ answer: "close", label: t("close") }],
  });
  return true;
}

/** The host takes only whole paths and the ids of stored videos; the model names files from its workspace. */
export function inViewedWorkspace(path: string): string {
  const isWhole = /^(?:[\\/]|[a-z][a-z0-9+.-]*:|va_[0-9a-f]{32}$)/i.test(path);
  return isWhole || !activeWorkspacePath() ? path : `${activeWorkspacePath()}/${path}`;
}

/** A file of the viewed workspace by its path in there; any other by its whole path. */
export const shortPath = (path: string): string =>
  (activeWorkspacePath() && pathBelow(activeWorkspacePath(), path)) || path;
