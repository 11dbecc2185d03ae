/*
 * Draws a drama editor as lit-html templates with sample content: a canvas of asset and shot
 * cards, an optional side panel, and the header, project rail and shot strip around them. Control
 * enters through the exported table, whose functions build the middle part and hand it to frame,
 * which sets it between the rail and the strip. The say function is passed down through the
 * builders, and wording reaches it as a Chinese and English pair. No selection is stored: the
 * first shot is marked as chosen separately in the canvas, the panel and the strip, so those three
 * have to change together.
 */
import { html, svg } from "lit-html";
import { selectControl } from "../../../page/controls/choice.ts";
import { icon } from "../../../page/controls/icon.ts";
import { dramaAction } from "../../../page/features/drama/look/action.ts";
import {
  assetNode,
  boardStart,
  dramaField,
  inspectorView,
  orderShot,
  shotNode,
} from "../../../page/features/drama/look/canvas.ts";
import { dramaHead } from "../../../page/features/drama/look/screen.ts";
import { shotFrame, shotState } from "../../../page/features/drama/look/shot-frame.ts";
import type { Say } from "./main.ts";
import { image, nothingToDo, shots } from "./sample.ts";

/**
 * Bound to the name run so that the option objects below can use the shorthand property; a control
 * that needs real behaviour passes its own run instead, as the rail button in frame does.
 */
const run = nothingToDo;
/**
 * Gives the inline position of a canvas card in pixels, so at(24, 214) yields "left: 24px; top:
 * 214px". The numbers share one coordinate system with the edge paths in board, which is why
 * moving a card means moving its edges too.
 */
const at = (x: number, y: number) => `left: ${x}px; top: ${y}px`;

/**
 * Lays out two asset cards in a left column and the shots in a row, with shot n at x = 248 + 264 *
 * n, giving 248, 512 and 776. The extent, the three edges and the list of three states are written
 * for exactly three shots: a fourth would start at 1040 in a stage 1060 wide, without an edge and
 * with an undefined state.
 */
