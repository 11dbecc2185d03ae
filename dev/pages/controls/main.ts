// Shows every control in both themes, to be looked at.
import { html, render } from "lit-html";
import { segmentedChoice, switchControl } from "../../../page/controls/choice.ts";
import { emptyState } from "../../../page/controls/content/empty-state.ts";
import { askInDialog } from "../../../page/controls/floating/dialog.ts";
import { openMenu } from "../../../page/controls/floating/menu.ts";
import { showToast } from "../../../page/controls/floating/toasts.ts";
import { installTooltips } from "../../../page/controls/floating/tooltips.ts";

installTooltips();
/**
 * Each name completes a custom property of the style sheet: `window` is painted with
 * `--surface-window`. A name without such a property leaves its swatch without a background.
 */
const surfaces = ["window", "sidebar", "raised", "sunken"];
/**
 * These are whole property names, unlike the surfaces. Every tone is written on every surface,
 * four times seven samples for each section, so that a tone which is hard to read on one of them
 * shows up.
 */
const tones = ["text", "text-muted", "text-faint", "accent", "positive", "warning", "danger"];

// The sections stand in the page's HTML and each is filled with the same controls. What differs is
// the section's `data-theme`, which is also read below to give the theme choice a label of its own
// in each section.
for (const section of document.querySelectorAll("section")) {
  // The menu is given `currentTarget`, the button that listens, because `target` could be the icon
  // inside it. `ask` is declared further down, which works because this function runs on a click,
  // after both constants are set.
  const menu = (event: Event) =>
    openMenu(event.currentTarget as Element, [
      { label: "重命名", icon: "ri-edit-line", shortcut: "F2", choose: () => showToast("已重命名", "positive") },
      { label: "在文件夹中显示", icon: "ri-folder-open-line", choose: () => showToast("找不到文件夹", "danger") },
      "separator",
      { label: "删除线程", icon: "ri-delete-bin-line", danger: true, choose: ask },
    ]);
  // The answer is dropped by both callers, the menu entry and the button, so either choice just
  // ends the question and nothing is deleted.
  const ask = () =>
    askInDialog({
      title: "删除“季度报告”？",
      text: "线程和它的记录会被删除，工作区里的文件会留下。",
      actions: [
        { answer: "keep", label: "取消" },
        { answer: "delete", label: "删除", danger: true },
      ],
    });
  // Menu, dialog and toast need a click to appear, so a menu and a toast are also written out as
  // plain markup with the class `still`, to be compared without one. Their markup is a copy and
  // has to be kept in step with the real controls by hand. The first progress bar has a value and
  // the second has none, which HTML treats as progress of unknown length. The callbacks of the
  // choice, the switches and the empty state do nothing.
  render(
    html`
      <div class="row">
        ${surfaces.map(
          (name) =>
            html`<div class="swatch" style="background: var(--surface-${name})">
              ${name}${tones.map((tone) => html`<div style="color: var(--${tone})">${tone}</div>`)}
            </div>`,
        )}
      </div>
      <div class="row">
        <button class="button primary">开始</button>
        <button class="button">打开文件夹</button>
        <button class="button quiet">稍后</button>
        <button class="button danger">删除</button>
        <button class="button" disabled>不可用</button>
        <button class="button" aria-busy="true">正在连接</button>
      </div>
      <div class="row">
        <button class="icon-button" aria-label="搜索" data-tooltip="搜索 Ctrl+K"><i class="ri-search-line"></i></button>
        <button class="icon-button" aria-pressed="true" aria-label="固定" data-tooltip="固定"><i class="ri-pushpin-line"></i></button>
        <button class="icon-button small" aria-label="更多" data-tooltip="更多" @click=${menu}><i class="ri-more-line"></i></button>
        <button class="button" @click=${menu}>菜单<i class="ri-arrow-down-s-line"></i></button>
        <button class="button" @click=${ask}>对话框</button>
        <button class="button" @click=${() => showToast("已保存到工作区", "positive")}>提示</button>
      </div>
      <label class="field"><span class="label">API 密钥</span><input class="input" placeholder="sk-…" />
        <span class="hint">只保存在这台电脑上。</span></label>
      <label class="field"><span class="label">Address</span><input class="input" aria-invalid="true" value="htp://example" />
        <span class="error">The address has to begin with https://.</span></label>
      <div class="setting">
        <div>主题<div class="hint">跟随系统时，日落后变暗。</div></div>
        ${segmentedChoice({
          label: `theme-${section.dataset.theme}`,
          value: "dark",
          options: [
            { value: "system", label: "跟随系统" },
            { value: "light", label: "浅色" },
            { value: "dark", label: "深色" },
          ],
          choose: () => {},
        })}
      </div>
      <div class="setting">减少动态效果 ${switchControl("减少动态效果", true, () => {})}</div>
      <div class="setting">Reduce motion ${switchControl("Reduce motion", false, () => {})}</div>
      <progress class="progress" max="100" value="62"></progress>
      <progress class="progress"></progress>
      <div class="row">
        <div class="menu still">
          <button role="menuitem"><i class="ri-edit-line"></i>重命名<kbd>F2</kbd></button>
          <button role="menuitem"><i class="ri-pushpin-line"></i>固定</button>
          <div role="separator"></div>
          <button role="menuitem" class="danger"><i class="ri-delete-bin-line"></i>删除</button>
        </div>
        <div class="toast still" data-tone="positive"><i class="ri-checkbox-circle-line"></i> 已保存到工作区</div>
      </div>
      ${emptyState("ri-chat-new-line", "这个工作区还没有线程。", { label: "新建线程", run: () => {} })}
    `,
    section,
  );
}
