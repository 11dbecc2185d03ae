// The revision of one prompt: what it works on, the one request in flight, its answer, and one step of undo. It performs
// no requests and sets no timers.
import { identityOf } from "../../../../shared/media/revision/identity.ts";
import type {
  PromptCorvantaRevisionContext,
  PromptCorvantaRevisionProposal,
  PromptCorvantaRevisionRequest,
  PromptCorvantaRevisionResponse,
  RevisionClarification,
  RevisionIdentity,
} from "../../../../shared/media/revision/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { revisionErrorText } from "./host-messages.ts";
import { actionFor, PROMPT_CORVANTA_AI_MEDIA_PROFILES, validReferenceRole } from "./media-profiles.ts";

const t = defineTexts({
  promptRequired: { "zh-CN": "请先输入 Prompt", "en-US": "Write a prompt first" },
  instructionRequired: { "zh-CN": "请输入调整要求。", "en-US": "Say what to change." },
  actionUnknown: { "zh-CN": "不支持此调整操作。", "en-US": "This adjustment isn't supported." },
  roleUnknown: { "zh-CN": "不支持此参考角色。", "en-US": "This kind of reference isn't supported." },
  selectionChanged: {
    "zh-CN": "选中文本已变化，请重新选择。",
    "en-US": "The selected text has changed. Select it again.",
  },
  actionConflicts: {
    "zh-CN": "这项调整与“保持不变”冲突。",
    "en-US": "This adjustment conflicts with what is to stay unchanged.",
  },
  revisionConflicts: {
    "zh-CN": "修订与“保持不变”冲突。",
    "en-US": "The revision conflicts with what is to stay unchanged.",
  },
  proposalStale: {
    "zh-CN": "这份修订对应的 Prompt 已变化，请重新生成修订。",
    "en-US": "The prompt has changed since this revision was made. Ask for a new one.",
  },
  blockedByProposal: {
    "zh-CN": "AI 修订尚未应用，请先点击蓝色勾选应用修订，再生成。",
    "en-US": "The AI revision isn't applied yet. Apply it with the blue check mark, then generate.",
  },
  blockedByRequest: {
    "zh-CN": "AI 修订正在生成，请等待并确认修订后再生成。",
    "en-US": "The AI is still revising the prompt. Wait for the revision and confirm it, then generate.",
  },
  blockedByError: {
    "zh-CN": "AI 修订未完成，当前仍是原 Prompt。请重试，或选择“使用原 Prompt”后再生成。",
    "en-US":
      "The AI revision failed and the prompt is unchanged. Try again, or choose “Use the original prompt”, then generate.",
  },
  blockedByQuestion: {
    "zh-CN": "AI 修订尚待确认，请先处理约束或补充信息，再生成。",
    "en-US": "The AI revision needs an answer from you. Settle the constraints or its question, then generate.",
  },
});

/**
 * "requesting" lasts exactly as long as there is a pending request. "stale" means that an answer
 * was lost to a change of the prompt or constraints, or was made for another version.
 */
export type CollaborationState =
  "closed" | "editing" | "requesting" | "proposal" | "conflict" | "clarification" | "stale" | "error" | "applied";

/** An automatic save must not take away what the AI has just answered, or is about to. */
export const AWAITED_STATES: readonly CollaborationState[] = ["requesting", "proposal", "conflict", "clarification"];

/** A field of the prompt that the user fills in. */
export interface PromptVariable {
  label: string;
  value: string;
}

/** `text` is what the range held when it was chosen. */
export interface PromptSelection {
  start: number;
  /**
   * Exclusive, and greater than `start`: an empty selection is refused.
   */
  end: number;
  text: string;
}

/**
 * Without a selection the whole prompt is the scope. A selection is checked against the prompt at
 * the time of the request, so an input that is sent again later can be refused.
 */
export interface RevisionInput {
  instruction: string;
  actionKey?: string;
  referenceRole?: string;
  selection?: PromptSelection;
}

export interface PendingRevision {
  kind: "request";
  /**
   * Counts up from 1 within one collaboration, so tokens of two collaborations can be equal and
   * mean nothing to each other.
   */
  token: number;
  request: PromptCorvantaRevisionRequest;
  /** As it was when the request was made. */
  context: PromptCorvantaRevisionContext;
}

