/*
 * Shows the page's code in an editable field with coloured text and line numbers drawn beside and
 * behind it. The workbench holds the full code, while the field holds a folded form in which short
 * marks stand for long data; text is unfolded on its way out and folded on its way in. Typing goes
 * from the field to the workbench, and update brings changes from the workbench back. The coloured
 * copy follows the field's scroll position and covers only the lines near the visible part.
 */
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

/** Drawn above and below the lines in sight, so that a quick scroll finds them there. */
const SPARE_LINES = 30;

/** The page's code in a text field, whose text is drawn in colours by a copy of the lines in sight that lies behind it. */
export function createCodeView(workbench: Workbench): CodeView {
  const dom = Object.assign(document.createElement("div"), { className: "image-to-ui-code" });
  const colours = document.createElement("pre");
  const numbers = document.createElement("pre");
  // The full code that the field now stands for. It starts undefined, so the first update draws
  // even an empty page.
  let shown: string | undefined;
  let folded: FoldedCode = foldData("");
  let lines: string[] = [];
  // Doubles as the flag for the "copied" label: set means that the label is showing.
  let copiedTimer: ReturnType<typeof setTimeout> | undefined;

  function resetCopied(): void {
    clearTimeout(copiedTimer);
    copiedTimer = undefined;
  }

  // `shown` is set before the workbench is told, so the next update finds both equal and doesn't
  // fold the text anew under the user's caret.
  function edit({ target }: Event): void {
    folded = { ...folded, text: (target as HTMLTextAreaElement).value };
    shown = folded.unfold(folded.text);
    draw();
    workbench.edit(shown);
  }

  // Colours the whole text once per change; scrolling then only picks from the finished lines. A
  // changed text also ends the "copied" label.
  function draw(): void {
    lines = markedLines(highlightCodeHtml(folded.text));
    drawInSight();
    resetCopied();
  }

  /** Laying the whole copy out anew at every key takes longer than typing it. */
  function drawInSight(): void {
    const field = dom.querySelector("textarea");
    if (!field) return;
    // Needs a line height in pixels from the style sheet; "normal" would parse to NaN and spoil
    // every position below.
    const lineHeight = Number.parseFloat(getComputedStyle(field).lineHeight);
    const { scrollLeft, scrollTop, clientHeight } = field;
    const first = Math.max(0, Math.floor(scrollTop / lineHeight) - SPARE_LINES);
    const inSight = lines.slice(first, Math.ceil((scrollTop + clientHeight) / lineHeight) + SPARE_LINES);
    const top = first * lineHeight - scrollTop;
    writeInto(colours, piecesIn(`${inSight.join("\n")}\n`));
    colours.style.translate = `${-scrollLeft}px ${top}px`;
    writeInto(numbers, [{ text: inSight.map((_, index) => first + index + 1).join("\n") }]);
    numbers.style.translate = `0 ${top}px`;
    // As wide as the highest line number of the whole text, so the column doesn't change its width
    // while scrolling: 100 lines give 3ch.
    numbers.style.minWidth = `calc(${String(lines.length).length}ch + 2 * var(--space-3))`;
  }

  /** Elsewhere, the marks that stand for data mean nothing. */
  function copySelection(event: ClipboardEvent): void {
    const { value, selectionStart, selectionEnd } = event.target as HTMLTextAreaElement;
    const selected = value.slice(selectionStart, selectionEnd);
    const whole = folded.unfold(selected);
    // Without marks in the selection, the browser's own copy or cut does the job.
    if (whole === selected) return;
    event.preventDefault();
    event.clipboardData?.setData("text/plain", whole);
    // Preventing the default also stopped the removal. Deleting by command keeps the field's undo
    // history and fires the input event that runs edit.
    if (event.type === "cut") document.execCommand("delete");
  }

  function paste(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData("text/plain") ?? "";
    const short = folded.fold(text);
    if (short === text) return;
    event.preventDefault();
    // Inserted by command for the same reason: setting the value directly would fire no input
    // event and lose the undo steps.
    document.execCommand("insertText", false, short);
  }

  async function copy(): Promise<void> {
    const { html: code } = workbench;
    try {
      await navigator.clipboard.writeText(code);
    } catch {
      workbench.say(t("copyFailed"), "error");
      return;
    }
    // The code may have changed while the clipboard was being written, and then "copied" would be
    // untrue.
    if (workbench.html !== code) return;
    // A second click starts the two seconds afresh; otherwise the older timer would end the label
    // early.
    resetCopied();
    copiedTimer = setTimeout(() => {
      copiedTimer = undefined;
      update();
    }, COPIED_MS);
    update();
  }

  function update(): void {
    // Without its field, the steps to undo would be gone too.
    dom.hidden = workbench.tab !== "code";
    if (dom.hidden) return;
    // Differs only if the change came from somewhere other than this field.
    if (workbench.html !== shown) {
      shown = workbench.html;
      folded = foldData(shown);
      draw();
    }
    const isCopied = copiedTimer !== undefined;
    // `live` compares with what the field really holds, not with the last rendered value. After
    // typing the two are equal, so nothing is written and the caret stays.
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
              @scroll=${drawInSight}
              @copy=${copySelection}
              @cut=${copySelection}
              @paste=${paste}
            ></textarea>
          </div>
        </div>`,
      dom,
    );
    // On the first update draw ran before the field existed and left without drawing, so it is
    // made up for here.
    if (colours.childNodes.length === 0) drawInSight();
  }

  // A new size changes which lines are in sight without any scroll event.
  new ResizeObserver(drawInSight).observe(dom);
  return { dom, update };
}

interface Piece {
  text: string;
  className?: string;
}

/**
 * Reads only the top level: a nested span is merged into the text of the outer one, and bare text
 * becomes a piece without a class.
 */
function piecesIn(markup: string): Piece[] {
  const template = document.createElement("template");
  template.innerHTML = markup;
  return Array.from(template.content.childNodes, (node) => ({
    text: node.textContent ?? "",
    ...(node instanceof Element && { className: node.className }),
  }));
}

/** Removes no element: after each removal in a page, Chromium makes the next typed letter a step of its own to undo. */
function writeInto(place: HTMLElement, pieces: readonly Piece[]): void {
  // Each span gets its text node at once, which the cast below depends on.
  while (place.childElementCount < pieces.length) {
    place.appendChild(document.createElement("span")).append(new Text());
  }
  // Spans beyond the last piece are emptied: after a drop from five pieces to three, the last two
  // hold no text and no class.
  for (const [index, span] of [...place.children].entries()) {
    const { text = "", className = "" } = pieces[index] ?? {};
    span.className = className;
    (span.firstChild as Text).data = text;
  }
}

/** A string that goes over several lines is marked in each of them. */
function markedLines(markup: string): string[] {
  // The opening tag still in force at the end of a line. It is put before the next line and closed
  // there, so any slice of lines is complete markup by itself.
  let mark = "";
  return markup.split("\n").map((line) => {
    const whole = mark + line;
    // If the last opening tag comes after the last closing one, the span runs on. With neither in
    // the line both are -1, and nothing is carried over.
    const last = whole.lastIndexOf("<span");
    mark = last > whole.lastIndexOf("</span>") ? whole.slice(last, whole.indexOf(">", last) + 1) : "";
    return mark ? `${whole}</span>` : whole;
  });
}
