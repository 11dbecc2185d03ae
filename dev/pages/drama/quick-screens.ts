/*
 * Draws the screens of a short film made in one go, again as lit-html templates over sample
 * content: choosing a way of working, writing the idea, checking the shots, waiting, and viewing
 * the result. The exported table hands out the builders, and each returns a complete screen by
 * itself, with no wrapper in common. What the later three share is heading, and they go through
 * the same shots list, so a shot keeps its picture and number from one screen to the next. No
 * state passes between screens; progress and results are fixed values in the markup.
 */
import { html } from "lit-html";
import { icon } from "../../../page/controls/icon.ts";
import { dramaAction } from "../../../page/features/drama/look/action.ts";
import { referenceChip } from "../../../page/features/drama/look/chips.ts";
import { dramaHeading, dramaNote } from "../../../page/features/drama/look/screen.ts";
import { filmCard, shotCard, shotFrame, shotState } from "../../../page/features/drama/look/shot-frame.ts";
import { picture } from "../studio/pictures.ts";
import type { Say } from "./main.ts";
import { image, nothingToDo, shots, thumb } from "./sample.ts";

/**
 * Named run to fit the shorthand in the dramaAction options; the plain button elements on these
 * screens have no handler.
 */
const run = nothingToDo;

/**
 * Offers the two ways of working side by side. Its buttons carry no click binding and can be told
 * apart by their data-drama-entry-mode attribute.
 */
function entry(say: Say): unknown {
  // The mode is written twice, as the data attribute and as a class on the pictogram, so renaming
  // one value affects both selectors. Icons are drawn in array order, arrows included, which makes
  // the array a small picture sequence. That picture is hidden from assistive technology, as the
  // title and line already carry the meaning.
  const way = (mode: string, icons: string[], title: string, line: string) =>
    html`<button type="button" class="drama-entry-way" data-drama-entry-mode=${mode}>
      <span class="pictogram ${mode}" aria-hidden="true">${icons.map((name) => icon(name))}</span>
      <b>${title}</b><span>${line}</span><span class="corner">${icon("arrow-up-right")}</span>
    </button>`;
  // The first array reads as pencil, arrow, columns, arrow, movie: five icons for three steps. The
  // second has no arrows and repeats movie three times, so names in the list may occur more than
  // once.
  return html`<section class="drama-entry">
    <div class="drama-entry-ways">
      ${way("quick", ["pencil", "arrow-right", "layout-columns", "arrow-right", "movie"], say("快速制作", "Quick film"), say("一句话，自动成片", "One sentence becomes a film"))}
      ${way("professional", ["photo", "user", "movie", "movie", "movie"], say("专业制作", "Professional"), say("画布编排，多集创作", "A canvas, shots and episodes"))}
    </div>
  </section>`;
}

/**
 * Combines the composer for a new idea with a list of earlier films. The story field starts empty
 * and shows its example only as a placeholder, so that text is not a value that could be read
 * back.
 */
function home(say: Say): unknown {
  // The film cards reuse the shots as stand-alone films with the same title, and their length is
  // (index + 1) * 15, so the first three read 15, 30 and 45 seconds. The draft card is added after
  // the loop and passes an icon where the others pass media, so it appears even when the list is
  // empty.
  return html`<main class="drama-quick-host">
    <section class="drama-quick-home">
      <div class="drama-quick-start">
        <h1>${say("你想拍什么？", "What do you want to film?")}</h1>
        <div class="drama-composer">
          <textarea placeholder=${say("写下一句话的故事。比如：一位警长从空荡的医院醒来，决定出去寻找家人。", "Write the story in one sentence.")}></textarea>
          <div class="references">
            <button type="button" class="drama-chip">${referenceChip(say("守灯人", "The keeper"), image("characters/ACTOR_000004"))}</button>
            ${dramaAction({ label: say("角色", "Character"), icon: "user", kind: "quiet", run })}
            ${dramaAction({ label: say("场景", "Scene"), icon: "photo", kind: "quiet", run })}
          </div>
          <footer>
            <select aria-label="ratio"><option>${say("竖屏 9:16", "Portrait 9:16")}</option></select>
            <span class="spec">${say("15 秒 · H3", "15 s · H3")}</span>
            ${dramaAction({ label: say("更多设置", "More settings"), icon: "dots", iconOnly: true, run })}
            ${dramaAction({ label: say("开始制作", "Begin"), icon: "arrow-right", kind: "primary", leads: true, large: true, run })}
          </footer>
        </div>
        <div class="below">
          <span>${say("草稿已保存", "Draft saved")}</span>
          ${dramaAction({ label: say("医院苏醒", "Awake in hospital"), icon: "arrow-up-right", kind: "quiet", leads: true, run })}
        </div>
      </div>
      <section class="drama-group">
        <header><h2>${say("我的短剧", "My films")}</h2>${dramaAction({ label: say("查看全部", "Show all"), kind: "quiet", run })}</header>
        <div class="drama-films">
          ${shots(say).map(
            (shot, index) =>
              html`<button type="button" class="drama-film">
                ${filmCard({ media: image(shot.picture), title: say("灯塔来信", "A letter from the lighthouse"), detail: `${(index + 1) * 15} ${say("秒", "s")}` })}
              </button>`,
          )}
          <button type="button" class="drama-film">${filmCard({ icon: "file-text", title: say("未命名短剧", "Untitled"), detail: say("草稿", "Draft") })}</button>
        </div>
      </section>
    </section>
  </main>`;
}

