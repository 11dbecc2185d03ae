/*
 * Fetches a WeCom account's whole to-do list and projects the visible entries into read-only
 * agenda tasks. Pages are followed by cursor until one reports no more, then deleted and hidden
 * entries are dropped and the rest converted one by one. The result is all or nothing: one
 * malformed page or visible entry fails the read, so a caller never mistakes a partial list for a
 * complete one.
 */
import type { AgendaReadonlyTask } from "../../../../shared/agenda/source-state.ts";
import { isOneOf } from "../../../../shared/rules.ts";
import { membersOf } from "../items/contracts.ts";
import { providerSchemaInvalid } from "../refusals.ts";
import { askWecom, expectOfWecom, fromNativeTime, requireText, type WecomRead } from "./wecom-ports.ts";

const PAGE_SIZE = 20;
/**
 * With 20 entries a page this allows 1000 to-dos. If the fiftieth page still reports more, the
 * read fails instead of returning a shortened list.
 */
const MOST_PAGES = 50;

const isHiddenByUser = isOneOf(["removed", "notshow", "reject"]);

export async function readWecomTodos(read: WecomRead): Promise<AgendaReadonlyTask[]> {
  const tasks = (await listAllPages(read)).flatMap((todo, position) =>
    todo.status === "deleted" || isHiddenByUser(todo.user_status) ? [] : project(read, todo, position),
  );
  expectOfWecom(new Set(tasks.map(({ todoId }) => todoId)).size === tasks.length, "todo-duplicate");
  return tasks;
}

async function listAllPages(read: WecomRead): Promise<Record<string, unknown>[]> {
  const todos: Record<string, unknown>[] = [];
  const cursors: string[] = [];
  while (cursors.length < MOST_PAGES) {
    const page = await askWecom(read, "todo.list", {
      limit: PAGE_SIZE,
      ...(cursors.length > 0 && { cursor: cursors.at(-1) }),
    });
    const { items, has_more: hasMore } = page;
    expectOfWecom(Array.isArray(items), "todo-list");
    // A missing items_count is accepted, but 20 items with a count of 25 are refused as
    // incomplete.
    const isComplete = items.length <= PAGE_SIZE && (page.items_count ?? items.length) === items.length;
    expectOfWecom(isComplete && typeof hasMore === "boolean", "todo-incomplete");
    todos.push(...items.map(membersOf));
    if (!hasMore) return todos;
    const cursor = requireText(page.next_cursor, "todo-cursor");
    // A cursor seen before would fetch the same pages again until the page limit.
    expectOfWecom(!cursors.includes(cursor), "todo-cursor-repeat");
    cursors.push(cursor);
  }
  throw providerSchemaInvalid("wecom-agenda-todo-page-limit");
}

function project(
  { accountId, fetchedAt }: WecomRead,
  todo: Record<string, unknown>,
  position: number,
): AgendaReadonlyTask {
  const todoId = requireText(todo.todo_id, `todo-${position}-id`);
  const title = requireText(todo.title, `todo-${position}-title`);
  expectOfWecom(todo.status === "proceed" || todo.status === "finished", "todo-status");
  return {
    projectionId: `wecom_todo:${accountId}:${todoId}`,
    source: "wecom_todo",
    accountId,
    todoId,
    title,
    ...deadlineOf(todo.deadline, position),
    completed: todo.status === "finished" || todo.user_status === "finished",
    cacheState: "fresh",
    updatedAt: fetchedAt,
  };
}

function deadlineOf(deadline: unknown, position: number): Pick<AgendaReadonlyTask, "dueAt" | "dueDate"> {
  if (deadline === undefined || deadline === null) return { dueAt: null };
  const { type, value } = membersOf(deadline);
  if (type === "datetime") return { dueAt: fromNativeTime(requireText(value, `todo-${position}-deadline`)) };
  expectOfWecom(type === "date", "todo-deadline-type");
  // Midnight is added so that a bare day passes through the same conversion as a datetime; the
  // first ten characters keep only the day.
  return { dueAt: null, dueDate: fromNativeTime(`${requireText(value, "todo-date")} 00:00:00`).slice(0, 10) };
}
