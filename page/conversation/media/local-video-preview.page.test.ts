/*
 * Runs hydrateLocalVideoPreview on video elements outside the document, with callbacks in place of
 * the host and media errors raised by hand, so the outcome never depends on decoding a film. One
 * test settles which address may reach the element, the other how often a converted copy is tried.
 */
import { expect, test, vi } from "vitest";
import { hydrateLocalVideoPreview } from "./local-video-preview.ts";

const address = (name: string) => `corvanta-media://video/${name}`;
const stateOf = ({ src, dataset }: HTMLVideoElement) => [src, dataset.loadState];

/**
 * `error` has no setter, so an own property shadows it; without `configurable`, a second failure
 * of the same element would throw.
 */
function failWith(video: HTMLVideoElement, code: number): void {
  Object.defineProperty(video, "error", { value: { code }, configurable: true });
  video.dispatchEvent(new Event("error"));
}

test("only the latest film is shown, and only from an address of the host", async () => {
  const video = document.createElement("video");
  const slow = Promise.withResolvers<string>();
  const first = hydrateLocalVideoPreview(video, "/old.mp4", () => slow.promise);
  await hydrateLocalVideoPreview(video, "/new.mp4", async () => address("new"));
  // The older answer arrives last and must find itself replaced.
  slow.resolve(address("old"));
  await first;
  expect(stateOf(video)).toEqual([address("new"), "ready"]);

  // The slash and dots break the rule of a single name after the prefix.
  await hydrateLocalVideoPreview(video, "/a.mp4", async () => "corvanta-media://video/../clip/a");
  expect([video.getAttribute("src"), video.dataset.loadError]).toEqual([null, "Invalid local video preview URL"]);
  // "ready" despite a rejecting callback proves that an https address skips the host.
  await hydrateLocalVideoPreview(video, "https://films.example/a.mp4", () => Promise.reject(new Error("asked")));
  expect(stateOf(video)).toEqual(["https://films.example/a.mp4", "ready"]);
});

test("a film that can't be decoded is tried once more as a converted copy", async () => {
  const video = document.createElement("video");
  const prepareCompatibleLocalVideoPreview = vi.fn(async () => address("copy"));
  const onCompatibilityFailure = vi.fn();
  const options = { prepareCompatibleLocalVideoPreview, onCompatibilityFailure };
  await hydrateLocalVideoPreview(video, "/a.mp4", async () => address("a"), options);
  failWith(video, MediaError.MEDIA_ERR_NETWORK);
  expect([stateOf(video), prepareCompatibleLocalVideoPreview.mock.calls]).toEqual([[address("a"), "ready"], []]);

  failWith(video, MediaError.MEDIA_ERR_DECODE);
  await expect.poll(() => stateOf(video)).toEqual([address("copy"), "ready"]);
  failWith(video, MediaError.MEDIA_ERR_DECODE);
  // The failure before this one has already removed the listener, so the callback count stays at
  // one.
  failWith(video, MediaError.MEDIA_ERR_DECODE);
  expect(onCompatibilityFailure.mock.calls).toEqual([[video.dataset.loadError]]);
  expect([video.dataset.loadState, prepareCompatibleLocalVideoPreview.mock.calls]).toEqual(["failed", [["/a.mp4"]]]);
});
