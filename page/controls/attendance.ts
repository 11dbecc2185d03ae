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

/** Films that begin by themselves and play over and over. One that the user has started may be watched without a move. */
const idleFilms = "video[loop]:is([autoplay], [data-plays-under-pointer])";

/** A film that the pointer has left meanwhile stays as it is. */
function createFilmRest(): (isSomebodyThere: boolean) => void {
  let resting: HTMLVideoElement[] = [];
  return (isSomebodyThere) => {
    if (isSomebodyThere) {
      const wanted = resting.filter((film) => film.autoplay || film.parentElement?.matches(":hover"));
      for (const film of wanted) film.play().catch(() => {});
      resting = [];
      return;
    }
    resting = [...document.querySelectorAll<HTMLVideoElement>(idleFilms)].filter((film) => !film.paused);
    for (const film of resting) film.pause();
  };
}