/**
 * An "error" leaves the collaboration as it was, whereas a "conflict" also sets its state and
 * message.
 */
export type RequestResult =
  PendingRevision | { kind: "error"; message: string } | { kind: "conflict"; conflicts: string[] };

export interface CollaborationSnapshot {
  state: CollaborationState;
  contextVersion: number;
  prompt: string;
  /** What a generation and a revision must keep. */
  constraints: string[];
  variables: PromptVariable[];
  proposal?: PromptCorvantaRevisionProposal;
  clarification?: RevisionClarification;
  message?: string;
}

/** Gives out copies only. Every change of the prompt or the constraints adds 1 to the context's version. */
export interface PromptCorvantaAiCollaboration {
  snapshot(): CollaborationSnapshot;
  context(): PromptCorvantaRevisionContext;
  open(): void;
  close(): void;
  /** Drops whatever the AI has answered, and leaves the prompt as it is. */
  continueEditing(): void;
  editPrompt(prompt: string): void;
  /**
   * Variables aren't part of the context: changing one adds no version and doesn't outdate a
   * pending request.
   */
  setVariable(label: string, value: string): void;
  setVariables(variables: readonly PromptVariable[]): void;
  setConstraints(constraints: readonly string[]): void;
  unlockConstraints(constraints: readonly string[]): void;
  /** Returns the request in flight if there is one. */
  request(input: RevisionInput): RequestResult;
  /** Returns false for an answer that came too late or belongs elsewhere. */
  receive(token: number, response: PromptCorvantaRevisionResponse): boolean;
  editProposal(prompt: string): void;
  /** Returns the new prompt, or undefined if there is nothing to apply. */
  apply(): string | undefined;
  /** Returns the prompt from before the last `apply`, unless it was edited since. */
  undo(): string | undefined;
}

export interface CollaborationOptions {
  context: PromptCorvantaRevisionContext;
  variables?: readonly PromptVariable[];
  /** From a saved draft or a reply in the chat. */
  proposal?: PromptCorvantaRevisionProposal;
}

