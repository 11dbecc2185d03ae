/*
 * Answers jobs with `readImageAnswer` and names the image's buffer, if any.
 */
import { answerJobs } from "../../core/workers/answer-jobs.ts";
import { readImageAnswer } from "./image-answer.ts";

answerJobs(readImageAnswer, ({ bytes }) => (bytes ? [bytes.buffer as ArrayBuffer] : []));
