// Some prompts ask for what the host does better itself than a model could: then no model is called.

import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { ownWords } from "../../../shared/text/quoted-text.ts";
import { deriveLocalActionIntent } from "../../actions/intents/local-action-intent.ts";
import { buildLocalActionCommand } from "../../actions/local/local-action-command.ts";
import { buildLocalActionOutlineV2 } from "../../actions/outline/local-action-outline.ts";
import { resolvePromptContext } from "../../context/references/resolve-prompt.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { commandRequiresApproval } from "../../permissions/commands/guarded-commands.ts";
import { approvalRequiredText, buildCommandApproval } from "../../permissions/staging/command-approval.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import { buildPromptAssistantMessage, buildSubmitPlanPhases } from "../texts/local-action.ts";
import type { Turn } from "../turn/turn-record.ts";
import { immediateActionTexts, localActionActivity, stagingSentence } from "./local-action-texts.ts";
import { recordAnswer } from "./record-answer.ts";

/**
 * Decides whether the prompt can be met by a local action; null leaves the turn to the model. The
 * latest assistant message and an earlier scan directory are passed along, so a prompt may refer
 * back to them.
 */
export function localActionOf(host: CorvantaBackendHost, turn: Turn): LocalActionIntent | null {
  const { sessionId, workspacePath, frame } = turn;
  // Turns that the host starts internally are not read for local actions.
  if (frame.internalTurn) return null;
  // What ownWords leaves of the prompt is used both for the intent and for resolving the earlier
  // directory.
  const prompt = ownWords(turn.prompt);
  const session = availableSession(host, sessionId);
  const attachments = frame.promptAttachments;
  return deriveLocalActionIntent({
    prompt,
    attachments,
    workspacePath: workspacePath || null,
    previousAnswer: session.messages.findLast(({ role }) => role === "assistant")?.content,
    previousScanDirectory: resolvePromptContext({ session, workspacePath, prompt, attachments }).resumeDirectoryPath,
  });
}

/** Runs the action at once where it only reads or is allowed anyway, else puts it to the user. */
export async function settleLocalAction(
  host: CorvantaBackendHost,
  turn: Turn,
  intent: LocalActionIntent,
): Promise<SessionResponse> {
  const { sessionId, turnMessageId } = turn;
  const suggestion = buildLocalActionCommand(intent);
  const outline = buildLocalActionOutlineV2(host.activeProject, host.workspaceContext, turn.prompt, intent);
  // The staged command replaces whatever the outline suggested, and its id is the one passed to
  // runSuggestedCommand below.
  host.executionOutline = { ...outline, suggestedCommands: [suggestion] };
  host.activeLocalActionIntent = intent;
  host.activeLocalActionSessionId = sessionId;
  announce(host, intent, suggestion);

  // Recorded before the action starts, so the session returned here already holds the staging
  // message when a branch below uses it.
  const { session } = recordAnswer(host, turn, { reply: stagingReply(host, turn, intent, suggestion) });
  // These two must follow recordAnswer, which refreshes the panels from the prompt and would
  // overwrite the phases and the activity of the action.
  host.planPhases = buildSubmitPlanPhases(intent);
  host.activity = localActionActivity(intent, suggestion);

  // The three outcomes are tried from least to most asking: a safe command runs, then one covered
  // by full access, and only what remains is put to the user.
  if (suggestion.permissionLevel === "safe") {
    // The recorded message is saved before the command starts.
    await host.saved();
    return host.runSuggestedCommand({ sessionId, commandId: suggestion.id, approved: true });
  }
  if (host.fullAccessNativeFileAllowed(session, suggestion)) {
    return host.executeSuggestedCommandInternal(session, suggestion, { turnMessageId });
  }
  // Later fields win. The guarded label replaces the one from buildCommandApproval only if the
  // command calls for it; otherwise false is spread, which adds nothing.
  const approval = {
    ...buildCommandApproval(sessionId, suggestion),
    ...(commandRequiresApproval(suggestion.command) && { permissionLabel: "Guarded command approval" }),
    turnMessageId,
    directSuggestion: suggestion,
  };
  return host.requestApproval(approval, { text: approvalRequiredText(suggestion) });
}

/**
 * Reports the action as under way or as waiting, with the same immediateActionTexts choice that
 * the activity entries use, so the two agree.
 */
function announce(host: CorvantaBackendHost, intent: LocalActionIntent, suggestion: CommandSuggestion): void {
  const { label, command } = suggestion;
  host.pushRuntimeStep("provider", "Preparing local action", `${intent.type}: ${label}`, "active");
  const texts = immediateActionTexts(intent, suggestion);
  if (texts) {
    const { currentPhase, nextStep } = texts;
    host.setRuntimeSummary("executing", { currentPhase, nextStep, blockingReason: null, verificationStatus: "idle" });
    host.pushRuntimeStep("command", texts.stepTitle, command, "active");
    return;
  }
  // Reached by types without immediate texts and by a PDF scan that isn't "safe".
  host.setRuntimeSummary("planning", {
    currentPhase: "Awaiting approval",
    nextStep: "Review the staged local filesystem action and approve it from the harness rail.",
    blockingReason: `Pending approval for ${label}.`,
    verificationStatus: "pending",
  });
  host.pushRuntimeStep("approval", "Filesystem action staged", command, "pending");
}

/** What stands in the place of the model's reply; only a developer is shown any text. */
function stagingReply(
  host: CorvantaBackendHost,
  { frame }: Turn,
  localActionIntent: LocalActionIntent,
  { command }: CommandSuggestion,
): ProviderCompletion {
  // No completion is requested here; the state of the route only fills the fields that a reply
  // must have.
  const { mode, routeLabel, healthy, reason } = host.providerService.testActiveRoute(host.developerSettings);
  // Only "disabled" is renamed; other reasons pass through as they are.
  const status = { healthy, reason: reason === "disabled" ? "provider_not_selected" : reason } as const;
  const staged = { mode, routeKind: "reasoning", providerLabel: routeLabel, ...status } as const;
  // The staging sentence goes in where a model's content would stand, and the text built from it
  // becomes the final content. recordAnswer adds no message when the text to show is blank.
  const content = buildPromptAssistantMessage({
    attachmentCount: frame.promptAttachments.length,
    providerCompletion: { ...staged, content: stagingSentence(localActionIntent) },
    localActionIntent,
    developerModeEnabled: host.developerSettings.enabled,
    stagedCommand: command,
  });
  return { ...staged, content };
}
