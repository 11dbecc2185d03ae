import type { SessionMessage } from "./session.ts";

/** Of the note that the host leaves in a turn which the user stopped and never resumed. */
export const stoppedNoteTitle = "Turn stopped";

export const isStoppedNote = ({ role, title }: SessionMessage): boolean =>
  role === "system" && title === stoppedNoteTitle;
