import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { compareSubmissionPriority } from "../../../shared/session/queue/submission-rules.ts";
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
  readonly #included = new Set<string>();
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
  }

  hasNews(): boolean {
    return this.#pending().length > 0;
  }

  /** Returns the prompt with the steering that it lacks; what earlier calls of the turn took in comes first. */
  inject(prompt: string): string {
    const inbox = this.#host.getSessionInbox(this.#sessionId);
    this.#unanswered = this.#pending();
    const steers = [
      ...this.#consumed(),
      ...this.#unanswered.flatMap(({ submissionId }) => inbox.get(submissionId) ?? []),
    ];
    const news = steers.filter(({ submissionId }) => !this.#included.has(submissionId));
    if (news.length === 0) return prompt;

    for (const steer of news) this.#include(steer);
    logSteering(this.#host, this.#sessionId, "inject", {
      operationId: this.#operationId,
      turnMessageId: this.#turnMessageId,
      submissionIds: news.map(({ submissionId }) => submissionId),
    });
    return `${prompt}\n\n${steeringHeading}\n${news.map(steeringText).join("\n\n")}`;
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

  consume(): void {
    consumePendingSteers(this.#host, this.#sessionId, this.#operationId, this.#turnMessageId, this.#unanswered);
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

  #include(steer: SessionSubmissionSnapshot): void {
    this.#included.add(steer.submissionId);
    if (!this.#context) return;
    const policy = this.#host.providerToolPolicyContextByPromptContext.get(this.#context);
    const marker = `\n\nUser steering input:\n${steer.prompt}`;
    if (policy) {
      // A path that the user names or attaches while steering counts like one of the prompt.
      if (!policy.currentPrompt.includes(marker)) policy.currentPrompt += marker;
      policy.attachmentPaths = [...new Set([...policy.attachmentPaths, ...steer.attachments.map(({ path }) => path)])];
    }
    // An answered steer was recorded before; if the history has lost it since, then to a summary.
    if (usesHistory(this.#context) && steer.status !== "completed") {
      this.#host.recordSteeringInput(this.#sessionId, this.#turnMessageId, steer.submissionId, steeringText(steer));
    }
  }
}

function steeringText({ prompt, attachments }: SessionSubmissionSnapshot): string {
  return [prompt, ...attachments.map(({ name, path }) => `Attached file: ${name} @ ${path}`)].join("\n");
}
