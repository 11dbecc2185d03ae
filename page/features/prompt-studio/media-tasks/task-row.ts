/*
 * Draws one task as a row and carries out its two actions, copying the diagnostic id and opening
 * the result. Texts, state and tone come from the task's labels. What an action changes goes into
 * the `TaskRowState` that the caller keeps, followed by `actions.render()`, which draws the row
 * anew with that state. Nothing is stored here, so the caller must pass the same state for the
 * same task each time.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { isText } from "../../../../shared/rules.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { workRow } from "../look/rows.ts";
import { iconAction } from "../look/task-card.ts";
import { localPicture } from "../results/local-picture.ts";
import type { MediaTask, MediaTaskNotice } from "./media-task.ts";
import type { MediaTaskCenterPort } from "./task-centre.ts";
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
  /**
   * These values are also names in `t` and in `copyIcons`, so label and icon are looked up by them
   * directly.
   */
  copy: "copy" | "copied" | "copyFailed";
  opening: "closed" | "busy" | "failed";
}

export interface TaskRowActions extends Pick<MediaTaskCenterPort, "openTask" | "markRead" | "readThumbnail"> {
  /** Closes the list. */
  close(): void;
  /**
   * Draws the whole list again, this row included.
   */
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
  // A prompt that is missing or only spaces becomes empty, and the model then takes its place as
  // the title.
  const prompt = isText(task.input.prompt) ? task.input.prompt.trim() : "";
  const requestId = mediaTaskRequestId(task);

  async function copy(id: string): Promise<void> {
    state.copy = (await copyMediaTaskRequestId(id)) ? "copied" : "copyFailed";
    actions.render();
    // A failure stays on the button until the next try; only the success fades.
    if (state.copy !== "copied") return;
    setTimeout(() => {
      state.copy = "copy";
      actions.render();
    }, COPY_FEEDBACK_MS);
  }

  // Marks the row as busy, which disables opening it twice, and closes the list on success. A
  // refusal and an error both end in "failed", and the row then shows that in place of the task's
  // state.
  async function open(): Promise<void> {
    state.opening = "busy";
    actions.render();
    try {
      if (await actions.openTask(task)) {
        // The task is on screen, whether or not its notice can be cleared.
        if (notice) void actions.markRead(notice.id).catch(() => {});
        state.opening = "closed";
        return actions.close();
      }
    } catch (error) {
      console.warn("A media task could not be opened:", error);
    }
    state.opening = "failed";
    actions.render();
  }

  // The model is named here only if the prompt is the title, so it never appears twice. Parts that
  // are empty are filtered out before joining.
  const facts = [prompt && model, task.billing && mediaTaskBillingLabel(task.billing, task.input.model), timeOf(task)];
  return html`<li class="media-task">
    ${workRow({
      icon: task.kind === "video" ? "movie" : "photo",
      ...(task.kind === "image" && task.result && { media: localPicture(actions.readThumbnail, task.result.url, "") }),
      title: html`${
        notice?.readAt === null
          ? html`<span class="media-task-unread" role="img" aria-label=${t("unread")}></span>`
          : nothing
      }${prompt || model}`,
      detail: html`${mediaTaskReason(task)}<br />${facts.filter(Boolean).join(" · ")}`,
      ...(state.opening === "failed"
        ? { state: t("cannotOpen"), tone: "warning" }
        : { state: mediaTaskStatusLabel(task), tone: mediaTaskStatusTone(mediaTaskState(task)) }),
      actions:
        requestId && iconAction({ label: t(state.copy), icon: copyIcons[state.copy], run: () => void copy(requestId) }),
      open: { disabled: state.opening === "busy", run: open },
    })}
  </li>`;
}

const copyIcons = { copy: "copy", copied: "check", copyFailed: "copy" };

/**
 * Tasks without a time of creation show their last update. The value must be a valid time, since
 * `toISOString()` throws on any other.
 */
const timeOf = ({ createdAt, updatedAt }: MediaTask): string =>
  formatSessionTime(new Date(createdAt ?? updatedAt).toISOString());
