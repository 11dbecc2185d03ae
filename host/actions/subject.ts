import { join } from "node:path";
import { commitMembers } from "../../bridge/channels/commit.ts";
import type { LocalActionIntent } from "../../shared/agent/local-action-intent.ts";
import { carryProgram } from "../core/programs/find-program.ts";
import type { RunningProgram } from "../core/programs/start-program.ts";
import type { Subject } from "../subject.ts";
import { refreshRepository } from "./commit/refresh-repository.ts";
import * as operations from "./operations.ts";
import { ManagedPythonRuntime } from "./platform/managed-python.ts";
import type { ActiveCommandContext } from "./run/command-registry.ts";

export interface ActionState {
  readonly activeCommandChildBySession: Map<string, RunningProgram>;
  readonly activeCommandContextBySession: Map<string, ActiveCommandContext>;
  /** The commands of which anything still runs, such as a server that one of them started in the background. */
  readonly commandPrograms: Set<RunningProgram>;

  readonly managedPythonRuntime: ManagedPythonRuntime;
  /** Each ends a session's wait for the download of the managed Python. */
  readonly managedPythonWaitCancelBySession: Map<string, () => void>;
  /** Holds one folder of approved packages for each system interpreter. */
  readonly pythonPackagesRoot: string;
  /** The commands, with their session, whose one repair has been used. */
  readonly generatedPyRunRepairAttempts: Set<string>;

  /** The local action that is being carried out, and for whom. */
  activeLocalActionIntent: LocalActionIntent | null;
  activeLocalActionSessionId: string | null;
  /** How often a web action had to read its input back from its command text. */
  nativeWebFallbackRecoveries: number;
}

export const actions: Subject<ActionState, typeof operations> = {
  operations,
  createState: ({ storageRoot, options }) => ({
    activeCommandChildBySession: new Map(),
    activeCommandContextBySession: new Map(),
    commandPrograms: new Set(),
    managedPythonRuntime: new ManagedPythonRuntime(options.managedPython),
    managedPythonWaitCancelBySession: new Map(),
    pythonPackagesRoot:
      options.storageLayout?.systemRuntimeRoot("python-packages") ?? join(storageRoot, "python-packages"),
    generatedPyRunRepairAttempts: new Set(),
    activeLocalActionIntent: null,
    activeLocalActionSessionId: null,
    nativeWebFallbackRecoveries: 0,
  }),
  bySession: (host) => [
    host.activeCommandChildBySession,
    host.activeCommandContextBySession,
    host.managedPythonWaitCancelBySession,
  ],
  answer: (door, host) =>
    door.answer(commitMembers, {
      createCommit: (commit) => host.createCommit(commit),
      refreshRepository: (sessionId) => refreshRepository(host, sessionId),
    }),
  start: {
    programs({ options }) {
      carryProgram("git", options.gitExecutablePath);
      carryProgram("rg", options.ripgrepExecutablePath);
    },
  },
  dispose: {
    sessionWork(host) {
      for (const program of host.commandPrograms) program.kill();
    },
  },
};
