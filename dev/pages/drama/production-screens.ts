/*
 * Builds six screens of the drama studio as lit-html templates, out of the studio's own components
 * and fixed sample content. Each entry of the exported record takes `say`, which picks one of two
 * languages for every text while the template is built, and returns the template for the caller to
 * render. Two entries reuse another screen: the drawer lies over the overview, and the tasks lie
 * over the results. No state is kept between calls, and the components that need a handler share a
 * single one.
 */
import { html } from "lit-html";
import { selectControl } from "../../../page/controls/choice.ts";
import { icon } from "../../../page/controls/icon.ts";
import { tabList } from "../../../page/controls/panels/tabs.ts";
import { dramaAction } from "../../../page/features/drama/look/action.ts";
import { dramaField } from "../../../page/features/drama/look/canvas.ts";
import { drawer, overviewRow, overviewSection } from "../../../page/features/drama/look/overview.ts";
import { imageNode, takeRow } from "../../../page/features/drama/look/production.ts";
import { dramaHead, dramaNote } from "../../../page/features/drama/look/screen.ts";
import { shotFrame, shotState } from "../../../page/features/drama/look/shot-frame.ts";
import { pictureCard } from "../../../page/features/prompt-studio/look/picture-card.ts";
import { factRows } from "../../../page/features/prompt-studio/look/rows.ts";
import { iconAction } from "../../../page/features/prompt-studio/look/task-card.ts";
import { picture } from "../studio/pictures.ts";
import type { Say } from "./main.ts";
import { image, nothingToDo, shots } from "./sample.ts";

/**
 * The components ask for a handler, and all of them get this one. The name matches their property,
 * so `run` can be passed in shorthand.
 */
const run = nothingToDo;
/**
 * The same handler again, under the name that selects and tab lists expect.
 */
const choose = run;
/**
 * One text serves as label, value and only option. The value therefore matches an option, and
 * `select("9:16")` shows 9:16 as chosen.
 */
const select = (label: string) => selectControl({ label, value: label, options: [{ value: label, label }], choose });

/**
 * Draws both the plain overview and the one under a drawer. `layer` goes in last, inside the
 * overlay and after the content; left out, it is undefined, which lit-html renders as nothing.
 */
