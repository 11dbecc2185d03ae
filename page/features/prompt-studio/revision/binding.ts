/*
 * Connects one collaboration, which holds the state of a revision, to the assistant drawn below a
 * textarea. A command from the assistant goes through `submit` to the collaboration, which refuses
 * it, hands back the request already in flight, or makes a new one that `runRevision` sends. The
 * answer goes back into the collaboration, and the bindings registered for it are then redrawn
 * from its snapshot. Requests, last inputs and refreshers are kept in registries keyed by the
 * collaboration, so they don't depend on one binding's lifetime. Accepted prompts travel the other
 * way, through `onPersist` and `onPromptChange` to the host.
 */
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaRememberDirectionRequest } from "../../../../shared/media/directions.ts";
import { identityOf } from "../../../../shared/media/revision/identity.ts";
import type {
  PromptCorvantaRevisionContext,
  PromptCorvantaRevisionRequest,
  PromptCorvantaRevisionResponse,
  RevisionError,
} from "../../../../shared/media/revision/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { type AssistantData, type AssistantOptions, mountPromptCorvantaAiAssistant } from "./assistant.ts";
import type {
  CollaborationSnapshot,
  PendingRevision,
  PromptCorvantaAiCollaboration,
  RevisionInput,
} from "./collaboration.ts";
import { keepTypedCommand, readTypedCommand } from "./kept-commands.ts";
import { memoryDirection } from "./media-profiles.ts";
import {
  type ActiveRequest,
  activeRequests,
  bindingRefreshers,
  lastInputs,
  refreshBindings,
} from "./request-registries.ts";
import { requestInput, requestStatus } from "./request-status.ts";

const t = defineTexts({
  unavailable: {
    "zh-CN": "AI 调整暂时不可用，请稍后重试。",
    "en-US": "The AI can't revise prompts at the moment. Try again later.",
  },
  notSaved: {
    "zh-CN": "Prompt 草稿暂时无法保存，请稍后重试。",
    "en-US": "The draft couldn't be saved. Try again later.",
  },
  resolveConflict: {
    "zh-CN": "请先在“管理约束”中解除冲突项。",
    "en-US": "First take the conflicting constraint out under “Constraints”.",
  },
  threadGone: { "zh-CN": "该创作线程已被删除。", "en-US": "This chat has been deleted." },
  threadClosed: { "zh-CN": "暂时无法打开该创作线程。", "en-US": "This chat couldn't be opened." },
  notStaged: {
    "zh-CN": "未发起记忆审批，请检查 DOZ Ariz 是否启用。",
    "en-US": "No approval was started. Check that DOZ Ariz is enabled.",
  },
  notRemembered: {
    "zh-CN": "创作记录暂时无法保存，请稍后重试。",
    "en-US": "The creative record couldn't be saved. Try again later.",
  },
  answer: { "zh-CN": "补充回答：{answer}", "en-US": "Answer: {answer}" },
});

export interface BindingOptions
  extends Pick<AssistantOptions, "textarea" | "onReference" | "onFocusChange" | "isExpanded"> {
  mediaType: MediaKind;
  collaboration: PromptCorvantaAiCollaboration;
  /** What the assistant offers to keep unchanged. */
  availableConstraints: readonly string[];
  /** Resolves when the host has the context on which it will be asked. */
  prepare?(context: PromptCorvantaRevisionContext): Promise<unknown>;
  /**
   * A rejection isn't passed on to the user as it is: `runRevision` turns it into a recoverable
   * error on the collaboration, which can then be retried.
   */
  propose(
    context: PromptCorvantaRevisionContext,
    request: PromptCorvantaRevisionRequest,
  ): Promise<PromptCorvantaRevisionResponse>;
  /**
   * Gets a copy of the context taken after the change to be saved, so the version in it is already
   * the raised one.
   */
  onPersist?(context: PromptCorvantaRevisionContext): Promise<unknown>;
  /** Resolves to true if the thread was opened. */
  onOpenThread?(sessionId: string): Promise<boolean | undefined>;
  /** Resolves to true if an approval was staged. */
  onRememberDirection?(request: PromptCorvantaRememberDirectionRequest): Promise<boolean | undefined>;
  /** Gets the prompt that was applied or restored. */
  onPromptChange(prompt: string): void;
  notify?(text: string): void;
}

