import type { SessionMessage } from "../session.ts";

/** The slash commands that the host answers itself, without a turn. "/compact" has a request of its own. */
export const CONTROL_COMMANDS = [
  "status",
  "threads",
  "pause",
  "resume",
  "verify",
  "history",
  "rewind",
  "complete",
  "fail",
  "help",
] as const;

export type ControlCommand = (typeof CONTROL_COMMANDS)[number];

export const controlCommandOf = (text: string): ControlCommand | undefined =>
  CONTROL_COMMANDS.find((name) => text.trim() === `/${name}`);

export const CHECKPOINT_RESTORED = "Checkpoint restored";

/** True for what the host said about the thread as a whole. It belongs to no turn, though it follows one. */
export const isThreadNote = ({ role, title }: SessionMessage): boolean =>
  role === "system" && (title === CHECKPOINT_RESTORED || controlCommandOf(title) !== undefined);
