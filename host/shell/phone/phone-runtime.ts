import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { PhoneAgentEvent, PhoneAgentState, PhoneEnvironment } from "../../../shared/phone-agent.ts";
import { nowIso } from "../../core/clock.ts";
import { createBoundedJsonlLog } from "../../core/storage/bounded-jsonl-log.ts";

/** The connection to the phone that the agent operates. This version has none, so it is always disconnected. */
export class PhoneAgentRuntime {
  getState = (): PhoneAgentState => ({ status: "disconnected" });

  getEnvironment = (): PhoneEnvironment => ({});

  selectedDeviceId = (): string | undefined => undefined;

  runningTaskSignal = (): AbortSignal | undefined => undefined;

  executeAction = async (): Promise<never> => {
    throw new Error("No phone is connected.");
  };
}

/** What happens to the phone's commands, in one file for each run of the application. */
export function createPhoneAgentLog(logRoot: string): (event: PhoneAgentEvent) => void {
  const path = join(logRoot, `phone-control-${Date.now()}-${randomUUID().slice(0, 8)}.jsonl`);
  return (event) => {
    try {
      createBoundedJsonlLog(path).append(JSON.stringify({ ts: nowIso(), ...event }));
    } catch {
      // The command goes on without its log.
    }
  };
}
