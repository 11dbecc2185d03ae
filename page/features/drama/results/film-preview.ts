/*
 * Shows one film in a modal dialog over the studio and starts it by itself. The dialog is first
 * drawn without an address, so its head with the way back is there at once, and drawn again when
 * the address arrives or can't be had. After `close` has run, `draw` does nothing, so a late
 * answer changes nothing.
 */
import { html, render } from "lit-html";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { dramaHead } from "../look/screen.ts";
import type { DramaWorkspace } from "../studio/workspace.ts";
import { t } from "./texts.ts";
import "./film-preview.css";

/** Plays a film of this machine over the studio. */
export function previewFilm({ page }: DramaWorkspace, path: string, label: string): void {
  const dialog = createModal("drama-film-layer", close);
  dialog.ariaLabel = label;
  dialog.dataset.dramaFilm = "true";

  let isClosed = false;

  function close(): void {
    isClosed = true;
    // Closing a dialog only hides it, and a hidden video plays on. Before the address has come
    // there is no video yet.
    dialog.querySelector("video")?.pause();
    dialog.close();
  }

  function draw(address?: string, isUnplayable = false): void {
    // Also outside the page, a film would begin to play.
    if (isClosed) return;
    const back = { label: t("back"), marks: { "data-drama-film-close": true }, run: close };
    // An address that came but can't be played ends in the same message as one that never came.
    const failed = () => draw(undefined, true);
    render(
      html`<header class="drama-head">${dramaHead({ back, title: label })}</header>
        <div class="drama-theatre">
          ${
            isUnplayable
              ? html`<p role="alert">${t("noPreview")}</p>`
              : address &&
                html`<video
                  src=${address}
                  controls
                  autoplay
                  preload="auto"
                  controlslist="nofullscreen"
                  disablepictureinpicture
                  @error=${failed}
                ></video>`
          }
        </div>`,
      dialog,
    );
  }

  draw();
  showModalOnce(dialog);
  page.filmAddress(path).then(
    (address) => draw(address),
    () => draw(undefined, true),
  );
}
