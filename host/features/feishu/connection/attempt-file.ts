/*
 * Keeps a single authorization attempt on disk and hands its device code to one claimant. An
 * attempt is written as pending, becomes consuming when claimed, and ends by being removed or
 * revoked. The public methods share one serial queue, so no other call comes between reading a
 * state and writing the next. The device code is sealed in the file or, without secure storage,
 * held in this instance's memory.
 */
import { z } from "zod";
import { nonEmptyText, timestamp } from "../../../../shared/schemas.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import type { SecretBox } from "../../../core/storage/secret-box.ts";
import { AccountFile } from "../account-file.ts";
import type { LarkCliProfile } from "../client/profile.ts";
import { MAX_AUTH_RESUME_TIMEOUT_MS } from "../client/runner.ts";
import { authenticationError, hasCode } from "../errors.ts";

export const MAX_AUTHORIZATION_LIFETIME_MS = MAX_AUTH_RESUME_TIMEOUT_MS;
/**
 * Takes the place of the code in the file, where the schema demands text that isn't empty. `claim`
 * recognizes it and turns to the memory.
 */
const IN_MEMORY = "in-memory";

export const httpsAddress = z.url({ protocol: /^https$/ });

const FeishuAuthorizationAttempt = z
  .strictObject({
    actionId: nonEmptyText,
    deviceCode: nonEmptyText,
    verificationUrl: httpsAddress,
    created: timestamp,
    expires: timestamp,
    state: z.enum(["pending", "consuming", "revoked"]),
  })
  .refine(({ created, expires }) => {
    // Created at 10:00:00 and expiring at 10:10:00 gives 600,000 ms, which just passes. One
    // millisecond more fails, and so does a lifetime of zero.
    const lifetime = Date.parse(expires) - Date.parse(created);
    return lifetime > 0 && lifetime <= MAX_AUTHORIZATION_LIFETIME_MS;
  });
export type FeishuAuthorizationAttempt = z.infer<typeof FeishuAuthorizationAttempt>;

/**
 * The start counts as live and the end doesn't: an attempt from 10:00 to 10:10 is over at 10:10
 * sharp. A consuming attempt is live too, so no second authorization starts while the first waits
 * for the user.
 */
export function isLive({ state, created, expires }: FeishuAuthorizationAttempt, now: string): boolean {
  return state !== "revoked" && Date.parse(created) <= Date.parse(now) && Date.parse(now) < Date.parse(expires);
}

/** The one authorization that is under way, between its start and the user's approval. It can be claimed once. */
export class FileAuthorizationAttemptStore {
  readonly #file: AccountFile<FeishuAuthorizationAttempt>;
  readonly #secretBox: SecretBox;
  readonly #enqueue = createSerialQueue();
  /** Whoever has the device code gets the user's token, so without secure storage it never reaches the file. */
  #unsealedCode = "";

  constructor(folder: string, context: LarkCliProfile, secretBox: SecretBox) {
    const parse = (content: unknown) => FeishuAuthorizationAttempt.safeParse(content).data;
    this.#file = new AccountFile({ folder, context, name: "lark-authorization-attempt", parse });
    this.#secretBox = secretBox;
  }

  assertNoneLive(now: string): Promise<void> {
    return this.#enqueue(async () => {
      const attempt = await this.#read();
      if (attempt && isLive(attempt, now)) throw authenticationError("lark-authorization-in-progress");
      await this.#file.remove();
    });
  }

  write(attempt: FeishuAuthorizationAttempt): Promise<void> {
    return this.#enqueue(() => {
      const { available, seal } = this.#secretBox;
      // Set in both cases, so the code of an earlier attempt doesn't linger in memory.
      this.#unsealedCode = available ? "" : attempt.deviceCode;
      return this.#file.write({ ...attempt, deviceCode: available ? seal(attempt.deviceCode) : IN_MEMORY });
    });
  }

  claim(actionId: string, now: string): Promise<FeishuAuthorizationAttempt> {
    return this.#enqueue(async () => {
      const attempt = await this.#read();
      // Another id, or no attempt at all, is refused without touching what is stored.
      if (attempt?.actionId !== actionId) throw authenticationError("lark-authorization-action");
      // A second claim of the same id finds the state consuming, and revokes the attempt.
      if (attempt.state !== "pending" || !isLive(attempt, now)) {
        await this.#revoke(attempt);
        throw authenticationError("lark-authorization-action");
      }
      // Written before the code is handed out: if this fails, the caller gets no code. The file
      // keeps the sealed form, and only the returned copy holds the plain one.
      await this.#file.write({ ...attempt, state: "consuming" });
      const { deviceCode } = attempt;
      return {
        ...attempt,
        deviceCode: deviceCode === IN_MEMORY ? this.#unsealedCode : this.#secretBox.open(deviceCode),
      };
    });
  }

  remove(): Promise<void> {
    return this.#enqueue(() => this.#file.remove());
  }

  revoke(): Promise<void> {
    return this.#enqueue(async () => {
      const attempt = await this.#read();
      if (attempt) await this.#revoke(attempt);
    });
  }

  /**
   * The state is written before the deletion, so a file that can't be deleted is still refused by
   * `claim` and no longer live.
   */
  async #revoke(attempt: FeishuAuthorizationAttempt): Promise<void> {
    await this.#file.write({ ...attempt, state: "revoked" });
    // A revoked attempt that stays on disk does no harm.
    await this.#file.remove().catch(() => {});
  }

  /** A corrupt attempt counts as none, or Feishu could never be connected again. */
  #read(): Promise<FeishuAuthorizationAttempt | null> {
    return this.#file.read().catch((error) => {
      if (hasCode(error, "AGENDA_FILE_QUARANTINED")) return null;
      throw error;
    });
  }
}
