/*
 * Connects the user's account in two steps, joined by an action id. The first starts a login that
 * doesn't wait and stores its link and code as an attempt. The second claims that attempt, opens
 * the link, resumes the login with the code and reads the status back to confirm the account. Both
 * run inside one wrapper, in which an abort outranks whatever the step itself came to.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { loginStarted } from "../client/answers.ts";
import { type LarkCliCommandRunner, MAX_AUTH_RESUME_TIMEOUT_MS } from "../client/runner.ts";
import { asAgendaError, authenticationError, policyError, schemaError } from "../errors.ts";
import {
  type FileAuthorizationAttemptStore,
  httpsAddress,
  isLive,
  MAX_AUTHORIZATION_LIFETIME_MS,
} from "./attempt-file.ts";
import { type FeishuAuthorizationStatus, readVerifiedStatus } from "./status.ts";

const AUTH_START_TIMEOUT_MS = 30_000;

const AuthorizationStart = loginStarted.extend({
  verification_url: httpsAddress,
  device_code: z.string().max(2048),
  expires_in: z.int(),
});

export interface ConnectionDependencies {
  runner: LarkCliCommandRunner;
  attempts: FileAuthorizationAttemptStore;
  openAuthorizationUrl(url: string): Promise<void>;
  now(): string;
}

/**
 * Drives the client's device flow: a start that returns a link and a code, and a resume that waits for the user.
 * The signal supersedes either step: its command is ended, and it changes nothing afterwards.
 */
export class FeishuConnectionService {
  readonly #dependencies: ConnectionDependencies;

  constructor(dependencies: ConnectionDependencies) {
    this.#dependencies = dependencies;
  }

  /** Returns the id of the action with which the authorization is completed. */
  authorizeDomains(domainKey: string, signal: AbortSignal): Promise<string> {
    const { runner, attempts, now } = this.#dependencies;
    return unlessSuperseded(signal, "lark-authorization", async () => {
      // Comes before the command, so a live attempt is refused without asking the client for
      // another code.
      await attempts.assertNoneLive(now());
      const answer = await runner.run(
        { command: "auth.login", args: { domain: domainKey, noWait: true }, timeoutMs: AUTH_START_TIMEOUT_MS },
        { signal },
      );
      const start = AuthorizationStart.safeParse(answer).data;
      if (!start) throw schemaError("lark-authorization-start-schema");
      signal.throwIfAborted();
      const actionId = randomUUID();
      const created = now();
      // Seconds become milliseconds and are capped: 300 gives 300,000, while 1,800 would give
      // 1,800,000 and is cut to 600,000. The attempt's schema refuses a longer lifetime.
      const lifetime = Math.min(start.expires_in * 1000, MAX_AUTHORIZATION_LIFETIME_MS);
      await attempts.write({
        actionId,
        deviceCode: start.device_code,
        verificationUrl: start.verification_url,
        created,
        expires: new Date(Date.parse(created) + lifetime).toISOString(),
        state: "pending",
      });
      return actionId;
    });
  }

  /** Opens the link in the browser, and returns when the user has approved there. */
  consumeAuthorizationAction(actionId: string, signal: AbortSignal): Promise<FeishuAuthorizationStatus> {
    const { attempts, openAuthorizationUrl, now } = this.#dependencies;
    // Bound to the signal here, so the resume and the reading of the status both end with it.
    const runner = this.#dependencies.runner.until(signal);
    return unlessSuperseded(signal, "lark-authorization-resume", async () => {
      const attempt = await attempts.claim(actionId, now());
      // Called again after each wait, since the time may have run out or the signal fired
      // meanwhile. It tests the claimed copy, whose state no longer changes, so a revocation in
      // the store has to come with an abort to end this step.
      function assertCurrent(): void {
        signal.throwIfAborted();
        if (!isLive(attempt, now())) throw authenticationError("lark-authorization-action-expired");
      }
      assertCurrent();
      await openAuthorizationUrl(attempt.verificationUrl);
      assertCurrent();
      const args = { deviceCode: attempt.deviceCode };
      const resumed = await runner.run({ command: "auth.login", args, timeoutMs: MAX_AUTH_RESUME_TIMEOUT_MS });
      assertCurrent();
      // The same command also answers with a link and a code when it only starts a login. Without
      // the user's id this isn't a completed one.
      if (!("user_open_id" in resumed)) throw schemaError("lark-auth-resume-schema");
      const status = await readVerifiedStatus(runner);
      assertCurrent();
      if (!status) throw authenticationError("lark-auth-status-disconnected");
      // The account that approved must be the one the client now reports.
      if (status.accountId !== resumed.user_open_id) throw policyError("lark-account-mismatch");
      // Reached only when all checks have passed. After a failure the attempt stays as consuming,
      // and blocks a new start until it expires or `disconnect` revokes it.
      await attempts.remove();
      return status;
    });
  }

  restore(): Promise<FeishuAuthorizationStatus | null> {
    return readVerifiedStatus(this.#dependencies.runner);
  }

  /** Runs no command: the client keeps its own authorization. */
  disconnect(): Promise<void> {
    return this.#dependencies.attempts.revoke();
  }
}

async function unlessSuperseded<Result>(signal: AbortSignal, diagnosticsId: string, step: () => Promise<Result>) {
  // Settling first lets the abort be tested for both outcomes: even a step that succeeded is
  // reported as superseded once the signal has fired.
  const [outcome] = await Promise.allSettled([step()]);
  if (signal.aborted) throw authenticationError("lark-connection-superseded");
  if (outcome.status === "rejected") throw asAgendaError(outcome.reason, authenticationError(diagnosticsId));
  return outcome.value;
}
