/*
 * Holds the table of slash commands and sends a chosen one on its way. A command with a target
 * runs in the window through runLocalCommandTarget; one without is submitted as text through
 * neighbours. Whether a command is local follows from its target alone, so a new row in the table
 * needs no further switch.
 */
import type { commandTexts } from "../../../../shared/session/commands/command-texts.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";
import { type LocalCommandTarget, runLocalCommandTarget } from "./local-commands.ts";

/** One slash command, as the palette and the composer's menu offer it. */
export interface CommandSurfaceAction {
  key: string;
  readonly title: string;
  readonly detail: string;
  command: string;
  /** Whether the thread carries it out or the window does. */
  kind: "backend" | "local";
  /**
   * Present exactly when `kind` is "local", as slashCommand derives the kind from it.
   */
  target?: LocalCommandTarget;
}

/**
 * The palette lists the commands in this order. The rows can call slashCommand above its
 * definition because function declarations are hoisted.
 */
export const COMMAND_SURFACE_ACTIONS: readonly CommandSurfaceAction[] = [
  slashCommand("cmd-status", "/status"),
  slashCommand("cmd-threads", "/threads"),
  slashCommand("cmd-pause", "/pause"),
  slashCommand("cmd-resume", "/resume"),
  slashCommand("cmd-verify", "/verify"),
  slashCommand("cmd-history", "/history"),
  slashCommand("cmd-rewind", "/rewind"),
  slashCommand("cmd-complete", "/complete"),
  slashCommand("cmd-fail", "/fail"),
  slashCommand("cmd-help", "/help"),
  slashCommand("cmd-compact", "/compact"),
  slashCommand("cmd-new", "/new", "new-thread"),
  slashCommand("cmd-open", "/open", "open-workspace"),
  slashCommand("cmd-workbench", "/workbench", "view-workbench"),
  slashCommand("cmd-repository", "/repository", "view-repository"),
  slashCommand("cmd-editor", "/editor", "view-editor"),
  slashCommand("cmd-settings", "/settings", "surface-settings"),
  slashCommand("cmd-skills", "/skills", "surface-skills"),
  slashCommand("cmd-automation", "/automation", "surface-automation"),
  slashCommand("cmd-account", "/account", "surface-model-account"),
  slashCommand("cmd-help-surface", "/support", "surface-help"),
  slashCommand("cmd-details", "/details", "toggle-details"),
];

/**
 * Derives the command names from the keys that end in ".detail": "cmd-new.detail" gives "cmd-new",
 * and other keys fall away. A command without a detail text is thus refused by the type check.
 */
type CommandKey = keyof typeof commandTexts extends infer Key
  ? Key extends `${infer Name}.detail`
    ? Name
    : never
  : never;

function slashCommand(key: CommandKey, command: string, target?: LocalCommandTarget): CommandSurfaceAction {
  return {
    key,
    // A getter, because the table is built once as the module loads, while the text should be
    // looked up when it is read. Spreading an action into a new object would fix the text at that
    // moment.
    get title() {
      return t(key);
    },
    get detail() {
      return t(`${key}.detail`);
    },
    command,
    kind: target ? "local" : "backend",
    target,
  };
}

/**
 * Compares the whole command, slash and case included: "/new" is found, while "new" or "/new x"
 * gives undefined.
 */
export const findCommandSurfaceAction = (command: string): CommandSurfaceAction | undefined =>
  COMMAND_SURFACE_ACTIONS.find((action) => action.command === command);

export async function runCommandSurfaceAction({ command, target }: CommandSurfaceAction): Promise<void> {
  if (target) await runLocalCommandTarget(target);
  else await neighbours.submitControlCommand(command);
}
