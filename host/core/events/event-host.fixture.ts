/*
 * Builds a host out of real session, admission and event state plus stubs, and puts one session
 * with a single user message into it. The operations of the timeline and of events are installed
 * on that object before the session is added and its runtime opened. What the host does afterwards
 * gathers in three arrays, which a test reads directly.
 */
import type { RuntimeEvent } from "../../../shared/session/runtime-event.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { createAdmissionState } from "../../sessions/admission/admission-state.ts";
import { createSessionState } from "../../sessions/attachment/session-state.ts";
import * as timeline from "../../sessions/timeline/operations.ts";
import { sessionContext } from "../call-contexts.ts";
import { installOperations } from "../operations.ts";
import type { LaterSubjects } from "../projection/unbuilt-subjects.ts";
import { createRuntimeSummary } from "../records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../records/session-builders.ts";
import { createMessage } from "../records/session-message.ts";
import { createEventState } from "./event-state.ts";
import * as events from "./operations.ts";

export type EventTestHost = CorvantaBackendHost & LaterSubjects;

/** A host with one session in its first turn, and all that it sends, logs and saves. */
export function startTurn() {
  const sent: RuntimeEvent[] = [];
  const logged: { kind: string; payload: Record<string, unknown> }[] = [];
  const saves: string[] = [];
  const host = {
    ...createSessionState(),
    ...createAdmissionState(),
    ...createEventState((event) => sent.push(event)),
    taskChains: { getChain: () => null, lastEventName: () => null },
    // Null lets `runtimeSummaryForSession` go on to the runtime's summary and then to the
    // session's own.
    userPauseSummary: () => null,
    // Echoes the session and revision, so that a test can see which revision a projection was
    // asked for.
    buildSessionLifecycleProjection: (sessionId: string, _: unknown, revision: number) => ({ sessionId, revision }),
    upsertRecentSession() {},
    syncSessionRuntimeDraft() {},
    logDebugEvent: (kind: string, _: string, payload: Record<string, unknown>) => logged.push({ kind, payload }),
    // "now" and "soon" keep an immediate save apart from a scheduled one, in the order in which
    // they were asked for.
    persist: () => saves.push("now"),
    // The cast hides gaps: a member neither listed here nor installed below is undefined at run
    // time, though the type promises it.
    schedulePersist: () => saves.push("soon"),
  } as unknown as EventTestHost;
  installOperations(host, timeline, events);

  const draft = buildEmptyInitialSession({
    id: "s",
    projectName: "",
    workspacePath: "/work",
    runtimeSummary: createRuntimeSummary("executing"),
  });
  // The fixed id replaces the one from `createMessage`, and must equal the `turnMessageId` given
  // to the runtime below.
  const session: Session = { ...draft, messages: [{ ...createMessage("user", "You", "Write it"), id: "turn" }] };
  host.sessions.set(session.id, session);
  const runtime = host.sessionRuntimeRegistry.open({
    sessionId: session.id,
    workspacePath: "/work",
    projectPath: "/work",
    project: null,
  });
  runtime.setTurnContext({ turnMessageId: "turn", toolGroupId: "group" });
  const inSession = <Result>(work: () => Result) => sessionContext.run(session.id, work);
  return { host, session, runtime, sent, logged, saves, inSession };
}
