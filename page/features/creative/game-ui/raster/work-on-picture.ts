import type { pictureJobs } from "./picture-jobs.ts";
import type { PictureAnswer, PictureOrder } from "./picture-worker.ts";

type Jobs = typeof pictureJobs;

let worker: Worker | undefined;

/** Does the job in a worker, while the window goes on answering. A bitmap among the subjects is handed over for good. */
export async function workOnPicture<Job extends keyof Jobs>(
  job: Job,
  ...subjects: Parameters<Jobs[Job]>
): Promise<Awaited<ReturnType<Jobs[Job]>>> {
  worker ??= new Worker(new URL("./picture-worker.ts", import.meta.url), { type: "module" });
  const { port1, port2 } = new MessageChannel();
  const answered = new Promise<PictureAnswer>((resolve) => {
    port1.onmessage = ({ data }: MessageEvent<PictureAnswer>) => resolve(data);
  });
  const pictures = subjects.filter((subject) => subject instanceof ImageBitmap);
  worker.postMessage({ job, subjects, port: port2 } satisfies PictureOrder, [...pictures, port2]);
  const answer = await answered;
  port1.close();
  if ("failure" in answer) throw new Error(answer.failure);
  return answer.result as Awaited<ReturnType<Jobs[Job]>>;
}
