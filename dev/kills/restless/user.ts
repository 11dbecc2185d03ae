/*
 * Plays the user of one thread across many lives of a host. `interfere` acts at random until a
 * request throws, while `bringToRest` only gives the thread what it waits for and returns its last
 * view. Both first send a prompt that is still open, then look at the thread, and pass the chosen
 * action to `#try`, which bears refusals. The session id, the open job and the acknowledged jobs
 * are kept here, outside the host, so the same user can go on with the next one.
 */
import assert from "node:assert/strict";
import { randomInt, randomUUID } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import { watchProgress } from "../carry-on.ts";
import { type KillableHost, RequestRefused, type ThreadView } from "../killable-host.ts";
import { promptFor } from "./job.ts";

/**
 * A request that is chosen but not yet sent: it starts when `#try` calls it, so that its refusal
 * is caught there.
 */
type Action = () => Promise<unknown>;

const mostOpenPrompts = 3;
const openPrompts = ({ prompts }: ThreadView) => prompts.filter(({ status }) => activeStatuses.includes(status));

export interface UserOptions {
  workspacePath: string;
  modelId: string;
  nextJob(): string;
  onPrompted(): void;
}

/** The user of one thread, who also stops, steers, rejects, compacts, and types instead of resuming. */
export class RestlessUser {
  /** Those whose prompts were acknowledged. */
  readonly jobs: string[] = [];
  readonly #options: UserOptions;
  /**
   * Undefined until the first prompt is acknowledged; until then `prompt` asks for a new session.
   */
  #sessionId: string | undefined;
  /** Sent, and not acknowledged before a kill. It is sent again under the same id, as the page does. */
  #openJob: string | undefined;
  #lastRefusal = "";

  constructor(options: UserOptions) {
    this.#options = options;
  }

  /**
   * Ends only by throwing, as when the host is killed. The first round starts without a wait,
   * later ones after 0 to 39 milliseconds.
   */
  async interfere(host: KillableHost): Promise<never> {
    for (; ; await wait(randomInt(40))) {
      // This must come before the look, which fails without a session id.
      if (!this.#sessionId || this.#openJob) await this.prompt(host);
      const thread = await this.#look(host);
      if (openPrompts(thread).length === 0) await this.prompt(host);
      else await this.#try(this.#whim(host, thread) ?? this.#help(host, thread));
    }
  }

  /** Only helps, until nothing in the thread is open. */
  async bringToRest(host: KillableHost): Promise<ThreadView> {
    if (!this.#sessionId || this.#openJob) await this.prompt(host);
    // One watcher serves the whole loop, so it can compare each view with those before it.
    for (const isStuck = watchProgress(); ; await wait(10)) {
      const thread = await this.#look(host);
      const help = this.#help(host, thread);
      // Both conditions are needed: a thread that is working needs no help but still has open
      // prompts.
      if (!help && openPrompts(thread).length === 0) return thread;
      assert(!isStuck(thread), `The thread is stuck (${this.#lastRefusal}): ${JSON.stringify(thread)}`);
      await this.#try(help);
    }
  }

  async prompt({ page }: KillableHost, job?: string): Promise<void> {
    const { workspacePath, modelId, nextJob, onPrompted } = this.#options;
    // An open job goes before the one passed in: with J7 open, a call for J0 sends J7 and leaves
    // J0 unsent. Callers that need a certain job sent must first bring the thread to rest.
    this.#openJob ??= job ?? nextJob();
    const request = { mutationId: this.#openJob, prompt: promptFor(this.#openJob), attachments: [] };
    if (this.#sessionId) {
      const { status, reason } = await page.enqueuePrompt({ ...request, sessionId: this.#sessionId });
      assert.notEqual(status, "rejected", `A prompt is refused: ${reason}`);
    } else {
      const modelPreference = { modelId, reasoningEffort: null };
      const { session } = await page.createSessionAndEnqueuePrompt({ ...request, workspacePath, modelPreference });
      assert(session, "The first prompt is refused.");
      this.#sessionId = session.id;
    }
    // Reached only after an acknowledgement. If the request throws, the job stays open and is not
    // listed.
    this.jobs.push(this.#openJob);
    this.#openJob = undefined;
    onPrompted();
  }

  async #look(host: KillableHost): Promise<ThreadView> {
    const thread = await host.ask("thread", this.#sessionId ?? "");
    assert(thread, "The thread is lost.");
    return thread;
  }

  /** The thread goes on while the user decides, so the host may rightly refuse. */
  async #try(action: Action | undefined): Promise<void> {
    try {
      await action?.();
    } catch (error) {
      // A killed host must end the loop, so only refusals are borne. An open job means that the
      // refused request was a prompt, and that is a failure.
      if (!(error instanceof RequestRefused) || this.#openJob) throw error;
      this.#lastRefusal = error.message;
    }
  }

  #whim(host: KillableHost, thread: ThreadView): Action | undefined {
    const { page } = host;
    const { sessionId, approval } = thread;
    const change = { sessionId, mutationId: randomUUID() };
    const open = openPrompts(thread);
    const waiting = open.find(({ status }) => status === "queued");
    const type = open.length < mostOpenPrompts ? () => this.prompt(host) : undefined;
    const steer = waiting && (() => page.steerQueuedSubmission({ ...change, submissionId: waiting.submissionId }));
    const whims: [share: number, action: Action | null | undefined][] = [
      [thread.isStopped ? 0.4 : 0.08, type],
      [0.15, steer],
      [0.04, () => page.pauseSession(sessionId)],
      [0.04, () => page.compactContext({ ...change, reason: "manual" })],
      [0.06, approval && (() => page.resolveApproval({ sessionId, approvalId: approval.id, decision: "reject" }))],
    ];
    // Tried in order, each with its own throw of the dice, so later shares shrink. In a thread
    // that is not stopped, with typing and steering possible, they get 0.08 and 0.92 × 0.15 =
    // 0.138, and pausing gets 0.92 × 0.85 × 0.04, about 0.03.
    return whims.find(([share, action]) => action && Math.random() < share)?.[1] ?? undefined;
  }

  /** What the thread waits for; nothing while it works or rests. */
  #help({ page }: KillableHost, thread: ThreadView): Action | undefined {
    const { sessionId, approval, isStopped, isWorking } = thread;
    if (thread.awaitsCompactionRetry) {
      return () => page.retryContextCompaction({ sessionId, mutationId: randomUUID(), reason: "manual" });
    }
    // A stopped thread is resumed first, even if it has an approval; the approval is given at a
    // later look.
    if (approval && !isStopped) {
      return () => page.resolveApproval({ sessionId, approvalId: approval.id, decision: "approve", scope: "once" });
    }
    const isInterrupted = !isWorking && openPrompts(thread).some(({ status }) => status === "paused");
    return isStopped || isInterrupted ? () => page.resumeSession(sessionId) : undefined;
  }
}