function overview(say: Say, layer?: unknown): unknown {
  // A picture in the studio's frame with a caption below it. The storyboard passes an empty
  // caption, which leaves the `figcaption` in place but without text.
  const figure = (name: string, caption: string) =>
    html`<figure><span class="drama-frame">${shotFrame({ media: image(name) })}</span><figcaption>${caption}</figcaption></figure>`;
  // Without a `name` the `&&` yields undefined, and the row has no picture. With one, the caption
  // is the same for every row, so a row that needs another caption, tags or an action calls
  // `overviewRow` itself, as the storyboard does.
  const row = (title: string, text: string, name?: string) =>
    html`<div class="drama-entry-row">${overviewRow({ title, text, pictures: name && figure(name, say("已采用 · 镜头 01、02", "In shots 01, 02")) })}</div>`;
  // The hint of a section in its ordinary state. The sections that are being written or have
  // failed pass a text of their own in its place.
  const hint = say("查看详情 ↗", "Details ↗");
  // For the four short sections at the end. `text` becomes the title of the section's single row,
  // above a sentence that is the same in all four; `note` is optional and just the first of them
  // has one.
  const small = (title: string, text: string, note = "") =>
    html`<article class="drama-section small" tabindex="0">${overviewSection({ title, hint, rows: row(text, say("低饱和，冷色自然光，保留暗部层次。", "Muted colours, cold natural light, detail in the shadows.")), note })}</article>`;
  // The sections are put in different states on purpose of comparison: the characters are busy,
  // which takes both `aria-busy` and their own hint, and the places have failed, which takes
  // `hasFailed`. The others are at rest. `tabindex="0"` lets the keyboard reach an article, which
  // can't take focus by itself. A shot's number is its index plus one behind a fixed zero, so
  // index 0 reads 01, and the pattern holds for up to nine shots.
  return html`<section class="drama-overlay">
    <header class="drama-head">
      ${dramaHead({
        back: { label: say("返回", "Back"), run },
        title: say("创作总览", "Overview"),
        detail: say("有未保存的补充说明 · 点击“保存到项目”确认保存。", "Unsaved notes"),
        tools: html`${dramaAction({ label: say("保存到项目", "Save"), icon: "device-floppy", run })}
        ${dramaAction({ label: say("保存并生成镜头", "Save and make the shots"), icon: "player-play", kind: "primary", run })}`,
      })}
    </header>
    <div class="drama-overview">
      <article class="drama-section" tabindex="0">${overviewSection({ title: say("项目与故事", "Project and story"), hint, rows: row(say("灯塔来信", "A letter from the lighthouse"), say("守灯人收到一封三十年前的信，决定去城里找到写信的人。", "A keeper receives a letter thirty years late.")) })}</article>
      <article class="drama-section" tabindex="0" aria-busy="true">${overviewSection({ title: say("角色与风格", "Characters and style"), hint: say("AI 补充中…", "The assistant writes…"), rows: html`${row(say("守灯人", "The keeper"), say("主角\n白须，深蓝外套，旧皮帽", "Lead\nWhite beard, dark blue coat"), "characters/ACTOR_000004")}${row(say("写信的人", "The writer"), say("配角\n红围巾", "Supporting\nRed scarf"), "characters/ACTOR_000004")}` })}</article>
      <article class="drama-section" tabindex="0">${overviewSection({ title: say("环境与场景", "Places and scenes"), hint: say("补充失败 · 可重试", "Failed. Try again"), hasFailed: true, rows: row(say("灯塔", "Lighthouse"), say("海边孤塔，晨昏光线，潮湿木门", "Alone by the sea, at dawn and dusk"), "cases/lighthouse-dusk") })}</article>
      <article class="drama-section wide" tabindex="0">
        ${overviewSection({
          title: say("故事板", "Storyboard"),
          hint,
          rows: shots(say).map(
            (shot, index) =>
              html`<div class="drama-entry-row">${overviewRow({ title: say(`镜头 0${index + 1} · 5 秒 · H3`, `Shot 0${index + 1} · 5 s · H3`), text: shot.text, pictures: figure(shot.picture, ""), tags: [say("首帧 · 灯塔", "First frame · lighthouse")], action: dramaAction({ label: say("调整镜头", "Adjust"), run }) })}</div>`,
          ),
        })}
      </article>
      ${small(say("灯光与色彩", "Light and colour"), say("统一色调", "One palette"), say("清晨偏蓝，夜晚霓虹。", "Blue at dawn, neon at night."))}
      ${small(say("情绪与关键词", "Mood"), say("孤独 · 期待", "Alone, hopeful"))}
      ${small(say("声音与音乐", "Sound and music"), say("音频待制作", "Not made yet"))} ${small(say("摄影与运镜", "Camera"), say("镜头 1", "Shot 1"))}
    </div>
    ${layer}
  </section>`;
}

/**
 * Made to be passed to `overview` as its layer, so it brings its own wrapper but no screen beneath
 * it. The scrim is a button with a label for screen readers and has no handler here. The array
 * `[0, 1]` is just a count: its values aren't read, and the same entry is drawn twice.
 */
const sectionDrawer = (say: Say) =>
  html`<div class="drama-drawer-layer">
    <button type="button" class="scrim" aria-label=${say("关闭区块预览", "Close")}></button>
    <section class="drama-drawer">
      ${drawer({
        context: say("《灯塔来信》 / 区块预览", "A letter from the lighthouse"),
        title: say("角色与风格", "Characters and style"),
        close: { label: say("关闭区块预览", "Close"), run },
        body: html`<div class="drama-entries">
            ${[0, 1].map(
              () =>
                html`<div class="drama-entry-row">${overviewRow({ title: say("守灯人", "The keeper"), text: say("主角\n白须，深蓝外套，旧皮帽", "Lead\nWhite beard, dark blue coat"), pictures: html`<figure><span class="drama-frame">${shotFrame({ media: image("characters/ACTOR_000004") })}</span><figcaption>${say("已采用 · 镜头 01", "In shot 01")}</figcaption></figure>` })}</div>`,
            )}
          </div>
          ${dramaField(say("补充说明", "Notes"), html`<textarea class="input" rows="5" placeholder=${say("写下大致想法，或留空让 AI 补充…", "Write an idea, or leave it to the assistant…")}></textarea>`)}
          <div class="drama-buttons">${dramaAction({ label: say("AI 补充", "Let the assistant write"), icon: "sparkles", run })}<span class="drama-note">${say("只补充当前模块", "This section only")}</span></div>`,
        foot: html`<p>${say("来自 角色与场景", "From characters and scenes")}</p>${dramaAction({ label: say("完成查看", "Done"), kind: "primary", run })}`,
      })}
    </section>
  </div>`;

/**
 * Shows one image node in each of three states, told apart by the index. Node 0 is finished and
 * has a picture. Node 1 is being made: its frame is busy and its button for making is disabled.
 * Node 2 is a draft, with a text in the place of the picture. State, frame and button each test
 * the index for themselves, so a change to the order of the names has to be followed in all of
 * them.
 */
