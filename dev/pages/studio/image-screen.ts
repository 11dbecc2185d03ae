/*
 * Draws the image studio with fixed content, to show its states side by side without generating
 * anything. `imageScreen` turns the variant into tasks, references, cost and button, and hands
 * them to `studioLayout` as the prompt, setup, foot and stage parts. Unless the variant is
 * "first", the stage is filled by `results`, which picks the frames by the same variant. Both take
 * their words from `say`, so the caller decides the language. Handlers are empty, so pressing a
 * control changes no data here.
 */
import { html } from "lit-html";
import { selectControl } from "../../../page/controls/choice.ts";
import { icon } from "../../../page/controls/icon.ts";
import { tabList } from "../../../page/controls/panels/tabs.ts";
import { generateFoot } from "../../../page/features/prompt-studio/look/generate-foot.ts";
import { addTile, inspirationStrip, referenceTile } from "../../../page/features/prompt-studio/look/pictures.ts";
import { studioPlace } from "../../../page/features/prompt-studio/look/places.ts";
import { ratioChoice } from "../../../page/features/prompt-studio/look/ratio-choice.ts";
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

/** The variants: "" with results, "first" before the first prompt, "one" with a single picture. */
export function imageScreen(say: Say, variant: string): unknown {
  // This one flag switches the whole screen to its empty form: a blank draft, no inspiration
  // strip, no references, no price, a disabled button and a hint on the stage. Every other
  // variant, even an unknown one, gets the filled form, and only `results` tells those apart.
  const isFirst = variant === "first";
  // The filled form has one task in each of three states, so that each look of the card can be
  // seen. `as const` keeps the states as literal types; widened to `string`, they could not index
  // `labels` below.
  const tasks = isFirst
    ? [{ prompt: "", state: "draft" as const }]
    : [
        {
          prompt: say(
            "一瓶琥珀色方形香水立在米白色圆柱展台上，标签写着“晨雾”。背后是一道拱门和几片橄榄绿的叶子，整体为柔和的裸粉色调。左上方柔光，正面平视。",
            "An amber square bottle of perfume on a cream pedestal, its label reading “Morning Mist”. Behind it an arch and a few olive leaves, all in soft blush tones. Soft light from the upper left.",
          ),
          state: "draft" as const,
        },
        {
          prompt: say("同一瓶香水，冬夜窗台，蜡烛", "The same bottle on a winter windowsill, with a candle"),
          state: "generating" as const,
        },
        { prompt: say("竖幅海报，留出标题位置", "A tall poster with room for a headline"), state: "failed" as const },
      ];
  // Needs a key for each state used in `tasks`, since the cards look their label up by state. A
  // new state there calls for a new entry here.
  const labels = {
    draft: say("草稿", "Draft"),
    generating: say("生成中", "Generating"),
    failed: say("未成功", "Failed"),
  };
  // The first card is marked as selected, and numbers are a zero and the position, so index 0
  // gives "01"; from the tenth card on this would give "010". The textarea's text is set through
  // the `.value` property, because a textarea has no such attribute. In the reference row, index 0
  // is the style and index 1 the person. The "2 / 8" and "Generate 2" are fixed words, not counted
  // from the lists, so they need changing by hand. The price is left out of the object entirely
  // when the variant is "first".
  return studioLayout({
    step: "prompt",
    prompt: html`${studioSection(
      say("Prompt 任务队列", "Prompts"),
      html`<div class="task-cards">
        ${tasks.map(
          (task, index) =>
            html`<article class="task-card ${index === 0 ? "selected" : ""}">
              ${taskCard({
                number: `0${index + 1}`,
                state: task.state,
                stateLabel: labels[task.state],
                actions: html`${iconAction({ label: say("复制 Prompt", "Copy prompt"), icon: "copy", disabled: isFirst, run: nothingToDo })}
                ${iconAction({ label: say("移除任务", "Remove"), icon: "x", run: nothingToDo })}`,
                field: html`<textarea placeholder=${say("输入这张图的 Prompt", "Describe this picture")} .value=${task.prompt} ?readonly=${task.state === "generating"}></textarea>`,
                error:
                  task.state === "failed"
                    ? say(
                        "内容审核未通过，请调整后重试。",
                        "The content check refused this prompt. Change it and try again.",
                      )
                    : undefined,
              })}
            </article>`,
        )}
      </div>`,
      html`${iconAction({ label: say("清空草稿", "Clear drafts"), icon: "eraser", disabled: isFirst, run: nothingToDo })}
      ${iconAction({ label: say("添加任务", "Add a task"), icon: "plus", run: nothingToDo })}`,
    )}
    ${
      isFirst
        ? ""
        : html`<div class="studio-section">
            ${inspirationStrip({
              title: say("香水静物", "Perfume still life"),
              detail: "GPT Image 2, Nano Banana 2",
              media: html`<img src=${picture("cases/perfume-still-life")} alt="" />`,
              actions: html`${iconAction({ label: say("来源", "Source"), icon: "external-link", run: nothingToDo })}
              ${iconAction({ label: say("返回此案例", "Back to this case"), icon: "arrow-back-up", run: nothingToDo })}`,
            })}
          </div>`
    }
    ${studioSection(
      say("参考图", "References"),
      html`<div class="reference-row">
        ${
          isFirst
            ? ""
            : ["cases/pears-in-oil", "characters/ACTOR_000004"].map((name, index) =>
                referenceTile({
                  name,
                  media: html`<img src=${picture(name)} alt="" />`,
                  role: html`<select aria-label="role"><option>${index ? say("人物", "Person") : say("风格", "Style")}</option></select>`,
                  remove: { label: say("移除", "Remove"), run: nothingToDo },
                }),
              )
        }
        ${addTile({
          label: say("添加参考图", "Add references"),
          hint: say("拖放、粘贴或选择，最多 8 张", "Drop, paste or choose up to 8"),
          pick: nothingToDo,
        })}
      </div>`,
      html`${isFirst ? "" : html`<small>2 / 8</small>`}
      ${iconAction({ label: say("角色库", "Characters"), icon: "users", run: nothingToDo })}
      ${iconAction({ label: say("我的收藏", "Favourites"), icon: "heart", run: nothingToDo })}`,
    )}`,
    setup: studioSection(
      say("输出设置", "Output"),
      html`${ratioChoice({ label: say("图片比例", "Ratio"), value: "4:3", ratios: ["1:1", "4:3", "3:4", "16:9", "9:16", "3:2", "2:3"], choose: nothingToDo })}
      ${settingGrid(html`${settingField(say("生图模型", "Model"), selectControl({ label: "model", value: "a", options: [{ value: "a", label: "GPT-Image2" }], choose: nothingToDo }))}
      ${settingField(say("分辨率", "Resolution"), selectControl({ label: "resolution", value: "a", options: [{ value: "a", label: "4K" }], choose: nothingToDo }))}`)}`,
    ),
    foot: generateFoot({
      status: isFirst ? "" : say("有 1 项未成功，可编辑后重试。", "1 failed. Edit it and try again."),
      tone: "warning",
      costNote: isFirst ? "" : say("基础预计费用，实际以账单为准", "Estimated base price; the bill decides"),
      button: {
        label: isFirst ? say("生成", "Generate") : say("生成 2 项", "Generate 2"),
        icon: "sparkles",
        disabled: isFirst,
        ...(isFirst ? {} : { price: "$0.16" }),
        run: nothingToDo,
      },
    }),
    stage: html`${stageHead(
      tabList({
        name: "results",
        label: "Results",
        value: "current",
        options: [
          { value: "current", label: say("本次结果", "Results") },
          { value: "history", label: say("历史记录", "History") },
        ],
        choose: nothingToDo,
      }),
    )}
    <div class="stage-body">${isFirst ? studioPlace({ icon: "photo-spark", title: say("结果会显示在这里。", "Results appear here."), text: say("写下第一个 Prompt，或从灵感库挑一个开始。", "Write a first prompt, or begin with one from the library.") }) : results(say, variant)}</div>`,
  });
}

