// What the menu of a file offers.
import type { ArtifactFileAction, ArtifactFileCapabilities } from "../../../shared/window/artifact-files.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The last two are messages, not labels that menuEntries uses.
 */
export const menuText = defineTexts({
  open: { "zh-CN": "打开", "en-US": "Open" },
  with: { "zh-CN": "打开方式", "en-US": "Open with" },
  default: { "zh-CN": "默认应用", "en-US": "Default app" },
  vscode: { "zh-CN": "在 VS Code 中打开", "en-US": "Open in VS Code" },
  choose: { "zh-CN": "选择其他应用", "en-US": "Choose another app" },
  save: { "zh-CN": "另存为", "en-US": "Save as" },
  path: { "zh-CN": "复制路径", "en-US": "Copy path" },
  content: { "zh-CN": "复制文件内容", "en-US": "Copy content" },
  reveal: { "zh-CN": "在文件夹中显示", "en-US": "Show in folder" },
  terminal: { "zh-CN": "在终端打开所在目录", "en-US": "Open terminal" },
  back: { "zh-CN": "返回", "en-US": "Back" },
  missing: { "zh-CN": "此文件已不可用。", "en-US": "This file is no longer available." },
  failed: { "zh-CN": "无法完成该操作。", "en-US": "Unable to complete that action." },
});

/**
 * Entries hold finished label strings, so a list has to be built again to show other texts.
 */
export interface MenuEntry {
  label: string;
  /**
   * An entry with a submenu also carries "open-with" but no appId, so look for the submenu before
   * running the action.
   */
  action: ArtifactFileAction;
  appId?: string;
  /** Shown in place of running the action. */
  submenu?: MenuEntry[];
}

/**
 * The Record type makes the compiler demand an icon here for each action added to
 * ArtifactFileAction.
 */
export const actionIcons: Readonly<Record<ArtifactFileAction, string>> = {
  "open-default": "ri-external-link-line",
  "open-with": "ri-window-line",
  "choose-app": "ri-apps-line",
  "save-as": "ri-download-line",
  "copy-path": "ri-link",
  "copy-content": "ri-file-copy-line",
  reveal: "ri-folder-open-line",
  "open-terminal": "ri-terminal-box-line",
};

/**
 * The submenu is built first because its length decides whether "Open with" appears at all. A
 * directory with no apps and every capability off is left with two entries, copy path and show in
 * folder.
 */
export function menuEntries(can: ArtifactFileCapabilities): MenuEntry[] {
  const submenu = offered([
    can.canOpenDefault && { label: menuText("default"), action: "open-default" },
    ...can.apps.map(({ id, label }): MenuEntry => ({ label, action: "open-with", appId: id })),
    can.canChooseOtherApp && { label: menuText("choose"), action: "choose-app" },
  ]);
  // The array's order is the order of the result. VS Code, when present, is offered here directly
  // and once more in the submenu under its own label.
  return offered([
    can.canOpenDefault && { label: menuText("open"), action: "open-default" },
    can.apps.some(({ id }) => id === "vscode") && { label: menuText("vscode"), action: "open-with", appId: "vscode" },
    submenu.length > 0 && { label: menuText("with"), action: "open-with", submenu },
    !can.isDirectory && { label: menuText("save"), action: "save-as" },
    { label: menuText("path"), action: "copy-path" },
    can.canCopyText && { label: menuText("content"), action: "copy-content" },
    { label: menuText("reveal"), action: "reveal" },
    can.canOpenTerminal && { label: menuText("terminal"), action: "open-terminal" },
  ]);
}

/**
 * Conditions yield false instead of an entry, and only false is dropped. As a const it exists once
 * the module has been evaluated, so menuEntries can't be called before that.
 */
const offered = (entries: readonly (MenuEntry | false)[]): MenuEntry[] => entries.filter((entry) => entry !== false);
