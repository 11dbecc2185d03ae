/*
 * Decides what becomes of a reply that makes no calls: it settles the turn, or the model is asked
 * once more with a system note. The checks run from the reply's form to its content and end with
 * the files it delivers, so pages are inspected only for an answer that nothing else objects to.
 * Flags and counters in the loop state keep these requests from repeating without end.
 */
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import { incompleteHtmlDeliveryMessage } from "../html-delivery/report.ts";
import { inspectHtmlDeliveries, isHtmlPath, MAX_VERIFIED_PAGES } from "../html-delivery/verify-page.ts";
import { writtenTurnFiles } from "../html-delivery/written-files.ts";
import { buildForcedFinalToolResults, shouldForceFinalAnswerAfterToolLoop } from "../loop-ending/forced-final.ts";
import { isModelReply } from "../model-call/model-call.ts";
import { bringAlongDeckFiles, pptCorvantaDeliveryRoot } from "../plans/ppt-delivery.ts";
import { isPromiseLikeAssistantText } from "../tools/prompt-tests.ts";
import { settleCutAnswer } from "./cut-replies.ts";
import { maxInformationalToolLoops } from "./limits.ts";
import type { LoopingTurn } from "./loop-state.ts";
import { type LoopStep, settleAsFailed, tellModel } from "./loop-step.ts";
import { demandResult } from "./missing-result.ts";
import { demandSummary, summaryOf } from "./summaries.ts";
import { askAgainAboutSources } from "./web-findings.ts";

const mostPageRepairs = 2;

/** A reply without calls is the turn's answer, unless it is cut or empty, only announces work, or delivers a broken page. */
export async function checkAnswer(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): Promise<LoopStep> {
  // A reply that isn't the model's own is settled as it stands, since asking again would not
  // improve it.
  if (!isModelReply(reply)) return { next: "settle", answer: { reply } };
  if (reply.earlyEnd) return settleCutAnswer(host, turn, reply, reply.earlyEnd);
  if (reply.hasUnknownCall) return settleAsFailed(host, reply, { code: "calls_as_text" });
  // At most one request goes out per reply, and the first check that has one wins. The demand for
  // a final answer leads, so a model that must stop isn't nudged towards more calls.
  const again =
    forceFinalAnswer(host, turn, reply) ??
    askAgainAboutSources(turn, reply.content) ??
    demandResult(host, turn) ??
    appendToolLoopContinuationNudge(host, turn, reply);
  return again ?? checkDeliveredPages(host, turn, reply);
}

