import type { ConnectionTestResult } from "../../../shared/providers/connection-test-result.ts";
import { whatHappened } from "../../../shared/session/turn-failure.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { t } from "./texts.ts";

/** Stands for a test that the host couldn't even run. */
export const failedCall: ConnectionTestResult = { ok: false, latencyMs: 0, error: "network" };

/** The host's own words are never shown, since they can hold the key. */
export function formatConnectionTestMessage({ statusCode, latencyMs, error, mistaken }: ConnectionTestResult): string {
  if (mistaken) return `✗ ${whatHappened({ code: mistaken }, currentLanguage())}`;
  if (statusCode === undefined) return t(error === "timeout" ? "test.timeout" : "test.network");
  if (statusCode < 300) return t("test.ok", { statusCode, latencyMs });
  return t(statusCode === 401 || statusCode === 403 ? "test.key" : "test.address", { statusCode });
}
