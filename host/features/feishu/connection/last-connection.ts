import { join } from "node:path";
import { z } from "zod";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { AccountFile } from "../account-file.ts";
import type { LarkCliProfile } from "../client/profile.ts";
import { hasCode } from "../errors.ts";
import { FeishuAuthorizationStatus } from "./status.ts";

const Stored = z.strictObject({ status: FeishuAuthorizationStatus.nullable() });

/**
 * The account that the user has connected, if any. The client can't tell: it keeps its token after a disconnect, and
 * names no account while Feishu is out of reach or once the login has run out.
 */
export class LastConnection {
  readonly #file: AccountFile<z.infer<typeof Stored>>;
  readonly #enqueue = createSerialQueue();

  constructor(authFolder: string, context: LarkCliProfile) {
    const parse = (content: unknown) => Stored.safeParse(content).data;
    this.#file = new AccountFile({ folder: join(authFolder, "connection"), context, name: "lark-connection", parse });
  }

  read(): Promise<FeishuAuthorizationStatus | null> {
    return this.#enqueue(() => this.#read());
  }

  write(status: FeishuAuthorizationStatus | null): Promise<void> {
    return this.#enqueue(() => this.#file.write({ status }));
  }

  /** Stores the status unless a connect or disconnect has replaced `expected` meanwhile, and returns what is stored. */
  replace(expected: FeishuAuthorizationStatus, status: FeishuAuthorizationStatus) {
    return this.#enqueue(async () => {
      const stored = await this.#read();
      const isStored = (other: unknown) => JSON.stringify(stored) === JSON.stringify(other);
      if (isStored(status) || !isStored(expected)) return stored;
      await this.#file.write({ status });
      return status;
    });
  }

  async #read(): Promise<FeishuAuthorizationStatus | null> {
    try {
      return (await this.#file.read())?.status ?? null;
    } catch (error) {
      if (hasCode(error, "AGENDA_FILE_QUARANTINED")) return null;
      throw error;
    }
  }
}
