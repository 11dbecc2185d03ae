/*
 * Opens a modal with a player for one video reference. The dialog is shown at once with a loading
 * text, and the video gets its address when the host has resolved it. Closing it stops the
 * playback and takes the dialog out of the page.
 */
import { html, render } from "lit-html";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { createModal } from "../../../../controls/floating/modal.ts";
import { dramaAction } from "../../look/action.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { t } from "./texts.ts";

/** Plays a reference over the canvas. */
export function previewReference({ element, options }: ProfessionalCanvas, asset: DramaAssetRevision): void {
  const close = () => dialog.close();
  const dialog = createModal("dialog drama-wide", close);
  dialog.dataset.referencePreview = asset.id;
  dialog.ariaLabel = asset.name;
  dialog.addEventListener("close", () => {
    video.pause();
    video.removeAttribute("src");
    dialog.remove();
  });
  const say = (text: string) => {
    dialog.querySelector("[role=status]")!.textContent = text;
  };
  // An error can still arrive after closing, when the dialog has left the page and needs no
  // message.
  const fail = () => dialog.isConnected && say(t("previewFailed"));
  render(
    html`<h2>${asset.name}</h2>
      <video controls preload="metadata" @loadeddata=${() => say("")} @error=${fail}></video>
      <p role="status">${t("loading")}</p>
      <div class="actions">${dramaAction({ label: t("backToShot"), icon: "arrow-left", large: true, run: close })}</div>`,
    dialog,
  );
  const video = dialog.querySelector("video")!;
  element.append(dialog);
  dialog.showModal();
  dialog.querySelector("button")?.focus();
  options.resolveVideoUrl?.(asset.uri).then((address) => {
    // A dialog closed during the wait gets no address, so nothing starts to load unseen.
    if (dialog.open) video.src = address;
  }, fail);
}
