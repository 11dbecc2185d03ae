import { onTestFinished } from "vitest";
import type { StandIns } from "../../host/core/stand-ins.ts";
import type { LoopbackServer } from "./loopback-server.ts";

/** Offers the server as the stand-in of every service until the test ends. */
export function asStandIns({ origin, close }: LoopbackServer): StandIns {
  onTestFinished(close);
  return { has: () => true, settingsOf: async () => ({ origin }) };
}
