/*
 * Reads image answers as jobs, naming each image's buffer, if any.
 */
import { answerJobs } from "../../core/workers/answer-jobs.ts";
import { readImageAnswer } from "./image-answer.ts";

answerJobs(readImageAnswer, (answer) => ("bytes" in answer ? [answer.bytes.buffer as ArrayBuffer] : []));
