import { type AgendaPushResult, membersOf } from "../../agenda/items/contracts.ts";
import type { AgendaRemoteTaskMutation } from "../../agenda/sync/pending-pushes.ts";
import type { AgendaRemoteTaskChange } from "../../agenda/sync/task-versions.ts";
import type { LarkCliCommandRunner } from "../client/runner.ts";
import {
  asAgendaError,
  failedWrite,
  invalidInput,
  offlineError,
  policyError,
  schemaError,
  taskListRequired,
  uncertainWrite,
} from "../errors.ts";
import {
  isSendable,
  TASK_PAGE_SIZE,
  taskCreateCommand,
  taskDeleteCommand,
  taskPageCommand,
  taskUpdateCommand,
} from "./commands.ts";
import { MY_TASKS, type RemoteTask, readTask, type TaskPullIssue, taskRevision, timestamp } from "./read-task.ts";

const TASK_MAX_PAGES_PER_CONTAINER = 100;

/** Reads and writes the tasks of one account. */
export class LarkTaskAdapter {
  readonly accountId: string;
  readonly #runner: LarkCliCommandRunner;
  readonly #now: () => string;
  /** By guid, as they were last pulled. */
  #pulled = new Map<string, RemoteTask>();
  /** The guids of the last pull, also of the tasks that were skipped. */
  #listedIds: Set<unknown> | null = null;

  constructor(runner: LarkCliCommandRunner, accountId: string, now: () => string) {
    this.accountId = accountId;
    this.#runner = runner;
    this.#now = now;
  }

  /** Reads the whole list. A bad task is skipped with its issue; a bad page fails the pull. */
  async pull(containerIds: readonly string[]): Promise<{ tasks: AgendaRemoteTaskChange[]; issues: TaskPullIssue[] }> {
    if (containerIds.length === 0 || containerIds.some((id) => id !== MY_TASKS))
      throw taskListRequired("lark-task-list-required");
    const tasks = new Map<string, RemoteTask>();
    const issues: TaskPullIssue[] = [];
    const listedIds = new Set<unknown>();
    const cursors: string[] = [];
    while (cursors.length < TASK_MAX_PAGES_PER_CONTAINER) {
      const page = await this.#runner.run(taskPageCommand(cursors.at(-1))).catch((error) => {
        throw asAgendaError(error, offlineError(`lark-task-pull-runner-0-${cursors.length}`));
      });
      const { items, has_more, page_token } = page.data;
      const path = "containers[0].data.items";
      for (const item of items) listedIds.add(membersOf(item).guid);
      if (items.length > TASK_PAGE_SIZE) issues.push({ path, reason: `exceeds page limit of ${TASK_PAGE_SIZE}` });
      for (const [index, item] of items.slice(0, TASK_PAGE_SIZE).entries()) {
        const task = readTask(item, this.accountId, `${path}[${index}]`);
        if ("reason" in task) issues.push(task);
        else tasks.set(task.itemId, task);
      }
      if (!has_more) {
        this.#pulled = tasks;
        this.#listedIds = listedIds;
        return { tasks: [...tasks.values()], issues };
      }
      if (!page_token || cursors.includes(page_token)) throw schemaError("lark-task-cursor-0");
      cursors.push(page_token);
    }
    throw schemaError("lark-task-page-cap-0");
  }

  /** `index` is the mutation's place in its batch. A failure is a result, so that the rest of the batch is still sent. */
  async push(mutation: AgendaRemoteTaskMutation, index: number): Promise<AgendaPushResult> {
    const { mutationId, accountId } = mutation;
    if (accountId !== this.accountId) throw policyError("lark-task-push-account");
    const isValid = isSendable(mutation);
    const written = isValid ? await this.#write(mutation).catch(() => null) : null;
    if (written) return { mutationId, status: "applied", ...written, error: null };
    const error = isValid
      ? uncertainWrite(`lark-task-command-uncertain-${index}`)
      : invalidInput("agenda.invalidMutation", `lark-task-command-invalid-${index}`);
    return { mutationId, status: "failed", remoteItemId: null, remoteRevision: null, error: error.toJSON() };
  }

  /** True if the last pull no longer listed the task. That alone proves no deletion: it may be somebody else's now. */
  isMissing(taskId: string): boolean {
    return this.#listedIds?.has(taskId) === false;
  }

  /** A task that has gone is deleted, whoever did it: the answer may have been lost, or somebody else was faster. */
  async deleteRemote(taskId: string): Promise<{ deleted: true }> {
    await this.#runner.run(taskDeleteCommand(taskId)).catch(async (error) => {
      const failure = asAgendaError(error, failedWrite("lark-task-delete"));
      await this.pull([MY_TASKS]).catch(() => {
        throw failure;
      });
      if (!this.isMissing(taskId)) throw failure;
    });
    return { deleted: true };
  }

  async #write(mutation: AgendaRemoteTaskMutation) {
    const { remoteItemId, expectedRemoteRevision } = mutation;
    const pulled = this.#pulled.get(remoteItemId ?? "");
    const remote = pulled?.remoteRevision === expectedRemoteRevision ? pulled : undefined;
    const command = remoteItemId
      ? taskUpdateCommand(remoteItemId, mutation, remote, this.#now())
      : taskCreateCommand(mutation, this.#now());
    if (!command) return { remoteItemId, remoteRevision: expectedRemoteRevision };
    const { task } = (await this.#runner.run<"task.create" | "task.update">(command)).data;
    const updatedAt = timestamp(task.updated_at);
    if (!updatedAt || task.guid !== (remoteItemId ?? task.guid)) throw schemaError("lark-task-schema");
    return { remoteItemId: task.guid, remoteRevision: taskRevision(task, updatedAt) };
  }
}
