/*
 * Takes the closeout from a preview to an outcome that can be retried. The preview's candidates
 * become choices, which are edited in place until submitting turns them into actions for the host.
 * The outcome is kept on the same closeout object, together with the actions, because a retry
 * needs both. Host calls go through `runForOverlay`, so a late result is dropped once the user has
 * left the sheet.
 */
import type { AgendaCloseoutAction } from "../../../../shared/agenda/closeout.ts";
import { focusTimeSlotField } from "../../../controls/time-slot/time-slot-field.ts";
import type { Agenda } from "../agenda.ts";
import { agendaLocalDateTimeToIso } from "../model/local-times.ts";
import type { AgendaCloseoutState, CloseoutChoice } from "../model/panel-state.ts";
import { rescheduleFieldName } from "../sheets/closeout.ts";

export function openCloseout(agenda: Agenda): Promise<void> {
  // `closeoutPreview` is handed over without its controller, so it has to work without `this`.
  return agenda.runForOverlay(agenda.controller.closeoutPreview, (preview) => {
    const choices = preview.candidates.map(({ item, recommendedAction: kind }) => ({
      item,
      kind,
      time: "",
      isIncomplete: false,
    }));
    agenda.showOverlay({ closeout: { preview, choices } });
  });
}

export function changeChoice(agenda: Agenda, choice: CloseoutChoice, changes: Partial<CloseoutChoice>): void {
  // An edit takes the mark away even if the time is still empty. The next submit sets it again.
  Object.assign(choice, changes, { isIncomplete: false });
  agenda.render();
  if (changes.kind === "reschedule") focusTimeSlotField(agenda.root, rescheduleFieldName(choice));
}

function actionOf({ item, kind, time }: CloseoutChoice): AgendaCloseoutAction {
  const action = { itemId: item.id, expectedRevision: item.revision, kind };
  // `scheduledStart` is there only for a reschedule. With the other kinds it is undefined, so the
  // strict comparison with null in `submitCloseout` can't mark them as incomplete.
  return kind === "reschedule" ? { ...action, scheduledStart: agendaLocalDateTimeToIso(time) } : action;
}

export async function submitCloseout(agenda: Agenda): Promise<void> {
  const { closeout, loading } = agenda.state;
  if (!closeout || loading) return;
  // This goes through the whole list before stopping, so that one draw marks every incomplete row.
  // The focus then goes to the first of them.
  for (const choice of closeout.choices) choice.isIncomplete = actionOf(choice).scheduledStart === null;
  const incomplete = closeout.choices.find((choice) => choice.isIncomplete);
  if (incomplete) {
    agenda.render();
    return focusTimeSlotField(agenda.root, rescheduleFieldName(incomplete));
  }
  const actions = closeout.choices.map(actionOf);
  await agenda.runForOverlay(
    () => apply(agenda, closeout, actions),
    (result) => {
      closeout.applied = { actions, result };
    },
  );
}

/** Shows how far it is, and the way to stop. */
async function apply({ controller, render }: Agenda, closeout: AgendaCloseoutState, actions: AgendaCloseoutAction[]) {
  closeout.progress = { done: 0, total: actions.length };
  // `runMutation` drew the loading state before this step began, so the progress needs a draw of
  // its own.
  render();
  try {
    return await controller.applyCloseout(actions);
  } finally {
    closeout.progress = undefined;
  }
}

/** The outcome keeps its rows. A retried one is replaced, so that a failure which can't be retried stays in sight. */
export async function retryCloseout(agenda: Agenda): Promise<void> {
  const { controller, state } = agenda;
  const { closeout } = state;
  const applied = closeout?.applied;
  if (!applied) return;
  await agenda.runForOverlay(
    async () => {
      const { actions } = await controller.retryCloseout(applied.actions, applied.result);
      return actions.length > 0 ? (await apply(agenda, closeout, actions)).results : [];
    },
    (retried) => {
      // Take four rows: one applied, one that failed for good, one retried with success, and one
      // retryable that wasn't sent again. The last is dropped, which leaves three rows, with
      // `failed` 1 and `applied` 2.
      const results = applied.result.results.flatMap((row) => {
        if (!row.error?.retryable) return row;
        // An item that wasn't retried has been settled some other way since.
        return retried.find(({ itemId }) => itemId === row.itemId) ?? [];
      });
      const failed = results.filter(({ status }) => status === "failed").length;
      // `applied.actions` stays the full list, so a further retry can start from it with the newer
      // result.
      applied.result = { results, failed, applied: results.length - failed };
    },
  );
}
