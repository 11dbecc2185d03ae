/*
 * Describes the window's menus as data and turns them into entries for the floating menu. An item
 * holds an action and its looks but no behaviour: `appMenuEntries` adds the label, the shortcut's
 * text and a call of the `run` that the caller hands in. The bar's menus and the account menu both
 * fit this one conversion. A `key` is only printed here and binds nothing.
 */
import type { MenuAction } from "../../../../shared/window/menu-action.ts";
import type { MenuEntry } from "../../../controls/floating/menu.ts";
import { t } from "../texts.ts";

/**
 * A new action needs an entry in `appActions`, and once an item uses it, a text under `menu.` and
 * its name.
 */
export type AppMenuAction =
  | Exclude<MenuAction, "open-recovery" | "open-about">
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "select-all"
  | "toggle-file-tree"
  | "toggle-output"
  | "window-minimize"
  | "window-maximize"
  | "window-close"
  | "open-documentation-faq"
  | "sign-out";

export interface AppMenuItem {
  action: AppMenuAction;
  /** The key that does the same together with Control or Command. */
  key?: string;
  /** What the action comes to, in a word or two. */
  detail?: string;
  danger?: true;
}

export type AppMenu = "file" | "edit" | "view" | "window" | "help";

/** A line separates the groups. */
type AppMenuGroups = readonly (readonly AppMenuItem[])[];

export const appMenus: Record<AppMenu, AppMenuGroups> = {
  file: [
    [
      { action: "new-thread", key: "N" },
      { action: "open-folder", key: "O" },
    ],
    [{ action: "open-settings", key: "," }],
  ],
  edit: [
    [
      { action: "undo", key: "Z" },
      { action: "redo", key: "Shift+Z" },
    ],
    [
      { action: "cut", key: "X" },
      { action: "copy", key: "C" },
      { action: "paste", key: "V" },
      { action: "select-all", key: "A" },
    ],
  ],
  view: [
    [
      { action: "toggle-left-rail", key: "B" },
      { action: "toggle-harness-rail", key: "\\" },
      { action: "toggle-file-tree" },
      { action: "toggle-output" },
    ],
    [{ action: "reload", key: "R" }],
  ],
  window: [[{ action: "window-minimize" }, { action: "window-maximize" }], [{ action: "window-close", danger: true }]],
  help: [
    [{ action: "open-documentation-faq" }, { action: "open-help" }, { action: "show-shortcuts" }],
    [{ action: "open-logs" }],
  ],
};

/** The menu of the sidebar's settings button. */
export const accountMenu = (): AppMenuGroups => [
  [{ action: "open-settings", key: "," }],
  [{ action: "open-help" }, { action: "show-shortcuts" }, { action: "open-logs" }],
  [{ action: "sign-out", detail: t("menu.sign-out.detail") }],
];

export function appMenuEntries(groups: AppMenuGroups, run: (action: AppMenuAction) => void): MenuEntry[] {
  // `action` and `key` are taken out, so that `looks` passes on just `detail` and `danger`.
  const entry = ({ action, key, ...looks }: AppMenuItem): MenuEntry => ({
    ...looks,
    ...(key && { shortcut: shortcutLabel(key) }),
    label: t(`menu.${action}`),
    choose: () => run(action),
  });
  // Each group gets a separator in front, and the slice drops the first one: the groups [a, b] and
  // [c] become a, b, separator, c. No groups give an empty list.
  return groups.flatMap((items): MenuEntry[] => ["separator", ...items.map(entry)]).slice(1);
}

/** "Shift+Z" as this system's users know it. */
export function shortcutLabel(key: string): string {
  // "Shift+Z" becomes "⇧⌘Z" on a Mac and "Ctrl+Shift+Z" elsewhere.
  const isMac = navigator.platform.startsWith("Mac");
  return isMac ? `${key.includes("Shift+") ? "⇧" : ""}⌘${key.replace("Shift+", "")}` : `Ctrl+${key}`;
}
