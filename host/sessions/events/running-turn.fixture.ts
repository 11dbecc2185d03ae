/*
 * Builds the common start of the event tests: an open host, one session "s" whose user message
 * "turn" is being worked on, and a runtime with that turn as its context. Logging and both ways of
 * saving are replaced by recorders, so tests read arrays instead of waiting for a disk.
 */
import type { Session } from "../../../shared/session/session.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../core/records/session-builders.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { openHost } from "../admission/working-host.fixture.ts";

/** A host with one session in its first turn, and what it sends, logs and saves from then on. */
export function startTurn() {
  const { host, events: sent } = openHost();
  const runtimeSummary = createRuntimeSummary("executing");
  const session: Session = {
    ...buildEmptyInitialSession({ id: "s", projectName: "", workspacePath: "/work", runtimeSummary }),
    messages: [{ ...createMessage("user", "You", "Write it"), id: "turn" }],
  };
  // The session is registered before its runtime is opened, and the runtime then gets the summary
  // and turn context that recorded steps take over.
  host.sessions.set(session.id, session);
  const runtime = host.openSessionRuntime(session);
  runtime.setRuntimeSummary(runtimeSummary);
  runtime.setTurnContext({ turnMessageId: "turn", toolGroupId: "group" });

  const logged: { kind: string; payload: Record<string, unknown> }[] = [];
  const saves: string[] = [];
  // Replaced only after the set-up, so the arrays hold nothing that opening the host or the
  // runtime caused.
  host.logDebugEvent = (kind, _sessionId, payload) => void logged.push({ kind, payload });
  host.persist = () => void saves.push("now");
  host.schedulePersist = () => void saves.push("soon");
  // Steps are recorded only for the session in the execution context; work called outside this
  // wrapper has none.
  const inSession = <Result>(work: () => Result) => executionContext.run(session.id, work);
  return { host, session, runtime, sent, logged, saves, inSession };
}
