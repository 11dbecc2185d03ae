/*
 * Loads one shot's result and shows it in a modal dialog, with at most one open at a time. `open`
 * first closes what is there, then waits for `load`, and draws only if nothing has closed or
 * opened in the meantime. `shown` ties the dialog to the key of its target, which `isExactOpen`
 * compares.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import type { TargetOf } from "../../../../shared/attention/records.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import { t } from "../texts.ts";
import { mediaTargetKey } from "./media-acknowledgement.ts";

type DramaTarget = TargetOf<"prompt-drama-result">;

export interface DramaResult {
  title: string;
  videoUrl: string | null;
  /** Leads to the drama's own screen, where the user can go on. */
  openDrama?(): void;
}

/** Shows one shot over the page. `load` resolves to null when the result can't be read right now. */
export function createDramaAttentionRoute(load: (target: DramaTarget) => Promise<DramaResult | null>) {
  let shown: { key: string; dialog: HTMLDialogElement } | null = null;
  let version = 0;

  function close(): void {
    // Also raised when no dialog is open, so that a load still under way is dropped.
    version++;
    shown?.dialog.close();
    shown?.dialog.remove();
    shown = null;
  }

  async function open(target: DramaTarget): Promise<boolean> {
    close();
    // Read after `close`, which has just raised it. If a second `open` comes while the first waits
    // with 1, the version becomes 2 and the first resolves to false without drawing.
    const asked = version;
    const result = await load(target);
    if (!result || asked !== version) return false;
    const dialog = createModal("dialog drama-result", close);
    dialog.ariaLabel = result.title;
    draw(
      html`<header>
          <button type="button" class="button" @click=${close}>${icon("arrow-left")}${t("back")}</button>
          <h2>${result.title}</h2>
          ${result.openDrama ? dramaButton(result.openDrama) : nothing}
        </header>
        ${result.videoUrl ? html`<video controls src=${result.videoUrl}></video>` : html`<p>${t("noVideo")}</p>`}`,
      dialog,
    );
    showModalOnce(dialog);
    shown = { key: mediaTargetKey(target), dialog };
    return true;
  }

  const dramaButton = (openDrama: () => void): TemplateResult => html`<button
    type="button"
    class="button"
    @click=${() => {
      close();
      openDrama();
    }}
  >
    ${t("openDrama")}
  </button>`;

  return { open, close, isExactOpen: (target: DramaTarget): boolean => shown?.key === mediaTargetKey(target) };
}
