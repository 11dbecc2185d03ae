/*
 * Builds the entries of the thread and project menus as plain data. The marks are read when a menu
 * is built and decide whether an entry offers to set or to undo. Choosing an entry only passes the
 * name of its action to `run`, and the caller does the work.
 */
import type { MenuEntry } from "../../../controls/floating/menu.ts";
import { projectMeta, threadMeta } from "../marks-store.ts";
import { t } from "../texts.ts";

/**
 * These names are also the keys of the action tables in `context-menus.ts`.
 */
export type ThreadAction =
  "pin" | "archive" | "unread" | "rename" | "delete" | "reveal" | "copy-workdir" | "copy-session-id";
export type ProjectAction = "pin" | "reveal" | "archive" | "remove";

export function threadMenu(sessionId: string, run: (action: ThreadAction) => void): MenuEntry[] {
  // A thread without marks gives undefined for all three, which selects the labels for setting
  // them.
  const { pinned, archived, unread } = threadMeta(sessionId);
  const entry = entryMaker(run);
  return [
    entry("rename", t("thread.rename"), "pencil"),
    entry("pin", t(pinned ? "thread.pin.undo" : "thread.pin"), pinned ? "pinned-off" : "pin"),
    entry("unread", t(unread ? "thread.unread.undo" : "thread.unread"), unread ? "mail-opened" : "mail"),
    entry("archive", t(archived ? "thread.archive.undo" : "thread.archive"), "archive"),
    "separator",
    entry("reveal", t("thread.reveal"), "folder-open"),
    entry("copy-workdir", t("thread.copy-workdir"), "copy"),
    entry("copy-session-id", t("thread.copy-session-id"), "hash"),
    "separator",
    { ...entry("delete", t("thread.delete"), "trash"), danger: true },
  ];
}

export function projectMenu(path: string, run: (action: ProjectAction) => void): MenuEntry[] {
  // Read once, so the label and the icon of the pin entry agree.
  const { pinned } = projectMeta(path);
  const entry = entryMaker(run);
  return [
    entry("pin", t(pinned ? "project.pin.undo" : "project.pin"), pinned ? "pinned-off" : "pin"),
    entry("reveal", t("project.reveal"), "folder-open"),
    entry("archive", t("project.archive"), "archive"),
    "separator",
    { ...entry("remove", t("project.remove"), "trash"), danger: true },
  ];
}

/**
 * `Action` is inferred from `run`, so a misspelled action doesn't compile. For example,
 * `entry("pin", label, "pin")` gives the icon classes `ti ti-pin` and a `choose` that calls
 * `run("pin")`.
 */
function entryMaker<Action>(run: (action: Action) => void) {
  return (action: Action, label: string, icon: string) => ({ label, icon: `ti ti-${icon}`, choose: () => run(action) });
}