function board(say: Say): unknown {
  // Routes one line from asset k to the shot whose corner is (x, y). It leaves at 109 + k * 180,
  // which is 75 below the top of that asset card, runs along above the shots and drops to 3 above
  // the card. For edge(248, 34, 1) the path is M204 289 H227 V22 H372 V31. Math.max keeps the
  // horizontal run at 22 or lower on the screen, and k shifts both vertical parts so that lines of
  // different assets stay apart. The svg tag is required, since a path parsed by html would land
  // in the wrong namespace and not be drawn.
  const edge = (x: number, y: number, k: number) =>
    svg`<path data-edge-asset="a" class=${k ? "dimmed" : ""} d="M204 ${109 + k * 180}H${222 + k * 5}V${Math.max(22, y - 14 - k * 5)}H${x + 110 + k * 14}V${y - 3}" marker-end="url(#arrow)"/>`;
  // The edges have to agree with the target buttons on the asset cards: the first asset has all
  // three buttons active and three edges, the second has only button 01 active and one dimmed
  // edge. The edges find their arrowhead by the id arrow, which is looked up in the whole
  // document, so that id must stay unique on a page. The third shot takes the branch with an empty
  // text in place of a picture.
  return html`<div class="drama-canvas-viewport" tabindex="0">
    <div class="drama-canvas-extent" style="width: 1060px; height: 640px">
      <div class="drama-canvas-stage" style="width: 1060px; height: 640px">
        <svg class="drama-canvas-edges" width="1060" height="640">
          <defs><marker id="arrow" markerWidth="8" markerHeight="8" refX="7" refY="4" orient="auto"><path d="M0 0L8 4L0 8Z" /></marker></defs>
          ${[0, 1, 2].map((k) => edge(248 + k * 264, 34, 0))} ${edge(248, 34, 1)}
        </svg>
        <span class="drama-canvas-label" style="left: 24px">${say("素材", "Assets")}</span>
        <span class="drama-canvas-label" style="left: 248px">${say("镜头", "Shots")}</span>
        ${["characters/ACTOR_000004", "cases/lighthouse-dusk"].map(
          (name, index) =>
            html`<article class="drama-pro-node drama-pro-asset" tabindex="0" style=${at(24, 34 + index * 180)}>
              ${assetNode({
                icon: index ? "photo" : "user",
                name: index ? say("灯塔", "Lighthouse") : say("守灯人", "The keeper"),
                media: image(name),
                kind: index ? say("场景", "Scene") : say("角色", "Character"),
                targets: [1, 2, 3].map(
                  (shot) => html`<button type="button" class=${index && shot > 1 ? "" : "active"}>0${shot}</button>`,
                ),
              })}
            </article>`,
        )}
        ${shots(say).map(
          (shot, index) =>
            html`<article class="drama-pro-node drama-pro-shot ${index ? "" : "selected"} ${index === 2 ? "is-processing" : ""}" tabindex="0" style=${at(248 + 264 * index, 34)}>
              ${shotNode({
                number: `0${index + 1}`,
                length: "5s",
                model: "H3",
                frame:
                  index === 2
                    ? { empty: say("等待画面", "No picture yet") }
                    : { media: image(shot.picture), caption: say("参考画面", "Reference") },
                text: shot.text,
                references: html`${image("characters/ACTOR_000004")}${image(shot.picture)}
                ${dramaAction({ label: say("编辑参考", "Edit references"), icon: "link", iconOnly: true, run })}`,
                state: [
                  shotState(say("已完成", "Done"), "success"),
                  shotState(say("生成中", "In the making"), "progress"),
                  shotState(say("草稿", "Draft"), "neutral"),
                ][index],
                actions: dramaAction({ label: say("修订", "Revise"), icon: "wand", kind: "quiet", run }),
              })}
            </article>`,
        )}
      </div>
    </div>
  </div>
  <div class="drama-canvas-zoom">
    ${dramaAction({ label: say("缩小", "Smaller"), icon: "minus", iconOnly: true, run })}<output>100%</output>
    ${dramaAction({ label: say("放大", "Larger"), icon: "plus", iconOnly: true, run })}
    ${dramaAction({ label: say("适合窗口", "Fit"), icon: "arrows-maximize", iconOnly: true, run })}
  </div>
  <div class="drama-pro-ai">
    <div class="drama-pro-ai-task" data-status="running">
      <span class="drama-pro-spinner"></span><span>${say("智能拆场中", "Planning scenes")}</span><small>${say("可离开，稍后回来继续", "You can leave meanwhile")}</small>
    </div>
    <div class="drama-pro-ai-task" data-status="failed">
      ${icon("alert-circle")}<span>${say("连续性检查失败 · 请重试。", "Check failed. Try again.")}</span>
      ${dramaAction({ label: say("重试", "Try again"), kind: "quiet", run })}${dramaAction({ label: say("诊断日志", "Log"), kind: "quiet", run })}
    </div>
  </div>`;
}

/**
 * Builds the side panel for the first shot, matching the card that board marks as selected. The
 * text comes from shots(say)[0], and the non-null assertion is only a promise to the compiler:
 * with an empty sample list, reading text would throw.
 */
