/*
 * Turns the available slash commands into help entries. Each command is normalised, looked up in
 * the palette's actions, and given a group, an icon and the shared steps, with general wording for
 * one the palette doesn't know.
 */
import { type CommandSurfaceAction, findCommandSurfaceAction } from "../../shell/chrome/palette/slash-commands.ts";
import type { HelpEntry } from "./help-entry.ts";
import { t } from "./texts.ts";

/**
 * Keys are in lower case with the slash, as the normalised name is. A command without an entry
 * gets the `terminal-2` icon.
 */
const icons: Record<string, string> = {
  "/status": "activity",
  "/threads": "messages",
  "/pause": "player-pause",
  "/resume": "player-play",
  "/verify": "checklist",
  "/history": "history",
  "/rewind": "arrow-back-up",
  "/complete": "circle-check",
  "/fail": "circle-x",
  "/help": "help-circle",
  "/compact": "stack-2",
  "/new": "edit",
  "/open": "folder-open",
  "/workbench": "layout",
  "/repository": "git-branch",
  "/editor": "file-code",
  "/settings": "settings",
  "/skills": "apps",
  "/automation": "clock-play",
  "/account": "user-circle",
  "/support": "lifebuoy",
  "/details": "layout-sidebar-right",
};

/**
 * The `satisfies` clause makes the compiler ask for a group whenever the palette gains a new kind
 * of action.
 */
const groups = { backend: "group.thread", local: "group.window" } as const satisfies Record<
  CommandSurfaceAction["kind"],
  string
>;

/** An entry's id is its command as given. Title and summary are those of the palette, so that the two never differ. */
export function helpCommandCatalog(actions: readonly { command: string }[]): HelpEntry[] {
  return actions.map(({ command }) => {
    // Only lookups use the normalised name: " /Status " finds the icon of "/status", yet keeps its
    // own spelling as id and keyword.
    const name = command.trim().toLowerCase();
    const known = findCommandSurfaceAction(name);
    return {
      id: command,
      group: t(known ? groups[known.kind] : "group.other"),
      title: known?.title ?? t("command.title", { command: name || command }),
      summary: known?.detail ?? t("command.detail"),
      iconClass: `ti ti-${icons[name] ?? "terminal-2"}`,
      steps: t("commands.steps").split("\n"),
      keywords: [command],
    };
  });
}
