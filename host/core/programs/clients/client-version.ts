import semver from "semver";
import { oldestClientVersions } from "../../../../shared/outside-clients.ts";
import { programThread } from "../program-thread.ts";
import type { ClientName } from "./client-artifact.ts";

/** Also true for a client that doesn't tell its version: its commands will show whether it serves. */
export async function isClientNewEnough(name: ClientName, executable: string, env: Record<string, string>) {
  const run = await programThread.runClient(executable, ["--version"], {
    env,
    timeoutMs: 30_000,
    maxOutputBytes: 64 * 1024,
  });
  const version = run.ending === "exited" ? /\d+\.\d+\.\d+/.exec(run.stdout + run.stderr)?.[0] : undefined;
  return !version || !semver.valid(version) || semver.gte(version, oldestClientVersions[name]);
}
