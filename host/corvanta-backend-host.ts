import type { RuntimeEvent } from "../shared/session/progress/runtime-event.ts";
import { installOperations, installState, type Operations } from "./core/operations.ts";
import type { HostOptions } from "./host-options.ts";
import type { Subject } from "./subject.ts";
import * as subjects from "./subjects.ts";
import { startHost } from "./workbench/start.ts";

type Members<One> =
  One extends Subject<infer State, infer Table> ? (members: State & Operations<Table>) => void : never;
type AllMembers = Members<(typeof subjects)[keyof typeof subjects]> extends (members: infer All) => void ? All : never;

export interface CorvantaBackendHost extends AllMembers {}

/** The one object that owns what lasts. Its fields and methods are the states and operations of its subjects. */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the constructor installs every member of the interface.
export class CorvantaBackendHost {
  readonly storageRoot: string;
  readonly onRuntimeEvent: (event: RuntimeEvent) => void;
  readonly options: HostOptions;
  /** By name, as the language lists a module's exports. The test runner lists them as written, and would hide a dependence. */
  readonly subjects: readonly Subject[] = Object.entries(subjects)
    .sort(([left], [right]) => (left < right ? -1 : 1))
    .map(([, subject]) => subject);

  constructor(
    storageRoot: string,
    onRuntimeEvent: (event: RuntimeEvent) => void = () => {},
    options: HostOptions = {},
  ) {
    this.storageRoot = storageRoot;
    this.onRuntimeEvent = onRuntimeEvent;
    this.options = options;
    for (const { operations } of this.subjects) installOperations(this, operations);
    for (const subject of this.subjects) installState(this, subject.createState?.(this) ?? {});
    startHost(this);
  }
}
