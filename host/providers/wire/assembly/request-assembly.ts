import type { ToolCallResult, ToolContinuation } from "../../../../shared/agent/tool-records.ts";
import { foreignResult } from "../../../core/foreign-text.ts";
import { type ProviderItem, type RequestAssembly, userTextItem } from "../provider-items.ts";
import { AGENT_INSTRUCTIONS, DEFAULT_INSTRUCTIONS } from "./instructions.ts";
import { imageInputsToItem, type ObservationImage } from "./observation-images.ts";

/** What a request takes from the prompt context of its turn. */
export interface RequestPromptContext {
  /** The session's history, which already holds the turn's input, tool calls and images. */
  items?: ProviderItem[];
  /** Where the running turn begins in `items`. */
  currentTurnIndex?: number;
  /** What holds at the moment of this request; it comes before the running turn and enters no history. */
  stateMessage?: string;
  /** Notes to the model for this one request. */
  transientNotes?: readonly string[];
  /** What the model had written of its reply when it was interrupted. */
  unfinishedReply?: string;
  /** Instructions of the turn, for a request without a history that carries them. */
  instructionFacts?: readonly string[];
}

export interface RequestContents {
  toolContinuation?: ToolContinuation;
  imageInputs?: readonly ObservationImage[];
}

/** The request of one model call, before it takes the form of a protocol. */
export function buildRequestAssembly(
  task: string,
  workspacePath: string | null | undefined,
  context: RequestPromptContext | null | undefined,
  { toolContinuation, imageInputs }: RequestContents = {},
  validateImages = true,
): RequestAssembly {
  const { instructions, items } = context
    ? assembleProviderPrompt(context, task)
    : { instructions: DEFAULT_INSTRUCTIONS, items: [userTextItem(buildProviderPrompt(task, workspacePath))] };
  if (context?.items) return { instructions, items };
  const images = imageInputsToItem(imageInputs, validateImages);
  return { instructions, items: [...items, ...continuationToItems(toolContinuation), ...(images ? [images] : [])] };
}

const replyWasLost =
  "[system] The turn was interrupted before your last reply was delivered. Go on with the task, or give your final answer again.";

const goOnWriting =
  "[system] Your reply was interrupted there, and the user has read it so far. Go on with the very next word and repeat nothing: what you write now is put right behind it.";

/** The request of a turn. Without a history it consists of the task alone. */
export function assembleProviderPrompt(context: RequestPromptContext, task: string): RequestAssembly {
  const { items = [userTextItem(task)], currentTurnIndex = 0, stateMessage = "", transientNotes = [] } = context;
  const { unfinishedReply } = context;
  const instructionFacts = context.items ? [] : (context.instructionFacts ?? []);
  // After a crash right behind a reply the history ends with it. Servers refuse that, or continue its last sentence.
  const last = items.findLast(({ type }) => type !== "reasoning");
  const endsWithReply = last?.type === "message" && last.role === "assistant";
  return {
    instructions: [AGENT_INSTRUCTIONS, ...instructionFacts].join("\n\n"),
    items: [
      ...items.slice(0, currentTurnIndex),
      ...noteItems(stateMessage),
      ...items.slice(currentTurnIndex),
      ...noteItems(transientNotes.join("\n\n") || (endsWithReply ? replyWasLost : "")),
      ...(unfinishedReply ? [assistantTextItem(unfinishedReply), ...noteItems(goOnWriting)] : []),
    ],
  };
}

/** The one message of a call that has no prompt context. */
export function buildProviderPrompt(task: string, workspacePath: string | null | undefined): string {
  return [
    "You are Corvanta, a local coding workbench assistant.",
    `Workspace: ${workspacePath || "Not selected"}`,
    "Respond concisely with practical next steps, likely files, and immediate checks.",
    "",
    `User task: ${task}`,
  ].join("\n");
}

/** Replays the model's last tool calls with their results; a result that answers none of them becomes a note. */
export function continuationToItems(continuation: ToolContinuation | null | undefined): ProviderItem[] {
  if (!continuation) return [];
  const { previousAssistantContent, previousToolCalls, toolResults } = continuation;
  const answer = previousToolCalls.length > 0 ? previousAssistantContent.trim() : "";
  const tools = new Map(previousToolCalls.map(({ id, name }) => [id, name]));
  const told = ({ content, tool_use_id: id, is_error }: ToolCallResult) =>
    foreignResult(content, tools.get(id), is_error);
  const notes = toolResults.filter((result) => !tools.has(result.tool_use_id)).map(told);
  return [
    ...(answer ? [assistantTextItem(answer)] : []),
    ...previousToolCalls.map(
      ({ id, name, input }): ProviderItem => ({ type: "function_call", callId: id, name, arguments: input }),
    ),
    ...toolResults
      .filter((result) => tools.has(result.tool_use_id))
      .map(
        (result): ProviderItem => ({
          type: "function_call_output",
          callId: result.tool_use_id,
          content: [{ type: "text", text: told(result) }],
          isError: result.is_error === true,
        }),
      ),
    ...noteItems(notes.join("\n\n")),
  ];
}

const assistantTextItem = (text: string): ProviderItem => ({ ...userTextItem(text), role: "assistant" });

function noteItems(note: string): ProviderItem[] {
  return note ? [{ ...userTextItem(note), isNote: true }] : [];
}