function imageCanvas(say: Say): unknown {
  // The nodes stand at fixed places on the stage, 348 pixels apart: 28, 376 and 724 from the left.
  // A fourth would start at 1,072, at the very edge of the 1,080 pixels, so the stage would have
  // to grow with it. In the choice of state, index 1 is tested first; after that a plain test of
  // the index parts 2 from 0. The zoom of 100% is written text and isn't derived from the stage.
  return html`<section class="drama-overlay">
    <header class="drama-head">
      ${dramaHead({
        back: { label: say("返回当前镜头", "Back to the shot"), run },
        title: say("图片画布", "Image canvas"),
        detail: say("已保存", "Saved"),
        tools: html`${dramaAction({ label: say("添加图片", "Add a picture"), icon: "photo-plus", kind: "quiet", run })}
        ${dramaAction({ label: say("创作总览", "Overview"), icon: "layout-board", kind: "quiet", run })}
        ${dramaAction({ label: say("保存画布", "Save"), icon: "device-floppy", run })}`,
      })}
    </header>
    <section class="drama-pro-board">
      <div class="drama-canvas-viewport"><div class="drama-canvas-extent"><div class="drama-canvas-stage" style="width: 1080px; height: 800px">
        ${[say("主体参考", "Subject"), say("场景背景", "Background"), say("首尾帧参考", "First frame")].map(
          (name, index) =>
            html`<article class="drama-pro-node drama-image-node" style="left: ${28 + index * 348}px; top: 28px">
              ${imageNode({
                name: html`<input .value=${name} aria-label="name" />`,
                state:
                  index === 1
                    ? shotState(say("生成中", "In the making"), "progress")
                    : index
                      ? shotState(say("草稿", "Draft"), "neutral")
                      : shotState(say("已完成", "Done"), "success"),
                tools: dramaAction({ label: say("移除", "Remove"), icon: "x", iconOnly: true, run }),
                frame: {
                  media: index ? undefined : image("characters/ACTOR_000004"),
                  busy: index === 1,
                  empty: index === 2 ? say("描述后生成", "Describe it") : undefined,
                },
                prompt: html`<textarea .value=${say("短发女孩，黄色雨衣，温柔但坚定，清晰的人物设定图。", "A girl with short hair in a yellow raincoat, gentle but firm.")}></textarea>`,
                references: html`<details class="disclosure"><summary>${icon("chevron-right")}${say("参考图片 · 1", "References · 1")}</summary><div class="references"><label><input type="checkbox" checked />${say("灯塔", "Lighthouse")}</label></div></details>`,
                settings: html`<div class="drama-triple">${select("GPT-Image2")}${select("9:16")}${select("4K")}</div>`,
                hint: say("4K 图片 · 生成后显示实际像素尺寸", "4K"),
                actions: html`${dramaAction({ label: say("从灵感库选取", "Ideas"), icon: "bulb", kind: "quiet", run })}${dramaAction({ label: say("生成图片", "Make"), icon: "sparkles", disabled: index === 1, run })}`,
              })}
            </article>`,
        )}
      </div></div></div>
      <div class="drama-canvas-zoom">${dramaAction({ label: "-", icon: "minus", iconOnly: true, run })}<output>100%</output>${dramaAction({ label: "+", icon: "plus", iconOnly: true, run })}</div>
    </section>
    <footer class="drama-foot">
      <p>${say("用于镜头 01", "For shot 01")}</p>
      <div class="drama-buttons">${select(say("主体参考", "Subject"))}</div><div class="drama-buttons">${select(say("首帧", "First frame"))}</div>
      ${dramaAction({ label: say("使用图片", "Use the picture"), kind: "primary", large: true, run })}
    </footer>
  </section>`;
}

/**
 * The shots with their takes on one side, the finished film and its facts on the other. It also
 * serves as the ground of `tasks`, so a change here shows on both screens.
 */
