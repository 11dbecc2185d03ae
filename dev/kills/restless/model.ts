import type { ModelReply, ModelRequest, Turn } from "../../gateway/model-call.ts";
import { closingAnswer, closingJob, isJob, jobsAskedIn, repliesOf } from "./job.ts";

const summaryMark = "Known: ";
const stepOf = (callId: string) => callId.split("_")[0]!;

/**
 * A model that knows nothing but its request: it asks for the first step of which the conversation has no trace. It keeps
 * what it was told, so that this can be held against what happened.
 */
export class ForgetfulModel {
  /** What was wrong with a request in itself. */
  readonly faults = new Set<string>();
  readonly heardJobs = new Set<string>();
  readonly #resultsByCall = new Map<string, string>();
  #calls = 0;

  reply({ turns, tools }: ModelRequest): ModelReply {
    const said = turns.flatMap((turn) => (turn.kind === "message" && turn.role === "user" ? turn.text : [])).join("\n");
    const asked = jobsAskedIn(said);
    this.#hear(asked);
    const summary = said.match(new RegExp(`(?<=^${summaryMark}).*`, "m"))?.[0].split(" ") ?? [];
    const known = new Set([...summary, ...asked, ...this.#takeResults(turns).map(stepOf)]);
    // Only the request for a summary offers no tools.
    if (tools.length === 0) return { text: summaryMark + [...known].join(" ") };
    if (known.has(closingJob)) return { text: closingAnswer };

    const steps = [...known]
      .filter(isJob)
      .flatMap(repliesOf)
      .map((reply) => reply.filter(({ name }) => !known.has(name)))
      .find((reply) => reply.length > 0);
    if (steps) return { toolCalls: steps.map(({ name, call }) => ({ ...call, id: `${name}_${++this.#calls}` })) };
    return { text: "All the steps have been taken." };
  }

  /** The last result that the model was given for each of its calls of the step. */
  resultsOf(step: string): string[] {
    return [...this.#resultsByCall].flatMap(([callId, text]) => (stepOf(callId) === step ? text : []));
  }

  #hear(jobs: readonly string[]): void {
    for (const [position, job] of jobs.entries()) {
      if (jobs.indexOf(job) < position) this.faults.add(`The prompt for ${job} is in one request twice.`);
      this.heardJobs.add(job);
    }
  }

  /** Returns the ids of the conversation's calls. */
  #takeResults(turns: readonly Turn[]): string[] {
    const exchanges = Map.groupBy(
      turns.filter((turn) => turn.kind !== "message"),
      (turn) => (turn.kind === "call" ? turn.id : turn.callId),
    );
    for (const [callId, exchange] of exchanges) {
      const [call, result, ...more] = exchange;
      if (call?.kind === "call" && result?.kind === "result" && more.length === 0) {
        this.#resultsByCall.set(callId, result.text);
      } else this.faults.add(`A request holds of ${callId}: ${exchange.map(({ kind }) => kind).join(", ")}.`);
    }
    return [...exchanges.keys()];
  }
}
