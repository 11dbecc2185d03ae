/*
 * Opens a working host, adds a session whose only message starts the running turn, and then swaps
 * the host's logging and saving for recorders. Tests act through `inSession` and read the arrays
 * afterwards.
 */
import type { Session } from "../../../shared/session/session.ts";
import { openHost } from "../../sessions/admission/working-host.fixture.ts";
import { executionContext } from "../call-contexts.ts";
import { createRuntimeSummary } from "../records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../records/session-builders.ts";
import { createMessage } from "../records/session-message.ts";

/** A host with one session in its first turn, and what it sends, logs and saves from then on. */
export function startTurn() {
  const { host, events: sent } = openHost();
  const runtimeSummary = createRuntimeSummary("executing");
  const session: Session = {
    ...buildEmptyInitialSession({ id: "s", projectName: "", workspacePath: "/work", runtimeSummary }),
    messages: [{ ...createMessage("user", "You", "Write it"), id: "turn" }],
  };
  host.sessions.set(session.id, session);
  const runtime = host.openSessionRuntime(session);
  // The runtime's summary goes before the session's in `runtimeSummaryForSession`, so both start
  // from the same one.
  runtime.setRuntimeSummary(runtimeSummary);
  runtime.setTurnContext({ turnMessageId: "turn", toolGroupId: "group" });

  const logged: { kind: string; payload: Record<string, unknown> }[] = [];
  const saves: string[] = [];
  // Replaced only after the set-up, so that `logged` and `saves` hold nothing from it.
  host.logDebugEvent = (kind, _sessionId, payload) => void logged.push({ kind, payload });
  host.persist = () => void saves.push("now");
  host.schedulePersist = () => void saves.push("soon");
  // Code in `work` finds "s" as the acting session, also after its awaits.
  const inSession = <Result>(work: () => Result) => executionContext.run(session.id, work);
  return { host, session, runtime, sent, logged, saves, inSession };
}
