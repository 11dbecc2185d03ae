/*
 * Puts a textarea into a frame with a mirror that marks its fields and a strip of chips that lists
 * them. The textarea holds the text, and update derives the tokens and groups from it and draws
 * them. A chip either reports its key to the caller or opens a box, whose replace writes back into
 * the textarea. Offsets in tokens belong to the text last read, so anything that changes the text
 * from outside has to be followed by update.
 */
import { html, nothing, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { defineTexts } from "../../../texts/texts.ts";
import {
  type FieldGroup,
  type FieldToken,
  groupPromptCustomizationTokens,
  parsePromptCustomizationTokens,
} from "./find-fields.ts";
import { buildMirror, followEdit } from "./mirror.ts";
import { positionAfter, replacePlaces } from "./replace-places.ts";
import { replacementBox } from "./replacement-box.ts";
import "./field-editor.css";

const t = defineTexts({
  strip: { "zh-CN": "可自定义内容", "en-US": "What you can fill in" },
  places: { "zh-CN": "{label}，{count} 处", "en-US": "{label}, places: {count}" },
  changed: { "zh-CN": "Prompt 已变化，请重新选择", "en-US": "The prompt has changed. Choose the field again" },
  replaced: { "zh-CN": "已替换 {count} 处", "en-US": "Places replaced: {count}" },
});

export interface FieldEditorOptions {
  /** Has to be in the page. The editor moves it into a frame of its own, and `destroy` puts it back. */
  textarea: HTMLTextAreaElement;
  notify?(message: string): void;
  /** The user chose a field that stands for a reference, such as "reference_image". */
  onReference?(semanticKey: string): void;
  /** The user chose a field that stands for a setting: "ratio", "model", "resolution" or "duration". */
  onSetting?(semanticKey: string): void;
}

export interface PromptFieldEditor {
  /** Call it after changing the text, or whether it can be edited. */
  update(): void;
  /**
   * Puts the textarea back and ends the listening. A second call does nothing.
   */
  destroy(): void;
}

interface Replacement {
  groupId: string;
  label: string;
  tokenId: string;
  /** The text for which the box was opened. It never writes into another. */
  text: string;
}

/** Marks the fields of a prompt in its text field, and lists them above it to be filled in. */
export function mountPromptCorvantaPromptEditor(options: FieldEditorOptions): PromptFieldEditor {
  const { textarea, notify = () => {} } = options;
  // A mounted textarea lies inside the frame of its editor, so closest finds it there. A second
  // editor would nest another frame in the first.
  if (textarea.closest("[data-prompt-customization-editor]")) {
    throw new Error("Prompt Corvanta prompt editor is already mounted for this textarea.");
  }
  // Without a parent, replaceWith does nothing and the frame would never get into the page.
  if (!textarea.parentElement) throw new Error("Prompt Corvanta prompt editor requires a mounted textarea.");

  // One signal removes all the listeners, and once aborted it also tells update and destroy that
  // the editor is gone.
  const listening = new AbortController();
  const root = document.createElement("div");
  root.setAttribute("data-prompt-customization-editor", "");
  const surface = document.createElement("div");
  const mirror = document.createElement("div");
  mirror.setAttribute("data-prompt-customization-mirror", "");
  mirror.ariaHidden = "true";

  // The text to which the offsets in tokens belong. followEdit needs it beside the new value to
  // move them.
  let text = "";
  let tokens: FieldToken[] = [];
  let groups: FieldGroup[] = [];
  let pointedGroupId: string | undefined;
  let replacement: Replacement | undefined;
  let isComposing = false;

  function update(): void {
    if (listening.signal.aborted) return;
    const { value } = textarea;
    if (textarea.disabled || textarea.readOnly) {
      // A locked field keeps no open box, no marks and no strip.
      replacement = pointedGroupId = undefined;
      tokens = groups = [];
    } else if (isComposing) {
      // Half a word is nothing to read, and a strip that grows or goes would move the input method's window.
      tokens = followEdit(tokens, text, value);
    } else if (value !== text || tokens.length === 0) {
      // The test for empty tokens matters after unlocking: the text may be the same as before, but
      // its tokens were dropped and have to be found again.
      tokens = parsePromptCustomizationTokens(value);
      groups = groupPromptCustomizationTokens(tokens);
    }
    // Has to follow the branches above, which compare the new value with the old text.
    text = value;
    draw();
  }

  function draw(): void {
    drawMarks();
    // Each opening makes a new replacement object, and keyed then builds a new box. While the
    // object stays the same, redraws keep the box and what was typed into it.
    const box = replacement && replacementBox({ label: replacement.label, replace, close: closeToText });
    root.toggleAttribute("data-has-strip", groups.length > 0);
    // Each redraw hands over the same surface node, so lit-html leaves it in place and the
    // textarea keeps its caret.
    render(html`${groups.length > 0 ? strip() : nothing}${keyed(replacement, box)}${surface}`, root);
  }

  function drawMarks(): void {
    // An open box keeps its own group highlighted, even while the pointer is over another chip.
    buildMirror(mirror, textarea.value, tokens, replacement?.groupId ?? pointedGroupId);
    followScroll();
  }

  function followScroll(): void {
    mirror.scrollTop = textarea.scrollTop;
    mirror.scrollLeft = textarea.scrollLeft;
  }

  const strip = () =>
    html`<div data-prompt-customization-strip role="group" aria-label=${t("strip")}>${groups.map(chip)}</div>`;

  function chip(group: FieldGroup): unknown {
    const { groupId, label, kind, confidence } = group;
    const count = editableTokens(group).length;
    // Pointing changes only the highlight, so the marks are redrawn and the strip isn't.
    const point = (pointed: string | undefined) => () => {
      pointedGroupId = pointed;
      drawMarks();
    };
    return html`<button
      type="button"
      data-prompt-customization-group=${groupId}
      data-kind=${kind}
      data-confidence=${confidence}
      aria-label=${count > 1 ? t("places", { label, count }) : label}
      aria-expanded=${kind === "reference" || kind === "setting" ? nothing : replacement?.groupId === groupId}
      @click=${(event: Event) => {
        event.stopPropagation();
        choose(group);
      }}
      @pointerenter=${point(groupId)}
      @pointerleave=${point(undefined)}
    >${count > 1 ? `${label} ${count}` : label}</button>`;
  }

  function choose(group: FieldGroup): void {
    const { kind, semanticKey } = group;
    if (kind === "reference") options.onReference?.(semanticKey);
    else if (kind === "setting") options.onSetting?.(semanticKey);
    else openBox(group);
  }

  function openBox(group: FieldGroup): void {
    const { groupId, label } = group;
    // The box works on the first place that can be filled in, and Enter replaces that one alone.
    const [target] = editableTokens(group);
    if (!target) return;
    replacement = { groupId, label, tokenId: target.id, text: textarea.value };
    textarea.focus();
    textarea.setSelectionRange(target.start, target.end);
    // Has to come before the search for the input, which is in the page only after this draw.
    draw();
    root.querySelector<HTMLElement>("[data-prompt-customization-value]")?.focus();
  }

  function closeBox(): void {
    replacement = pointedGroupId = undefined;
    draw();
  }

  function closeToText(): void {
    closeBox();
    textarea.focus({ preventScroll: true });
  }

  // A blank value is ignored and the box stays open.
  function replace(value: string, everywhere: boolean): void {
    if (!replacement || value.trim() === "") return;
    const { groupId, tokenId } = replacement;
    // The offsets fit only the text for which the box was opened. If it has changed, group is
    // false, no places remain, and the user is asked to choose again.
    const group = textarea.value === replacement.text && groups.find((one) => one.groupId === groupId);
    const editable = group ? editableTokens(group) : [];
    const places = everywhere ? editable : editable.filter(({ id }) => id === tokenId);
    if (places.length === 0) {
      notify(t("changed"));
      closeBox();
      // The text may have been changed without a call to update, so it is read again here.
      update();
      return;
    }
    // Read before the write, which can move the selection. After replacing everywhere, both ends
    // are carried over to the new text.
    const { selectionStart, selectionEnd } = textarea;
    replacePlaces(textarea, places, value);
    if (everywhere) {
      const [start, end] = [selectionStart, selectionEnd].map((position) => positionAfter(position, places, value));
      textarea.setSelectionRange(start!, end!);
    }
    notify(t("replaced", { count: places.length }));
    closeBox();
  }

  // Sets the state before update runs, so that update already takes the branch for it.
  const setComposing = (state: boolean) => () => {
    isComposing = state;
    update();
  };

  moveWithFocus(textarea, () => {
    // The frame takes the place of the textarea first. Moved into the surface before that, the
    // textarea would no longer mark where the frame belongs.
    textarea.replaceWith(root);
    surface.append(mirror, textarea);
    render(surface, root);
  });
  const { signal } = listening;
  textarea.addEventListener("input", update, { signal });
  textarea.addEventListener("scroll", followScroll, { signal });
  textarea.addEventListener("compositionstart", setComposing(true), { signal });
  textarea.addEventListener("compositionend", setComposing(false), { signal });
  update();

  return {
    update,
    destroy() {
      if (signal.aborted) return;
      listening.abort();
      moveWithFocus(textarea, () => root.replaceWith(textarea));
    },
  };
}

/** Places that only repeat a field keep its name, unless nothing else could be filled in. */
function editableTokens({ tokens }: FieldGroup): FieldToken[] {
  // References and settings pass neither filter, so their chips show no count.
  const own = tokens.filter(({ kind }) => kind === "replacement");
  return own.length > 0 ? own : tokens.filter(({ kind }) => kind === "linked-reference");
}

/** An element that moves within the page loses the focus. */
function moveWithFocus(field: HTMLElement, move: () => void): void {
  // Read before the move, after which the field is no longer the active element.
  const hadFocus = document.activeElement === field;
  move();
  if (hadFocus) field.focus({ preventScroll: true });
}
