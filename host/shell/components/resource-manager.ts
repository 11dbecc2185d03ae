/*
 * Answers requests for components from the disk, from a job already under way or by queueing a new
 * job. A single loop takes the queue job by job and settles each promise, so callers wait on the
 * job and not on the loop. The in-flight map holds waiting and running jobs, the pending list only
 * the waiting ones, and both must change together. Disposal aborts the shared signal, fails what
 * still waits and refuses later requests.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { untilFreeSync } from "../../core/storage/until-free.ts";
import type { DesktopUpdateTimingTrace } from "../updates/logs/timing-trace.ts";
import type { ComponentResourceCatalog } from "./catalog/catalog.ts";
import type { ComponentPolicy, ComponentResourceDefinition } from "./catalog/definition.ts";
import { type InstallOptions, installComponent, removeFolder, stagingRoot } from "./install/install-component.ts";
import {
  type ComponentResourceDiagnostic,
  InstallJob,
  notifyListener,
  type ProgressListener,
} from "./install/install-job.ts";
import { type ComponentInstallation, readComponentInstallation } from "./install/installation-store.ts";

export interface ComponentResourceManagerOptions extends InstallOptions {
  catalog: ComponentResourceCatalog;
  timing?: Pick<DesktopUpdateTimingTrace, "mark">;
  onDiagnostic?(diagnostic: ComponentResourceDiagnostic): void;
  /** Is told of a failed background installation. */
  onError?(componentId: string, error: unknown): void;
}

/** Installs the catalog's components, one at a time and by priority. */
export class DefaultComponentResourceManager {
  readonly #options: ComponentResourceManagerOptions;
  readonly #definitions: Map<string, ComponentResourceDefinition>;
  /**
   * Keyed by component id, from queueing until the job has been settled. This is what lets a
   * second request share the first one's download.
   */
  readonly #inFlight = new Map<string, InstallJob>();
  /**
   * Sorted by priority; a job leaves it when its installation starts.
   */
  readonly #pending: InstallJob[] = [];
  /**
   * Its signal is passed to each installation and also tells ensure that the manager is closed.
   */
  readonly #lifetime = new AbortController();
  #isDraining = false;
  #backgroundDownloads: Promise<void> | undefined;

  constructor(options: ComponentResourceManagerOptions) {
    this.#options = options;
    this.#definitions = new Map(options.catalog.components.map((definition) => [definition.id, definition]));
    // Must run before the first job, since it deletes the whole staging folder. The folder is then
    // made anew, because discard moves things into it.
    removeAbandonedWork(options.rootDir);
    mkdirSync(stagingRoot(options.rootDir), { recursive: true });
  }

  offers(id: string): boolean {
    return this.#definitions.has(id);
  }

