/*
 * Mounts a panel right after the prompt editor and redraws it from a few closure variables: the
 * caller's data, the typed command, an open action draft and the captured selection. Input
 * handlers change these variables and then call draw, which also redraws the overlays and reports
 * the typed text. Choices leave through the option callbacks, and their outcome comes back through
 * update, whose state decides what the body shows. A quick action becomes a draft, then a command,
 * then a request. After destroy, the returned methods do nothing.
 */
import { html, nothing, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { ReferenceSuggestion } from "../../../../shared/media/revision/records.ts";
import { walkMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { iconAction } from "../look/task-card.ts";
import { actionDraft } from "./action-drafts.ts";
import { moreMenu } from "./assistant-menu.ts";
import type { CollaborationState, PromptSelection, PromptVariable } from "./collaboration.ts";
import { constraintList } from "./constraint-list.ts";
import type { TypedCommand } from "./kept-commands.ts";
import { PROMPT_CORVANTA_AI_MEDIA_PROFILES } from "./media-profiles.ts";
import { constraintLabel } from "./offered-constraints.ts";
import { createOverlay, positionAnchoredMenu, positionPopover } from "./overlay.ts";
import { iterationActions, proposalView } from "./proposal-view.ts";
import { promptEditorOf } from "./unavailable-hint.ts";
import "./assistant.css";

const t = defineTexts({
  assistant: { "zh-CN": "AI 调整", "en-US": "AI revision" },
  constraints: { "zh-CN": "管理约束 {count}", "en-US": "Constraints {count}" },
  constraintsLabel: { "zh-CN": "管理保持不变的约束", "en-US": "What to keep unchanged" },
  locked: { "zh-CN": "保持不变", "en-US": "Kept unchanged" },
  more: { "zh-CN": "更多 AI 调整", "en-US": "More AI adjustments" },
  selection: { "zh-CN": "仅修改已选内容", "en-US": "Selection only" },
  selectionOf: { "zh-CN": "仅修改已选内容，已选 {count} 字", "en-US": "Change only the selection, {count} characters" },
  selectionCommand: {
    "zh-CN": "仅修改已选内容（{count} 字），其余 Prompt 和所有约束保持不变。",
    "en-US": "Change only the selected text ({count} characters). Keep the rest of the prompt and all constraints.",
  },
  command: { "zh-CN": "告诉 AI 怎么改", "en-US": "Tell the AI what to change" },
  answer: { "zh-CN": "回答 AI 的问题", "en-US": "Answer the AI" },
  send: { "zh-CN": "发送", "en-US": "Send" },
  confirm: { "zh-CN": "填入要求", "en-US": "Use this" },
  cancel: { "zh-CN": "取消", "en-US": "Cancel" },
  expand: { "zh-CN": "展开", "en-US": "Expand" },
  collapse: { "zh-CN": "收起", "en-US": "Collapse" },
  requesting: { "zh-CN": "正在生成修订…", "en-US": "The AI is revising…" },
  error: { "zh-CN": "暂时无法生成修订，请重试。", "en-US": "The revision failed. Try again." },
  conflict: {
    "zh-CN": "这项调整与“保持不变”冲突。",
    "en-US": "This adjustment conflicts with what is to stay unchanged.",
  },
  stale: {
    "zh-CN": "Prompt 已变化，请重新生成修订。",
    "en-US": "The prompt has changed. Ask for a new revision.",
  },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  useOriginal: { "zh-CN": "使用原 Prompt", "en-US": "Use the original prompt" },
  resolve: { "zh-CN": "如何解决", "en-US": "How to resolve it" },
  discard: { "zh-CN": "放弃修订", "en-US": "Drop the revision" },
  rebase: { "zh-CN": "按当前 Prompt 重新修订", "en-US": "Revise the current prompt" },
});

export interface AssistantData {
  mode: MediaKind;
  state: Exclude<CollaborationState, "closed">;
  constraints: readonly string[];
  /**
   * Without it, the list offers just the constraints that are already kept.
   */
  availableConstraints?: readonly string[];
  variables: readonly PromptVariable[];
  message?: string | undefined;
  clarification?: { question: string; options: readonly string[] } | undefined;
  proposal?:
    | { changed: readonly string[]; preserved: readonly string[]; assumptions: readonly string[]; prompt: string }
    | undefined;
  /** False if there is no earlier request to repeat. */
  canRepeat?: boolean;
}

export interface AssistantRequest {
  command: string;
  mediaProfile: MediaKind;
  /**
   * Is "selection" exactly when `selection` is present, since send derives both from the same
   * value.
   */
  scope: "selection" | "full";
  /** Of a quick action, or "selected-text". */
  actionKey?: string;
  selection?: PromptSelection;
}

export interface AssistantOptions {
  /** Has to be in the page. */
  textarea: HTMLTextAreaElement;
  data: AssistantData;
  onRequest(request: AssistantRequest): void;
  /** With the revised prompt as the user has edited it. */
  onApply(prompt: string): void;
  onUndo(): void;
  onContinue(): void;
  onClarify(answer: string): void;
  onRetry(): void;
  onResolveConflict(): void;
  onDiscardStale(): void;
  /** Repeats the last request on the current prompt. */
  onRebaseStale(): void;
  onOpenThread?(): void;
  onRememberDirection?(): void;
  onReference?(role: ReferenceSuggestion["role"]): void;
  onConstraintsChange?(constraints: string[]): void;
  onFocusChange?(isExpanded: boolean): void;
  /** Of the card around it, which may also grow by itself. */
  isExpanded?(): boolean;
  /** Keeps what the user changes in the revised prompt. */
  onEditProposal?(prompt: string): void;
  onType?(typed: TypedCommand): void;
}

export interface PromptCorvantaAiAssistant {
  updateRequestStatus(message: string): void;
  /** A `proposal` that is present but undefined takes the proposal away. */
  update(next: Partial<AssistantData>): void;
  /** Takes up an earlier command, unless the user is typing another. */
  resumeTyping(typed: TypedCommand | undefined): void;
  destroy(): void;
}

/**
 * Counts code points rather than UTF-16 units, so an emoji such as 😀 counts as 1 although its
 * length is 2.
 */
const characters = (text: string): number => Array.from(text).length;

/** The panel below a prompt box. It tells what the user chooses, and changes neither the prompt nor its revision. */
export function mountPromptCorvantaAiAssistant(options: AssistantOptions): PromptCorvantaAiAssistant {
  const { textarea } = options;
  const editor = promptEditorOf(textarea);
  // The panel is inserted as the editor's next sibling, which silently does nothing for an element
  // without a parent.
  if (!editor.parentElement) throw new Error("Prompt Corvanta AI assistant requires a mounted textarea.");

  const panel = document.createElement("section");
  panel.className = "ai-assistant";
  // Lets keepFocus put the focus on the panel itself when it shows no field, without making it a
  // tab stop.
  panel.tabIndex = -1;
  panel.setAttribute("data-prompt-corvanta-ai-assistant", "");

  let data = withOwnProposal(options.data);
  let wasExpanded = false;
  let isComparing = false;
  /** The quick action whose draft is open, and that draft. */
  let action: TypedCommand["action"];
  let command = "";
  /** What the command came from, until it is sent. */
  let commandActionKey: string | undefined;
  // The selection as it was when the user limited the command to it. Undefined means the full
  // prompt.
  let scope: PromptSelection | undefined;

  const listening = new AbortController();
  const { signal } = listening;

  const isExpanded = () => options.isExpanded?.() ?? wasExpanded;
  const hasPrompt = () => textarea.value.trim() !== "";
  const canAdjust = () => hasPrompt() && data.state !== "requesting";
  const within = <Found extends HTMLElement>(selector: string) => panel.querySelector<Found>(selector);

  const constraints = createOverlay({
    role: "group",
    label: () => t("constraintsLabel"),
    anchor: () => within(".manage"),
    content: () => constraintList(data.availableConstraints ?? data.constraints, data.constraints, keep),
    position: positionPopover,
  });
  const more = createOverlay({
    role: "menu",
    label: () => t("more"),
    // A function rather than an element, because this button is drawn only while editing or after
    // applying and does not exist yet at this point.
    anchor: () => within(".more"),
    content: () =>
      moreMenu({
        mode: data.mode,
        canAdjust: canAdjust(),
        adjust: chooseAction,
        addReference: options.onReference && addReference,
      }),
    position: (anchor, menu) => positionAnchoredMenu(anchor, menu, 380, 360),
  });
  const overlays = [constraints, more];
  more.element.addEventListener("keydown", walkMenu);

  function draw(): void {
    panel.ariaLabel = t("assistant");
    panel.dataset.state = data.state;
    panel.classList.toggle("expanded", isExpanded());
    // Has to be read before rendering: if the focused element is removed, the browser moves the
    // focus to the body and the panel would look unfocused.
    const hadFocus = panel.contains(document.activeElement);
    render(html`${head()}${lockedConstraints()}${body()}`, panel);
    if (hadFocus) keepFocus();
    for (const overlay of overlays) overlay.draw();
    options.onType?.({ command, actionKey: commandActionKey, action });
  }

  /** What the user has just used may be gone. Never leads to a button, which the same held key would press. */
  function keepFocus(): void {
    const { activeElement } = document;
    if (activeElement !== panel && panel.contains(activeElement)) return;
    (within("textarea:not([hidden])") ?? panel).focus({ preventScroll: true });
  }

  function closeOverlays(): void {
    for (const overlay of overlays) overlay.close();
  }

  /** Draws what an overlay or button has led to, and takes the user there. */
  function goTo(selector: string): void {
    closeOverlays();
    // The field that the selector names may exist only after this draw, as with a draft that has
    // just been opened.
    draw();
    const field = within<HTMLTextAreaElement>(selector);
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  }

  function keep(chosen: string[]): void {
    data = { ...data, constraints: chosen };
    draw();
    options.onConstraintsChange?.([...chosen]);
  }

  // Opens the action's template as a draft in place of the command field. The typed command is
  // kept underneath until confirmAction overwrites it, so cancelling the draft brings it back.
  function chooseAction(key: string): void {
    action = { key, draft: actionDraft(data.mode, key).template };
    scope = undefined;
    goTo(".action-draft textarea");
  }

  // Moves the trimmed draft into the command field without sending it; a draft of blanks stays
  // open. Sending takes a second Enter or the send button.
  function confirmAction(): void {
    const draft = action?.draft.trim();
    if (!action || !draft) return;
    command = draft;
    commandActionKey = action.key;
    action = scope = undefined;
    goTo(".command textarea");
  }

  function addReference(role: ReferenceSuggestion["role"]): void {
    closeOverlays();
    draw();
    options.onReference?.(role);
  }

  function selected(): PromptSelection | undefined {
    // A mere caret has start equal to end and counts as no selection. In "A cat at noon", 2 and 5
    // give the text "cat".
    const { selectionStart: start, selectionEnd: end, value } = textarea;
    return start < end ? { start, end, text: value.slice(start, end) } : undefined;
  }

  function limitToSelection(): void {
    const selection = selected();
    if (!selection) return;
    scope = selection;
    // An open draft would hide the command field that goTo is about to look for.
    action = undefined;
    commandActionKey = "selected-text";
    command = t("selectionCommand", { count: characters(selection.text) });
    goTo(".command textarea");
  }

  function send(): void {
    if (data.state === "clarification") {
      if (command.trim() === "") return;
      const answer = command;
      // Cleared before the callback, which may draw the panel again at once through update.
      command = "";
      options.onClarify(answer);
      return;
    }
    if (!canAdjust() || command.trim() === "") return;
    // The command stays in place until update reports a proposal or a question, so a failed
    // request leaves it there to send again. Keys without a value are left out rather than set to
    // undefined.
    options.onRequest({
      command,
      mediaProfile: data.mode,
      scope: scope ? "selection" : "full",
      ...(commandActionKey && { actionKey: commandActionKey }),
      ...(scope && { selection: scope }),
    });
  }

  function head(): unknown {
    const selection = data.state === "requesting" ? undefined : selected();
    const count = selection && characters(selection.text);
    return html`<header>
      ${
        selection
          ? html`<button
              type="button"
              class="chip selection"
              aria-label=${t("selectionOf", { count: count! })}
              @click=${limitToSelection}
            >${t("selection")}</button>`
          : html`<span class="name">${icon("sparkles")}${t("assistant")}</span>`
      }
      <button type="button" class="chip manage" aria-expanded=${constraints.isOpen} @click=${() => toggle(constraints)}>
        ${t("constraints", { count: data.constraints.length })}
      </button>
      ${data.state === "editing" || data.state === "applied" ? moreButton() : nothing}
      ${iconAction({
        label: t(isExpanded() ? "collapse" : "expand"),
        icon: isExpanded() ? "arrows-minimize" : "arrows-maximize",
        pressed: isExpanded(),
        run: toggleExpanded,
      })}
    </header>`;
  }

  // At most one overlay is open at a time, because the others are closed before one opens. `leave`
  // is for the user's own way out, `close` for when something else takes over.
  function toggle(overlay: typeof constraints): void {
    if (overlay.isOpen) overlay.leave();
    else {
      closeOverlays();
      overlay.open();
      overlay.element.querySelector<HTMLElement>("input, button:enabled")?.focus();
    }
    draw();
  }

  // The callback comes first, because a change of state that it brings about through update would
  // close an overlay opened before it. The check keeps toggle from closing a list that is already
  // open.
  function resolveConflict(): void {
    options.onResolveConflict();
    if (!constraints.isOpen) toggle(constraints);
  }

  function toggleExpanded(): void {
    // Starts from what is shown now and not from the stored flag, because the card may have grown
    // without this button. Drawing comes after the callback, so `isExpanded` can already give the
    // new answer.
    wasExpanded = !isExpanded();
    options.onFocusChange?.(wasExpanded);
    draw();
  }

  const lockedConstraints = () =>
    data.constraints.length > 0
      ? html`<ul class="locked" aria-label=${t("locked")}>${data.constraints.map(
          (constraint) => html`<li>${icon("lock")}${constraintLabel(constraint)}</li>`,
        )}</ul>`
      : nothing;

  // Tries the views in order: proposal, question, status, and last the editing controls. A
  // proposal or question state whose data is absent has no status text either, and so falls
  // through to the editing controls.
  function body(): unknown {
    const { state, proposal, clarification } = data;
    if (state === "proposal" && proposal) {
      return proposalView({
        proposal,
        original: textarea.value,
        isComparing,
        edit: editProposal,
        compare() {
          isComparing = !isComparing;
          draw();
        },
        // Reads the proposal at the time of the click, so edits made since this draw are included.
        apply: () => options.onApply(data.proposal!.prompt),
        iterationActions: iterationActions(options, false),
      });
    }
    if (state === "clarification" && clarification) {
      return html`<p class="question">${clarification.question}</p>
        <div class="choices">${clarification.options.map((answer) => textButton(answer, () => options.onClarify(answer)))}
          ${textButton(t("useOriginal"), options.onContinue, "quiet")}</div>
        ${commandField(t("answer"))}`;
    }
    const status = statusText(data);
    if (status) return html`${statusLine(status)}${recovery()}`;
    return html`${state === "applied" ? iterationActions(options, true) : nothing}${quickActions()}
      ${action ? actionField(action) : commandField(t("command"))}`;
  }

  function editProposal(prompt: string): void {
    data = { ...data, proposal: { ...data.proposal!, prompt } };
    options.onEditProposal?.(prompt);
  }

  // While requesting, the role is removed, so the progress text, which updateRequestStatus can
  // replace repeatedly, is not announced each time.
  const statusLine = (status: string) =>
    html`<p class="status" role=${data.state === "requesting" ? nothing : "status"}>
      ${data.state === "requesting" ? html`<i class="working"></i>` : icon("alert-circle")}<span>${status}</span>
      ${data.state === "requesting" ? textButton(t("cancel"), options.onContinue, "quiet") : nothing}
    </p>`;

  // Offers the ways out of a failed state. The lookup finds nothing for "requesting", whose cancel
  // button is already in the status line.
  function recovery(): unknown {
    const useOriginal = textButton(t("useOriginal"), options.onContinue, "quiet");
    // Only an explicit false hides the repeat button; undefined leaves it.
    const repeat = (label: string, run: () => void) => (data.canRepeat === false ? nothing : textButton(label, run));
    const controls = {
      error: html`${repeat(t("retry"), options.onRetry)}${useOriginal}`,
      conflict: html`${textButton(t("resolve"), resolveConflict)}${useOriginal}`,
      stale: html`${repeat(t("rebase"), options.onRebaseStale)}${textButton(t("discard"), options.onDiscardStale, "quiet")}`,
    }[data.state as string];
    return controls ? html`<div class="choices">${controls}</div>` : nothing;
  }

  // Calls `run` without the click event, so a callback passed directly does not receive it as an
  // argument. Option callbacks passed this way also lose their `this`.
  const textButton = (label: string, run: () => void, look = "") =>
    html`<button type="button" class="button small ${look}" @click=${() => run()}>${label}</button>`;

  function quickActions(): unknown {
    const primary = PROMPT_CORVANTA_AI_MEDIA_PROFILES[data.mode].actions.filter(
      ({ placement }) => placement === "primary",
    );
    return html`<div class="actions">
      ${primary.map(
        ({ key, label }) =>
          html`<button
            type="button"
            class="chip"
            aria-pressed=${action?.key === key}
            ?disabled=${!canAdjust()}
            @click=${() => chooseAction(key)}
          >${label}</button>`,
      )}
    </div>`;
  }

  const moreButton = () =>
    html`<button
      type="button"
      class="icon-button small more"
      aria-label=${t("more")}
      data-tooltip=${t("more")}
      aria-haspopup="menu"
      aria-expanded=${more.isOpen}
      @click=${() => toggle(more)}
      @keydown=${openByArrow}
    >${icon("dots")}</button>`;

  // Down lands on the first enabled item and Up on the last. With 5 items, Up picks index 4; with
  // none, the lookup gives undefined and nothing is focused here.
  function openByArrow(event: KeyboardEvent): void {
    if (event.isComposing || (event.key !== "ArrowDown" && event.key !== "ArrowUp")) return;
    // Keeps the arrow key from scrolling the page as well.
    event.preventDefault();
    if (!more.isOpen) toggle(more);
    const items = more.element.querySelectorAll<HTMLElement>("[role=menuitem]:enabled");
    items[event.key === "ArrowDown" ? 0 : items.length - 1]?.focus();
  }

  function actionField({ key, draft }: { key: string; draft: string }): unknown {
    const { hint, reference } = actionDraft(data.mode, key);
    return html`<div class="action-draft">
      <p>${hint}</p>
      ${growingField(hint, draft, changeDraft, confirmAction)}
      <div class="choices">
        ${textButton(t("confirm"), confirmAction)}
        ${reference && options.onReference ? textButton(reference.label, () => options.onReference!(reference.role), "quiet") : nothing}
        ${textButton(t("cancel"), closeAction, "quiet")}
      </div>
    </div>`;
  }

  function changeDraft(draft: string): void {
    if (action) action = { ...action, draft };
    draw();
  }

  function closeAction(): void {
    action = undefined;
    draw();
  }

  const commandField = (label: string) =>
    html`<div class="command">
      ${growingField(label, command, changeCommand, send)}
      <button
        type="button"
        class="icon-button small"
        aria-label=${t("send")}
        data-tooltip=${t("send")}
        ?disabled=${command.trim() === "" || !hasPrompt()}
        @click=${send}
      >${icon("arrow-up")}</button>
    </div>`;

  function changeCommand(value: string): void {
    command = value;
    // A command of the user's own has nothing to do with what an emptied one came from.
    if (value === "") commandActionKey = scope = undefined;
    draw();
  }

  /** Enter confirms, except for that of a text composition. */
  function growingField(label: string, value: string, change: (value: string) => void, confirm: () => void): unknown {
    const confirmByKey = (event: KeyboardEvent) => {
      // Shift+Enter stays a line break, and an Enter that belongs to a composition is left to the
      // input method.
      if (event.key !== "Enter" || event.shiftKey || event.isComposing) return;
      event.preventDefault();
      // A held Enter sends repeated keydown events. Without this check, the one press that
      // confirms a draft could go on to send the command, since the focus has moved to that field.
      if (!event.repeat) confirm();
    };
    // The live directive compares with what the box really contains instead of the last rendered
    // value. So a redraw leaves equal text and its caret alone, and a cleared command empties the
    // box.
    return html`<textarea
      rows="1"
      aria-label=${label}
      placeholder=${label}
      .value=${live(value)}
      @input=${(event: Event) => change((event.currentTarget as HTMLTextAreaElement).value)}
      @keydown=${confirmByKey}
    ></textarea>`;
  }

  function closeFromOutside({ target }: Event): void {
    if (!overlays.some(({ isOpen }) => isOpen) || overlays.some(({ element }) => element.contains(target as Node)))
      return;
    closeOverlays();
    draw();
  }

  // Runs in the capture phase and stops the event, so one Escape closes just the overlay and
  // reaches no handler behind it. With no overlay open, the key passes untouched.
  function closeByKey(event: KeyboardEvent): void {
    const open = overlays.find(({ isOpen }) => isOpen);
    if (!open || event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    open.leave();
    draw();
  }

  function placeOverlays(): void {
    for (const overlay of overlays) overlay.place();
  }

  editor.after(panel);
  // The document's click listener closes open overlays. Without this, the click that opens one
  // would bubble there and close it again.
  panel.addEventListener("click", (event) => event.stopPropagation());
  // The selection and the prompt text live in the box and not in `data`, so the panel has to be
  // drawn again when either may have changed.
  for (const type of ["select", "keyup", "mouseup", "input"]) textarea.addEventListener(type, draw, { signal });
  document.addEventListener("keydown", closeByKey, { signal, capture: true });
  document.addEventListener("click", closeFromOutside, { signal });
  addEventListener("resize", placeOverlays, { signal });
  // Scroll events of inner elements do not bubble, so only capturing shows them to the document.
  document.addEventListener("scroll", placeOverlays, { signal, capture: true });
  draw();

  return {
    updateRequestStatus(message) {
      // A late progress message must not overwrite the text of a state that has followed the
      // request.
      if (signal.aborted || data.state !== "requesting") return;
      data = { ...data, message };
      draw();
    },
    update(next) {
      if (signal.aborted) return;
      const before = data;
      data = withOwnProposal({ ...before, ...next });
      if (data.state !== before.state) {
        closeOverlays();
        isComparing = false;
        if (data.state === "proposal" || data.state === "clarification") {
          // The command has served its purpose once the AI replies, and a question needs the field
          // empty for the answer. An error, conflict or stale state keeps the command.
          command = "";
          commandActionKey = scope = undefined;
        }
      }
      draw();
    },
    resumeTyping(typed) {
      if (signal.aborted || !typed || command || action) return;
      ({ command, actionKey: commandActionKey, action } = typed);
      draw();
    },
    destroy() {
      if (signal.aborted) return;
      // Removes the document, window and prompt box listeners in one go, and marks the panel as
      // gone for the other methods.
      listening.abort();
      closeOverlays();
      panel.remove();
    },
  };
}

/** Another state than "proposal" shows none, unless the data brings one along. */
function withOwnProposal(data: AssistantData): AssistantData {
  // Any other state sets the field to undefined, even if the same update passed a proposal.
  return data.state === "proposal" ? data : { ...data, proposal: undefined };
}

/**
 * Gives the text for the four states that show a status line; each of them is also a text key. For
 * example, "error" with an empty message gives the standard error text, while "editing" gives an
 * empty string even with a message, which lets body go on to its editing controls.
 */
export function statusText({ state, message }: Pick<AssistantData, "state" | "message">): string {
  const isTold = state === "requesting" || state === "error" || state === "conflict" || state === "stale";
  return isTold ? message || t(state) : "";
}