function results(say: Say): unknown {
  // `--ratio` is set on the list, where the frames of the rows can inherit it. The film's frame
  // stands outside that list and needs its own. 16 / 9 is worked out in JavaScript, so the style
  // gets a plain number of about 1.78. The facts are written out: 3 / 3 shots and 15 seconds,
  // which is three times the 5 seconds shown on each row. They don't follow the sample shots and
  // have to be changed along with them. A text area gets its text through `.value`, as a property.
  return html`<div class="drama-studio">
    <header class="drama-head">${dramaHead({ back: { label: say("返回画布", "Back to the canvas"), run }, title: say("灯塔来信 · 本集镜头", "A letter from the lighthouse · shots"), detail: say("成片已保存", "Film saved") })}</header>
    <div class="drama-results">
      <div class="drama-body" style="--ratio: ${16 / 9}">
        ${shots(say).map(
          (shot, index) =>
            html`<article class="drama-take-row">
              ${takeRow({
                frame: { media: image(shot.picture), slate: `0${index + 1} · 5s` },
                takes: select(say("第 2 条 · 今天 14:20", "Take 2 · today 14:20")),
                title: say(`镜头 ${index + 1}`, `Shot ${index + 1}`),
                state: shotState(say("已完成", "Done"), "success"),
                tools: html`${dramaAction({ label: say("预览", "Play"), icon: "player-play", iconOnly: true, run })}${dramaAction({ label: say("重新生成", "Make again"), icon: "refresh", iconOnly: true, run })}`,
                fields: html`<textarea class="drama-text" .value=${shot.text}></textarea>
                  <input class="drama-text" placeholder=${say("对白或字幕（选填）", "Dialogue or subtitle")} />
                  <div class="drama-line-choices"><select><option>${say("5 秒", "5 s")}</option></select><select><option>H3</option></select><select><option>${say("电影感", "Cinematic")}</option></select></div>`,
                references: html`<label><input type="checkbox" checked />${say("守灯人", "The keeper")}</label><label><input type="checkbox" />${say("灯塔", "Lighthouse")}</label>`,
              })}
            </article>`,
        )}
      </div>
      <aside>
        <div class="drama-frame" style="--ratio: ${16 / 9}">${shotFrame({ media: image("cases/lighthouse-dusk") })}</div>
        ${dramaField(say("项目名称", "Name"), html`<input class="input" .value=${say("灯塔来信", "A letter from the lighthouse")} />`)}
        ${dramaField(say("故事", "Story"), html`<textarea class="input" rows="3"></textarea>`)} ${dramaField(say("画面比例", "Ratio"), select("16:9"))}
        ${factRows([
          [say("镜头", "Shots"), "3 / 3"],
          [say("总时长", "Length"), say("15 秒", "15 s")],
        ])}
        ${dramaAction({ label: say("导出成片与字幕", "Export film and subtitles"), icon: "movie", kind: "primary", large: true, run })}
        ${dramaNote(say("正在准备合成工具并导出成片…", "Putting the film together…"), "progress")}
      </aside>
    </div>
  </div>`;
}

/**
 * The drawer follows the results as a sibling, whereas the overview takes its drawer inside, so
 * `results` needs no parameter for it. Both episodes have the same content, but `?open` sets the
 * attribute for episode 1 alone, which shows the history once unfolded and once folded. The
 * progress bar's 2 of 3 repeats the text beside the title. On the filter chips lit-html writes the
 * comparison out as "true" or "false", which is what `aria-pressed` needs: leaving the attribute
 * out would mean a button that can't be pressed.
 */
const tasks = (say: Say) =>
  html`${results(say)}
    <div class="drama-drawer-layer">
      <button type="button" class="scrim"></button>
      <section class="drama-drawer">
        ${drawer({
          title: say("任务中心", "Tasks"),
          close: { label: say("关闭", "Close"), run },
          body: html`<div>
              ${[1, 2].map(
                (episode) =>
                  html`<section class="drama-task">
                    <div class="name"><b>${say(`灯塔来信 / 第 ${episode} 集`, `A letter from the lighthouse / Episode ${episode}`)}</b><small>${say("2 / 3 · 生成中", "2 / 3 in the making")}</small></div>
                    ${dramaAction({ label: say("查看镜头", "Shots"), run })}
                    <progress class="progress" max="3" value="2"></progress>
                    <details class="disclosure" ?open=${episode === 1}>
                      <summary>${icon("chevron-right")}${say("生成记录", "History")}</summary>
                      <div class="drama-task-history-item"><span>01 · ${say("已完成", "Done")}</span>${dramaAction({ label: say("预览", "Play"), kind: "quiet", run })}</div>
                      <div class="drama-task-history-item"><span>02 · ${say("失败 · 内容审核不通过。", "Failed")}</span></div>
                    </details>
                  </section>`,
              )}
            </div>
            <section class="drama-group">
              <header><h3>${say("生成日志", "Logs")}</h3></header>
              <div class="filter-chips">${[say("全部", "All"), say("视频", "Videos"), say("图片", "Pictures")].map((name, index) => html`<button type="button" class="filter-chip" aria-pressed=${index === 0}>${name}</button>`)}</div>
              <div>
                ${[0, 1].map(
                  () =>
                    html`<div class="drama-generation-log-row"><span><b>${say("镜头 02 视频", "Shot 02, video")}</b><span>${say("灯塔来信 / 第 1 集 · 已完成 · 14:20", "Episode 1 · done · 14:20")}</span><span class="error"></span></span>${dramaAction({ label: say("查看日志", "Log"), kind: "quiet", run })}</div>`,
                )}
              </div>
            </section>`,
        })}
      </section>
    </div>`;

