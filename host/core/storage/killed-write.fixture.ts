import { answerJobs } from "../workers/answer-jobs.ts";
import { writeFileBeside } from "./atomic-file.ts";

/** Never ends, so that the test can end it. */
answerJobs((path: string) => writeFileBeside(path, "new", () => new Promise(() => {})));
