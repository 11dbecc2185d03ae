/*
 * Decides which strings may serve as an item's id and builds the item's article path from its type
 * and id. The reader compares a file's place with that path, so id, type and location have to
 * agree.
 */
import type { AgendaItem, AgendaType } from "../../../../shared/agenda/item.ts";
import { isNameEverywhere } from "../../../../shared/paths.ts";
import { invalidInput } from "../refusals.ts";

export const AGENDA_FOLDER = "60_Agenda";

export const ITEM_FOLDERS: Record<AgendaType, string> = {
  task: `${AGENDA_FOLDER}/Tasks`,
  field_visit: `${AGENDA_FOLDER}/Visits`,
};

/** An id is also a file's name, on every system. */
export function isAgendaItemId(value: unknown): value is string {
  if (typeof value !== "string" || value.length < 1 || value.length > 100 || value !== value.trim()) return false;
  // A dot is refused on top of the file name rule: `a.b` fails, `周报` passes.
  return !value.includes(".") && isNameEverywhere(value);
}

export function assertAgendaItemIdContract(value: unknown, diagnosticsId = "agenda-item-id"): asserts value is string {
  if (!isAgendaItemId(value)) throw invalidInput("agenda.invalidItemId", diagnosticsId);
}

export function agendaArticleId({ id, agendaType }: Pick<AgendaItem, "id" | "agendaType">): string {
  return `${ITEM_FOLDERS[agendaType]}/${id}`;
}
