// The mascot at the head of the office: its face tells how the thread's work stands.
import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../../../texts/texts.ts";

/**
 * Keyed by the same states as `faces` below, because mascotStation looks up both with one value. A
 * state added to one table needs an entry in the other.
 */
const t = defineTexts({
  idle: { "zh-CN": "随时待命", "en-US": "Ready when you are" },
  thinking: { "zh-CN": "正在思考", "en-US": "Thinking" },
  working: { "zh-CN": "正在工作", "en-US": "Working" },
  waiting: { "zh-CN": "等你确认", "en-US": "Waiting for you" },
  paused: { "zh-CN": "已暂停", "en-US": "Paused" },
  done: { "zh-CN": "已完成", "en-US": "Done" },
  failed: { "zh-CN": "遇到了问题", "en-US": "Something went wrong" },
});

/**
 * The strokes are path data in the 64 by 64 view box of the drawing. The keys of this table make
 * up MascotState, so adding or removing a face changes what callers may pass.
 */
const faces = {
  idle: { eyes: "M24 30v4M40 30v4", mouth: "M28 41q4 3 8 0" },
  thinking: { eyes: "M27 27v4M43 27v4", mouth: "M31 41h5" },
  working: { eyes: "M24 32v3M40 32v3", mouth: "M29 42h6" },
  waiting: { eyes: "M24 28v6M40 28v6", mouth: "M32 40a2 2 0 1 0 .01 0" },
  paused: { eyes: "M21 33h6M37 33h6", mouth: "M30 41h4" },
  done: { eyes: "M21 33q3-5 6 0M37 33q3-5 6 0", mouth: "M27 39q5 6 10 0" },
  failed: { eyes: "M21 33l6-2M37 31l6 2", mouth: "M28 43q4-4 8 0" },
};

export type MascotState = keyof typeof faces;

/**
 * Head and lamp are drawn alike for each state, and just the eyes, the mouth, `data-state` and the
 * text vary. The drawing is hidden from assistive technology, so the status paragraph has to carry
 * the meaning.
 */
export function mascotStation(state: MascotState): TemplateResult {
  const { eyes, mouth } = faces[state];
  return html`<header class="mascot-station" data-state=${state}>
    <svg viewBox="0 0 64 64" aria-hidden="true">
      <path d="M32 16v-5" />
      <circle class="mascot-lamp" cx="32" cy="7" r="3.5" />
      <rect x="8" y="16" width="48" height="38" rx="16" />
      <path class="mascot-eyes" d=${eyes} />
      <path d=${mouth} />
    </svg>
    <p role="status">${t(state)}</p>
  </header>`;
}