/**
 * The library with its filters, a grid of cards and the details of one asset. Scope and kind are
 * chosen by different controls, a tab list and a group of chips, and in both the first choice is
 * the active one.
 */
function assets(say: Say): unknown {
  // The first card is marked by `aria-current` and is the one that the details beside the grid
  // describe, so both use the same picture; change one and the other has to follow. Its index also
  // makes it the character, while the rest are labelled as scenes. The chips count down from 6 by
  // their index: 6, 5, 4. TypeScript types the pairs of icon and label as plain arrays, whose
  // items may be undefined under strict index checks, hence the `!` on `glyph`; each pair does
  // have both.
  return html`<section class="drama-overlay"><section class="drama-assets">
    <header class="view-head drama-assets-head">
      ${dramaAction({ label: say("返回", "Back"), icon: "arrow-left", kind: "quiet", run })}
      <h2>${say("素材库", "Assets")}</h2><p>${say("2 项素材已加入当前项目", "2 in this project")}</p>
      <input type="search" class="input" placeholder=${say("搜索素材", "Search")} />
      ${dramaAction({ label: say("上传素材", "Upload"), icon: "upload", kind: "primary", large: true, run })}
    </header>
    <div class="drama-assets-filters">
      ${tabList({
        name: "scope",
        label: "scope",
        value: "library",
        options: [
          { value: "library", label: say("全部素材", "Library") },
          { value: "project", label: say("当前项目", "This project") },
        ],
        choose,
      })}
      <div role="group">${[say("全部", "All"), say("角色", "Characters"), say("场景", "Scenes")].map((name, index) => html`<button type="button" class="filter-chip" aria-pressed=${index === 0}>${name}<small>${6 - index}</small></button>`)}</div>
      <p>${say("6 项素材", "6 assets")}</p>
    </div>
    <div class="drama-assets-body">
      <div class="drama-assets-grid">
        ${[
          "characters/ACTOR_000004",
          "cases/lighthouse-dusk",
          "cases/neon-city",
          "cases/pears-in-oil",
          "cases/perfume-still-life",
        ].map(
          (name, index) =>
            html`<article class="picture-card" aria-current=${index === 0}>${pictureCard({ media: html`<img src=${picture(name)} alt="" />`, openLabel: name, open: run, kicker: index ? say("场景", "Scene") : say("角色", "Character"), title: say("守灯人", "The keeper"), actions: iconAction({ label: say("添加到当前项目", "Add"), icon: "plus", run }) })}</article>`,
        )}
      </div>
      <aside class="drama-assets-detail">
        <div class="drama-assets-picture">${image("characters/ACTOR_000004")}</div>
        <h3>${say("守灯人", "The keeper")}</h3><p>${say("角色", "Character")}</p>
        <div class="drama-assets-actions">
          ${[
            ["check", say("已加入项目", "In the project")],
            ["folder", say("文件位置", "Show the file")],
            ["id", say("角色 / 场景设定", "Settings")],
            ["trash", say("删除", "Delete")],
          ].map(([glyph, label]) => html`<button type="button" class="button quiet">${icon(glyph!)}${label}</button>`)}
        </div>
        <section><h4>${say("使用此素材的项目", "Used in")}</h4><p>${say("1 个项目", "1 project")}</p>${select(say("选择项目并打开…", "Open a project…"))}</section>
      </aside>
    </div>
  </section></section>`;
}

/**
 * The keys are what `?screen=` names, so renaming one changes the address of its screen. They are
 * merged with those of the other screen groups and must not repeat one of them. The functions in
 * shorthand already take `say` alone and need no wrapper.
 */
export const productionScreens = {
  // Wrapped so that the entry takes `say` and nothing else; the second parameter of `overview`
  // stays a matter of this module.
  overview: (say: Say) => overview(say),
  // The drawer gets the same `say` as the screen beneath it, so both are in one language.
  drawer: (say: Say) => overview(say, sectionDrawer(say)),
  "image-canvas": imageCanvas,
  results,
  tasks,
  assets,
};
