/*
 * Draws the video studio with fixed content: one prompt, the choice of method, the output
 * settings, the cost and a single result. `videoScreen` builds these parts and hands them to
 * `studioLayout`, with the words taken from `say`. The variant matters only to the result frame,
 * and the controls have empty handlers or none, so the settings shown are not tied to each other.
 */
import { html, nothing } from "lit-html";
import { selectControl, switchControl } from "../../../page/controls/choice.ts";
import { tabList } from "../../../page/controls/panels/tabs.ts";
import { generateFoot } from "../../../page/features/prompt-studio/look/generate-foot.ts";
import { addTile, referenceTile } from "../../../page/features/prompt-studio/look/pictures.ts";
import { fadeIn, resultFrame, resultFrameStyle } from "../../../page/features/prompt-studio/look/result-frame.ts";
import {
  settingField,
  settingGrid,
  stageHead,
  studioLayout,
  studioSection,
} from "../../../page/features/prompt-studio/look/studio-layout.ts";
import { iconAction, taskCard } from "../../../page/features/prompt-studio/look/task-card.ts";
import type { Say } from "./main.ts";
import { picture } from "./pictures.ts";

const nothingToDo = () => {};

export function videoScreen(say: Say, variant: string): unknown {
  // Builds a setting whose list holds just the value shown. That value serves as both key and
  // label, so a translated one such as the length differs between languages.
  const choose = (label: string, value: string) =>
    settingField(label, selectControl({ label, value, options: [{ value, label: value }], choose: nothingToDo }));
  // The order matters, because the buttons below are marked by position: index 2, first and last
  // frame, is pressed, and index 4, edit, is disabled. Inserting a method before these would move
  // both marks.
  const modes = [
    say("文生视频", "From text"),
    say("首帧", "First frame"),
    say("首尾帧", "First and last"),
    say("参考", "References"),
    say("编辑", "Edit"),
    say("延长", "Extend"),
  ];
  // The reference row matches the pressed method: the first frame is filled and a tile asks for
  // the last one. The character count and the price are fixed words and do not follow the prompt
  // or the settings. On the stage, "queued" gives a frame without media whose start lies four
  // seconds before the drawing; any other variant gives the finished video, for which a still
  // picture stands in. That picture calls `fadeIn` once it has loaded, and `nothing` leaves the
  // place for its actions empty.
  return studioLayout({
    step: "prompt",
    prompt: html`${studioSection(
      "Prompt",
      html`<article class="task-card selected">
        ${taskCard({
          number: "",
          state: "draft",
          stateLabel: say("128 / 7000 字符 · 约 96 tokens", "128 / 7000 characters · about 96 tokens"),
          actions: iconAction({ label: say("复制 Prompt", "Copy prompt"), icon: "copy", run: nothingToDo }),
          field: html`<textarea placeholder=${say("描述镜头、主体、动作、场景、光线与节奏", "Describe shot, subject, action, scene, light and pace")} .value=${say("黄昏的灯塔，镜头从海面缓缓升起，灯光扫过云层，海浪轻拍礁石。", "A lighthouse at dusk. The camera rises slowly from the sea, the beam sweeps the clouds, waves lap at the rocks.")}></textarea>`,
        })}
      </article>`,
      html`${iconAction({ label: say("新任务", "New task"), icon: "plus", run: nothingToDo })}`,
    )}
    ${studioSection(
      say("生成方式", "Method"),
      html`<div class="mode-choice" role="group">
        ${modes.map((mode, index) => html`<button type="button" class="filter-chip" aria-pressed=${index === 2} ?disabled=${index === 4}>${mode}</button>`)}
      </div>
      <div class="reference-row">
        ${referenceTile({ name: "lighthouse", media: html`<img src=${picture("cases/lighthouse-dusk")} alt="" />`, role: say("首帧", "First"), remove: { label: "x", run: nothingToDo } })}
        ${addTile({ label: say("添加尾帧图片", "Add last frame"), pick: nothingToDo })}
      </div>`,
    )}`,
    setup: studioSection(
      say("输出设置", "Output"),
      settingGrid(html`${choose(say("模型", "Model"), "Seedance 2.5")} ${choose(say("分辨率", "Resolution"), "1080p")}
      ${choose(say("时长", "Length"), say("5 秒", "5 s"))} ${choose(say("画面比例", "Ratio"), "16:9")}
      <div class="setting-line wide">${say("生成声音", "With sound")} ${switchControl("sound", true, nothingToDo)}</div>`),
    ),
    foot: generateFoot({
      costNote: say("预计费用（基础价格），实际以账单为准", "Estimated base price; the bill decides"),
      button: { label: say("生成视频", "Generate video"), icon: "player-play", price: "$0.45", run: nothingToDo },
    }),
    stage: html`${stageHead(
      tabList({
        name: "results",
        label: "Results",
        value: "current",
        options: [
          { value: "current", label: say("本次结果", "Result") },
          { value: "history", label: say("历史记录", "History") },
        ],
        choose: nothingToDo,
      }),
    )}
      <div class="stage-body">
        <div class="result-grid">
          <article class="result-frame" style=${resultFrameStyle("16:9")}>
            ${resultFrame(
              variant === "queued"
                ? { state: "queued", ratio: "16:9", text: say("排队中", "Queued"), since: Date.now() - 4000 }
                : {
                    state: "completed",
                    ratio: "16:9",
                    text: say("1080p · 16:9 · 5 秒", "1080p · 16:9 · 5 s"),
                    media: html`<img src=${picture("cases/lighthouse-dusk")} alt="" @load=${fadeIn} />`,
                    actions: nothing,
                    notes: html`<span>${say("已结算", "Charged")} $0.45</span>`,
                  },
            )}
          </article>
        </div>
      </div>`,
  });
}
