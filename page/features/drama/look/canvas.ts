import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { type DramaAction, dramaAction } from "./action.ts";
import { type ShotFrame, shotFrame } from "./shot-frame.ts";
import "./look.css";

export interface AssetNode {
  /** "user" for characters and subjects, "photo" for all else. */
  icon: string;
  name: string;
  media?: unknown;
  kind: string;
  /** One small button a shot; the pressed ones have the class "active". */
  targets: unknown;
}

/** The content of `<article class="drama-pro-node drama-pro-asset">`. */
export function assetNode({ icon: glyph, name, media, kind, targets }: AssetNode): TemplateResult {
  return html`<header>${icon(glyph)}<b>${name}</b></header>
    <div class="drama-frame">${shotFrame({ media, icon: glyph })}</div>
    <div class="targets"><small>${kind}</small>${targets}</div>`;
}

export interface ShotNode {
  /** "01" */
  number: string;
  /** "5s" */
  length: unknown;
  model: unknown;
  frame: ShotFrame;
  text: unknown;
  /** Small pictures and the button that edits them. */
  references: unknown;
  /** Made by `shotState`. */
  state: unknown;
  actions?: unknown;
  error?: unknown;
}

/** The content of `<article class="drama-pro-node drama-pro-shot">`. */
export function shotNode(shot: ShotNode): TemplateResult {
  return html`<header><b>${shot.number}</b><small>${shot.length}</small><small>${shot.model}</small></header>
    <div class="drama-frame">${shotFrame(shot.frame)}</div>
    <p class="text">${shot.text}</p>
    <div class="references">${shot.references}</div>
    <footer>${shot.state}${shot.actions}</footer>
    ${shot.error ?? nothing}`;
}

/** The content of `<div class="drama-pro-start">` on an empty board. */
export function boardStart(start: { icon: string; title: string; text: unknown; action: DramaAction }): TemplateResult {
  return html`<span class="sign">${icon(start.icon)}</span>
    <h3>${start.title}</h3>
    <p>${start.text}</p>
    ${dramaAction({ large: true, kind: "primary", ...start.action })}`;
}

/** The content of `<button class="drama-pro-order-shot">`. */
export function orderShot(number: unknown, length: unknown, frame: ShotFrame): TemplateResult {
  return html`<span class="drama-frame">${shotFrame(frame)}</span>
    <span class="slate"><b>${number}</b><span>${length}</span></span>`;
}

/** A view of the inspector: its head, and below it what scrolls. In `<aside class="drama-inspector">`. */
export function inspectorView(title: string, close: Omit<DramaAction, "icon">, body: unknown): TemplateResult {
  return html`<header><h2>${title}</h2>${dramaAction({ ...close, icon: "x", iconOnly: true })}</header>
    <div class="drama-inspector-body">${body}</div>`;
}

/** A labelled control, full width. */
export const dramaField = (label: string, control: unknown): TemplateResult =>
  html`<label class="drama-field"><span>${label}</span>${control}</label>`;
