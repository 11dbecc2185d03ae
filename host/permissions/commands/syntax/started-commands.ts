// What a text starts in the platform's shell.
import type { Platform } from "../../../core/platform.ts";
import { type ExtractedCommands, extractCommands } from "./extract-commands.ts";
import { indirectCommands } from "./indirect-commands.ts";

const extractedFrom = (text: string, platform: Platform): ExtractedCommands =>
  extractCommands([platform === "win32" ? "powershell" : "sh", "-c", text], platform);

/** The commands of the text alone, without any guess at what an argument may start. */
export const writtenCommands = (text: string, platform: Platform): string[][] => extractedFrom(text, platform).commands;

/** Every command of the text, also those that another one starts; `readsTexts` as `indirectCommands` takes it. */
export function startedCommands(text: string, platform: Platform, readsTexts = true): string[][] {
  const { commands, wrappers } = extractedFrom(text, platform);
  const indirect = commands.flatMap((command) => indirectCommands(command, platform, readsTexts));
  return [...commands, ...indirect, ...wrappers.slice(1)];
}
