/** The host answers sooner, and nobody begins anything else within it. */
const MOMENT_MS = 1000;

let latest: Event | undefined;
let asking: Event | undefined;

const follow = (event: Event) => {
  // The second press of a double click begins nothing new.
  const isRepeated = event instanceof MouseEvent && event.target === asking?.target && isDialogExpected();
  if (!isRepeated) latest = event;
};

/** Listens once, however often it is called. */
export function followInput(): void {
  for (const type of ["pointerdown", "keydown", "click"]) addEventListener(type, follow, true);
}

/** What the user did last. */
export const latestInput = (): Event | undefined => latest;

/** Call it in the press that asks for something, if a dialog is to ask back. */
export function expectDialog(): void {
  asking = latest;
}

/** Whether a dialog that opens now answers that press. A later one opens as if by itself: the user may have gone on. */
export const isDialogExpected = (): boolean =>
  asking !== undefined && asking === latest && performance.now() - asking.timeStamp < MOMENT_MS;