export interface PromptCorvantaAiBinding {
  readonly textarea: HTMLTextAreaElement;
  /** Draws the assistant from the collaboration. */
  refresh(): void;
  /** Shows another collaboration in the same assistant, which keeps what the user is typing in it. */
  follow(collaboration: PromptCorvantaAiCollaboration): void;
  /** Resolves when the last request that this binding started or joined has settled. */
  settle(): Promise<void>;
  destroy(): void;
}

/**
 * Joins a collaboration to an assistant below a prompt box and runs its requests. A request belongs to the collaboration:
 * it goes on after `destroy`, and a binding mounted later shows its progress and its answer.
 */
export function mountPromptCorvantaAiBinding(options: BindingOptions): PromptCorvantaAiBinding {
  const { textarea, mediaType, availableConstraints, notify = () => {} } = options;
  const { onOpenThread, onRememberDirection } = options;
  const listening = new AbortController();
  // `follow` replaces this, and the closures below read it when they are called. Work that must
  // stay with one collaboration across an await has to take it as an argument, as `runRevision`
  // does.
  let { collaboration } = options;
  // Already resolved, so `settle` doesn't wait when no request was started or joined.
  let latest: Promise<void> = Promise.resolve();
  let timer: ReturnType<typeof setInterval> | undefined;
  /** The assistant draws often, and first without a command. */
  let lastTyped = JSON.stringify({ command: "" });

  function data(): AssistantData {
    const snapshot = collaboration.snapshot();
    const active = activeRequests.get(collaboration);
    const canRepeat = lastInputs.has(collaboration);
    const shown = { ...assistantData(snapshot, mediaType, availableConstraints), canRepeat };
    // The progress text replaces the collaboration's own message only while an answer is awaited.
    // After a cancel, the request may still be registered although the state is back to "editing",
    // and then the snapshot's message stands.
    return snapshot.state === "requesting" && active ? { ...shown, message: requestStatus(active) } : shown;
  }

  function refresh(): void {
    // A caller may still hold `refresh` after `destroy`; it must neither draw on a destroyed
    // assistant nor start a new timer.
    if (listening.signal.aborted) return;
    assistant.update(data());
    // Clearing first keeps one timer per binding, however often it is redrawn. It also ends the
    // timer once the request has left the registry, because the next line then returns.
    clearInterval(timer);
    if (!activeRequests.has(collaboration)) return;
    // Between redraws just the status text is renewed, four times a second. The registry is read
    // at each tick because another request may have replaced the one that was running when the
    // timer began.
    timer = setInterval(() => {
      const active = activeRequests.get(collaboration);
      if (active) assistant.updateRequestStatus(requestStatus(active));
    }, 250);
  }

  function submit(input: RevisionInput): void {
    // A copy, so that later changes to the caller's object can't alter what `repeat` sends.
    lastInputs.set(collaboration, structuredClone(input));
    const result = collaboration.request(input);
    if (result.kind !== "request") {
      refresh();
      // A conflict isn't notified here: the collaboration has put its own message into the
      // snapshot, which the refresh has just drawn. A refused input leaves no trace there, so its
      // reason has to be told.
      if (result.kind === "error") notify(result.message);
      return;
    }
    const running = activeRequests.get(collaboration);
    // The collaboration hands back its pending request if one is in flight, for example on a
    // second submit. Equal tokens mean that this request is already running, so the binding joins
    // its promise and doesn't pay for a second model call.
    if (running?.token === result.token) {
      latest = running.promise;
      refreshBindings(collaboration);
    } else {
      latest = runRevision(collaboration, result, options);
    }
  }

  /** Asks the last request again, if there was one. */
  function repeat(change: (last: RevisionInput) => RevisionInput = (last) => last): void {
    // With a last input of "warmer" and the answer "soft", a clarification sends "warmer", a line
    // break, then the answer line. `submit` stores that longer instruction as the last input, so
    // the answer to a further question is added below it.
    const last = lastInputs.get(collaboration);
    if (!last) return;
    // Must come before `submit`: while a request is pending, the collaboration would return that
    // one and ignore the repeated input. The request is then built from the current context, so
    // repeating also serves a stale revision.
    collaboration.continueEditing();
    submit(change(last));
  }

  function save(): void {
    options.onPersist?.(collaboration.context()).catch(() => notify(t("notSaved")));
  }

  function takePrompt(prompt: string | undefined): void {
    // Undefined means that nothing was applied or undone, so there is nothing to save or pass to
    // the host, and the assistant is just redrawn.
    if (prompt !== undefined) {
      save();
      options.onPromptChange(prompt);
    }
    refresh();
  }

  function continueEditing(): void {
    collaboration.continueEditing();
    refresh();
  }

  async function remember(remembered: NonNullable<typeof onRememberDirection>): Promise<void> {
    const context = collaboration.context();
    // The version is left out of the target; the other identity fields are sent with the
    // direction.
    const { contextVersion: _, ...target } = identityOf(context);
    const direction = memoryDirection(lastInputs.get(collaboration));
    const request = { intent: "remember_this_direction", confirmed: true, direction, ...target };
    try {
      // The context is saved before the approval is asked for. If saving fails, `remembered` isn't
      // called and the user is told that the record couldn't be saved.
      await options.onPersist?.(context);
      if (!(await remembered(request as PromptCorvantaRememberDirectionRequest))) notify(t("notStaged"));
    } catch {
      notify(t("notRemembered"));
    }
  }

  collaboration.open();
  // Picks up a request that an earlier binding started, so `settle` waits for it here too.
  latest = activeRequests.get(collaboration)?.promise ?? latest;
  const assistant = mountPromptCorvantaAiAssistant({
    textarea,
    data: data(),
    onRequest: (request) => submit(requestInput(request)),
    onApply(prompt) {
      // The text comes from the assistant, where the user may have changed it, so it is put into
      // the proposal before the proposal is applied.
      collaboration.editProposal(prompt);
      takePrompt(collaboration.apply());
    },
    onEditProposal: (prompt) => collaboration.editProposal(prompt),
    onUndo: () => takePrompt(collaboration.undo()),
    onContinue: continueEditing,
    onClarify: (answer) =>
      repeat((last) => ({ ...last, instruction: `${last.instruction}\n${t("answer", { answer })}` })),
    onRetry: () => repeat(),
    onRebaseStale: () => repeat(),
    onDiscardStale: continueEditing,
    onResolveConflict: () => notify(t("resolveConflict")),
    onConstraintsChange(constraints) {
      collaboration.setConstraints(constraints);
      save();
      refresh();
    },
    ...(onOpenThread && {
      // Left out entirely when the host gives no handler. The second callback of `then` handles a
      // thread that failed to open, while false or undefined from the host counts as a deleted
      // thread.
      onOpenThread: () =>
        onOpenThread(collaboration.context().sessionId).then(
          (isOpen) => void (isOpen || notify(t("threadGone"))),
          () => notify(t("threadClosed")),
        ),
    }),
    ...(onRememberDirection && { onRememberDirection: () => remember(onRememberDirection) }),
    onType(typed) {
      // Compared as JSON text because each report may be a new object with the same contents. An
      // unchanged report writes nothing.
      const told = JSON.stringify(typed);
      if (told !== lastTyped) keepTypedCommand(collaboration.context().sessionId, typed);
      lastTyped = told;
    },
    onReference: options.onReference,
    onFocusChange: options.onFocusChange,
    isExpanded: options.isExpanded,
  });

  function register(): void {
    const refreshers = bindingRefreshers.get(collaboration) ?? new Set();
    bindingRefreshers.set(collaboration, refreshers.add(refresh));
  }

  function unregister(): void {
    const refreshers = bindingRefreshers.get(collaboration);
    refreshers?.delete(refresh);
    // The last binding to leave removes the entry, so the registry doesn't gather empty sets.
    if (refreshers?.size === 0) bindingRefreshers.delete(collaboration);
  }

  function takeTypedPrompt(): void {
    collaboration.editPrompt(textarea.value);
    refreshBindings(collaboration);
  }

  /** A draft that is restored late brings its own. */
  const resumeTyping = () => assistant.resumeTyping(readTypedCommand(collaboration.context().sessionId));

  resumeTyping();
  refresh();
  // Comes after the assistant is mounted, because `refresh` uses it.
  register();
  const { signal } = listening;
  // The letters of a text composition are no prompt yet; Chromium sends no further input event at its end.
  textarea.addEventListener("input", (event) => (event as InputEvent).isComposing || takeTypedPrompt(), { signal });
  // Where a browser does send an input event as well, the second call changes nothing, since
  // `editPrompt` ignores an equal text.
  textarea.addEventListener("compositionend", takeTypedPrompt, { signal });

  return {
    textarea,
    refresh,
    // The order matters: `unregister` looks up the current collaboration, so it has to run before
    // the switch, and `register` after it. If the next one has no running request, `settle` goes
    // on waiting for the earlier promise.
    follow(next) {
      if (next !== collaboration) {
        unregister();
        collaboration = next;
        collaboration.open();
        latest = activeRequests.get(collaboration)?.promise ?? latest;
        register();
        resumeTyping();
        lastTyped = "";
      }
      refresh();
    },
    settle: () => latest,
    destroy() {
      if (signal.aborted) return;
      listening.abort();
      clearInterval(timer);
      unregister();
      assistant.destroy();
    },
  };
}

