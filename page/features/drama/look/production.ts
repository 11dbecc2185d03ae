import { html, nothing, type TemplateResult } from "lit-html";
import { type ShotFrame, shotFrame } from "./shot-frame.ts";
import "./look.css";

export interface ImageNode {
  /** An `<input>`; it stays the same element. */
  name: unknown;
  /** Made by `shotState`. */
  state: unknown;
  /** Removes the node, for one. */
  tools?: unknown;
  frame: ShotFrame;
  /** A `<textarea>`; it stays the same element. */
  prompt: unknown;
  /** Selects of model, ratio and resolution, in a "drama-triple". */
  settings: unknown;
  hint?: unknown;
  /** Check boxes in `<div class="references">`, folded into a "disclosure". */
  references?: unknown;
  error?: unknown;
  /** From the library at the left, generate at the right. */
  actions: unknown;
}

/** The content of `<article class="drama-pro-node drama-image-node">`. */
export function imageNode(node: ImageNode): TemplateResult {
  return html`<header>${node.name}${node.state}${node.tools}</header>
    <div class="drama-frame">${shotFrame({ icon: "photo", ...node.frame })}</div>
    <div class="fields">
      ${node.prompt} ${node.references} ${node.settings}
      ${node.hint ? html`<p class="drama-note">${node.hint}</p>` : nothing} ${node.error ?? nothing}
    </div>
    <footer>${node.actions}</footer>`;
}

export interface TakeRow {
  frame: ShotFrame;
  /** The choice among the shot's takes. */
  takes?: unknown;
  title: string;
  state: unknown;
  tools?: unknown;
  /** A "drama-text" area, a "drama-text" input, then "drama-line-choices". */
  fields: unknown;
  /** Check boxes with their labels. */
  references?: unknown;
}

/** The content of `<article class="drama-take-row">`: one shot of the results editor. */
export function takeRow({ frame, takes, title, state, tools, fields, references }: TakeRow): TemplateResult {
  return html`<div class="picture"><div class="drama-frame">${shotFrame(frame)}</div>${takes}</div>
    <div class="fields">
      <header><h3>${title}</h3>${state}<div class="tools">${tools}</div></header>
      ${fields} ${references ? html`<div class="references">${references}</div>` : nothing}
    </div>`;
}
