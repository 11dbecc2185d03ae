import type { Subject } from "../../subject.ts";
import { answerSessionRequests } from "../session-requests.ts";
import * as operations from "./operations.ts";

export const threads: Subject<object, typeof operations> = {
  operations,
  answer: answerSessionRequests,
};
