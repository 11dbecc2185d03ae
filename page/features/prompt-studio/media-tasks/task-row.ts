import { html, nothing, type TemplateResult } from "lit-html";
import { isText } from "../../../../shared/rules.ts";
import { icon } from "../../../controls/icon.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import type { MediaTask, MediaTaskNotice } from "./media-task.ts";
import {
  copyMediaTaskRequestId,
  mediaTaskBillingLabel,
  mediaTaskModelLabel,
  mediaTaskReason,
  mediaTaskRequestId,
  mediaTaskState,
  mediaTaskStatusLabel,
  mediaTaskStatusTone,
} from "./task-labels.ts";
import { t } from "./texts.ts";

const COPY_FEEDBACK_MS = 1600;

/** What the user did with a row. It outlives the row's task, which is a new record at every refresh. */
export interface TaskRowState {
  copy: "copy" | "copied" | "copyFailed";
  opening: "closed" | "busy" | "failed";
}

export interface TaskRowActions {
  openTask(task: MediaTask): Promise<boolean>;
  markRead(noticeId: string): Promise<unknown>;
  /** Closes the list. */
  close(): void;
  render(): void;
}

export const newTaskRowState = (): TaskRowState => ({ copy: "copy", opening: "closed" });

export function renderTaskRow(
  task: MediaTask,
  notice: MediaTaskNotice | undefined,
  state: TaskRowState,
  actions: TaskRowActions,
): TemplateResult {
  const model = mediaTaskModelLabel(task);
  const prompt = isText(task.input.prompt) ? task.input.prompt.trim() : "";
  const requestId = mediaTaskRequestId(task);
  const isUnread = notice?.readAt === null;

  async function copy(id: string): Promise<void> {
    state.copy = (await copyMediaTaskRequestId(id)) ? "copied" : "copyFailed";
    actions.render();
    if (state.copy !== "copied") return;
    setTimeout(() => {
      state.copy = "copy";
      actions.render();
    }, COPY_FEEDBACK_MS);
  }

  async function open(): Promise<void> {
    state.opening = "busy";
    actions.render();
    try {
      if (await actions.openTask(task)) {
        if (notice) await actions.markRead(notice.id);
        state.opening = "closed";
        return actions.close();
      }
    } catch (error) {
      console.warn("A media task could not be opened:", error);
    }
    state.opening = "failed";
    actions.render();
  }

  return html`<li class="media-task" data-tone=${mediaTaskStatusTone(mediaTaskState(task))}>
    ${icon(task.kind === "video" ? "movie" : "photo")}
    <div class="media-task-text">
      <p class="media-task-title">
        ${isUnread ? html`<span class="media-task-unread" role="img" aria-label=${t("unread")}></span>` : nothing}
        <strong>${prompt || model}</strong>
        <span class="status-badge">${mediaTaskStatusLabel(task)}</span>
      </p>
      <p>${mediaTaskReason(task)}</p>
      <p class="media-task-facts">
        ${prompt ? html`<span>${model}</span>` : nothing}
        ${task.billing ? html`<span>${mediaTaskBillingLabel(task.billing)}</span>` : nothing}
        <time>${formatSessionTime(new Date(task.createdAt ?? task.updatedAt).toISOString())}</time>
      </p>
    </div>
    ${requestId ? copyButton(state, () => copy(requestId)) : nothing}
    <button type="button" class="button small" ?disabled=${state.opening === "busy"} @click=${open}>
      ${t(state.opening === "failed" ? "cannotOpen" : "open")}
    </button>
  </li>`;
}

function copyButton({ copy }: TaskRowState, run: () => void): TemplateResult {
  return html`<button
    type="button"
    class="icon-button small"
    data-state=${copy}
    data-tooltip=${t(copy)}
    aria-label=${t(copy)}
    @click=${run}
  >
    ${copy === "copied" ? icon("check") : icon("copy")}
  </button>`;
}
