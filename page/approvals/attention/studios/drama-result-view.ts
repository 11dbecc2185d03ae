import { render as draw, html } from "lit-html";
import type { TargetOf } from "../../../../shared/attention/records.ts";
import { icon } from "../../../controls/icon.ts";
import { t } from "../texts.ts";
import { mediaTargetKey } from "./media-acknowledgement.ts";

type DramaTarget = TargetOf<"prompt-drama-result">;

export interface DramaResult {
  title: string;
  videoUrl: string | null;
}

/** Shows one shot over the page. `load` resolves to null when the result can't be read right now. */
export function createDramaAttentionRoute(load: (target: DramaTarget) => Promise<DramaResult | null>) {
  let shown: { key: string; dialog: HTMLDialogElement } | null = null;
  let version = 0;

  function close(): void {
    version++;
    document.removeEventListener("keydown", handleKey, { capture: true });
    shown?.dialog.close();
    shown?.dialog.remove();
    shown = null;
  }

  function handleKey(event: KeyboardEvent): void {
    if (!shown || event.isComposing) return;
    if (event.key === "Escape") {
      event.preventDefault();
      event.stopImmediatePropagation();
      close();
    } else if (event.key === "Tab") {
      event.preventDefault();
      const [back, video = back] = shown.dialog.querySelectorAll<HTMLElement>("button, video");
      (document.activeElement === back ? video : back)?.focus();
    }
  }

  async function open(target: DramaTarget): Promise<boolean> {
    close();
    const asked = version;
    const result = await load(target);
    if (!result || asked !== version) return false;
    const dialog = document.createElement("dialog");
    dialog.className = "dialog drama-result";
    dialog.ariaLabel = result.title;
    draw(
      html`<header>
          <button type="button" class="button" @click=${close}>${icon("arrow-left")}${t("back")}</button>
          <h2>${result.title}</h2>
        </header>
        ${result.videoUrl ? html`<video controls src=${result.videoUrl}></video>` : html`<p>${t("noVideo")}</p>`}`,
      dialog,
    );
    document.body.append(dialog);
    dialog.showModal();
    document.addEventListener("keydown", handleKey, { capture: true });
    shown = { key: mediaTargetKey(target), dialog };
    return true;
  }

  return { open, close, isExactOpen: (target: DramaTarget): boolean => shown?.key === mediaTargetKey(target) };
}
