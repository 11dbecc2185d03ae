// What is done to an item straight from a list, without the editor.
import type { Agenda } from "../agenda.ts";
import { t } from "../texts.ts";

/** The field is free for the next title at once. A title that wasn't stored comes back, unless the user has typed on. */
export async function quickAdd(agenda: Agenda, input: HTMLInputElement): Promise<void> {
  const title = input.value.trim();
  if (!title) return;
  input.value = "";
  const create = () =>
    agenda.controller.create(title).catch((error: unknown) => {
      input.value ||= title;
      throw error;
    });
  await agenda.runMutation(create, t("addFailed", { title }));
}

/** The row is ticked at once, and unticked again if the host refuses. */
export async function confirmCompletion(agenda: Agenda): Promise<void> {
  const { state, controller } = agenda;
  const card = state.completionConfirm;
  if (!card) return;
  state.completing = [...state.completing, card.id];
  agenda.closeOverlays();
  await agenda.runMutation(() =>
    controller.complete(card).finally(() => {
      state.completing = state.completing.filter((id) => id !== card.id);
    }),
  );
}

export function openConflict(agenda: Agenda, conflictId: string): Promise<void> {
  return agenda.runForOverlay(
    () => agenda.controller.getConflict(conflictId),
    (conflict) => (conflict ? agenda.showOverlay({ conflict }) : agenda.change({ error: t("conflictGone") })),
  );
}

export async function resolveConflict(agenda: Agenda, kind: "keep_local" | "accept_remote"): Promise<void> {
  if (!agenda.state.conflict) return;
  const { conflict, expectedLocalRevision } = agenda.state.conflict;
  await agenda.runForOverlay(
    () => agenda.controller.resolveConflict(conflict.conflictId, { kind, expectedLocalRevision }),
    () => agenda.closeOverlays(),
  );
}
