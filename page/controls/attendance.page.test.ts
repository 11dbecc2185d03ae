/*
 * Checks that a minute without input pauses, of three playing films, just the one that both loops
 * and autoplays, and that a single pointer move starts it again. Flags in a map stand in for real
 * playback, so no media has to load.
 */
import { afterEach, expect, test, vi } from "vitest";
import { watchAttendance } from "./attendance.ts";

afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

test("a film that began by itself rests while nobody is there; one that the user has started goes on", async () => {
  const isPlaying = new Map<HTMLVideoElement, boolean>();
  function film(changes: Partial<HTMLVideoElement>): HTMLVideoElement {
    const video = document.body.appendChild(Object.assign(document.createElement("video"), changes));
    isPlaying.set(video, true);
    // The built-in property has only a getter, so plain assignment would throw; an own property
    // shadows it.
    Object.defineProperty(video, "paused", { get: () => !isPlaying.get(video) });
    video.pause = () => void isPlaying.set(video, false);
    video.play = async () => void isPlaying.set(video, true);
    return video;
  }
  film({ loop: true, autoplay: true });
  film({ controls: true });
  film({ loop: true });
  const playing = () => [...isPlaying.values()];

  // Must come before the watch begins, which starts its 15-second timer at once.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  watchAttendance();
  vi.advanceTimersByTime(60_000);
  expect(playing()).toEqual([false, true, true]);
  dispatchEvent(new PointerEvent("pointermove"));
  expect(playing()).toEqual([true, true, true]);
});
