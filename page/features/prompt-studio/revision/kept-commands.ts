// What the user is telling the assistant of a prompt and has not sent: it outlives the card and a reload of the window.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../controls/stored-value.ts";

const KEY = "corvanta.revision-commands";
/** Tasks come and go, and nobody says when one is gone. */
const MOST_KEPT = 20;

export interface TypedCommand {
  command: string;
  /** What the command came from. */
  actionKey?: string | undefined;
  /** The quick action whose draft is open, and that draft. */
  action?: { key: string; draft: string } | undefined;
}

const readAll = (): [string, TypedCommand][] => {
  const stored = readStoredJson(KEY);
  return Object.entries(isRecord(stored) ? stored : {}).filter(
    (entry): entry is [string, TypedCommand] => isRecord(entry[1]) && isText(entry[1].command),
  );
};

/** By the thread or draft that the prompt belongs to. */
export const readTypedCommand = (id: string): TypedCommand | undefined => readAll().find(([key]) => key === id)?.[1];

export function keepTypedCommand(id: string, typed: TypedCommand): void {
  const others = readAll().filter(([key]) => key !== id);
  const isEmpty = typed.command === "" && !typed.action;
  if (isEmpty && others.length === readAll().length) return;
  writeStoredJson(KEY, Object.fromEntries([...others, ...(isEmpty ? [] : [[id, typed]])].slice(-MOST_KEPT)));
}