function inspector(say: Say): unknown {
  // Second name for the same handler, because selectControl takes its callback as choose while
  // dramaAction takes run.
  const choose = run;
  // The textarea is filled through the .value property because lit-html does not support
  // expressions inside a textarea element. Each select offers its current value as the single
  // option, so value and options must be edited as a pair. The ?checked binding adds or removes
  // the attribute, which leaves the first two of the three pictures ticked.
  return html`<aside class="drama-inspector">
    ${inspectorView(
      say("镜头 01", "Shot 01"),
      { label: say("关闭详情", "Close"), run },
      html`<div class="drama-asks"><p>${say("守灯人的设定已更新，请检查镜头连续性。", "The keeper has changed. Check this shot.")}</p>${dramaAction({ label: say("已检查", "Checked"), icon: "check", run })}</div>
      ${dramaField(say("画面与动作", "Picture and action"), html`<textarea class="input" rows="5" .value=${shots(say)[0]!.text}></textarea>`)}
      <div class="drama-pair">
        ${dramaField(say("时长", "Length"), selectControl({ label: "length", value: "5", options: [{ value: "5", label: say("5 秒", "5 s") }], choose }))}
        ${dramaField(say("模型", "Model"), selectControl({ label: "model", value: "H3", options: [{ value: "H3", label: "H3" }], choose }))}
      </div>
      ${dramaField(say("对白与字幕", "Dialogue and subtitles"), html`<textarea class="input" rows="2" placeholder=${say("对白或字幕（选填）", "Optional")}></textarea>`)}
      ${dramaAction({ label: say("从灵感库选取", "From the library"), icon: "bulb", run })}
      <section class="drama-part">
        ${dramaField(say("画面输入", "Input"), selectControl({ label: "mode", value: "r", options: [{ value: "r", label: say("参考素材", "References") }], choose }))}
        <header><h3>${say("图片参考", "Pictures")}</h3>${dramaAction({ label: say("上传图片", "Upload"), icon: "upload", kind: "quiet", run })}</header>
        <div class="drama-reference-choices">
          ${["characters/ACTOR_000004", "cases/lighthouse-dusk", "cases/neon-city"].map(
            (name, index) =>
              html`<label class="drama-reference-choice">
                <span class="drama-frame">${shotFrame({ media: image(name) })}</span><input type="checkbox" ?checked=${index < 2} /><span>${say("守灯人", "The keeper")}</span>
              </label>`,
          )}
        </div>
      </section>
      ${dramaAction({ label: say("3D 运镜预演", "3D camera"), icon: "cube", run })}
      ${dramaAction({ label: say("移除镜头", "Remove shot"), icon: "trash", kind: "quiet", run })}`,
    )}
  </aside>`;
}

/**
 * Wraps content in the shared surroundings. An omitted side stays undefined, which lit-html
 * renders as nothing. With isEmpty the scene filter and the strip's shots are left out, the
 * overview button is disabled and the total reads 0s; otherwise the total is the fixed text 15s,
 * which fits three shots of 5s and does not follow the list.
 */
