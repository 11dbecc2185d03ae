/*
 * Answers jobs whose text chooses how the thread misbehaves; other texts come back in upper case.
 */
import { answerJobs } from "./answer-jobs.ts";

answerJobs((job: string) => {
  const hoard: number[][] = [];
  if (job === "throw") throw new Error("Not a document");
  if (job === "exit") process.exit(1);
  while (job === "spin");
  while (job === "hoard") hoard.push(new Array(100_000).fill(1));
  return job.toUpperCase();
});
