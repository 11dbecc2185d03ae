/*
 * Turns a compaction snapshot into the panel above the composer, or into nothing when there is no
 * cause to show one. A compaction that is requested or under way gives one line of progress. A
 * failure that paused the queue gives a retry button and a folded diagnosis. The retry callback
 * comes from the caller and receives the session's id, so the panel itself holds no state.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  waiting: { "zh-CN": "正在等待压缩上下文", "en-US": "Waiting to compact the context" },
  compacting: { "zh-CN": "正在压缩上下文", "en-US": "Compacting the context" },
  failed: {
    "zh-CN": "上下文压缩失败，排队任务已暂停",
    "en-US": "The context couldn't be compacted. Queued tasks are paused.",
  },
  retry: { "zh-CN": "重试压缩", "en-US": "Retry compaction" },
  diagnosis: { "zh-CN": "查看诊断摘要", "en-US": "View diagnosis" },
  recordsKept: { "zh-CN": "原始记录已保留", "en-US": "The original records are kept" },
  manual: { "zh-CN": "手动压缩", "en-US": "Manual compaction" },
  threshold: { "zh-CN": "接近容量上限", "en-US": "Close to the limit" },
  overflow: { "zh-CN": "上下文超出容量", "en-US": "Context over the limit" },
  model_switch: { "zh-CN": "模型切换", "en-US": "Model switch" },
});

/**
 * Counted in UTF-16 units, as slice does; it limits the error alone and not the reason or the note
 * before it.
 */
const MAX_ERROR_LENGTH = 600;

/** A compaction under way, or a failed one with its retry. */
export function renderCompactionControls(
  sessionId: string,
  compaction: CompactionSnapshot | null,
  retry: (sessionId: string) => void,
): TemplateResult | typeof nothing {
  if (!compaction) return nothing;
  const { state, reason, error, queuePaused } = compaction;
  // A failure that left the queue running shows no panel, so the text about paused tasks appears
  // only when it holds.
  if (state === "completed" || (state === "failed" && !queuePaused)) return nothing;
  // The reason is itself a text key. A missing or empty error is filtered out, which avoids a
  // trailing separator.
  const diagnosis = [t(reason), t("recordsKept"), error?.slice(0, MAX_ERROR_LENGTH)].filter(Boolean).join(" · ");
  // The open attribute of the details isn't bound, so a redraw with the same state leaves the fold
  // as the user set it.
  return html`<section
    id="context-compaction-controls"
    class="context-panel"
    aria-live="polite"
    data-compaction-session-id=${sessionId}
    data-compaction-state=${state}
  >
    ${
      state === "failed"
        ? html`<p>${t("failed")}</p>
            <button type="button" class="button small" data-compaction-retry=${sessionId} @click=${() => retry(sessionId)}>${t("retry")}</button>
            <details class="thread-disclosure">
              <summary><i class="chevron ti ti-chevron-right" aria-hidden="true"></i>${t("diagnosis")}</summary>
              <p>${diagnosis}</p>
            </details>`
        : html`<p class="compaction-progress">${t(state === "requested" ? "waiting" : "compacting")}</p>`
    }
  </section>`;
}
