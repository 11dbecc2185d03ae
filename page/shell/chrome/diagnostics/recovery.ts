import { translated } from "../../../texts/fixed-texts.ts";
import { clearRuntimeError, errorReason, setRuntimeError } from "../../notices.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { refreshBootstrap } from "../../threads/bootstrap-refresh.ts";
import { t } from "../texts.ts";

export const recoveryActions = [
  "refresh-workspace",
  "reset-thread",
  "clear-command-history",
  "reset-provider-route",
] as const;

const failure = "Recovery action failed";

/** What the last action came to; null before the first one. */
let status: (() => string) | null = null;

export const recoveryStatus = (): string => status?.() ?? t("recovery.none");

/** Lets the host reset a part of its state and shows what it has afterwards. */
export async function handleRecoveryAction(action: string): Promise<void> {
  status = () => t("recovery.running");
  render();
  try {
    const { message, diagnostics } = await corvantaApi.runRecoveryAction(action, state.session?.id);
    state.diagnostics = diagnostics;
    // Only a fresh thread takes the place of the one that the user reads.
    await refreshBootstrap(action !== "reset-thread");
    status = () => translated(message);
    state.recentLogs = await corvantaApi.getRecentLogs();
    clearRuntimeError();
  } catch (error) {
    status = () => `${translated(failure)}: ${errorReason(error)}`;
    setRuntimeError(failure, error);
  }
  render();
}