  /**
   * Reads the disk at each call and keeps nothing, so a folder that was removed or damaged is
   * noticed the next time.
   */
  getInstalled(id: string): ComponentInstallation | null {
    const definition = this.#definitions.get(id);
    return definition ? readComponentInstallation(this.#options.rootDir, definition) : null;
  }

  /** The bytes still to download; null for a component that the catalog doesn't have. */
  getDownloadSize(id: string): number | null {
    return this.getInstalled(id) ? 0 : (this.#definitions.get(id)?.archive.size ?? null);
  }

  async ensure(id: string, reason: ComponentPolicy, listener?: ProgressListener): Promise<ComponentInstallation> {
    // In an async method this becomes a rejection, with the error that dispose gave as the reason.
    this.#lifetime.signal.throwIfAborted();
    const definition = this.#definitions.get(id);
    if (!definition) throw new Error(`Unknown component resource: ${id}`);
    const installation = this.getInstalled(id);
    // Nothing is awaited between the lookup and the entry into the map, so two requests for one id
    // cannot both start a job.
    const job = installation
      ? this.#answerFromDisk(definition, reason, installation)
      : (this.#inFlight.get(id) ?? this.#enqueue(definition, reason));
    // The job has already reported "queued" or "ready" by now; join passes that on to the new
    // listener.
    job.join(listener);
    return job.outcome.promise;
  }

  /** Drops an installation that has turned out damaged, unless another caller has replaced it meanwhile. */
  async discard({ id, installationPath, installedAt }: ComponentInstallation): Promise<void> {
    // The installation time identifies the copy. If the component is gone or was installed anew,
    // the times differ and the newer copy is left in place.
    if (this.getInstalled(id)?.installedAt !== installedAt) return;
    const aside = join(stagingRoot(this.#options.rootDir), randomUUID());
    // The rename takes the folder out of its place in one step, before the slower deletion. If the
    // deletion is cut short, the rest lies in staging, which the next start clears.
    untilFreeSync(() => renameSync(installationPath, aside));
    await removeFolder(aside);
  }

  /** Resolves when every background component has been tried. */
  startBackgroundDownloads(): Promise<void> {
    // Later calls get the first promise again, so a component that failed is not tried a second
    // time through here.
    this.#backgroundDownloads ??= this.#downloadInBackground();
    return this.#backgroundDownloads;
  }

  dispose(): void {
    const disposed = new Error("Component resource manager is disposed.");
    // The abort comes first, so that a listener who asks again while the queue is being failed is
    // refused instead of queued.
    this.#lifetime.abort(disposed);
    // Emptying the list also ends the loop in #drain after its current job. That job is not failed
    // here; it learns of the end through the signal.
    for (const job of this.#pending.splice(0)) {
      this.#inFlight.delete(job.definition.id);
      job.fail("queue", disposed);
    }
  }

  /**
   * Wraps a found installation in a finished job, so ensure treats both cases alike. The job stays
   * out of the in-flight map, as there is nothing to share.
   */
  #answerFromDisk(definition: ComponentResourceDefinition, reason: ComponentPolicy, found: ComponentInstallation) {
    const job = new InstallJob(definition, reason, this.#options.onDiagnostic);
    job.emitDiagnostic("cache_hit", "cache", { installationPath: found.installationPath });
    this.#options.timing?.mark(`component_resource_${found.id}_cache_hit`, { reason, version: found.version });
    job.succeed(found);
    return job;
  }

  #enqueue(definition: ComponentResourceDefinition, reason: ComponentPolicy): InstallJob {
    const { id, version, priority, archive } = definition;
    const job = new InstallJob(definition, reason, this.#options.onDiagnostic);
    this.#inFlight.set(id, job);
    this.#pending.push(job);
    // The sort is stable, so jobs of one priority run in the order in which they came.
    this.#pending.sort((one, other) => one.definition.priority - other.definition.priority);
    job.emitProgress("queued");
    job.emitDiagnostic("queued", "queue", { priority, expectedBytes: archive.size });
    this.#options.timing?.mark(`component_resource_${id}_queued`, { reason, version, priority });
    // Not at once: of the components that are asked for together, the most urgent one goes first.
    queueMicrotask(() => void this.#drain());
    return job;
  }

  async #drain(): Promise<void> {
    // Each queued job schedules a drain. While one loop runs the others return at once, because it
    // will reach their jobs too.
    if (this.#isDraining) return;
    this.#isDraining = true;
    // The list is read again after each installation, so an urgent job that arrived meanwhile goes
    // next. A running installation is not interrupted for it.
    for (let job = this.#pending.shift(); job; job = this.#pending.shift()) {
      try {
        job.succeed(await installComponent(job, this.#options, this.#lifetime.signal));
      } catch (error) {
        // The error belongs to this job's callers; the loop goes on with the next.
        job.fail("install", error);
      }
      // Runs before those who await the outcome resume, so a caller who asks again after a failure
      // gets a new job and not the failed one.
      this.#inFlight.delete(job.definition.id);
    }
    this.#isDraining = false;
  }

  async #downloadInBackground(): Promise<void> {
    if (this.#lifetime.signal.aborted) return;
    // These requests are all made in the same turn, before the loop starts, so the background
    // components too are installed by priority and not in catalog order.
    const wanted = this.#options.catalog.components.filter(({ policy }) => policy === "background");
    // Each rejection is caught on its own; otherwise the first failure would end the wait for the
    // rest.
    await Promise.all(
      wanted.map(({ id }) =>
        this.ensure(id, "background").catch((error) => notifyListener(this.#options.onError, id, error)),
      ),
    );
  }
}

/** A crash during an installation can leave gigabytes. */
function removeAbandonedWork(rootDir: string): void {
  try {
    rmSync(stagingRoot(rootDir), { recursive: true, force: true });
  } catch {
    // What another program still holds open stays until the next start, and is in nobody's way.
  }
}
