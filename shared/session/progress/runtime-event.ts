// What the host pushes to the page while a session works.
import type { ToolActionResult } from "../../agent/tool-action-result.ts";
import type { ApprovalRequest } from "../../approvals/approval-request.ts";
import type { CompactionSnapshot } from "../../context/compaction-snapshot.ts";
import type { GalleryItem } from "../message-block.ts";
import type { SessionExecutionSnapshot } from "../queue/execution.ts";
import type { SessionQueueSnapshot } from "../queue/submission.ts";
import type { SessionLifecycleProjection } from "./lifecycle-projection.ts";
import type { TaskRuntimeStep } from "./runtime-step.ts";
import type { RuntimeSummary } from "./runtime-summary.ts";
import type { TaskChain, TaskChainEventName } from "./task-chain.ts";
import type { TaskTimelineEntry } from "./task-timeline.ts";

export type RuntimeEventType =
  | "runtime_step"
  | "tool_action"
  | "assistant_delta"
  | "tool_args_delta"
  | "image_gallery_delta"
  | "chain"
  | "interruption";

/** What happened to a tool action or an approval. */
export type RuntimeEventName =
  | "tool_started"
  | "tool_progress"
  | "tool_completed"
  | "tool_failed"
  | "artifact_recorded"
  | "approval_requested"
  | "approval_resolved";

/** One piece of streamed model text. */
export interface AssistantDelta {
  /** Answer and reasoning of one model call have streams of their own. */
  streamId: string;
  turnMessageId: string;
  textDelta: string;
  phase: "answer" | "reasoning";
  /** The stream has ended. */
  done: boolean;
  /** The stream's text was given up. */
  discarded?: boolean;
  /** With `discarded`: it was no answer, so it also goes from the screen. */
  withdrawn?: boolean;
  /** The text takes the place of all that the stream has shown: an interrupted answer goes on. */
  replaces?: boolean;
  /** The message that the stream became. */
  messageId?: string;
  /** Where the piece begins in the stream's text; what is already there does not count again. */
  textOffset?: number;
}

/** A slice of a tool call's argument text. */
export interface ToolArgsDelta {
  streamId: string;
  turnMessageId: string | null;
  /** The call's place in the model's answer. */
  toolCallIndex: number;
  /** Null until the model names the tool. */
  toolName: string | null;
  argsDelta: string;
  /** Characters streamed so far for the call. */
  totalArgsLength: number;
}

/** The present state of a gallery that is being generated. */
export interface ImageGalleryDelta {
  turnMessageId: string | null;
  galleryId: string;
  /** The text above the gallery. */
  content: string;
  items: GalleryItem[];
}

export interface ChainEvent {
  name: TaskChainEventName;
  sessionId: string;
  chain: TaskChain;
}

export interface TurnInterruption {
  turnMessageId: string;
  reason: "user_cancelled";
  at: string;
}

/** An event before the host stamps its identity on it. */
export interface UnstampedRuntimeEvent {
  type: RuntimeEventType;
  sessionId: string;
  eventId?: string;
  sequence?: number;
  /** Only on events that mirror a record of the session's log. */
  at?: string;
  operationId?: string;
  submissionId?: string | null;
  turnMessageId?: string | null;
  runtimeSummary: RuntimeSummary;
  /** The step that the event announces. */
  step: TaskRuntimeStep;
  /** The whole list after the event, newest first. */
  runtimeSteps?: TaskRuntimeStep[];
  eventName?: RuntimeEventName;
  actionResult?: ToolActionResult;
  /** The entry that the event made, changed or refers to. */
  timelineEntry?: TaskTimelineEntry;
  assistantDelta?: AssistantDelta;
  toolArgsDelta?: ToolArgsDelta;
  imageGallery?: ImageGalleryDelta;
  chainEvent?: ChainEvent;
  interruption?: TurnInterruption;
  queue?: SessionQueueSnapshot;
  execution?: SessionExecutionSnapshot;
  compaction?: CompactionSnapshot;
  contextSurfaceRevision?: number;
  sessionProjection?: SessionLifecycleProjection;
  approval?: ApprovalRequest;
}

/** The page takes each event id once and only rising sequences, counted for each session. */
export interface RuntimeEvent extends UnstampedRuntimeEvent {
  eventId: string;
  sequence: number;
}
