import { createSignal } from "../../shared/signal.ts";

/** So long after the last move of the pointer, the last click or key, nobody is taken to watch. */
const AWAY_MS = 15_000;

const changed = createSignal<boolean>();

/** What moves by itself rests while nobody is at the window: without a graphics card it takes a whole processor. */
export const attendance = { isSomebodyThere: true, changed: { on: changed.on } };

export function watchAttendance(): void {
  let leaving: ReturnType<typeof setTimeout> | undefined;

  function settle(isSomebodyThere: boolean): void {
    if (attendance.isSomebodyThere === isSomebodyThere) return;
    attendance.isSomebodyThere = isSomebodyThere;
    changed.emit(isSomebodyThere);
  }

  function seeSomebody(): void {
    clearTimeout(leaving);
    leaving = setTimeout(settle, AWAY_MS, false);
    settle(true);
  }

  for (const sign of ["pointermove", "pointerdown", "keydown", "wheel"]) {
    addEventListener(sign, seeSomebody, { capture: true, passive: true });
  }
  seeSomebody();
  changed.on(createFilmRest());
}

/** Films that play over and over, as those under the pointer do. One that was left meanwhile stays as it is. */
function createFilmRest(): (isSomebodyThere: boolean) => void {
  let resting: HTMLVideoElement[] = [];
  return (isSomebodyThere) => {
    if (isSomebodyThere) {
      const wanted = resting.filter((film) => film.autoplay || film.parentElement?.matches(":hover"));
      for (const film of wanted) film.play().catch(() => {});
      resting = [];
      return;
    }
    resting = [...document.querySelectorAll("video")].filter((film) => film.loop && !film.paused);
    for (const film of resting) film.pause();
  };
}