function frame(say: Say, content: unknown, side?: unknown, isEmpty = false): unknown {
  // One rail entry, used for projects and episodes alike. An episode gets neither the folder icon
  // nor the episode count. Both flags are positional booleans, active first: the open project
  // passes true, false and its open episode true, true.
  const row = (title: string, active: boolean, isEpisode: boolean) =>
    html`<div class="drama-rail-row ${isEpisode ? "episode" : ""}">
      <button type="button" class="open ${active ? "active" : ""}">${isEpisode ? "" : icon("folder")}<span>${title}</span>${isEpisode ? "" : html`<small>${say("2 集", "2 episodes")}</small>`}</button>
      ${dramaAction({ label: say("删除", "Delete"), icon: "trash", iconOnly: true, run })}
    </div>`;
  // The rail button keeps its state purely as the class rail-open on the nearest .drama-pro
  // ancestor, so the header must stay inside that element; elsewhere closest finds nothing and the
  // click has no effect. The class attribute there has no binding, so a repeated render of this
  // template leaves the toggled class alone.
  return html`<div class="drama-studio" data-mode="professional"><div class="drama-pro">
    <header class="drama-head tight">
      ${dramaAction({ label: say("项目与剧集", "Projects"), icon: "layout-sidebar", iconOnly: true, marks: { "data-rail": "" }, run: (event) => (event.currentTarget as Element).closest(".drama-pro")?.classList.toggle("rail-open") })}
      ${dramaHead({
        title: say("灯塔来信", "A letter from the lighthouse"),
        detail: html`${say("/ 第 1 集", "/ Episode 1")} · ${say("已保存", "Saved")}`,
        beside: isEmpty
          ? undefined
          : html`<div class="drama-canvas-filter">
    <select aria-label="scenes"><option>${say("全部场次", "All scenes")}</option></select>
    ${dramaAction({ label: say("生成本场", "Make the scene"), icon: "player-play", kind: "quiet", run })}
  </div>`,
        tools: html`${dramaAction({ label: say("本集剧本", "Script"), icon: "file-text", kind: "quiet", run })}
        ${dramaAction({ label: say("精修本集分镜", "Refine shots"), icon: "sparkles", kind: "quiet", run })}
        ${dramaAction({ label: say("连续性检查", "Continuity"), icon: "checklist", kind: "quiet", run })}
        ${dramaAction({ label: say("添加", "Add"), icon: "plus", kind: "quiet", run })}
        ${dramaAction({ label: say("整理画布", "Arrange"), icon: "layout-grid", kind: "quiet", run })}
        ${dramaAction({ label: say("创作总览", "Overview"), icon: "layout-board", kind: "primary", disabled: isEmpty, run })}`,
      })}
    </header>
    <nav class="drama-pro-rail">
      ${row(say("灯塔来信", "A letter from the lighthouse"), true, false)}${row(say("第 1 集", "Episode 1"), true, true)}${row(say("第 2 集", "Episode 2"), false, true)}
      <div class="drama-rail-row episode"><button type="button" class="open"><span>${icon("plus")} ${say("新建剧集", "New episode")}</span></button></div>
      ${row(say("雨夜站台", "Platform in the rain"), false, false)}
    </nav>
    <section class="drama-pro-board">${content}</section>
    <footer class="drama-pro-order">
      <small>${say("镜头顺序", "Order")}</small>
      <div class="drama-pro-order-list">
        ${
          isEmpty
            ? ""
            : shots(say).map(
                (shot, index) =>
                  html`<button type="button" class="drama-pro-order-shot ${index ? "" : "active"}">${orderShot(`0${index + 1}`, "5s", { media: image(shot.picture) })}</button>`,
              )
        }
        ${dramaAction({ label: say("添加镜头", "Add a shot"), icon: "plus", iconOnly: true, run })}
      </div>
      ${dramaAction({ label: say("镜头前移", "Earlier"), icon: "arrow-left", iconOnly: true, run })}
      ${dramaAction({ label: say("镜头后移", "Later"), icon: "arrow-right", iconOnly: true, run })}
      <span class="drama-pro-total">${isEmpty ? "0s" : "15s"}</span>
    </footer>
    ${side}
  </div></div>`;
}

/**
 * Fills the same slot as board, with a starting prompt in place of cards. The stage carries
 * is-empty and no inline size, and the zoom and task panels are absent because they belong to
 * board.
 */
const emptyBoard = (say: Say) =>
  html`<div class="drama-canvas-viewport"><div class="drama-canvas-extent"><div class="drama-canvas-stage is-empty">
    <div class="drama-pro-start">${boardStart({ icon: "file-text", title: say("先完成本集剧本", "Begin with the script"), text: say("在同一份剧本中整理剧情，再让 AI 提出拆场方案。", "Write the story, then let the assistant propose scenes."), action: { label: say("打开本集剧本", "Open the script"), run } })}</div>
  </div></div></div>`;

/**
 * Screens by name, each a function of say, so the templates are built anew on each call and not
 * when the module loads.
 */
export const professionalScreens = {
  board: (say: Say) => frame(say, board(say)),
  // The panel is added next to the same board, so the canvas looks identical with and without it.
  shot: (say: Say) => frame(say, board(say), inspector(say)),
  "empty-board": (say: Say) => frame(say, emptyBoard(say), undefined, true),
};
