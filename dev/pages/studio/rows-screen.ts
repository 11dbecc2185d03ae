/*
 * Shows the studio's list rows and fact rows with fixed content. The three work rows differ in
 * tone and in which optional parts they have, so that their looks can be compared.
 */
import { html } from "lit-html";
import { factRows, workRow } from "../../../page/features/prompt-studio/look/rows.ts";
import { iconAction } from "../../../page/features/prompt-studio/look/task-card.ts";
import type { Say } from "./main.ts";
import { picture } from "./pictures.ts";

const nothingToDo = () => {};

export function rowsScreen(say: Say): unknown {
  // Shared by the first and the last row; the one in progress goes without actions.
  const actions = iconAction({ label: say("复制编号", "Copy number"), icon: "copy", run: nothingToDo });
  const thumbnail = (name: string) => html`<img src=${picture(name)} alt="" />`;
  // Only the first row has a thumbnail, while the others pass just an icon. The failed row has no
  // `open`, unlike the two above it.
  return html`<div class="panel-body"><div class="work-rows">
      ${workRow({ icon: "photo", media: thumbnail("cases/perfume-still-life"), title: say("香水静物", "Perfume still life"), detail: say("春季上新 · 今天 14:20 · 3:4", "Spring launch · today 14:20 · 3:4"), state: say("已完成", "Done"), tone: "success", actions, open: { run: nothingToDo } })}
      ${workRow({ icon: "movie", title: say("灯塔", "Lighthouse"), detail: "16:9 · 5 s", state: say("生成中", "Generating"), tone: "progress", open: { run: nothingToDo } })}
      ${workRow({ icon: "photo", title: "GPT-Image2", detail: say("内容审核不通过，请调整后重试。", "Refused by the content check."), state: say("失败", "Failed"), tone: "danger", actions })}
    </div>
    ${factRows([
      [say("任务", "Tasks"), say("3 项图片", "3 pictures")],
      [say("比例", "Ratio"), "1:1 / 16:9"],
      [say("基础预计费用", "Base price"), "$0.24"],
    ])}
  </div>`;
}