export function createPromptCorvantaAiCollaboration(options: CollaborationOptions): PromptCorvantaAiCollaboration {
  // A copy with its own arrays, so the caller can go on changing its lists without altering the
  // constraints behind the version's back.
  let context = requestContext(options.context);
  let variables = copyVariables(options.variables ?? []);
  let state: CollaborationState = "closed";
  let pending: PendingRevision | undefined;
  let proposal: PromptCorvantaRevisionProposal | undefined;
  let clarification: RevisionClarification | undefined;
  let message: string | undefined;
  // Never set back, not even by `close`, so a late answer to a dropped request can't carry the
  // token of a newer one.
  let lastToken = 0;
  let undoPrompt: string | undefined;

  if (options.proposal) {
    // A proposal from a draft has to fit the present version exactly, as a fresh answer does. If
    // it fits, the state is set before `open`, which then leaves it alone.
    if (isOfContext(options.proposal, context)) holdProposal(options.proposal);
    else [state, message] = ["stale", t("proposalStale")];
  }

  function holdProposal(next: PromptCorvantaRevisionProposal): void {
    proposal = cloneProposal(next);
    // A revision that reports a broken constraint is kept for display, but its state stops `apply`
    // from taking it.
    const hasConflicts = next.constraintConflicts.length > 0;
    state = hasConflicts ? "conflict" : "proposal";
    message = hasConflicts ? t("revisionConflicts") : undefined;
  }

  function dropAnswer(): void {
    // Leaves the state to the caller, which has to set one that needs no answer. The undo step is
    // kept as well.
    pending = proposal = clarification = message = undefined;
  }

  function changeContext(change: { prompt: string } | { preservedConstraints: string[] }): void {
    // The version rises together with the change, and this is what makes answers to earlier
    // versions fail in `isOfContext`.
    context = { ...context, ...change, contextVersion: context.contextVersion + 1 };
  }

  /** An answer that is still to come was asked for another prompt. */
  function outdate(): void {
    // Has to be read before `dropAnswer` clears it. A proposal that had already arrived is dropped
    // without a notice, and the state is simply "editing".
    state = pending ? "stale" : "editing";
    dropAnswer();
  }

  function setConstraints(constraints: readonly string[]): void {
    const current = context.preservedConstraints;
    // Position counts: swapping two constraints is a change. An equal list returns early, so a
    // pending request stays valid.
    if (constraints.length === current.length && constraints.every((text, index) => text === current[index])) return;
    changeContext({ preservedConstraints: [...constraints] });
    outdate();
  }

  function refusal({ instruction, actionKey, referenceRole, selection }: RevisionInput): string | undefined {
    // The first reason found is the one reported, so an empty prompt is named before anything
    // about the instruction.
    if (context.prompt.trim() === "") return t("promptRequired");
    if (instruction.trim() === "") return t("instructionRequired");
    if (actionKey && !actionFor(profile(), actionKey)) return t("actionUnknown");
    if (!validReferenceRole(context, referenceRole)) return t("roleUnknown");
    return selection && !isCurrent(selection) ? t("selectionChanged") : undefined;
  }

  const profile = () => PROMPT_CORVANTA_AI_MEDIA_PROFILES[context.mediaType];

  // For "A cat at noon", the range 2 to 5 with "cat" passes. After an edit to "The cat at noon"
  // the same range holds "e c", so the selection is refused and no wrong words are revised.
  const isCurrent = ({ start, end, text }: PromptSelection) =>
    start >= 0 && end > start && end <= context.prompt.length && context.prompt.slice(start, end) === text;

  return {
    // Unset optional fields are left out of the object entirely, not given as undefined.
    snapshot: () => ({
      state,
      contextVersion: context.contextVersion,
      prompt: context.prompt,
      constraints: [...context.preservedConstraints],
      variables: copyVariables(variables),
      ...(proposal && { proposal: cloneProposal(proposal) }),
      ...(clarification && { clarification: { ...clarification, options: [...clarification.options] } }),
      ...(message && { message }),
    }),
    context: () => requestContext(context),
    open() {
      if (state === "closed") state = "editing";
    },
    // Dropping the pending request means that its answer will be refused when it comes, even after
    // the collaboration is opened again.
    close() {
      dropAnswer();
      state = "closed";
    },
    continueEditing() {
      dropAnswer();
      state = "editing";
    },
    editPrompt(prompt) {
      // Input handlers may report the same text twice. Without this check, the repeat would add a
      // version, discard the undo step and outdate a pending answer.
      if (prompt === context.prompt) return;
      changeContext({ prompt });
      undoPrompt = undefined;
      outdate();
    },
    setVariable(label, value) {
      // The label is the key: a known one keeps its place in the list and gets the new value, an
      // unknown one is added at the end.
      const known = variables.some((one) => one.label === label);
      variables = known
        ? variables.map((one) => (one.label === label ? { label, value } : one))
        : [...variables, { label, value }];
    },
    setVariables(next) {
      variables = copyVariables(next);
    },
    setConstraints,
    unlockConstraints: (constraints) =>
      setConstraints(context.preservedConstraints.filter((text) => !constraints.includes(text))),
    request(input) {
      // Returns the very same object, whose token lets the caller see that this request is already
      // running. The new input isn't even checked.
      if (state === "requesting" && pending) return pending;
      const reason = refusal(input);
      if (reason) return { kind: "error", message: reason };

      const action = actionFor(profile(), input.actionKey);
      // A plain substring test: a constraint conflicts if its text contains one of the action's
      // terms. Without an action nothing conflicts.
      const forbids = (text: string) => action?.conflicts.some((term) => text.includes(term));
      const conflicts = context.preservedConstraints.filter(forbids);
      if (conflicts.length > 0) {
        state = "conflict";
        message = t("actionConflicts");
        return { kind: "conflict", conflicts };
      }

      // Follows the checks, so a refused instruction doesn't cost the user the proposal on
      // display.
      dropAnswer();
      const request = buildRequest(context, input, action?.quickAction ?? null);
      // The context is copied at the version the request was built from, so the sender can use it
      // later without picking up edits made meanwhile.
      pending = { kind: "request", token: ++lastToken, request, context: requestContext(context) };
      state = "requesting";
      return pending;
    },
    receive(token, response) {
      // A proposal carries its identity inside; questions and errors carry it on the response
      // itself.
      const identity = response.kind === "proposal" ? response.proposal : response;
      // The state refuses answers after a cancel, the token those to an earlier request, and the
      // identity those made for another target or version.
      if (state !== "requesting" || pending?.token !== token || !isOfContext(identity, context)) return false;
      // Cleared before the answer is stored, so a second delivery of it finds nothing to match.
      pending = undefined;
      if (response.kind === "proposal") {
        holdProposal(response.proposal);
      } else if (response.kind === "clarification") {
        clarification = { ...response, options: [...response.options] };
        state = "clarification";
      } else {
        message = revisionErrorText(response);
        // A stale context calls for a new request on the current prompt, so it is kept apart from
        // failures that can be retried as they are.
        state = response.code === "stale_context" ? "stale" : "error";
      }
      return true;
    },
    editProposal(prompt) {
      // A proposal in conflict can't be edited, nor can one that was already applied. The edit
      // stays in the proposal and adds no version until it is applied.
      if (state === "proposal" && proposal) proposal = { ...proposal, prompt };
    },
    apply() {
      if (state !== "proposal" || !proposal) return;
      // Taken before the prompt is replaced. Applying "A cat at sunset" to "A cat at noon" at
      // version 1 keeps the noon text for `undo` and gives version 2. A second `apply` returns
      // undefined, because the state is now "applied".
      undoPrompt = context.prompt;
      changeContext({ prompt: proposal.prompt });
      state = "applied";
      return context.prompt;
    },
    undo() {
      if (undoPrompt === undefined) return;
      // Restores the old text under a new version, since an answer asked for in between must not
      // match again.
      changeContext({ prompt: undoPrompt });
      // One step only: a second `undo` returns undefined.
      undoPrompt = undefined;
      dropAnswer();
      state = "editing";
      return context.prompt;
    },
  };
}

