// Texts that the user has edited and the host doesn't have yet. They are kept on this machine, so that neither a reload
// nor the end of the window takes them away.
import { isRecord, isText } from "../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "./stored-value.ts";

const KEY = "corvanta.edited-texts";
/** Those that nobody comes back to give way to newer ones. */
const MAX_KEPT = 10;

interface KeptEdit {
  id: string;
  /** What the host held when the text was edited. */
  stored: string;
  edited: string;
}

/** Forgets the text once it is what the host holds. Returns false if there is no room for it. */
export function keepEdit({ id, stored, edited }: KeptEdit): boolean {
  const others = readEdits().filter((other) => other.id !== id);
  return writeStoredJson(KEY, edited === stored ? others : [{ id, stored, edited }, ...others].slice(0, MAX_KEPT));
}

export const forgetEdit = (id: string): boolean => keepEdit({ id, stored: "", edited: "" });

/** The id of an edit in a thread, with which it goes. */
export const editIdIn = (sessionId: string, id: string): string => JSON.stringify([sessionId, id]);

export function forgetEditsIn(sessionId: string): void {
  const start = JSON.stringify([sessionId, ""]).slice(0, -2);
  const edits = readEdits();
  const others = edits.filter(({ id }) => !id.startsWith(start));
  if (others.length < edits.length) writeStoredJson(KEY, others);
}

/** The text as the user has edited it, or as the host holds it if there are no edits that fit. */
export const withKeptEdit = (id: string, stored: string): string =>
  readEdits().find((edit) => edit.id === id && edit.stored === stored)?.edited ?? stored;

/** A text that the host never holds, such as a question that isn't asked yet. */
export const keepText = (id: string, edited: string): boolean => keepEdit({ id, stored: "", edited });
export const keptText = (id: string): string => withKeptEdit(id, "");

function readEdits(): KeptEdit[] {
  const kept = readStoredJson(KEY);
  const isEdit = (value: unknown): value is KeptEdit =>
    isRecord(value) && [value.id, value.stored, value.edited].every(isText);
  return Array.isArray(kept) ? kept.filter(isEdit) : [];
}
