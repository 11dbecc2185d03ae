import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { sessionScopedStateId } from "../execution-scope.ts";
import type { SessionState, WorkbenchPanels } from "../session-state.ts";
import { type FocusedTurn, focusedTurn } from "./focused-turn.ts";
import { type FocusedWork, focusedWork } from "./focused-work.ts";

/**
 * What host code reads and writes without naming a session: inside a session's context it is that session's own,
 * outside any it is the workbench's ambient state. What a deleted session still writes is lost.
 */
export interface FocusedState extends FocusedWork, FocusedTurn, WorkbenchPanels {}

/** Adds the focused state's accessors to the sessions' state. */
export function withFocusedState(state: SessionState, host: CorvantaBackendHost): SessionState & FocusedState {
  for (const members of [focusedWork(host), focusedTurn(host), focusedPanels(host)]) {
    Object.defineProperties(state, Object.getOwnPropertyDescriptors(members));
  }
  return state as SessionState & FocusedState;
}

const panelNames = [
  "commitHelper",
  "planPhases",
  "signals",
  "activity",
  "workspaceInstructionSources",
  "workspaceMemorySources",
] as const satisfies (keyof WorkbenchPanels)[];

/** These describe a session's own work: the workbench's would tell of work that it never did. */
const beforeAnyWork: Partial<WorkbenchPanels> = { planPhases: [], activity: [] };

/** A session shows the other ambient panels until its work has filled its own. */
function focusedPanels(host: CorvantaBackendHost): object {
  const members = {};
  for (const name of panelNames) {
    Object.defineProperty(members, name, {
      configurable: true,
      get() {
        const sessionId = sessionScopedStateId(host);
        if (sessionId === null) return host.ambientPanels[name];
        return host.workbenchPanelsBySession.get(sessionId)?.[name] ?? beforeAnyWork[name] ?? host.ambientPanels[name];
      },
      set(value) {
        const sessionId = sessionScopedStateId(host);
        if (sessionId === null) host.ambientPanels = { ...host.ambientPanels, [name]: value };
        else if (host.sessions.has(sessionId)) {
          const panels = host.workbenchPanelsBySession.get(sessionId);
          host.workbenchPanelsBySession.set(sessionId, { ...panels, [name]: value });
        }
      },
    });
  }
  return members;
}
