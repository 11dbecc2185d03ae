// What the page knows of the host's permissions, for each place from which the user looks at them.
import type { PermissionAccessSnapshot, PermissionAccessUpdate } from "../../../shared/approvals/permission-access.ts";
import { commandWorkspaceKey } from "../../../shared/paths.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { isRevisionConflict } from "../revision-conflict.ts";

type WithoutEnvelope<Update> = Update extends unknown ? Omit<Update, "expectedRevision" | "sessionId"> : never;

/** A change that the user asks for. */
export type AccessIntent = WithoutEnvelope<PermissionAccessUpdate>;

type Failure = "outdatedRetry" | "outdatedReopen" | "conflict" | "notReady" | "readFailed" | "saveFailed";

export interface AccessContext {
  /** The thread; null for the welcome surface and for the settings. */
  readonly id: string | null;
  readonly path: string;
  snapshot: PermissionAccessSnapshot | null;
  /** One read or change is in flight; no second one starts meanwhile, so answers never overtake each other. */
  busy: boolean;
  refreshPending: boolean;
  status: "loading" | "saving" | "saved" | Failure | null;
  readFailed: boolean;
  /** The change that is in flight, or that failed and can be tried again. */
  failed: AccessIntent | null;
  /** A widening that waits for the user's second confirmation. */
  preview: AccessIntent | null;
}

export interface AccessServices {
  getAccess(): Promise<PermissionAccessSnapshot>;
  updateAccess(request: PermissionAccessUpdate): Promise<PermissionAccessSnapshot>;
  /** Is told what a visible context has read or changed. */
  onStateUpdate?(snapshot: PermissionAccessSnapshot): void;
  onPolicyChange?(): void;
}

export class AccessContexts {
  readonly management = createContext();
  readonly #welcome = createContext();
  readonly #sessions = new Map<string, AccessContext>();
  readonly #services: AccessServices;
  readonly #paint: () => void;
  current = this.#welcome;
  managementActive = false;
  changingMode = false;
  /** The newest snapshot of any owner: the mode and the revision are the same for all. */
  #global: PermissionAccessSnapshot | null = null;
  #latestRevision = -1;
  #disposed = false;

  constructor(services: AccessServices, paint: () => void) {
    this.#services = services;
    this.#paint = () => {
      if (!this.#disposed) paint();
    };
  }

