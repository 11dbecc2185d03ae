import { html, type TemplateResult } from "lit-html";
import { localMedia } from "../../prompt-studio/video/screen/local-media.ts";

/** Shows the first frame of a film, once it comes into sight: an episode may have fifty. */
export const clip = (address: (path: string) => Promise<string>, path: string): TemplateResult =>
  html`<video
    muted
    playsinline
    preload="metadata"
    tabindex="-1"
    aria-hidden="true"
    ${localMedia(path, (video: HTMLVideoElement) => whenSeen(video, () => load(video, address(path))))}
  ></video>`;

async function load(video: HTMLVideoElement, address: Promise<string>): Promise<void> {
  // A film that can't be read stays dark. The player says why, when the user opens it.
  const src = await address.catch(() => "");
  if (src) video.src = src;
  else video.removeAttribute("src");
}

const waiting = new WeakMap<Element, () => void>();

const sight = new IntersectionObserver(
  (entries) => {
    for (const { target } of entries.filter(({ isIntersecting }) => isIntersecting)) {
      sight.unobserve(target);
      waiting.get(target)?.();
    }
  },
  { rootMargin: "50%" },
);

function whenSeen(element: Element, act: () => void): void {
  waiting.set(element, act);
  sight.unobserve(element);
  sight.observe(element);
}