/** Why a generation, or leaving the draft, has to wait. */
export function promptCorvantaAiGenerationBlock(state: CollaborationState | undefined): string | undefined {
  if (state === "proposal") return t("blockedByProposal");
  if (state === "requesting") return t("blockedByRequest");
  if (state === "error") return t("blockedByError");
  // The remaining states, including "stale" and "applied", don't block: in them no answer is
  // awaited or waiting for a decision.
  return state === "conflict" || state === "clarification" ? t("blockedByQuestion") : undefined;
}

function buildRequest(
  context: PromptCorvantaRevisionContext,
  { instruction, referenceRole, selection }: RevisionInput,
  quickAction: string | null,
): PromptCorvantaRevisionRequest {
  // The cast relies on `refusal` having checked the role before a request is built.
  const role = (referenceRole ?? null) as PromptCorvantaRevisionRequest["referenceRole"];
  return {
    ...identityOf(context),
    instruction,
    scope: selection ? { kind: "selection", start: selection.start, end: selection.end } : { kind: "full_prompt" },
    quickAction,
    referenceRole: role,
  };
}

/** True if an answer was made for exactly this version of the target. */
function isOfContext(answer: RevisionIdentity, context: PromptCorvantaRevisionContext): boolean {
  // Compares the fields that identify the context, its version among them, and ignores whatever
  // else the answer holds. One differing field is enough to refuse it.
  const own = identityOf(context);
  return (Object.keys(own) as (keyof RevisionIdentity)[]).every((key) => answer[key] === own[key]);
}

/**
 * Copies the object and its two arrays, but the entries of `references` are shared with the
 * original.
 */
const requestContext = <Context extends PromptCorvantaRevisionContext>(context: Context): Context => ({
  ...context,
  references: [...context.references],
  preservedConstraints: [...context.preservedConstraints],
});

const cloneProposal = (proposal: PromptCorvantaRevisionProposal): PromptCorvantaRevisionProposal =>
  structuredClone(proposal);

const copyVariables = (variables: readonly PromptVariable[]) => variables.map((one) => ({ ...one }));
