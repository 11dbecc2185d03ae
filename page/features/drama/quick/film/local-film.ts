import { html, type TemplateResult } from "lit-html";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { hydrateLocalVideoPreview } from "../../../../conversation/media/local-video-preview.ts";
import { localMedia } from "../../../prompt-studio/video/screen/local-media.ts";
import { type Marks, marked } from "../../look/marks.ts";
import { markDialog } from "../mark-dialog.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { t } from "./texts.ts";

/** A film with its controls; in its place the reason, if it can't be played. */
export const filmPlayer = (screen: QuickScreen, label: string, path: string, marks?: Marks): TemplateResult =>
  html`<video
      controls
      controlslist="nofullscreen nodownload"
      disablepictureinpicture
      playsinline
      preload="metadata"
      aria-label=${label}
      ${marked(marks)}
      ${localMedia(path, (video: HTMLVideoElement) => load(screen, video, path))}
      @error=${(event: Event) => tellUnplayable(event.target as HTMLVideoElement)}
    ></video>
    <p class="drama-note" data-tone="danger" role="alert" hidden></p>`;

/** The first frame of a clip. */
export const clipPicture = (screen: QuickScreen, path: string): TemplateResult =>
  html`<video
    muted
    playsinline
    preload="metadata"
    tabindex="-1"
    aria-hidden="true"
    ${localMedia(path, (video: HTMLVideoElement) => load(screen, video, path))}
  ></video>`;

/** A film or a clip, as large as the window allows. */
export function openMedia(screen: QuickScreen, title: string, path: string): void {
  for (const playing of screen.options.container.querySelectorAll("video")) playing.pause();
  const dialog = openDialog({
    title,
    className: "drama-wide drama-quick-media",
    signal: screen.options.whileShown?.(),
    content: filmPlayer(screen, title, path),
    actions: [{ answer: "back", label: t("back") }],
  });
  markDialog(dialog, "media");
  // The user has pressed a button that says "play", or was watching.
  const video = dialog.form.querySelector("video")!;
  video.autoplay = true;
  // The address may come later, and also outside the page the film would begin to play.
  void dialog.answer.then(() => {
    video.autoplay = false;
  });
}

async function load({ options }: QuickScreen, video: HTMLVideoElement, path: string): Promise<void> {
  await hydrateLocalVideoPreview(video, path, options.prepareLocalVideoPreview);
  if (video.dataset.loadState === "failed") tellUnplayable(video);
}

function tellUnplayable(video: HTMLVideoElement): void {
  const note = video.nextElementSibling;
  if (!(note instanceof HTMLElement) || note.role !== "alert") return;
  video.hidden = true;
  note.hidden = false;
  note.textContent = t("film.unplayable");
}