/** Sends a request of the collaboration and hands it the answer, or an error made of any failure. */
function runRevision(
  collaboration: PromptCorvantaAiCollaboration,
  { token, context, request }: PendingRevision,
  { prepare, propose }: Pick<BindingOptions, "prepare" | "propose">,
): Promise<void> {
  // Created before `ask` runs because `ask` compares the registered request with this very object.
  // The resolved promise just fills the field until `ask` has returned the real one.
  const active: ActiveRequest = {
    token,
    promise: Promise.resolve(),
    startedAt: Date.now(),
    phase: prepare ? "preparing" : "model",
  };
  const enter = (phase: ActiveRequest["phase"]) => {
    active.phase = phase;
    refreshBindings(collaboration);
  };

  /** The user may have cancelled it or changed the prompt, and every answer of the model costs. */
  const isAwaited = () =>
    activeRequests.get(collaboration) === active && collaboration.snapshot().state === "requesting";

  async function ask(): Promise<void> {
    try {
      if (prepare) {
        // Gives way once, so that the real promise is stored and the bindings have been told of
        // the "preparing" phase before the host's work begins.
        await Promise.resolve();
        await prepare(context);
        // Returning here skips the model call, yet the `finally` block still unregisters the
        // request and redraws.
        if (!isAwaited()) return;
        enter("model");
      }
      const response = await propose(context, request);
      enter("organizing");
      // An answer that is no longer wanted needs no check here: `receive` compares token, state
      // and version, and ignores it.
      collaboration.receive(token, response);
    } catch {
      collaboration.receive(token, recoverableError(context, t("unavailable")));
    } finally {
      // If the user cancelled request 1 and sent request 2, the entry now belongs to 2. The late
      // end of 1 must leave it there, or 2 would lose its progress display.
      if (activeRequests.get(collaboration) === active) activeRequests.delete(collaboration);
      refreshBindings(collaboration);
    }
  }

  // Registered before `ask` starts, as `ask` runs synchronously up to its first await and redraws
  // look the request up here.
  activeRequests.set(collaboration, active);
  active.promise = ask();
  refreshBindings(collaboration);
  return active.promise;
}

export function assistantData(
  { state, constraints, variables, message, clarification, proposal }: CollaborationSnapshot,
  mode: MediaKind,
  availableConstraints: readonly string[],
): AssistantData {
  return {
    mode,
    state: state === "closed" ? "editing" : state,
    constraints,
    availableConstraints,
    variables,
    message,
    clarification: clarification && { question: clarification.question, options: clarification.options },
    proposal: proposal && {
      changed: proposal.changeSummary,
      preserved: proposal.preservedConstraints,
      assumptions: proposal.assumptions,
      prompt: proposal.prompt,
    },
  };
}

/**
 * Carries the identity of the request's context, because `receive` refuses a response whose
 * identity differs from the current one. The code leads to the state "error", not "stale".
 */
export const recoverableError = (context: PromptCorvantaRevisionContext, message: string): RevisionError => ({
  kind: "recoverable_error",
  ...identityOf(context),
  code: "provider_unavailable",
  message,
});
