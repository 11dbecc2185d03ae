import { html, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { statusBadge } from "../../../controls/content/badges.ts";
import { highlightCodeHtml } from "../../../conversation/text/markdown/code-highlight.ts";
import { iconAction } from "../../prompt-studio/look/task-card.ts";
import { t } from "../texts.ts";
import type { Workbench } from "../work/workbench.ts";
import { type FoldedCode, foldData } from "./folded-data.ts";

const COPIED_MS = 2_000;

export interface CodeView {
  readonly dom: HTMLElement;
  update(): void;
}

/** The page's code in a text field, whose text is drawn in colours by a copy that lies behind it. */
export function createCodeView(workbench: Workbench): CodeView {
  const dom = Object.assign(document.createElement("div"), { className: "image-to-ui-code" });
  const colours = document.createElement("pre");
  const numbers = document.createElement("pre");
  let shown: string | undefined;
  let folded: FoldedCode = foldData("");
  let copiedTimer: ReturnType<typeof setTimeout> | undefined;

  function resetCopied(): void {
    clearTimeout(copiedTimer);
    copiedTimer = undefined;
  }

  function edit({ target }: Event): void {
    folded = { ...folded, text: (target as HTMLTextAreaElement).value };
    shown = folded.unfold(folded.text);
    draw();
    workbench.edit(shown);
  }

  function draw(): void {
    colours.innerHTML = `${highlightCodeHtml(folded.text)}\n`;
    numbers.textContent = Array.from(folded.text.split("\n"), (_, line) => line + 1).join("\n");
    resetCopied();
  }

  function follow({ target }: Event): void {
    const { scrollLeft, scrollTop } = target as HTMLElement;
    colours.style.translate = `${-scrollLeft}px ${-scrollTop}px`;
    numbers.style.translate = `0 ${-scrollTop}px`;
  }

  async function copy(): Promise<void> {
    const { html: code } = workbench;
    try {
      await navigator.clipboard.writeText(code);
    } catch {
      workbench.say(t("copyFailed"), "error");
      return;
    }
    if (workbench.html !== code) return;
    resetCopied();
    copiedTimer = setTimeout(() => {
      copiedTimer = undefined;
      update();
    }, COPIED_MS);
    update();
  }

  function update(): void {
    if (workbench.tab !== "code") return;
    if (workbench.html !== shown) {
      shown = workbench.html;
      folded = foldData(shown);
      draw();
    }
    const isCopied = copiedTimer !== undefined;
    render(
      html`<header>
          ${statusBadge(t(workbench.isDirty ? "unsaved" : "saved"), workbench.isDirty ? "warning" : "neutral")}
          ${iconAction({
            label: t(isCopied ? "copied" : "copy"),
            icon: isCopied ? "check" : "copy",
            disabled: !workbench.revision,
            run: () => void copy(),
          })}
        </header>
        <div class="editor">
          <div class="numbers" aria-hidden="true">${numbers}</div>
          <div class="text">
            <div aria-hidden="true">${colours}</div>
            <textarea
              aria-label=${t("editor")}
              spellcheck="false"
              wrap="off"
              ?disabled=${workbench.isBusy}
              .value=${live(folded.text)}
              @input=${edit}
              @scroll=${follow}
            ></textarea>
          </div>
        </div>`,
      dom,
    );
  }

  return { dom, update };
}
