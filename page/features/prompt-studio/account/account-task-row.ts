import { html, type TemplateResult } from "lit-html";
import type { SharedMediaSummary, VidoraTaskStatus, VidoraWebJob } from "../../../../shared/media/vidora.ts";
import { icon } from "../../../controls/icon.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { copyMediaTaskRequestId, type MediaTaskTone, mediaTaskModelLabel } from "../media-tasks/task-labels.ts";
import type { SharedTaskSource } from "./account-sync.ts";
import { t, taskStateLabel } from "./texts.ts";

export type SharedTask = SharedMediaSummary | VidoraWebJob;
export type CopyState = "copy" | "copied" | "copyFailed";

const tones: Record<VidoraTaskStatus, MediaTaskTone> = {
  succeeded: "success",
  failed: "failed",
  running: "progress",
  saving: "progress",
  queued: "queue",
  cancelled: "queue",
  unknown: "uncertain",
};

export function accountTaskRow(
  { taskId, kind, model, status, createdAt }: SharedTask,
  origin: SharedTaskSource,
  copyState: CopyState,
  copied: (state: CopyState) => void,
): TemplateResult {
  const copy = async () => copied((await copyMediaTaskRequestId(taskId)) ? "copied" : "copyFailed");
  return html`<li class="media-task" data-tone=${tones[status]}>
    ${icon(kind === "video" ? "movie" : "photo")}
    <div class="media-task-text">
      <p class="media-task-title">
        <strong>${t(kind)} · ${mediaTaskModelLabel({ kind, input: { model }, result: null })}</strong>
        <span class="status-badge">${taskStateLabel(status)}</span>
      </p>
      <p class="media-task-facts" data-tooltip=${t(`${origin}.origin`)}>
        <time>${formatSessionTime(new Date(createdAt).toISOString())}</time>
        <span>${t(`${origin}.cost`)}</span>
      </p>
      <p class="media-task-facts account-task-id"><span>${t("id")}</span><code data-tooltip=${taskId}>${taskId}</code></p>
    </div>
    <button
      type="button"
      class="icon-button small"
      data-state=${copyState}
      data-tooltip=${t(copyState)}
      aria-label=${t(copyState)}
      @click=${copy}
    >
      ${copyState === "copied" ? icon("check") : icon("copy")}
    </button>
  </li>`;
}
