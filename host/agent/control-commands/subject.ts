/*
 * Offers the control commands to the host as one stateless operation.
 */
import type { Subject } from "../../subject.ts";
import { answerControlCommand } from "./answer-command.ts";

const operations = { answerControlCommand };

export const controlCommands: Subject<object, typeof operations> = { operations };
