// What follows each approved stage of a slide deck.

import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { providerRouteContext } from "../../core/call-contexts.ts";
import { createFailureMessage, createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { takeUpTurn } from "../../sessions/settlement/turn-ends.ts";
import { changeThread } from "../approvals/thread-updates.ts";
import { turnBelowDiscussion } from "./held-review.ts";
import { defaultDeliveryNotes } from "./ppt-stage-approvals.ts";
import {
  askStageAgain,
  stagePptCorvantaApproval,
  stagePptCorvantaDeliveryChoice,
  syncPptCorvantaChain,
} from "./ppt-workflow.ts";

/**
 * Picks the next step from the stage that was just approved. An outline leads to a model call for
 * the style, a style to the route question, and a delivery choice to the turn that writes the
 * deck. An approval without `pptCorvanta` counts as an outline. `editableText` holds the approved
 * stage's own text, while texts of earlier stages travel in `pptCorvanta`.
 */
export function continuePptStageApproval(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
): Promise<SessionResponse> {
  const { pptCorvanta, editableText = "" } = approval;
  const { stage = "outline", outlineText = "" } = pptCorvanta ?? {};
  // An approval without a turn is filed under the session's own id, so the later steps still get a
  // string to work with.
  const turnMessageId = approval.turnMessageId ?? session.id;
  if (stage === "outline") return proposeStyle(host, session, approval, turnMessageId);
  // Here the stage is the style, so `editableText` becomes `styleText` and the outline is passed
  // on as it was approved before.
  if (stage !== "delivery") {
    return stagePptCorvantaDeliveryChoice(host, { session, turnMessageId, outlineText, styleText: editableText });
  }
  return deliver(host, approval, turnMessageId);
}

/** One model call without tools, so nothing can be made before the style is approved. */
async function proposeStyle(
  host: CorvantaBackendHost,
  session: Session,
  approval: ApprovalRequest,
  turnMessageId: string,
): Promise<SessionResponse> {
  const { editableText: outlineText = "" } = approval;
  // The chain leaves its waiting state before the model is called, so it shows work in progress
  // rather than an open question.
  syncPptCorvantaChain(host, session.id, turnMessageId, "style-generation", false);
  const prompt = [
    "PPT Corvanta Stage 2 style-lock (2/3). The user approved the outline below in the sidebar.",
    "Return only the complete visual style of the deck as Markdown, in the language of the outline: mood, palette with colour values, typography, layout grid, imagery and chart style. The Host opens it for the user's approval. Do not generate slides, files or images.",
    JSON.stringify({ outline: outlineText }),
  ].join("\n\n");
  const context = await host.buildProviderPromptContext(session.id, { prompt });
  const { mode, healthy, content, earlyEnd, failure } = await host.completePromptForSession(
    session.id,
    prompt,
    session.workspacePath,
    host.developerSettings,
    context,
    { toolDefinitions: [], streamToThread: { turnMessageId, phase: "answer" } },
  );
  // Blank text, an answer that was cut off, or one that is not a healthy provider answer never
  // becomes a style proposal. All of them fall through to the retry below.
  if (mode === "provider" && healthy && !earlyEnd && content.trim()) {
    const proposal = createMessage("assistant", "Corvanta", content);
    changeThread(host, session.id, {}, proposal);
    host.logAssistantMessages(session.id, [proposal], { turnMessageId });
    return stagePptCorvantaApproval(host, {
      session,
      turnMessageId,
      stage: "style",
      editableText: content,
      outlineText,
    });
  }
  // The outline as the user edited it is not lost: confirming it again is the retry.
  host.pushRuntimeStep(
    "provider",
    "PPT Corvanta style generation failed",
    earlyEnd ? "The answer was cut off." : content,
    "failed",
  );
  // The failure is put into the thread before the question comes back, so the user finds the
  // reason next to it.
  if (failure) changeThread(host, session.id, {}, createFailureMessage(failure, host.preferences.language));
  return askStageAgain(host, approval);
}

const routeInstructions = {
  html: "Write the complete deck now with write_file, as one self-contained, editable page named deck.html that begins with <!doctype html>. Do not generate images.",
  image:
    "Generate one picture for each slide with image_gen, in the approved style, then assemble them with write_file into a page named deck.html. If another deck has that name (look with glob_search), add the topic: deck-<topic>.html.",
};

type Route = keyof typeof routeInstructions;

const routeNames = {
  html: { "zh-CN": "HTML Deck（可编辑）", "en-US": "HTML Deck (editable)" },
  image: { "zh-CN": "生图（不可编辑）", "en-US": "Slide images (not directly editable)" },
};

/**
 * Splits the answer to the route question into a route and the user's wishes. "Route: html\nten
 * slides" gives `html` and "ten slides". Text without a leading route line falls back to `html`.
 */
function parseDeliveryChoice(text: string): { route: Route; notes: string } {
  const [, route] = /^\s*Route: *(html|image)\b/i.exec(text) ?? [];
  // A route that is chosen again comes before the former choice.
  const notes = text.replace(/^(?:\s*Route: *(?:html|image)\b.*)+/i, "").trim();
  // The examples that the question came with are no wishes of the user.
  const areExamples = notes.includes("\n") && defaultDeliveryNotes.endsWith(notes);
  return { route: route?.toLowerCase() === "image" ? "image" : "html", notes: areExamples ? "" : notes };
}

async function deliver(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  askedIn: string,
): Promise<SessionResponse> {
  const { sessionId, pptCorvanta, editableText = "" } = approval;
  const { route, notes } = parseDeliveryChoice(editableText);
  const approved = { outline: pptCorvanta?.outlineText, style: pptCorvanta?.styleText, notes };
  // `isPptHtmlDelivery` compares the chain's phase with "html-delivery", so the route ids and this
  // suffix must stay in step with it.
  const deckPhase = `${route}-delivery` as const;
  const choice = routeNames[route][host.preferences.language];
  // The deck goes into the turn that `turnBelowDiscussion` names, or else into the one in which
  // the question was asked. The chain and the run below must both use this same id, because
  // `endDeck` ignores a turn that its chain doesn't list.
  const turnMessageId = turnBelowDiscussion(host, approval, choice) ?? askedIn;
  takeUpTurn(host, sessionId, turnMessageId);
  syncPptCorvantaChain(host, sessionId, turnMessageId, deckPhase, false);
  const prompt = [
    `All three stages of the deck are approved, and the user chose the ${route} route.`,
    routeInstructions[route],
    JSON.stringify(approved),
  ].join("\n\n");
  // `deckPhase` travels with the turn because `askFailedRouteAgain` uses it to recognise a failed
  // delivery and ask for the route again.
  return host.runTurn(
    { sessionId, prompt, internalTurn: { turnMessageId, deckPhase }, frozenRoute: providerRouteContext.getStore() },
    {
      turnMessageId,
      submissionId: host.submissionIdBySession.get(sessionId) ?? "",
      operationId: host.operationIdBySession.get(sessionId) ?? "",
    },
  );
}
