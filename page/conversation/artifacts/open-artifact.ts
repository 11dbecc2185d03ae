import { showToast } from "../../shell/notices.ts";
import { activeWorkspacePath } from "../../shell/selectors.ts";
import { defineTexts } from "../../texts/texts.ts";
import { pathBelow } from "./card-plan.ts";

const t = defineTexts({
  missing: { "zh-CN": "此文件已不可用。", "en-US": "This file is no longer available." },
  chooseEditor: { "zh-CN": "请通过“打开方式”选择适用的编辑器。", "en-US": "Choose an editor from Open with." },
  failed: { "zh-CN": "暂时无法打开文件。", "en-US": "Unable to open this file." },
});

const editorIds = ["vscode", "cursor", "notepad"];

/** Opens a file with its default application. A program or a script is never started: it opens in an editor. */
export async function openThreadArtifact(artifactPath: string): Promise<void> {
  const path = inViewedWorkspace(artifactPath);
  try {
    const { exists, canOpenDefault, apps } = await corvantaApi.getArtifactFileCapabilities(path);
    if (!exists) return showToast(t("missing"), "warning");
    const editor = apps.find(({ id }) => editorIds.includes(id));
    if (!canOpenDefault && !editor) return showToast(t("chooseEditor"));
    const { ok, cancelled } = await corvantaApi.performArtifactFileAction(
      canOpenDefault ? { path, action: "open-default" } : { path, action: "open-with", appId: editor?.id },
    );
    if (!ok && !cancelled) showToast(t("failed"), "danger");
  } catch {
    showToast(t("failed"), "danger");
  }
}

/** The host takes only whole paths and the ids of stored videos; the model names files from its workspace. */
export function inViewedWorkspace(path: string): string {
  const isWhole = /^(?:[\\/]|[a-z][a-z0-9+.-]*:|va_[0-9a-f]{32}$)/i.test(path);
  return isWhole || !activeWorkspacePath() ? path : `${activeWorkspacePath()}/${path}`;
}

/** A file of the viewed workspace by its path in there; any other by its whole path. */
export const shortPath = (path: string): string =>
  (activeWorkspacePath() && pathBelow(activeWorkspacePath(), path)) || path;
