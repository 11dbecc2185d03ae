import type { ToolPolicyContext } from "../../../shared/agent/tool-records.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { compareSubmissionPriority } from "../../../shared/session/queue/submission-rules.ts";
import { ownWords } from "../../../shared/text/quoted-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PendingSteerInput } from "../../sessions/admission/admission-state.ts";
import {
  consumePendingSteers,
  logSteering,
  PROVIDER_STEERING_INTERRUPTION,
  pendingSteersForInjection,
} from "../../sessions/steering/pending-steers.ts";
import { type ProviderPromptContext, usesHistory } from "../turn/prompt-context-record.ts";
import { currentOwner } from "./current-owner.ts";
import type { ModelCall } from "./model-call.ts";

const steeringHeading = "User steering input (apply this direction before the next action or final answer):";

/** The steering of a call; null for one that nobody can steer. */
export function steeringOf(host: CorvantaBackendHost, call: ModelCall): Steering | null {
  const { operationId } = currentOwner(host, call.sessionId);
  const target = call.options.streamToThread;
  return operationId && target?.phase === "answer" ? new Steering(host, call, operationId, target.turnMessageId) : null;
}

/** What the user has steered into one model call, over all its attempts. */
export class Steering {
  readonly #host: CorvantaBackendHost;
  readonly #sessionId: string;
  readonly #context: ProviderPromptContext | null;
  readonly #operationId: string;
  readonly #turnMessageId: string;
  /** What the tool policy took for the user's words before this call. */
  readonly #ownWords: Pick<ToolPolicyContext, "currentPrompt" | "attachmentPaths"> | null;
  /** The prompts that the latest attempt tells the model of, as they read there. */
  #included = new Map<string, string>();
  /** Included, and not yet answered by the model. */
  #unanswered: PendingSteerInput[] = [];

  constructor(
    host: CorvantaBackendHost,
    { sessionId, context }: ModelCall,
    operationId: string,
    turnMessageId: string,
  ) {
    this.#host = host;
    this.#sessionId = sessionId;
    this.#context = context;
    this.#operationId = operationId;
    this.#turnMessageId = turnMessageId;
    const policy = this.#policy();
    this.#ownWords = policy && { currentPrompt: policy.currentPrompt, attachmentPaths: policy.attachmentPaths };
  }

  hasNews(): boolean {
    return this.#pending().length > 0;
  }

  /** Returns the prompt with all the steering of the turn as it reads now; what earlier calls took in comes first. */
  inject(prompt: string): string {
    const inbox = this.#host.getSessionInbox(this.#sessionId);
    this.#unanswered = this.#pending();
    const steers = [
      ...this.#consumed(),
      ...this.#unanswered.flatMap(({ submissionId }) => inbox.get(submissionId) ?? []),
    ];
    const included = new Map(steers.map((steer) => [steer.submissionId, steeringText(steer)]));
    const news = steers.filter(({ submissionId }) => this.#included.get(submissionId) !== included.get(submissionId));
    for (const submissionId of this.#included.keys()) {
      if (!included.has(submissionId)) this.#host.forgetSteeringInput(this.#sessionId, submissionId);
    }
    this.#included = included;
    this.#grant(steers);
    for (const steer of news) this.#record(steer);
    if (news.length > 0) {
      logSteering(this.#host, this.#sessionId, "inject", {
        operationId: this.#operationId,
        turnMessageId: this.#turnMessageId,
        submissionIds: news.map(({ submissionId }) => submissionId),
      });
    }
    return steers.length > 0 ? `${prompt}\n\n${steeringHeading}\n${[...included.values()].join("\n\n")}` : prompt;
  }

  /** Returns null when new steering cut the attempt short. An abort from outside wins over that. */
  async interruptibly<Reply>(
    signal: AbortSignal,
    attempt: (signal: AbortSignal) => Promise<Reply>,
  ): Promise<Reply | null> {
    const requests = this.#host.steerableProviderRequestsBySession;
    const controller = new AbortController();
    const request = { operationId: this.#operationId, turnMessageId: this.#turnMessageId, controller };
    requests.set(this.#sessionId, request);
    try {
      return await attempt(AbortSignal.any([signal, controller.signal]));
    } catch (error) {
      signal.throwIfAborted();
      if (error === PROVIDER_STEERING_INTERRUPTION) return null;
      throw error;
    } finally {
      if (requests.get(this.#sessionId) === request) requests.delete(this.#sessionId);
    }
  }

  /** A prompt that was edited while the model answered goes on waiting, for a reply that has seen the edit. */
  consume(): void {
    const inbox = this.#host.getSessionInbox(this.#sessionId);
    const answered = this.#unanswered.filter(({ submissionId }) => {
      const steer = inbox.get(submissionId);
      return steer && steeringText(steer) === this.#included.get(submissionId);
    });
    consumePendingSteers(this.#host, this.#sessionId, this.#operationId, this.#turnMessageId, answered);
  }

  #pending(): PendingSteerInput[] {
    return pendingSteersForInjection(this.#host, this.#sessionId, this.#operationId);
  }

  #consumed(): SessionSubmissionSnapshot[] {
    const { items } = this.#host.getSessionInbox(this.#sessionId).snapshot();
    return items
      .filter(({ deliveryMode, status }) => deliveryMode === "steer" && status === "completed")
      .filter((item) => item.operationId === this.#operationId && item.turnMessageId === this.#turnMessageId)
      .sort(compareSubmissionPriority);
  }

  /** A path that the user names or attaches while steering counts like one of the prompt. */
  #grant(steers: readonly SessionSubmissionSnapshot[]): void {
    const policy = this.#policy();
    if (!policy || !this.#ownWords) return;
    const { currentPrompt, attachmentPaths } = this.#ownWords;
    const markers = steers.map(
      ({ displayPrompt, prompt }) => `\n\nUser steering input:\n${ownWords(displayPrompt || prompt)}`,
    );
    policy.currentPrompt = currentPrompt + markers.filter((marker) => !currentPrompt.includes(marker)).join("");
    const attached = steers.flatMap(({ attachments }) => attachments.map(({ path }) => path));
    policy.attachmentPaths = [...new Set([...attachmentPaths, ...attached])];
  }

  /** An answered steer was recorded before; if the history has lost it since, then to a summary. */
  #record(steer: SessionSubmissionSnapshot): void {
    if (!this.#context || !usesHistory(this.#context) || steer.status === "completed") return;
    this.#host.recordSteeringInput(this.#sessionId, this.#turnMessageId, steer.submissionId, steeringText(steer));
  }

  #policy(): ToolPolicyContext | null {
    return (this.#context && this.#host.providerToolPolicyContextByPromptContext.get(this.#context)) ?? null;
  }
}

function steeringText({ prompt, attachments }: SessionSubmissionSnapshot): string {
  return [
    prompt,
    ...attachments.map(
      ({ kind, name, path }) => `Attached ${kind === "directory" ? "folder" : "file"}: ${name} @ ${path}`,
    ),
  ].join("\n");
}
