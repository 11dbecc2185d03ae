// The prompts that wait for their turn, above the composer. Rows are keyed, so a drag, the focus and a text that is
// being edited survive the renders of a running turn.
import { render as draw, html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { defaultMaxActiveSlots } from "../../../../shared/session/queue/inference-states.ts";
import {
  buildSubmissionQueueView,
  type SubmissionQueueItem,
} from "../../../runtime/submissions/submission-queue-view.ts";
import { el } from "../../elements.ts";
import { isViewedSession } from "../../selectors.ts";
import { moveIdBefore } from "../../sidebar/arrange/moved-ids.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore as store } from "../../stores.ts";
import { isOpeningTurn } from "../send/sent-prompts.ts";
import { handleSubmissionQueueAction, reorderQueue, shownPrompt } from "./queue-actions.ts";
import {
  beginQueueEdit,
  endQueueEdit,
  keepEditsOfStartedPrompts,
  queueEditText,
  saveQueueEdit,
  typeQueueEdit,
} from "./queue-edit.ts";
import { t } from "./texts.ts";

/**
 * Both ids live outside the rows because each render builds the row templates anew and reads them
 * for the drag classes. endDrag resets them together.
 */
let draggingQueueSubmissionId: string | null = null;
let dropTargetId: string | null = null;

export function renderSubmissionQueueCard(): void {
  // This has to come before the view is built: it can end edits, and each row picks its editor or
  // its summary by whether an edit exists.
  keepEditsOfStartedPrompts();
  const { items, notice } = queueView();
  // The notice hides along with the list, so it shows only while a prompt waits.
  el.submissionQueue.hidden = items.length === 0;
  el.submissionQueue.ariaLabel = t("queue");
  draw(
    html`${notice && html`<p class="queue-notice" role="status">${notice}</p>`}
      <ol>
        ${repeat(items, ({ submissionId }) => submissionId, row)}
      </ol>`,
    el.submissionQueue,
  );
}

export const hasWaitingPrompts = (): boolean => queueView().items.length > 0;

function queueView(): { items: SubmissionQueueItem[]; notice: string | null } {
  const queue = state.submissionQueue;
  if (!queue || !isViewedSession(queue.sessionId)) return { items: [], notice: null };
  // A prompt that the conversation already shows isn't listed a second time. Once an optimistic
  // steer is dropped, its row comes back if the host still has the prompt waiting.
  const standsInConversation = ({ submissionId }: { submissionId: string }) =>
    isOpeningTurn(queue.sessionId, submissionId) ||
    state.optimisticSteeringMessages.some((steer) => steer.submissionId === submissionId);
  const maxActiveSlots = store.get(queue.sessionId)?.execution?.maxActiveSlots ?? defaultMaxActiveSlots;
  return buildSubmissionQueueView({
    items: queue.items.filter((item) => !standsInConversation(item)),
    activeSlotCount: store.activeSlotCount(),
    maxActiveSlots,
    notice: queue.notice ?? slotsTakenNotice(queue.sessionId, maxActiveSlots),
  });
}

/** Null unless other threads hold all of the host's slots. A turn keeps its slot while it waits for an approval. */
function slotsTakenNotice(sessionId: string, max: number): string | null {
  // With max 3 and three other threads holding slots, one of them waiting for approval, count is 1
  // and the approval text is chosen. If this thread is among the holders, the result is null,
  // since it isn't kept out by the others.
  const holders = store.values().filter(({ execution, pendingApproval }) => execution?.activeSlot || pendingApproval);
  if (holders.length < max || holders.some((holder) => holder.sessionId === sessionId)) return null;
  const count = holders.filter(({ pendingApproval }) => pendingApproval).length;
  return t(count > 0 ? "othersNeedApproval" : "othersRunning", { max, count });
}

/** A thread that waits for a slot has none, and a stopped one reads nothing until it is resumed. */
function hasTurnToSteer(sessionId: string): boolean {
  // The empty object stands in for a thread that the store doesn't know, which then counts as
  // having no turn.
  const { execution, pendingApproval } = store.get(sessionId) ?? {};
  return Boolean(execution?.activeSlot || pendingApproval);
}

function row(item: SubmissionQueueItem) {
  const { sessionId, submissionId } = item;
  // Undefined means that the row is only read. An empty string is an edit whose text was cleared,
  // so the checks below compare with undefined instead of testing for truth.
  const text = item.canEdit ? queueEditText(item) : undefined;
  return html`<li
    class="queue-row ${draggingQueueSubmissionId === submissionId ? "dragging" : ""} ${dropTargetId === submissionId ? "drag-over" : ""}"
    draggable=${text === undefined}
    data-session-id=${sessionId}
    data-submission-id=${submissionId}
    @dragstart=${(event: DragEvent) => startDrag(event, item)}
    @dragover=${(event: DragEvent) => dragOver(event, item)}
    @drop=${(event: DragEvent) => handleQueueDrop(event, item)}
    @dragend=${endDrag}
  >
    ${text === undefined ? summary(item) : editor(item, text)}
  </li>`;
}

function summary(item: SubmissionQueueItem) {
  const steerHint = t(item.canUnsteer ? "unsteerHint" : "steerHint");
  const steerButton = html`<button
    type="button"
    class="button quiet small"
    data-once
    aria-pressed=${item.canUnsteer}
    aria-label=${steerHint}
    data-tooltip=${steerHint}
    @click=${() => (item.canUnsteer ? handleSubmissionQueueAction("unsteer", item) : takeAway("steer", item))}
  >
    <i class="ti ti-corner-down-right" aria-hidden="true"></i>${t("steer")}
  </button>`;
  return html`<span
      class="queue-handle"
      role="button"
      tabindex="0"
      aria-label=${t("drag")}
      data-tooltip=${t("drag")}
      @keydown=${(event: KeyboardEvent) => moveByKey(event, item)}
      ><i class="ti ti-grip-vertical" aria-hidden="true"></i
    ></span>
    <strong>${shownPrompt(item) || item.attachments.map(({ name }) => name).join(", ")}</strong>
    <span class="queue-actions">
      ${(item.canSteer && hasTurnToSteer(item.sessionId)) || item.canUnsteer ? steerButton : nothing}
      ${item.canEdit ? iconButton("pencil", t("edit"), () => edit(item)) : nothing}
      ${item.canCancel ? iconButton("trash", t("cancel"), () => takeAway("cancel", item)) : nothing}
    </span>`;
}

/** The button goes with its row, so the focus moves on to the composer. */
function takeAway(action: "steer" | "cancel", item: SubmissionQueueItem): Promise<void> {
  // The focus moves before the request starts, while the button is still in the page. A button
  // removed with the focus on it would leave the keyboard nowhere.
  el.composer.focus();
  return handleSubmissionQueueAction(action, item);
}

function iconButton(icon: string, label: string, run: () => unknown) {
  return html`<button type="button" class="icon-button small" data-once aria-label=${label} data-tooltip=${label} @click=${run}>
    <i class="ti ti-${icon}" aria-hidden="true"></i>
  </button>`;
}

/**
 * Null when the row shows its summary; save uses that to tell whether the edit has ended.
 */
const editedField = ({ submissionId }: SubmissionQueueItem) =>
  el.submissionQueue.querySelector<HTMLElement>(`[data-submission-id="${CSS.escape(submissionId)}"] textarea`);

function edit(item: SubmissionQueueItem): void {
  beginQueueEdit(item);
  // The textarea exists only after this draw, so the focus has to come after it.
  renderSubmissionQueueCard();
  editedField(item)?.focus();
}

function leaveEdit(item: SubmissionQueueItem): void {
  // Ending the edit drops the typed text, and the draw then finds none and shows the waiting
  // prompt again.
  endQueueEdit(item);
  renderSubmissionQueueCard();
  el.composer.focus();
}

function editor(item: SubmissionQueueItem, text: string) {
  async function save(): Promise<void> {
    await saveQueueEdit(item);
    renderSubmissionQueueCard();
    // The edit stays open if the host refused it or the user typed on during the save. Then the
    // field is still there and keeps the focus.
    if (!editedField(item)) el.composer.focus();
  }
  function handleKey(event: KeyboardEvent): void {
    // While an input method composes, Enter and Escape belong to it: they pick or drop a candidate
    // and must not save or discard.
    if (event.isComposing) return;
    if (event.key === "Escape") leaveEdit(item);
    else if (event.key === "Enter" && !event.shiftKey) void save();
    else return;
    event.preventDefault();
  }
  const type = ({ target }: Event) => typeQueueEdit(item, (target as HTMLTextAreaElement).value);
  // live compares with what the field really holds, not with the value last drawn, so a render
  // leaves matching text and its caret alone.
  return html`<textarea aria-label=${t("edit")} .value=${live(text)} @input=${type} @keydown=${handleKey}></textarea>
    <span class="queue-actions">
      ${iconButton("check", t("save"), save)} ${iconButton("x", t("discard"), () => leaveEdit(item))}
    </span>`;
}

function startDrag(event: DragEvent, { submissionId }: SubmissionQueueItem): void {
  // The event's target is the row, wherever in it the press began.
  if (document.elementFromPoint(event.clientX, event.clientY)?.closest(".queue-actions")) {
    event.preventDefault();
    return;
  }
  event.dataTransfer!.setData("text/plain", submissionId);
  event.dataTransfer!.effectAllowed = "move";
  draggingQueueSubmissionId = submissionId;
  renderSubmissionQueueCard();
}

function dragOver(event: DragEvent, { submissionId }: SubmissionQueueItem): void {
  // Only a drag begun on one of these rows is accepted. Without preventDefault the browser would
  // refuse the drop, and that is how foreign files or text are treated here.
  if (!draggingQueueSubmissionId) return;
  event.preventDefault();
  event.dataTransfer!.dropEffect = "move";
  dropTargetId = submissionId;
  renderSubmissionQueueCard();
}

function handleQueueDrop(event: DragEvent, target: SubmissionQueueItem): void {
  if (!draggingQueueSubmissionId) return;
  event.preventDefault();
  // The dragged id is passed on before endDrag clears it, and moveBefore works out the new order
  // before its first await.
  void moveBefore(target.sessionId, draggingQueueSubmissionId, target.submissionId);
  endDrag();
}

function endDrag(): void {
  draggingQueueSubmissionId = null;
  dropTargetId = null;
  renderSubmissionQueueCard();
}

/**
 * Moves by mouse and by key count in the rows as shown, without the prompts that queueView leaves
 * out.
 */
const shownIds = (): string[] => queueView().items.map(({ submissionId }) => submissionId);

/**
 * An index past either end of the list yields undefined, which the defaults turn into an empty id.
 * Nothing is sent unless moveIdBefore returns an order.
 */
async function moveBefore(sessionId: string, movedId = "", targetId = ""): Promise<void> {
  const order = moveIdBefore(shownIds(), movedId, targetId);
  if (order) await reorderQueue(sessionId, order);
}

async function moveByKey(event: KeyboardEvent, { sessionId, submissionId }: SubmissionQueueItem): Promise<void> {
  if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
  event.preventDefault();
  // currentTarget is null again once the event has been dispatched, so the handle is taken before
  // the await.
  const handle = event.currentTarget as HTMLElement;
  const ids = shownIds();
  // Either key moves the lower row of a pair before the upper one. In a, b, c, ArrowDown on b
  // gives lower 2 and moves c before b; ArrowUp on b gives lower 1 and moves b before a. ArrowUp
  // on a looks up index -1 and has no target.
  const lower = ids.indexOf(submissionId) + (event.key === "ArrowDown" ? 1 : 0);
  await moveBefore(sessionId, ids[lower], ids[lower - 1]);
  // Moving the row within the list can cost the handle its focus. With it restored, the next key
  // press moves the same prompt on.
  handle.focus();
}