/**
 * Called only when the variant is not "first". "one" and "two" give finished pictures alone;
 * whatever else arrives falls through to the mixed grid at the end.
 */
function results(say: Say, variant: string): unknown {
  // One template serves every finished frame. lit-html makes separate elements for each place
  // where it is used, so the frames do not share buttons.
  const actions = html`${iconAction({ label: say("保存副本", "Save a copy"), icon: "download", run: nothingToDo })}
  ${iconAction({ label: say("用作参考图", "Use as a reference"), icon: "photo-plus", run: nothingToDo })}
  ${iconAction({ label: say("重新生成", "Generate again"), icon: "refresh", run: nothingToDo })}
  ${iconAction({ label: say("一键入库", "Add to a library"), icon: "library-plus", menu: true, run: nothingToDo })}`;
  // The ratio is used three times, for the style of the outer article, for the frame inside it and
  // for the caption, so passing it once keeps them in agreement: "16:9" gives "4K · 16:9". The
  // name serves both to find the picture and as its alternative text.
  const finished = (name: string, ratio: string) =>
    html`<article class="result-frame" style=${resultFrameStyle(ratio)}>
      ${resultFrame({
        state: "completed",
        ratio,
        text: `4K · ${ratio}`,
        media: html`<button type="button" class="open" aria-label=${say("预览图片", "Preview")}>
          <img src=${picture(name)} alt=${name} @load=${fadeIn} />
        </button>`,
        actions,
        notes: html`<span>${say("已结算", "Charged")} $0.08</span>`,
      })}
    </article>`;
  if (variant === "one") return html`<div class="result-grid">${finished("cases/perfume-still-life", "3:4")}</div>`;
  // Two wide pictures of the same ratio, to see how a row of equal frames falls.
  if (variant === "two")
    return html`<div class="result-grid">${finished("cases/lighthouse-dusk", "16:9")}${finished("cases/neon-city", "16:9")}</div>`;
  // Mixes two finished frames of different ratios with one still generating and one that failed.
  // The start time is reckoned back from now, 34 seconds before this template is built, so the
  // frame looks as if it had been running for a while on each load. The failed frame has a retry
  // button in place of media and actions, and that button has no handler.
  return html`<div class="result-grid">
    ${finished("cases/perfume-still-life", "3:4")} ${finished("cases/pears-in-oil", "4:3")}
    <article class="result-frame" style=${resultFrameStyle("4:3")}>
      ${resultFrame({ state: "generating", ratio: "4:3", text: say("生成中", "Generating"), since: Date.now() - 34_000 })}
    </article>
    <article class="result-frame" style=${resultFrameStyle("3:4")}>
      ${resultFrame({
        state: "failed",
        ratio: "3:4",
        text: say("内容审核未通过，请调整后重试。", "The content check refused this prompt. Change it and try again."),
        retry: html`<button type="button" class="button small">${icon("refresh")}${say("重新生成", "Try again")}</button>`,
      })}
    </article>
  </div>`;
}