/** Tells the model, once in a turn, to stop calling tools and answer. */
export function forceFinalAnswer(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep | null {
  // Returns null when there is no reason to insist. Callers with calls still in the reply close
  // them first, as this only prepares the next request.
  const { loop, frame } = turn;
  const { progress } = loop;
  const reason = shouldForceFinalAnswerAfterToolLoop({
    fallbackAttempted: progress.toolLoopTerminalFallbackAttempted,
    providerCompletion: reply,
    toolLoopCount: loop.toolLoopCount,
    maxToolLoops: maxInformationalToolLoops,
    noProgressExhausted: progress.noProgressBudgetExhausted,
    lastExecutedToolCalls: progress.lastExecutedToolCalls,
  });
  if (!reason) return null;

  // Passed in above as fallbackAttempted on the next visit, and read by the other checks to see
  // that the model has been told.
  progress.toolLoopTerminalFallbackAttempted = true;
  const { allowMultipleWrites } = frame.internalTurn ?? {};
  const toolResults = buildForcedFinalToolResults(reason, progress.lastExecutedToolResults, { allowMultipleWrites });
  // An empty reply leaves nothing to build on, so the last executed round is presented again with
  // its calls and the results made for the final request.
  if (reason === "empty_provider") {
    const continuation = {
      previousAssistantContent: "",
      previousToolCalls: progress.lastExecutedToolCalls,
      toolResults,
    };
    return { next: "ask", request: { position: "final", continuation } };
  }
  const title = summaryOf(turn)?.budgetTitle ?? "Tool budget reached - composing final answer";
  host.pushRuntimeStep("provider", title, "The model was asked to answer from what it has gathered.", "active");
  // A summary that is due takes the place of the usual results and of the note on what is left.
  return tellModel(demandSummary(turn, reply.toolCalls ?? []) ?? [...toolResults, sayWhatIsLeft], "final");
}

const sayWhatIsLeft = {
  tool_use_id: "forced-final-rest",
  content:
    "[system] If the task isn't finished, say in the user's language what is done and what is left. The user can ask you to continue.",
};

function appendToolLoopContinuationNudge(
  host: CorvantaBackendHost,
  { loop: { progress } }: LoopingTurn,
  reply: ProviderCompletion,
): LoopStep | null {
  const wasTold = progress.promiseContinuationInjected || progress.toolLoopTerminalFallbackAttempted;
  // A reply that asks the user something is meant to wait for them, even if it also announces
  // work. The second mark is the full-width one of Chinese and Japanese text.
  const asksBack = /[?？]/.test(reply.content);
  if (
    wasTold ||
    asksBack ||
    reply.missedTools ||
    reply.routeKind === "vision" ||
    !isPromiseLikeAssistantText(reply.content)
  )
    return null;
  // Set before the model is asked, so a second announcement in the same turn is accepted as the
  // answer.
  progress.promiseContinuationInjected = true;
  host.pushRuntimeStep(
    "provider",
    "Tool loop continuation injected",
    "The reply only announced work; the model was asked to do it.",
    "done",
  );
  const content =
    "[system] Your last reply only announced work. Make the tool calls for it now, or give the final answer.";
  return tellModel([{ tool_use_id: "tool-loop-continuation-nudge", content }]);
}

async function checkDeliveredPages(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  reply: ProviderCompletion,
): Promise<LoopStep> {
  const { loop, sessionId, turnMessageId, workspacePath } = turn;
  const { entryPaths = [], overflow = false, repairAttempts = 0 } = loop.htmlDelivery ?? {};
  const written = writtenTurnFiles(availableSession(host, sessionId), turnMessageId, null);
  // Pages from an earlier repair round come first and are checked again, even if this reply didn't
  // touch them. The set drops those that were also written in this turn.
  const pages = [...new Set([...entryPaths, ...written.filter(isHtmlPath)])];
  // Too many pages are cut to the limit, but the overflow is passed on to the inspection and stays
  // set in later rounds.
  const delivery = {
    entryPaths: pages.slice(0, MAX_VERIFIED_PAGES),
    overflow: overflow || pages.length > MAX_VERIFIED_PAGES,
  };
  const inspect = () => inspectHtmlDeliveries(host, delivery.entryPaths, workspacePath, delivery.overflow);
  let reports = pages.length > 0 ? await inspect() : [];
  // Files are brought along and the pages inspected again until a pass brings nothing more.
  const deckFolder = pptCorvantaDeliveryRoot(workspacePath, sessionId, turnMessageId);
  // A stylesheet that has come along can use more.
  while (await bringAlongDeckFiles(host, reports, workspacePath, deckFolder)) reports = await inspect();
  const incomplete = reports.filter(({ status }) => status === "incomplete");
  if (incomplete.length === 0) return { next: "settle", answer: { reply } };

  const shortfall = incompleteHtmlDeliveryMessage(incomplete, host.preferences.language);
  // With 0 or 1 attempts behind it the model is asked to repair; at 2 the answer is settled
  // together with the shortfall. A turn thus gets two repairs and a last check.
  if (repairAttempts >= mostPageRepairs) return { next: "settle", answer: { reply, shortfall } };
  // The page list is stored with the count, so the next check still covers these pages.
  loop.htmlDelivery = { ...delivery, repairAttempts: repairAttempts + 1 };
  host.pushRuntimeStep("verification", "HTML delivery incomplete", shortfall, "active");
  const content = `[system] The pages that you delivered refer to files that are missing. Create those files or correct the references, then answer again.\n${JSON.stringify(incomplete)}`;
  return tellModel([{ tool_use_id: "html-delivery-repair", content }]);
}