/**
 * Title row shared by review, progress and delivered, so an edit here shows on all of them. The
 * length, ratio and shot count are literal text and are not derived from shots or from the ratio
 * given to delivered.
 */
const heading = (say: Say) =>
  html`<header class="drama-heading">
    ${dramaHeading({
      title: say("灯塔来信", "A letter from the lighthouse"),
      beside: dramaAction({ label: say("修改短剧名称", "Rename"), icon: "pencil", iconOnly: true, run }),
      detail: say("15 秒 · 16:9 · 3 个镜头", "15 s · 16:9 · 3 shots"),
      tools: html`${dramaAction({ label: say("再做一条", "New film"), icon: "plus", kind: "quiet", run })}
      ${dramaAction({ label: say("删除项目", "Delete"), icon: "trash", iconOnly: true, run })}`,
    })}
  </header>`;

/**
 * Takes the same say pair as the other texts but is placed by review alone, between the heading
 * and the shots.
 */
const story = (say: Say) =>
  html`<p class="drama-story">${say("守灯人收到一封三十年前的信，决定去城里找到写信的人。", "A lighthouse keeper receives a letter thirty years late and goes to find the one who wrote it.")}</p>`;

/**
 * Shows each shot before anything is made, with its references and an edit action, and ends in the
 * confirming footer. The counts in that footer are literal, so a change in the number of samples
 * has to be repeated there.
 */
function review(say: Say): unknown {
  // The custom property --ratio is set once on the list and inherited by the cards, here as 16 /
  // 9, about 1.778. The slate puts a literal 0 before index + 1, so index 1 gives 02; this holds
  // for nine shots, and a tenth would read 010.
  return html`<main class="drama-quick-host">
    <section class="drama-quick-review">
      ${heading(say)} ${story(say)}
      <div class="drama-shots" style="--ratio: ${16 / 9}">
        ${shots(say).map(
          (shot, index) =>
            html`<article class="drama-shot">
              ${shotCard({
                media: image(shot.picture),
                slate: `0${index + 1} · 5s`,
                title: say(`镜头 ${index + 1}`, `Shot ${index + 1}`),
                text: shot.text,
                references: html`${thumb(shot.picture)}${thumb("characters/ACTOR_000004")}`,
                referenceNote: say("已采用参考", "With references"),
                actions: dramaAction({ label: say("修改", "Edit"), icon: "pencil", kind: "quiet", run }),
              })}
            </article>`,
        )}
      </div>
      <footer class="drama-next">
        <p><b>${say("生成完整短剧", "Make the whole film")}</b><small>${say("3 个镜头 · 3 个待生成镜头", "3 shots, 3 to make")}</small></p>
        ${dramaAction({ label: say("修改想法或素材", "Change the idea"), icon: "arrow-left", kind: "quiet", large: true, run })}
        ${dramaAction({ label: say("确认生成 · 3 个镜头", "Make 3 shots"), kind: "primary", large: true, run })}
      </footer>
    </section>
  </main>`;
}

/**
 * Shows one shot finished, one in work and one to be retried, so that the three kinds of card can
 * be seen together.
 */
