import type { RuntimeEvent } from "../shared/session/runtime-event.ts";
import * as checkpoints from "./agent/checkpoints/operations.ts";
import * as sideEffects from "./agent/side-effects/operations.ts";
import type { ContextState } from "./context/context-state.ts";
import { installOperations, type Operations } from "./core/operations.ts";
import * as records from "./core/records/operations.ts";
import type { DiagnosticsState } from "./diagnostics/diagnostics-state.ts";
import * as diagnostics from "./diagnostics/operations.ts";
import type { HostOptions } from "./host-options.ts";
import type { AdmissionState } from "./sessions/admission/admission-state.ts";
import * as admission from "./sessions/admission/operations.ts";
import type { EventState } from "./sessions/events/event-state.ts";
import * as events from "./sessions/events/operations.ts";
import * as settlement from "./sessions/settlement/operations.ts";
import type { FocusedState } from "./sessions/state/focused-state.ts";
import * as attachment from "./sessions/state/operations.ts";
import type { SessionState } from "./sessions/state/session-state.ts";
import * as subagents from "./sessions/subagents/operations.ts";
import * as sessionRecords from "./sessions/threads/operations.ts";
import * as timeline from "./sessions/timeline/operations.ts";
import type { UnbuiltSubjects } from "./unbuilt-subjects.ts";
import type { AccountState } from "./velmora/account-state.ts";
import * as account from "./velmora/operations.ts";
import { createHostState, type ProviderState } from "./workbench/host-construction.ts";
import { startHost } from "./workbench/host-start.ts";
import * as workbench from "./workbench/operations.ts";
import * as preferences from "./workbench/preferences/operations.ts";
import * as projection from "./workbench/projection/operations.ts";
import type { SavingState } from "./workbench/saving/saving-state.ts";
import type { WorkbenchState } from "./workbench/workbench-state.ts";

const subjects = {
  ...{ preferences, records, workbench, events, projection, diagnostics },
  ...{ admission, attachment, sessionRecords, settlement, subagents, timeline },
  ...{ checkpoints, sideEffects, account },
};

type States = SavingState &
  WorkbenchState &
  SessionState &
  FocusedState &
  AdmissionState &
  ContextState &
  EventState &
  DiagnosticsState &
  ProviderState &
  AccountState &
  UnbuiltSubjects;

export interface CorvantaBackendHost
  extends States,
    Operations<typeof preferences>,
    Operations<typeof records>,
    Operations<typeof workbench>,
    Operations<typeof events>,
    Operations<typeof projection>,
    Operations<typeof diagnostics>,
    Operations<typeof admission>,
    Operations<typeof attachment>,
    Operations<typeof sessionRecords>,
    Operations<typeof settlement>,
    Operations<typeof subagents>,
    Operations<typeof timeline>,
    Operations<typeof checkpoints>,
    Operations<typeof sideEffects>,
    Operations<typeof account> {}

/**
 * The one object that owns what lasts. Each subject brings its part of the state and a list of operations; here they
 * come together.
 */
export class CorvantaBackendHost {
  readonly storageRoot: string;
  readonly options: HostOptions;

  constructor(
    storageRoot: string,
    onRuntimeEvent: (event: RuntimeEvent) => void = () => {},
    options: HostOptions = {},
  ) {
    this.storageRoot = storageRoot;
    this.options = options;
    installOperations(this, ...Object.values(subjects));
    createHostState(this, onRuntimeEvent);
    startHost(this);
  }
}
