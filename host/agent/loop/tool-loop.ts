// The agent's loop: ask, run what only looks, stage what acts, ask again.

import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { askFailedRouteAgain } from "../../permissions/reviews/ppt-workflow.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { settleTurn } from "../settlement/settle-turn.ts";
import { requestToolLoopContinuation } from "./ask-model.ts";
import { runInformationalCalls } from "./calls/informational-round.ts";
import { objectToReply } from "./calls/objections.ts";
import { askForFileAccess, askForWecomAuthorization, stageSideEffects } from "./calls/side-effects.ts";
import { sortCalls } from "./calls/sort-calls.ts";
import { checkAnswer } from "./check-answer.ts";
import type { LoopingTurn } from "./loop-state.ts";
import { handedOver, type LoopStep, nextRound } from "./loop-step.ts";

/** Carries a turn from a reply of the model to its answer, to an approval, or to a pause. */
export async function continueProviderToolLoopForHost(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  firstReply: ProviderCompletion,
): Promise<SessionResponse> {
  // Holds the reply being worked on. Only an "ask" step replaces it and goes round again; the
  // other two steps leave the loop.
  let reply = firstReply;
  while (true) {
    // A missing list of calls and an empty one both count as an answer to be checked.
    const step = await (reply.toolCalls?.length ? workOnCalls : checkAnswer)(host, turn, reply);
    switch (step.next) {
      case "ask":
        reply = await requestToolLoopContinuation(host, turn, step.request);
        break;
      case "settle":
        // The turn is settled first, and askFailedRouteAgain gets the settled response.
        return askFailedRouteAgain(host, turn, await settleTurn(host, turn, step.answer));
      case "return":
        return step.response;
    }
  }
}

/** Every call gets exactly one result: here, or after the approval that takes the turn over. */
async function workOnCalls(host: CorvantaBackendHost, turn: LoopingTurn, reply: ProviderCompletion): Promise<LoopStep> {
  // Comes before anything runs, so a reply that is objected to has had no effect.
  const objection = objectToReply(host, turn, reply);
  if (objection) return objection;

  const { looks, acts, refusals } = sortCalls(host, turn, reply);
  // Asked before the first look runs, and skipped when there is nothing to look at or some call
  // was refused.
  const fileApproval = looks.length > 0 && refusals.length === 0 && (await askForFileAccess(host, turn, reply, acts));
  if (fileApproval) return handedOver(fileApproval);

  const readsWecom = looks.some(({ name }) => name === "wecom_read");
  // Read before the looks run and compared against afterwards; read later, it could already be a
  // different binding.
  const wecomBinding = readsWecom ? await host.storedWecomBinding() : null;
  // Refused calls get their results too, ahead of those that ran.
  const results = [...refusals, ...(await runInformationalCalls(host, turn, looks))];
  const authorization = readsWecom && (await askForWecomAuthorization(host, turn, reply, results, wecomBinding));
  if (authorization) return handedOver(authorization);

  // Results gathered so far go along with the staged acts, so that they aren't lost while an
  // approval is open.
  return acts.length > 0 ? stageSideEffects(host, turn, reply, acts, results) : nextRound(host, turn, reply, results);
}