function progress(say: Say): unknown {
  // Matched to the shots by position, so the order matters: index 1 must stay the progress entry,
  // because the card below uses the same index for its busy flag and leaves out its picture. A
  // shot past the third would receive undefined as its state.
  const states = [
    shotState(say("已完成", "Done"), "success"),
    shotState(say("正在生成", "In the making"), "progress"),
    shotState(say("待重试", "Try again"), "danger"),
  ];
  // The bar stands at 1 of 4, a quarter full, whatever the cards show. For the busy card media is
  // undefined, while its title, text and slate are filled in like those of the others.
  return html`<main class="drama-quick-host">
    <section class="drama-quick-progress">
      ${heading(say)}
      <div class="drama-progress">
        <h2>${say("正在生成你的短剧", "Making your film")}</h2>
        <progress class="progress" max="4" value="1"></progress>
        ${dramaNote(say("完成后会通知你，可以先制作下一条。", "You will be told when it is done."))}
      </div>
      <div class="drama-shots" style="--ratio: ${16 / 9}">
        ${shots(say).map(
          (shot, index) =>
            html`<article class="drama-shot">
              ${shotCard({
                media: index === 1 ? undefined : image(shot.picture),
                slate: `0${index + 1} · 5s`,
                busy: index === 1,
                title: say(`镜头 ${index + 1}`, `Shot ${index + 1}`),
                text: shot.text,
                state: states[index],
                referenceNote: say("根据故事生成", "From the story"),
              })}
            </article>`,
        )}
      </div>
    </section>
  </main>`;
}

/**
 * Shows the finished film with its clips, facts, files and next steps. The ratio is width divided
 * by height and reaches only the film's own place through --ratio; left out, it is 16 / 9.
 */
function delivered(say: Say, ratio = 16 / 9): unknown {
  // Local to this screen and separate from the helper of the same name in entry: it takes two
  // texts, with no mode or icons.
  const way = (title: string, line: string) =>
    html`<button type="button" class="drama-way"><b>${title}</b><small>${line}</small>${icon("arrow-right")}</button>`;
  // The poster attribute needs a plain value, hence picture, while image results are placed as
  // content inside the clip frames. There the play icon follows the image in one template, so both
  // arrive in the frame as a single media value.
  return html`<main class="drama-quick-host">
    <section class="drama-quick-delivered">
      ${heading(say)}
      <div class="drama-screening">
        <div class="stage">
          <div class="drama-film-place" style="--ratio: ${ratio}">
            <video controls poster=${picture("cases/lighthouse-dusk")}></video>
            ${dramaAction({ label: say("放大成片", "Enlarge"), icon: "maximize", iconOnly: true, run })}
          </div>
          <div class="drama-clips">
            ${shots(say).map(
              (shot, index) =>
                html`<button type="button" class="drama-clip">
                  <span class="drama-frame">${shotFrame({ media: html`${image(shot.picture)}${icon("player-play")}` })}</span>
                  <span>${say(`镜头 ${index + 1} · 5 秒`, `Shot ${index + 1} · 5 s`)}</span>
                </button>`,
            )}
          </div>
        </div>
        <aside>
          <div class="facts">
            <p class="drama-done">${icon("circle-check")}${say("成片已保存", "Film saved")}</p>
            <h2>${say("15 秒", "15 s")}</h2>
            <p>${say("16:9 · H3 · 三个镜头", "16:9 · H3 · three shots")}</p>
            <p>${say("MP4 成片 / SRT 字幕 / 项目清单", "MP4 film, SRT subtitles, project list")}</p>
          </div>
          <div class="files">
            ${dramaAction({ label: say("保存成片", "Save the film"), icon: "download", kind: "primary", large: true, run })}
            <div class="drama-buttons">
              ${dramaAction({ label: say("查看字幕", "Subtitles"), icon: "file-text", run })}
              ${dramaAction({ label: say("交付文件夹", "Folder"), icon: "folder", run })}
            </div>
          </div>
          <div class="drama-ways">
            ${way(say("制作下一集", "Next episode"), say("沿用角色 · 进入专业制作", "With the same characters"))}
            ${way(say("扩写本集", "Go on with this one"), say("在已有镜头后继续剧情", "More shots after these"))}
            ${way(say("精修镜头", "Refine the shots"), say("带着现有结果进入画布", "Take the film to the canvas"))}
          </div>
        </aside>
      </div>
    </section>
  </main>`;
}

/**
 * Most entries are the builders themselves, so a caller's further arguments go straight through: a
 * second argument to delivered would be taken as its ratio. Call them with say alone.
 */
export const quickScreens = {
  entry,
  home,
  review,
  progress,
  delivered,
  // Same screen with a portrait film place, 9 / 16 or 0.5625; the wrapper fixes the ratio so that
  // this entry also needs nothing but say.
  upright: (say: Say) => delivered(say, 9 / 16),
};
