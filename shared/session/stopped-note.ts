import type { SessionMessage } from "./session.ts";

/** Of the note that earlier releases left in a turn which the user stopped and never resumed. */
export const stoppedNoteTitle = "Turn stopped";

export const isStoppedNote = ({ role, title }: SessionMessage): boolean =>
  role === "system" && title === stoppedNoteTitle;