  get fullAccess(): boolean {
    return (this.#global?.effectiveMode ?? this.#global?.globalMode) === "auto";
  }

  get canChangeMode(): boolean {
    return this.#global !== null && !this.changingMode && !this.current.busy && !this.current.readFailed;
  }

  contextFor(sessionId: string | null, path: string): AccessContext {
    if (!sessionId) return this.#welcome;
    const key = `${sessionId}\0${commandWorkspaceKey(path)}`;
    if (!this.#sessions.has(key)) this.#sessions.set(key, createContext(sessionId, path));
    return this.#sessions.get(key)!;
  }

  /** Makes the context the current one and reads it if it is behind. A read that failed is not repeated by itself. */
  select(context: AccessContext, snapshot?: PermissionAccessSnapshot | null): void {
    const isNew = context !== this.current;
    this.current = context;
    if (snapshot) this.#offer(context, snapshot);
    this.#paint();
    const isBehind = !context.snapshot || context.snapshot.revision < this.#latestRevision;
    if (isBehind && !context.busy && (isNew || !context.readFailed)) void this.read(context);
  }

  /** Takes a snapshot that came with another answer of the host. */
  accept(snapshot: PermissionAccessSnapshot): void {
    this.#offerGlobal(snapshot);
    const { sessionId, workspacePath } = snapshot;
    const contexts = sessionId ? this.#contextsOf(sessionId) : [this.management, this.#welcome];
    if (contexts.length === 0 && workspacePath) contexts.push(this.contextFor(sessionId, workspacePath));
    for (const context of contexts) this.#offer(context, snapshot);
    this.#paint();
  }

  refreshSession(sessionId: string): void {
    for (const context of this.#contextsOf(sessionId)) void this.read(context);
    if (this.managementActive) void this.read(this.management);
  }

  async read(context: AccessContext): Promise<void> {
    if (this.#disposed) return;
    context.refreshPending = context.busy;
    if (context.busy) return;
    const keptStatus = context.failed ? context.status : null;
    this.#begin(context, "loading");
    try {
      const snapshot = await this.#services.getAccess();
      if (this.#disposed) return;
      const policyChanged = this.#latestRevision >= 0 && snapshot.revision > this.#latestRevision;
      context.readFailed = !this.#takeAnswer(context, snapshot);
      if (context.readFailed) {
        context.status = context === this.management ? "outdatedRetry" : "outdatedReopen";
        return;
      }
      context.status = keptStatus;
      this.#announce(context, snapshot, policyChanged);
    } catch (error) {
      console.warn("Permission read failed", error);
      context.readFailed = true;
      context.status = isNotReady(error) ? "notReady" : "readFailed";
    } finally {
      this.#finish(context);
    }
  }

  /** Returns true when the host has made the change. */
  async change(context: AccessContext, intent: AccessIntent): Promise<boolean> {
    const changesMode = intent.action === "set_mode";
    const base = changesMode ? this.#global : context.snapshot;
    if (this.#disposed || !base || context.busy || (changesMode && this.changingMode)) return false;
    if (changesMode) this.changingMode = true;
    context.failed = intent;
    this.#begin(context, changesMode ? null : "saving");
    try {
      const owner = !changesMode && context.id ? { sessionId: context.id } : {};
      const snapshot = await this.#services.updateAccess({ ...intent, expectedRevision: base.revision, ...owner });
      if (this.#disposed) return false;
      if (!this.#takeAnswer(context, snapshot)) throw new Error("Permission revision conflict");
      Object.assign(context, { failed: null, preview: null, status: "saved" });
      this.#announce(context, snapshot, true);
      this.#readOtherSurface(context);
      return true;
    } catch (error) {
      await this.#keepFailure(context, error);
      return false;
    } finally {
      if (changesMode) this.changingMode = false;
      this.#finish(context);
    }
  }

  dispose(): void {
    this.#disposed = true;
  }

  async #keepFailure(context: AccessContext, error: unknown): Promise<void> {
    if (!isRevisionConflict(error)) {
      console.warn("Permission update failed", error);
      context.status = isNotReady(error) ? "notReady" : "saveFailed";
      return;
    }
    context.status = "conflict";
    // The retry needs the new revision; if this read fails too, the retry meets the same conflict and comes back here.
    const snapshot = await this.#services.getAccess().catch(() => null);
    if (snapshot) this.#takeAnswer(context, snapshot);
  }

  #begin(context: AccessContext, status: AccessContext["status"]): void {
    context.busy = true;
    context.status = status;
    this.#paint();
  }

  #finish(context: AccessContext): void {
    context.busy = false;
    if (context.refreshPending) void this.read(context);
    else this.#paint();
  }

  #announce(context: AccessContext, snapshot: PermissionAccessSnapshot, policyChanged: boolean): void {
    const isVisible = context === this.current || (context === this.management && this.managementActive);
    if (isVisible) this.#services.onStateUpdate?.(snapshot);
    if (policyChanged) this.#services.onPolicyChange?.();
  }

  #readOtherSurface(changed: AccessContext): void {
    if (changed !== this.management && this.managementActive) void this.read(this.management);
    if (changed === this.management && this.current.id) void this.read(this.current);
  }

  #contextsOf(sessionId: string): AccessContext[] {
    return [...this.#sessions.values()].filter(({ id }) => id === sessionId);
  }

  /** A snapshot without an owner answers the request of any context. */
  #takeAnswer(context: AccessContext, snapshot: PermissionAccessSnapshot): boolean {
    return (snapshot.sessionId === null || snapshot.sessionId === context.id) && this.#take(context, snapshot);
  }

  /** What nobody asked for is taken only by the context of its own thread and folder. */
  #offer(context: AccessContext, snapshot: PermissionAccessSnapshot): void {
    const folders = [context.path, context.snapshot?.workspacePath ?? ""].map(commandWorkspaceKey);
    const isOfFolder = !context.id || folders.includes(commandWorkspaceKey(snapshot.workspacePath ?? ""));
    if (snapshot.sessionId === context.id && isOfFolder) this.#take(context, snapshot);
  }

  #take(context: AccessContext, snapshot: PermissionAccessSnapshot): boolean {
    if (snapshot.revision < this.#latestRevision) return false;
    this.#latestRevision = snapshot.revision;
    this.#offerGlobal(snapshot);
    context.snapshot = snapshot;
    return true;
  }

  #offerGlobal(snapshot: PermissionAccessSnapshot): void {
    if (!this.#global || snapshot.revision >= this.#global.revision) this.#global = snapshot;
  }
}

/** What went wrong last, without the words for progress and success. */
export function failureOf({ status }: AccessContext): Failure | null {
  return status === "loading" || status === "saving" || status === "saved" ? null : status;
}

function createContext(id: string | null = null, path = ""): AccessContext {
  return {
    id,
    path,
    snapshot: null,
    busy: false,
    refreshPending: false,
    status: null,
    readFailed: false,
    failed: null,
    preview: null,
  };
}

const isNotReady = (error: unknown) => /No handler registered for ["']permission-access:/i.test(errorMessage(error));
